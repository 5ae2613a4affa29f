#pragma once

#include "script/functionlist.h"

extern const std::span<const ScriptFunction> flowFunctions, textInputFunctions, sqlInputFunctions, outputFunctions,
    formatFunctions, stringFunctions, numberFunctions, linesFunctions, logFunctions;

// Stands for the loop that reads everything and writes a page each time, as the editor's kind of script does it.
inline constexpr char WholeLoop[] = "*";
