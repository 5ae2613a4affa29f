#pragma once

#include <cmath>

// A double keeps 15 digits of any number, and whole numbers up to 2^53: those of a card have 16 digits.
inline bool isExactWhole(double value)
{
    return std::fabs(value) <= 9007199254740992.0 && value == std::trunc(value);
}

// The sum of two numbers as people work it out, who write them with decimals: 844.39 - 776.32 is 68.07, where the bare
// operation gives 68.06999999999994. It is mended only where it lies as close to such a number as the operands
// themselves do, so long sums of numbers with endless decimals stay as exact as they are.
double decimalSum(double a, double b);
