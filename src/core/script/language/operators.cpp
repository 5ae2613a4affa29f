#include "language/operators.h"

#include "platform/decimalsum.h"
#include "script/script.h"

#include <cmath>

namespace {

bool integers(const ScriptValue &a, const ScriptValue &b)
{
    return a.kind() == ScriptValue::Integer && b.kind() == ScriptValue::Integer;
}

double checked(double value)
{
    if (!std::isfinite(value))
        throw ERTE{QStringLiteral("Floating point overflow")};
    return value;
}

template <class Number> int order(Number a, Number b)
{
    return a < b ? -1 : a > b ? 1 : 0;
}

// ---- What is known of a result. Hardly any value has an origin, and the others pay nothing for theirs.

template <class Rule> ScriptValue made(ScriptValue result, const ScriptValue &a, const ScriptValue &b, Rule originOf)
{
    if (a.origin.isKnown() || b.origin.isKnown())
        result.origin = originOf(a, b, result);
    return result;
}

Origin ofSum(const ScriptValue &a, const ScriptValue &b, const ScriptValue &sum)
{
    const Origin origin = a.origin | b.origin;
    const auto isOther = [](const ScriptValue &part) {
        return part.origin.reading() != Reading::Credit && part.toFloat() != 0;
    };
    const bool addsCredit = origin.reading() == Reading::Credit && sum.isNumber() && (isOther(a) || isOther(b)),
               countsFromNoDay = origin.reading() == Reading::NoDay && sum.isNumber() && std::fabs(sum.toFloat()) >= 1;
    return addsCredit || countsFromNoDay ? origin.as(Reading::OtherValue) : origin;
}

Origin ofDifference(const ScriptValue &a, const ScriptValue &b, const ScriptValue &difference)
{
    return b.origin.reading() == Reading::Credit ? a.origin | b.origin.mended() : ofSum(a, b, difference);
}

// 2 of 100; 0 of other numbers than 10, 100 and so on.
int zerosOf(double number)
{
    const double zeros = std::round(std::log10(number));
    return zeros > 0 && zeros < 8 && std::pow(10.0, zeros) == number ? int(zeros) : 0;
}

Origin ofQuotient(const ScriptValue &a, const ScriptValue &b, const ScriptValue &)
{
    Origin origin = a.origin | b.origin;
    if (b.origin.mark == 0)
        origin.divide(zerosOf(b.toFloat()));
    else
        origin.lostDecimals = 0;
    return origin;
}

Origin ofProduct(const ScriptValue &a, const ScriptValue &b, const ScriptValue &product)
{
    if (a.origin.mark == 0 && b.origin.mark != 0)
        return ofProduct(b, a, product);
    if (b.origin.mark == 0 && b.toFloat() < 0 && a.origin.reading() == Reading::Credit)
        return a.origin.mended() | b.origin;
    return ofQuotient(a, b.origin.mark == 0 ? 1 / b.toFloat() : b, product); // 0.01 divides, too
}

int divisor(const ScriptValue &value)
{
    const int number = value.toInteger();
    if (number == 0)
        throw ERTE{QStringLiteral("Division by zero")};
    return number;
}

} // namespace

int compare(const ScriptValue &a, const ScriptValue &b)
{
    if (a.kind() == ScriptValue::Text && b.kind() == ScriptValue::Text)
        return QtPrivate::compareMemory(a.bytes(), b.bytes());
    if (integers(a, b))
        return order(a.toInteger(), b.toInteger());
    if (a.kind() == ScriptValue::Boolean && b.kind() == ScriptValue::Boolean)
        return order(a.toBoolean(), b.toBoolean());
    return order(a.toFloat(), b.toFloat());
}

ScriptValue add(const ScriptValue &a, const ScriptValue &b)
{
    if (a.kind() == ScriptValue::Text && b.kind() == ScriptValue::Text)
        return made(a.bytes() + b.bytes(), a, b, &ofSum);
    if (integers(a, b))
        return made(int(unsigned(a.toInteger()) + unsigned(b.toInteger())), a, b, &ofSum);
    return made(checked(decimalSum(a.toFloat(), b.toFloat())), a, b, &ofSum);
}

ScriptValue subtract(const ScriptValue &a, const ScriptValue &b)
{
    if (integers(a, b))
        return made(int(unsigned(a.toInteger()) - unsigned(b.toInteger())), a, b, &ofDifference);
    return made(checked(decimalSum(a.toFloat(), -b.toFloat())), a, b, &ofDifference);
}

ScriptValue multiply(const ScriptValue &a, const ScriptValue &b)
{
    if (integers(a, b))
        return made(int(unsigned(a.toInteger()) * unsigned(b.toInteger())), a, b, &ofProduct);
    return made(checked(a.toFloat() * b.toFloat()), a, b, &ofProduct);
}

ScriptValue divide(const ScriptValue &a, const ScriptValue &b)
{
    const double by = b.toFloat();
    if (by == 0)
        throw ERTE{QStringLiteral("Floating point division by zero")};
    return made(checked(a.toFloat() / by), a, b, &ofQuotient);
}

ScriptValue quotient(const ScriptValue &a, const ScriptValue &b)
{
    const int by = divisor(b);
    const ScriptValue whole = by == -1 ? negate(a.toInteger()) : a.toInteger() / by; // the smallest has no opposite
    return made(whole, a, b, &ofQuotient);
}

ScriptValue remainder(const ScriptValue &a, const ScriptValue &b)
{
    const int by = divisor(b);
    return made(by == -1 ? 0 : a.toInteger() % by, a, b, &ofQuotient);
}

ScriptValue negate(const ScriptValue &a)
{
    ScriptValue opposite = -a.toFloat();
    if (a.kind() == ScriptValue::Integer)
        opposite = int(0u - unsigned(a.toInteger()));
    opposite.origin = a.origin.reading() == Reading::Credit ? a.origin.mended() : a.origin;
    return opposite;
}
