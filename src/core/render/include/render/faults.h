#pragma once

#include <QHash>
#include <QString>

#include <vector>

// What is wrong with a page, as renderers and painters tell it. What each kind does to the run: engine/pagefaults.h.
enum class FaultKind : char {
    Undrawable,   // the page can't be drawn, or its data are inconsistent
    NoValue,      // "<???>", "erro" or nothing in the place of a value, code or slip line
    CutDigits,    // digits cut off at a field or box, a code that no reader takes as it was drawn
    OtherValue,   // an amount or a date that the data don't say
    OtherCode,    // a whole number that they don't say, letters that a script lost
    ChartValue,   // that is no number
    Picture,      // damaged or missing
    MissingField, // that the page lacks
};

struct PageFault
{
    FaultKind kind;
    QString text;    // one sentence for the user
    QString about{}; // the field or object that may have the same fault on many pages
    QString name{};  // of the customer whose record it is, where a page has several
    bool operator==(const PageFault &) const = default;
};
inline size_t qHash(const PageFault &fault, size_t seed = 0)
{
    return qHash(fault.text, seed);
}
