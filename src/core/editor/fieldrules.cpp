#include "editor/fieldrules.h"

#include "creating.h"
#include "formats/chartrows.h"
#include "formats/fieldvalues.h"
#include "formats/maskparts.h"
#include "formats/placeholder.h"
#include "formats/printmask.h"
#include "platform/text.h"
#include "store/fieldnumber.h"

#include <algorithm>

namespace {

constexpr int MostDecimals = 10, MostLines = 255, NewLines = 10;

struct TypeRule
{
    FieldType type;
    int size;
    NumberLimits sizes;
    const char *value, *mask;
};
constexpr NumberLimits Any{}, Number{1, 20, 1};
constexpr NumberLimits fixed(int size)
{
    return {size, size, 1};
}
constexpr TypeRule typeRules[] = {
    {FieldType::String, 20, Any, "XXXXXXXXXXXXXXXXXXXX", ""},
    {FieldType::Numeric, 5, Number, "99999", "00000"},
    {FieldType::Float, 10, Number, "9999999.99", "9.999,99"},
    {FieldType::Date, 8, fixed(8), "01031999", "DD/MM/AAAA"},
    {FieldType::Time, 6, fixed(6), "214515", "HH:MM:SS"},
    {FieldType::DateTime, 14, fixed(14), "01031999214515", "DD/MM/AAAA HH:MM:SS"},
    {FieldType::CheckBox, 1, fixed(1), "S", ""},
    {FieldType::GroupBox, 255, fixed(255), "0", ""},
    {FieldType::Image, 10, fixed(10), "", ""},
    {FieldType::FileImage, 255, fixed(255), "", ""},
    {FieldType::Memo, 10, Any, nullptr, ""},
    {FieldType::Graphic, 1, {1, 10, 1}, "Numeric,Float", ""},
    {FieldType::BarCode, 10, Any, "*99999999*", ""},
};

const TypeRule *ruleOf(const FieldRecord &field)
{
    const auto *found = std::ranges::find(typeRules, fieldTypeOf(field.type), &TypeRule::type);
    return found == std::end(typeRules) ? nullptr : found;
}

int held(const NumberLimits &limits, int value)
{
    value = std::clamp(value, limits.least, std::max(limits.least, limits.most));
    if ((value - limits.least) % limits.step == 0)
        return value;
    return value + 1 > limits.most ? value - 1 : value + 1;
}

bool consistsOf(QStringView value, QStringView others) // and digits
{
    return std::ranges::all_of(value, [others](QChar c) { return (c >= u'0' && c <= u'9') || others.contains(c); });
}

// The character of a default value that stands for nothing in particular.
QChar sampleCharacter(const FieldRecord &field)
{
    const FieldType type = fieldTypeOf(field.type);
    return placeholderCharacter(type, type == FieldType::Memo ? field.valueText : field.value);
}

void fitLines(FieldRecord &field)
{
    const QChar sample = sampleCharacter(field);
    QStringList lines = sample.isNull() ? linesOf(field.valueText).mid(0, field.lines) : QStringList();
    if (!sample.isNull())
        lines = QStringList(field.lines, QString(field.size, sample));
    for (QString &line : lines)
        line.truncate(field.size);
    field.valueText = withLineEnds(lines);
}

void fitDefault(FieldRecord &field)
{
    const FieldType type = fieldTypeOf(field.type);
    const QChar sample = sampleCharacter(field);
    const QString value = sample.isNull() ? field.value : QString(field.size, sample);
    switch (type) {
    case FieldType::Memo:
        return fitLines(field);
    case FieldType::Graphic:
        field.valueText =
            NormaliseGraphRows(field.valueText, field.value, field.size, field.lines, true, QDate::currentDate());
        return;
    case FieldType::Numeric:
        field.value = NormaliseNumericText(value, field.size);
        break;
    case FieldType::Float:
        field.value = NormaliseFloatText(value, field.size, field.decimals, !sample.isNull());
        break;
    default:
        field.value = value.left(field.size);
    }
    updateSample(field);
}

// A number as it is stored.
bool isNumber(QStringView value, QStringView others)
{
    return value.lastIndexOf(u'-') <= 0 && consistsOf(value, others);
}

QString wantedOf(const FieldRecord &field)
{
    const auto unless = [](bool fits, const char *message) { return fits ? QString() : QString::fromUtf8(message); };
    const QString &value = field.value;
    switch (fieldTypeOf(field.type)) {
    case FieldType::CheckBox:
        return unless(value == u"S" || value == u"N", "Valores válidos para este tipo de campo (S ou N)");
    case FieldType::BarCode:
        return unless(IsValidBarCodeValue(value, field.barcodeType), "Formato inválido para este tipo de campo");
    case FieldType::Date:
        return unless(value.isEmpty() || isDate(value), "Formato válido para este tipo de campo (DDMMAAAA)");
    case FieldType::Time:
        return unless(value.isEmpty() || isTime(value), "Formato válido para este tipo de campo (HHMMSS)");
    case FieldType::DateTime:
        return unless(value.isEmpty() || (isDate(value) && (value.size() == 8 || isTime(value.mid(8)))),
                      "Formato válido para este tipo de campo (DDMMAAAAHHMMSS)");
    case FieldType::Numeric:
        return unless(isNumber(value, u"-"), "Campo do Tipo Numeric - Caracteres válidos (0 - 9)");
    case FieldType::Float:
        return unless(isNumber(value, u"-."), "Campo do Tipo Float - Caracteres válidos (0 - 9)");
    default:
        return {};
    }
}

} // namespace

NumberLimits sizeLimits(const FieldRecord &field)
{
    const TypeRule *rule = ruleOf(field);
    if (!rule)
        return {};
    if (rule->type == FieldType::BarCode)
        if (const BarcodeType &barcode = barcodeType(field.barcodeType))
            return barcode.sizes;
    NumberLimits limits = rule->sizes;
    if (rule->type == FieldType::Float && field.decimals > 0)
        limits.least = field.decimals + 2; // a digit and the point
    return limits;
}

NumberLimits decimalLimits(const FieldRecord &field)
{
    const bool has = fieldTypeOf(field.type) == FieldType::Float;
    return {0, has ? std::clamp(field.size - 2, 0, MostDecimals) : 0, 1};
}

NumberLimits lineLimits(const FieldRecord &field)
{
    const FieldType type = fieldTypeOf(field.type);
    return {0, type == FieldType::Memo || type == FieldType::Graphic ? MostLines : 0, 1};
}

bool isSymbol(const FieldRecord &field)
{
    return field.type == u"BarCode" && barcodeType(field.barcodeType).isSymbol();
}

void takeType(FieldRecord &field, const QString &type)
{
    field.type = type;
    const TypeRule *rule = ruleOf(field);
    if (!rule)
        return;
    field.imageList = field.imageItem = 0;
    field.size = rule->size;
    field.decimals = rule->type == FieldType::Float ? 2 : 0;
    field.lines = lineLimits(field).most > 0 ? NewLines : 0;
    field.printMask = QLatin1String(rule->mask);
    field.barcodeType = rule->type == FieldType::BarCode ? QStringLiteral("Code39") : QString();
    if (rule->value)
        field.value = QLatin1String(rule->value);
    if (rule->type == FieldType::Memo)
        field.valueText.clear(); // of another type
    if (rule->type == FieldType::Graphic)
        field.valueText = withLineEnds(QStringList(NewLines, QStringLiteral("1;1000.00")));
    else if (rule->type == FieldType::Memo)
        fitLines(field);
    else
        updateSample(field);
}

void takeBarcodeType(FieldRecord &field, const QString &type)
{
    field.barcodeType = type;
    const BarcodeType &known = barcodeType(type);
    if (!known)
        return;
    field.size = known.size;
    field.value = QLatin1String(known.sample);
    field.valueText = QLatin1String(known.options);
    updateSample(field);
}

void takeSize(FieldRecord &field, int size)
{
    // A mask with a place for each digit would cut the new ones.
    const bool isPlain = field.printMask == QString(field.size, u'0'),
               isFull = size > field.size && CountDigitPlaceholders(field.printMask) == field.size;
    field.size = held(sizeLimits(field), size);
    if (field.type == u"Numeric" && (isPlain || isFull))
        field.printMask = QString(field.size, u'0');
    fitDefault(field);
}

void takeDecimals(FieldRecord &field, int decimals)
{
    // A mask of two decimals would cut the third one.
    FloatMaskParts mask = FloatMaskParts::parse(field.printMask);
    const bool maskFollows = mask.decimals == field.decimals && !field.printMask.isEmpty();
    field.decimals = mask.decimals = held(decimalLimits(field), decimals);
    if (maskFollows)
        field.printMask = mask.mask();
    fitDefault(field);
}

void takeLines(FieldRecord &field, int lines)
{
    field.lines = held(lineLimits(field), lines);
    fitDefault(field);
}

void updateSample(FieldRecord &field)
{
    field.sample =
        PrintMask(fieldTypeOf(field.type), field.printMask, field.barcodeType, field.size).format(field.value);
}

bool mayBeTyped(const FieldRecord &field, QStringView value)
{
    switch (fieldTypeOf(field.type)) {
    case FieldType::CheckBox:
        return value.isEmpty() || value == u"S" || value == u"N";
    case FieldType::GroupBox:
        return consistsOf(value, u",");
    case FieldType::Float:
        return consistsOf(value, u"-.,");
    case FieldType::Numeric:
        return consistsOf(value, QStringLiteral("-.,") + addedByMask(field));
    case FieldType::Date:
    case FieldType::Time:
    case FieldType::DateTime:
        return consistsOf(value, {});
    case FieldType::BarCode: // the check digit comes last
        return field.barcodeType.startsWith(u"Ean") ? consistsOf(value, {})
                                                    : IsValidBarCodeValue(value, field.barcodeType);
    default:
        return true;
    }
}

Result<> checkDefault(const FieldRecord &field)
{
    const QString wanted = wantedOf(field);
    return wanted.isEmpty() ? Result<>() : Result<>(Error{wanted});
}

Result<> finishDefault(FieldRecord &field)
{
    const FieldType type = fieldTypeOf(field.type);
    if ((type == FieldType::Numeric || type == FieldType::Float) && !field.value.isEmpty()) {
        auto number = numberForField(field, field.value);
        if (!number)
            return number.error();
        field.value = *number;
    }
    if (type == FieldType::Date || type == FieldType::DateTime)
        field.value = withDayFirst(field.value);
    auto checked = checkDefault(field);
    if (checked)
        updateSample(field);
    return checked;
}
