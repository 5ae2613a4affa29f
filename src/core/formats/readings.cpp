#include "formats/readings.h"

#include "platform/dates.h"
#include "platform/text.h"

#include <QDate>
#include <QVarLengthArray>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <span>

namespace {

constexpr auto isDigit = [](auto c) { return c >= u'0' && c <= u'9'; };

bool isSeparator(QChar c)
{
    return c == u'.' || c == u',';
}

bool isMinus(QChar c)
{
    return c == u'-' || c == u'–'; // which text processors make of it
}

// The word beside an amount, as lists write what they owe: "17308.85CR".
constexpr QStringView CreditWords[] = {u"C", u"CR", u"CRED", u"CRÉD", u"CREDITO", u"CRÉDITO", u"NEG", u"MENOS"};
constexpr QStringView OtherAmountWords[] = {u"D", u"DB", u"REAIS"};

bool isOneOf(std::span<const QStringView> words, QStringView text)
{
    return std::ranges::any_of(words, [text](QStringView word) { return sameText(word, text); });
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

bool isCurrency(QStringView text)
{
    return text.isEmpty() || text.back().category() == QChar::Symbol_Currency || sameText(text, u"BRL");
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
    const QStringView behind = bare(text.sliced(end));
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

// Whether separators part groups of three digits; zeros may stand before the first one.
bool isGrouped(QStringView whole)
{
    while (whole.startsWith(u'0'))
        whole = whole.sliced(1);
    bool isFirst = true;
    for (qsizetype digits = 0; !whole.isEmpty(); whole = whole.sliced(qMin(digits + 1, whole.size()))) {
        digits = std::ranges::find_if_not(whole, isDigit) - whole.begin();
        const bool isLast = digits == whole.size();
        if (isFirst ? !isLast && digits > 3 : digits != 3)
            return false;
        isFirst = false;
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
    return (!rest.isEmpty() && isDigit(rest[0])) ||
           std::ranges::all_of(letters, [](QChar c) { return c == u'O' || c == u'o'; });
}

// Digits with nothing but their sign, thousands and decimals, as most are: there is one way to read them. But those
// that are too many may have become 0.
bool isPlain(QByteArrayView text, char decimal, double value)
{
    constexpr qsizetype MostExact = 15;
    text = text.trimmed();
    if (text.startsWith('-'))
        text = text.sliced(1);
    const qsizetype point = decimal ? text.indexOf(decimal) : -1;
    const qsizetype end = point < 0 ? text.size() : point;
    const char other = decimal == ',' ? '.' : decimal == '.' ? ',' : '\0';
    const auto isPart = [&](const char &c) {
        const qsizetype at = &c - text.data(), next = at + 4;
        return isDigit(c) || at == point ||
               (c == other && (next == end || (next < end && text[next] == other)) &&
                (at < 4 || text[at - 4] == other));
    };
    return text.size() <= MostExact && std::ranges::all_of(text, isPart) &&
           (value != 0 || std::ranges::none_of(text, [](char c) { return c >= '1' && c <= '9'; }));
}

Reading readingOf(QByteArrayView bytes, double value, QChar decimal, double scale, double mostExact, Reading other)
{
    const QString text = fromAnsi(bytes);
    QString spare;
    const auto written = WrittenAmount::read(text, spare, decimal);
    if (!written)
        return value == 0 && saysNothing(text) ? Reading::AsWritten : other;
    // The 2 of "12,50 (2x)" behind the cents changes none.
    const double plain = written->value() / scale,
                 allowed = other == Reading::OtherValue ? 0.005 : std::max(1e-6, std::fabs(value) * 1e-15);
    const bool hasCents = std::ranges::any_of(written->part, [](QChar c) { return c != u'0'; });
    if (std::fabs(plain) >= (hasCents ? 1e13 : mostExact)) // the last digits would be others
        return other;
    if (std::fabs(plain - value) <= allowed)
        return Reading::AsWritten;
    return written->isCredit && std::fabs(plain + value) <= allowed ? Reading::Credit : other;
}

// ---- Dates and times

struct Part
{
    int number;
    qsizetype digits;
};
using Parts = QVarLengthArray<Part, 8>;

void add(Parts &parts, QByteArrayView digits)
{
    int number = 0;
    for (const char c : digits.first(std::min<qsizetype>(digits.size(), 8)))
        number = number * 10 + c - '0';
    parts.append({number, digits.size()});
}

// Digits in a row, day, month and year as long as the mask has them; a zero in front may be gone.
void addRow(Parts &parts, QByteArray row, QByteArrayView mask)
{
    if (row.size() % 2)
        row.prepend('0');
    if (parts.isEmpty() && mask.contains('A')) {
        const bool hasCentury = mask.contains("AAAA") || row.size() == 8;
        const bool isYearFirst =
            mask.indexOf('A') < mask.indexOf('D') ||
            (hasCentury && (row.startsWith("19") || row.startsWith("20")) &&
             QDate::fromString(QLatin1String(row.first(std::min<qsizetype>(row.size(), 8))), QStringLiteral("yyyyMMdd"))
                 .isValid());
        for (int i = 0; i < 3 && !row.isEmpty(); ++i) {
            const qsizetype size = std::min<qsizetype>(row.size(), hasCentury && i == (isYearFirst ? 0 : 2) ? 4 : 2);
            add(parts, row.first(size));
            row.remove(0, size);
        }
    }
    for (; !row.isEmpty(); row.remove(0, 2))
        add(parts, row.first(2));
}

// The numbers at the beginning of a text, each parted from the next by a single sign or blanks.
Parts partsOf(QByteArrayView text, QByteArrayView mask)
{
    Parts parts;
    const auto skipBlanks = [&text] {
        while (text.startsWith(' '))
            text = text.sliced(1);
    };
    while (parts.size() < 6) {
        skipBlanks();
        const QByteArrayView digits = text.first(std::ranges::find_if_not(text, isDigit) - text.begin());
        if (digits.isEmpty())
            break;
        const bool isOfTime = !mask.contains('A') || parts.size() >= 3;
        if (digits.size() > (isOfTime ? 2 : 4))
            addRow(parts, digits.toByteArray(), mask);
        else
            add(parts, digits);
        text = text.sliced(digits.size());
        skipBlanks();
        if (!text.isEmpty() && !isDigit(text[0]))
            text = text.sliced(1);
    }
    return parts;
}

// 30/12/1899, the first day of all calendars and the first of some databases stand for none: 0.
std::optional<double> dayOf(std::span<const Part> parts, QByteArrayView mask)
{
    if (parts.size() < 3)
        return {};
    std::array<std::pair<qsizetype, int>, 3> order{
        {{mask.indexOf('D'), 0}, {mask.indexOf('M'), 1}, {mask.indexOf('A'), 2}}};
    std::ranges::sort(order);
    if (parts[0].digits == 4)
        order = {{{0, 2}, {1, 1}, {2, 0}}};
    std::array<Part, 3> date{};
    for (size_t i = 0; i < 3; ++i)
        date[size_t(order[i].second)] = parts[i];
    const auto [day, month, year] = date;
    if (day.number == 0 && month.number == 0 && year.number == 0)
        return 0;
    const QDate found(year.digits == 2 ? 2000 + year.number : year.number, month.number, day.number);
    if (!found.isValid() || (year.digits != 2 && year.digits != 4))
        return {};
    return found == QDate(1, 1, 1) || found == QDate(1753, 1, 1) ? 0 : serialOf(found);
}

// Digits where the mask has its letters: there is one way to read them.
bool hasForm(QByteArrayView text, QByteArrayView mask)
{
    if (text.size() != mask.size())
        return false;
    for (qsizetype i = 0; i < text.size(); ++i)
        if (mask[i] >= 'A' && mask[i] <= 'Z' ? !isDigit(text[i]) : text[i] != mask[i])
            return false;
    return true;
}

std::optional<double> momentOf(QByteArrayView text, QByteArrayView mask)
{
    const Parts parts = partsOf(text, mask);
    std::span<const Part> rest(parts.data(), size_t(parts.size()));
    const qsizetype hours = mask.indexOf('H');
    double moment = 0;
    const bool isTimeAlone = hours >= 0 && parts.size() <= 3 && text.contains(':');
    if (mask.contains('A') && !isTimeAlone) {
        const auto day = dayOf(rest, mask);
        if (!day)
            return {};
        moment = *day;
        rest = rest.subspan(3);
    }
    if (hours < 0 || rest.empty())
        return moment;
    const auto asked = [&](size_t i, char letter) {
        return i < rest.size() && mask.sliced(hours).contains(letter) ? rest[i].number : 0;
    };
    const int hour = asked(0, 'H'), minute = asked(1, 'M'), second = asked(2, 'S');
    if (hour > 23 || minute > 59 || second > 59)
        return {};
    return moment + (hour * 3600 + minute * 60 + second) / 86400.0;
}

} // namespace

// Stars fill the place of a number that had no room.
bool saysNothing(QStringView text)
{
    QVarLengthArray<QChar, 32> digits;
    std::ranges::copy_if(text, std::back_inserter(digits), isDigit);
    if (digits.isEmpty())
        return !text.contains(u"**");
    return (digits[0] == u'0' || digits[0] == u'9') && std::ranges::count(digits, digits[0]) == digits.size();
}

std::optional<WrittenAmount> WrittenAmount::read(QStringView text, QString &spare, QChar decimal)
{
    text = text.trimmed();
    if (auto closed = closedUp(text)) {
        spare = *std::move(closed);
        text = spare;
    }
    const auto digitAt = [&text](qsizetype at) { return at >= 0 && at < text.size() && isDigit(text[at]); };
    const auto isZero = [](QChar c) { return c == u'0'; };
    qsizetype start = 0;
    while (start < text.size() && !isDigit(text[start]))
        ++start;
    if (start == text.size()) { // a dash stands for nothing, "*****" for a number that had no room
        const auto isNothing = [](QChar c) { return c <= u' ' || isMinus(c) || isSeparator(c); };
        return std::ranges::all_of(text, isNothing) ? std::optional(WrittenAmount()) : std::nullopt;
    }
    const auto beginsAt = [&text](qsizetype at) {
        return at == 0 || text[at - 1].isSpace() || isMinus(text[at - 1]) || text[at - 1] == u'(';
    };
    if (start > 0 && isSeparator(text[start - 1]) && beginsAt(start - 1))
        --start; // ",50", and not "R$.50"
    qsizetype end = start;
    const auto isThousand = [&](qsizetype at) { // "1 234,50"
        return text[at].isSpace() && digitAt(at + 1) && digitAt(at + 2) && digitAt(at + 3) && !digitAt(at + 4) &&
               std::ranges::none_of(text.sliced(start, at - start), isSeparator);
    };
    while (end < text.size() && (isDigit(text[end]) || isSeparator(text[end]) || isThousand(end)))
        ++end;
    if (end < text.size() && text[end] == u'-' && digitAt(end + 1) &&
        std::ranges::all_of(text.sliced(start, end - start), isZero)) { // hosts put the sign behind the zeros, too
        start = end + 1;
        for (end = start; end < text.size() && (isDigit(text[end]) || isSeparator(text[end]));)
            ++end;
    }

    // 12/05, 12-3, 1'234, 1’234 and 12 50 are something else.
    const QStringView before = text.first(start), behind = text.sliced(end);
    const bool isWhole = std::ranges::none_of(text.sliced(start, end - start), isSeparator);
    if (digitAt(end + 1) && (QStringView(u"-/:'’´`").contains(text[end]) || (isWhole && text[end].isSpace())))
        return {};
    if (hasLetterAmongDigits(before, behind))
        return {};

    WrittenAmount number;
    const QStringView wordBefore = bare(before), wordBehind = bare(behind);
    const QStringView firstBefore =
        wordBefore.first(wordBefore.contains(u' ') ? wordBefore.indexOf(u' ') : wordBefore.size());
    number.isCredit = isOneOf(CreditWords, wordBehind) || (firstBefore.size() > 1 && isOneOf(CreditWords, firstBefore));
    number.hasRemark = !number.isCredit && !(isCurrency(wordBefore) && wordBehind.isEmpty());
    const bool isInBrackets =
        before.contains(u'(') && behind.trimmed() == u")" && isCurrency(wordBefore); // as accounts write it
    number.isNegative = isInBrackets || std::ranges::any_of(before, isMinus) || behind.startsWith(u'-') ||
                        (wordBehind.isEmpty() && std::ranges::any_of(behind, isMinus));
    QStringView digits = text.sliced(start, end - start);
    if (digits.endsWith(u'.')) // of a sentence
        digits.chop(1);
    qsizetype point = digits.indexOf(decimal.isNull() ? u',' : decimal);
    if (point < 0 && decimal.isNull())
        point = digits.indexOf(u'.');
    number.whole = point < 0 ? digits : digits.first(point);
    number.part = point < 0 ? QStringView() : digits.sliced(point + 1);
    if (std::ranges::any_of(number.part, isSeparator) || !isGrouped(number.whole))
        return {};
    return number;
}

double WrittenAmount::value() const
{
    QVarLengthArray<char, 64> digits;
    for (const QChar c : whole)
        if (isDigit(c))
            digits.append(char(c.unicode()));
    digits.append('.');
    for (const QChar c : part)
        digits.append(char(c.unicode()));
    double number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return isNegative || isCredit ? -number : number;
}

Reading readingOfAmount(QByteArrayView text, double value, QByteArrayView decimal, int decimals)
{
    const QByteArrayView sign = decimal.trimmed();
    if (sign.size() == 1 ? isPlain(text, sign[0], value) : isPlain(text, 0, value))
        return Reading::AsWritten;
    if (sign.size() == 1)
        return readingOf(text, value, QChar(sign[0]), 1, 1e15, Reading::OtherValue);
    const qsizetype last = std::max(text.lastIndexOf('.'), text.lastIndexOf(','));
    return readingOf(text, value, QChar(last < 0 ? ',' : text[last]), last < 0 ? std::pow(10.0, decimals) : 1, 1e15,
                     Reading::OtherValue);
}

Reading readingOfCode(QByteArrayView text, double value)
{
    constexpr double MostExact = 9007199254740992.0;
    return isPlain(text, 0, value) ? Reading::AsWritten
                                   : readingOf(text, value, u'.', 1, MostExact, Reading::OtherCode);
}

Reading readingOfMoment(QByteArrayView text, double value, QByteArrayView mask)
{
    constexpr double Second = 1 / 86400.0;
    if ((value >= 1 && !mask.contains('H') && hasForm(text, mask)) || std::ranges::none_of(text, isDigit))
        return Reading::AsWritten;
    const auto plain = momentOf(text, mask);
    if (!plain)
        return value < 1 && saysNothing(fromAnsi(text)) ? Reading::AsWritten : Reading::OtherValue;
    // A page shows no day before 1900.
    return *plain >= 0 && std::fabs(*plain - std::max(0.0, value)) < Second / 2 ? Reading::AsWritten
                                                                                : Reading::OtherValue;
}
