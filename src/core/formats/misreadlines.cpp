#include "formats/misreadlines.h"

#include "platform/text.h"

#include <algorithm>

void MisreadLines::add(qint64 place, Reading reading, QByteArrayView text)
{
    constexpr qsizetype Longest = 80;
    text = text.first(qMin(text.size(), Longest));
    // One text is often read for several fields.
    const bool isKnown = !lines.empty() && texts.endsWith(text) && lines.back().length == text.size();
    if (!isKnown)
        texts += text;
    lines.push_back({place, reading, quint8(text.size()), quint32(texts.size() - text.size())});
}

void MisreadLines::addFrom(const MisreadLines &other, qint64 from, qint64 end, qint64 place)
{
    for (const Line &line : other.between(from, end))
        add(place + line.place - from, line.reading, QByteArrayView(other.texts).sliced(line.start, line.length));
}

std::span<const MisreadLines::Line> MisreadLines::between(qint64 from, qint64 end) const
{
    const auto first = std::ranges::lower_bound(lines, from, {}, &Line::place);
    return {first, std::ranges::lower_bound(first, lines.end(), end, {}, &Line::place)};
}

QString MisreadLines::textOf(const Line &line) const
{
    return fromAnsi(QByteArrayView(texts).sliced(line.start, line.length));
}
