#pragma once

#include "engine/documentrun.h"

#include <QDate>

#include <functional>

// A condition on the data of the pages of one layout page. A field gives its values; without one the text may stand
// anywhere in a page's data.
struct PageCondition
{
    enum Sign { Equal, Different, Greater, GreaterOrEqual, Less, LessOrEqual, In };

    int layoutPage = 0; // position in ProjectLayout::pages
    int field = -1;     // position in its fields, -1 all of them
    Sign sign = In;
    QString text{};    // for a String field and for all fields
    double number = 0; // for Numeric and Float
    QDate date{};      // for Date
};

// How a field can be compared, in the order in which it is offered; nothing for a field that can't be searched. A null
// pointer stands for all fields.
QList<PageCondition::Sign> signsFor(const FieldLayout *field);
QString signText(PageCondition::Sign sign); // "<>"

struct PageMatch
{
    int page;      // from 0; never a further copy
    QString value; // that met the condition; empty for all fields

    QString line() const; // as it is listed: "00012 - ANA"
};

struct PageMatches
{
    static constexpr int Most = 32000;

    QList<PageMatch> pages;
    bool isCut = false; // there are more than the most
};

// Looks through the data file, nothing is drawn. The progress is told of now and then, with the pages seen and found;
// false ends the search with what it has. The error says that the data file can't be read any more.
Result<PageMatches> findPages(const DocumentRun &document, const PageCondition &condition,
                              const std::function<bool(int seen, int found)> &progress);
