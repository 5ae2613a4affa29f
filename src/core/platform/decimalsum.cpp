#include "platform/decimalsum.h"

#include <algorithm>
#include <cmath>
#include <iterator>

double decimalSum(double a, double b)
{
    static constexpr double Tens[] = {1,   1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                      1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    const double sum = a + b;
    if (sum == std::trunc(sum)) // the first digits that a double loses are decimals
        return sum;
    // An operand is exact to its 15th digit, and the sum only as far as the larger one.
    const double largest = std::max({std::fabs(a), std::fabs(b), std::fabs(sum)});
    if (!(largest < 1e15))
        return sum;
    const double *unit = std::end(Tens) - 1;
    while (largest * *unit >= 1e15)
        --unit;
    const double decimal = std::nearbyint(sum * *unit) / *unit;
    return std::fabs(decimal - sum) <= 1e-15 * largest ? decimal : sum;
}
