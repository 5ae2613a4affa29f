#include "script/texts.h"

#include "platform/dates.h"
#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <array>
#include <cmath>

namespace {

constexpr qint64 MillisecondsOfDay = 86400000;
constexpr double PowersOfTen[] = {1e0, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};

constexpr bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

// Digits with at most one point, as the double nearest to that decimal number.
double decimal(const QByteArray &text)
{
    quint64 mantissa = 0;
    int digits = 0, decimals = 0;
    bool fraction = false;
    for (const char c : text) {
        if (c == '.') {
            fraction = true;
            continue;
        }
        mantissa = mantissa * 10 + quint64(c - '0');
        digits += mantissa != 0;
        decimals += fraction;
        if (digits > 15 || decimals > 15)
            return text.toDouble();
    }
    return double(mantissa) / PowersOfTen[decimals]; // both are exact, so the quotient is the nearest double
}

// What is left when the numbers are too long to be exact, or there are several points: then the fraction is none.
double longDecimal(QByteArrayView text, QByteArrayView point, int implied)
{
    QByteArray digits;
    for (const char c : text) {
        if (isDigit(c)) {
            digits += c;
        } else if (point.size() == 1 && c == point[0]) {
            if (const qsizetype first = digits.indexOf('.'); first >= 0) {
                digits.truncate(first);
                break;
            }
            digits += '.';
        }
    }
    return (digits + 'e' + QByteArray::number(-implied)).toDouble();
}

// The characters of the text at the place that the mask gives to a letter, as a number.
int part(QByteArrayView text, qsizetype place, int width)
{
    if (place < 0 || place >= text.size())
        return 0;
    return readInteger(text.sliced(place, qMin<qsizetype>(width, text.size() - place))).value_or(0);
}

// Two digits are a year of this century; blanks in their place are none, not the year 2000.
int yearOf(QByteArrayView text, QByteArrayView mask)
{
    const qsizetype place = mask.indexOf('A');
    if (mask.contains("AAAA"))
        return part(text, place, 4);
    const bool written = place >= 0 && place + 1 < text.size() && isDigit(text[place]) && isDigit(text[place + 1]);
    return written ? 2000 + part(text, place, 2) : 0;
}

double timeOf(QByteArrayView text, QByteArrayView mask, qsizetype minutes)
{
    const int hour = part(text, mask.indexOf('H'), 2);
    const int minute = part(text, minutes, 2);
    const int second = part(text, mask.indexOf('S'), 2);
    return (hour * 3600 + minute * 60 + second) / 86400.0;
}

using CaseTable = std::array<char, 256>;

CaseTable caseTable(QString (*change)(QStringView))
{
    CaseTable table{};
    for (int i = 0; i < 256; ++i)
        table[size_t(i)] = char(ansiByte(change(QString(ansiCharacter(uchar(i)))).at(0)));
    return table;
}

QByteArray changed(QByteArray text, const CaseTable &table)
{
    const bool same = std::all_of(text.cbegin(), text.cend(), [&](char c) { return table[uchar(c)] == c; });
    if (!same) {
        for (char &c : text)
            c = table[uchar(c)];
    }
    return text;
}

} // namespace

double roundWhole(double value)
{
    const double size = std::fabs(value), below = std::floor(size);
    if (size >= 1e15)
        return value;
    if (std::fabs(size - below - 0.5) < 1e-6) // close to a half the digits of the number decide; see numberformat
        return roundDecimals(value, 0);
    return std::copysign(size - below < 0.5 ? below : below + 1, value);
}

// ---- Reading

std::optional<int> readInteger(QByteArrayView text)
{
    qsizetype i = 0;
    while (i < text.size() && text[i] == ' ')
        ++i;
    const bool negative = i < text.size() && text[i] == '-';
    if (i < text.size() && (text[i] == '-' || text[i] == '+'))
        ++i;
    if (i < text.size() && text[i] == '$') {
        const QByteArrayView digits = text.sliced(i + 1);
        bool valid =
            !digits.isEmpty() && std::all_of(digits.begin(), digits.end(), [](char c) { return isxdigit(uchar(c)); });
        const unsigned value = valid ? digits.toUInt(&valid, 16) : 0;
        return valid ? std::optional(int(negative ? 0 - value : value)) : std::nullopt;
    }
    qint64 value = 0;
    if (i == text.size())
        return std::nullopt;
    for (; i < text.size(); ++i) {
        if (!isDigit(text[i]) || value > INT_MAX)
            return std::nullopt;
        value = value * 10 + text[i] - '0';
    }
    if (negative)
        value = -value;
    return value >= INT_MIN && value <= INT_MAX ? std::optional(int(value)) : std::nullopt;
}

double ParseIntegerText(QByteArrayView text)
{
    QByteArray number;
    for (const char c : text) {
        if (isDigit(c) || c == '+' || c == '-' || c == '.')
            number += c;
    }
    const bool negative = number.startsWith('-');
    if (negative || number.startsWith('+'))
        number.remove(0, 1);
    if (number.contains('+') || number.contains('-') || number.count('.') > 1)
        return 0;
    const double whole = roundWhole(decimal(number));
    return negative && whole != 0 ? -whole : whole;
}

double ParseDecimalText(QByteArrayView text, QByteArrayView decimalPoint, int decimals)
{
    const QByteArrayView point = decimalPoint.trimmed();
    const int implied = point.isEmpty() ? qMax(decimals, 0) : 0;
    quint64 mantissa = 0;
    int digits = 0, points = 0, fraction = 0;
    bool negative = false;
    for (const char c : text) {
        if (isDigit(c)) {
            mantissa = mantissa * 10 + quint64(c - '0');
            digits += mantissa != 0;
            fraction += points;
        } else if (point.size() == 1 && c == point[0]) {
            ++points;
        }
        negative |= c == '-';
    }
    fraction += implied;
    const double value = digits <= 15 && fraction <= 15 && points <= 1 ? double(mantissa) / PowersOfTen[fraction]
                                                                       : longDecimal(text, point, implied);
    return negative && value != 0 ? -value : value;
}

double ParseDateText(QByteArrayView text, QByteArrayView mask)
{
    const int day = part(text, mask.indexOf('D'), 2);
    const int month = part(text, mask.indexOf('M'), 2);
    const int year = yearOf(text, mask);
    return isDate(year, month, day) ? daySerial(year, month, day) : 0;
}

double ParseTimeText(QByteArrayView text, QByteArrayView mask)
{
    return timeOf(text, mask, mask.indexOf('M'));
}

double ParseDateTimeText(QByteArrayView text, QByteArrayView mask)
{
    qsizetype minutes = -1; // the third M; the first two are the month
    for (int i = 0; i < 3 && (i == 0 || minutes >= 0); ++i)
        minutes = mask.indexOf('M', minutes + 1);
    return ParseDateText(text, mask) + timeOf(text, mask, minutes);
}

double numberOfDigits(QByteArrayView text)
{
    return decimal(digitsOf(text));
}

// ---- Dates

int daySerial(int year, int month, int day)
{
    return int(DayZero.daysTo(QDate(year, month, day)));
}

bool isDate(int year, int month, int day)
{
    return year >= 1 && year <= 9999 && QDate::isValid(year, month, day);
}

CalendarTime calendarTime(double serial)
{
    static const int first = daySerial(1, 1, 1), last = daySerial(9999, 12, 31);
    if (!(serial >= first && serial < last + 1.0))
        return {};
    // Before the first day the fraction still counts forwards.
    const qint64 milliseconds = roundHalfEven(serial * double(MillisecondsOfDay));
    const int seconds = int(qAbs(milliseconds % MillisecondsOfDay) / 1000);
    const auto date = QCalendar().partsFromDate(DayZero.addDays(milliseconds / MillisecondsOfDay));
    return {date.year, date.month, date.day, seconds / 3600, seconds / 60 % 60, seconds % 60};
}

double currentTime()
{
    return serialOf(QDateTime::currentDateTime());
}

// ---- Writing

QByteArray fixedDecimals(double value, int decimals)
{
    if (decimals >= 0 && decimals <= 6 && std::fabs(value) < 1e9) {
        const double scaled = std::fabs(value) * PowersOfTen[decimals], below = std::floor(scaled);
        if (std::fabs(scaled - below - 0.5) > 1e-2) { // as in roundWhole
            quint64 number = quint64(below) + (scaled - below > 0.5);
            char text[24], *const end = text + sizeof text, *begin = end;
            const bool negative = value < 0 && number != 0;
            for (int i = 0; number != 0 || i <= decimals; ++i, number /= 10) {
                if (i == decimals && decimals > 0)
                    *--begin = '.';
                *--begin = char('0' + number % 10);
            }
            if (negative)
                *--begin = '-';
            return QByteArray(begin, end - begin);
        }
    }
    return toAnsi(fixedNumber(value, decimals));
}

void appendNumber(QByteArray &text, int number, int width)
{
    char digits[16], *const end = digits + sizeof digits, *begin = end;
    for (unsigned rest = unsigned(qAbs(qint64(number))); rest != 0 || end - begin < qMin(width, 12); rest /= 10)
        *--begin = char('0' + rest % 10);
    if (number < 0)
        *--begin = '-';
    text.append(begin, end - begin);
}

QByteArray paddedNumber(qint64 value, int width)
{
    const QByteArray digits = QByteArray::number(qAbs(value)).rightJustified(width, '0');
    return value < 0 ? '-' + digits : digits;
}

QByteArray subString(QByteArrayView text, int from, int count)
{
    const qsizetype begin = qMax(from, 1) - 1;
    if (count <= 0 || begin >= text.size())
        return {};
    return text.sliced(begin, qMin<qsizetype>(count, text.size() - begin)).toByteArray();
}

QByteArray trimBytes(QByteArrayView text)
{
    auto blank = [](char c) { return uchar(c) <= ' '; };
    while (!text.isEmpty() && blank(text.back()))
        text.chop(1);
    while (!text.isEmpty() && blank(text.front()))
        text = text.sliced(1);
    return text.toByteArray();
}

QByteArray FlattenLineBreaks(QByteArrayView text)
{
    for (const QByteArrayView lineBreak : {"\r\n", "\n\r", "\n", "\r"}) {
        if (text.contains(lineBreak))
            return text.toByteArray().replace(lineBreak, " ");
    }
    return text.toByteArray();
}

QByteArray PadRight(QByteArrayView text, int width)
{
    return text.toByteArray().leftJustified(width, ' ', true);
}

QByteArray digitsOf(QByteArrayView text)
{
    QByteArray digits(text.size(), Qt::Uninitialized);
    digits.truncate(std::copy_if(text.begin(), text.end(), digits.begin(), isDigit) - digits.begin());
    return digits;
}

QList<QByteArray> linesOfValue(QByteArrayView text)
{
    if (const qsizetype nul = text.indexOf('\0'); nul >= 0)
        text.truncate(nul);
    QList<QByteArray> lines;
    for (qsizetype begin = 0; begin < text.size();) {
        qsizetype end = begin;
        while (end < text.size() && text[end] != '\r' && text[end] != '\n')
            ++end;
        lines << text.sliced(begin, end - begin).toByteArray();
        begin = end + (text.sliced(end).startsWith("\r\n") ? 2 : 1);
    }
    return lines;
}

QByteArray upperBytes(QByteArray text)
{
    static const CaseTable table = caseTable([](QStringView c) { return upper(c); });
    return changed(std::move(text), table);
}

QByteArray lowerBytes(QByteArray text)
{
    static const CaseTable table = caseTable([](QStringView c) { return lower(c); });
    return changed(std::move(text), table);
}
