#include "controls/textrule.h"

#include "formats/copiedtext.h"
#include "platform/text.h"

#include <algorithm>

QString oneLine(const QString &copied)
{
    if (copied == u"\t") // parts the values of some files
        return copied;
    QString text = plainText(copied);
    while (text.endsWith(u'\n') || text.endsWith(u'\r')) // a copied cell or line brings its end along
        text.chop(1);
    text.replace(QLatin1String("\r\n"), QLatin1String(" "));
    for (QChar &c : text)
        if (c.isSpace())
            c = u' ';
    return text;
}

QValidator::State TextRule::validate(QString &text, int &caret) const
{
    caret = int(oneLine(text.first(qMin(caret, int(text.size())))).size());
    text = oneLine(text);
    if (capitals)
        text = upper(text);
    return fitsAnsi(text) ? Acceptable : Invalid;
}

QValidator::State NameRule::validate(QString &text, int &) const
{
    text = upper(text);
    const auto letter = [](QChar c) { return c >= u'A' && c <= u'Z'; };
    for (const QChar c : text)
        if (!letter(c) && !(c >= u'0' && c <= u'9') && c != u'_')
            return Invalid;
    return text.isEmpty() || letter(text[0]) ? Acceptable : Invalid;
}

QValidator::State QuotelessRule::validate(QString &text, int &caret) const
{
    return text.contains(u'\'') ? Invalid : TextRule::validate(text, caret);
}

QValidator::State NameLettersRule::validate(QString &text, int &caret) const
{
    const auto isDropped = [this](QChar letter) { return dropped.contains(letter); };
    caret -= int(std::ranges::count_if(QStringView(text).left(caret), isDropped));
    text.removeIf(isDropped);
    return TextRule::validate(text, caret);
}

QValidator::State NumberRule::validate(QString &text, int &) const
{
    return mayBegin(text) ? Acceptable : Invalid;
}

bool NumberRule::mayBegin(QStringView text)
{
    const auto isPart = [](QChar c) { return (c >= u'0' && c <= u'9') || c == u',' || c == u'.' || c == u'-'; };
    return std::ranges::all_of(text, isPart);
}
