#pragma once

#include "formats/fieldtype.h"

#include <QList>
#include <QString>

#include <memory>

// Text Expressions: fields and system variables in brackets, text in single quotes, numbers, the operators
// & + - * / P p R T from left to right, groups, and the six Format_ functions.
//
// An expression is compiled once for each object of a page, against the list of the page's fields, and evaluated for
// every record drawn. The position of a field in that list is its slot.

struct FieldSlot
{
    QString name; // upper case
    FieldType type = FieldType::String;
    int size = 20;
    int lines = 1;
    int decimals = 0;
};

int slotNamed(const QList<FieldSlot> &fields, QStringView name); // -1 when there is none; letter case ignored

enum class SystemValue { Date, DateTime, Time, PageNumber, PageMax, RecordNumber, ViaNumber, RecordConvert };

// The values of the record being drawn. The texts must live as long as the evaluation.
class PageValues
{
public:
    virtual ~PageValues() = default;

    enum Has {
        Nothing,
        WrongNumber, // that its field can't show: the value is its text
        Value,
        Credit // an amount that no slip may ask for, else a value
    };

    // The raw value, cut and normalised for its type, when the record has one for this field.
    virtual Has fieldValue(int slot, QStringView &value) const = 0;
    // All lines of a Memo or Graphic value, joined with line ends.
    virtual QStringView fieldLines(int slot) const = 0;
    // Dates are days since 30 December 1899, with the time of day as fraction.
    virtual double systemValue(SystemValue which) const = 0;
};

// A text that was worked out. On failure it is "erro", the public text for it, and the error says which step failed:
// 1 to 22. A value that happens to read "erro" is no failure.
struct Evaluated
{
    QString text;
    int error = 0;
    int wrongSlot = -1;  // of the field that has no number to work with, or no value for an item of a bank text
    QString wrongItem{}; // of a bank text: what is wrong with it
    QString cut{};       // a calculated number that its mask has no room for

    static Evaluated failed(int step, int wrongSlot = -1) { return {QStringLiteral("erro"), step, wrongSlot}; }
    explicit operator bool() const { return error == 0; }
};

class TextExpression
{
public:
    TextExpression() = default; // prints nothing
    TextExpression(QStringView text, const QList<FieldSlot> &fields);

    // What is worked out from a date that isn't there prints nothing. A comparison takes it for day 0.
    enum EmptyDates { PrintNothing, AreDayZero };
    Evaluated ResolveText(const PageValues &page, EmptyDates dates = PrintNothing) const;
    QList<int> fieldSlots() const;      // whose values it reads
    QList<int> calculatedSlots() const; // those that it works with as numbers
    QStringList missingFields() const;  // that it names and the page doesn't have: they count as 0
    bool dependsOn(SystemValue value) const;
    bool givesNumber() const;    // or a date, perhaps between words of its own, but nothing that a text field holds
    bool multipliesSums() const; // "*" or "/" behind "+" or "-", without parentheses

    struct Program;

private:
    std::shared_ptr<const Program> program;
};

// "@EXP=ALL" and "@EXP=NAME1,NAME2" become the values of these fields, a line each; other texts stay as they are.
QString ExpandFieldList(const QString &text, const QList<FieldSlot> &fields, const PageValues &page);
