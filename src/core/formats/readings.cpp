#include "formats/readings.h"

#include "formats/fieldvalues.h"
#include "platform/dates.h"
#include "platform/text.h"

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
constexpr QStringView OtherAmountWords[] = {u"D", u"DB", u"REAIS"};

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

// "55 mil" and "1,5k" are thousands.
constexpr QStringView FactorWords[] = {u"MIL", u"K", u"MI", u"MILHÃO", u"MILHÕES"};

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

// Text may stand around a number, but not among its digits: without their letters, "6O.28", "1OO" and "l2" would be
// other numbers. The 2 of "120m2" belongs to a unit.
bool hasLetterAmongDigits(QStringView before, QStringView behind)
{
    if ((before.endsWith(u'l') || before.endsWith(u'I')) &&
        (before.size() == 1 || !isLetter(before[before.size() - 2])))
        return true;
    const QStringView letters = behind.first(std::ranges::find_if_not(behind, isLetter) - behind.begin());
    QStringView rest = behind.sliced(letters.size());
    if (letters.isEmpty() || (letters.endsWith(u'm') && (rest == u"2" || rest == u"3")))
        return false;
    if (!rest.isEmpty() && QStringView(u".,+-").contains(rest[0])) // 1.2E+05 too
        rest = rest.sliced(1);
    return (!rest.isEmpty() && isDigit(rest[0])) ||
           std::ranges::all_of(letters, [](QChar c) { return c == u'O' || c == u'o'; });
}

// Hosts write the sign of "0000341K" into its last digit: it is -3412. C and D stand for credit and debit, too.
bool hasSignedDigit(QStringView digits, QStringView behind)
{
    return behind.size() == 1 &&
           (QStringView(u"{}").contains(behind[0]) ||
            (digits.size() > 4 && digits[0] == u'0' && QStringView(u"ABEFGHIJKLMNOPQR").contains(behind[0])));
}

// "#####", "#N/D" and "#DIV/0!" of a spreadsheet
bool isFailedCell(QStringView text)
{
    return text.size() > 1 && text[0] == u'#' && !isDigit(text[1]) && !text[1].isSpace();
}

// "05/jan" and "jan/27", which a spreadsheet makes of 5.1 and 1/27
bool hasMonth(QStringView before, QStringView behind)
{
    constexpr QStringView Months[] = {u"JAN", u"FEV", u"MAR", u"ABR", u"MAI", u"JUN",
                                      u"JUL", u"AGO", u"SET", u"OUT", u"NOV", u"DEZ"};
    const auto parts = [](QChar c) { return c == u'/' || isMinus(c); };
    return (behind.size() > 3 && parts(behind[0]) && isOneOf(Months, behind.sliced(1, 3)) &&
            !(behind.size() > 4 && isLetter(behind[4]))) ||
           (before.size() == 4 && parts(before[3]) && isOneOf(Months, before.first(3)));
}

// "3x 50,00"
bool isMultiplied(QStringView behind)
{
    behind = behind.trimmed();
    if (!behind.startsWith(u'x') && !behind.startsWith(u'X'))
        return false;
    const auto next = std::ranges::find_if(behind, isDigit);
    return next != behind.end() && isCurrency(bare(behind.first(next - behind.begin()).sliced(1)));
}

// The digits and separators of a number, without the blanks beside a comma or point; a blank that parts thousands
// stays.
struct NumberPlace
{
    QVarLengthArray<QChar, 32> digits;
    qsizetype start = 0, end = 0;
    bool isWhole = true; // without separators
    bool hasGap = false; // a blank behind a separator, as in "1.234, 50"

    NumberPlace(QStringView text, qsizetype from) : start(from), end(from)
    {
        const auto digitAt = [text](qsizetype at) { return at < text.size() && isDigit(text[at]); };
        const auto behindBlanks = [text](qsizetype at) {
            while (at < text.size() && text[at].isSpace())
                ++at;
            return at;
        };
        for (;;) {
            for (; end < text.size() && (isDigit(text[end]) || isSeparator(text[end])); ++end) {
                isWhole = isWhole && !isSeparator(text[end]);
                digits.append(text[end]);
            }
            const qsizetype next = behindBlanks(end);
            if (next == end || next == text.size())
                return;
            const bool isBehind = isSeparator(digits.back()) && digitAt(next),
                       isBefore = isSeparator(text[next]) && digitAt(behindBlanks(next + 1)),
                       partsThousand = isWhole && next == end + 1 && digitAt(next) && digitAt(next + 1) &&
                                       digitAt(next + 2) && !digitAt(next + 3);
            if (!isBehind && !isBefore && !partsThousand)
                return;
            if (partsThousand)
                digits.append(u' ');
            hasGap = hasGap || isBehind;
            end = next;
        }
    }
};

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
    for (const QChar c : digits.first(point < 0 ? digits.size() : point)) {
        if (isDigit(c)) {
            amount.whole.append(char(c.unicode()));
            ++group;
            continue;
        }
        // "1234,567" has decimals behind its comma, whatever the sign for them should be.
        if (isGrouped ? group != 3 : group > 3 && point < 0 && isSeparator(c))
            return {};
        isGrouped = true;
        group = 0;
    }
    if (isGrouped && group != 3)
        return {};
    for (const QChar c : digits.sliced(point < 0 ? digits.size() : point + 1)) {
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

// Capitals behind the digits of a code are part of it, "1234X", but several are a unit: "120KG". "A-12" isn't -12, and
// flat "A101" isn't "B101".
bool hasLetterOfCode(QStringView text)
{
    const auto first = std::ranges::find_if(text, isDigit);
    if (const QStringView before = text.first(first == text.end() ? 0 : first - text.begin());
        (before.endsWith(u'-') && !isCurrency(bare(before))) || (before.size() == 1 && before[0].isUpper()))
        return true;
    for (qsizetype i = 1; i < text.size(); ++i)
        if (isDigit(text[i - 1]) && text[i].isUpper() && !(i + 1 < text.size() && isLetter(text[i + 1])))
            return true;
    return false;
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
    if (isFailedCell(text.trimmed()))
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
    if (!text.isEmpty() && isDigit(text[0]) &&
        std::ranges::all_of(text, [](QChar c) { return isDigit(c) || isSeparator(c); }))
        return withDigits({}, text, decimal);
    if (isFailedCell(text))
        return {};
    qsizetype start = std::ranges::find_if(text, isDigit) - text.begin();
    if (start == text.size()) { // a dash stands for nothing, "*****" for a number that had no room
        const auto isNothing = [](QChar c) { return c <= u' ' || isMinus(c) || isSeparator(c); };
        return std::ranges::all_of(text, isNothing) ? std::optional(WrittenAmount()) : std::nullopt;
    }
    const bool hasPoint = start > 0 && isSeparator(text[start - 1]) && (start == 1 || !isSeparator(text[start - 2])),
               isOfCurrency = hasPoint && start > 1 && text[start - 1] == u'.' && text.sliced(start).contains(u',');
    if (hasPoint && !isOfCurrency) // ",50", and not "R$.50,00"
        --start;
    const NumberPlace number(text, start);
    const QStringView before = text.first(start), behind = text.sliced(number.end);
    const QStringView wordBefore = bare(before), wordBehind = bare(behind);

    // 12/05, 12-3, 1'234, 1’234 and 12 50 are something else.
    if (behind.size() > 1 && isDigit(behind[1]) &&
        (QStringView(u"-/:'’´`").contains(behind[0]) || (number.isWhole && behind[0].isSpace())))
        return {};
    const auto firstOf = [](QStringView words) {
        return words.first(words.contains(u' ') ? words.indexOf(u' ') : words.size());
    };
    // So are "150, 10 vezes", ", 50" and "3x 50,00", which can be read in two ways.
    const bool isAlone =
        wordBehind.isEmpty() || isOneOf(CreditWords, wordBehind) || isOneOf(OtherAmountWords, wordBehind);
    if ((number.hasGap && !isAlone) || (before.endsWith(u' ') && wordBefore.endsWith(u',')) ||
        (number.isWhole && (isMultiplied(behind) || hasSignedDigit(text.sliced(start), behind))) ||
        hasLetterAmongDigits(before, behind) || hasMonth(before, behind) || isOneOf(FactorWords, firstOf(wordBehind)))
        return {};

    WrittenAmount amount;
    const QStringView firstWord = firstOf(withoutCurrency(wordBefore));
    amount.isCredit = isOneOf(CreditWords, wordBehind) || (firstWord.size() > 1 && isOneOf(CreditWords, firstWord));
    amount.hasRemark = !amount.isCredit && !(isCurrency(wordBefore) && wordBehind.isEmpty());
    const bool isInBrackets = (text.startsWith(u'(') && text.endsWith(u')')) || // as accounts write it
                              (before.contains(u'(') && isCurrency(wordBefore) && behind.trimmed().startsWith(u')'));
    amount.isNegative = isInBrackets || std::ranges::any_of(before, isMinus) || behind.startsWith(u'-') ||
                        (wordBehind.isEmpty() && std::ranges::any_of(behind, isMinus));

    return withDigits(std::move(amount), QStringView(number.digits.data(), number.digits.size()), decimal);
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
    return written && there && !written->hasRemark && written->value() == there->value();
}

bool isCutAmount(QStringView text, qsizetype size)
{
    constexpr double Cent = 0.00999;
    const auto written = text.size() > size ? WrittenAmount::read(text, u',') : std::nullopt;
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
        return hasLetterOfCode(text) ? Reading::OtherCode : asNumber;
    // All digits of "10/2026" or "11 98765 4321" are there, and masks put the signs back. "1234,50" has decimals.
    if (std::ranges::any_of(text, isLetter) || text.endsWith(u'{') || text.endsWith(u'}'))
        return Reading::OtherCode;
    const auto amount = WrittenAmount::read(text, u',');
    QVarLengthArray<char, 64> digits;
    for (const QChar c : text)
        if (isDigit(c) && !(digits.isEmpty() && c == u'0'))
            digits.append(char(c.unicode()));
    const bool hasAll = QByteArrayView(digits) == QByteArray::number(value, 'f', 0);
    return hasAll && (!amount || amount->part.isEmpty()) ? Reading::AsWritten : Reading::OtherCode;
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
