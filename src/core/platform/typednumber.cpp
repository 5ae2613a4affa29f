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

QString withoutCurrency(const QString &pasted)
{
    // A blank parts thousands, and nothing else: "12 50" is no number.
    static const QRegularExpression amount(
        QStringLiteral("^([-–−]?)\\s*(?:[A-Z]{0,3}\\p{Sc}|[A-Z]{3}\\s)?\\s*([-–−]?)\\s*"
                       "(\\d{1,3}(?:\\s\\d{3}(?!\\d))+(?:,\\d*)?|[\\d.,]+)\\s*%?$"),
        QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression blank(QStringLiteral("\\s"), QRegularExpression::UseUnicodePropertiesOption);
    const auto found = amount.match(pasted.trimmed());
    if (!found.hasMatch())
        return pasted;
    const bool isNegative = found.capturedLength(1) + found.capturedLength(2) > 0;
    return (isNegative ? QStringLiteral("-") : QString()) + found.captured(3).remove(blank);
}
