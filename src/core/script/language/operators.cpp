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
        return a.bytes() + b.bytes();
    if (integers(a, b))
        return int(unsigned(a.toInteger()) + unsigned(b.toInteger()));
    return checked(decimalSum(a.toFloat(), b.toFloat()));
}

ScriptValue subtract(const ScriptValue &a, const ScriptValue &b)
{
    if (integers(a, b))
        return int(unsigned(a.toInteger()) - unsigned(b.toInteger()));
    return checked(decimalSum(a.toFloat(), -b.toFloat()));
}

ScriptValue multiply(const ScriptValue &a, const ScriptValue &b)
{
    if (integers(a, b))
        return int(unsigned(a.toInteger()) * unsigned(b.toInteger()));
    return checked(a.toFloat() * b.toFloat());
}

ScriptValue divide(const ScriptValue &a, const ScriptValue &b)
{
    const double by = b.toFloat();
    if (by == 0)
        throw ERTE{QStringLiteral("Floating point division by zero")};
    return checked(a.toFloat() / by);
}

ScriptValue quotient(const ScriptValue &a, const ScriptValue &b)
{
    const int by = divisor(b);
    return by == -1 ? negate(a.toInteger()) : ScriptValue(a.toInteger() / by); // the smallest integer has no opposite
}

ScriptValue remainder(const ScriptValue &a, const ScriptValue &b)
{
    const int by = divisor(b);
    return by == -1 ? 0 : a.toInteger() % by;
}

ScriptValue negate(const ScriptValue &a)
{
    if (a.kind() == ScriptValue::Integer)
        return int(0u - unsigned(a.toInteger()));
    return -a.toFloat();
}
