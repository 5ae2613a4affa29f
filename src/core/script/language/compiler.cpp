#include "language/compiler.h"

// A script from outside must not overflow the stack with its parentheses.
class Compiler::Depth
{
public:
    explicit Depth(Compiler &compiler) : depth(compiler.depth)
    {
        if (++depth > 1000)
            compiler.tokens.RaiseSyntaxError(QStringLiteral("Expression or statement too deeply nested"));
    }
    ~Depth() { --depth; }

private:
    int &depth;
};

Compiler::Compiler(const QByteArray &text, const TFuncs &functions, std::deque<TDataItem> &hostItems,
                   std::deque<TDataItem> &ownItems, const std::atomic_bool &stopped)
    : tokens(text), functions(functions), ownItems(ownItems), stopped(stopped)
{
    for (TDataItem &item : hostItems)
        remember(item);
}

// The first item of a name is the one that counts: a script's CONST doesn't replace a constant of the host.
void Compiler::remember(TDataItem &item)
{
    if (!names.contains(item.Name))
        names.insert(item.Name, &item);
}

void Compiler::expect(int kind, const char *message)
{
    if (!tokens.AcceptToken(kind))
        tokens.RaiseSyntaxError(QString::fromLatin1(message));
}

// ---- Nodes

Compiler::Call Compiler::make(const QByteArray &function, int position)
{
    const auto found = functions.Find(function);
    if (!found)
        throw ESyntaxError{QStringLiteral("Function %1 is not defined").arg(QString::fromLatin1(function)), position};
    Call call = found->make ? found->make() : std::make_unique<TFuncExpr>();
    call->Func = found;
    call->Position = position;
    call->stopped = &stopped;
    return call;
}

Compiler::Expr Compiler::make(const QByteArray &function, Expr operand)
{
    Call call = make(function);
    call->AddArg(std::move(operand));
    return folded(std::move(call));
}

// An operator whose operands are all constants is computed here and now.
Compiler::Expr Compiler::folded(Call call)
{
    for (const auto &arg : call->Args) {
        if (!dynamic_cast<const TConstExpr *>(arg.node.get()))
            return call;
    }
    return std::make_unique<TConstExpr>(call->Eval(), call->Position);
}

// ---- Statements

Compiler::Expr Compiler::ParseScript()
{
    Call script = make("SCRIPT", -1);
    while (tokens.AcceptToken(word("CONST")))
        ParseConst();
    while (!tokens.atEnd()) {
        script->AddArg(ParseStatement());
        if (!tokens.atEnd())
            expect(word(";"), "\";\" expected.");
    }
    return script;
}

void Compiler::ParseConst()
{
    if (tokens.PeekToken(TToken::Identifier)) {
        const QString name = QString::fromLatin1(tokens.take().text);
        expect(word("="), "\"=\" expected.");
        if (tokens.atEnd())
            tokens.RaiseSyntaxError(QStringLiteral("Name expected"));
        ScriptValue value = ParseRelation()->Eval();
        TDataItem &item = ownItems.emplace_back(name, true, false);
        item.SetValue(std::move(value));
        remember(item);
    }
    expect(word(";"), "\";\" expected.");
}

Compiler::Expr Compiler::ParseStatement()
{
    const Depth nested(*this);
    if (tokens.AcceptToken(word("BEGIN")))
        return ParseBlock();
    if (tokens.AcceptToken(word(";")))
        return make("BEGIN");
    return ParseSimpleStatement();
}

Compiler::Expr Compiler::ParseBlock()
{
    Call block = make("BEGIN");
    while (!tokens.AcceptToken(word("END"))) {
        block->AddArg(ParseStatement());
        if (!tokens.AcceptToken(word(";")) && !tokens.PeekToken(word("END")))
            tokens.RaiseSyntaxError(QStringLiteral("\";\" expected."));
    }
    return block;
}

Compiler::Expr Compiler::ParseSimpleStatement()
{
    if (tokens.AcceptToken(word("IF")))
        return ParseIf();
    if (tokens.AcceptToken(word("WHILE")))
        return ParseWhile();
    if (tokens.AcceptToken(word("REPEAT")))
        return ParseRepeat();
    if (tokens.AcceptToken(word("FOR")))
        return ParseFor();
    if (tokens.atEnd())
        return make("BEGIN");
    if (tokens.PeekSecondToken(word(":=")) || tokens.PeekSecondToken(word("[")))
        return ParseAssignment();
    return ParseCall();
}

// The language has no CASE: a table of codes is a chain of ELSE IF, and a long one must not need a deep recursion here.
Compiler::Expr Compiler::ParseIf()
{
    std::vector<Call> chain;
    bool otherwise;
    do {
        Expr condition = ParseRelation();
        expect(word("THEN"), "THEN expected.");
        Expr statement = ParseStatement();
        otherwise = tokens.AcceptToken(word("ELSE"));
        chain.push_back(make(otherwise ? "ELSE" : "IF"));
        chain.back()->AddArg(std::move(condition));
        chain.back()->AddArg(std::move(statement));
    } while (otherwise && tokens.AcceptToken(word("IF")));

    Expr last = otherwise ? ParseStatement() : nullptr;
    for (; !chain.empty(); chain.pop_back()) {
        if (last)
            chain.back()->AddArg(std::move(last));
        last = std::move(chain.back());
    }
    return last;
}

Compiler::Expr Compiler::ParseWhile()
{
    Call loop = make("WHILE");
    loop->AddArg(ParseRelation());
    expect(word("DO"), "DO expected.");
    loop->AddArg(ParseLoopBody());
    return loop;
}

Compiler::Expr Compiler::ParseLoopBody()
{
    ++loops;
    Expr body = ParseStatement();
    --loops;
    return body;
}

Compiler::Expr Compiler::ParseRepeat()
{
    Call loop = make("REPEAT");
    std::vector<Expr> statements;
    while (!tokens.AcceptToken(word("UNTIL"))) {
        statements.push_back(ParseLoopBody());
        if (!tokens.AcceptToken(word(";")) && !tokens.PeekToken(word("UNTIL")))
            tokens.RaiseSyntaxError(QStringLiteral("\";\" expected."));
    }
    loop->AddArg(ParseRelation());
    for (Expr &statement : statements)
        loop->AddArg(std::move(statement));
    return loop;
}

Compiler::Expr Compiler::ParseFor()
{
    Call loop = make("FOR");
    loop->AddArg(ParseVariable());
    if (!tokens.AcceptToken(word(":="))) // such a loop fails when it runs
        return loop;
    loop->AddArg(ParseRelation());
    const bool down = tokens.AcceptToken(word("DOWNTO"));
    if (!down)
        expect(word("TO"), "TO expected.");
    loop->AddArg(ParseRelation());
    loop->AddArg(std::make_unique<TConstExpr>(down ? -1 : 1, -1));
    expect(word("DO"), "DO expected.");
    loop->AddArg(ParseLoopBody());
    return loop;
}

Compiler::Expr Compiler::ParseAssignment()
{
    if (!tokens.PeekToken(TToken::Identifier))
        tokens.RaiseSyntaxError(QStringLiteral("Variable expected."));
    Call assignment = make("SET");
    assignment->AddArg(ParseVariable());
    if (tokens.AcceptToken(word(":=")))
        assignment->AddArg(ParseRelation());
    return assignment;
}

Compiler::Expr Compiler::ParseCall()
{
    if (!tokens.PeekToken(TToken::Identifier))
        tokens.RaiseSyntaxError(QStringLiteral("Name expected"));
    QByteArray function = tokens.FirstToken()->text;
    if (loops == 0 && (function == "BREAK" || function == "CONTINUE"))
        function += " OUTSIDE";
    Call call = make(function);
    tokens.take();
    if (!tokens.AcceptToken(word("(")) || tokens.AcceptToken(word(")")))
        return call;
    do
        call->AddArg(ParseRelation());
    while (tokens.AcceptToken(word(",")));
    expect(word(")"), "\")\" expected.");
    return call;
}

// ---- Expressions, from the loosest operators to the tightest

bool Compiler::peekAny(std::initializer_list<int> kinds)
{
    return std::any_of(kinds.begin(), kinds.end(), [this](int kind) { return tokens.PeekToken(kind); });
}

// The operator is the next token.
Compiler::Expr Compiler::binary(Expr left, Expr (Compiler::*operand)())
{
    Call call = make(tokens.take().text.toUpper());
    call->AddArg(std::move(left));
    call->AddArg((this->*operand)());
    if (call->height > 5000) // it is evaluated by recursion
        tokens.RaiseSyntaxError(QStringLiteral("Expression too long"));
    return folded(std::move(call));
}

Compiler::Expr Compiler::chain(std::initializer_list<int> operators, Expr (Compiler::*operand)())
{
    Expr left = (this->*operand)();
    while (peekAny(operators))
        left = binary(std::move(left), operand);
    return left;
}

// Comparisons don't chain.
Compiler::Expr Compiler::ParseRelation()
{
    const Depth nested(*this);
    Expr left = ParseSimpleExpression();
    if (!peekAny({word("="), word("<>"), word("<"), word("<="), word(">"), word(">=")}))
        return left;
    return binary(std::move(left), &Compiler::ParseSimpleExpression);
}

Compiler::Expr Compiler::ParseSimpleExpression()
{
    return chain({word("+"), word("-"), word("OR"), word("XOR")}, &Compiler::ParseTerm);
}

Compiler::Expr Compiler::ParseTerm()
{
    return chain({word("*"), word("/"), word("DIV"), word("MOD"), word("AND")}, &Compiler::ParseFactor);
}

Compiler::Expr Compiler::ParseFactor()
{
    const Depth nested(*this);
    if (tokens.AcceptToken(word("+")))
        return ParseFactor();
    if (tokens.AcceptToken(word("-")))
        return make("~", ParseFactor());
    if (tokens.AcceptToken(word("NOT")))
        return make("NOT", ParseFactor());
    if (tokens.AcceptToken(word("("))) {
        Expr expression = ParseRelation();
        expect(word(")"), "\")\" expected.");
        return expression;
    }
    if (tokens.PeekToken(TToken::Identifier)) {
        const QByteArray &name = tokens.FirstToken()->text;
        if (functions.Find(name))
            return ParseCall();
        if (tokens.PeekSecondToken(word("(")))
            tokens.RaiseSyntaxError(QStringLiteral("Function %1 not found").arg(QString::fromLatin1(name)));
        return ParseVariable();
    }
    struct NamedValue
    {
        int kind;
        ScriptValue value;
    };
    const NamedValue values[] = {
        {word("TRUE"), true},
        {word("FALSE"), false},
        {word("STRING"), int(Types::Text)},
        {word("INTEGER"), int(Types::Integer)},
        {word("FLOAT"), int(Types::Float)},
        {word("BOOLEAN"), int(Types::Boolean)},
    };
    for (const NamedValue &named : values) {
        if (tokens.AcceptToken(named.kind))
            return constant(named.value);
    }
    return ParseLiteral();
}

Compiler::Expr Compiler::ParseLiteral()
{
    if (tokens.PeekToken(TToken::String)) {
        QByteArray text;
        while (tokens.FirstToken() && tokens.FirstToken()->kind == TToken::String)
            text += tokens.take().text;
        return constant(text);
    }
    if (tokens.PeekToken(TToken::Integer)) {
        const int position = tokens.position();
        const QByteArray text = tokens.take().text;
        bool valid = false;
        const int value = text.toInt(&valid);
        if (!valid)
            throw EConversion{QStringLiteral("'%1' is not a valid integer value").arg(QString::fromLatin1(text)),
                              position};
        return constant(value);
    }
    if (tokens.PeekToken(TToken::Float))
        return constant(tokens.take().text.toDouble());
    tokens.RaiseSyntaxError(QStringLiteral("Expression expected."));
}

Compiler::Expr Compiler::ParseVariable()
{
    if (!tokens.PeekToken(TToken::Identifier))
        tokens.RaiseSyntaxError(QStringLiteral("Name expected"));
    const int position = tokens.position();
    const QString name = QString::fromLatin1(tokens.take().text);
    TDataItem *item = names.value(name);
    if (!item) {
        item = &ownItems.emplace_back(name, false, false);
        remember(*item);
    }
    if (item->IsConstant)
        return std::make_unique<TConstExpr>(item->Value(), position);
    if (!tokens.AcceptToken(word("[")))
        return std::make_unique<TVarExpr>(*item, position);
    auto element = std::make_unique<TArrayExpr>(*item, position);
    do
        element->Indices.push_back(ParseRelation());
    while (tokens.AcceptToken(word(",")));
    expect(word("]"), "Closing bracket \"]\" expected");
    return element;
}
