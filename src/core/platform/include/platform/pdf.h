#pragma once

#include "platform/canvas.h"
#include "platform/result.h"

#include <functional>

class QIODevice;

// What a PDF says of itself and what it allows. Passwords are used only when encryption is asked for.
struct PdfOptions
{
    QString title;
    bool encrypt = false;
    QByteArray ownerPassword; // UTF-8
    QByteArray userPassword;  // may be empty: opens for everybody, with the permissions below
    bool allowPrint = true;
    bool allowCopy = true;
    bool allowChange = false;
    int compression = 6;   // 0 = none
    QByteArray documentId; // fixed by tests, which then get no date either; else made for each document
    int threads = 3;       // the bytes are the same for any number
};

// One page to draw: its sheet in 1/10 mm, its resolution, and where the dot (0, 0) lies on the sheet.
struct PdfPage
{
    int widthTenths = 2100;
    int heightTenths = 2970;
    int dpiX = 600;
    int dpiY = 600;
    QPoint origin;       // in dots; a printer's unprintable margin
    bool turned = false; // the sheet lies upright, and the page's top runs along its left edge
    bool operator==(const PdfPage &) const = default;
};

// Pages are asked for by number, from 0, in order, until the sheet function answers false. Drawing happens one page at
// a time, in order, on the calling thread; where it is safe on several threads at once, all of them ask and draw. The
// progress is always reported on the calling thread, some ten times a second. A draw that fails ends the export and
// leaves the device in an unfinished state: write to a file that replaces its target when whole.
struct PdfSource
{
    std::function<bool(int page, PdfPage &sheet)> sheet;
    std::function<Result<>(int page, Canvas &canvas)> draw;
    bool parallel = false;
    std::function<bool(int pagesDone)> progress; // false gives up
};

Result<> writePdf(QIODevice &device, const PdfSource &source, const PdfOptions &options);
Result<> writePdfFile(const QString &path, const PdfSource &source, const PdfOptions &options); // replaces whole
