#include "formats/slipdigits.h"

#include <QStringBuilder>

namespace {

int digitAt(QStringView digits, qsizetype at)
{
    const char16_t c = digits[at].unicode();
    return c >= u'0' && c <= u'9' ? c - u'0' : 0;
}

} // namespace

int modulo10Digit(QStringView digits)
{
    int sum = 0;
    for (qsizetype i = digits.size() - 1, weight = 2; i >= 0; --i, weight = 3 - weight) {
        const int product = digitAt(digits, i) * int(weight);
        sum += product > 9 ? product - 9 : product;
    }
    return (10 - sum % 10) % 10;
}

int modulo11Remainder(QStringView digits, int highest)
{
    int sum = 0;
    for (qsizetype i = digits.size() - 1, weight = 2; i >= 0; --i, weight = weight == highest ? 2 : weight + 1)
        sum = (sum + digitAt(digits, i) * int(weight)) % 11;
    return sum;
}

QChar modulo11Digit(QStringView digits, int rule)
{
    const int rest = modulo11Remainder(digits);
    int digit = 11 - rest; // 1 to 11
    switch (rule) {
    case SlipDigit:
    case NeverZero:
        digit = digit > 9 ? 1 : digit;
        break;
    case ZeroOneDigit:
        digit = rest < 2 ? 1 - rest : digit;
        break;
    case RemainderDigit:
        if (rest == 10)
            return u'X';
        digit = rest;
        break;
    case TenIsZero:
    case SmallIsZero:
        digit = digit > 9 ? 0 : digit;
        break;
    default:
        digit = rest * 10 % 11 % 10;
    }
    return QChar(u'0' + digit);
}

QString dueDateFactor(QDate due)
{
    static constexpr int Round = 9000; // 1000 to 9999
    const QDate restart(2025, 2, 22);
    if (!due.isValid() || due == QDate(9999, 12, 31))
        return QStringLiteral("0000");
    const qint64 factor = due < restart ? QDate(1997, 10, 7).daysTo(due) : 1000 + restart.daysTo(due) % Round;
    return QString::number(qAbs(factor)).rightJustified(4, u'0').first(4);
}

QString slipBarcode(QStringView digits)
{
    return digits.first(4) % modulo11Digit(digits) % digits.sliced(4);
}

QString slipLine(QStringView barcode, QStringView between)
{
    const QStringView free = barcode.sliced(19, 25);
    const auto group = [](const QString &digits) -> QString {
        return QStringView(digits).first(5) % u'.' % QStringView(digits).sliced(5) %
               QChar(u'0' + modulo10Digit(digits));
    };
    return group(barcode.first(4) % free.first(5)) % between % group(free.sliced(5, 10).toString()) % between %
           group(free.sliced(15, 10).toString()) % between % barcode.sliced(4, 1) % between % barcode.sliced(5, 14);
}
