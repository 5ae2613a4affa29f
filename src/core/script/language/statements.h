#pragma once

#include "language/function.h"

// The meaning of the statements and operators of the language, with the names that the compiler gives them.
std::vector<TFunction> statementsAndOperators();
