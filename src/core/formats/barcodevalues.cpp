#include "formats/barcodetypes.h"
#include "formats/fieldvalues.h"
#include "maskrules.h"
#include "platform/checkdigits.h"

namespace {

QChar checkDigit(QStringView digits, int oddWeight)
{
    int sum = 0;
    for (qsizetype i = 0; i < digits.size(); ++i)
        sum += (digits[i].unicode() - u'0') * (i % 2 == 0 ? oddWeight : 4 - oddWeight);
    return QChar(u'0' + ((10 - sum % 10) % 10 + 10) % 10);
}

class BarcodeCompletion : public MaskRule
{
public:
    BarcodeCompletion(const BarcodeType &type, int size) : type(type), size(size) {}

    void append(TextBuffer &to, QStringView value) const override
    {
        value = value.trimmed();
        if (value.isEmpty() || !type)
            return;
        const qsizetype start = to.size(), missing = (type.length > 0 ? type.length : size) - value.size();
        if (type.fill == BarcodeType::ZerosBefore)
            addRepeated(to, missing, u'0');
        add(to, value);
        if (type.fill == BarcodeType::ZerosBehind)
            addRepeated(to, missing, u'0');
        const QStringView digits(to.data() + start, type.length > 0 ? type.length : to.size() - start);
        if (type.check == BarcodeType::Added)
            to.append(checkDigit(digits, type.oddWeight));
        else if (type.check == BarcodeType::AddedPlain)
            add(to, Mod10CheckDigit(digits.toString()));
    }

private:
    const BarcodeType &type;
    int size;
};

} // namespace

bool IsValidBarCodeValue(QStringView value, QStringView barcodeType)
{
    const BarcodeType &type = ::barcodeType(barcodeType);
    if (!std::ranges::all_of(value, [&](QChar c) { return type.takes(c.unicode()); }))
        return false;
    if (type.check != BarcodeType::Last)
        return true;
    const QString digits = value.toString().rightJustified(type.length, u'0');
    return digits[type.length - 1] == checkDigit(QStringView(digits).first(type.length - 1), type.oddWeight);
}

QString barcodeTypeNamed(const QString &name)
{
    const std::string_view found = barcodeType(name, Qt::CaseInsensitive).name;
    const QString known = QString::fromLatin1(found.data(), qsizetype(found.size()));
    return known.compare(name, Qt::CaseInsensitive) == 0 ? known : QString();
}

MaskPointer barcodeCompletion(QStringView barcodeType, int size)
{
    return std::make_shared<BarcodeCompletion>(::barcodeType(barcodeType), size);
}
