#include "formats/fieldvalues.h"

#include "platform/dates.h"
#include "platform/text.h"
#include "textbuffer.h"

#include <QDate>
#include <QStringBuilder>

#include <span>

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

bool isSeparator(QChar c)
{
    return c == u'.' || c == u',';
}

bool isMinus(QChar c)
{
    return c == u'-' || c == u'–'; // which text processors make of it
}

// The word behind an amount, as lists write what they owe: "17308.85CR".
constexpr QStringView CreditWords[] = {u"C", u"CR", u"CRED", u"CRÉD", u"CREDITO", u"CRÉDITO"};
constexpr QStringView OtherAmountWords[] = {u"D", u"DB", u"REAIS"};

bool isOneOf(std::span<const QStringView> words, QStringView text)
{
    return std::ranges::any_of(words, [text](QStringView word) { return sameText(word, text); });
}

// Without the blanks beside a comma or point, as in "1.234, 50"; nothing when there are none. Where other text follows,
// a blank behind the comma may part it from the number: "150, 10 vezes".
std::optional<QString> closedUp(QStringView text)
{
    const auto isBlank = [](QChar c) { return c.isSpace(); };
    const auto isPart = [&](QChar c) { return isDigit(c) || isSeparator(c) || isBlank(c); };
    const qsizetype from = std::ranges::find_if(text, isDigit) - text.begin();
    qsizetype end = from;
    while (end < text.size() && isPart(text[end]))
        ++end;
    while (end > from && !isDigit(text[end - 1]))
        --end;
    const QStringView number = text.sliced(from, end - from);
    if (std::ranges::none_of(number, isBlank))
        return {};
    QStringView behind = text.sliced(end).trimmed();
    if (behind.startsWith(u'-') || behind.startsWith(u'+') || behind.startsWith(u')'))
        behind = behind.sliced(1);
    const bool isAlone = behind.isEmpty() || isOneOf(CreditWords, behind) || isOneOf(OtherAmountWords, behind);
    QString closed = text.first(from).toString();
    for (qsizetype i = 0, next = 0; i < number.size(); ++i) {
        for (next = i; isBlank(number[next]);)
            ++next;
        const bool isOpen = (isAlone && isSeparator(closed.back())) ||
                            (isSeparator(number[next]) && (isAlone || isDigit(number[next + 1])));
        if (next == i || !isOpen)
            closed += number[i];
    }
    if (closed.size() == end)
        return {};
    return closed += text.sliced(end);
}

// The number in a line of a data file, which may have a currency before it and any text behind it.
struct WrittenDecimal
{
    bool isNegative = false;
    QStringView whole, part; // the digits before the decimals, perhaps parted by thousands, and the decimals

    static std::optional<WrittenDecimal> read(QStringView text);
};

// Whether only groups of three digits follow the first separator.
bool isGrouped(QStringView whole)
{
    for (qsizetype next = 0, at = whole.size(); at > 0; at = next) {
        next = at - 1;
        while (next >= 0 && isDigit(whole[next]))
            --next;
        if (next >= 0 && at - next != 4)
            return false;
    }
    return true;
}

// Text may stand around a number, but not among its digits: without their letters, "6O.28", "1OO" and "l2" would be
// other numbers. The 2 of "120m2" belongs to a unit.
bool hasLetterAmongDigits(QStringView before, QStringView behind)
{
    const auto isLetter = [](QChar c) { return c.isLetter(); };
    if ((before.endsWith(u'l') || before.endsWith(u'I')) &&
        (before.size() == 1 || !isLetter(before[before.size() - 2])))
        return true;
    const QStringView letters = behind.first(std::ranges::find_if_not(behind, isLetter) - behind.begin());
    QStringView rest = behind.sliced(letters.size());
    if (letters.isEmpty() || (letters.endsWith(u'm') && (rest == u"2" || rest == u"3")))
        return false;
    if (!rest.isEmpty() && QStringView(u".,+-").contains(rest[0])) // 1.2E+05 too
        rest = rest.sliced(1);
    return (!rest.isEmpty() && isDigit(rest[0])) || onlyFrom(letters, u"Oo");
}

std::optional<WrittenDecimal> WrittenDecimal::read(QStringView text)
{
    const auto digitAt = [text](qsizetype at) { return at >= 0 && at < text.size() && isDigit(text[at]); };
    qsizetype start = 0;
    while (start < text.size() && !isDigit(text[start]))
        ++start;
    if (start == text.size()) { // a dash stands for nothing, "*****" for a number that had no room
        const auto isNothing = [](QChar c) { return c <= u' ' || isMinus(c) || isSeparator(c); };
        return std::ranges::all_of(text, isNothing) ? std::optional(WrittenDecimal()) : std::nullopt;
    }
    if (start > 0 && isSeparator(text[start - 1]) && (start == 1 || !isSeparator(text[start - 2])))
        --start; // ",50"
    qsizetype end = start;
    const auto isThousand = [&](qsizetype at) { // "1 234,50"
        return text[at].isSpace() && digitAt(at + 1) && digitAt(at + 2) && digitAt(at + 3) && !digitAt(at + 4) &&
               std::ranges::none_of(text.sliced(start, at - start), isSeparator);
    };
    while (end < text.size() && (isDigit(text[end]) || isSeparator(text[end]) || isThousand(end)))
        ++end;

    // 12/05, 12-3, 1'234, 1’234 and 12 50 are something else.
    const QStringView behind = text.sliced(end);
    const bool isWhole = std::ranges::none_of(text.sliced(start, end - start), isSeparator);
    if (digitAt(end + 1) && (QStringView(u"-/:'’´`").contains(text[end]) || (isWhole && text[end].isSpace())))
        return {};
    if (hasLetterAmongDigits(text.first(start), behind))
        return {};

    WrittenDecimal number;
    const bool isCredit = text.startsWith(u'(') && text.endsWith(u')'); // as accounts write it
    number.isNegative = isCredit || std::ranges::any_of(text.first(start), isMinus) || behind.startsWith(u'-') ||
                        behind.trimmed() == u"-";
    QStringView digits = text.sliced(start, end - start);
    if (digits.endsWith(u'.')) // of a sentence
        digits.chop(1);
    qsizetype point = digits.indexOf(u',');
    if (point < 0)
        point = digits.indexOf(u'.');
    number.whole = point < 0 ? digits : digits.first(point);
    number.part = point < 0 ? QStringView() : digits.sliced(point + 1);
    if (std::ranges::any_of(number.part, isSeparator) || !isGrouped(number.whole))
        return {};
    return number;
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
        if (isSeparator(c))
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
    const std::optional<QString> closed = closedUp(text);
    const std::optional<WrittenDecimal> number = WrittenDecimal::read(closed ? QStringView(*closed) : text);
    if (!number)
        return {};
    TextBuffer plain;
    if (number->isNegative)
        plain.append(u'-');
    for (const QChar c : number->whole)
        if (isDigit(c))
            plain.append(c);
    const qsizetype room = qMax(0, decimals > 0 ? length - decimals - 1 : length), sign = number->isNegative;
    while (plain.size() > room && plain.size() > sign && plain[sign] == u'0')
        plain.remove(sign);
    if (plain.size() > room)
        return {};
    plain.append(u'.');
    add(plain, number->part);
    return withDecimals(QStringView(plain.data(), plain.size()), length, decimals, u'0');
}

bool isCredit(QStringView text)
{
    text = text.trimmed();
    qsizetype word = text.size();
    while (word > 0 && text[word - 1].isLetter())
        --word;
    if (word == text.size() || !isOneOf(CreditWords, text.sliced(word)))
        return false;
    const QStringView number = text.first(word).trimmed();
    return !number.isEmpty() && isDigit(number.back());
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
