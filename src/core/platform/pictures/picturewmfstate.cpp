/*
 * Carries out the metafile records that set up drawing without drawing themselves: colours, window
 * origin and extent, clip, saved states and the table of tools. The handlers share one signature,
 * take their values in the order the record holds them and change the player; false reports a
 * record that can't be accepted. The create functions put tools into numbered places through
 * addTool(), select() copies one from there into the current state, and remove() frees its place
 * for a later tool. metafileStateCommands() hands out the table that ties function numbers to
 * these handlers.
 */
#include "pictures/picturewmfplayer.h"

#include "platform/text.h"

#include <algorithm>
#include <cmath>

namespace {

bool setBackColor(MetafilePlayer &player, MetafileValues &values)
{
    player.state.backColor = values.color();
    return true;
}

bool setBackMode(MetafilePlayer &player, MetafileValues &values)
{
    // 1 stands for a transparent background; other values, 0 included, count as opaque.
    player.state.isOpaque = values.next() != 1;
    return true;
}

bool setOperation(MetafilePlayer &player, MetafileValues &values)
{
    // The record counts its operations from 1, the state from 0, so 13 is kept as 12. The mask
    // holds stray values within 0 to 15: 0 turns into 15.
    player.state.operation = (values.next() - 1) & 15;
    return true;
}

bool setFillRule(MetafilePlayer &player, MetafileValues &values)
{
    player.state.fillRule = values.next() == 2 ? Qt::WindingFill : Qt::OddEvenFill;
    return true;
}

bool setCharacterExtra(MetafilePlayer &player, MetafileValues &values)
{
    player.state.characterExtra = values.next();
    return true;
}

bool setJustification(MetafilePlayer &player, MetafileValues &values)
{
    const int extra = values.next(), blanks = values.next();
    // The extra room is shared among the blanks as a fraction: 30 over 4 blanks gives 7.5 for one.
    // A count of 0 or less gives 0 and avoids the division.
    player.state.blankExtra = blanks > 0 ? double(extra) / blanks : 0;
    return true;
}

bool setTextColor(MetafilePlayer &player, MetafileValues &values)
{
    player.state.textColor = values.color();
    return true;
}

bool setTextAlignment(MetafilePlayer &player, MetafileValues &values)
{
    player.state.alignment = values.next();
    return true;
}

bool setOrigin(MetafilePlayer &player, MetafileValues &values)
{
    player.state.origin = values.place();
    return true;
}

bool moveOrigin(MetafilePlayer &player, MetafileValues &values)
{
    player.state.origin += values.place();
    return true;
}

bool setExtent(MetafilePlayer &player, MetafileValues &values)
{
    const QPointF size = values.place();
    player.state.extent = {size.x(), size.y()};
    // A side of 0 is refused because no scale can be derived from it. Negative sides pass.
    return size.x() != 0 && size.y() != 0;
}

bool scaleExtent(MetafilePlayer &player, MetafileValues &values)
{
    // The divisors come before the factors in the record. A width of 1000 with divisor 2 and
    // factor 3 becomes 1500; a zero among the four would either divide by zero or leave an empty
    // extent, so it is refused.
    const QPointF divisor = values.place(), factor = values.place();
    if (divisor.x() == 0 || divisor.y() == 0 || factor.x() == 0 || factor.y() == 0)
        return false;
    QSizeF &size = player.state.extent;
    size = {size.width() * factor.x() / divisor.x(), size.height() * factor.y() / divisor.y()};
    return std::abs(size.width()) >= 1e-3 && std::abs(size.height()) >= 1e-3 && size.width() < 1e9 &&
           size.height() < 1e9;
}

bool save(MetafilePlayer &player, MetafileValues &)
{
    player.saved.push_back(player.state);
    // The limit is checked after the push: the 1000th state is still accepted, the 1001st is not.
    return player.saved.size() <= 1000;
}

bool restore(MetafilePlayer &player, MetafileValues &values)
{
    const int given = values.next(); // below 0 counted from the last one
    // With three states saved, -1 gives index 2 and 1 gives index 0. The state taken back is
    // dropped together with those saved after it.
    const int index = given < 0 ? int(player.saved.size()) + given : given - 1;
    if (index < 0 || index >= int(player.saved.size()))
        return true; // nothing was saved, so nothing changes
    player.state = player.saved[size_t(index)];
    player.saved.resize(size_t(index));
    // Assigning the state isn't enough: the clip in it has to go through clip() as well, like any
    // other change of the clip.
    return player.clip(player.state.clip);
}

bool clipTo(MetafilePlayer &player, MetafileValues &values)
{
    return player.clip(player.state.clip & player.map(values.box()).toAlignedRect());
}

bool clipOut(MetafilePlayer &player, MetafileValues &values)
{
    return player.clip(player.state.clip - player.map(values.box()).toAlignedRect());
}

bool clipToRegion(MetafilePlayer &player, MetafileValues &values)
{
    // An index that holds no region lifts the clip, so that the whole target can be drawn on
    // again.
    const QRegion *region = player.tool<QRegion>(values.count());
    return player.clip(region ? player.map(*region) : player.whole());
}

bool moveClip(MetafilePlayer &player, MetafileValues &values)
{
    return player.clip(player.state.clip.translated(player.map(player.state.origin + values.place()).toPoint()));
}

// The object isn't used for drawing, but it must take a place, or the tools created after it would
// get other numbers than the file expects.
bool createOther(MetafilePlayer &player, MetafileValues &)
{
    return player.addTool(MetafileOther());
}

bool createPen(MetafilePlayer &player, MetafileValues &values)
{
    const int style = values.count();
    MetafilePen pen;
    // The low four bits choose the line style and are capped at the last known one. The higher
    // bits choose ends and corners: 0x2201 gives style 1 with flat ends and mitred corners.
    pen.style = PenStyle(std::min(style & 15, int(PenStyle::InsideFrame)));
    pen.ends = style & 0x0100 ? Qt::SquareCap : style & 0x0200 ? Qt::FlatCap : Qt::RoundCap;
    pen.corners = style & 0x1000 ? Qt::BevelJoin : style & 0x2000 ? Qt::MiterJoin : Qt::RoundJoin;
    pen.width = std::abs(values.point().x());
    pen.color = values.color();
    return player.addTool(pen);
}

bool createBrush(MetafilePlayer &player, MetafileValues &values)
{
    static constexpr BrushStyle Hatches[] = {BrushStyle::Horizontal,      BrushStyle::Vertical,
                                             BrushStyle::ForwardDiagonal, BrushStyle::BackwardDiagonal,
                                             BrushStyle::Cross,           BrushStyle::DiagonalCross};
    const int style = values.count();
    // The colour stands between style and hatch in the record, so it has to be read here, before
    // the hatch.
    MetafileBrush brush{.color = values.color()};
    const int hatch = values.count();
    if (style == 1)
        brush.style = BrushStyle::Clear;
    else if (style == 2 && hatch < int(std::size(Hatches)))
        brush.style = Hatches[hatch];
    // Styles from 3 on are refused. A hatched brush with a hatch number of 6 or more is accepted
    // and keeps the default style.
    return style < 3 && player.addTool(brush);
}

bool createPatternBrush(MetafilePlayer &player, MetafileValues &values)
{
    values.take(4);
    MetafileBrush brush;
    brush.pattern = metafileBitmap(values.take(values.left())).convertToFormat(QImage::Format_RGB32);
    return !brush.pattern.isNull() && player.addTool(brush);
}

bool createFont(MetafilePlayer &player, MetafileValues &values)
{
    MetafileFont font;
    font.height = values.next();
    font.width = values.next();
    // The angle is given in tenths of a degree: 450 becomes 45.
    font.degrees = values.next() / 10.0;
    values.next();
    const bool isBold = values.next() >= 600, isItalic = values.flag();
    font.underline = values.flag();
    font.strikeOut = values.flag();
    values.take(5);
    // The name takes at most 32 bytes and ends at the first zero byte, if there is one. Asking for
    // no more than is left keeps a short name from counting as a missing value.
    const QByteArrayView name = values.take(std::min<qsizetype>(values.left(), 32));
    const qsizetype end = name.indexOf('\0');
    font.face = &FontFace::get(fromAnsi(end < 0 ? name : name.first(end)), isBold, isItalic);
    return player.addTool(font);
}

bool createRegion(MetafilePlayer &player, MetafileValues &values)
{
    values.take(10);
    const int scans = values.count();
    values.take(10);
    QRegion region;
    // Both loops also stop when the record runs out, since the counts come from the file and may
    // promise far more than it holds.
    for (int scan = 0; scan < scans && !values.missing; ++scan) {
        const int ends = values.count(), top = values.next(), bottom = values.next();
        for (int i = 0; i + 1 < ends && !values.missing; i += 2) {
            const int left = values.next(), right = values.next();
            // Right and bottom lie outside the rectangle: 10 to 15 is 5 wide. Empty or reversed
            // spans add nothing.
            if (left < right && top < bottom)
                region += QRect(left, top, right - left, bottom - top);
            // Joining a rectangle gets dearer as the region grows, so the charge follows the
            // number of rectangles it has by now.
            if (!player.spend(100.0 * region.rectCount()))
                return false;
        }
        values.count();
    }
    return player.addTool(region);
}

bool select(MetafilePlayer &player, MetafileValues &values)
{
    // The state gets a copy of a pen, brush or font, so removing the tool later doesn't change
    // what is selected. A region becomes the clip instead, and an empty place changes nothing.
    const int index = values.count();
    if (const auto *pen = player.tool<MetafilePen>(index))
        player.state.pen = *pen;
    else if (const auto *brush = player.tool<MetafileBrush>(index))
        player.state.brush = *brush;
    else if (const auto *font = player.tool<MetafileFont>(index))
        player.state.font = *font;
    else if (const auto *region = player.tool<QRegion>(index))
        return player.clip(player.map(*region));
    return true;
}

bool remove(MetafilePlayer &player, MetafileValues &values)
{
    const size_t index = size_t(values.count());
    if (index < player.tools.size()) {
        player.tools[index] = {};
        // Keeps the rule addTool() relies on, that no place before firstFree is empty.
        player.firstFree = std::min(player.firstFree, index);
    }
    return player.spend(double(player.tools.size())); // the place will be looked for
}

// Entries stand in ascending order of their numbers. A nullptr marks a record that is known but
// has nothing to do here.
constexpr MetafileCommand Commands[] = {
    {0x001E, save},
    {0x0035, nullptr}, // palettes: colours are true here
    {0x0037, nullptr},
    {0x00F7, createOther},
    {0x0102, setBackMode},
    {0x0103, nullptr}, // the window's size says more than the unit
    {0x0104, setOperation},
    {0x0105, nullptr},
    {0x0106, setFillRule},
    {0x0107, nullptr},
    {0x0108, setCharacterExtra},
    {0x0127, restore},
    {0x012C, clipToRegion},
    {0x012D, select},
    {0x012E, setTextAlignment},
    {0x0139, nullptr},
    {0x0142, createPatternBrush},
    {0x0149, nullptr},
    {0x01F0, remove},
    {0x0201, setBackColor},
    {0x0209, setTextColor},
    {0x020A, setJustification},
    {0x020B, setOrigin},
    {0x020C, setExtent},
    {0x020D, nullptr}, // the picture always fills its place
    {0x020E, nullptr},
    {0x020F, moveOrigin},
    {0x0211, nullptr},
    {0x0220, moveClip},
    {0x0231, nullptr},
    {0x0234, nullptr},
    {0x02FA, createPen},
    {0x02FB, createFont},
    {0x02FC, createBrush},
    {0x0410, scaleExtent},
    {0x0412, nullptr},
    {0x0415, clipOut},
    {0x0416, clipTo},
    {0x0436, nullptr},
    {0x0626, nullptr}, // orders for printers
    {0x06FF, createRegion},
};

} // namespace

bool MetafilePlayer::addTool(MetafileTool tool)
{
    // A new tool goes into the lowest empty place, as the file's own numbering expects: with
    // places 0 to 2 taken and 1 removed, the next tool becomes 1. firstFree may still point at the
    // place filled last, and the loop then steps over it.
    while (firstFree < tools.size() && tools[firstFree].index() != 0)
        ++firstFree;
    if (firstFree == tools.size())
        tools.emplace_back();
    tools[firstFree] = std::move(tool);
    return tools.size() < 65536;
}

std::span<const MetafileCommand> metafileStateCommands()
{
    // The array lasts as long as the program, so the span may be kept.
    return Commands;
}
