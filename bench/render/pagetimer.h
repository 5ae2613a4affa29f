#pragma once

#include "platform/pdf.h"

#include <QBuffer>

#include <chrono>
#include <limits>

// What drawing alone costs: pages of a PDF are drawn as in an export, and only the time inside the draw calls counts.
// Answers the seconds of the quickest page.
template <class DrawPage> double quickestPage(int pages, DrawPage draw)
{
    double quickest = std::numeric_limits<double>::max();
    PdfSource source;
    source.sheet = [&](int page, PdfPage &) { return page < pages; };
    source.draw = [&](int, Canvas &canvas) -> Result<> {
        const auto start = std::chrono::steady_clock::now();
        draw(canvas);
        quickest = std::min(quickest, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        return {};
    };
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    return writePdf(file, source, {}) ? quickest : std::numeric_limits<double>::max();
}

void textFigures();
void barcodeFigures();
