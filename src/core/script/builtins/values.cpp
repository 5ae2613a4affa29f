#include "builtins/tables.h"

#include "platform/decimalsum.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <cmath>

// Conversions, texts, and texts that are lists of lines. Bad text is never an error: it reads as 0.

namespace {

// ---- Numbers. The parameters take integers and floats; an integer stays as it is.

template <double (*change)(double)> ScriptValue toWhole(BuiltInHost &, TArgList &args)
{
    return args[0].kind() == ScriptValue::Integer ? args[0] : ScriptValue(integerOrZero(change(args.real(0))));
}

double halfEven(double value)
{
    return std::fabs(value) < 1e15 ? double(roundHalfEven(value)) : value;
}
double truncated(double value)
{
    return std::trunc(decimalSum(value, 0));
}
double above(double value)
{
    return std::ceil(decimalSum(value, 0));
}
double below(double value)
{
    return std::floor(decimalSum(value, 0));
}

ScriptValue strToNumeric(BuiltInHost &host, TArgList &args)
{
    const int value = integerOrZero(ParseIntegerText(args.bytes(0)));
    return readValue(host, args.bytes(0), value, readingOfCode(args.bytes(0), value, host.decimalSign()));
}
ScriptValue strToFloat(BuiltInHost &host, TArgList &args)
{
    const double value = ParseDecimalText(args.bytes(0), ".", 8);
    if (args.origin.isKnown())
        args.origin = host.ofChangedAmount(args.origin, args.bytes(0));
    // "28,080" is 28.08 where the data have a decimal comma.
    const bool hasComma = args.bytes(0).contains(',') && !args.bytes(0).contains('.') && host.decimalSign() != ".";
    return readValue(host, args.bytes(0), value, readingOfAmount(args.bytes(0), value, hasComma ? "," : "."));
}
template <double (*Parse)(QByteArrayView, QByteArrayView)>
ScriptValue strToMoment(BuiltInHost &host, TArgList &args, const char *mask)
{
    const double value = Parse(args.bytes(0), mask);
    return readValue(host, args.bytes(0), value, readingOfMoment(args.bytes(0), value, mask));
}
ScriptValue strToDate(BuiltInHost &host, TArgList &args)
{
    return strToMoment<&ParseDateText>(host, args, "DD/MM/AAAA");
}
ScriptValue strToTime(BuiltInHost &host, TArgList &args)
{
    return strToMoment<&ParseTimeText>(host, args, "HH:MM:SS");
}
ScriptValue strToDateTime(BuiltInHost &host, TArgList &args)
{
    return strToMoment<&ParseDateTimeText>(host, args, "DD/MM/AAAA HH:MM:SS");
}
ScriptValue intToFloat(BuiltInHost &, TArgList &args)
{
    return args.real(0);
}
ScriptValue intToNumeric(BuiltInHost &, TArgList &args)
{
    return roundWhole(args.real(0));
}
ScriptValue frac(BuiltInHost &, TArgList &args)
{
    return decimalSum(args.real(0), -truncated(args.real(0)));
}

ScriptValue intToStrBin(BuiltInHost &, TArgList &args)
{
    const int value = args[0].kind() == ScriptValue::Text ? readInteger(args.bytes(0)).value_or(0)
                                                          : integerOrZero(halfEven(args.real(0)));
    const int width = qMin(args.integer(1), 128);
    return width <= 0 ? QByteArray() : QByteArray::number(unsigned(value), 2).rightJustified(width, '0', true);
}

// ---- Characters and texts

ScriptValue chr(BuiltInHost &, TArgList &args)
{
    return QByteArray(1, char(args.integer(0)));
}

ScriptValue posStr(BuiltInHost &, TArgList &args)
{
    const QByteArray &part = args.bytes(0);
    return part.isEmpty() ? 0 : int(args.bytes(1).indexOf(part) + 1);
}

ScriptValue upperStr(BuiltInHost &, TArgList &args)
{
    return upperBytes(args.bytes(0));
}
ScriptValue lowerStr(BuiltInHost &, TArgList &args)
{
    return lowerBytes(args.bytes(0));
}
ScriptValue trimStr(BuiltInHost &, TArgList &args)
{
    return trimBytes(args.bytes(0));
}

ScriptValue subStr(BuiltInHost &, TArgList &args)
{
    const int from = args.integer(1), count = args.integer(2);
    return from == 0 ? args.bytes(0) : subString(args.bytes(0), from, count == 0 ? INT_MAX : count);
}

ScriptValue fixedStr(BuiltInHost &, TArgList &args)
{
    const QByteArray &text = args.bytes(0);
    const int width = args.integer(1), align = args.integer(2);
    const qsizetype blanks = width - text.size();
    if (blanks <= 0)
        return text.left(qMax(width, 0));
    const qsizetype before = align == 0 ? 0 : align == 1 ? blanks : blanks / 2; // an odd blank goes to the end
    return QByteArray(before, ' ') + text + QByteArray(blanks - before, ' ');
}

ScriptValue inListStr(BuiltInHost &, TArgList &args)
{
    for (int i = 1; i < args.Count(); ++i) {
        if (args.bytes(i) == args.bytes(0))
            return true;
    }
    return false;
}

// ---- Texts of several lines, counted from 0. Written back, every line ends with CR LF.

QByteArray joined(const QList<QByteArray> &lines)
{
    return lines.isEmpty() ? QByteArray() : lines.join("\r\n") + "\r\n";
}

int lineNumber(TArgList &args)
{
    const int number = args.integer(1);
    if (number < 0)
        throw ERTE{QStringLiteral("List index out of bounds (%1)").arg(number)};
    return number;
}

ScriptValue multLineCount(BuiltInHost &, TArgList &args)
{
    return int(linesOfValue(args.bytes(0)).size());
}
ScriptValue multLineItem(BuiltInHost &, TArgList &args)
{
    return linesOfValue(args.bytes(0)).value(lineNumber(args));
}
ScriptValue multLineAdd(BuiltInHost &, TArgList &args)
{
    return joined(linesOfValue(args.bytes(0)) << args.bytes(1));
}
ScriptValue multLineDelete(BuiltInHost &, TArgList &args)
{
    QList<QByteArray> lines = linesOfValue(args.bytes(0));
    if (const int number = lineNumber(args); number < lines.size())
        lines.removeAt(number);
    return joined(lines);
}
ScriptValue multLineClear(BuiltInHost &, TArgList &)
{
    return QByteArray();
}
ScriptValue multLineSet(BuiltInHost &, TArgList &args)
{
    QList<QByteArray> lines = linesOfValue(args.bytes(0));
    const int number = lineNumber(args);
    if (size_t(number) >= ScriptArray::MaxElements)
        throw ERTE{QStringLiteral("List index out of bounds (%1)").arg(number)};
    if (number >= lines.size())
        lines.resize(number + 1);
    lines[number] = args.bytes(2);
    return joined(lines);
}
ScriptValue multLineWW(BuiltInHost &host, TArgList &args)
{
    if (!host.WrapText)
        return args.bytes(0);
    return host.WrapText(args.text(0), args.integer(1), args.text(2), args.integer(3), args.truth(4));
}

constexpr HostFunction<BuiltInHost> Table[] = {
    {"StrToNumeric (string) : integer", &strToNumeric, SetsNothing},
    {"StrToFloat (string) : float", &strToFloat, SetsNothing},
    {"StrToDate (string) : float", &strToDate, SetsNothing},
    {"StrToTime (string) : float", &strToTime, SetsNothing},
    {"StrToDateTime (string) : float", &strToDateTime, SetsNothing},
    {"IntToFloat (integer), (float) : float", &intToFloat, SetsNothing},
    {"IntToNumeric (integer), (float) : float", &intToNumeric, SetsNothing},
    {"NumericToInt (integer), (float) : integer", &toWhole<&truncated>, SetsNothing},
    {"FloatToInt (integer), (float) : integer", &toWhole<&truncated>, SetsNothing},
    {"Round (integer), (float) : integer", &toWhole<&halfEven>, SetsNothing},
    {"Ceil (integer), (float) : integer", &toWhole<&above>, SetsNothing},
    {"Floor (integer), (float) : integer", &toWhole<&below>, SetsNothing},
    {"Frac (integer), (float) : float", &frac, SetsNothing},
    {"IntToStrBin (integer,integer), (float,integer), (string,integer) : string", &intToStrBin, SetsNothing},

    {"Chr (integer) : string", &chr, SetsNothing},
    {"PosStr (string,string) : integer", &posStr, SetsNothing | Measures},
    {"UpperStr (string) : string", &upperStr, SetsNothing},
    {"LowerStr (string) : string", &lowerStr, SetsNothing},
    {"TrimStr (string) : string", &trimStr, SetsNothing},
    {"SubStr (string,integer,integer) : string", &subStr, SetsNothing},
    {"FixedStr (string,integer,integer) : string", &fixedStr, SetsNothing},
    {"InListStr (all open) : boolean", &inListStr, SetsNothing},

    {"MultLineCount (string) : integer", &multLineCount, SetsNothing | Measures},
    {"MultLineItem (string, integer) : string", &multLineItem, SetsNothing},
    {"MultLineAdd (string, string) : string", &multLineAdd, SetsNothing},
    {"MultLineDelete (string, integer) : string", &multLineDelete, SetsNothing},
    {"MultLineClear (string) : string", &multLineClear, SetsNothing},
    {"MultLineSet (string, integer, string) : string", &multLineSet, SetsNothing},
    {"MultLineWW (string, integer, string, integer, boolean) : string", &multLineWW, SetsNothing},
};

} // namespace

void addValueFunctions(TFuncs &functions, BuiltInHost &host)
{
    functions.Add(Table, host);
}

void AddBuiltIns(TFuncs &functions, BuiltInHost &host)
{
    addValueFunctions(functions, host);
    addFormatFunctions(functions, host);
    addSlipFunctions(functions, host);
}
