#include "language/tree.h"

#include <QVarLengthArray>

void TVarExpr::refuse() const
{
    throw ERuntimeError{QStringLiteral("Variable %1 is not defined.").arg(Item.Name), Position};
}

// ---- Elements of arrays

const ScriptArray &TArrayExpr::checkedArray() const
{
    const ScriptValue &value = Item.Value();
    if (value.isEmpty())
        throw ERTE{QStringLiteral("Variable %1 is not defined.").arg(Item.Name)};
    const size_t dimensions = value.kind() == ScriptValue::Array ? value.array().sizes.size() : 0;
    if (dimensions != Indices.size())
        throw ERTE{QStringLiteral("Bad number of indices (%1 instead of %2)").arg(Indices.size()).arg(dimensions)};
    return value.array();
}

size_t TArrayExpr::ElementOffset()
{
    size_t offset = 0, step = 1;
    for (size_t i = 0; i < Indices.size(); ++i) {
        ScriptValue slot;
        const int index = Indices[i]->Read(slot).toInteger();
        const int size = checkedArray().sizes[i]; // a function in the index may have changed the array
        if (index < 0 || index >= size) {
            throw ERTE{QStringLiteral("Array index (%1) out of bounds (dimension %2 has bounds [0..%3])")
                           .arg(index)
                           .arg(i + 1)
                           .arg(size - 1)};
        }
        offset += size_t(index) * step;
        step *= size_t(size);
    }
    if (offset >= checkedArray().elements.size())
        throw ERTE{QStringLiteral("Array index out of bounds")};
    return offset;
}

const ScriptValue &TArrayExpr::element()
{
    return located(Position, [&]() -> const ScriptValue & {
        checkedArray();
        const size_t offset = ElementOffset();
        return Item.Value().array().elements[offset];
    });
}

void TArrayExpr::Assign(ScriptValue value)
{
    located(Position, [&] {
        const TypeSet elementTypes = checkedArray().elementTypes;
        if (!(value.types() & elementTypes)) {
            throw ERTE{QStringLiteral("Variable %1 expects type %2 instead of type %3.")
                           .arg(Item.Name, TypeSetText(elementTypes), TypeSetText(value.types()))};
        }
        if (value.kind() == ScriptValue::Array)
            throw ERTE{QStringLiteral("Invalid variant type conversion")};
        const size_t offset = ElementOffset();
        Item.writableArray().elements[offset] = std::move(value);
    });
}

bool TArrayExpr::setsVariables() const
{
    return std::any_of(Indices.begin(), Indices.end(), [](const auto &index) { return index->setsVariables(); });
}

// ---- Calls

void TFuncExpr::AddArg(std::unique_ptr<TExpr> argument)
{
    if (argument->setsVariables()) {
        argumentsSet = true;
        for (; settledFrom < Args.size(); ++settledFrom) // a block has thousands of them
            Args[settledFrom].settled = false;
    }
    height = std::max(height, argument->height + 1);
    Args.push_back({std::move(argument)});
}

bool TFuncExpr::setsVariables() const
{
    return argumentsSet || !Func->setsNothing();
}

void TFuncExpr::rematch()
{
    located(Position, [&] {
        matched = watching = false;
        TTypes types;
        for (Argument &arg : Args) {
            types.push_back(arg.node->argumentTypes());
            arg.variable = arg.node->typedBy();
            if (arg.variable) {
                arg.variableTypes = arg.variable->Types();
                watching = true;
            }
        }
        const Match match = matchArguments(*Func, types);
        for (size_t i = 0; i < Args.size(); ++i)
            Args[i].asNode = match.types[i] & (Types::Var | Types::Func);
        pattern = match.pattern;
        matched = true;
    });
}

ScriptValue TFuncExpr::Eval()
{
    checkStopped();
    match();
    const auto count = qsizetype(Args.size());
    QVarLengthArray<ScriptValue, 6> frame(count);
    QVarLengthArray<const ScriptValue *, 6> values(count);
    const bool inPlace = Func->setsNothing();
    for (qsizetype i = 0; i < count; ++i) {
        Argument &arg = Args[size_t(i)];
        if (arg.asNode) {
            values[i] = &frame[i];
        } else if (inPlace && arg.settled) {
            values[i] = &arg.node->Read(frame[i]);
        } else {
            frame[i] = arg.node->Eval();
            values[i] = &frame[i];
        }
    }
    TArgList list;
    list.values = values.data();
    list.frame = frame.data();
    list.call = this;
    list.count = int(count);
    list.pattern = pattern;
    for (const ScriptValue *value : values)
        list.origin |= value->origin;
    if (Func->traits & Measures)
        list.origin = list.origin.mended();
    return located(Position, [&] {
        if (!(Func->traits & Unasked) && Func->host->AbortRequested())
            throw EAbort();
        ScriptValue result = Func->caller(Func->entry, *Func->host, list);
        if (!(result.types() & Func->ResultTypes & Types::Basic)) {
            throw ERTE{
                QStringLiteral("Function %1 returns type %2 instead of %3")
                    .arg(QString::fromLatin1(Func->Name), TypeSetText(result.types()), TypeSetText(Func->ResultTypes))};
        }
        result.inherit(list.origin);
        return result;
    });
}

// ---- What a function sees of its arguments

const ScriptValue TArgList::nothing;

const QByteArray &TArgList::converted(int index)
{
    static const QByteArray none;
    if (index >= count)
        return none;
    ScriptValue text = values[index]->toBytes();
    frame[index] = std::move(text);
    values[index] = &frame[index];
    return frame[index].bytes();
}

ScriptValue TArgList::Evaluate(int index) const
{
    ScriptValue value = call->arg(size_t(index)).Eval();
    origin |= value.origin;
    return value;
}

TDataItem &TArgList::Item(int index) const
{
    return static_cast<TVarExpr &>(call->arg(size_t(index))).Item;
}

void TArgList::Assign(int index, ScriptValue value) const
{
    value.inherit(origin);
    static_cast<TVarExpr &>(call->arg(size_t(index))).Assign(std::move(value));
}
