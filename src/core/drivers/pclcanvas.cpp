/*
 * Turns the drawing calls of a page into PCL. Boxes, thin straight lines and level text go to the
 * output at once as commands, while everything else becomes dots in gathered. Those dots are sent
 * when a direct command would cover some of them, and at the end of the page, which keeps the
 * painting order. Two lists remember the page so far: sent tells where output may already have
 * ink, and fills what background a text stands on. A page runs from startPage, through lay if it
 * has a mask, to finishPage.
 */
#include "drivers/pclcanvas.h"

#include "pclgathered.h"
#include "platform/drawingrules.h"
#include "platform/onebit.h"
#include "platform/text.h"

#include <algorithm>

namespace {

constexpr int LargestKeptEm = 250; // larger characters take much of a printer's memory, and are rare

// Of what is too thin for a pattern: every colour but white is ink.
int inkShade(Color color)
{
    return toRgb(color) == qRgb(255, 255, 255) ? WhiteShade : BlackShade;
}

} // namespace

PclCanvas::PclCanvas(PclFonts &known, int dpi)
    : Canvas(dpi, dpi), fonts(known), gathered(std::make_unique<Gathered>(dpi))
{
    out.isFine = dpi > 300;
}

// Defined here, where pclgathered.h makes Gathered complete, as its unique_ptr needs for deleting
// it.
PclCanvas::~PclCanvas() = default;

// Only a pointer to the dots is kept, so the mask must live until the page is finished. It has to
// come after startPage, which resets both the pointer and the number.
void PclCanvas::lay(const PclMask &mask)
{
    content.mask = mask.number;
    ground = &mask.dots;
}

void PclCanvas::startPage(QSize size)
{
    page = QRect(QPoint(), size);
    ground = nullptr;
    gathered->startPage(size);
    out.bytes.clear();
    content = {};
    clips.clear();
    sent.clear();
    fills.clear();
    // No font has this number, so the first printed text always records a choice.
    chosenFont = -1;
    pen = {};
    brush = {};
    textStyle = {};
    mode = DrawMode::Copy;
}

// The last gathered dots have to be sent before the bytes are taken. The content is moved out, so
// startPage must come before anything else is drawn.
PclContent PclCanvas::finishPage()
{
    send();
    content.commands = std::exchange(out.bytes, {});
    return std::move(content);
}

void PclCanvas::send()
{
    const QRect place = gathered->place();
    if (place.isEmpty())
        return;
    // The area is added to sent only afterwards: white dots are compared with what went out
    // earlier, not with themselves.
    gathered->send(out, ground, sent);
    sent.push_back(place);
}

void PclCanvas::line(QPoint from, QPoint to)
{
    if (!draws(pen))
        return;
    const bool level = from.y() == to.y(), upright = from.x() == to.x();
    // Both flags are false for a slanted line and both true for a single point. These go the
    // general way, as do wide and styled lines.
    if (level == upright || widthOf(pen) > 1 || isStyled(pen))
        return polyline(std::array{from, to});
    // The last dot is left out, whichever way the line goes.
    const int length = level ? to.x() - from.x() : to.y() - from.y();
    // From x 10 to 14 the dots 10 to 13 are set. From 10 to 6 the length is -4 and the start -3,
    // which gives 7 to 10.
    const int start = length > 0 ? 0 : length + 1;
    box(level ? QRect(from.x() + start, from.y(), std::abs(length), 1)
              : QRect(from.x(), from.y() + start, 1, std::abs(length)),
        inkShade(pen.color));
}

void PclCanvas::rectangle(const QRect &box)
{
    if (box.normalized().isEmpty())
        return;
    QPainterPath path;
    path.addRect(outlineOf(box, pen));
    shape(path, true);
}

void PclCanvas::shape(const QPainterPath &outline, bool closed)
{
    // The area grows by the pen's width and one more dot, so that the outline's outer half is not
    // cut off.
    const double reach = 1 + (draws(pen) ? widthOf(pen) : 0);
    const QRect bounds =
        (outline.boundingRect().adjusted(-reach, -reach, reach, reach) & QRectF(visible())).toAlignedRect();
    // Shapes are drawn in black on a scratch canvas, and the shade then decides which of their
    // dots are ink. White changes nothing in And mode, so it is left out.
    const auto draw = [&](int shade, const Pen &with, const Brush &filled) {
        if (mode == DrawMode::And && shade == WhiteShade)
            return;
        gathered->draw(bounds, shade, [&](Gathered::Shapes &canvas, QPoint corner) {
            canvas.setPen(with);
            canvas.setBrush(filled);
            canvas.shape(outline.translated(-corner), closed);
        });
    };
    const Pen none{Black, 1, PenStyle::Clear};
    // The filling goes first, so that the outline lies on top of it. Only solid fillings are
    // remembered as a background for text, dark ones being the shades below 4.
    if (closed && brush.style == BrushStyle::Solid) {
        const int shade = shadeOf(toRgb(brush.color));
        draw(shade, none, {Black, BrushStyle::Solid});
        fills.push_back({outline, shade < 4});
    } else if (closed && brush.style != BrushStyle::Clear) {
        draw(inkShade(brush.color), none, {Black, brush.style});
    }
    if (draws(pen))
        draw(lineShadeOf(pen.color, widthOf(pen)), {Black, pen.width, pen.style}, {});
}

// Whole boxes are compared, not their dots. A yes where there is no ink costs only a needless
// white rectangle.
bool PclCanvas::isOnInk(const QRect &box) const
{
    return std::ranges::any_of(sent, [&box](const QRect &other) { return other.intersects(box); }) ||
           (ground && hasInk(*ground, box));
}

void PclCanvas::box(const QRect &whole, int shade)
{
    const QRect box = whole & visible();
    if (box.isEmpty() || (mode == DrawMode::And && shade == WhiteShade))
        return;
    // Dots gathered under this box were drawn earlier, so they must reach the printer before it.
    if (gathered->covers(box))
        send();
    // What lies below would show between the dots of a pattern, so it is whitened first. White on
    // bare paper needs no command at all.
    if (shade != BlackShade && isOnInk(box))
        out.rectangle(box, WhiteShade);
    if (shade == WhiteShade)
        return;
    out.rectangle(box, shade);
    sent.push_back(box);
}

void PclCanvas::fill(std::span<const QRect> boxes, Color color)
{
    const int shade = shadeOf(toRgb(color));
    QRect all;
    for (const QRect &each : boxes)
        all |= each;
    // Many small ones, as those of a symbol, are shorter as a picture.
    constexpr int BoxBytes = 24, RowBytes = 5;
    // 30 boxes over 100 rows are estimated at 720 bytes against 500 and become a picture. 10 boxes
    // there, at 240, stay single, as do 8 or fewer in any case.
    if (boxes.size() > 8 && qint64(boxes.size()) * BoxBytes > qint64(all.height()) * RowBytes) {
        if (mode != DrawMode::And || shade != WhiteShade)
            gathered->draw(all & visible(), shade, [boxes](Gathered::Shapes &canvas, QPoint corner) {
                for (const QRect &each : boxes)
                    canvas.fill(each.translated(-corner), Black);
            });
        return;
    }
    for (const QRect &each : boxes)
        box(each, shade);
    if (boxes.size() == 1) {
        QPainterPath outline;
        outline.addRect(all);
        fills.push_back({outline, shade < 4});
    }
}

bool PclCanvas::isOnDark(const QRect &cell) const
{
    const QPointF middle = QRectF(cell).center();
    // The newest filling is asked first, since it covers the older ones. Only where none holds the
    // middle of the cell do the dots themselves decide.
    for (auto fill = fills.rbegin(); fill != fills.rend(); ++fill)
        if (fill->outline.contains(middle))
            return fill->isDark;
    return gathered->isDark(cell) || (ground && isDark(*ground, cell));
}

// Whether the printer's font gives the same text: turned by a quarter, cut or very large ones are dots.
bool PclCanvas::prints(const PlacedText &text, const PclFont &font, const QRect &clip) const
{
    QRect allowed = visible();
    if (text.needsClip(clip))
        allowed &= clip;
    // Characters may reach beyond their cell, by up to an em as assumed here. With that much room
    // on all sides there is no need to look at each one.
    if (allowed.contains(text.cell.adjusted(-font.font.em, -font.font.em, font.font.em, font.font.em)))
        return true;
    const QTransform toPage = text.toPage();
    int along = 0;
    for (qsizetype i = 0; i < text.text.size(); ++i) {
        const uchar byte = ansiByte(text.text[i]);
        const int advance = text.font.advances[byte];
        // The base point of an upside-down character is at the left of its ink, which is the far
        // end in reading direction, hence the added advance.
        const QPoint place =
            toPage.map(QPoint(along + text.gainBefore(int(i)) + (font.upsideDown ? advance : 0), text.font.ascent));
        const QRect &ink = font.ink[byte];
        // One character that would be cut sends the whole text to the dots. Blanks have no ink and
        // cannot be cut.
        if (!ink.isEmpty() && !allowed.contains(ink.translated(place)))
            return false;
        if (place.x() < 0 || place.y() < 0)
            return false;
        along += advance;
    }
    return true;
}

void PclCanvas::print(const PlacedText &text, const PclFont &font, bool white)
{
    auto use = std::ranges::find(content.fonts, &font, &PclContent::FontUse::font);
    if (use == content.fonts.end())
        use = content.fonts.insert(use, {&font, {}});
    if (const int number = int(use - content.fonts.begin()); number != chosenFont) {
        // A font's number is its place in content.fonts. No command is written here, only the byte
        // position from which the font holds.
        content.choices.push_back({out.bytes.size(), number});
        chosenFont = number;
    }
    // Chooses PCL's white pattern. The command at the end sets black again, which all later output
    // counts on.
    if (white)
        out.put("\033*v1o1T");
    const QTransform toPage = text.toPage();
    const qsizetype count = text.text.size();
    // Where each character begins, from its left: an upside-down text is sent from its end.
    std::vector<int> starts(static_cast<size_t>(count));
    int along = 0;
    for (qsizetype i = 0; i < count; ++i) {
        const int advance = text.font.advances[ansiByte(text.text[i])];
        starts[size_t(i)] =
            toPage.map(QPoint(along + text.gainBefore(int(i)) + (font.upsideDown ? advance : 0), 0)).x();
        along += advance;
    }
    const int base = toPage.map(QPoint(0, text.font.ascent)).y();
    bool isFirst = true;
    int reached = 0;
    for (qsizetype n = 0; n < count; ++n) {
        // The printer moves to the right after each character, so an upside-down text begins with
        // its last one, which stands leftmost.
        const qsizetype i = font.upsideDown ? count - 1 - n : n;
        const uchar byte = ansiByte(text.text[i]);
        const int start = starts[size_t(i)];
        const bool isBlank = font.ink[byte].isEmpty();
        if (isBlank && (isFirst || start != reached))
            continue; // the next character says where it stands
        if (isFirst)
            out.moveTo({start, base});
        else if (start != reached)
            out.put(start > reached ? "\033*p+" : "\033*p-", std::abs(start - reached), "X");
        isFirst = false;
        const uchar sentByte = isBlank ? uchar(' ') : byte; // control characters never reach the printer
        out.bytes += char(sentByte);
        use->characters.set(sentByte);
        // Counted with the code that was sent: a control character moves the printer by the width
        // of a space.
        reached = start + text.font.advances[sentByte];
    }
    if (white)
        out.put("\033*v0o0T");
}

void PclCanvas::text(QPoint at, QStringView text, int degrees, int width, const QRect &clip)
{
    if (!textStyle.font || text.isEmpty() || (mode == DrawMode::And && toRgb(textStyle.color) == toRgb(White)))
        return;
    const PlacedText placed(*textStyle.font, at, text, degrees, width);
    QRect allowed = visible();
    if (placed.needsClip(clip))
        allowed &= clip;
    const bool black = isInk(textStyle.color, [&] { return isOnDark(placed.cell & allowed); });
    // The printer's fonts exist only upright and upside down, and only up to the largest em kept.
    const bool isLevel = placed.degrees % 180 == 0 && placed.font.em <= LargestKeptEm;
    const PclFont *font = isLevel ? &fonts.get(placed.font, placed.degrees == 180) : nullptr;
    if (font && prints(placed, *font, clip)) {
        if (gathered->covers(placed.cell))
            send();
        print(placed, *font, !black);
        sent.push_back(placed.cell);
    } else {
        // The dots take in an em around the cell, so that overhanging parts are not lost.
        const QRect reach = placed.cell.adjusted(-placed.font.em, -placed.font.em, placed.font.em, placed.font.em);
        if (const QRect seen = reach & allowed; !seen.isEmpty()) {
            QImage dots = blankDots(seen.size());
            ImageCanvas canvas(dots, dpiX());
            canvas.setTextStyle({.font = textStyle.font});
            canvas.text(at - seen.topLeft(), text, degrees, width);
            // The text is drawn black in its own image either way. White turns these dots into
            // white ones on the page.
            gathered->put(seen.topLeft(), dots, dots.rect(), black ? Gathered::Ink : Gathered::White);
        }
    }
    const QTransform toPage = placed.toPage();
    for (const QRect &rule : textRules(placed, textStyle))
        box(toPage.mapRect(rule) & allowed, black ? BlackShade : WhiteShade);
}

void PclCanvas::picture(const QRect &box, const Picture &picture, const QRect &source)
{
    const QRect seen = box & visible();
    if (picture.isNull() || seen.isEmpty())
        return;
    QImage dots = blankDots(seen.size());
    ImageCanvas(dots, dpiX()).picture(box.translated(-seen.topLeft()), picture, source);
    // In And mode only the black dots count and the ground stays visible. Otherwise the white ones
    // cover it too.
    gathered->put(seen.topLeft(), dots, dots.rect(), mode == DrawMode::And ? Gathered::Ink : Gathered::All);
    QPainterPath outline;
    outline.addRect(box);
    fills.push_back({outline, isDark(dots, dots.rect())});
}

void PclCanvas::pushClip(const QRect &box)
{
    // Cut with what is visible now, so an inner clip can only narrow the outer one.
    clips.push_back(box & visible());
}

void PclCanvas::popClip()
{
    // One call too many does nothing.
    if (!clips.empty())
        clips.pop_back();
}
