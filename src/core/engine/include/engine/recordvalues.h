#pragma once

#include "engine/pagedata.h"
#include "engine/pagepainter.h"

// The values of one record as expressions see them.
class RecordValues : public PageValues
{
public:
    RecordValues(const PageData &data, const QDateTime &runStart, int page, int pages, int copy)
        : copy(copy), data(data), runStart(runStart), page(page), pages(pages)
    {
    }

    int record = 1;
    const int copy;
    const PageLayout &layout() const { return data.layout(); }

    Has fieldValue(int slot, QStringView &value) const override;
    QStringView fieldLines(int slot) const override;
    double systemValue(SystemValue which) const override;

private:
    const PageData &data;
    const QDateTime &runStart;
    const int page, pages;
};
