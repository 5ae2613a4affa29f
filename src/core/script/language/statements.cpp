#include "language/statements.h"
#include "language/operators.h"
#include "language/tokenizer.h"
#include "language/tree.h"

namespace {

// ---- Operators

template <ScriptValue (*operation)(const ScriptValue &, const ScriptValue &)> class BinaryExpr final : public TFuncExpr
{
    ScriptValue Eval() override
    {
        match();
        ScriptValue left, right;
        const ScriptValue &a = Args[0].settled ? arg(0).Read(left) : left = arg(0).Eval();
        const ScriptValue &b = arg(1).Read(right);
        return located(Position, [&] { return operation(a, b); });
    }
};

// "+": a long sum of texts grows in one place.
class AddExpr final : public TFuncExpr
{
public:
    // Whether this is "x + a + b ..." and nothing in it sets a variable.
    bool beginsWith(const TDataItem &item) const
    {
        const TExpr *first = Args[0].node.get();
        if (Args[1].node->setsVariables())
            return false;
        if (const auto *sum = dynamic_cast<const AddExpr *>(first))
            return sum->beginsWith(item);
        return typeid(*first) == typeid(TVarExpr) && first->typedBy() == &item;
    }
    // Such a sum without its x, which is a text: all texts that follow it. Answers the whole sum when it is no text.
    ScriptValue gather(const ScriptValue &x, QByteArray &tail, Origin &origin)
    {
        match();
        auto *before = dynamic_cast<AddExpr *>(&arg(0));
        ScriptValue sum = before ? before->gather(x, tail, origin) : ScriptValue(), slot;
        const ScriptValue &next = arg(1).Read(slot);
        origin |= next.origin;
        if (sum.isEmpty() && next.kind() == ScriptValue::Text) {
            tail += next.bytes();
            return {};
        }
        return located(Position, [&] { return add(sum.isEmpty() ? ScriptValue(x.bytes() + tail) : sum, next); });
    }

private:
    ScriptValue Eval() override
    {
        match();
        ScriptValue left, right;
        const ScriptValue &a = Args[0].settled ? arg(0).Read(left) : left = arg(0).Eval();
        const ScriptValue &b = arg(1).Read(right);
        if (&a == &left && a.kind() == ScriptValue::Text && b.kind() == ScriptValue::Text) {
            left.writableBytes() += b.bytes();
            left.origin |= b.origin;
            return left;
        }
        return located(Position, [&] { return add(a, b); });
    }
};

template <ScriptValue (*operation)(const ScriptValue &)> class UnaryExpr final : public TFuncExpr
{
    ScriptValue Eval() override
    {
        match();
        ScriptValue slot;
        const ScriptValue &a = arg(0).Read(slot);
        return located(Position, [&] { return operation(a); });
    }
};

template <bool (*test)(int order)> ScriptValue comparison(const ScriptValue &a, const ScriptValue &b)
{
    return test(compare(a, b));
}
constexpr auto equal = [](int order) { return order == 0; };
constexpr auto unequal = [](int order) { return order != 0; };
constexpr auto less = [](int order) { return order < 0; };
constexpr auto lessEqual = [](int order) { return order <= 0; };
constexpr auto greater = [](int order) { return order > 0; };
constexpr auto greaterEqual = [](int order) { return order >= 0; };

ScriptValue logicalAnd(const ScriptValue &a, const ScriptValue &b)
{
    return a.toBoolean() && b.toBoolean();
}
ScriptValue logicalOr(const ScriptValue &a, const ScriptValue &b)
{
    return a.toBoolean() || b.toBoolean();
}
ScriptValue logicalXor(const ScriptValue &a, const ScriptValue &b)
{
    return a.toBoolean() != b.toBoolean();
}
ScriptValue logicalNot(const ScriptValue &a)
{
    return !a.toBoolean();
}

// ---- Statements

class StatementExpr : public TFuncExpr
{
public:
    // Only where a host's function evaluates a statement that it was given.
    ScriptValue Eval() final
    {
        switch (Execute()) {
        case Flow::Next:
            return {};
        case Flow::Break:
            throw EBreak();
        case Flow::Continue:
            throw EContinue();
        case Flow::Exit:
            throw EExit();
        }
        return {};
    }

protected:
    bool test(size_t index)
    {
        ScriptValue slot;
        return arg(index).Read(slot).toBoolean();
    }
    Flow run(size_t first)
    {
        for (size_t i = first; i < Args.size(); ++i) {
            if (const Flow flow = arg(i).Execute(); flow != Flow::Next)
                return flow;
        }
        return Flow::Next;
    }
    // One pass of a loop: answers Next (also after Continue), Break or Exit.
    Flow pass(size_t first)
    {
        checkStopped();
        try {
            const Flow flow = run(first);
            return flow == Flow::Continue ? Flow::Next : flow;
        } catch (const EBreak &) {
            return Flow::Break;
        } catch (const EContinue &) {
            return Flow::Next;
        }
    }
    static Flow afterLoop(Flow flow) { return flow == Flow::Exit ? Flow::Exit : Flow::Next; }
};

class BeginExpr final : public StatementExpr
{
    Flow Execute() override { return run(0); }
};

class SetExpr final : public StatementExpr
{
    Flow Execute() override
    {
        match();
        located(Position, [this] {
            auto &variable = static_cast<TVarExpr &>(arg(0));
            if (!known) {
                auto *sum = typeid(variable) == typeid(TVarExpr) ? dynamic_cast<AddExpr *>(&arg(1)) : nullptr;
                growth = sum && sum->beginsWith(variable.Item) ? sum : nullptr;
                known = true;
            }
            if (growth && variable.Item.Value().kind() == ScriptValue::Text)
                grow(variable);
            else
                variable.Assign(arg(1).Eval());
        });
        return Flow::Next;
    }

    // "x := x + a": a text that grows piece by piece isn't copied for each of them.
    void grow(TVarExpr &variable)
    {
        QByteArray tail;
        Origin origin = variable.Item.Value().origin;
        ScriptValue sum = growth->gather(variable.Item.Value(), tail, origin);
        if (sum.isEmpty()) {
            variable.Item.Append(tail, origin);
        } else {
            sum.origin = origin;
            variable.Assign(std::move(sum));
        }
    }

    AddExpr *growth = nullptr;
    bool known = false;
};

// A table of codes is a chain of thousands of ELSE IF: neither running nor deleting it may go down into it.
class IfExpr final : public StatementExpr
{
public:
    ~IfExpr() override
    {
        while (IfExpr *const next = following()) {
            const std::unique_ptr<TExpr> holder = std::move(Args[2].node);
            std::vector<Argument> rest = std::move(next->Args);
            Args = std::move(rest);
        }
    }

private:
    IfExpr *following() const
    {
        const bool chained = Args.size() > 2 && typeid(*Args[2].node) == typeid(IfExpr);
        return chained ? static_cast<IfExpr *>(Args[2].node.get()) : nullptr;
    }
    Flow Execute() override
    {
        for (IfExpr *at = this;;) {
            at->match();
            if (at->test(0))
                return at->arg(1).Execute();
            if (IfExpr *const next = at->following())
                at = next;
            else
                return at->Args.size() > 2 ? at->arg(2).Execute() : Flow::Next;
        }
    }
};

class WhileExpr final : public StatementExpr
{
    Flow Execute() override
    {
        match();
        Flow flow = Flow::Next;
        while (flow == Flow::Next && test(0))
            flow = pass(1);
        return afterLoop(flow);
    }
};

class RepeatExpr final : public StatementExpr
{
    Flow Execute() override
    {
        match();
        Flow flow;
        do
            flow = pass(1);
        while (flow == Flow::Next && !test(0));
        return afterLoop(flow);
    }
};

// FOR variable := start TO end DO: variable, start, end, step, statement.
class ForExpr final : public StatementExpr
{
    Flow Execute() override
    {
        match();
        return located(Position, [this] {
            auto &variable = static_cast<TVarExpr &>(arg(0));
            const int start = arg(1).Eval().toInteger();
            const int end = arg(2).Eval().toInteger();
            const int step = arg(3).Eval().toInteger();
            variable.Assign(start);
            Flow flow = Flow::Next;
            while (flow == Flow::Next) {
                const int value = variable.Eval().toInteger(); // the body may have changed it
                if (step > 0 ? value < start || value > end : value < end || value > start)
                    break;
                flow = pass(4);
                if (flow == Flow::Next)
                    variable.Assign(add(variable.Eval(), step));
            }
            return afterLoop(flow);
        });
    }
};

template <Flow flow> class JumpExpr final : public StatementExpr
{
    Flow Execute() override
    {
        match();
        return flow;
    }
};

// Break or Continue that no loop is around.
class StrayJumpExpr final : public StatementExpr
{
    Flow Execute() override
    {
        throw ERuntimeError{QStringLiteral("Break and Continue need a loop around them."), Position};
    }
};

template <class Node> std::unique_ptr<TFuncExpr> make()
{
    return std::make_unique<Node>();
}

struct Meaning
{
    const char *name, *patterns;
    TFunction::MakeNode make;
};

#define NUMBERS "(mult, mult)"
#define COMPARED NUMBERS ", (string, string), (boolean, boolean) : boolean"
#define LOGICAL "(boolean, boolean) : boolean"

const Meaning Meanings[] = {
    {"SCRIPT", "(func all open)", &make<BeginExpr>},
    {"BEGIN", "(func all open)", &make<BeginExpr>},
    {"SET", "(var all, all)", &make<SetExpr>},
    {"EXIT", "()", &make<JumpExpr<Flow::Exit>>},
    {"BREAK", "()", &make<JumpExpr<Flow::Break>>},
    {"CONTINUE", "()", &make<JumpExpr<Flow::Continue>>},
    {"BREAK OUTSIDE", "()", &make<StrayJumpExpr>},
    {"CONTINUE OUTSIDE", "()", &make<StrayJumpExpr>},
    {"IF", "(boolean, func all)", &make<IfExpr>},
    {"ELSE", "(boolean, func all, func all)", &make<IfExpr>},
    {"WHILE", "(func boolean, func all open), (boolean, func all open)", &make<WhileExpr>},
    {"REPEAT", "(func boolean, func all open), (boolean, func all open)", &make<RepeatExpr>},
    {"FOR", "(var integer void, integer, integer, integer, func all open)", &make<ForExpr>},
    {">", COMPARED, &make<BinaryExpr<comparison<greater>>>},
    {"<", COMPARED, &make<BinaryExpr<comparison<less>>>},
    {"=", COMPARED, &make<BinaryExpr<comparison<equal>>>},
    {"<>", COMPARED, &make<BinaryExpr<comparison<unequal>>>},
    {">=", COMPARED, &make<BinaryExpr<comparison<greaterEqual>>>},
    {"<=", COMPARED, &make<BinaryExpr<comparison<lessEqual>>>},
    {"NOT", "(boolean) : boolean", &make<UnaryExpr<logicalNot>>},
    {"AND", LOGICAL, &make<BinaryExpr<logicalAnd>>},
    {"OR", LOGICAL, &make<BinaryExpr<logicalOr>>},
    {"XOR", LOGICAL, &make<BinaryExpr<logicalXor>>},
    {"~", "(mult) : mult", &make<UnaryExpr<negate>>},
    {"+", NUMBERS ", (string, string) : add", &make<AddExpr>},
    {"-", NUMBERS " : mult", &make<BinaryExpr<subtract>>},
    {"*", NUMBERS " : mult", &make<BinaryExpr<multiply>>},
    {"/", NUMBERS " : float", &make<BinaryExpr<divide>>},
    {"DIV", "(integer, integer) : integer", &make<BinaryExpr<quotient>>},
    {"MOD", "(integer, integer) : integer", &make<BinaryExpr<remainder>>},
};

} // namespace

std::vector<TFunction> statementsAndOperators()
{
    std::vector<TFunction> functions;
    for (const Meaning &meaning : Meanings) {
        TFunction function;
        function.Name = meaning.name;
        function.make = meaning.make;
        function.traits = SetsNothing; // an operator; a statement is never an argument
        TokenList patterns(meaning.patterns);
        ParsePatterns(patterns, function);
        functions.push_back(std::move(function));
    }
    return functions;
}
