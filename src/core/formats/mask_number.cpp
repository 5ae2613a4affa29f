#include "formats/printmask.h"
#include "maskrules.h"

namespace {

bool isPlaceholder(QChar c)
{
    return c == u'#' || c == u'0';
}

bool hasDigitFromOne(QStringView text)
{
    return std::any_of(text.begin(), text.end(), [](QChar c) { return c >= u'1' && c <= u'9'; });
}

class NumericMask : public MaskRule
{
public:
    explicit NumericMask(QStringView mask) : mask(mask.toString()), count(CountDigitPlaceholders(mask)) {}

    void append(TextBuffer &to, QStringView value) const override
    {
        if (value.isEmpty())
            return;
        const bool negative = value.startsWith(u'-');
        const QStringView digits = value.sliced(negative);
        const qsizetype start = to.size();
        qsizetype next = qMin<qsizetype>(0, digits.size() - count); // below 0: a zero in front
        for (const QChar c : mask) {
            if (!isPlaceholder(c)) {
                to.append(c);
                continue;
            }
            const QChar digit = next < 0 ? QChar(u'0') : digits[next];
            to.append(c == u'#' && digit == u'0' ? QChar(u' ') : digit);
            ++next;
        }
        // The sign takes the place of a blank, zero or literal; a digit that counts stays.
        if (negative && (to.size() == start || hasDigitFromOne(QStringView(to.data() + start, 1))))
            to.insert(start, u'-');
        else if (negative)
            to[start] = u'-';
    }

private:
    QString mask;
    int count;
};

// "'R$'9.999,99": text before the number in quotes, then a pattern that shows the separators and the decimals.
class FloatMask : public MaskRule
{
public:
    explicit FloatMask(QStringView mask) : printsZero(mask.contains(u'9'))
    {
        const qsizetype start = mask.indexOf(printsZero ? u'9' : u'#');
        if (start > 2)
            prefix = mask.sliced(1, start - 2).toString();
        pattern = FloatPattern(mask.sliced(qMax<qsizetype>(0, start))); // "Cr." is no decimal point
    }

    void append(TextBuffer &to, QStringView value) const override
    {
        if (value.isEmpty() || (!printsZero && !hasDigitFromOne(value)))
            return;
        if (value.startsWith(u'-')) {
            to.append(u'-');
            value = value.sliced(1);
        }
        add(to, prefix);
        const qsizetype point = value.indexOf(u'.');
        QStringView whole = point < 0 ? value : value.first(point);
        while (whole.startsWith(u'0'))
            whole = whole.sliced(1);
        for (qsizetype i = 0; i < whole.size(); ++i) {
            if (i > 0 && (whole.size() - i) % 3 == 0 && !pattern.thousands.isNull())
                to.append(pattern.thousands);
            to.append(whole[i]);
        }
        if (whole.isEmpty())
            to.append(u'0');
        if (pattern.decimals == 0)
            return;
        to.append(pattern.decimal);
        const QStringView part = point < 0 ? QStringView() : value.sliced(point + 1);
        add(to, firstOf(part, pattern.decimals));
        addRepeated(to, pattern.decimals - part.size(), u'0');
    }

private:
    bool printsZero;
    FloatPattern pattern;
    QString prefix;
};

} // namespace

FloatPattern::FloatPattern(QStringView pattern)
{
    const qsizetype point = pattern.indexOf(u'.'), comma = pattern.indexOf(u',');
    const bool both = point >= 0 && comma >= 0;
    const qsizetype later = qMax(point, comma);
    if (both)
        thousands = pattern[qMin(point, comma)];
    if (later >= 0 && !both && pattern.size() == 5) {
        thousands = pattern[later]; // "9.999"
    } else if (later >= 0) {
        decimal = pattern[later];
        decimals = int(pattern.size() - later - 1);
    }
}

int CountDigitPlaceholders(QStringView mask)
{
    return int(std::count_if(mask.begin(), mask.end(), isPlaceholder));
}

MaskPointer numericMask(QStringView mask)
{
    return std::make_shared<NumericMask>(mask);
}

MaskPointer floatMask(QStringView mask)
{
    return std::make_shared<FloatMask>(mask);
}
