#include "formats/condition.h"

#include "formats/readings.h"
#include "platform/numberformat.h"
#include "platform/text.h"

#include <QStringBuilder>

#include <algorithm>

namespace {

constexpr QStringView ConditionKeys[] = {u"@EXP1=", u"@OPER=", u"@EXP2=", u"@THEN=", u"@ELSE="};
constexpr QStringView ConditionEnd = u"@END";
constexpr QStringView RuleKeys[] = {u"@EXP1=", u"@OPER=", u"@EXP2=", u"@MSG="};

// A side that is compared as a number, in its parts, so that any count of digits compares exactly.
struct Decimal
{
    QStringView whole, part;
    bool isNegative = false;

    explicit Decimal(QStringView text)
    {
        const bool hasSign = text.startsWith(u'-');
        text = text.sliced(hasSign);
        const qsizetype point = text.indexOf(u'.');
        whole = point < 0 ? text : text.first(point);
        part = point < 0 ? QStringView() : text.sliced(point + 1);
        while (whole.startsWith(u'0'))
            whole = whole.sliced(1);
        while (part.endsWith(u'0'))
            part.chop(1);
        isNegative = hasSign && !(whole.isEmpty() && part.isEmpty());
    }
};

QStringView withoutBlanksBehind(QStringView text)
{
    while (text.endsWith(u' '))
        text.chop(1);
    return text;
}

// Nothing at all is 0, but blanks are a text that nobody filled in.
bool isNumeric(QStringView text)
{
    const QStringView value = withoutBlanksBehind(text);
    const QStringView digits = value.sliced(value.startsWith(u'-') && value.size() > 1);
    return (text.isEmpty() || !value.isEmpty()) && digits.count(u'.') < 2 && // "8471.30.12" is a code
           std::all_of(digits.begin(), digits.end(), [](QChar c) { return (c >= u'0' && c <= u'9') || c == u'.'; });
}

int compareSizes(const Decimal &a, const Decimal &b)
{
    if (a.whole.size() != b.whole.size())
        return a.whole.size() < b.whole.size() ? -1 : 1;
    const int whole = a.whole.compare(b.whole);
    return whole != 0 ? whole : a.part.compare(b.part);
}

int compareNumbers(const Decimal &a, const Decimal &b)
{
    if (a.isNegative != b.isNegative)
        return a.isNegative ? -1 : 1;
    return a.isNegative ? compareSizes(b, a) : compareSizes(a, b);
}

int compareCodes(QStringView a, QStringView b)
{
    const auto [x, y] = std::mismatch(a.begin(), a.end(), b.begin(), b.end());
    if (x == a.end() || y == b.end())
        return int(x != a.end()) - int(y != b.end());
    return ansiByte(*x) - ansiByte(*y);
}

// Dates are counted in days: beside a number, "1/1/2027" is the number of this day. "12:00" is half a day beside a
// time, but "18:30" stays a text beside 18. Null for any other text.
QString countedDay(QStringView text, QStringView other)
{
    const bool mayBeDay = (text.count(u'/') == 2 || (text.contains(u':') && Decimal(other).whole.isEmpty())) &&
                          !other.isEmpty() && isNumeric(other);
    const auto moment = mayBeDay ? WrittenMoment::read(text, u"DD/MM/AAAA HH:MM:SS") : std::nullopt;
    const auto day = moment && !moment->hasRemark ? moment->value() : std::nullopt;
    return day ? FloatToStrPoint(*day) : QString();
}

} // namespace

QStringList keyedValues(QStringView text, std::span<const QStringView> keys, QStringView endMark)
{
    // Only the last end mark ends the text; a value may hold what looks like one.
    if (!endMark.isEmpty() && text.contains(endMark))
        text = text.first(text.lastIndexOf(endMark));
    QList<qsizetype> starts;
    for (const QStringView key : keys)
        starts += text.indexOf(key);
    QStringList values;
    for (qsizetype i = 0; i < starts.size(); ++i) {
        if (starts[i] < 0) {
            values += QString();
            continue;
        }
        qsizetype end = text.size();
        if (i + 1 < starts.size() || !endMark.isEmpty())
            for (const qsizetype start : std::as_const(starts))
                if (start > starts[i])
                    end = qMin(end, start);
        const QStringView value = text.first(end).sliced(starts[i] + keys[size_t(i)].size()).trimmed();
        values += value.isEmpty() ? QStringLiteral("") : value.toString();
    }
    return values;
}

ConditionText ConditionText::parse(QStringView text)
{
    const QStringList values = keyedValues(text, ConditionKeys, ConditionEnd);
    return {values[0], values[1], values[2], values[3], values[4]};
}

QString ConditionText::text() const
{
    return ConditionKeys[0] % left.trimmed() % ConditionKeys[1] % comparison % ConditionKeys[2] % right.trimmed() %
           ConditionKeys[3] % thenText.trimmed() % ConditionKeys[4] % elseText.trimmed() % ConditionEnd;
}

RuleText RuleText::parse(QStringView line)
{
    const QStringList values = keyedValues(line, RuleKeys);
    return {values[0], values[1], values[2], values[3]};
}

QString RuleText::text() const
{
    return RuleKeys[0] % left.trimmed() % RuleKeys[1] % comparison % RuleKeys[2] % right.trimmed() % RuleKeys[3] %
           message.trimmed();
}

bool CompareValues(QStringView a, QStringView b, QStringView comparison)
{
    const QString dayA = countedDay(a, b), dayB = countedDay(b, a);
    a = dayA.isNull() ? a : dayA;
    b = dayB.isNull() ? b : dayB;
    const bool areNumbers = isNumeric(a) && isNumeric(b);
    a = withoutBlanksBehind(a);
    b = withoutBlanksBehind(b);
    const int order = areNumbers ? compareNumbers(Decimal(a), Decimal(b)) : compareCodes(a, b);
    return (comparison == u"=" && order == 0) || (comparison == u"<>" && order != 0) ||
           (comparison == u">" && order > 0) || (comparison == u">=" && order >= 0) ||
           (comparison == u"<" && order < 0) || (comparison == u"<=" && order <= 0);
}

Condition::Condition(QStringView text, const QList<FieldSlot> &fields)
{
    const ConditionText parts = ConditionText::parse(text);
    left = TextExpression(parts.left, fields);
    right = TextExpression(parts.right, fields);
    thenText = TextExpression(parts.thenText, fields);
    elseText = TextExpression(parts.elseText, fields);
    comparison = parts.comparison;
}

Evaluated Condition::EvaluateIif(const PageValues &page) const
{
    // A side that can't be worked out is compared as the text "erro", but an amount that nobody knows decides nothing.
    const Evaluated a = left.ResolveText(page, TextExpression::AreDayZero),
                    b = right.ResolveText(page, TextExpression::AreDayZero);
    for (const Evaluated &side : {a, b})
        if (side.wrongSlot >= 0)
            return side;
    Evaluated result = (CompareValues(a.text, b.text, comparison) ? thenText : elseText).ResolveText(page);
    for (const Evaluated &side : {a, b}) // compared without some of its digits
        if (result.cut.isEmpty())
            result.cut = side.cut;
    return result;
}

QList<int> Condition::fieldSlots() const
{
    return left.fieldSlots() + right.fieldSlots() + thenText.fieldSlots() + elseText.fieldSlots();
}

QList<int> Condition::calculatedSlots() const
{
    const bool bySize = comparison != u"=" && comparison != u"<>";
    return (bySize ? left.fieldSlots() + right.fieldSlots() : left.calculatedSlots() + right.calculatedSlots()) +
           thenText.calculatedSlots() + elseText.calculatedSlots();
}

QStringList Condition::missingFields() const
{
    QStringList names =
        left.missingFields() + right.missingFields() + thenText.missingFields() + elseText.missingFields();
    names.removeDuplicates();
    return names;
}

bool Condition::dependsOn(SystemValue value) const
{
    return left.dependsOn(value) || right.dependsOn(value) || thenText.dependsOn(value) || elseText.dependsOn(value);
}
