#include "language/library.h"

#include "language/format.h"
#include "language/operators.h"
#include "script/texts.h"

#include <cmath>

namespace {

// ---- Variables and arrays

ScriptValue typeOf(LanguageHost &, TArgList &args)
{
    return args.Item(0).Types();
}

ScriptValue step(TArgList &args, ScriptValue (*operation)(const ScriptValue &, const ScriptValue &))
{
    ScriptValue changed = operation(args.Evaluate(0), args.Count() > 1 ? args[1] : ScriptValue(1));
    args.origin = changed.origin;
    args.Assign(0, std::move(changed));
    return {};
}
ScriptValue increase(LanguageHost &, TArgList &args)
{
    return step(args, &add);
}
ScriptValue decrease(LanguageHost &, TArgList &args)
{
    return step(args, &subtract);
}

ScriptValue setArray(LanguageHost &, TArgList &args)
{
    TDataItem &item = args.Item(0);
    if (args.Pattern() == 1) {
        if (item.Value().kind() != ScriptValue::Array)
            throw ERTE{QStringLiteral("Variant is not an array")};
        item.writableArray().resizeLast(args.integer(1));
        return {};
    }
    const TypeSet elementTypes = args.integer(1);
    if (args.Count() - 2 > ScriptArray::MaxDimensions)
        throw ERTE{QStringLiteral("Too much dimensions (max.: %1)").arg(ScriptArray::MaxDimensions)};
    if (elementTypes != Types::Boolean && elementTypes != Types::Integer && elementTypes != Types::Float &&
        elementTypes != Types::Text) {
        throw ERTE{QStringLiteral("Bad array type! (%1) Only basic types allowed.").arg(TypeSetText(elementTypes))};
    }
    std::vector<int> sizes;
    for (int i = 2; i < args.Count(); ++i)
        sizes.push_back(args.integer(i));
    args.Assign(0, ScriptArray(elementTypes, std::move(sizes)));
    return {};
}

ScriptValue length(LanguageHost &, TArgList &args)
{
    if (args.Pattern() == 1)
        return int(args.bytes(0).size());
    if (args[0].kind() != ScriptValue::Array)
        throw ERTE{QStringLiteral("Variant is not an array")};
    return args[0].array().sizes.front();
}

// ---- Numbers. A float parameter always gets a float, or a sum that may be an integer.

int wholeNumber(double value)
{
    return ScriptValue(value).toInteger();
}
ScriptValue roundNumber(LanguageHost &, TArgList &args)
{
    return wholeNumber(args.real(0));
}
ScriptValue truncate(LanguageHost &, TArgList &args)
{
    return wholeNumber(std::trunc(args.real(0)));
}
ScriptValue integerPart(LanguageHost &, TArgList &args)
{
    return std::trunc(args.real(0));
}
ScriptValue fraction(LanguageHost &, TArgList &args)
{
    const double value = args.real(0);
    return value - std::trunc(value);
}

// ---- Texts

ScriptValue insert(LanguageHost &, TArgList &args)
{
    QByteArray text = args.Evaluate(1).toBytes();
    text.insert(std::clamp<qsizetype>(qsizetype(args.integer(2)) - 1, 0, text.size()), args.bytes(0));
    args.Assign(1, std::move(text));
    return {};
}

ScriptValue erase(LanguageHost &, TArgList &args)
{
    QByteArray text = args.Evaluate(0).toBytes();
    const int index = args.integer(1), count = args.integer(2);
    if (index >= 1 && index <= text.size() && count > 0)
        args.Assign(0, text.remove(index - 1, count));
    return {};
}

ScriptValue copy(LanguageHost &, TArgList &args)
{
    return subString(args.bytes(0), args.integer(1), args.integer(2));
}

ScriptValue position(LanguageHost &, TArgList &args)
{
    const QByteArray &part = args.bytes(0);
    return part.isEmpty() ? 0 : int(args.bytes(1).indexOf(part) + 1);
}

ScriptValue strToInt(LanguageHost &, TArgList &args)
{
    const std::optional<int> value = readInteger(args.bytes(0));
    if (!value)
        throw ERTE{QStringLiteral("'%1' is not a valid integer value").arg(args.text(0))};
    return *value;
}

ScriptValue intToStr(LanguageHost &, TArgList &args)
{
    return QByteArray::number(args.integer(0));
}

// Each "%" belongs to one value; a piece of the format runs up to the next one.
ScriptValue formatValues(LanguageHost &, TArgList &args)
{
    const QByteArray format = args.bytes(0);
    QByteArray text;
    qsizetype begin = 0, percent = format.indexOf('%');
    for (int i = 1; i < args.Count() && begin < format.size(); ++i) {
        percent = percent < 0 ? -1 : format.indexOf('%', percent + 1);
        const qsizetype end = percent < 0 ? format.size() : percent;
        text += formatValue(QByteArrayView(format).sliced(begin, end - begin), args[i]);
        begin = end;
    }
    return text;
}

// ---- Date and time

ScriptValue now(LanguageHost &, TArgList &)
{
    return currentTime();
}

ScriptValue formatDateTime(LanguageHost &, TArgList &args)
{
    return formatDate(args.bytes(0), args.real(1));
}

ScriptValue copyright(LanguageHost &host, TArgList &)
{
    if (host.functions.ShowMessage)
        host.functions.ShowMessage(QStringLiteral("Lumivarta Script 2.0\nCopyright Lumivarta"));
    return {};
}

constexpr int Reads = SetsNothing | Unasked;

constexpr HostFunction<LanguageHost> Library[] = {
    {"SetArray (var void, integer, integer, integer open), (var array boolean add, integer)", &setArray, Unasked},
    {"Type (var all) : integer", &typeOf, Reads},
    {"inc (var mult), (var mult, mult)", &increase, Unasked},
    {"dec (var mult), (var mult, mult)", &decrease, Unasked},
    {"Round (float) : integer", &roundNumber, Reads},
    {"Trunc (float) : integer", &truncate, Reads},
    {"Int (float) : float", &integerPart, Reads},
    {"Frac (float) : float", &fraction, Reads},
    {"length (array all), (string) : integer", &length, Reads | Measures},
    {"insert (string, var string, integer)", &insert, Unasked},
    {"delete (var string, integer, integer)", &erase, Unasked},
    {"copy (string, integer, integer) : string", &copy, Reads},
    {"pos (string, string) : integer", &position, Reads | Measures},
    {"StrToInt (string) : integer", &strToInt, Reads},
    {"IntToStr (integer) : string", &intToStr, Reads},
    {"format (string, add open) : string", &formatValues, Reads},
    {"now : float", &now, Reads},
    {"formatdatetime (string, float) : string", &formatDateTime, Reads},
    {"copyright", &copyright, Reads},
};

} // namespace

void AddLibrary(TFuncs &functions, LanguageHost &host)
{
    functions.Add(Library, host);
}
