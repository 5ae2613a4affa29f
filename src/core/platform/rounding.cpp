#include "platform/rounding.h"

#include "platform/numberformat.h"

#include <cmath>

qint64 roundHalfEven(double value)
{
    const double down = std::floor(value), rest = value - down;
    const qint64 low = qint64(down);
    if (rest != 0.5)
        return rest < 0.5 ? low : low + 1;
    return low % 2 == 0 ? low : low + 1;
}

qint64 roundHalfUp(double value)
{
    const double down = std::floor(value);
    return qint64(down) + (value - down >= 0.5 ? 1 : 0);
}

qint64 roundHalfDown(double value)
{
    const double down = std::floor(value);
    return qint64(down) + (value - down > 0.5 ? 1 : 0);
}

qint64 roundHalfAway(double value)
{
    return value < 0 ? -roundHalfUp(-value) : roundHalfUp(value);
}

qint64 scaleFloor(qint64 value, qint64 numerator, qint64 denominator)
{
    const qint64 product = value * numerator;
    const qint64 quotient = product / denominator;
    return product % denominator != 0 && (product < 0) != (denominator < 0) ? quotient - 1 : quotient;
}

qint64 scaleCeil(qint64 value, qint64 numerator, qint64 denominator)
{
    return -scaleFloor(-value, numerator, denominator);
}

qint64 scaleHalfEven(qint64 value, qint64 numerator, qint64 denominator)
{
    const qint64 down = scaleFloor(value, numerator, denominator);
    const qint64 twice = 2 * (value * numerator - down * denominator); // between 0 and 2 * denominator
    const qint64 against = denominator;
    if (twice == against)
        return down % 2 == 0 ? down : down + 1;
    return (against > 0 ? twice > against : twice < against) ? down + 1 : down;
}

double roundDecimals(double value, int decimals)
{
    return fixedNumber(value, decimals).toDouble();
}
