#include "formats/printmask.h"

#include "maskrules.h"
#include "platform/text.h"

namespace {

class CheckBoxRule : public MaskRule
{
    void append(TextBuffer &to, QStringView value) const override
    {
        to.append(sameText(value.trimmed(), u"S") ? u'S' : u'N');
    }
};

QString formatted(const MaskPointer &rule, QStringView value)
{
    TextBuffer text;
    rule->append(text, value);
    return QString(text.data(), text.size());
}

} // namespace

MaskPointer maskFor(FieldType type, QStringView mask, QStringView barcodeType, int size)
{
    switch (type) {
    case FieldType::String:
        return stringMask(mask);
    case FieldType::Numeric:
        return numericMask(mask);
    case FieldType::Float:
        return floatMask(mask);
    case FieldType::Date:
        return dateMask(mask);
    case FieldType::Time:
        return timeMask(mask);
    case FieldType::DateTime:
        return dateTimeMask(mask);
    case FieldType::CheckBox:
        return std::make_shared<CheckBoxRule>();
    case FieldType::BarCode:
        return barcodeCompletion(barcodeType, size);
    default:
        return nullptr;
    }
}

PrintMask::PrintMask(FieldType type, QStringView mask, QStringView barcodeType, int size)
    : rule(maskFor(type, mask, barcodeType, size))
{
}

QString PrintMask::format(QStringView value) const
{
    return rule ? formatted(rule, value) : value.toString();
}

QString FormatByMask(QStringView type, QStringView barcodeType, QStringView mask, QStringView value, int size)
{
    return PrintMask(fieldTypeOf(type), mask, barcodeType, size).format(value);
}

QString FormatStringMask(QStringView mask, QStringView value)
{
    return formatted(stringMask(mask), value);
}

QString FormatNumericMask(QStringView mask, QStringView value)
{
    return formatted(numericMask(mask), value);
}

QString FormatFloatMask(QStringView mask, QStringView value)
{
    return formatted(floatMask(mask), value);
}

QString FormatDateMask(QStringView mask, QStringView value)
{
    return formatted(dateMask(mask), value);
}

QString FormatTimeMask(QStringView mask, QStringView value)
{
    return formatted(timeMask(mask), value);
}

QString FormatBarCodeValue(QStringView barcodeType, int size, QStringView value)
{
    return formatted(barcodeCompletion(barcodeType, size), value);
}
