#pragma once

#include "formats/expression.h"

#include <QStringList>

#include <span>

// Texts of the form "@KEY1=value@KEY2=value". A value ends at the next key of its own format, so it may hold "@".
// The answer has one entry for each key, trimmed; it is null for a key that the text lacks. A format without an end
// mark ends in free text: its last value runs to the end of the text, whatever it holds.
QStringList keyedValues(QStringView text, std::span<const QStringView> keys, QStringView endMark = {});

// The condition text of an IIF object.
struct ConditionText
{
    QString left, comparison, right; // "=", "<>", ">", ">=", "<" or "<="
    QString thenText, elseText;

    static ConditionText parse(QStringView text);
    QString text() const;
};

// One validation rule of a field.
struct RuleText
{
    QString left, comparison, right; // also "CGC" and "CPF", with an empty right side
    QString message;

    static RuleText parse(QStringView line);
    QString text() const;
};

// As numbers when both sides consist of digits and points, perhaps behind a "-", else as texts by character codes.
// Blanks behind a side don't count.
bool CompareValues(QStringView a, QStringView b, QStringView comparison);

// A condition compiled once for each object; see TextExpression.
class Condition
{
public:
    Condition() = default;
    Condition(QStringView text, const QList<FieldSlot> &fields);

    Evaluated EvaluateIif(const PageValues &page) const;
    QList<int> fieldSlots() const;
    QList<int> calculatedSlots() const; // also those that are compared by their size
    QStringList missingFields() const;  // of all its expressions
    bool dependsOn(SystemValue value) const;
    bool givesNumber() const { return thenText.givesNumber() || elseText.givesNumber(); }

private:
    TextExpression left, right, thenText, elseText;
    QString comparison;
};
