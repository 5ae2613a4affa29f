#include "script/value.h"

#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "script/script.h"

#include <cmath>

namespace {

[[noreturn]] void refuseConversion()
{
    throw ERTE{QStringLiteral("Invalid variant type conversion")};
}

ScriptValue initial(TypeSet elementTypes)
{
    switch (elementTypes) {
    case Types::Boolean:
        return false;
    case Types::Integer:
        return 0;
    case Types::Float:
        return 0.0;
    default:
        return QByteArray();
    }
}

} // namespace

QString TypeSetText(TypeSet types)
{
    static constexpr std::pair<TypeSet, const char *> names[] = {
        {Types::Void, "VOID"},   {Types::Integer, "INTEGER"}, {Types::Float, "FLOAT"},
        {Types::Text, "STRING"}, {Types::Boolean, "BOOLEAN"},
    };
    QStringList basic;
    for (const auto &[bit, name] : names) {
        if (types & bit)
            basic << QString::fromLatin1(name);
    }
    QString text = basic.join(u'/');
    if (types & Types::Func)
        text.prepend(QStringLiteral("FUNC "));
    if (types & Types::Var)
        text.prepend(QStringLiteral("VAR "));
    if (types & Types::Array)
        text.prepend(QStringLiteral("ARRAY "));
    if (types & Types::Open)
        text.append(QStringLiteral(" OPEN"));
    return text;
}

ScriptValue::ScriptValue(const QString &text) : ScriptValue(toAnsi(text)) {}

ScriptValue::ScriptValue(ScriptArray array) : tag(Array), block(new ScriptArray(std::move(array)))
{
    block->users = 1;
}

void ScriptValue::share(const ScriptValue &other)
{
    if (tag == Text) {
        new (&string) QByteArray(other.string);
    } else {
        block = other.block;
        ++block->users;
    }
}

void ScriptValue::destroy()
{
    if (tag == Text)
        string.~QByteArray();
    else if (--block->users == 0)
        delete block;
}

ScriptArray &ScriptValue::writableArray()
{
    if (block->users > 1) {
        auto *own = new ScriptArray(*block);
        own->users = 1;
        --block->users;
        block = own;
    }
    return *block;
}

void ScriptValue::inherit(Origin from)
{
    if (!from.isKnown() || tag == Boolean)
        return;
    const bool isNoDay = isNumber() && std::fabs(toFloat()) < 1;
    origin |= from.reading() == Reading::NoDay && !isNoDay ? from.mended() : from;
}

TypeSet ScriptValue::arrayTypes() const
{
    return block->elementTypes | Types::Array;
}

bool ScriptValue::convertToBoolean() const
{
    return convertToFloat() != 0;
}

int ScriptValue::convertToInteger() const
{
    const double value = toFloat();
    if (!(value > -2147483648.5 && value < 2147483647.5))
        refuseConversion();
    return int(roundHalfEven(value));
}

double ScriptValue::convertToFloat() const
{
    double value = 0;
    switch (tag) {
    case Integer:
        return whole;
    case Boolean:
        return truth;
    case Text:
        if (parseNumber(fromAnsi(string), value))
            return value;
        break;
    default:
        break;
    }
    refuseConversion();
}

QByteArray ScriptValue::convertToBytes() const
{
    switch (tag) {
    case Empty:
        return {};
    case Boolean:
        return truth ? "True" : "False";
    case Integer:
        return QByteArray::number(whole);
    case Float:
        return toAnsi(FloatToStrPoint(number));
    default:
        refuseConversion();
    }
}

QString ScriptValue::toText() const
{
    return fromAnsi(toBytes());
}

ScriptArray::ScriptArray(TypeSet elementTypes, std::vector<int> sizes)
    : elementTypes(elementTypes), sizes(std::move(sizes))
{
    elements.resize(elementCount(this->sizes), initial(elementTypes));
}

size_t ScriptArray::elementCount(const std::vector<int> &sizes)
{
    size_t count = 1;
    for (const int size : sizes) {
        count *= size_t(std::max(size, 0));
        if (size < 0 || count > MaxElements)
            throw ERTE{QStringLiteral("Error creating variant array")};
    }
    return count;
}

void ScriptArray::resizeLast(int size)
{
    std::vector<int> newSizes = sizes;
    newSizes.back() = size;
    elements.resize(elementCount(newSizes), initial(elementTypes));
    sizes = std::move(newSizes);
}
