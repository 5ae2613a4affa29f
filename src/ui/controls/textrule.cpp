#include "controls/textrule.h"

#include "platform/text.h"
#include "platform/typednumber.h"

#include <algorithm>

QValidator::State TextRule::validate(QString &text, int &caret) const
{
    if (text.contains(u'\n') || text.contains(u'\r') || text.contains(QChar::LineSeparator)) {
        QString line = withCrLf(text.replace(QChar::LineSeparator, u'\n'));
        while (line.endsWith(u'\n')) // a copied cell or line brings its end along
            line.chop(2);
        text = line.replace(QLatin1String("\r\n"), QLatin1String(" "));
        caret = qMin(caret, int(text.size()));
    }
    if (!fitsAnsi(text)) { // in texts from PDFs accents stand apart from their letter
        text = text.normalized(QString::NormalizationForm_C);
        caret = qMin(caret, int(text.size()));
    }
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

QValidator::State NumberRule::validate(QString &text, int &caret) const
{
    text = withoutCurrency(text);
    caret = qMin(caret, int(text.size()));
    return mayBegin(text) ? Acceptable : Invalid;
}

bool NumberRule::mayBegin(QStringView text)
{
    const auto isPart = [](QChar c) { return (c >= u'0' && c <= u'9') || c == u',' || c == u'.' || c == u'-'; };
    return std::ranges::all_of(text, isPart);
}
