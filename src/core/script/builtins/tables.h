#pragma once

#include "script/builtins.h"

// The tables of the built-in functions, one for each source file.
void addValueFunctions(TFuncs &functions, BuiltInHost &host);
void addFormatFunctions(TFuncs &functions, BuiltInHost &host);
void addSlipFunctions(TFuncs &functions, BuiltInHost &host);

// Any other number than a 32-bit integer gives 0.
inline int integerOrZero(double value)
{
    return value >= INT_MIN && value <= INT_MAX ? int(value) : 0;
}
