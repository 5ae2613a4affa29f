#include "objecttext.h"

namespace {

const QString NoText = QStringLiteral("<??\?>");

// What failed and why: a number that is at fault, if there is one.
QString withReason(const QString &what, const Evaluated &result, const RecordValues &values,
                   const QString &otherwise = {})
{
    QStringView text;
    const bool isNumber = result.wrongSlot >= 0 && values.fieldValue(result.wrongSlot, text) == PageValues::WrongNumber;
    const QString reason =
        isNumber ? values.layout().fields[size_t(result.wrongSlot)].numberFault(text.toString()) : otherwise;
    return reason.isEmpty() ? what : what + QLatin1String(": ") + reason;
}

QString evaluated(const ObjectLayout &object, const Evaluated &result, const RecordValues &values,
                  QStringList &expressionErrors)
{
    if (result)
        return result.text;
    expressionErrors +=
        withReason(QStringLiteral("Erro na expressão \"%1\" (%2)").arg(object.record.description).arg(result.error),
                   result, values);
    return NoText;
}

} // namespace

QString bankValue(const ObjectLayout &object, const RecordValues &values, QStringList &expressionErrors)
{
    const Evaluated result = object.bank.evaluate(values);
    if (!result)
        expressionErrors += withReason(
            QStringLiteral("Boleto \"%1\"").arg(object.record.description), result, values,
            QStringLiteral("falta um item ou um valor não é válido. Confira os itens e os campos associados."));
    return result.text;
}

QString objectText(const ObjectLayout &object, const FieldValue *value, const RecordValues &values,
                   QStringList &expressionErrors)
{
    switch (object.record.type) {
    case ObjectKind::Edit:
        if (value && value->isWrongNumber) {
            expressionErrors += values.layout().fields[size_t(object.slot)].numberFault(value->value);
            return NoText;
        }
        return value ? value->formatted : QString();
    case ObjectKind::Memo:
    case ObjectKind::Graphic:
        return value ? value->lines : QString();
    case ObjectKind::Expression:
        return evaluated(object, object.expression.ResolveText(values), values, expressionErrors);
    case ObjectKind::Iif:
        return evaluated(object, object.condition.EvaluateIif(values), values, expressionErrors);
    case ObjectKind::ViaText: {
        const QString line = object.lines.value(values.copy - 1);
        return line.trimmed().isEmpty() ? QString() : line;
    }
    case ObjectKind::TextBank:
        return bankValue(object, values, expressionErrors);
    default:
        return object.record.text;
    }
}

bool isBubbleText(const ObjectRecord &record)
{
    switch (record.type) {
    case ObjectKind::Edit:
    case ObjectKind::Label:
    case ObjectKind::Expression:
    case ObjectKind::ViaText:
    case ObjectKind::Iif:
        return record.formatBorder == 4 || record.formatBorder == 5;
    default:
        return false;
    }
}

QString searchableText(const ObjectLayout &object, const FieldValue *value, const RecordValues &values)
{
    switch (object.record.type) {
    case ObjectKind::Image:
    case ObjectKind::VarImage:
    case ObjectKind::FileImage:
    case ObjectKind::Line:
    case ObjectKind::BarCode:
    case ObjectKind::BarCodeBank:
        return {};
    case ObjectKind::GroupBox:
        return object.record.text + u'\n' + object.record.varLabel;
    default:
        if (isBubbleText(object.record))
            return {};
        QStringList errors;
        return objectText(object, value, values, errors);
    }
}
