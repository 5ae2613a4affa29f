#pragma once

#include "script/value.h"

// What the operators of the language compute. Integers wrap at 32 bits; an integer with a float gives a float.
// They throw ERTE. A result has the origin of its parts, unless the operation mends what was misread.

int compare(const ScriptValue &a, const ScriptValue &b); // below, equal to or above 0

ScriptValue add(const ScriptValue &a, const ScriptValue &b); // joins texts
ScriptValue subtract(const ScriptValue &a, const ScriptValue &b);
ScriptValue multiply(const ScriptValue &a, const ScriptValue &b);
ScriptValue divide(const ScriptValue &a, const ScriptValue &b);
ScriptValue quotient(const ScriptValue &a, const ScriptValue &b);
ScriptValue remainder(const ScriptValue &a, const ScriptValue &b);
ScriptValue negate(const ScriptValue &a);
