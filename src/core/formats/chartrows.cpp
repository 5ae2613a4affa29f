#include "formats/chartrows.h"

#include "formats/fieldvalues.h"
#include "platform/numberformat.h"
#include "platform/text.h"

#include <QStringBuilder>

#include <algorithm>
#include <optional>

namespace {

constexpr int NumberSize = 20;

// A sign in front, then digits, and points where they are allowed.
bool isNumber(QStringView text, bool points)
{
    const QStringView digits = text.sliced(text.startsWith(u'-'));
    return std::all_of(digits.begin(), digits.end(),
                       [points](QChar c) { return (c >= u'0' && c <= u'9') || (points && c == u'.'); });
}

QString wholeNumber(QStringView text, const QString &otherwise)
{
    const QString number = NormaliseNumericText(text, NumberSize);
    return !number.isEmpty() && isNumber(number, false) ? number : otherwise;
}

QString decimalNumber(QStringView text)
{
    const QString number = NormaliseFloatText(text, NumberSize, 2);
    return !number.isEmpty() && isNumber(number, true) ? number : QStringLiteral("0.00");
}

QString xValue(QStringView text, QStringView type, QDate today)
{
    if (type == u"String")
        return text.size() > 1 && text.startsWith(u'"') && text.endsWith(u'"') ? text.toString()
                                                                               : QStringLiteral("\"\"");
    if (type == u"Numeric")
        return wholeNumber(text, QStringLiteral("0"));
    if (type == u"Float")
        return decimalNumber(text);
    if (type == u"Date")
        return isDate(text) ? text.first(8).toString() : today.toString(QStringLiteral("ddMMyyyy"));
    return text.toString();
}

// The x of a row as a field of its type is read; nothing when it can't be.
std::optional<QString> readLabel(QStringView text, QStringView type, QDate today)
{
    if (type == u"String") {
        const bool isQuoted = text.size() > 1 && text.startsWith(u'"') && text.endsWith(u'"');
        return (isQuoted ? text.sliced(1, text.size() - 2) : text).toString();
    }
    if (type == u"Numeric")
        return !isNumber(text, false) ? std::nullopt : std::optional(wholeNumber(text, QStringLiteral("0")));
    if (type == u"Float")
        return text.isEmpty() ? QStringLiteral("0.00") : NormalizeDecimalText(text, NumberSize, 2);
    if (type != u"Date")
        return text.toString();
    const QString date = withDayFirst(text.toString());
    if (isDate(date))
        return date.first(8);
    const bool isNone = std::ranges::all_of(text, [](QChar c) { return c == u'0'; });
    return isNone ? std::optional(today.toString(QStringLiteral("ddMMyyyy"))) : std::nullopt;
}

// "1000.5", or an amount as a Float field takes it: "1.000,50". Where whole numbers are expected, "1.234" may be two.
std::optional<double> pointValue(QStringView text, bool isWhole)
{
    const QStringView digits = text.sliced(text.startsWith(u'-'));
    const qsizetype point = digits.indexOf(u'.');
    if (isWhole && point > 0 && point <= 3 && digits.size() == point + 4 && digits[0] != u'0' && isNumber(text, true))
        return {};
    bool isRight = text.size() <= NumberSize && isNumber(text, true); // "inf" and 1e999 have no place on an axis
    const double plain = isRight ? text.toDouble(&isRight) : 0;
    if (isRight || text.isEmpty())
        return plain;
    const auto written = NormalizeDecimalText(text, NumberSize, 6);
    return written ? std::optional(written->toDouble()) : std::nullopt;
}

} // namespace

QList<ChartRow> chartRows(QStringView rows, QStringView types, int series, int count, QDate today, QStringList *wrong)
{
    const QStringView xType = types.split(u',').value(0), yType = types.split(u',').value(1);
    const QStringList lines = linesOf(rows.trimmed());
    QList<ChartRow> result;
    for (const QString &line : lines.first(qBound<qsizetype>(qsizetype(0), count, lines.size()))) {
        const QList<QStringView> items = QStringView(line).split(u';');
        const QStringView label = items.value(0).trimmed();
        const std::optional<QString> x = readLabel(label, xType, today);
        ChartRow row{x ? *x : label.toString(), {}, !x};
        for (int i = 0; i < series; ++i) {
            ChartPoint point;
            const QStringView value = items.value(2 * i + 1).trimmed();
            const std::optional<double> number = pointValue(value, yType == u"Numeric");
            point.value = number.value_or(0);
            if (!number && wrong)
                *wrong += value.toString();
            point.color = intOr(items.value(2 * i + 2), -1);
            row.points += point;
        }
        result += row;
    }
    return result;
}

QString NormaliseGraphRows(QStringView rows, QStringView types, int series, int count, bool padRows, QDate today)
{
    const QStringView xType = types.split(u',').value(0), yType = types.split(u',').value(1);
    QStringList lines = linesOf(rows.trimmed());
    if (padRows || lines.size() > count)
        lines.resize(qMax(0, count));
    QStringList result;
    for (const QString &line : std::as_const(lines)) {
        const QList<QStringView> items = QStringView(line).split(u';');
        QString row = xValue(items.value(0).trimmed(), xType, today);
        for (int i = 1; i <= 2 * series; i += 2) {
            const QStringView value = items.value(i).trimmed(), color = items.value(i + 1).trimmed();
            row += u';' % (yType == u"Numeric" ? wholeNumber(value, QStringLiteral("0")) : decimalNumber(value)) %
                   u';' % wholeNumber(color, QStringLiteral("-1"));
        }
        result += row;
    }
    return result.join(u"\r\n");
}

ChartRow editedChartRow(QStringView row, QStringView types, int series, QDate today)
{
    const QString whole = NormaliseGraphRows(row, types, series, 1, true, today);
    ChartRow edited = chartRows(whole, types, series, 1, today).value(0);
    if (types.split(u',').value(0) != u"String")
        return edited;
    // A text without quotes is no canonical value, but still what somebody wrote.
    const QStringView text = row.split(u';').value(0).trimmed();
    edited.x = text.contains(u'"') ? text.split(u'"').value(1).toString() : text.toString();
    return edited;
}

QString storedChartRow(const ChartRow &row, QStringView types)
{
    QString x = row.x;
    if (types.split(u',').value(0) == u"String")
        x = u'"' % x.removeIf([](QChar c) { return !fitsChartRow(QStringView(&c, 1)); }) % u'"';
    const int decimals = types.split(u',').value(1) == u"Numeric" ? 0 : 2;
    for (const ChartPoint &point : row.points)
        x += u';' % fixedNumber(point.value, decimals) % u';' % QString::number(point.color);
    return x;
}

bool fitsChartRow(QStringView text)
{
    return std::ranges::none_of(text, [](QChar c) { return QStringView(u";\"\r\n").contains(c); });
}
