#include "platform/typednumber.h"

#include <QRegularExpression>

std::optional<QString> typedNumber(QString typed, int decimals)
{
    static const QRegularExpression number(QStringLiteral("^-?(\\d+\\.?\\d*|\\.\\d+)$")),
        grouped(QStringLiteral("^-?[1-9]\\d{0,2}(\\.\\d{3})+(,\\d*)?$")),
        english(QStringLiteral("^-?[1-9]\\d{0,2}(,\\d{3})+\\.\\d*$"));
    typed = typed.trimmed();
    if ((decimals < 3 || typed.contains(u',')) && grouped.match(typed).hasMatch())
        typed.remove(u'.');
    else if (english.match(typed).hasMatch())
        typed.remove(u',');
    typed.replace(u',', u'.');
    return number.match(typed).hasMatch() ? std::optional(typed) : std::nullopt;
}

Result<double> typedValue(const QString &typed, int decimals, int digits)
{
    constexpr double MostExact = 9007199254740992; // whole numbers above it lose their last digits
    const auto number = typedNumber(typed, decimals);
    if (!number)
        return Error{QStringLiteral("\"%1\" não é um número").arg(typed)};
    const qsizetype point = number->indexOf(u'.');
    if (point >= 0 && decimals == 0)
        return Error{QStringLiteral("\"%1\" não é um número inteiro").arg(typed)};
    if (point >= 0 && number->size() - point - 1 > decimals)
        return Error{QStringLiteral("\"%1\" tem mais de %2 casas decimais").arg(typed).arg(decimals)};
    const double value = number->toDouble();
    const qsizetype count = (point < 0 ? number->size() : point) - number->startsWith(u'-');
    if (digits > 0 ? count > digits : qAbs(value) > MostExact)
        return Error{QStringLiteral("\"%1\" tem algarismos demais").arg(typed)};
    return value;
}
