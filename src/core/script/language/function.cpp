#include "language/function.h"

#include "language/tokenizer.h"
#include "platform/text.h"

namespace {

struct TypeWord
{
    int kind;
    TypeSet types;
};
constexpr TypeWord TypeWords[] = {
    {word("INTEGER"), Types::Integer},
    {word("FLOAT"), Types::Float},
    {word("STRING"), Types::Text},
    {word("BOOLEAN"), Types::Boolean},
    {word("MULT"), Types::Integer | Types::Float},
    {word("ADD"), Types::Integer | Types::Float | Types::Text},
    {word("ALL"), Types::Basic},
    {word("VOID"), Types::Void},
};

TypeSet ParseTypeName(TokenList &tokens)
{
    for (const TypeWord &type : TypeWords) {
        if (tokens.AcceptToken(type.kind))
            return type.types;
    }
    tokens.RaiseSyntaxError(QStringLiteral("Name of a type or \")\" expected"));
}

TypeSet ParseModifiers(TokenList &tokens)
{
    TypeSet types = 0;
    if (tokens.AcceptToken(word("VAR")))
        types = Types::Var;
    else if (tokens.AcceptToken(word("FUNC")))
        types = Types::Func;
    if (tokens.AcceptToken(word("ARRAY")))
        types |= Types::Array;
    return types;
}

TTypes ParsePattern(TokenList &tokens)
{
    TTypes pattern;
    if (tokens.AcceptToken(word(")")))
        return pattern;
    for (;;) {
        TypeSet types = ParseModifiers(tokens);
        do {
            types |= ParseTypeName(tokens);
            if (tokens.AcceptToken(word("OPEN"))) {
                types |= Types::Open;
                break;
            }
        } while (!tokens.PeekToken(word(",")) && !tokens.PeekToken(word(")")));
        pattern.push_back(types);
        if (tokens.AcceptToken(word(")")))
            return pattern;
        if (!tokens.AcceptToken(word(",")))
            tokens.RaiseSyntaxError(QStringLiteral("\")\" expected."));
    }
}

bool TypeFits(TypeSet parameter, TypeSet argument)
{
    constexpr TypeSet modifiers = Types::Var | Types::Array | Types::Func;
    return (parameter & argument & Types::Basic) && (parameter & modifiers & ~argument) == 0;
}

TypeSet matchedType(TypeSet parameter, TypeSet argument)
{
    return argument & ((parameter & (Types::Var | Types::Array | Types::Func)) | Types::Basic);
}

bool Fits(const TTypes &pattern, const TTypes &arguments, TTypes &matched)
{
    matched.clear();
    size_t i = 0;
    for (const TypeSet argument : arguments) {
        if (i < pattern.size() && (pattern[i] & Types::Open) && !TypeFits(pattern[i], argument))
            ++i;
        if (i == pattern.size() || !TypeFits(pattern[i], argument))
            return false;
        matched.push_back(matchedType(pattern[i], argument));
        if (!(pattern[i] & Types::Open))
            ++i;
    }
    while (i < pattern.size() && (pattern[i] & Types::Open))
        ++i;
    return i == pattern.size();
}

// The same walk for the only pattern of a function, with a message that says what is wrong.
TTypes CheckArgs(const TFunction &function, const TTypes &arguments)
{
    const TTypes &pattern = function.Patterns.front();
    const QString name = fromAnsi(function.Name);
    TTypes matched;
    size_t i = 0;
    for (const TypeSet argument : arguments) {
        if (i == pattern.size())
            throw ERTE{QStringLiteral("Too many arguments for function %1!").arg(name)};
        while (!TypeFits(pattern[i], argument)) {
            if (!(pattern[i] & Types::Open) || i + 1 == pattern.size()) {
                // "Funktion" is what callers and stored scripts have always got.
                throw ERTE{QStringLiteral("Funktion %1 expects type %2 instead of type %3 at argument %4")
                               .arg(name, TypeSetText(pattern[i]), TypeSetText(argument))
                               .arg(matched.size() + 1)};
            }
            ++i;
        }
        matched.push_back(matchedType(pattern[i], argument));
        if (!(pattern[i] & Types::Open))
            ++i;
    }
    for (; i < pattern.size(); ++i) {
        if (!(pattern[i] & Types::Open)) {
            throw ERTE{QStringLiteral("Not enough arguments for function %1 (%2 instead of %3).")
                           .arg(name)
                           .arg(arguments.size())
                           .arg(pattern.size())};
        }
    }
    return matched;
}

} // namespace

QString toText(const TTypes &types)
{
    QStringList texts;
    for (const TypeSet type : types)
        texts << TypeSetText(type);
    return u'(' + texts.join(QStringLiteral(", ")) + u')';
}

void ParsePatterns(TokenList &tokens, TFunction &function)
{
    if (tokens.PeekToken(word("("))) {
        do {
            if (!tokens.AcceptToken(word("(")))
                tokens.RaiseSyntaxError(QStringLiteral("\"(\" expected."));
            function.Patterns.push_back(ParsePattern(tokens));
        } while (tokens.AcceptToken(word(",")));
    } else {
        function.Patterns.emplace_back();
    }
    if (tokens.AcceptToken(word(":"))) {
        function.ResultTypes = tokens.AcceptToken(word("ARRAY")) ? Types::Array : 0;
        while (!tokens.atEnd() && !tokens.PeekToken(word(";")))
            function.ResultTypes |= ParseTypeName(tokens);
    }
}

TFunction ParseDeclaration(const char *declaration)
{
    TokenList tokens(declaration);
    if (!tokens.PeekToken(TToken::Identifier))
        tokens.RaiseSyntaxError(QStringLiteral("Name expected"));
    TFunction function;
    function.Name = tokens.take().text;
    ParsePatterns(tokens, function);
    return function;
}

Match matchArguments(const TFunction &function, const TTypes &arguments)
{
    Match match;
    if (function.Patterns.size() == 1) {
        match.types = CheckArgs(function, arguments);
        return match;
    }
    for (const TTypes &pattern : function.Patterns) {
        if (Fits(pattern, arguments, match.types))
            return match;
        ++match.pattern;
    }
    QStringList patterns;
    for (const TTypes &pattern : function.Patterns)
        patterns << toText(pattern);
    throw ERTE{QStringLiteral("The arguments don't fit to a parameter pattern:\n\rArguments: %1\n\rParameter "
                              "patterns:\n\r%2\n\rFunction: %3")
                   .arg(toText(arguments), patterns.join(QStringLiteral("\n\r")), fromAnsi(function.Name))};
}
