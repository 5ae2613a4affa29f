#include "formats/copiedtext.h"

#include "formats/readings.h"
#include "platform/text.h"

QString plainText(const QString &copied)
{
    QString text;
    for (const QChar c : copied.normalized(QString::NormalizationForm_C)) {
        const QChar::Category kind = c.category();
        if (kind == QChar::Other_Format || (c < u' ' && !c.isSpace()))
            continue;
        if (fitsAnsi(QStringView(&c, 1)))
            text += c;
        else if (kind == QChar::Separator_Line || kind == QChar::Separator_Paragraph)
            text += u'\n';
        else if (kind == QChar::Punctuation_Dash || c == u'−')
            text += u'-';
        else if (kind == QChar::Separator_Space || c.isLetter())
            text += QString(c).normalized(QString::NormalizationForm_KC);
        else
            text += c;
    }
    return text;
}

QString plainAmount(const QString &copied)
{
    QString text = plainText(copied).trimmed();
    QStringView number = QStringView(text).chopped(text.endsWith(u'%'));
    if (number.startsWith(QLatin1String("USD ")) || number.startsWith(QLatin1String("EUR ")))
        number = number.sliced(4);
    auto amount = WrittenAmount::read(number, u',');
    if (!amount)
        amount = WrittenAmount::read(number, u'.');
    const bool isCells = text.contains(u'\t') || text.contains(u'\n');
    if (!amount || amount->whole.isEmpty() || amount->hasRemark || amount->isCredit || isCells)
        return text;
    text.removeIf([](QChar c) { return !(c >= u'0' && c <= u'9') && c != u',' && c != u'.'; });
    return amount->isNegative ? u'-' + text : text;
}
