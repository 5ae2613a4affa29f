#include "builtins/tables.h"

#include "formats/slipdigits.h"
#include "platform/text.h"
#include "script/extenso.h"

#include <cmath>

// Bank slips (FEBRABAN: 44 digits with a general check digit), utility bills, and texts that such documents need.

namespace {

QByteArray DigitsLeftPad(QByteArrayView text, int size)
{
    return digitsOf(text).rightJustified(size, '0', true);
}

QByteArray DigitsRightPad(QByteArrayView text, int size)
{
    return digitsOf(text).leftJustified(size, '0', true);
}

// An amount in so many digits, the last two of them cents. A credit asks for nothing.
QByteArray AmountDigits(double amount, int size)
{
    const QByteArray text = fixedDecimals(qMax(0.0, amount), 2);
    const qsizetype point = text.indexOf('.');
    if (digitsOf(text).size() > size)
        throw ERTE{QStringLiteral("O valor %1 não cabe no código de barras").arg(fromAnsi(text))};
    return DigitsLeftPad(text.first(point), size - 2) + text.sliced(point + 1);
}

QByteArray yearMonthDay(double serial)
{
    if (serial < 1) // an empty date
        return QByteArray(8, '0');
    const CalendarTime date = calendarTime(serial);
    return paddedNumber(date.year, 4) + paddedNumber(date.month, 2) + paddedNumber(date.day, 2);
}

// Made of a text that says something else, a slip asks for another amount, or pays another's debt.
void noteSlip(const TArgList &args)
{
    if (args.origin.reading() == Reading::Credit || args.origin.reading() == Reading::OtherCode)
        args.origin = args.origin.as(Reading::OtherValue);
}

// ---- Bank slips: bank, currency, due date, amount, agreement, our number, service

QString bankSlip(TArgList &args)
{
    noteSlip(args);
    const CalendarTime due = calendarTime(args.real(2));
    const QDate day = args.real(2) < 1 ? QDate() : QDate(due.year, due.month, due.day); // an empty date
    const QByteArray factor = toAnsi(dueDateFactor(day));
    return slipBarcode(fromAnsi(DigitsLeftPad(args.bytes(0), 3) + DigitsLeftPad(args.bytes(1), 1) + factor +
                                AmountDigits(args.real(3), 10) + DigitsLeftPad(args.bytes(4), 6) +
                                DigitsLeftPad(args.bytes(5), 17) + DigitsLeftPad(args.bytes(6), 2)));
}

ScriptValue barraBBC18(BuiltInHost &, TArgList &args)
{
    return bankSlip(args);
}
ScriptValue linhaBBC18(BuiltInHost &, TArgList &args)
{
    return slipLine(bankSlip(args), u"  ");
}

// ---- Utility bills: product, segment, kind of value, amount, company, free field

// The kind of value is the third digit of a bill and says how all its check digits are worked out.
char utilityDigit(char kindOfValue, const QByteArray &digits)
{
    const QString text = fromAnsi(digits);
    return kindOfValue >= '8' ? char(modulo11Digit(text, SmallIsZero).toLatin1()) : char('0' + modulo10Digit(text));
}

QByteArray utilityBarcode(const QByteArray &kind, const QByteArray &rest)
{
    return kind + utilityDigit(kind[2], kind + rest) + rest;
}

QByteArray utilityBill(TArgList &args)
{
    noteSlip(args);
    const QByteArray kind =
        DigitsLeftPad(args.bytes(0), 1) + DigitsLeftPad(args.bytes(1), 1) + DigitsLeftPad(args.bytes(2), 1);
    const QByteArray rest = AmountDigits(args.real(3), 11) + DigitsLeftPad(args.bytes(4), 4);
    if (args.Count() == 6)
        return utilityBarcode(kind, rest + DigitsRightPad(args.bytes(5), 25));
    return utilityBarcode(kind, rest + yearMonthDay(args.real(5)) + DigitsRightPad(args.bytes(6), 17));
}

// Four blocks of eleven digits, each with a check digit of its own.
QByteArray utilityLine(const QByteArray &barcode)
{
    QByteArrayList blocks;
    for (int i = 0; i < 44; i += 11) {
        const QByteArray block = barcode.sliced(i, 11);
        blocks << block + '-' + utilityDigit(barcode[2], block);
    }
    return blocks.join("  ");
}

ScriptValue barraFEB(BuiltInHost &, TArgList &args)
{
    return utilityBill(args);
}
ScriptValue linhaFEB(BuiltInHost &, TArgList &args)
{
    return utilityLine(utilityBill(args));
}

// The digits of a text, or a number; 0 for anything else.
double numberOf(const ScriptValue &value)
{
    return value.kind() == ScriptValue::Text ? numberOfDigits(value.bytes()) : value.isNumber() ? value.toFloat() : 0;
}

// The same, but a float gives 0 too.
int integerOf(const ScriptValue &value)
{
    return value.kind() == ScriptValue::Float ? 0 : integerOrZero(numberOf(value));
}

QByteArray firstDigits(double number, int size)
{
    return fixedDecimals(number, 0).rightJustified(size, '0').first(size);
}

// The bill of a telecommunications company: value, company, field 2, date, field 4.
ScriptValue barCodeEmbratel(BuiltInHost &, TArgList &args)
{
    noteSlip(args);
    const ScriptValue &field4 = args[4];
    if (field4.kind() == ScriptValue::Float && field4.toFloat() != std::trunc(field4.toFloat()))
        throw ERTE{QStringLiteral("'%1' is not a valid integer value").arg(field4.toText())};
    const double date = args[3].isNumber() ? args.real(3) : 0;
    const QByteArray amount = AmountDigits(args[0].isNumber() ? args.real(0) : 0, 11);
    const QByteArray free = firstDigits(integerOf(args[2]), 3) + yearMonthDay(date) + firstDigits(numberOf(field4), 14);
    return utilityLine(utilityBarcode("846", amount + DigitsLeftPad(firstDigits(integerOf(args[1]), 4), 4) +
                                                 DigitsRightPad(free, 25)));
}

// A free field of 25 digits from seven numbers.
ScriptValue campoLivreEletro(BuiltInHost &, TArgList &args)
{
    noteSlip(args);
    static constexpr int sizes[] = {2, 3, 9, 2, 2, 2, 1};
    QByteArray text = "29";
    for (int i = 0; i < 7; ++i) {
        if (i == 6)
            text += "00";
        text += firstDigits(args[i].isNumber() ? integerOrZero(std::trunc(args.real(i))) : 0, sizes[i]);
    }
    return text;
}

// ---- Tax numbers and addresses

ScriptValue validaCGCCPF(BuiltInHost &, TArgList &args)
{
    const double number = roundWhole(numberOf(args[0]));
    if (number <= 0 || number >= 1e14)
        return false;
    if (args[0].kind() == ScriptValue::Text && isWrittenCGC(upper(fromAnsi(args.bytes(0)))))
        return true;
    return number < 1e11 ? IsValidCPF(fromAnsi(paddedNumber(qint64(number), 11)))
                         : IsValidCGC(fromAnsi(paddedNumber(qint64(number), 14)));
}

ScriptValue formatCEP(BuiltInHost &, TArgList &args)
{
    QByteArray digits = digitsOf(args.bytes(0));
    while (digits.startsWith('0'))
        digits.remove(0, 1);
    return digits.left(8);
}

// The house number in an address: the first number that doesn't begin with 0, its points left out.
ScriptValue getNumero(BuiltInHost &, TArgList &args)
{
    const QByteArray &text = args.bytes(0);
    auto character = std::find_if(text.cbegin(), text.cend(), [](char c) { return c >= '1' && c <= '9'; });
    QByteArray number;
    for (; character != text.cend() && ((*character >= '0' && *character <= '9') || *character == '.'); ++character) {
        if (*character != '.')
            number += *character;
    }
    return number.left(qMax(args.integer(1), 0));
}

ScriptValue getLastName(BuiltInHost &, TArgList &args)
{
    const QByteArray name = trimBytes(args.bytes(0));
    return name.sliced(name.lastIndexOf(' ') + 1);
}

constexpr HostFunction<BuiltInHost> Table[] = {
    {"BarraBBC18 (string,string,integer,float,string,string,string), "
     "(string,string,float,float,string,string,string) : String",
     &barraBBC18, SetsNothing},
    {"LinhaBBC18 (string,string,integer,float,string,string,string), "
     "(string,string,float,float,string,string,string) : String",
     &linhaBBC18, SetsNothing},
    {"BarraFEB1 (string,string,string,float,string,string) : String", &barraFEB, SetsNothing},
    {"LinhaFEB1 (string,string,string,float,string,string) : String", &linhaFEB, SetsNothing},
    {"BarraFEB2 (string,string,string,float,string,integer,string), "
     "(string,string,string,float,string,float,string) : String",
     &barraFEB, SetsNothing},
    {"LinhaFEB2 (string,string,string,float,string,integer,string), "
     "(string,string,string,float,string,float,string) : String",
     &linhaFEB, SetsNothing},
    {"BarCodeEmbratel (all open) : string", &barCodeEmbratel, SetsNothing},
    {"CampoLivreEletro (all open) : string", &campoLivreEletro, SetsNothing},
    {"ValidaCGCCPF (string), (float) : boolean", &validaCGCCPF, SetsNothing},
    {"FormatCEP (string) : string", &formatCEP, SetsNothing},
    {"GetNumero (string,integer) : String", &getNumero, SetsNothing},
    {"GetLastName (string) : String", &getLastName, SetsNothing},
};

} // namespace

void addSlipFunctions(TFuncs &functions, BuiltInHost &host)
{
    functions.Add(Table, host);
}
