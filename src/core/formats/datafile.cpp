#include "formats/datafile.h"

#include "platform/dates.h"
#include "platform/numberformat.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace DataFile {

static qsizetype lineLength(QByteArrayView text)
{
    const auto end = std::find_if(text.begin(), text.end(), [](char c) { return c == '\r' || c == '\n' || c == 0; });
    return end - text.begin();
}

QByteArrayView cleaned(QByteArrayView line, QByteArray &spare)
{
    if (line.endsWith('\r'))
        line.chop(1);
    const auto isDropped = [](char c) { return (c == '\0') | (c == '\f') | (c == '\r'); };
    uchar anyDropped = 0; // as wide as a character and without an early end: so the compiler takes many at once
    for (const char c : line)
        anyDropped |= uchar(isDropped(c));
    if (!anyDropped)
        return line;
    spare = line.toByteArray();
    spare.removeIf(isDropped);
    return spare;
}

QByteArrayView printedOnce(QByteArrayView line, bool *isBold)
{
    if (line.endsWith('\r'))
        line.chop(1);
    const qsizetype over = line.indexOf('\r');
    if (over < 0)
        return line;
    QByteArray first, second;
    if (isBold)
        *isBold = over > 0 && cleaned(line.first(over), first) == cleaned(line.sliced(over + 1), second);
    return line.first(over);
}

QString valueText(QByteArrayView line, bool formatted, bool *isBold)
{
    QByteArray spare;
    return ExpandTabs(fromAnsi(cleaned(formatted ? line : printedOnce(line, isBold), spare)));
}

bool isCommand(QByteArrayView line)
{
    if (line.startsWith("@@"))
        return true;
    const QByteArrayView text = line.trimmed();
    return std::ranges::any_of(std::array{BeginPage, EndPage, BeginRecord, EndRecord}, [&text](const char *marker) {
        return size_t(text.size()) >= qstrlen(marker) && qstrnicmp(text.data(), marker, qstrlen(marker)) == 0;
    });
}

bool keepAsValues(QByteArray &lines, qsizetype from)
{
    constexpr char NoBreakBlank = '\xA0';
    if (!QByteArrayView(lines).sliced(from).contains('@'))
        return false;
    bool found = false;
    QByteArray spare;
    for (qsizetype end = 0; (end = lines.indexOf('\n', from)) >= 0; from = end + 1)
        if (isCommand(cleaned(QByteArrayView(lines).sliced(from, end - from), spare))) {
            lines.insert(from, NoBreakBlank);
            ++end;
            found = true;
        }
    return found;
}

void appendLine(QByteArray &lines, QByteArrayView text)
{
    lines.append(text).append("\r\n", 2);
}

void appendBeginPage(QByteArray &lines, QByteArrayView page)
{
    lines.append(BeginPage).append(' ').append(page).append("\r\n", 2);
}

void appendEndPage(QByteArray &lines)
{
    appendLine(lines, EndPage);
}

void appendBeginRecord(QByteArray &lines, int record)
{
    lines.append(BeginRecord).append(' ').append(QByteArray::number(record)).append("\r\n", 2);
}

void appendEndRecord(QByteArray &lines)
{
    appendLine(lines, EndRecord);
}

ValueForm valueForm(QStringView fieldType)
{
    static constexpr struct
    {
        const char16_t *type;
        ValueForm form;
    } forms[] = {
        {u"STRING", ValueForm::Text},     {u"CHECKBOX", ValueForm::Text},  {u"GROUPBOX", ValueForm::Text},
        {u"IMAGE", ValueForm::Text},      {u"FILEIMAGE", ValueForm::Text}, {u"BARCODE", ValueForm::Text},
        {u"DATE", ValueForm::Date},       {u"TIME", ValueForm::Time},      {u"DATETIME", ValueForm::DateTime},
        {u"NUMERIC", ValueForm::Numeric}, {u"FLOAT", ValueForm::Float},    {u"MEMO", ValueForm::Lines},
        {u"GRAPHIC", ValueForm::Lines},
    };
    for (const auto &entry : forms) {
        if (sameText(fieldType, entry.type))
            return entry.form;
    }
    return ValueForm::Plain;
}

void appendText(QByteArray &lines, QByteArrayView value, qsizetype size)
{
    const qsizetype start = lines.size();
    for (QByteArrayView rest = value;;) {
        const qsizetype length = lineLength(rest);
        lines.append(rest.first(length));
        rest = rest.sliced(length);
        const auto isBreak = [&rest](qsizetype at) {
            return at < rest.size() && (rest[at] == '\r' || rest[at] == '\n');
        };
        const qsizetype pair = isBreak(0) && isBreak(1) && rest[0] != rest[1] ? 2 : 1;
        if (!isBreak(0) || pair == rest.size()) // the text ends with it
            break;
        lines.append(' ');
        rest = rest.sliced(pair);
    }
    if (size >= 0)
        lines.truncate(std::min(lines.size(), start + size));
    appendLine(lines, {});
}

static void appendDigits(QByteArray &lines, qint64 number, int width)
{
    char digits[20];
    const auto end = std::to_chars(digits, digits + sizeof digits, number).ptr;
    lines.append(std::max<qsizetype>(0, width - (end - digits)), '0').append(digits, end - digits);
}

static void appendFixed(QByteArray &lines, double value, int decimals)
{
    // Most amounts are small and far from a half in the last place, and their digits are those of an integer.
    const double scaled = std::fabs(value) * (decimals == 6 ? 1e6 : 1);
    const double whole = std::floor(scaled), rest = scaled - whole;
    if (!(scaled < 1e11) || std::fabs(rest - 0.5) < 1e-3) {
        lines.append(fixedNumber(value, decimals).toLatin1());
        return;
    }
    const qint64 digits = qint64(whole) + (rest > 0.5 ? 1 : 0);
    if (value < 0 && digits != 0)
        lines.append('-');
    if (decimals == 0) {
        appendDigits(lines, digits, 1);
    } else {
        appendDigits(lines, digits / 1000000, 1);
        lines.append('.');
        appendDigits(lines, digits % 1000000, 6);
    }
}

static void appendDate(QByteArray &lines, qint64 days)
{
    int year = 0, month = 0, day = 0;
    DayZero.addDays(days).getDate(&year, &month, &day);
    appendDigits(lines, day * 1000000 + month * 10000 + year, 8);
}

void appendNumber(QByteArray &lines, ValueForm form, double value)
{
    // To the millisecond, so that a time computed from seconds doesn't lose one; parts of a second are cut.
    constexpr qint64 Day = 86400;
    const qint64 seconds = qint64(std::floor(std::min(std::fabs(value), 1e7) * Day * 1000 + 0.5)) / 1000;
    const qint64 second = seconds % Day;
    const qint64 time = second / 3600 * 10000 + second / 60 % 60 * 100 + second % 60;

    if (form == ValueForm::Numeric || form == ValueForm::Float)
        appendFixed(lines, value, form == ValueForm::Float ? 6 : 0);
    if ((form == ValueForm::Date && value > 0) || (form == ValueForm::DateTime && value > 1))
        appendDate(lines, seconds / Day);
    if ((form == ValueForm::Time && value != 0) || (form == ValueForm::DateTime && value > 1))
        appendDigits(lines, time, 6);
    lines.append("\r\n", 2);
}

void appendLines(QByteArray &lines, QByteArrayView text, int count)
{
    for (int i = 0; i < count; ++i) {
        const qsizetype length = lineLength(text);
        appendLine(lines, text.first(length));
        const bool pair = text.size() > length + 1 && text[length] == '\r' && text[length + 1] == '\n';
        text = text.sliced(text.size() > length && text[length] == 0 ? text.size()
                                                                     : std::min(text.size(), length + (pair ? 2 : 1)));
    }
}

} // namespace DataFile
