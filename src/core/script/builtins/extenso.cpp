#include "script/extenso.h"

#include "platform/numberformat.h"

#include <algorithm>
#include <array>

namespace {

using Words = std::array<const char16_t *, 10>;

constexpr Words Units = {u"", u"um", u"dois", u"três", u"quatro", u"cinco", u"seis", u"sete", u"oito", u"nove"};
constexpr Words Teens = {u"",       u"onze",      u"doze",      u"treze",   u"quatorze",
                         u"quinze", u"dezesseis", u"dezessete", u"dezoito", u"dezenove"};
constexpr Words Tens = {u"",          u"dez",      u"vinte",   u"trinta",  u"quarenta",
                        u"cinquenta", u"sessenta", u"setenta", u"oitenta", u"noventa"};
constexpr Words Hundreds = {u"",           u"cento",      u"duzentos",   u"trezentos",  u"quatrocentos",
                            u"quinhentos", u"seiscentos", u"setecentos", u"oitocentos", u"novecentos"};

QString word(const Words &words, int index)
{
    return QString::fromUtf16(words[size_t(index)]);
}

// 0 to 999 with what is counted; nothing for 0.
QString GroupText(int value, const QString &singular, const QString &plural)
{
    if (value == 0)
        return {};
    const int tens = value / 10 % 10, units = value % 10;
    const bool teen = tens == 1 && units != 0;
    QString text = value == 100 ? QStringLiteral("cem") : word(Hundreds, value / 100);
    for (const QString &part : {teen ? word(Teens, units) : word(Tens, tens), teen ? QString() : word(Units, units)}) {
        if (!text.isEmpty() && !part.isEmpty())
            text += QStringLiteral(" e ");
        text += part;
    }
    return text + (value == 1 ? singular : plural);
}

bool roundHundred(int value)
{
    return value < 100 || value % 100 == 0;
}

// Tax numbers

bool digitsIn(QStringView text, QStringView between, QList<int> &digits)
{
    const bool isCompany = between.contains(u'/'); // new ones have letters
    for (const QChar c : text) {
        if ((c >= u'0' && c <= u'9') || (isCompany && c >= u'A' && c <= u'Z'))
            digits << c.unicode() - u'0';
        else if (!between.contains(c))
            return false;
    }
    return true;
}

// The check digit after the first so many digits, with weights 2, 3, ... from the right.
int checkDigit(const QList<int> &digits, int count, int highestWeight)
{
    int sum = 0;
    for (int i = count - 1, weight = 2; i >= 0; --i, weight = weight == highestWeight ? 2 : weight + 1)
        sum += digits[i] * weight;
    return sum % 11 < 2 ? 0 : 11 - sum % 11;
}

bool isValid(QStringView text, QStringView between, int size, int highestWeight)
{
    QList<int> digits;
    if (!digitsIn(text, between, digits))
        return false;
    return digits.isEmpty() ||
           (digits.size() == size && checkDigit(digits, size - 2, highestWeight) == digits[size - 2] &&
            checkDigit(digits, size - 1, highestWeight) == digits[size - 1]);
}

} // namespace

Result<QString> TExtenso::AmountText(double value) const
{
    const QString amount = fixedNumber(value, 2); // 1.999 is two, in the words as in the digits
    if (amount.startsWith(u'-'))
        return Error{
            QStringLiteral("Extenso não escreve valores negativos, como %1. Use 'menos ' + Extenso(-VALOR, ...)")
                .arg(amount)};
    if (amount.size() > 15 || !(value < 1e12))
        return QString();
    const QString digits = amount.rightJustified(15, u'0');
    auto group = [&](int from, int size) { return QStringView(digits).sliced(from, size).toInt(); };
    const int millions = group(3, 3), thousands = group(6, 3), units = group(9, 3);

    QString text = GroupText(group(0, 3), QStringLiteral(" bilhão"), QStringLiteral(" bilhões"));
    auto join = [&text](const QString &part, const QString &between) {
        if (!text.isEmpty() && !part.isEmpty())
            text += between;
        text += part;
    };
    const QString and_ = QStringLiteral(" e "), comma = QStringLiteral(", ");
    const bool whole = thousands == 0 && units == 0;
    join(GroupText(millions, QStringLiteral(" milhão"), QStringLiteral(" milhões")),
         whole && roundHundred(millions) ? and_ : comma);
    if (!text.isEmpty() && whole)
        text += QStringLiteral(" de");
    join(GroupText(thousands, QStringLiteral(" mil"), QStringLiteral(" mil")),
         units == 0 && roundHundred(thousands) ? and_ : comma);
    join(GroupText(units, {}, {}), roundHundred(units) ? and_ : comma);

    if (digits.first(12) > QString(11, u'0') + u'1')
        text += u' ' + StrUnits;
    else if (units == 1)
        text += u' ' + StrUnit;
    join(GroupText(group(13, 2), u' ' + StrFrac, u' ' + StrFracs), and_);
    return text;
}

bool IsValidCGC(QStringView text)
{
    return isValid(text, u" -./", 14, 9);
}

bool isWrittenCGC(QStringView text)
{
    return std::ranges::any_of(text, [](QChar c) { return c == u'/' || c.isLetter(); }) && IsValidCGC(text);
}

bool IsValidCPF(QStringView text)
{
    return isValid(text, u" -.", 11, 11);
}
