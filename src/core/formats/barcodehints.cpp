#include "formats/barcodehints.h"

#include "formats/fieldvalues.h"

namespace {

struct Hint
{
    const char16_t *type; // its variants for other densities begin like it
    const char16_t *text;
    int digits = 0;
};
// Of two that begin alike the longer one stands first.
constexpr Hint Hints[] = {
    {u"Code39", u"Letras, algarismos, espaço, \"-\" e \".\", entre dois asteriscos: *ABC-123*"},
    {u"Code128a", u"Letras maiúsculas, algarismos e sinais"},
    {u"Code128b", u"Letras sem acento, algarismos e sinais"},
    {u"Code128c", u"Algarismos, em quantidade par"},
    {u"Cmc7", u"Algarismos, espaço e as letras de A a E"},
    {u"ECTSymboldv", u"Os algarismos do CEP; o dígito verificador é acrescentado"},
    {u"ECTSymbol", u"Os algarismos do CEP e o seu dígito verificador"},
    {u"Ean13dv", u"12 algarismos, o primeiro é 7; o dígito verificador é acrescentado", 12},
    {u"Ean13", u"13 algarismos, o primeiro é 7 e o último é o dígito verificador", 13},
    {u"Ean14dv", u"13 algarismos; o dígito verificador é acrescentado", 13},
    {u"Ean14", u"14 algarismos, o último é o dígito verificador", 14},
    {u"Ean8dv", u"7 algarismos; o dígito verificador é acrescentado", 7},
    {u"Ean8", u"8 algarismos, o último é o dígito verificador", 8},
    {u"I25dv", u"Algarismos, em quantidade ímpar; o dígito verificador é acrescentado"},
    {u"I25", u"Algarismos, em quantidade par"},
    {u"Pdf417", u"Qualquer texto"},
    {u"QrCode", u"Qualquer texto"},
    {u"DataMatrix", u"Qualquer texto"},
    {u"BolhaCode", u"0 e 1, uma bolha para cada um: 1 é cheia"},
};

const Hint *hintOf(QStringView type)
{
    for (const Hint &hint : Hints)
        if (type.startsWith(hint.type))
            return &hint;
    return nullptr;
}

} // namespace

QString barcodeHint(QStringView type)
{
    const Hint *hint = hintOf(type);
    return hint ? QString::fromUtf16(hint->text) : QString();
}

QString unscannable(const QString &typed, const QString &type)
{
    const QString value = typed.trimmed();
    const Hint *hint = hintOf(type);
    if (value.isEmpty() || !hint)
        return {};
    if (hint->digits > 0 && value.size() > hint->digits)
        return QStringLiteral("São %1 algarismos em vez de %2").arg(value.size()).arg(hint->digits);
    if (!IsValidBarCodeValue(value, type)) {
        // Of the codes that bring their check digit along, most often that one is wrong.
        for (QChar last = u'0'; hint->digits == value.size() && last <= u'9'; last = QChar(last.unicode() + 1))
            if (IsValidBarCodeValue(value.chopped(1) + last, type))
                return QStringLiteral("O dígito verificador de %1 é %2, e não %3")
                    .arg(value.chopped(1), last, value.back());
        return hint->digits > value.size()
                   ? QStringLiteral("São %1 algarismos em vez de %2").arg(value.size()).arg(hint->digits)
                   : QStringLiteral("O código aceita: %1").arg(barcodeHint(type));
    }
    if (type.startsWith(u"Code39") &&
        (value.size() < 3 || value.indexOf(u'*', 1) != value.size() - 1 || !value.startsWith(u'*')))
        return QStringLiteral("Nenhum leitor lê este código: ele começa e termina com um asterisco, como em *ABC-123*");
    if (type.startsWith(u"Ean13") && value.rightJustified(hint->digits, u'0')[0] != u'7')
        return QStringLiteral("Nenhum leitor lê este código: as barras só valem para códigos que começam com 7");
    return {};
}
