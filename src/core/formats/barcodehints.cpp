#include "formats/barcodehints.h"

#include "formats/barcodetypes.h"
#include "formats/fieldvalues.h"

QString barcodeHint(QStringView type)
{
    return QString::fromUtf16(barcodeType(type).expects);
}

QString unscannable(const QString &typed, const QString &type)
{
    const BarcodeType &known = barcodeType(type);
    QString value = typed.trimmed();
    if (known.symbology == Symbology::Postal && known.check == BarcodeType::None)
        value.remove(u'-').remove(u'.'); // as people write postal codes, and the bars leave them out
    if (value.isEmpty() || !known || known.symbology == Symbology::Bubbles) // what isn't a 1 stays blank
        return {};
    // These bars end with the check digit that the value brings along.
    const bool isEan13 = known.symbology == Symbology::Ean13;
    if (known.check == BarcodeType::Added && value.size() == known.length + 1 &&
        (isEan13 || known.symbology == Symbology::Ean8))
        return unscannable(value, isEan13 ? QStringLiteral("Ean13") : QStringLiteral("Ean8"));
    if (known.length > 0 && value.size() > known.length)
        return QStringLiteral("São %1 algarismos em vez de %2").arg(value.size()).arg(known.length);
    if (!IsValidBarCodeValue(value, type)) {
        // Of the codes that bring their check digit along, most often that one is wrong.
        const bool bringsDigit = known.check == BarcodeType::Last && known.length == value.size();
        for (QChar last = u'0'; bringsDigit && last <= u'9'; last = QChar(last.unicode() + 1))
            if (IsValidBarCodeValue(value.chopped(1) + last, type))
                return QStringLiteral("O dígito verificador de %1 é %2, e não %3")
                    .arg(value.chopped(1), last, value.back());
        return known.length > value.size()
                   ? QStringLiteral("São %1 algarismos em vez de %2").arg(value.size()).arg(known.length)
                   : QStringLiteral("O código aceita: %1").arg(barcodeHint(type));
    }
    // Two asterisks alone are made of a blank, and nobody misses anything.
    if (known.symbology == Symbology::Code39 && (!value.startsWith(u'*') || value.indexOf(u'*', 1) != value.size() - 1))
        return QStringLiteral("Nenhum leitor lê este código: ele começa e termina com um asterisco, como em *ABC-123*");
    return {};
}
