#pragma once

#include "formats/expressioncheck.h"

// The words of an expression: what may stand in brackets besides the fields, and what may be called.

constexpr int LongestNumber = 15;

struct ExpressionVariable
{
    QStringView name;
    FieldType type;
    bool inConditions; // of an IIF
};
extern const ExpressionVariable ExpressionVariables[8];

struct ExpressionFunction
{
    QStringView name;
    bool (*accepts)(QStringView mask);
};
extern const ExpressionFunction ExpressionFunctions[6];
constexpr int FormatsText = 5; // the only one whose argument may be a text

inline bool isDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

// Whether a "-" behind this character subtracts. Elsewhere it is the sign of the digit that follows it directly.
inline bool endsOperand(QChar before)
{
    return isDigit(before) || QStringView(u".])'").contains(before);
}
