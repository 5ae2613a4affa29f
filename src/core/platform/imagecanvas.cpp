#include "platform/imagecanvas.h"

#include "dotline.h"
#include "fontdata.h"

#include "platform/drawingrules.h"
#include "platform/onebit.h"

#include <QPainter>
#include <QPainterPathStroker>

#include <algorithm>

namespace {

constexpr int LargestKeptEm = 200; // larger characters are rare and take much memory

QPainter::CompositionMode compositionOf(DrawMode mode)
{
    switch (mode) {
    case DrawMode::And:
        return QPainter::RasterOp_SourceAndDestination;
    case DrawMode::Invert:
        return QPainter::RasterOp_NotSourceXorDestination;
    default:
        return QPainter::CompositionMode_SourceOver;
    }
}

} // namespace

struct ImageCanvas::Private
{
    // Opened for each drawing: between two of them the picture is its owner's, who may copy, read or replace it.
    struct Painter : QPainter
    {
        Painter(const Private &d, DrawMode mode) : QPainter(&d.target)
        {
            setCompositionMode(compositionOf(mode));
            if (!d.clips.empty())
                setClipRect(d.clips.back());
        }
    };

    bool isOneBit() const { return target.depth() == 1; }
    bool takesStamps() const
    {
        return target.format() == QImage::Format_RGB32 || target.format() == QImage::Format_Mono;
    }

    // On one bit every colour but white is ink.
    QColor ink(Color color) const
    {
        const QRgb rgb = toRgb(color);
        return isOneBit() && rgb != qRgb(255, 255, 255) ? QColor(Qt::black) : QColor(rgb);
    }
    QColor textInk(Color color, const PlacedText &text) const
    {
        if (!isOneBit())
            return QColor(toRgb(color));
        return isInk(color, [&] { return isDark(target, text.cell); }) ? Qt::black : Qt::white;
    }

    void fill(Painter &painter, const QPainterPath &path, Color color) const
    {
        const QRgb rgb = toRgb(color);
        if (isOneBit()) {
            painter.fillPath(path, Qt::white);
            painter.fillPath(path, halftone(rgb));
        } else {
            painter.fillPath(path, QColor(rgb));
        }
    }

    QImage &target;
    std::vector<QRect> clips;
};

ImageCanvas::ImageCanvas(QImage &target, int dpiX, int dpiY)
    : Canvas(dpiX, dpiY), d(std::make_unique<Private>(Private{target, {}}))
{
}

ImageCanvas::~ImageCanvas() = default;

QSize ImageCanvas::size() const
{
    return d->target.size();
}

QImage *ImageCanvas::bitmap()
{
    return &d->target;
}

void ImageCanvas::line(QPoint from, QPoint to)
{
    if (draws(pen))
        polyline(std::array{from, to});
}

void ImageCanvas::rectangle(const QRect &box)
{
    if (box.normalized().isEmpty())
        return;
    QPainterPath path;
    path.addRect(outlineOf(box, pen));
    shape(path, true);
}

void ImageCanvas::shape(const QPainterPath &outline, bool closed)
{
    Private::Painter painter(*d, mode);
    if (closed && brush.style == BrushStyle::Solid) {
        d->fill(painter, outline, brush.color);
    } else if (closed && brush.style != BrushStyle::Clear) {
        const Hatch hatch = hatchOf(brush.style, outline.boundingRect(), dpiY());
        painter.save();
        painter.setClipPath(outline, Qt::IntersectClip);
        painter.setPen(QPen(d->ink(brush.color), hatch.width, Qt::SolidLine, Qt::FlatCap));
        painter.drawLines(QList<QLineF>(hatch.lines.begin(), hatch.lines.end()));
        painter.restore();
    }
    if (!draws(pen))
        return;
    if (widthOf(pen) > 1) {
        QPainterPathStroker stroker;
        stroker.setWidth(widthOf(pen));
        stroker.setCapStyle(hasRoundEnds(pen) ? Qt::RoundCap : Qt::FlatCap);
        QList<qreal> dashes; // counted in pen widths
        for (const int length : dashesOf(pen.style, dpiX()))
            dashes += double(length) / widthOf(pen);
        if (!dashes.isEmpty())
            stroker.setDashPattern(dashes);
        stroker.setJoinStyle(Qt::RoundJoin);
        const QPainterPath stroke = stroker.createStroke(outline);
        if (d->isOneBit() && lineShadeOf(pen.color, widthOf(pen)) != BlackShade)
            d->fill(painter, stroke, pen.color);
        else
            painter.fillPath(stroke, d->ink(pen.color));
        return;
    }
    DotLine line(d->target.rect(), dashesOf(pen.style, dpiX()));
    line.follow(outline);
    std::vector<QRect> runs = line.takeRuns();
    if (mode == DrawMode::Invert) { // a dot that is met twice would come back
        QRegion once;
        for (const QRect &run : runs)
            once += run;
        runs.assign(once.begin(), once.end());
    }
    const QColor ink = d->ink(pen.color);
    for (const QRect &run : runs)
        painter.fillRect(run, ink);
}

void ImageCanvas::fill(std::span<const QRect> boxes, Color color)
{
    Private::Painter painter(*d, mode);
    if (mode != DrawMode::Invert && !d->isOneBit()) {
        for (const QRect &box : boxes)
            painter.fillRect(box, QColor(toRgb(color)));
        return;
    }
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    for (const QRect &box : boxes)
        path.addRect(box);
    d->fill(painter, path, color);
}

void ImageCanvas::drawStamps(const PlacedText &text, const QRect &clip, const QColor &ink)
{
    const SizedFont &font = text.font;
    const GlyphSheet &sheet = font.face->data().sheet(font.em, text.degrees, !d->isOneBit());
    QRect visible = d->clips.empty() ? d->target.rect() : d->clips.back() & d->target.rect();
    if (text.needsClip(clip))
        visible &= clip;
    const QTransform toPage = text.toPage();
    int along = 0;
    for (qsizetype i = 0; i < text.text.size(); ++i) {
        const uchar byte = fontByte(text.text[i]);
        const QPoint place = toPage.map(QPoint(along + text.gainBefore(int(i)), font.ascent));
        stamp(d->target, sheet.glyph(byte), place, visible, ink.rgb());
        along += font.advances[byte];
    }
}

void ImageCanvas::drawOutlines(const PlacedText &text, const QRect &clip, const QColor &ink, bool exact)
{
    const SizedFont &font = text.font;
    const FontFace::Data &face = font.face->data();
    const auto &outlines = face.outlines();
    const double scale = double(font.em) / face.unitsPerEm;
    const QTransform toPage = text.toPage();
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    int along = 0;
    for (qsizetype i = 0; i < text.text.size(); ++i) {
        const uchar byte = fontByte(text.text[i]);
        outlines[byte].addTo(path,
                             QTransform(scale, 0, 0, -scale, along + text.gainBefore(int(i)), font.ascent) * toPage);
        along += font.advances[byte];
    }
    Private::Painter painter(*d, exact ? mode : DrawMode::Copy);
    if (text.needsClip(clip))
        painter.setClipRect(clip, Qt::IntersectClip);
    painter.setRenderHint(QPainter::Antialiasing, !exact);
    painter.fillPath(path, ink);
}

void ImageCanvas::text(QPoint at, QStringView text, int degrees, int width, const QRect &clip)
{
    if (!textStyle.font || text.isEmpty() || (mode == DrawMode::And && toRgb(textStyle.color) == toRgb(White)))
        return;
    const PlacedText placed(*textStyle.font, at, text, degrees, width);
    const QColor ink = d->textInk(textStyle.color, placed); // before the text itself is there
    // Inverting must restore each dot, so it knows no shades between text and ground.
    const bool exact = d->isOneBit() || mode == DrawMode::Invert;
    if (mode == DrawMode::Invert || placed.degrees % 90 != 0 || placed.font.em > LargestKeptEm || !d->takesStamps())
        drawOutlines(placed, clip, ink, exact);
    else
        drawStamps(placed, clip, ink);

    const std::vector<QRect> rules = textRules(placed, textStyle);
    if (rules.empty())
        return;
    Private::Painter painter(*d, exact ? mode : DrawMode::Copy);
    if (placed.needsClip(clip))
        painter.setClipRect(clip, Qt::IntersectClip);
    const QTransform toPage = placed.toPage();
    for (const QRect &rule : rules) {
        QPainterPath box;
        box.addRect(rule);
        painter.fillPath(toPage.map(box), ink);
    }
}

void ImageCanvas::picture(const QRect &box, const Picture &picture, const QRect &source)
{
    if (picture.isNull() || box.isEmpty())
        return;
    const QImage &image = picture.image();
    const QRect part = source.isEmpty() ? image.rect() : source & image.rect();
    // Fewer dots than the picture has: each shows the average of what it covers, or thin lines would vanish.
    const bool smaller = box.width() < part.width() || box.height() < part.height();
    const bool shaded = d->isOneBit() && !picture.isMonochrome();
    Private::Painter painter(*d, mode);
    if (!shaded && (!smaller || d->isOneBit() || mode == DrawMode::Invert)) {
        painter.drawImage(box, image, part);
        return;
    }
    if (smaller && !shaded && part == image.rect()) {
        painter.drawImage(box.topLeft(), picture.scaled(box.size()));
        return;
    }
    const QImage cut = part == image.rect() ? image : image.copy(part);
    const QImage fitted =
        cut.convertToFormat(QImage::Format_RGB32)
            .scaled(box.size(), Qt::IgnoreAspectRatio, smaller ? Qt::SmoothTransformation : Qt::FastTransformation);
    painter.drawImage(box.topLeft(), shaded ? fitted.convertToFormat(QImage::Format_Mono) : fitted);
}

void ImageCanvas::pushClip(const QRect &box)
{
    d->clips.push_back(d->clips.empty() ? box : box & d->clips.back());
}

void ImageCanvas::popClip()
{
    if (!d->clips.empty())
        d->clips.pop_back();
}
