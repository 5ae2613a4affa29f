#pragma once

#include "language/errors.h"
#include "language/function.h"

#include <new>

// The compiled script: a tree of expressions.

// Runs the work; what a function throws is reported at the position.
template <class Work> auto located(int position, Work work) -> decltype(work())
{
    try {
        return work();
    } catch (const ERTE &error) {
        throw ERuntimeError{error.message, position};
    } catch (const std::bad_alloc &) {
        throw ERuntimeError{QStringLiteral("Out of memory"), position};
    }
}

// How a statement ended.
enum class Flow : quint8 { Next, Break, Continue, Exit };

class TExpr
{
public:
    explicit TExpr(int position) : Position(position) {}
    virtual ~TExpr() = default;

    virtual ScriptValue Eval() = 0;
    // The value where it is, or evaluated into the slot. It stays there until a variable is set.
    virtual const ScriptValue &Read(ScriptValue &slot)
    {
        slot = Eval();
        return slot;
    }
    virtual Flow Execute()
    {
        Eval();
        return Flow::Next;
    }
    virtual TypeSet argumentTypes() const = 0;                   // as a call sees it that gets this for an argument
    virtual const TDataItem *typedBy() const { return nullptr; } // the variable on which these types depend
    virtual bool setsVariables() const { return false; }

    int Position;   // in the script text, for messages
    int height = 1; // of the tree below
};

class TConstExpr : public TExpr
{
public:
    TConstExpr(ScriptValue value, int position) : TExpr(position), Value(std::move(value)) {}
    ScriptValue Eval() override { return Value; }
    const ScriptValue &Read(ScriptValue &) override { return Value; }
    TypeSet argumentTypes() const override { return Value.types(); }

    const ScriptValue Value;
};

class TVarExpr : public TExpr
{
public:
    TVarExpr(TDataItem &item, int position) : TExpr(position), Item(item) {}
    ScriptValue Eval() override { return defined(); }
    const ScriptValue &Read(ScriptValue &) override { return defined(); }
    TypeSet argumentTypes() const override { return Item.Types() | Types::Var; }
    const TDataItem *typedBy() const override { return &Item; }
    virtual void Assign(ScriptValue value) { Item.Assign(std::move(value)); } // throws ERTE

    TDataItem &Item;

private:
    const ScriptValue &defined() const
    {
        if (Item.Value().isEmpty())
            refuse();
        return Item.Value();
    }
    [[noreturn]] void refuse() const;
};

class TArrayExpr : public TVarExpr
{
public:
    using TVarExpr::TVarExpr;
    ScriptValue Eval() override { return element(); }
    const ScriptValue &Read(ScriptValue &) override { return element(); }
    TypeSet argumentTypes() const override { return Item.Types() | Types::Var | Types::Array; }
    bool setsVariables() const override;
    void Assign(ScriptValue value) override;

    std::vector<std::unique_ptr<TExpr>> Indices;

private:
    const ScriptValue &element();
    size_t ElementOffset();
    const ScriptArray &checkedArray() const;
};

// A call: of a function, or of what gives a statement or an operator its meaning.
class TFuncExpr : public TExpr
{
public:
    TFuncExpr() : TExpr(-1) {}

    void AddArg(std::unique_ptr<TExpr> argument);
    ScriptValue Eval() override;
    TypeSet argumentTypes() const override { return Func->ResultTypes | Types::Func; }
    bool setsVariables() const override;

    std::shared_ptr<const TFunction> Func;
    const std::atomic_bool *stopped = nullptr;

    struct Argument
    {
        std::unique_ptr<TExpr> node;
        bool settled = true;                 // no later argument sets a variable: the value may be read in its place
        bool asNode = false;                 // the function wants the variable or the call itself
        const TDataItem *variable = nullptr; // on which its type depends,
        TypeSet variableTypes = 0;           // and what that was when the pattern was chosen
    };
    std::vector<Argument> Args;

protected:
    TExpr &arg(size_t index) { return *Args[index].node; }
    // Which pattern the arguments fit. The types of variables are only known when the script runs, so the answer is
    // kept until one of them has changed.
    int match()
    {
        if (!matched || (watching && typesChanged()))
            rematch();
        return pattern;
    }
    void checkStopped() const
    {
        if (stopped->load(std::memory_order_relaxed))
            throw ERuntimeError{QStringLiteral("Script stopped."), Position};
    }

private:
    friend class TArgList;
    bool typesChanged() const
    {
        return std::any_of(Args.begin(), Args.end(), [](const Argument &arg) {
            return arg.variable && arg.variable->Types() != arg.variableTypes;
        });
    }
    void rematch();

    bool argumentsSet = false; // variables, when they are evaluated
    size_t settledFrom = 0;    // none before it is
    bool matched = false, watching = false;
    int pattern = 0;
};
