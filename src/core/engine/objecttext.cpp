#include "objecttext.h"

namespace {

QString evaluated(const ObjectLayout &object, const Evaluated &result, QStringList &expressionErrors)
{
    if (result)
        return result.text;
    expressionErrors +=
        QStringLiteral("Erro na expressão \"%1\" (%2)").arg(object.record.description).arg(result.error);
    return QStringLiteral("<??\?>");
}

} // namespace

QString bankValue(const ObjectLayout &object, const PageValues &values, QStringList &expressionErrors)
{
    const Evaluated result = object.bank.evaluate(values);
    if (!result)
        expressionErrors += QStringLiteral("Os dados do boleto em \"%1\" não servem").arg(object.record.description);
    return result.text;
}

QString objectText(const ObjectLayout &object, const FieldValue *value, const RecordValues &values,
                   QStringList &expressionErrors)
{
    switch (object.record.type) {
    case ObjectKind::Edit:
        return value ? value->formatted : QString();
    case ObjectKind::Memo:
    case ObjectKind::Graphic:
        return value ? value->lines : QString();
    case ObjectKind::Expression:
        return evaluated(object, object.expression.ResolveText(values), expressionErrors);
    case ObjectKind::Iif:
        return evaluated(object, object.condition.EvaluateIif(values), expressionErrors);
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
