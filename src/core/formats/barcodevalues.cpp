#include "formats/fieldvalues.h"
#include "maskrules.h"
#include "platform/checkdigits.h"

// What each barcode type admits, and how its value is completed before it is encoded.

namespace {

enum Allowed { Anything, Digits, Bits, Code39, Cmc7, Code128a, Code128b };
enum Fill { Unchanged, ZerosBefore, ZerosBehind };
enum AddedDigit { None, Weighted, Plain };

struct BarcodeRule
{
    QStringView name; // the Code128 types are told by their first eight characters
    Allowed allowed;
    Fill fill = Unchanged;
    int length = 0;    // 0: the size of the field
    int oddWeight = 3; // of the check digit, counted from the left; the even positions have the other of 1 and 3
    AddedDigit added = None;
    bool checked = false; // the last of the length's digits is a check digit
};

constexpr BarcodeRule Rules[] = {
    {u"Code128a", Code128a},
    {u"Code128b", Code128b},
    {u"Code128c", Digits, ZerosBefore},
    {u"Code39", Code39},
    {u"Code39_S", Code39},
    {u"Cmc7", Cmc7},
    {u"I25", Digits, ZerosBefore},
    {u"I25_M", Digits, ZerosBefore},
    {u"I25_L", Digits, ZerosBefore},
    {u"I25dv", Digits, ZerosBefore, 0, 3, Weighted},
    {u"I25dv_M", Digits, ZerosBefore, 0, 3, Weighted},
    {u"I25dv_L", Digits, ZerosBefore, 0, 3, Weighted},
    {u"ECTSymbol", Digits},
    {u"ECTSymboldv", Digits, Unchanged, 0, 3, Plain},
    {u"Ean13", Digits, ZerosBefore, 13, 1, None, true},
    {u"Ean13_B", Digits, ZerosBefore, 13, 1, None, true},
    {u"Ean13dv", Digits, ZerosBefore, 12, 1, Weighted},
    {u"Ean13dv_B", Digits, ZerosBefore, 12, 1, Weighted},
    {u"Ean14", Digits, ZerosBefore, 14, 3, None, true},
    {u"Ean14dv", Digits, ZerosBefore, 13, 3, Weighted},
    {u"Ean8", Digits, ZerosBefore, 8, 3, None, true},
    {u"Ean8dv", Digits, ZerosBefore, 7, 3, Weighted},
    {u"Pdf417", Anything},
    {u"QrCode", Anything},
    {u"DataMatrix", Anything},
    {u"BolhaCode6cpi", Bits, ZerosBehind},
    {u"BolhaCode8cpi", Bits, ZerosBehind},
};

const BarcodeRule *ruleOf(QStringView type)
{
    const QStringView name = type.startsWith(u"Code128") ? firstOf(type, 8) : type;
    for (const BarcodeRule &rule : Rules)
        if (rule.name == name)
            return &rule;
    return nullptr;
}

bool fits(QChar character, Allowed allowed)
{
    const char16_t c = character.unicode();
    const bool digit = c >= u'0' && c <= u'9';
    switch (allowed) {
    case Digits:
        return digit;
    case Bits:
        return c == u'0' || c == u'1';
    case Code39:
        return digit || c == u' ' || c == u'*' || c == u'-' || c == u'.' || (c >= u'A' && c <= u'Z') ||
               (c >= u'a' && c <= u'z');
    case Cmc7:
        return digit || c == u' ' || (c >= u'A' && c <= u'E');
    case Code128a:
        return (c >= u' ' && c <= u'&') || (c >= u'(' && c <= u']') || c == u'_';
    case Code128b:
        return fits(character, Code128a) || (c >= u'a' && c <= u'~');
    default:
        return true;
    }
}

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
    BarcodeCompletion(const BarcodeRule *rule, int size) : rule(rule), size(size) {}

    void append(TextBuffer &to, QStringView value) const override
    {
        value = value.trimmed();
        if (value.isEmpty() || !rule)
            return;
        const qsizetype start = to.size(), missing = (rule->length > 0 ? rule->length : size) - value.size();
        if (rule->fill == ZerosBefore)
            addRepeated(to, missing, u'0');
        add(to, value);
        if (rule->fill == ZerosBehind)
            addRepeated(to, missing, u'0');
        const QStringView digits(to.data() + start, rule->length > 0 ? rule->length : to.size() - start);
        if (rule->added == Weighted)
            to.append(checkDigit(digits, rule->oddWeight));
        else if (rule->added == Plain)
            add(to, Mod10CheckDigit(digits.toString()));
    }

private:
    const BarcodeRule *rule;
    int size;
};

} // namespace

bool IsValidBarCodeValue(QStringView value, QStringView barcodeType)
{
    const BarcodeRule *rule = ruleOf(barcodeType);
    if (!rule)
        return true;
    if (!std::all_of(value.begin(), value.end(), [&](QChar c) { return fits(c, rule->allowed); }))
        return false;
    if (!rule->checked)
        return true;
    const QString digits = value.toString().rightJustified(rule->length, u'0');
    return digits[rule->length - 1] == checkDigit(QStringView(digits).first(rule->length - 1), rule->oddWeight);
}

QString barcodeTypeNamed(const QString &name)
{
    const bool isLong = name.size() == 10 && name.startsWith(QLatin1String("Code128"), Qt::CaseInsensitive) &&
                        name.endsWith(QLatin1String("_L"), Qt::CaseInsensitive);
    for (const BarcodeRule &rule : Rules)
        if (rule.name.compare(isLong ? name.left(8) : name, Qt::CaseInsensitive) == 0)
            return rule.name.toString() + QLatin1String(isLong ? "_L" : "");
    return {};
}

MaskPointer barcodeCompletion(QStringView barcodeType, int size)
{
    return std::make_shared<BarcodeCompletion>(ruleOf(barcodeType), size);
}
