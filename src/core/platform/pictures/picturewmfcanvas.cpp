/*
 * Draws paths, texts and pictures on an image through one QPainter, with the tools found in state
 * at that moment. Paths and picture boxes arrive in dots, already passed through map; text takes
 * its place and advances in the file's units and maps them itself. Work is estimated and taken
 * from one shared budget before the painting it pays for, and false means that the budget is gone.
 * The clip is held both in state and in the painter, so it has to change through clip().
 */
#include "pictures/picturewmfcanvas.h"

#include "fontdata.h"
#include "platform/drawingrules.h"

#include <algorithm>
#include <cmath>

namespace {

// Indexed by the four bits of a RasterOperation. 12 has the bits for the source alone and for
// both, so the source wins; 10 has those for the target alone and for both, so the target stays; 5
// inverts the target.
constexpr QPainter::CompositionMode Modes[] = {
    QPainter::RasterOp_ClearDestination,        QPainter::RasterOp_NotSourceAndNotDestination,
    QPainter::RasterOp_NotSourceAndDestination, QPainter::RasterOp_NotSource,
    QPainter::RasterOp_SourceAndNotDestination, QPainter::RasterOp_NotDestination,
    QPainter::RasterOp_SourceXorDestination,    QPainter::RasterOp_NotSourceOrNotDestination,
    QPainter::RasterOp_SourceAndDestination,    QPainter::RasterOp_NotSourceXorDestination,
    QPainter::CompositionMode_Destination,      QPainter::RasterOp_NotSourceOrDestination,
    QPainter::CompositionMode_SourceOver,       QPainter::RasterOp_SourceOrNotDestination,
    QPainter::RasterOp_SourceOrDestination,     QPainter::RasterOp_SetDestination};

// Centre contains the bit of Right, and BaseLine that of Bottom, so a value must be masked with
// the larger one and compared whole; testing for Right alone would also catch centred text.
enum Alignment { UpdatePosition = 1, Right = 2, Centre = 6, Bottom = 8, BaseLine = 24 };

// Of the letters in a usual text, by which fonts tell their average.
double averageAdvance(const FontFace::Data &font)
{
    double sum = 0;
    const QByteArrayView letters = "etaoin shrdlu";
    for (const char letter : letters)
        sum += font.advances[uchar(letter)];
    return sum / double(letters.size());
}

} // namespace

MetafileCanvas::MetafileCanvas(QImage &image, double zoom)
    : target(image), painter(&image), zoom(zoom), dpi(std::max(16, int(std::lround(96 * zoom))))
{
    state.clip = image.rect();
}

QPointF MetafileCanvas::map(QPointF point) const
{
    // With an extent of 1000 by -500 on a target of 1200 by 600 dots, (500, -250) from the origin
    // lands at (600, 300). Both sides of the extent are divisors and must not be 0.
    return {(point.x() - state.origin.x()) * target.width() / state.extent.width(),
            (point.y() - state.origin.y()) * target.height() / state.extent.height()};
}

QRectF MetafileCanvas::map(const QRectF &box) const
{
    return QRectF(map(box.topLeft()), map(box.bottomRight())).normalized();
}

QRegion MetafileCanvas::map(const QRegion &region) const
{
    QRegion mapped;
    // Each rectangle grows to whole dots, so neighbours leave no gap between them when the scale
    // isn't whole.
    for (const QRect &rect : region)
        mapped += map(QRectF(rect)).toAlignedRect() & target.rect();
    return mapped;
}

bool MetafileCanvas::clip(const QRegion &to)
{
    state.clip = to;
    // This replaces the painter's clip. Whoever wants to narrow it must intersect with state.clip
    // first.
    painter.setClipRegion(to);
    return spend(1000 + 20.0 * to.rectCount());
}

void MetafileCanvas::setOperation(RasterOperation operation)
{
    painter.setCompositionMode(Modes[operation & 15]);
}

// Each row that an edge crosses takes longer than the dots between two edges, and the longer the more edges there are.
bool MetafileCanvas::affords(const QPainterPath &path, double perDot)
{
    // An edge counts for at most width plus height, however far outside it ends. With 1500
    // elements and perDot 0 a row costs 20, so an edge of 100 dots costs 200 + 2000.
    const double reach = target.width() + target.height(), perRow = perDot + 10 + path.elementCount() / 150.0;
    double work = 1000;
    QPointF last;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element next = path.elementAt(i);
        work += 200 + (next.isMoveTo() ? 0 : std::min((next - last).manhattanLength(), reach) * perRow);
        last = next;
    }
    return spend(work);
}

bool MetafileCanvas::fill(const QPainterPath &given, const MetafileBrush &brush, RasterOperation operation)
{
    if (brush.style == BrushStyle::Clear && brush.pattern.isNull())
        return true;
    const QRectF bounds = given.controlPointRect() & QRectF(target.rect());
    // Outside the target, or without any area, there is nothing to paint; reading the points is
    // still charged.
    if (bounds.isEmpty())
        return spend(1000 + 100.0 * given.elementCount());
    const bool isPlain = brush.style == BrushStyle::Solid && brush.pattern.isNull() && operation == CopySource;
    if (!affords(given, 0) || !spend(bounds.width() * bounds.height() * (isPlain ? 0.2 : 1.5)))
        return false;
    // The fill rule belongs to the path in Qt, so a copy takes the one in state. text() relies on
    // this when it changes state.fillRule for its letters.
    QPainterPath path = given;
    path.setFillRule(state.fillRule);
    setOperation(operation);
    if (!brush.pattern.isNull()) {
        QBrush tiles(brush.pattern);
        // One dot of the pattern covers one pixel at 96 dpi: a pattern 8 wide repeats every 96
        // dots at zoom 12.
        tiles.setTransform(QTransform::fromScale(zoom, zoom));
        painter.fillPath(path, tiles);
        return true;
    }
    if (brush.style == BrushStyle::Solid) {
        painter.fillPath(path, QColor(toRgb(brush.color)));
        return true;
    }
    if (state.isOpaque)
        painter.fillPath(path, QColor(toRgb(state.backColor)));
    const Hatch hatch = hatchOf(brush.style, bounds, dpi);
    // The clip to the shape and the pen must go again, or later drawings would be cut to this
    // path.
    painter.save();
    painter.setClipPath(path, Qt::IntersectClip);
    painter.setPen(QPen(QColor(toRgb(brush.color)), hatch.width, Qt::SolidLine, Qt::FlatCap));
    painter.drawLines(hatch.lines.data(), int(hatch.lines.size()));
    painter.restore();
    return true;
}

bool MetafileCanvas::drawOutline(const QPainterPath &path)
{
    const MetafilePen &pen = state.pen;
    if (pen.style == PenStyle::Clear)
        return true;
    // The thinnest line is a third of a dot wide, or it would vanish on paper.
    const double scale = target.width() / std::abs(state.extent.width());
    // At zoom 12 a pen of width 0 becomes 4 dots wide. The upper limit keeps absurd widths from
    // the file within the size of the target.
    const double width =
        std::min(std::max({pen.width * scale, zoom / 3, 1.0}), 2.0 * (target.width() + target.height()));
    if (!affords(path, width / 4))
        return false;
    QPen stroke(QColor(toRgb(pen.color)), width, Qt::SolidLine, pen.ends, pen.corners);
    // Pens wider than two pixels at 96 dpi are drawn solid. Qt measures dashes in pen widths, so
    // 36 dots with a pen of 4 become 9; round ends would run into the gaps.
    if (pen.style != PenStyle::Solid && pen.style != PenStyle::InsideFrame && width <= 2 * zoom) {
        QList<qreal> dashes;
        for (const int length : dashesOf(pen.style, dpi))
            dashes += length / width;
        stroke.setDashPattern(dashes);
        stroke.setCapStyle(Qt::FlatCap);
    }
    setOperation(state.operation);
    painter.strokePath(path, stroke);
    return true;
}

bool MetafileCanvas::text(QPointF at, QByteArrayView text, const QList<int> &advances)
{
    const MetafileFont &font = state.font;
    const FontFace::Data &face = (font.face ? *font.face : FontFace::get(QStringLiteral("Arial"), false, false)).data();
    const double scaleX = target.width() / std::abs(state.extent.width());
    const double scaleY = target.height() / std::abs(state.extent.height());
    // At 2 dots a unit, a height of 20 makes ascent and descent together 40 dots, while -20 makes
    // the em 40 dots. A height of 0 stands for a cell of 16 pixels at 96 dpi.
    const double cell = face.ascent + face.descent;
    // Dots for a unit of the font, downwards and along the line.
    const double high = font.height == 0  ? 16 * zoom / cell
                        : font.height > 0 ? font.height * scaleY / cell
                                          : -font.height * scaleY / face.unitsPerEm;
    const double wide = font.width != 0 ? std::abs(font.width) * scaleX / averageAdvance(face) : high;

    // Where each character starts along the line, in dots, with one entry more than there are
    // characters: the last is the length of the whole text.
    std::vector<double> starts{0};
    for (qsizetype i = 0; i < text.size(); ++i) {
        double advance = face.advances[uchar(text[i])] * wide + state.characterExtra * scaleX;
        // An advance from the file replaces the font's own and characterExtra, but blanks still
        // get blankExtra. Characters past the end of the list use the font's.
        if (i < advances.size())
            advance = advances[i] * scaleX;
        starts.push_back(starts.back() + advance + (text[i] == ' ' ? state.blankExtra * scaleX : 0));
    }
    const double length = starts.back(), ascent = face.ascent * high, descent = face.descent * high;
    const QPointF place = map(state.alignment & UpdatePosition ? state.position : at);
    // From here on 0 is the baseline at the start of the text and y grows downwards. Qt turns
    // clockwise on such axes, hence the minus for angles that count the other way.
    QTransform line = QTransform::fromTranslate(place.x(), place.y()).rotate(-font.degrees);
    const int across = state.alignment & Centre, upright = state.alignment & BaseLine;
    line.translate(across == Centre  ? -length / 2
                   : across == Right ? -length
                                     : 0,
                   upright == BaseLine ? 0
                   : upright == Bottom ? -descent
                                       : ascent);

    const auto box = [&](double top, double height) {
        QPainterPath path;
        path.addRect(0, top, length, height);
        return line.map(path);
    };
    if (state.isOpaque && !fill(box(-ascent, ascent + descent), {BrushStyle::Solid, state.backColor}, CopySource))
        return false;
    if (state.alignment & UpdatePosition)
        state.position += QPointF(length / scaleX, 0);
    const MetafileBrush ink{BrushStyle::Solid, state.textColor};
    // Parts of a letter may overlap, and the odd-even rule would leave holes there. The old rule
    // is put back below even when a letter fails.
    const Qt::FillRule rule = std::exchange(state.fillRule, Qt::WindingFill);
    bool drawn = true;
    for (qsizetype i = 0; i < text.size() && drawn; ++i) {
        QPainterPath letter;
        // Transforms apply from left to right: font units to dots with y turned over, then along
        // to the letter's start, then onto the turned line.
        face.outlines()[face.shown[uchar(text[i])]].addTo(
            letter, QTransform::fromScale(wide, -high) * QTransform::fromTranslate(starts[size_t(i)], 0) * line);
        drawn = fill(letter, ink, CopySource);
    }
    state.fillRule = rule;
    return drawn && (!font.underline || fill(box(face.underlineTop * high, face.ruleHeight * high), ink, CopySource)) &&
           (!font.strikeOut || fill(box(-face.strikeOutRise * high, face.ruleHeight * high), ink, CopySource));
}

bool MetafileCanvas::picture(const QRectF &box, bool mirrored, bool flipped, const QImage &image, const QRect &source,
                             RasterOperation operation)
{
    const QRectF visible = box & QRectF(target.rect());
    // The whole image is charged besides the visible dots, as a small box may still need a large
    // bitmap copied and converted.
    if (!spend(visible.width() * visible.height() * 10 + double(image.width()) * image.height()))
        return false;
    if (visible.isEmpty())
        return true;
    setOperation(operation);
    // Masks must cover their pictures to the dot.
    painter.setRenderHint(QPainter::SmoothPixmapTransform, operation == CopySource && image.depth() > 8);
    // The box has lost its direction in map(), so a picture that runs backwards is turned here,
    // after its part is cut out.
    const QImage part = image.copy(source).mirrored(mirrored, flipped);
    painter.drawImage(box, part.convertToFormat(QImage::Format_RGB32));
    return true;
}
