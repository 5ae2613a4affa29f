#include "formats/maskparts.h"

#include "maskrules.h"
#include "platform/text.h"

#include <QStringBuilder>

#include <algorithm>

namespace {

constexpr QStringView DaySigns[] = {u"D", u"DD", u"d"}, MonthSigns[] = {u"M", u"MM", u"MMM", u"MMMM", u"m"},
                      YearSigns[] = {u"AA", u"AAAA", u"a"}, TimeSigns[] = {u"HH:MM:SS", u"HH:MM", u"HH"};
constexpr QStringView Separators = u"/-., ";

// The digits of a Float mask, "9.999,99", and what their separators mean: with both the first one parts the thousands,
// a single one does so only in "9.999".
struct FloatPattern
{
    QChar thousands, decimal; // null: none
    int decimals = 0;

    explicit FloatPattern(QStringView pattern)
    {
        const qsizetype point = pattern.indexOf(u'.'), comma = pattern.indexOf(u',');
        const bool both = point >= 0 && comma >= 0;
        const qsizetype later = qMax(point, comma);
        if (both)
            thousands = pattern[qMin(point, comma)];
        if (later == 1 && !both && pattern.size() == 5) {
            thousands = pattern[later];
        } else if (later >= 0) {
            decimal = pattern[later];
            decimals = int(pattern.size() - later - 1);
        }
    }
};

// Where a part stands in a mask, and how often its letter is written; a small letter leaves the part out.
struct Found
{
    qsizetype at = -1;
    int length = 0;

    Found(QStringView mask, QChar capital, int longest) : at(mask.indexOf(capital, 0, Qt::CaseInsensitive))
    {
        while (at >= 0 && length < longest && at + length < mask.size() && mask[at + length] == capital)
            ++length;
    }
    QChar behind(QStringView mask) const
    {
        const qsizetype end = at + qMax(1, length);
        return at >= 0 && end < mask.size() && Separators.contains(mask[end]) ? mask[end] : QChar(u'/');
    }
};

} // namespace

DateMaskParts DateMaskParts::parse(QStringView mask)
{
    const Found days(mask, u'D', 2), months(mask, u'M', 4), years(mask, u'A', 4);
    DateMaskParts parts;
    if (days.at < 0 && months.at < 0 && years.at < 0)
        return parts;
    parts.day = days.length == 0 ? NoDay : Day(days.length - 1);
    parts.month = months.length == 0 ? NoMonth : Month(months.length - 1);
    parts.year = years.length == 0 ? NoYear : years.length == 4 ? Year1999 : Year99;
    const auto first = [](const Found &one, const Found &other) {
        return one.at >= 0 && (other.at < 0 || one.at < other.at);
    };
    parts.order = first(days, months) && first(days, years)     ? DayMonthYear
                  : first(months, days) && first(months, years) ? MonthDayYear
                                                                : YearMonthDay;
    const Found &one = parts.order == DayMonthYear ? days : parts.order == MonthDayYear ? months : years;
    const Found &two = parts.order == MonthDayYear ? days : months;
    parts.firstSeparator = one.behind(mask);
    parts.secondSeparator = two.behind(mask);
    return parts;
}

QString DateMaskParts::mask() const
{
    const QStringView d = DaySigns[day], m = MonthSigns[month], y = YearSigns[year];
    const QStringView one = order == DayMonthYear ? d : order == MonthDayYear ? m : y;
    const QStringView two = order == MonthDayYear ? d : m, three = order == YearMonthDay ? d : y;
    return one % firstSeparator % two % secondSeparator % three;
}

TimeMaskParts TimeMaskParts::parse(QStringView mask)
{
    TimeMaskParts parts;
    parts.length = mask.isEmpty() || mask.contains(u's', Qt::CaseInsensitive) ? Seconds
                   : mask.contains(u'm', Qt::CaseInsensitive)                 ? Minutes
                                                                              : Hours;
    parts.halfDay = mask.contains(u'h');
    return parts;
}

QString TimeMaskParts::mask() const
{
    return TimeSigns[length].toString().replace(u'H', halfDay ? u'h' : u'H');
}

DateTimeMaskParts DateTimeMaskParts::parse(QStringView mask)
{
    const qsizetype hour = mask.indexOf(u'h', 0, Qt::CaseInsensitive);
    if (hour < 0)
        return {DateMaskParts::parse(mask), {}};
    return {DateMaskParts::parse(mask.first(hour).trimmed()), TimeMaskParts::parse(mask.sliced(hour).trimmed())};
}

QString DateTimeMaskParts::mask() const
{
    return date.mask() % u' ' % time.mask();
}

void FloatMaskParts::setDecimal(QChar separator)
{
    decimal = separator;
    if (!thousands.isNull())
        thousands = separator == u'.' ? u',' : u'.';
}

void FloatMaskParts::setThousands(QChar separator)
{
    thousands = separator;
    if (!separator.isNull())
        decimal = separator == u'.' ? u',' : u'.';
}

FloatMaskParts FloatMaskParts::parse(QStringView mask)
{
    FloatMaskParts parts;
    if (mask.trimmed().isEmpty())
        return parts;
    const auto firstDigit = [](QStringView text) {
        const qsizetype nine = text.indexOf(u'9');
        return nine >= 0 ? nine : text.indexOf(u'#');
    };
    QStringView pattern = mask;
    const auto quote = std::ranges::find_if(mask, [](QChar c) { return c == u'"' || c == u'\''; });
    if (quote != mask.end()) {
        const qsizetype start = quote - mask.begin(), next = mask.indexOf(*quote, start + 1),
                        end = next < 0 ? mask.size() : next;
        parts.currency = mask.sliced(start + 1, end - start - 1).toString();
        parts.currencyBehind = firstDigit(mask.first(start)) >= 0;
        pattern = (parts.currencyBehind ? mask.first(start) : mask.sliced(qMin(end + 1, mask.size()))).trimmed();
    } else if (const qsizetype start = firstDigit(mask); start > 2) {
        parts.currency = mask.sliced(1, start - 2).toString(); // quotes are expected around it, whatever stands there
    }
    pattern = pattern.sliced(qMax<qsizetype>(0, firstDigit(pattern))); // "Cr." is no decimal point
    parts.hidesZero = !pattern.isEmpty() && !pattern.contains(u'9');
    const FloatPattern read(pattern);
    parts.thousands = read.thousands;
    parts.decimals = qMin(read.decimals, 10);
    parts.decimal = !read.decimal.isNull() ? read.decimal : read.thousands == u',' ? u'.' : u',';
    return parts;
}

QString FloatMaskParts::mask() const
{
    QString pattern = QStringLiteral("9999");
    if (!thousands.isNull())
        pattern.insert(1, thousands);
    if (decimals > 0)
        pattern += decimal % QString(decimals, u'9');
    if (hidesZero)
        pattern.replace(u'9', u'#');
    if (currency.trimmed().isEmpty())
        return pattern;
    const QChar quote = currency.contains(u'"') ? u'\'' : u'"';
    const QString quoted = quote % currency % quote;
    return currencyBehind ? QString(pattern % quoted) : QString(quoted % pattern);
}

StringMaskParts StringMaskParts::parse(QStringView mask)
{
    // An item counts only when a comma closes it; the end is the rest.
    const QString capitals = upper(mask.trimmed());
    QStringView rest = capitals, items[3];
    int count = 0;
    for (qsizetype comma; count < 3 && (comma = rest.indexOf(u',')) >= 0; ++count) {
        items[count] = rest.first(comma);
        rest = rest.sliced(comma + 1).trimmed();
    }
    StringMaskParts parts;
    if (items[0] == u"U" || items[0] == u"L")
        parts.letters = items[0][0];
    parts.cut = items[1] == u"S";
    if (parts.cut && count == 3) {
        parts.first = intOr(items[2], 1);
        parts.last = intOr(rest, 32000);
    }
    return parts;
}

QString StringMaskParts::mask() const
{
    if (!cut)
        return letters % u",N";
    return letters % u",S," % QString::number(first) % u',' % QString::number(last);
}

QString maskOfGroups(const QList<Tfd> &groups)
{
    QStringList items;
    for (const Tfd &group : groups)
        items += QString::number(group.size) % u',' % group.alignment % u',' % QString::number(group.spacing);
    return items.isEmpty() ? QString() : u'@' % items.join(u',');
}
