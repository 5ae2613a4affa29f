#include "formats/readings.h"

#include "formats/fieldvalues.h"
#include "platform/dates.h"
#include "platform/numberformat.h"
#include "platform/text.h"

#include <QRegularExpression>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <span>

namespace {

constexpr auto isDigit = [](auto c) { return c >= u'0' && c <= u'9'; };
constexpr auto isLetter = [](QChar c) { return c.isLetter(); };

constexpr auto isSeparator = [](auto c) { return c == u'.' || c == u','; };

bool isMinus(QChar c)
{
    return c == u'-' || c == u'–'; // which text processors make of it
}

// The words beside an amount that somebody gets: "17308.85CR".
constexpr QStringView CreditWords[] = {u"C",       u"CR",         u"CRED",       u"CRÉD", u"CREDITO",
                                       u"CRÉDITO", u"DE CREDITO", u"DE CRÉDITO", u"NEG",  u"MENOS"};

bool isOneOf(std::span<const QStringView> words, QStringView text)
{
    return std::ranges::any_of(words, [text](QStringView word) { return sameText(word, text); });
}

bool isCurrency(QStringView text)
{
    constexpr qsizetype Longest = 3; // "US$"
    return text.isEmpty() || sameText(text, u"BRL") || sameText(text, u"RS") ||
           (text.size() <= Longest && text.back().category() == QChar::Symbol_Currency);
}

// What stands beside a number, without its signs and brackets.
QStringView bare(QStringView text)
{
    const auto isSign = [](QChar c) { return c.isSpace() || isMinus(c) || QStringView(u"+()[]*=:.").contains(c); };
    while (!text.isEmpty() && isSign(text.front()))
        text = text.sliced(1);
    while (!text.isEmpty() && isSign(text.back()))
        text.chop(1);
    return text;
}

// "R$ CR 12,50" and "CR R$ 12,50" are the same.
QStringView withoutCurrency(QStringView text)
{
    for (qsizetype size = qMin<qsizetype>(text.size(), 3); size > 0; --size)
        if (isCurrency(text.first(size)) && !(isLetter(text[size - 1]) && size < text.size() && isLetter(text[size])))
            return bare(text.sliced(size));
    return text;
}

// The amount with the digits that it is made of; nothing where their separators part no thousands.
std::optional<WrittenAmount> withDigits(WrittenAmount amount, QStringView digits, QChar decimal)
{
    if (digits.endsWith(u'.')) // of a sentence
        digits.chop(1);
    qsizetype point = digits.indexOf(decimal.isNull() ? u',' : decimal);
    if (point < 0 && decimal.isNull())
        point = digits.indexOf(u'.');
    bool isGrouped = false;
    qsizetype group = 0; // digits since the last separator
    for (const QChar c : digits.first(point < 0 ? digits.size() : point).trimmed()) {
        if (isDigit(c)) {
            amount.whole.append(char(c.unicode()));
            ++group;
            continue;
        }
        if (group == 0 && c.isSpace()) // "1. 234,50"
            continue;
        // "1234,567" has decimals behind its comma, whatever the sign for them should be.
        if (isGrouped ? group != 3 : group > 3 && point < 0 && isSeparator(c))
            return {};
        isGrouped = true;
        group = 0;
    }
    if (isGrouped && group != 3)
        return {};
    const QStringView part = digits.sliced(point < 0 ? digits.size() : point + 1);
    for (const QChar c : amount.hasRemark ? part : part.trimmed()) { // "12, 50", but "150, 10 vezes" is something else
        if (!isDigit(c))
            return {};
        amount.part.append(char(c.unicode()));
    }
    return amount;
}

struct DatePart
{
    int number;
    qsizetype digits;
};
using DateParts = QVarLengthArray<DatePart, 8>;

void add(DateParts &parts, QStringView digits)
{
    parts.append({intOr(digits, 0), digits.size()});
}

// Digits in a row: day, month and year as long as the mask has them, hours and minutes of two. A zero in front may be
// gone.
void addRow(DateParts &parts, QString row, QStringView mask)
{
    if (row.size() % 2 != 0)
        row.prepend(u'0');
    if (parts.isEmpty() && mask.contains(u'A')) {
        const bool isYearFirst = mask.indexOf(u'A') < mask.indexOf(u'D');
        if (!isYearFirst)
            row = withDayFirst(row);
        const bool hasCentury = mask.contains(u"AAAA") || row.size() == 8;
        for (int i = 0; i < 3 && !row.isEmpty(); ++i) {
            const qsizetype size = hasCentury && i == (isYearFirst ? 0 : 2) ? 4 : 2;
            add(parts, QStringView(row).first(qMin(row.size(), size)));
            row.remove(0, size);
        }
    }
    for (; !row.isEmpty(); row.remove(0, 2))
        add(parts, QStringView(row).first(2));
}

// Digits where the mask has its letters: there is one way to read them.
bool hasForm(QByteArrayView text, QByteArrayView mask)
{
    return std::ranges::equal(text, mask,
                              [](char c, char of) { return of >= 'A' && of <= 'Z' ? isDigit(c) : c == of; });
}

using TextOfBytes = QVarLengthArray<QChar, 64>;

TextOfBytes textOf(QByteArrayView bytes)
{
    TextOfBytes text(bytes.size());
    std::ranges::transform(bytes, text.begin(), [](char c) { return ansiCharacter(uchar(c)); });
    return text;
}

// "1234,50" or "1.234,50", as nearly all numbers are written: a conversion has millions of them.
std::optional<double> tidyNumber(QByteArrayView text, char decimal)
{
    constexpr int MostDigits = 13;
    qint64 number = 0, scale = 1;
    int digits = 0, group = 0;
    bool isGrouped = false, isBehind = false;
    for (const char c : text) {
        if (isDigit(c)) {
            number = number * 10 + (c - '0');
            scale *= isBehind ? 10 : 1;
            ++group;
            if (++digits > MostDigits)
                return {};
            continue;
        }
        const bool isGroup = isGrouped ? group == 3 : group > 0 && (group <= 3 || c == decimal);
        if (!isSeparator(c) || isBehind || !isGroup)
            return {};
        (c == decimal ? isBehind : isGrouped) = true;
        group = 0;
    }
    return digits == 0 || (isGrouped && !isBehind && group != 3) ? std::nullopt
                                                                 : std::optional(double(number) / double(scale));
}

// Whether the number is what the text says; Credit where it lacks the sign alone.
Reading readingOf(QByteArrayView bytes, char decimal, double scale, double value, Reading other)
{
    constexpr double MostWithCents = 1e13, MostDigits = 1e15, MostExact = 9007199254740992;
    const bool isAmount = other == Reading::OtherValue;
    // The 2 of "12,50 (2x)" stands behind the cents, and changes none.
    const double allowed = isAmount ? 0.005 : 0;
    if (const auto tidy = tidyNumber(bytes.trimmed(), decimal); tidy && std::fabs(*tidy / scale - value) <= allowed)
        return Reading::AsWritten;
    const TextOfBytes all = textOf(bytes);
    const QStringView text(all.data(), all.size());
    const auto written = WrittenAmount::read(text, QLatin1Char(decimal));
    if (!written)
        return value == 0 && saysNothing(text) ? Reading::AsWritten : other;
    const bool hasCents = std::ranges::any_of(written->part, [](char c) { return c != '0'; });
    const double plain = written->value() / scale;
    if (std::fabs(plain) >= (hasCents ? MostWithCents : isAmount ? MostDigits : MostExact))
        return other;
    return std::fabs(plain - value) <= allowed                ? Reading::AsWritten
           : plain < 0 && std::fabs(plain + value) <= allowed ? Reading::Credit
                                                              : other;
}

} // namespace

QString misreading(Reading reading, const QString &text, const QString &value)
{
    const bool isQuery = reading == Reading::Unanswered, isEmpty = value.isEmpty();
    const QString what = isQuery   ? QStringLiteral("a consulta \"%1\" falhou, e o campo ficou %2")
                         : isEmpty ? QStringLiteral("\"%1\" não foi lido, e o campo ficou %2")
                                   : QStringLiteral("\"%1\" foi lido como %2");
    return what.arg(text, isEmpty ? QStringLiteral("vazio") : isQuery ? QLatin1String("com ") + value : value);
}

bool saysNothing(QStringView text)
{
    if (text.trimmed().startsWith(u'#')) // "#####", "#N/D" and "#DIV/0!" of a spreadsheet
        return false;
    const auto first = std::ranges::find_if(text, isDigit);
    if (first == text.end())
        return !text.contains(u"**"); // they fill the place of a number that had no room
    constexpr auto ShortestDate = 6;  // 99/99/99, and not "9 mil"
    return (*first == u'0' || (*first == u'9' && std::ranges::count(text, u'9') >= ShortestDate)) &&
           std::ranges::all_of(text, [only = *first](QChar c) { return !isDigit(c) || c == only; });
}

std::optional<WrittenAmount> WrittenAmount::read(QStringView text, QChar decimal)
{
    text = text.trimmed();
    // Most amounts stand alone, and a print reads millions of them.
    const bool hasMinus = text.startsWith(u'-');
    if (const QStringView digits = text.sliced(hasMinus);
        !digits.isEmpty() && isDigit(digits[0]) &&
        std::ranges::all_of(digits, [](QChar c) { return isDigit(c) || isSeparator(c); }))
        return withDigits({.isNegative = hasMinus}, digits, decimal);
    if (std::ranges::none_of(text, isDigit)) { // a dash stands for nothing, "*****" for a number that had no room
        const auto isNothing = [](QChar c) { return c <= u' ' || isMinus(c) || isSeparator(c); };
        return std::ranges::all_of(text, isNothing) ? std::optional(WrittenAmount()) : std::nullopt;
    }
    // One number, and perhaps words without digits around it. What else there is, 12/05, 12-3, 1'234, "6O.28" and
    // "3x 50,00", can be read in two ways.
    static const QRegularExpression form(
        QStringLiteral(
            R"(^(?!\W*Erro?:))"                                           // "Erro:502" of a spreadsheet
            R"((?!\d+[/-]\p{L}|\d+[{}]$|0\d{3,}[ABE-R]$|\D*\p{L}-\p{L}))" // "12-A", "0000341K" of a host, "Pré-pago 9"
            R"((?!.*(?:\d\s\s+\d|\d{4}\s\d+,)))"                          // "03    150,00" and "2025 350,00"
            R"(([^\d,]*?)(?<!\b\p{L}|\p{L}[/-]))"                         // nor "l2", "A-12" and "jan/27"
            R"(((?:,|\.(?!.*,|(?<=\.\.)\d+\D*$))?\d(?:[\d.,\s]*[\d.,])?+))" // ",50", and not "R$.50,00" or "Total..50"
            R"((?![Oo]|\W*(?i:mil|k|mi|milh(?:ão|ões))\b))"                 // nor "1OO", "55 mil" and "1,5k"
            R"((\D*(?:[Mm][23])?)$)"),                                      // "120 m2"
        QRegularExpression::UseUnicodePropertiesOption);
    const auto parts = form.match(text);
    if (!parts.hasMatch())
        return {};
    const QStringView before = parts.capturedView(1), behind = parts.capturedView(3);
    const QStringView wordBefore = bare(before), wordBehind = bare(behind);
    const QStringView words = withoutCurrency(wordBefore), firstWord = words.left(words.indexOf(u' '));
    WrittenAmount amount;
    amount.isCredit = isOneOf(CreditWords, wordBehind) || (firstWord.size() > 1 && isOneOf(CreditWords, firstWord));
    amount.hasRemark = !amount.isCredit && !(isCurrency(wordBefore) && wordBehind.isEmpty());
    const bool isInBrackets = (text.startsWith(u'(') && text.endsWith(u')')) || // as accounts write it
                              (before.contains(u'(') && isCurrency(wordBefore) && behind.trimmed().startsWith(u')'));
    amount.isNegative = isInBrackets || std::ranges::any_of(before, isMinus) || behind.startsWith(u'-') ||
                        (wordBehind.isEmpty() && std::ranges::any_of(behind, isMinus));
    return withDigits(std::move(amount), parts.capturedView(2), decimal);
}

double WrittenAmount::value() const
{
    QVarLengthArray<char, 48> digits(whole.begin(), whole.end());
    digits.append('.');
    digits.append(part.data(), part.size());
    double number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return isNegative || isCredit ? -number : number;
}

bool isShownAsWritten(QStringView text, QStringView shown)
{
    // Who made 12 of "12.000" has taken the point of the thousands for a decimal sign.
    const auto grouped = WrittenAmount::read(text, u','), written = grouped ? grouped : WrittenAmount::read(text),
               there = WrittenAmount::read(shown);
    return written && there && !written->hasRemark && written->value() == there->value() &&
           (there->whole.size() < 16 || written->whole == there->whole); // a double has 15 digits of any number
}

bool isCutNumber(QStringView text, qsizetype size)
{
    constexpr double Cent = 0.00999;
    if (text.size() <= size)
        return false;
    const auto digits = std::ranges::count_if(text, isDigit);
    const auto isOfSlip = [](QChar c) { return isDigit(c) || c == u' ' || c == u'.' || c == u'-'; };
    if ((digits == 47 || digits == 48) && std::ranges::all_of(text, isOfSlip)) // nobody could pay it
        return std::ranges::any_of(text.sliced(size), isDigit);
    const auto written = WrittenAmount::read(text, u',');
    if (!written || written->hasRemark || written->part.isEmpty())
        return false;
    const auto left = WrittenAmount::read(text.first(size), u',');
    return !left || std::fabs(written->value() - left->value()) > Cent;
}

std::optional<WrittenMoment> WrittenMoment::read(QStringView text, QStringView mask)
{
    DateParts parts;
    text = text.trimmed();
    const qsizetype colon = text.indexOf(u':');
    const bool isTimeAlone = !mask.contains(u'A') || (mask.contains(u'H') && colon > 0 && colon < 3);
    while (parts.size() < 6 && !text.isEmpty() && isDigit(text[0])) {
        const QStringView digits = text.first(std::ranges::find_if_not(text, isDigit) - text.begin());
        if (digits.size() > (isTimeAlone || parts.size() >= 3 ? 2 : 4))
            addRow(parts, digits.toString(), mask);
        else
            add(parts, digits);
        text = text.sliced(digits.size()).trimmed();
        if (!text.isEmpty() && QStringView(u"/-.:Th").contains(text[0]))
            text = text.sliced(1).trimmed();
    }
    WrittenMoment moment;
    std::span<const DatePart> rest(parts.data(), size_t(parts.size()));
    if (!isTimeAlone) {
        if (rest.size() < 3)
            return {};
        std::array<std::pair<qsizetype, int *>, 3> order{{{mask.indexOf(u'D'), &moment.day},
                                                          {mask.indexOf(u'M'), &moment.month},
                                                          {mask.indexOf(u'A'), &moment.year}}};
        std::ranges::sort(order);
        if (rest[0].digits == 4)
            order = {{{0, &moment.year}, {1, &moment.month}, {2, &moment.day}}};
        for (size_t i = 0; i < order.size(); ++i) {
            *order[i].second = rest[i].number;
            if (order[i].second == &moment.year)
                moment.hasCentury = rest[i].digits == 4;
            else if (rest[i].digits > 2)
                return {};
        }
        rest = rest.subspan(3);
    }
    if (const qsizetype hours = mask.indexOf(u'H'); hours >= 0) { // and what else the mask asks for
        const QStringView asked = mask.sliced(hours);
        const auto part = [&](size_t i, QChar letter) {
            return i < rest.size() && asked.contains(letter) ? rest[i].number : 0;
        };
        moment.hour = part(0, u'H');
        moment.minute = part(1, u'M');
        moment.second = part(2, u'S');
        rest = rest.subspan(qMin<size_t>(rest.size(), 1 + asked.contains(u'M') + asked.contains(u'S')));
    }
    moment.hasRemark = !text.isEmpty() || !rest.empty();
    return moment;
}

std::optional<double> WrittenMoment::value() const
{
    const double time = (hour * 3600 + minute * 60 + second) / 86400.0;
    if (hour > 23 || minute > 59 || second > 59)
        return {};
    if (day == 0 && month == 0 && year == 0)
        return time;
    const QDate date(hasCentury ? year : 2000 + year, month, day);
    if (!date.isValid())
        return {};
    return date == QDate(1, 1, 1) || date == QDate(1753, 1, 1) ? 0 : serialOf(date) + time;
}

Reading readingOfCode(QByteArrayView bytes, double value, QByteArrayView decimal)
{
    static const QRegularExpression letterOfCode(QStringLiteral(R"(\d\p{Lu}(?!\p{L}))")); // "1234X", and not "120KG"
    if (tidyNumber(bytes, ',') == value)
        return Reading::AsWritten;
    const TextOfBytes all = textOf(bytes.trimmed());
    const QStringView text(all.data(), all.size());
    if (decimal.trimmed() != "." && std::ranges::any_of(text, isSeparator))
        if (const auto amount = WrittenAmount::read(text, u',');
            amount && std::fabs(amount->value()) != std::fabs(value))
            return Reading::OtherCode;
    const Reading asNumber = readingOf(bytes, '.', 1, value, Reading::OtherCode);
    if (asNumber == Reading::AsWritten || (asNumber == Reading::Credit && !text.startsWith(u'(')))
        return letterOfCode.match(text).hasMatch() ? Reading::OtherCode : asNumber;
    // All digits of "10/2026" or "11 98765 4321" are there, and masks put the signs back. "1234,50" has decimals.
    if (std::ranges::any_of(text, isLetter) || text.endsWith(u'{') || text.endsWith(u'}'))
        return Reading::OtherCode;
    QVarLengthArray<char, 64> digits;
    for (const QChar c : text)
        if (isDigit(c) && !(digits.isEmpty() && c == u'0'))
            digits.append(char(c.unicode()));
    const bool hasAll = QByteArrayView(digits) == toAnsi(fixedNumber(value, 0)); // as it is written
    return hasAll && !text.contains(u',') ? Reading::AsWritten : Reading::OtherCode;
}

Reading readingOfAmount(QByteArrayView bytes, double value, QByteArrayView decimal, int decimals)
{
    const QByteArrayView given = decimal.trimmed();
    if (given.size() == 1)
        return readingOf(bytes, given[0], 1, value, Reading::OtherValue);
    const auto last = std::find_if(bytes.rbegin(), bytes.rend(), isSeparator);
    const bool hasSign = last != bytes.rend();
    return readingOf(bytes, hasSign ? *last : ',', hasSign ? 1 : std::pow(10.0, decimals), value, Reading::OtherValue);
}

Reading readingOfMoment(QByteArrayView bytes, double value, QByteArrayView mask)
{
    constexpr double Second = 1 / 86400.0;
    if (value >= 1 && !mask.contains('H') && hasForm(bytes, mask))
        return Reading::AsWritten;
    const TextOfBytes all = textOf(bytes), form = textOf(mask);
    const QStringView text(all.data(), all.size());
    const auto written = WrittenMoment::read(text, QStringView(form.data(), form.size()));
    const auto plain = written ? written->value() : std::nullopt;
    const bool isDay = mask.contains('A');
    if (isDay && value < 1 && (plain ? *plain == 0 : saysNothing(text)))
        return Reading::NoDay;
    if (!plain || !(isDay || mask.contains('H'))) // "DD/MM/YYYY" reads nothing
        return value == 0 && saysNothing(text) ? Reading::AsWritten : Reading::OtherValue;
    // A page shows no day before 1900, and parts of a second nowhere.
    return *plain >= 0 && std::fabs(*plain - std::max(0.0, value)) < 0.9995 * Second ? Reading::AsWritten
                                                                                     : Reading::OtherValue;
}
