#include "platform/decimalsum.h"

#include <QtGlobal>

#include <algorithm>
#include <iterator>

namespace {

double rounded(double value, double unit)
{
    const double scaled = value * unit;
    return double(qint64(scaled + std::copysign(0.5, scaled))) / unit;
}

} // namespace

double decimalSum(double a, double b)
{
    static constexpr double Tens[] = {1,   1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                      1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    const double sum = a + b;
    const double larger = std::max(std::fabs(a), std::fabs(b));
    if (!(larger < 1e15)) // the first digits that a double loses are decimals
        return sum;
    // As much as both may lack of the numbers that they stand for, when they are products themselves.
    const double noise = 6e-16 * larger;
    if (larger < 1e9) { // millionths are enough for money, and found at a fraction of the cost
        const double decimal = rounded(sum, 1e6);
        if (std::fabs(decimal - sum) <= noise)
            return decimal;
    }
    const double *unit = std::end(Tens) - 1;
    while (larger * *unit >= 1e15)
        --unit;
    const double decimal = rounded(sum, *unit);
    return std::fabs(decimal - sum) <= noise ? decimal : sum;
}
