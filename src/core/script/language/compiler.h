#pragma once

#include "language/tokenizer.h"
#include "language/tree.h"

// Turns the text of a script into its tree. The parser knows the syntax only: every statement and every operator is a
// call of the function that the table has under its name. Throws what language/errors.h holds.
class Compiler
{
public:
    Compiler(const QByteArray &text, const TFuncs &functions, std::deque<TDataItem> &hostItems,
             std::deque<TDataItem> &ownItems, const std::atomic_bool &stopped);

    std::unique_ptr<TExpr> ParseScript();

private:
    using Expr = std::unique_ptr<TExpr>;
    using Call = std::unique_ptr<TFuncExpr>;
    class Depth;

    void ParseConst();
    Expr ParseStatement();
    Expr ParseSimpleStatement();
    Expr ParseBlock();
    Expr ParseIf();
    Expr ParseWhile();
    Expr ParseLoopBody();
    Expr ParseRepeat();
    Expr ParseFor();
    Expr ParseAssignment();
    Expr ParseCall();
    Expr ParseRelation();
    Expr ParseSimpleExpression();
    Expr ParseTerm();
    Expr ParseFactor();
    Expr ParseLiteral();
    Expr ParseVariable();

    Call make(const QByteArray &function, int position);
    Call make(const QByteArray &function) { return make(function, tokens.position()); }
    Expr make(const QByteArray &function, Expr operand);
    Expr chain(std::initializer_list<int> operators, Expr (Compiler::*operand)());
    Expr binary(Expr left, Expr (Compiler::*operand)());
    bool peekAny(std::initializer_list<int> kinds);
    Expr constant(ScriptValue value) { return std::make_unique<TConstExpr>(std::move(value), tokens.position()); }
    static Expr folded(Call call);
    void expect(int kind, const char *message);
    void remember(TDataItem &item);

    TokenList tokens;
    const TFuncs &functions;
    std::deque<TDataItem> &ownItems;
    const std::atomic_bool &stopped;
    QHash<QString, TDataItem *> names;
    int depth = 0, loops = 0; // around what is being read
};
