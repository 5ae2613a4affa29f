#include "formats/fieldvalues.h"

#include "formats/readings.h"
#include "platform/dates.h"
#include "platform/text.h"
#include "textbuffer.h"

#include <QDate>
#include <QStringBuilder>

namespace {

bool isDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

bool allDigits(QStringView text)
{
    return std::all_of(text.begin(), text.end(), isDigit);
}

bool onlyFrom(QStringView text, QStringView others)
{
    return std::all_of(text.begin(), text.end(), [&](QChar c) { return isDigit(c) || others.contains(c); });
}

int numberAt(QStringView digits, int at, int size)
{
    int number = 0;
    for (const QChar c : digits.sliced(at, size))
        number = 10 * number + (c.unicode() - u'0');
    return number;
}

// The first characters with one "-" in front when there is one anywhere; "-" alone is no number.
void addSigned(TextBuffer &to, QStringView text, int length)
{
    const bool negative = text.contains(u'-');
    if (negative)
        to.append(u'-');
    for (const QChar c : firstOf(text, length))
        if (c != u'-')
            to.append(c);
    if (negative && to.size() == 1)
        to[0] = u'0';
}

// A fixed count of decimals; what doesn't fit is cut, what is missing is filled. The length counts sign and point.
QString withDecimals(QStringView text, int length, int decimals, QChar filler)
{
    const qsizetype point = text.indexOf(u'.');
    const QStringView whole = point < 0 ? text : text.first(point);
    const QStringView part = point < 0 ? QStringView() : text.sliced(point + 1);
    const int room = decimals > 0 ? length - decimals - 1 : length;

    TextBuffer result;
    add(result, firstOf(whole, room));
    if (result.isEmpty() ? decimals > 0 : result.size() == 1 && result[0] == u'-')
        result.append(u'0');
    if (decimals > 0) {
        result.append(u'.');
        add(result, firstOf(part, decimals));
        addRepeated(result, decimals - part.size(), filler);
    }
    return QString(result.data(), result.size());
}

} // namespace

bool isDate(QStringView text)
{
    static constexpr int Days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    if (text.size() < 8 || !allDigits(text.first(8)))
        return false;
    const int day = numberAt(text, 0, 2), month = numberAt(text, 2, 2), year = numberAt(text, 4, 4);
    if (month < 1 || month > 12)
        return false;
    return day >= 1 && day <= Days[month - 1] + (month == 2 && year % 4 == 0);
}

bool isTime(QStringView text)
{
    return text.size() >= 6 && allDigits(text.first(6)) && numberAt(text, 0, 2) < 24 && numberAt(text, 2, 2) < 60 &&
           numberAt(text, 4, 2) < 60;
}

QString withDayFirst(const QString &text)
{
    if (text.size() < 8 || (!text.startsWith(u"19") && !text.startsWith(u"20")))
        return text;
    const bool withDashes = text.size() >= 10 && text[4] == u'-' && text[7] == u'-';
    const QStringView month = QStringView(text).sliced(withDashes ? 5 : 4, 2),
                      day = QStringView(text).sliced(withDashes ? 8 : 6, 2);
    const QString date = day % month % QStringView(text).first(4);
    return isDate(date) ? date + text.sliced(withDashes ? 10 : 8) : text;
}

bool IsValidDateText(QStringView text)
{
    return allDigits(text) && isDate(text);
}

bool IsValidTimeText(QStringView text)
{
    return allDigits(text) && isTime(text);
}

QString ValidateFieldValue(FieldType type, QStringView barcodeType, QStringView value, const QStringList &imageItems)
{
    const QStringView text = value.trimmed();
    const auto unless = [](bool fits, QStringView message) { return fits ? QString() : message.toString(); };
    switch (type) {
    case FieldType::Image:
        return unless(imageItems.contains(upper(text)), u"Campo do Tipo Image - Item não encontrado na ImageList");
    case FieldType::GroupBox:
        return unless(onlyFrom(text, u","), u"Campo do Tipo GroupBox - Caracteres válidos (0 - 9)");
    case FieldType::CheckBox:
        return unless(sameText(text, u"S") || sameText(text, u"N"),
                      u"Campo do Tipo CheckBox - Valores válidos (S ou N)");
    case FieldType::BarCode:
        return unless(IsValidBarCodeValue(value, barcodeType), u"Campo do Tipo BarCode - Valor incorreto");
    case FieldType::Date:
        return unless(IsValidDateText(text), u"Campo do tipo Date - Formato válido (DDMMAAAA)");
    case FieldType::Time:
        return unless(IsValidTimeText(text), u"Campo do tipo Time - Formato válido (HHMMSS)");
    case FieldType::DateTime:
        return unless(isDate(text) && isTime(text.sliced(8)),
                      u"Campo do Tipo DateTime - Formato válido (DDMMAAAAHHMMSS)");
    case FieldType::Numeric:
        return unless(onlyFrom(text, u"-."), u"Campo do Tipo Numeric - Caracteres válidos (0 - 9)");
    case FieldType::Float:
        return unless(onlyFrom(text, u"-."), u"Campo do Tipo Float - Caracteres válidos (0 - 9)");
    default:
        return {};
    }
}

std::optional<QString> NormalizeIntegerText(QStringView text, int length)
{
    TextBuffer number;
    addSigned(number, text.trimmed(), length);
    for (QChar &c : number) {
        if (c == u'.' || c == u',')
            return {};
        if (!isDigit(c) && c != u'-')
            c = u'0';
    }
    return QString(number.data(), number.size());
}

std::optional<QString> NormalizeDecimalText(QStringView text, int length, int decimals)
{
    text = text.trimmed();
    if (text.isEmpty())
        return QString();
    const std::optional<WrittenAmount> number = WrittenAmount::read(text);
    if (!number)
        return {};
    TextBuffer plain;
    if (number->isNegative)
        plain.append(u'-');
    const qsizetype room = qMax(0, decimals > 0 ? length - decimals - 1 : length) - number->isNegative;
    QByteArrayView whole = number->whole;
    while (whole.size() > room && whole.startsWith('0'))
        whole = whole.sliced(1);
    if (whole.size() > room)
        return {};
    for (const char c : whole)
        plain.append(QLatin1Char(c));
    plain.append(u'.');
    for (const char c : number->part)
        plain.append(QLatin1Char(c));
    return withDecimals(QStringView(plain.data(), plain.size()), length, decimals, u'0');
}

QString NormaliseNumericText(QStringView text, int size)
{
    TextBuffer number;
    addSigned(number, firstOf(text, size), size);
    return QString(number.data(), number.size());
}

QString NormaliseFloatText(QStringView text, int size, int decimals, bool padWithNines)
{
    if (text.isEmpty())
        return {};
    TextBuffer number;
    addSigned(number, firstOf(text, size), size);
    return withDecimals(QStringView(number.data(), number.size()), size, decimals, padWithNines ? u'9' : u'0');
}

std::optional<double> DateTextToSerial(FieldType type, QStringView text)
{
    const bool withDate = type != FieldType::Time, withTime = type != FieldType::Date;
    if (text.size() != (withDate ? 8 : 0) + (withTime ? 6 : 0) || !allDigits(text))
        return {};
    double serial = 0;
    if (withDate) {
        const QDate date(numberAt(text, 4, 4), numberAt(text, 2, 2), numberAt(text, 0, 2));
        if (!date.isValid())
            return {};
        serial = serialOf(date);
    }
    if (withTime) {
        const QStringView time = text.last(6);
        if (!isTime(time))
            return {};
        serial += (numberAt(time, 0, 2) * 3600 + numberAt(time, 2, 2) * 60 + numberAt(time, 4, 2)) / 86400.0;
    }
    return serial;
}
