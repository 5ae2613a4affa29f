#include "maskrules.h"
#include "platform/text.h"

namespace {

constexpr QStringView Months[] = {u"Janeiro", u"Fevereiro", u"Março",    u"Abril",   u"Maio",     u"Junho",
                                  u"Julho",   u"Agosto",    u"Setembro", u"Outubro", u"Novembro", u"Dezembro"};
constexpr QStringView ShortMonths[] = {u"JAN", u"FEV", u"MAR", u"ABR", u"MAI", u"JUN",
                                       u"JUL", u"AGO", u"SET", u"OUT", u"NOV", u"DEZ"};

QStringView part(QStringView text, qsizetype from, qsizetype size)
{
    return firstOf(text.sliced(qMin(from, text.size())), size);
}

// The letters D, M and A, each with its form: left out as a small letter, else by how often it is written.
struct DatePart
{
    QChar letter;
    qsizetype at = -1;
    int length = 1;
    bool shown = true;
    QChar separator; // the one character behind its letters

    DatePart() = default;
    DatePart(QStringView mask, QChar capital, int longest) : letter(capital)
    {
        const QChar small = lower(capital);
        for (qsizetype i = 0; i < mask.size() && at < 0; ++i)
            if (mask[i] == capital || mask[i] == small)
                at = i;
        if (at < 0)
            return;
        shown = mask[at] == capital;
        while (shown && length < longest && at + length < mask.size() && mask[at + length] == capital)
            ++length;
        if (at + length < mask.size())
            separator = mask[at + length];
    }

    void append(TextBuffer &to, QStringView date) const
    {
        if (letter == u'A')
            return add(to, length == 4 ? part(date, 4, 4) : part(date, 6, 2));
        QStringView digits = part(date, letter == u'D' ? 0 : 2, 2);
        if (letter == u'M' && length > 2) {
            const int number = intOr(digits, 0);
            if (number >= 1 && number <= 12)
                add(to, (length == 3 ? ShortMonths : Months)[number - 1]);
            return;
        }
        if (length == 1 && digits.size() == 2 && digits[0] == u'0')
            digits = digits.sliced(1);
        add(to, digits);
    }
};

class DateMask : public MaskRule
{
public:
    explicit DateMask(QStringView mask)
    {
        const DatePart day(mask, u'D', 2), month(mask, u'M', 4), year(mask, u'A', 4);
        // A letter that the mask lacks is in nobody's way, and is not printed.
        const auto ordered = [](const DatePart &a, const DatePart &b) { return a.at < 0 || b.at < 0 || a.at < b.at; };
        const bool none = day.at < 0 && month.at < 0 && year.at < 0;
        if (!none && ordered(day, month) && ordered(month, year) && ordered(day, year))
            set(day, month, year);
        else if (!none && ordered(month, day) && ordered(day, year) && ordered(month, year))
            set(month, day, year);
        else
            set(year, month, day);
        for (DatePart &one : parts)
            one.shown = none || (one.shown && one.at >= 0);
        if (!parts[0].shown || (!parts[1].shown && !parts[2].shown))
            parts[0].separator = {};
        if (!parts[1].shown || !parts[2].shown)
            parts[1].separator = {};
        parts[2].separator = {};
    }

    void append(TextBuffer &to, QStringView value) const override
    {
        if (value.isEmpty())
            return;
        for (const DatePart &one : parts) {
            if (one.shown)
                one.append(to, value);
            if (!one.separator.isNull())
                to.append(one.separator);
        }
    }

private:
    void set(const DatePart &first, const DatePart &second, const DatePart &third)
    {
        parts[0] = first;
        parts[1] = second;
        parts[2] = third;
    }
    DatePart parts[3];
};

class TimeMask : public MaskRule
{
public:
    explicit TimeMask(QStringView mask)
        : pairs(mask.contains(u's', Qt::CaseInsensitive)   ? 3
                : mask.contains(u'm', Qt::CaseInsensitive) ? 2
                                                           : 1),
          halfDay(mask.contains(u'h'))
    {
    }

    void append(TextBuffer &to, QStringView value) const override
    {
        if (value.isEmpty())
            return;
        const QStringView hours = part(value, 0, 2);
        const int hour = intOr(hours, 0);
        if (halfDay && hour > 12) {
            to.append(QChar(u'0' + (hour - 12) / 10));
            to.append(QChar(u'0' + (hour - 12) % 10));
        } else {
            add(to, hours);
        }
        for (int i = 1; i < pairs; ++i) {
            to.append(u':');
            add(to, part(value, 2 * i, 2));
        }
        if (halfDay)
            add(to, hour > 12 ? u" pm" : u" am");
    }

private:
    int pairs;
    bool halfDay;
};

// A Date mask, a blank and a Time mask; the first H parts them. Either may be missing.
class DateTimeMask : public MaskRule
{
public:
    explicit DateTimeMask(QStringView mask)
    {
        const qsizetype hour = mask.indexOf(u'h', 0, Qt::CaseInsensitive);
        if (hour != 0 && hour != 1)
            date = dateMask(hour < 0 ? mask : mask.first(hour - 1));
        if (hour >= 0)
            time = timeMask(part(mask, hour, 100));
    }

    void append(TextBuffer &to, QStringView value) const override
    {
        if (value.isEmpty())
            return;
        if (date)
            date->append(to, part(value, 0, 8));
        if (date && time)
            to.append(u' ');
        if (time)
            time->append(to, part(value, 8, 6));
    }

private:
    MaskPointer date, time;
};

} // namespace

MaskPointer dateMask(QStringView mask)
{
    return std::make_shared<DateMask>(mask);
}

MaskPointer timeMask(QStringView mask)
{
    return std::make_shared<TimeMask>(mask);
}

MaskPointer dateTimeMask(QStringView mask)
{
    return std::make_shared<DateTimeMask>(mask);
}
