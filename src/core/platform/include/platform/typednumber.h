#pragma once

#include "platform/result.h"

#include <QString>

#include <optional>

// Numbers as people type them, in every box of every window. Points part the thousands where a comma follows them, and
// where fewer than three decimals are asked for, as in "1.234"; any other point is the comma of the number keys. What
// can't be read is refused when the box is left, and nothing of it is dropped: it would be another number.

// "1.234,56" becomes "1234.56"; nothing for what is no number. There may be more decimals than asked for.
std::optional<QString> typedNumber(QString typed, int decimals);

// The value for a box that takes so many decimals and, unless 0, so many digits before them. An error says what is
// wrong.
Result<double> typedValue(const QString &typed, int decimals, int digits = 0);
