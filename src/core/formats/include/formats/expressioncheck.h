#pragma once

#include "formats/condition.h"
#include "formats/expression.h"
#include "platform/result.h"

#include <QStringList>

#include <optional>

// What a person may write into a Text Expression, and the checker that tells the first mistake and its place. An
// expression that passes can be worked out, whatever its fields hold.

enum class ExpressionUse {
    Text,     // of a Text Expression
    Compared, // one of the two sides that an IIF compares: no functions
    Result    // one of the two texts that an IIF prints
};

QStringList expressionVariables(ExpressionUse use); // "Sys_Date", ... in the order in which they are offered
QStringList expressionFunctions(ExpressionUse use); // "Format_Date", ...
QList<FieldSlot> expressionFields(const QList<FieldSlot> &ofPage, ExpressionUse use); // those that may be named

struct ExpressionMistake
{
    QString text;           // for the message box
    qsizetype position = 0; // in the checked text: the start of the mistake, or the end of the text
};

// Nothing when the expression is right. An empty one is. The fields are all those of the page.
std::optional<ExpressionMistake> CheckExpression(QStringView text, const QList<FieldSlot> &fields,
                                                 ExpressionUse use = ExpressionUse::Text);

struct ConditionMistake : ExpressionMistake
{
    enum Part { Left, Right, Then, Else } part = Left; // the box that takes the caret
};

// The four expressions of an IIF in their order; the text names the part. Check the texts as they stand in their boxes.
std::optional<ConditionMistake> CheckCondition(const ConditionText &condition, const QList<FieldSlot> &fields);

// A constant as it is inserted: a String in quotes, a number in its shortest form. The error is for the message box.
Result<QString> expressionConstant(FieldType type, QStringView typed); // String, Numeric or Float

// "Format_Date(,'DD/MM/AAAA')"; the caret goes behind the bracket.
QString expressionCall(QStringView function, QStringView mask);
