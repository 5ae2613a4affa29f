#include "formats/maskparts.h"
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

class FloatMask : public MaskRule
{
public:
    explicit FloatMask(QStringView mask) : parts(FloatMaskParts::parse(mask))
    {
        if (!mask.trimmed().isEmpty())
            return;
        parts.thousands = QChar(); // an editor begins with "9.999,99", but without a mask the digits print alone
        parts.decimals = 0;
        parts.hidesZero = true;
    }

    void append(TextBuffer &to, QStringView value) const override
    {
        if (value.isEmpty() || (parts.hidesZero && !hasDigitFromOne(value)))
            return;
        if (value.startsWith(u'-')) {
            to.append(u'-');
            value = value.sliced(1);
        }
        if (!parts.currencyBehind)
            add(to, parts.currency);
        const qsizetype point = value.indexOf(u'.');
        QStringView whole = point < 0 ? value : value.first(point);
        while (whole.startsWith(u'0'))
            whole = whole.sliced(1);
        for (qsizetype i = 0; i < whole.size(); ++i) {
            if (i > 0 && (whole.size() - i) % 3 == 0 && !parts.thousands.isNull())
                to.append(parts.thousands);
            to.append(whole[i]);
        }
        if (whole.isEmpty())
            to.append(u'0');
        if (parts.decimals > 0) {
            to.append(parts.decimal);
            const QStringView part = point < 0 ? QStringView() : value.sliced(point + 1);
            add(to, firstOf(part, parts.decimals));
            addRepeated(to, parts.decimals - part.size(), u'0');
        }
        if (parts.currencyBehind)
            add(to, parts.currency);
    }

private:
    FloatMaskParts parts;
};

} // namespace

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
