#pragma once

#include "script/script.h"

// What the functions of the language itself share.
class LanguageHost : public ScriptHost
{
public:
    explicit LanguageHost(const TFuncs &functions) : functions(functions) {}

    const TFuncs &functions;
};

void AddLibrary(TFuncs &functions, LanguageHost &host);
