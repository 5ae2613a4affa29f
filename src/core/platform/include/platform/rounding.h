#pragma once

#include <QtGlobal>

// One named function for each rule. Each rule of this system names the one it uses; they are not interchangeable,
// and the library's own rounding is used nowhere else.
qint64 roundHalfEven(double value); // 0.5 -> 0, 1.5 -> 2, 2.5 -> 2
qint64 roundHalfUp(double value);   // 0.5 -> 1, -0.5 -> 0
qint64 roundHalfDown(double value); // 0.5 -> 0, -0.5 -> -1
qint64 roundHalfAway(double value); // 0.5 -> 1, -0.5 -> -1

// value * numerator / denominator in integers: doubles make a scaled length one dot too large now and then.
qint64 scaleCeil(qint64 value, qint64 numerator, qint64 denominator);
qint64 scaleFloor(qint64 value, qint64 numerator, qint64 denominator);
qint64 scaleHalfEven(qint64 value, qint64 numerator, qint64 denominator);

double roundDecimals(double value, int decimals); // halves away from zero, as money is rounded
