#pragma once

#include "formats/readings.h"
#include "render/faults.h"

#include <QHash>
#include <QStringList>

#include <array>
#include <functional>
#include <optional>
#include <vector>

// What a fault on a page does, a row for each kind in their order. Everybody asks here.
struct FaultRow
{
    FaultKind kind;
    int status;      // of the run; 1 keeps the data file, since its pages are needed again
    bool isHeldBack; // a document of its own that is mailed or sent: nobody gets it until the data are right. -VS
                     // refuses such values
};
inline constexpr std::array<FaultRow, 8> faultRows{{
    {FaultKind::Undrawable, 1, true},
    {FaultKind::NoValue, 2, true},
    {FaultKind::CutDigits, 2, false},
    {FaultKind::OtherValue, 2, true},
    {FaultKind::OtherCode, 2, false},
    {FaultKind::ChartValue, 2, false},
    {FaultKind::Picture, 2, false},
    {FaultKind::MissingField, 2, false},
}};
static_assert([] {
    for (size_t i = 0; i < faultRows.size(); ++i)
        if (faultRows[i].kind != FaultKind(i))
            return false;
    return faultRows.size() == size_t(FaultKind::MissingField) + 1;
}());

inline const FaultRow &rowOf(FaultKind kind)
{
    return faultRows[size_t(kind)];
}

// What a page does with a value.
enum class ValueUse : char { Shown, Calculated, Paid }; // Paid: by a slip

// What is told of a value that isn't what the data say. Nothing where that may be meant so, or where the object that
// shows it has told it.
inline std::optional<FaultKind> faultOf(Reading reading, ValueUse use)
{
    switch (reading) {
    case Reading::AsWritten:
    case Reading::NoDay:
    case Reading::NoNumber:
        break;
    case Reading::CutCode:
        return use == ValueUse::Shown ? std::nullopt : std::optional(FaultKind::CutDigits);
    case Reading::Credit:
        return use == ValueUse::Paid ? FaultKind::OtherValue : FaultKind::OtherCode;
    case Reading::Unanswered:
    case Reading::OtherCode:
        return FaultKind::OtherCode;
    case Reading::OtherValue:
        return FaultKind::OtherValue;
    }
    return {};
}

// What is wrong with the pages of a document, as a log tells it: pages in a row that share a fault have one line, and
// after a hundred lines about one field or object the rest of its pages have a single one.
class PageFaults
{
public:
    // In the order of pages, which count from 0. A fault may have a name of its own.
    void add(int page, const QString &text, const QString &about = {}, const QString &name = {});
    // "Páginas 2 a 9: ...", or "Página 2 (Ana): ..." where the page has a name.
    QStringList lines(const std::function<QString(int page)> &nameOf = {}) const;

private:
    struct Pages // in a row
    {
        int first, last;
        QStringList names; // of the first labels with the fault
        void add(int page, const QString &name);
        QString text(const std::function<QString(int page)> &nameOf) const;
    };
    struct Fault
    {
        Pages pages;
        QString text;
    };
    std::vector<Fault> faults;
    struct Subject
    {
        int lines = 0;
        std::vector<Pages> more; // without a line of their own
    };
    QHash<QString, size_t> latest; // fault of each text
    QHash<QString, Subject> subjects;
    QStringList summedUp; // in the order in which they became too many
};
