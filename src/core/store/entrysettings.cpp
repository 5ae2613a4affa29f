#include "store/entrysettings.h"

#include "formats/readings.h"
#include "platform/numberformat.h"
#include "platform/text.h"

#include <algorithm>

namespace {

bool isOneOf(const FieldRecord &field, std::initializer_list<FieldType> types)
{
    return std::ranges::find(types, fieldTypeOf(field.type)) != types.end();
}

QStringList filledLines(const QString &text)
{
    QStringList lines;
    for (const QString &line : linesOf(text))
        if (const QString value = line.trimmed(); !value.isEmpty())
            lines += value;
    return lines;
}

// A page on which every field has a value of its type.
class FilledPage : public PageValues
{
public:
    explicit FilledPage(const QList<FieldSlot> &fields) : fields(fields) {}
    Has fieldValue(int slot, QStringView &value) const override
    {
        const FieldType type = fields[slot].type;
        value = type == FieldType::Date       ? u"01012024"
                : type == FieldType::Time     ? u"120000"
                : type == FieldType::DateTime ? u"01012024120000"
                                              : u"1";
        return Value;
    }
    QStringView fieldLines(int) const override { return {}; }
    double systemValue(SystemValue) const override { return 1; }

private:
    const QList<FieldSlot> &fields;
};

} // namespace

QString fillingHint(QStringView fieldType)
{
    static const std::pair<const char16_t *, const char16_t *> hints[] = {
        {u"String", u"Caracteres Alfa-Numéricos"}, {u"Date", u"DDMMAAAA"},   {u"Time", u"HHMMSS"},
        {u"DateTime", u"DDMMAAAAHHMMSS"},          {u"CheckBox", u"S ou N"}, {u"GroupBox", u"0,1,2 ..."},
        {u"Numeric", u"Caracteres Numéricos"},     {u"Float", u"9999.99"},   {u"BarCode", u"Conforme Tipo de Código"},
    };
    for (const auto &[type, hint] : hints)
        if (fieldType == type)
            return QString::fromUtf16(hint);
    return {};
}

bool hasTypedCase(const FieldRecord &field)
{
    return isOneOf(field, {FieldType::String, FieldType::Numeric, FieldType::Float, FieldType::Date, FieldType::Time,
                           FieldType::DateTime, FieldType::BarCode});
}

QString inTypedCase(const FieldRecord &field, const QString &text)
{
    if (!hasTypedCase(field))
        return text;
    switch (TypedCase(field.typedCase)) {
    case TypedCase::Lower:
        return lower(text);
    case TypedCase::Upper:
        return upper(text);
    default:
        return text;
    }
}

bool isMandatory(const FieldRecord &field)
{
    return field.aux3 == 1 && isOneOf(field, {FieldType::String});
}

bool isProtected(const FieldRecord &field)
{
    return field.aux3 == 1 && isOneOf(field, {FieldType::Memo, FieldType::Graphic});
}

QStringList allowedValues(const FieldRecord &field)
{
    return isOneOf(field, {FieldType::String}) ? filledLines(field.combo) : QStringList();
}

QStringList relatedCheckBoxes(const FieldRecord &field)
{
    return isOneOf(field, {FieldType::CheckBox}) ? filledLines(upper(field.combo)) : QStringList();
}

bool hasRules(const FieldRecord &field)
{
    return isOneOf(field, {FieldType::Numeric, FieldType::Float, FieldType::Date});
}

QList<RuleText> validationRules(const FieldRecord &field)
{
    QList<RuleText> rules;
    if (hasRules(field))
        for (const QString &line : filledLines(field.combo))
            rules += RuleText::parse(line);
    return rules;
}

Evaluated ruleValue(const QString &side, FieldType type, const QList<FieldSlot> &fields, const PageValues &page)
{
    if (side.isEmpty()) // of CGC and CPF
        return {};
    const auto date = WrittenMoment::read(QString(side).remove(u'\''), u"DD/MM/AAAA");
    if (type == FieldType::Date && date && date->hasCentury && !date->hasRemark && date->value()) // compared as a day
        return {FloatToStrPoint(*date->value())};
    const TextExpression expression(side, fields);
    return expression.missingFields().isEmpty() ? expression.ResolveText(page, TextExpression::AreDayZero)
                                                : Evaluated::failed(1);
}

Result<> tryRule(const RuleText &rule, FieldType type, const QList<FieldSlot> &fields)
{
    for (const QString &side : {rule.left, rule.right})
        if (!ruleValue(side, type, fields, FilledPage(fields)))
            return Error{
                QStringLiteral("\"%1\" não pode ser calculado. Os campos ficam entre colchetes, e um ponto separa "
                               "os decimais: [VALOR]*1000.50")
                    .arg(side)};
    return {};
}

bool mayBeKey(const FieldRecord &field)
{
    return isOneOf(field, {FieldType::String, FieldType::Numeric, FieldType::Date});
}

bool hasRange(const FieldRecord &field)
{
    return isOneOf(field, {FieldType::Numeric, FieldType::Float});
}

Result<> finishEntrySettings(FieldRecord &field)
{
    if (isOneOf(field, {FieldType::String}))
        field.combo = inTypedCase(field, field.combo);
    if (isOneOf(field, {FieldType::CheckBox}))
        field.combo = upper(field.combo);
    if (field.isEntry == 'S' && hasRange(field) && field.rangeMin && field.rangeMax &&
        *field.rangeMax < *field.rangeMin)
        return Error{QStringLiteral("Intervalo incorreto")};
    return {};
}
