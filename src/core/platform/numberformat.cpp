#include "platform/numberformat.h"

#include "platform/decimalsum.h"

#include <cmath>

namespace {

// A number as its first 15 significant digits, the accuracy that a double has with any decimals. So 1.005 is 1.005 and
// not 1.00499999999999989, and money is rounded as people round it.
struct Decimal
{
    QByteArray digits; // without a point, the first one not 0
    int point = 0;     // digits before the decimal point; 0 or less for leading zeros after it
    bool negative = false;
};

Decimal decimalOf(double value)
{
    Decimal number;
    number.negative = std::signbit(value) && value != 0;
    const double size = std::fabs(value);
    if (isExactWhole(size)) { // charts are full of whole numbers, and this is ten times as fast
        number.digits = QByteArray::number(qint64(size));
        number.point = int(number.digits.size());
        return number;
    }
    const QByteArray text = QByteArray::number(size, 'e', 14); // d.dddddddddddddde+xx
    number.digits = text.first(1) + text.mid(2, 14);
    number.point = value == 0 ? 1 : text.mid(text.indexOf('e') + 1).toInt() + 1;
    return number;
}

// Cuts to a count of digits from the front, halves up; the count may be negative.
void roundTo(Decimal &number, int count)
{
    if (count >= number.digits.size())
        return;
    const bool up = count >= 0 && number.digits[count] >= '5';
    number.digits.truncate(qMax(0, count));
    if (!up)
        return;
    int i = count - 1;
    for (; i >= 0 && number.digits[i] == '9'; --i)
        number.digits[i] = '0';
    if (i >= 0) {
        ++number.digits[i];
    } else {
        number.digits.prepend('1');
        ++number.point;
    }
}

} // namespace

QString FloatToStrPoint(double value)
{
    if (!std::isfinite(value))
        return std::isnan(value) ? QStringLiteral("NAN") : value < 0 ? QStringLiteral("-INF") : QStringLiteral("INF");
    Decimal number = decimalOf(value);
    while (number.digits.size() > 1 && number.digits.endsWith('0'))
        number.digits.chop(1);
    QByteArray text;
    if ((number.point > 15 && !isExactWhole(value)) || number.point < -4) {
        text = number.digits.first(1);
        if (number.digits.size() > 1)
            text += '.' + number.digits.mid(1);
        text += 'E' + QByteArray::number(number.point - 1);
    } else if (number.point <= 0) {
        text = "0." + QByteArray(-number.point, '0') + number.digits;
    } else if (number.digits.size() <= number.point) {
        text = number.digits.leftJustified(number.point, '0');
    } else {
        text = number.digits.first(number.point) + '.' + number.digits.mid(number.point);
    }
    return QLatin1String(number.negative && value != 0 ? "-" : "") + QLatin1String(text);
}

QString fixedNumber(double value, int decimals, const NumberFormat &format, bool grouped)
{
    if (!std::isfinite(value))
        return FloatToStrPoint(value);
    Decimal number = decimalOf(value);
    roundTo(number, number.point + decimals);
    QByteArray whole =
        number.point > 0
            ? number.digits.first(qMin<qsizetype>(number.point, number.digits.size())).leftJustified(number.point, '0')
            : QByteArray("0");
    QByteArray part = number.point > 0 ? number.digits.mid(number.point)
                                       : QByteArray(qMin(-number.point, decimals), '0') + number.digits;
    part = part.leftJustified(decimals, '0').first(decimals);
    const bool zero = whole.count('0') == whole.size() && part.count('0') == part.size();

    QString text;
    if (number.negative && !zero)
        text += u'-';
    for (int i = 0; i < whole.size(); ++i) {
        if (grouped && i > 0 && (whole.size() - i) % 3 == 0)
            text += format.thousands;
        text += QChar(whole[i]);
    }
    if (decimals > 0)
        text += format.decimal + QLatin1String(part);
    return text;
}

bool parseNumber(QStringView text, double &value, const NumberFormat &format)
{
    QByteArray plain;
    for (const QChar c : text.trimmed()) {
        if (c == format.decimal)
            plain += '.';
        else if (c != format.thousands)
            plain += c.unicode() < 0x80 ? char(c.unicode()) : '?';
    }
    bool ok = false;
    const double number = plain.toDouble(&ok);
    if (ok && std::isfinite(number))
        value = number;
    return ok && std::isfinite(number);
}

QString logTime(const QDateTime &time)
{
    return time.toString(QStringLiteral("dd'/'MM'/'yyyy hh':'mm':'ss"));
}
