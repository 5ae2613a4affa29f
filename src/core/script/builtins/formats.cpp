#include "builtins/tables.h"

#include "formats/printmask.h"
#include "platform/text.h"
#include "script/extenso.h"

#include <array>

// Numbers, dates and texts written by masks. These masks are the scripts' own: "A" is the year, and a format that a
// stored script uses must go on giving the same text, odd as some results look.

namespace {

char at(const QByteArray &text, qsizetype index)
{
    return index >= 0 && index < text.size() ? text[index] : '\0';
}

// ---- Dates

// The day, the month or the year in a mask: its letter, how many of it, and the character that follows them.
struct DatePart
{
    char letter;
    int count = 0; // none when the mask leaves this part out
    char after = '\0';
};

DatePart partOf(const QByteArray &mask, qsizetype place, char letter)
{
    DatePart part{letter};
    if (at(mask, place) != letter)
        return part;
    const int longest = letter == 'D' ? 2 : 4;
    while (part.count < longest && at(mask, place + part.count) == letter)
        ++part.count;
    if (letter == 'A' && part.count < 4)
        part.count = 2;
    part.after = at(mask, place + part.count);
    return part;
}

void append(QByteArray &text, const DatePart &part, const CalendarTime &date)
{
    static constexpr std::pair<const char *, const char16_t *> months[] = {
        {"", u""},           {"JAN", u"Janeiro"},  {"FEV", u"Fevereiro"}, {"MAR", u"Março"},  {"ABR", u"Abril"},
        {"MAI", u"Maio"},    {"JUN", u"Junho"},    {"JUL", u"Julho"},     {"AGO", u"Agosto"}, {"SET", u"Setembro"},
        {"OUT", u"Outubro"}, {"NOV", u"Novembro"}, {"DEZ", u"Dezembro"},
    };
    if (part.letter == 'M' && part.count > 2)
        text += part.count == 3 ? months[date.month].first : toAnsi(months[date.month].second);
    else if (part.letter == 'A')
        appendNumber(text, part.count == 4 ? date.year : date.year % 100, part.count);
    else
        appendNumber(text, part.letter == 'D' ? date.day : date.month, part.count);
}

void FormatDateMask(QByteArray &text, const QByteArray &mask, const CalendarTime &date)
{
    auto find = [&mask](char letter) {
        const auto place = std::find_if(mask.cbegin(), mask.cend(), [=](char c) { return (c & ~0x20) == letter; });
        return place == mask.cend() ? -1 : place - mask.cbegin();
    };
    const qsizetype d = find('D'), m = find('M'), a = find('A');
    const DatePart day = partOf(mask, d, 'D'), month = partOf(mask, m, 'M'), year = partOf(mask, a, 'A');
    const bool isDayFirst = d < m && (m < a || (a < 0 && day.after != 'M')); // "DDMM" has always been month and day
    const std::array<DatePart, 3> parts = isDayFirst       ? std::array{day, month, year}
                                          : m < d && d < a ? std::array{month, day, year}
                                                           : std::array{year, month, day};
    for (size_t i = 0; i < 3; ++i) {
        if (parts[i].count == 0)
            continue;
        append(text, parts[i], date);
        // A separator needs something after it, and is no part itself: "DDMMAAAA" has none.
        if (parts[i].after && !QByteArrayView("DMA").contains(parts[i].after) &&
            ((i == 0 && parts[1].count > 0) || (i < 2 && parts[2].count > 0)))
            text += parts[i].after;
    }
}

// ---- Times: only the letters of the mask count, and the separator is always ":".

void FormatTimeMask(QByteArray &text, QByteArrayView mask, const CalendarTime &time)
{
    const bool seconds = mask.contains('S') || mask.contains('s');
    const bool minutes = seconds || mask.contains('M') || mask.contains('m');
    const bool halfDays = mask.contains('h'), morning = time.hour < 13;
    appendNumber(text, halfDays && !morning ? time.hour - 12 : time.hour, 2);
    if (minutes)
        appendNumber(text += ':', time.minute, 2);
    if (seconds)
        appendNumber(text += ':', time.second, 2);
    if (halfDays)
        text += morning ? " am" : " pm";
}

void appendDate(QByteArray &text, const CalendarTime &date)
{
    appendNumber(text, date.day, 2);
    appendNumber(text, date.month, 2);
    appendNumber(text, date.year, 4);
}
void appendTime(QByteArray &text, const CalendarTime &time)
{
    appendNumber(text, time.hour, 2);
    appendNumber(text, time.minute, 2);
    appendNumber(text, time.second, 2);
}

ScriptValue formatDateTime(BuiltInHost &, TArgList &args)
{
    const CalendarTime moment = calendarTime(args.real(0));
    const QByteArray mask = args.Count() > 1 ? args.bytes(1) : QByteArray("DD/MM/AAAA HH:MM:SS");
    QByteArray text;
    if (mask.isEmpty()) {
        appendDate(text, moment);
        appendTime(text, moment);
        return text;
    }
    const qsizetype hours = mask.toUpper().indexOf('H');
    const QByteArray dateMask = trimBytes(hours < 0 ? mask : mask.first(hours));
    if (args.real(0) == 0 && !dateMask.isEmpty()) // an empty value has no date
        return text;
    if (!dateMask.isEmpty())
        FormatDateMask(text, dateMask, moment);
    text += ' ';
    if (hours >= 0)
        FormatTimeMask(text, QByteArrayView(mask).sliced(hours), moment);
    return text;
}

ScriptValue formatDate(BuiltInHost &, TArgList &args)
{
    const double day = args.real(0); // a time of day changes nothing
    QByteArray text;
    if (day < 1)
        return text;
    if (const QByteArray &mask = args.bytes(1); mask.isEmpty())
        appendDate(text, calendarTime(day));
    else
        FormatDateMask(text, mask, calendarTime(day));
    return text;
}

ScriptValue formatTime(BuiltInHost &, TArgList &args)
{
    const CalendarTime time = calendarTime(args.real(0));
    QByteArray text;
    if (const QByteArray &mask = args.bytes(1); mask.isEmpty())
        appendTime(text, time);
    else
        FormatTimeMask(text, mask, time);
    return text;
}

// ---- Numbers

// As a Float field prints it: decimals are cut, not rounded again.
ScriptValue formatFloat(BuiltInHost &, TArgList &args)
{
    const QByteArray digits = fixedDecimals(args.real(0), 6), &mask = args.bytes(1);
    return mask.isEmpty() ? digits : toAnsi(FormatFloatMask(fromAnsi(mask), fromAnsi(digits)));
}

// Each "#" and "0" of the mask takes a digit from the front.
ScriptValue formatNumeric(BuiltInHost &, TArgList &args)
{
    QByteArray digits = fixedDecimals(args.real(0), 0);
    const QByteArray &mask = args.bytes(1);
    if (mask.isEmpty())
        return digits;
    const bool negative = digits.startsWith('-');
    if (negative)
        digits.remove(0, 1);
    digits = digits.rightJustified(mask.count('#') + mask.count('0'), '0');
    QByteArray text;
    qsizetype next = 0;
    bool blank = true; // nothing but blanks so far
    for (const char c : mask) {
        char written = c;
        if (c == '#' || c == '0') {
            written = digits[next++];
            if (c == '#' && written == '0' && blank)
                continue;
        }
        text += written;
        blank &= uchar(written) <= ' ';
    }
    // "1234,50", read as 123450, is itself again by "0000,00".
    if (const qsizetype comma = mask.lastIndexOf(',');
        mask.size() - comma - 1 == args.origin.lostDecimals && comma >= 0)
        args.origin = args.origin.mended();
    // The sign takes the place of a blank, zero or literal; a digit that counts stays.
    if (negative && at(text, 0) >= '1' && at(text, 0) <= '9')
        text.prepend('-');
    else if (negative && !text.isEmpty())
        text[0] = '-';
    return text;
}

ScriptValue strNumeric(BuiltInHost &, TArgList &args)
{
    return digitsOf(args.bytes(0)).rightJustified(qMax(args.integer(1), 0), '0', true);
}

// ---- Texts

// Options: "U" or "L" for the letter case, then the start and the length of a part: "U,2,3".
ScriptValue formatString(BuiltInHost &, TArgList &args)
{
    const QList<QByteArray> options = args.bytes(1).split(',');
    const QByteArray letterCase = trimBytes(options[0]).toUpper();
    QByteArray text = letterCase == "U"   ? upperBytes(args.bytes(0))
                      : letterCase == "L" ? lowerBytes(args.bytes(0))
                                          : args.bytes(0);
    if (options.size() < 2)
        return text;
    if (options.size() > 3 || options[0].startsWith('@')) // as the editor's dialog writes it
        return toAnsi(FormatStringMask(fromAnsi(args.bytes(1)), fromAnsi(text)));
    if (options.size() == 2) {
        const int start = readInteger(options[1]).value_or(0);
        return start == 0 ? text : subString(text, start, INT_MAX);
    }
    const int start = readInteger(trimBytes(options[1])).value_or(0);
    const int length = options.size() == 3 ? readInteger(options[2]).value_or(0) : 0;
    return start == 0 || length == 0 ? text : subString(text, start, length);
}

// "um real e dez centavos" -> "Um Real e Dez Centavos"
void capitalize(QString &text)
{
    for (qsizetype i = 0; i < text.size(); ++i) {
        if ((i == 0 || text[i - 1] == u' ') && text[i] != u'e')
            text[i] = upper(text[i]);
    }
}

ScriptValue extenso(BuiltInHost &, TArgList &args)
{
    const int width = args.integer(1) > 255 ? 255 : qMax(args.integer(1), 1);
    const TExtenso words{args.text(2).trimmed(), args.text(3).trimmed(), args.text(4).trimmed(),
                         args.text(5).trimmed()};
    const Result<QString> amount = words.AmountText(args.real(0));
    if (!amount)
        throw ERTE{amount.error().text};
    const QString letterCase = upper(args.text(7));
    QString text = amount->trimmed();
    text = letterCase == u"U" ? upper(text) : lower(text);
    if (letterCase != u"U" && letterCase != u"L")
        capitalize(text);
    const QByteArray &fill = args.bytes(6);
    const QByteArray bytes = toAnsi(text);
    return fill.isEmpty() ? bytes.left(width) : bytes.leftJustified(width, fill[0], true);
}

constexpr HostFunction<BuiltInHost> Table[] = {
    {"FormatDateTime (integer), (float), (integer,string), (float,string) : string", &formatDateTime, SetsNothing},
    {"FormatDate (integer), (float), (integer,string), (float,string) : string", &formatDate, SetsNothing},
    {"FormatTime (integer), (float), (integer,string), (float,string) : string", &formatTime, SetsNothing},
    {"FormatFloat (integer), (float), (integer,string), (float,string) : string", &formatFloat, SetsNothing},
    {"FormatNumeric (integer), (float), (integer,string), (float,string) : string", &formatNumeric, SetsNothing},
    {"StrNumeric (string,integer) : string", &strNumeric, SetsNothing | Unasked},
    {"FormatString (string), (string,string) : string", &formatString, SetsNothing},
    {"Extenso (integer,integer,string,string,string,string,string,string), "
     "(float,integer,string,string,string,string,string,string) : string",
     &extenso, SetsNothing},
};

} // namespace

void addFormatFunctions(TFuncs &functions, BuiltInHost &host)
{
    functions.Add(Table, host);
}
