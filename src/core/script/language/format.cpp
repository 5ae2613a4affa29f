#include "language/format.h"

#include "platform/numberformat.h"
#include "platform/text.h"
#include "script/script.h"
#include "script/texts.h"

#include <QLocale>

#include <cmath>

namespace {

[[noreturn]] void refuse(QByteArrayView format)
{
    throw ERTE{QStringLiteral("Format '%1' invalid or incompatible with argument").arg(fromAnsi(format))};
}

struct Specifier
{
    char type = 0; // in lower case
    bool left = false;
    int width = 0, precision = -1;
};

// After the "%": [-][width][.precision]type. Answers where the text goes on.
qsizetype readSpecifier(QByteArrayView format, qsizetype i, Specifier &specifier)
{
    auto readNumber = [&] {
        int number = 0;
        for (; i < format.size() && format[i] >= '0' && format[i] <= '9' && number < 10000; ++i)
            number = number * 10 + format[i] - '0';
        return number;
    };
    if (format.sliced(i).startsWith("0:")) // the number of the value; there is only one
        i += 2;
    if (i < format.size() && format[i] == '-') {
        specifier.left = true;
        ++i;
    }
    specifier.width = readNumber();
    if (i < format.size() && format[i] == '.') {
        ++i;
        specifier.precision = readNumber();
    }
    if (i == format.size())
        refuse(format);
    specifier.type = char(format[i] | 0x20);
    return i + 1;
}

QByteArray exponential(double value, int digits)
{
    QByteArray text = QByteArray::number(value, 'e', std::clamp(digits, 1, 18) - 1).toUpper();
    const qsizetype exponent = text.indexOf('E') + 2; // at least three digits follow the sign
    return text.insert(exponent, QByteArray(qMax<qsizetype>(0, 3 - (text.size() - exponent)), '0'));
}

QByteArray formatted(QByteArrayView format, const Specifier &specifier, const ScriptValue &value)
{
    const int precision = specifier.precision;
    switch (value.kind()) {
    case ScriptValue::Integer: {
        const int number = value.toInteger();
        if (!memchr("dux", specifier.type, 3))
            break;
        QByteArray digits = specifier.type == 'x'   ? QByteArray::number(unsigned(number), 16).toUpper()
                            : specifier.type == 'u' ? QByteArray::number(unsigned(number))
                                                    : QByteArray::number(qAbs(qint64(number)));
        digits = digits.rightJustified(qMin(precision, 255), '0');
        return specifier.type == 'd' && number < 0 ? '-' + digits : digits;
    }
    case ScriptValue::Float: {
        const double number = value.toFloat();
        const int decimals = qMin(precision < 0 ? 2 : precision, 18);
        switch (specifier.type) {
        case 'f':
            return toAnsi(fixedNumber(number, decimals));
        case 'n':
        case 'm':
            return toAnsi(fixedNumber(number, decimals, {}, true));
        case 'e':
            return exponential(number, precision < 0 ? 15 : precision);
        case 'g':
            return precision < 0 ? toAnsi(FloatToStrPoint(number))
                                 : QByteArray::number(number, 'G', qMin(precision, 18));
        }
        break;
    }
    case ScriptValue::Text:
        if (specifier.type == 's')
            return precision < 0 ? value.bytes() : value.bytes().left(precision);
        break;
    default:
        break;
    }
    refuse(format);
}

} // namespace

QByteArray formatValue(QByteArrayView format, const ScriptValue &value)
{
    const qsizetype percent = format.indexOf('%');
    if (percent < 0)
        return format.toByteArray();
    Specifier specifier;
    const qsizetype end = readSpecifier(format, percent + 1, specifier);
    const QByteArray text = formatted(format, specifier, value);
    return format.first(percent).toByteArray() +
           (specifier.left ? text.leftJustified(specifier.width) : text.rightJustified(specifier.width)) +
           format.sliced(end).toByteArray();
}

QByteArray formatDate(QByteArrayView format, double serial)
{
    const CalendarTime time = calendarTime(serial);
    const QLocale names(QLocale::Portuguese, QLocale::Brazil);
    const int weekday = (daySerial(time.year, time.month, time.day) % 7 + 13) % 7; // 0 is Sunday
    QByteArray text;
    char before = 0; // the last letter: minutes follow hours
    for (qsizetype i = 0; i < format.size();) {
        const char letter = char(format[i] | 0x20);
        if (format[i] == '\'' || format[i] == '"') {
            const qsizetype end = format.indexOf(format[i], i + 1);
            text += format.sliced(i + 1, (end < 0 ? format.size() : end) - i - 1);
            i = end < 0 ? format.size() : end + 1;
            continue;
        }
        qsizetype count = 1;
        while (i + count < format.size() && char(format[i + count] | 0x20) == letter)
            ++count;
        auto number = [&](int value) { text += QByteArray::number(value).rightJustified(count > 1 ? 2 : 1, '0'); };
        auto name = [&](const QString &value) { text += toAnsi(value); };
        switch (letter) {
        case 'd':
            if (count > 2)
                name(names.dayName(weekday == 0 ? 7 : weekday, count > 3 ? QLocale::LongFormat : QLocale::ShortFormat));
            else
                number(time.day);
            break;
        case 'm':
            if (before == 'h')
                number(time.minute);
            else if (count > 2)
                name(names.monthName(time.month, count > 3 ? QLocale::LongFormat : QLocale::ShortFormat));
            else
                number(time.month);
            break;
        case 'y':
            text += QByteArray::number(count > 2 ? time.year : time.year % 100).rightJustified(count > 2 ? 4 : 2, '0');
            break;
        case 'h':
            number(time.hour);
            break;
        case 'n':
            number(time.minute);
            break;
        case 's':
            number(time.second);
            break;
        default:
            text += format.sliced(i, count);
        }
        if (letter >= 'a' && letter <= 'z')
            before = letter;
        i += count;
    }
    return text;
}
