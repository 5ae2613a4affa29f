#pragma once

#include <QString>

// An amount as people type it, with "." before its decimals: "1.234,56" becomes "1234.56". Points part the thousands
// where a comma follows them, and in fields of fewer than three decimals, as in "1.234"; any other point is the comma
// of the number keys.
QString typedNumber(QString typed, int decimals);
