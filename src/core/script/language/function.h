#pragma once

#include "script/script.h"

class TokenList;

// One parameter pattern of a function: a type set for each parameter.
using TTypes = std::vector<TypeSet>;
QString toText(const TTypes &types); // "(INTEGER, STRING OPEN)"

class TFuncExpr;

// A function that scripts can call, or the meaning of a statement or an operator.
struct TFunction
{
    QByteArray Name; // upper case
    TypeSet ResultTypes = Types::Void;
    std::vector<TTypes> Patterns; // overloads, tried in this order

    // Statements and operators have a node of their own; everything else is called with its arguments.
    using MakeNode = std::unique_ptr<TFuncExpr> (*)();
    MakeNode make = nullptr;

    ScriptValue (*caller)(const void *entry, ScriptHost &host, TArgList &args) = nullptr;
    const void *entry = nullptr;
    ScriptHost *host = nullptr;
    int traits = Usual;

    bool setsNothing() const { return traits & SetsNothing; }
};

// "Replace (string,string,string) : string": the name, the patterns, the result.
TFunction ParseDeclaration(const char *declaration);
void ParsePatterns(TokenList &tokens, TFunction &function); // all after the name

// Which pattern the arguments fit, and for each argument what the parameter made of it: the basic bits that remain,
// and the modifiers with which the function wants the variable or the call itself.
struct Match
{
    int pattern = 0;
    TTypes types;
};
Match matchArguments(const TFunction &function, const TTypes &arguments); // throws ERTE
