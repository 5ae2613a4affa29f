#include "formats/maskparts.h"
#include "maskrules.h"
#include "platform/text.h"

namespace {

// "U,S,2,4": capitals, then characters 2 to 4.
class SingleFieldMask : public MaskRule
{
public:
    explicit SingleFieldMask(QStringView mask) : parts(StringMaskParts::parse(mask)) {}

    void append(TextBuffer &to, QStringView value) const override
    {
        const qsizetype from = parts.cut ? qMax(parts.first, 1) - 1 : 0;
        const qsizetype end = parts.cut ? qMin<qsizetype>(parts.last, value.size()) : value.size();
        for (qsizetype i = from; i < end; ++i)
            to.append(parts.letters == u'U' ? upper(value[i]) : parts.letters == u'L' ? lower(value[i]) : value[i]);
    }

private:
    StringMaskParts parts;
};

// The fields of a value stand between "|", each in a column of its own.
class MultiFieldMask : public MaskRule
{
public:
    explicit MultiFieldMask(const QList<Tfd> &groups) : groups(groups) {}

    void append(TextBuffer &to, QStringView value) const override
    {
        for (qsizetype at = 0, group = 0;; ++group) {
            const qsizetype bar = value.indexOf(u'|', at);
            const QStringView piece = value.sliced(at, (bar < 0 ? value.size() : bar) - at);
            if (group >= groups.size())
                add(to, piece);
            else if (bar >= 0 || !piece.isEmpty())
                appendColumn(to, piece, groups[group]);
            if (bar < 0)
                return;
            if (group < groups.size())
                addRepeated(to, groups[group].spacing, u' ');
            at = bar + 1;
        }
    }

private:
    static void appendColumn(TextBuffer &to, QStringView piece, const Tfd &column)
    {
        const qsizetype room = qMax<qsizetype>(0, column.size - piece.size());
        const qsizetype before = column.alignment == u'R' ? room : column.alignment == u'C' ? room / 2 : 0;
        addRepeated(to, before, u' ');
        add(to, firstOf(piece, column.size));
        addRepeated(to, room - before, u' ');
    }

    QList<Tfd> groups;
};

} // namespace

QList<Tfd> maskGroups(QStringView mask)
{
    static constexpr int MostGroups = 50, WidestGap = 32000;
    const QString capitals = upper(mask.trimmed());
    QList<Tfd> groups;
    if (!capitals.startsWith(u'@'))
        return groups;
    QStringView rest = QStringView(capitals).sliced(1);
    int item = 0; // of the group: 0 size, 1 alignment, 2 spacing
    for (qsizetype comma; (comma = rest.indexOf(u',')) >= 0; item = (item + 1) % 3, rest = rest.sliced(comma + 1)) {
        const QStringView text = rest.first(comma).trimmed();
        if (item == 0) {
            if (groups.size() == MostGroups)
                return groups;
            groups.append(Tfd{.size = qBound(1, intOr(text, 1), 255)});
        } else if (item == 1) {
            groups.last().alignment = text == u"C" || text == u"R" ? text[0] : QChar(u'L');
        } else {
            groups.last().spacing = qBound(0, intOr(text, 1), 255);
        }
    }
    if (item == 2)
        groups.last().spacing = qBound(0, intOr(rest, 1), WidestGap);
    return groups;
}

MaskPointer stringMask(QStringView mask)
{
    const QString capitals = upper(mask.trimmed());
    if (capitals.startsWith(u'@'))
        return std::make_shared<MultiFieldMask>(maskGroups(capitals));
    return std::make_shared<SingleFieldMask>(capitals);
}
