#include "objecttext.h"

#include "platform/text.h"
#include "store/objectkinds.h"

#include <algorithm>

namespace {

const QString NoText = QStringLiteral("<??\?>");

// What failed and why: a number that is at fault, if there is one.
QString withReason(const QString &what, const Evaluated &result, const RecordValues &values,
                   const QString &otherwise = {})
{
    QStringView text;
    const PageValues::Has has = result.wrongSlot >= 0 ? values.fieldValue(result.wrongSlot, text) : PageValues::Nothing;
    QString reason = otherwise;
    if (has == PageValues::WrongNumber || has == PageValues::Credit) {
        const FieldLayout &field = values.layout().fields[size_t(result.wrongSlot)];
        reason = has == PageValues::WrongNumber
                     ? field.numberFault(text.toString())
                     : QStringLiteral("%1 no campo %2 é um crédito").arg(text, field.record.description);
    }
    return reason.isEmpty() ? what : what + QLatin1String(": ") + reason;
}

QString evaluated(const ObjectLayout &object, const Evaluated &result, const RecordValues &values, PageOutcome &outcome)
{
    if (!result.cut.isEmpty())
        outcome.tell(
            FaultKind::CutDigits,
            QStringLiteral("\"%1\": a máscara não tem lugar para %2").arg(object.record.description, result.cut),
            object.record.description);
    if (result)
        return result.text;
    outcome.tell(
        FaultKind::NoValue,
        withReason(QStringLiteral("Erro na expressão \"%1\" (%2)").arg(object.record.description).arg(result.error),
                   result, values),
        object.record.description);
    return NoText;
}

// A mask takes the digits of a date or time by their places. Of 2026-12-10 it would make 20/26/1210, a date that nobody
// wrote: then this is the form that it needs. "101226" and what stands for none, such as zeros, print as they always
// did.
QStringView missedForm(FieldType type, QStringView text)
{
    const QStringView form = type == FieldType::Date       ? u"DDMMAAAA"
                             : type == FieldType::Time     ? u"HHMMSS"
                             : type == FieldType::DateTime ? u"DDMMAAAAHHMMSS"
                                                           : u"";
    text = text.first(qMin(text.size(), form.size()));
    while (text.endsWith(u' '))
        text.chop(1);
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    if (std::ranges::none_of(text, isDigit) || std::ranges::count(text, text[0]) == text.size())
        return {};
    const bool hasDate = type != FieldType::Time;
    constexpr qsizetype YearAt = 4;
    bool isWhole = text.size() % 2 == 0 && std::ranges::all_of(text, [&](QChar c) { return c == u' ' || isDigit(c); });
    for (qsizetype i = 0; isWhole && i < text.size(); i += 2) // a blank stands for a zero, and parts nothing
        isWhole = text[i + 1] != u' ' || text[i] == u' ';
    if (isWhole && hasDate && text.size() > YearAt)
        isWhole = text[YearAt] != u' ' || text[YearAt + 1] == u' ';
    const bool isDate = !hasDate || (intOr(text.first(2), 0) <= 31 && intOr(text.sliced(2).left(2), 0) <= 12);
    return isWhole && isDate ? QStringView() : form;
}

} // namespace

QString bankValue(const ObjectLayout &object, const RecordValues &values, PageOutcome &outcome)
{
    const Evaluated result = object.bank.evaluate(values);
    if (!result) {
        const QString field =
            result.wrongSlot < 0 ? QString() : values.layout().fields[size_t(result.wrongSlot)].record.description;
        outcome.tell(FaultKind::NoValue,
                     withReason(QStringLiteral("Boleto \"%1\"").arg(object.record.description), result, values,
                                field.isEmpty() ? result.wrongItem
                                                : QStringLiteral("%1, do campo %2").arg(result.wrongItem, field)),
                     object.record.description);
    }
    return result.text;
}

QString objectText(const ObjectLayout &object, const FieldValue *value, const RecordValues &values,
                   PageOutcome &outcome)
{
    switch (object.record.type) {
    case ObjectKind::Edit:
        if (const FieldLayout *field = value ? &values.layout().fields[size_t(object.slot)] : nullptr) {
            const QString &name = field->record.description;
            const QStringView form = missedForm(field->type, value->value);
            if (value->reading == Reading::NoNumber)
                outcome.tell(FaultKind::NoValue, field->numberFault(value->value), name);
            else if (!form.isEmpty())
                outcome.tell(
                    FaultKind::NoValue,
                    QStringLiteral("\"%1\" no campo %2 não tem a forma %3").arg(value->text.trimmed(), name, form),
                    name);
            if (value->reading == Reading::NoNumber || !form.isEmpty())
                return NoText;
        }
        return value ? value->formatted : QString();
    case ObjectKind::Memo:
    case ObjectKind::Graphic:
        return value ? value->lines : QString();
    case ObjectKind::Expression:
        return evaluated(object, object.expression.ResolveText(values), values, outcome);
    case ObjectKind::Iif:
        return evaluated(object, object.condition.EvaluateIif(values), values, outcome);
    case ObjectKind::ViaText: {
        const QString line = object.lines.value(values.copy - 1);
        return line.trimmed().isEmpty() ? QString() : line;
    }
    case ObjectKind::TextBank:
        return bankValue(object, values, outcome);
    case ObjectKind::CheckBox:
    case ObjectKind::Label:
    case ObjectKind::Box:
    case ObjectKind::GroupBox:
    case ObjectKind::None: // the others show no text of their own
    case ObjectKind::Image:
    case ObjectKind::BarCode:
    case ObjectKind::Line:
    case ObjectKind::VarImage:
    case ObjectKind::BarCodeBank:
    case ObjectKind::FileImage:
        break;
    }
    return object.record.text;
}

bool isBubbleText(const ObjectRecord &record)
{
    return rowOf(record).text & ObjectKindRow::Bubbles && (record.formatBorder == 4 || record.formatBorder == 5);
}

QString searchableText(const ObjectLayout &object, const FieldValue *value, const RecordValues &values)
{
    switch (rowOf(object.record).shape) {
    case ObjectShape::None:
    case ObjectShape::Picture:
    case ObjectShape::Line:
    case ObjectShape::Bars:
        return {};
    case ObjectShape::Text:
    case ObjectShape::Box:
    case ObjectShape::Chart:
        break;
    }
    if (object.record.type == ObjectKind::GroupBox)
        return object.record.text + u'\n' + object.record.varLabel;
    if (isBubbleText(object.record))
        return {};
    PageOutcome untold;
    return objectText(object, value, values, untold);
}
