#pragma once

#include "engine/documentrun.h"

#include <functional>

// What is looked for on the pages, as the search dialog asks for it.
struct TextQuery
{
    QString text{};
    bool wholeWords = false;
    bool matchCase = false;
    bool variableOnly = true; // the page's data must hold it, a text of the form alone doesn't count

    bool operator==(const TextQuery &) const = default;
    // A painter that is told so gives the places of the text in PageOutcome::searchHits with each page that it draws.
    void applyTo(RenderState &render) const;
};

// The first page from one on that shows the text, counted from 0; -1 when none does up to the last. Several threads
// look for it; meanwhile the caller's own is asked every few milliseconds whether to go on, with the page reached. A
// search that was stopped is a silent error; another one says that the data file can't be read any more.
Result<int> findText(DocumentRun &document, const TextQuery &query, int from,
                     const std::function<bool(int page)> &goOn);
