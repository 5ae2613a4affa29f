#pragma once

#include "drivers/pclcanvas.h"
#include "platform/result.h"

#include <functional>
#include <vector>

// Pages are asked for by number, from 0, until the sheet function answers false. All threads ask and draw; what they
// draw goes into the job in order. The progress is reported on the calling thread, some ten times a second.
struct PclSource
{
    std::function<bool(int page, PclSheet &sheet)> sheet;
    std::function<Result<>(int page, PclCanvas &canvas)> draw;
    std::function<bool(int pagesDone)> progress; // false gives up
};

struct PclOptions
{
    int dpi = 600;
    int copies = 1; // of each page
    int threads = 3;
};

// Writes all pages as one job for a PCL 5 printer: its masks, and its fonts before the pages that need them.
Result<> writePcl(QIODevice &device, const PclSource &source, const std::vector<PclMask> &masks,
                  const PclOptions &options);
Result<> writePclFile(const QString &path, const PclSource &source, const std::vector<PclMask> &masks,
                      const PclOptions &options); // replaces whole
