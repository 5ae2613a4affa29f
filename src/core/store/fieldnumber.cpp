#include "store/fieldnumber.h"

#include "formats/fieldvalues.h"
#include "platform/typednumber.h"

#include <QRegularExpression>

namespace {

bool isDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

bool isDigitPlace(QChar mask)
{
    return mask == u'0' || mask == u'9' || mask == u'#';
}

// "12.345.678/0001-95" is written as the mask "00.000.000/0000-00" prints it.
bool isWrittenLike(QStringView typed, QStringView mask)
{
    for (; !typed.isEmpty(); typed.chop(1), mask.chop(1))
        if (mask.isEmpty() || (isDigitPlace(mask.back()) ? !isDigit(typed.back()) : typed.back() != mask.back()))
            return false;
    return true;
}

// No amount has a dash among its digits: "529.982.247-25", "01310-100".
bool isCode(const QString &typed)
{
    static const QRegularExpression code(QStringLiteral("^\\d[\\d.]*(-[\\d.]*\\d)+$"));
    return code.match(typed).hasMatch();
}

} // namespace

bool isNumberOrMoment(FieldType type)
{
    return type >= FieldType::Numeric && type <= FieldType::DateTime;
}

QString fieldLabel(const FieldRecord &field)
{
    return field.summary.trimmed().isEmpty() ? field.description : field.summary.trimmed();
}

int wholeDigits(const FieldRecord &field)
{
    return field.decimals > 0 ? field.size - field.decimals - 1 : field.size;
}

QString addedByMask(const FieldRecord &field)
{
    QString added = field.printMask;
    added.removeIf([](QChar c) { return isDigit(c) || c == u'#'; });
    return added;
}

Result<QString> numberForField(const FieldRecord &field, const QString &typed)
{
    const QString label = fieldLabel(field);
    const bool isWhole = fieldTypeOf(field.type) == FieldType::Numeric;
    QString text = typed.trimmed();
    if (isWhole && !text.startsWith(u'-') && (isCode(text) || isWrittenLike(text, field.printMask)))
        text.removeIf([](QChar c) { return !isDigit(c); });
    const auto number = typedNumber(text, field.decimals);
    if (!number || (isWhole && number->contains(u'.')))
        return Error{field.decimals > 0
                         ? QStringLiteral("O campo %1 espera um número como 1234,56, e não \"%2\"").arg(label, text)
                         : QStringLiteral("O campo %1 espera um número inteiro, e não \"%2\"").arg(label, text)};
    const qsizetype point = number->indexOf(u'.');
    const QString whole = number->first(point < 0 ? number->size() : point);
    if (point >= 0 && number->size() - point - 1 > field.decimals)
        return Error{QStringLiteral("O campo %1 aceita no máximo %2 casas decimais").arg(label).arg(field.decimals)};
    if (whole.size() > wholeDigits(field))
        return Error{(field.decimals > 0 ? QStringLiteral("O campo %1 aceita no máximo %2 algarismos antes da vírgula")
                                         : QStringLiteral("O campo %1 aceita no máximo %2 algarismos"))
                         .arg(label)
                         .arg(wholeDigits(field))};
    return field.decimals > 0 ? NormaliseFloatText(*number, field.size, field.decimals)
                              : NormaliseNumericText(whole, field.size);
}
