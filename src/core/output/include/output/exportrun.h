#pragma once

#include "output/pageoutput.h"

// Exports pages of the loaded document as the run asks for it, without a window: as data file or PDF, into one file or
// one for every few pages. A failure is in the log, and leaves files that were there as they were.
RunResult exportDocument(DocumentRun &document, ProjectSession &session);

// The name of an exported file with the extension of its type, when it may be written there.
Result<QString> exportFile(const Host &host, const QString &workFolder, const QString &name);

// Pages counted from 1.
struct PageRange
{
    int first = 1, last = 1;
    bool operator==(const PageRange &) const = default;
};

// The documents of a range. One begins with a page that has a key and goes on while the key stays the same or is
// empty; a page without a key that continues nothing is a document of its own.
std::vector<PageRange> documentsByKey(const PageIndex &index, PageRange range);

// The files of an export with a number of pages for each: the pages that count, from their first to their last.
std::vector<PageRange> splitPages(PageRange range, int pagesEach, bool even, bool odd);
