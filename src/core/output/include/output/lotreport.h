#pragma once

#include "output/lots.h"
#include "platform/pdf.h"

// The lots of a document and their runs, on A4 pages.
class LotReport
{
public:
    LotReport(const LotHistory &history, const QString &project, const QString &document, const QDateTime &now);

    int pageCount() const { return int(pages.size()); }
    void draw(int page, Canvas &canvas) const; // from 0, on the whole sheet
    PdfSource source() const;                  // while the report is there

private:
    struct Line
    {
        QString text;
        bool isLot = false;
    };

    const QString title, issued;
    std::vector<std::vector<Line>> pages;
};
