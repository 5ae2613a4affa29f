#pragma once

#include <QString>

// What ends the compiling or the run of a script from inside. None of these leaves TScript.

struct ERuntimeError
{
    QString message;
    int Position;
};
struct ESyntaxError
{
    QString message;
    int Position;
};
struct EConversion // an integer constant that is too large
{
    QString message;
    int Position;
};

// Break and Continue where a value was expected; as statements they need no exception.
struct EBreak
{
};
struct EContinue
{
};
