#include "platform/canvas.h"

#include "platform/drawingrules.h"

#include "platform/rounding.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

QPainterPath joined(std::span<const QPoint> points, double shift)
{
    QPainterPath path;
    path.moveTo(points[0].x() + shift, points[0].y() + shift);
    for (const QPoint &point : points.subspan(1))
        path.lineTo(point.x() + shift, point.y() + shift);
    return path;
}

struct Sweep
{
    double start, length; // degrees, counter-clockwise
};

Sweep sweepOf(const QRectF &box, QPoint from, QPoint to)
{
    const auto angle = [&](QPoint point) {
        const QPointF ray = QPointF(point) - box.center();
        return std::atan2(-ray.y() / std::max(box.height(), 1.0), ray.x() / std::max(box.width(), 1.0)) * 180 /
               std::numbers::pi;
    };
    const double start = angle(from), length = angle(to) - start;
    return {start, length > 0 ? length : length + 360};
}

} // namespace

QRgb toRgb(Color color)
{
    if (color >= 0)
        return qRgb(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
    // The window colours that texts and frames are drawn with; all others are backgrounds.
    static constexpr int Inks[] = {6, 7, 8, 9, 13, 16, 17, 18, 19, 21, 23};
    return std::ranges::find(Inks, color & 0xFF) != std::end(Inks) ? qRgb(0, 0, 0) : qRgb(255, 255, 255);
}

Canvas::~Canvas() = default;

void Canvas::polyline(std::span<const QPoint> points)
{
    if (points.size() > 1)
        shape(joined(points, shiftOf(pen)), false);
}

void Canvas::polygon(std::span<const QPoint> points)
{
    if (points.size() < 2)
        return;
    QPainterPath path = joined(points, shiftOf(pen));
    path.closeSubpath();
    shape(path, true);
}

void Canvas::ellipse(const QRect &box)
{
    const QRectF outline = outlineOf(box, pen);
    if (outline.width() <= 0 || outline.height() <= 0)
        return rectangle(box);
    QPainterPath path;
    path.addEllipse(outline);
    shape(path, true);
}

void Canvas::roundedRectangle(const QRect &box, int radiusX, int radiusY)
{
    const QRectF outline = outlineOf(box, pen);
    if (radiusX <= 0 || radiusY <= 0 || outline.width() <= 0 || outline.height() <= 0)
        return rectangle(box);
    QPainterPath path;
    path.addRoundedRect(outline, radiusX, radiusY);
    shape(path, true);
}

void Canvas::arc(const QRect &box, QPoint from, QPoint to)
{
    const QRectF outline = outlineOf(box, pen);
    const auto [start, length] = sweepOf(outline, from, to);
    QPainterPath path;
    path.arcMoveTo(outline, start);
    path.arcTo(outline, start, length);
    shape(path, false);
}

void Canvas::pie(const QRect &box, QPoint from, QPoint to)
{
    const QRectF outline = outlineOf(box, pen);
    const auto [start, length] = sweepOf(outline, from, to);
    QPainterPath path;
    path.moveTo(outline.center());
    path.arcTo(outline, start, length);
    path.closeSubpath();
    shape(path, true);
}

bool Canvas::beginRun(const RunId &)
{
    beforeRuns.push_back({pen, brush, textStyle, mode});
    const Tools fresh;
    pen = fresh.pen;
    brush = fresh.brush;
    textStyle = fresh.textStyle;
    mode = fresh.mode;
    return true;
}

void Canvas::endRun(bool)
{
    if (beforeRuns.empty())
        return;
    const Tools &before = beforeRuns.back();
    pen = before.pen;
    brush = before.brush;
    textStyle = before.textStyle;
    mode = before.mode;
    beforeRuns.pop_back();
}

QRectF outlineOf(const QRect &box, const Pen &pen)
{
    const QRect whole = box.normalized();
    if (!draws(pen))
        return whole;
    if (pen.style == PenStyle::InsideFrame) {
        const double inset = widthOf(pen) / 2.0;
        return QRectF(whole).adjusted(inset, inset, -inset, -inset);
    }
    const double shift = shiftOf(pen);
    return QRectF(whole.x() + shift, whole.y() + shift, whole.width() - 1, whole.height() - 1);
}

std::vector<int> dashesOf(PenStyle style, int dpi)
{
    static constexpr int Dash[] = {18, 6}, Dot[] = {3, 3}, DashDot[] = {9, 6, 3, 6}, DashDotDot[] = {9, 3, 3, 3, 3, 3};
    std::span<const int> lengths;
    switch (style) {
    case PenStyle::Dash:
        lengths = Dash;
        break;
    case PenStyle::Dot:
        lengths = Dot;
        break;
    case PenStyle::DashDot:
        lengths = DashDot;
        break;
    case PenStyle::DashDotDot:
        lengths = DashDotDot;
        break;
    default:
        return {};
    }
    std::vector<int> dots;
    for (const int length : lengths)
        dots.push_back(std::max(1, int(scaleHalfEven(length, dpi, 96))));
    return dots;
}

Hatch hatchOf(BrushStyle style, const QRectF &bounds, int dpi)
{
    Hatch hatch;
    hatch.width = std::max(1, int(scaleHalfEven(1, dpi, 96)));
    const double step = std::max(2, int(scaleHalfEven(8, dpi, 96)));
    const double middle = hatch.width % 2 != 0 ? 0.5 : 0;
    // Lines of the family "along + slope * across = a whole number of steps".
    const auto family = [&](double low, double high, auto &&lineAt) {
        for (double at = std::floor(low / step) * step; at <= high; at += step)
            hatch.lines.push_back(lineAt(at + middle));
    };
    const double left = bounds.left(), right = bounds.right(), top = bounds.top(), bottom = bounds.bottom();
    if (style == BrushStyle::Horizontal || style == BrushStyle::Cross)
        family(top, bottom, [&](double y) { return QLineF(left, y, right, y); });
    if (style == BrushStyle::Vertical || style == BrushStyle::Cross)
        family(left, right, [&](double x) { return QLineF(x, top, x, bottom); });
    if (style == BrushStyle::BackwardDiagonal || style == BrushStyle::DiagonalCross) // rises to the right
        family(left + top, right + bottom, [&](double sum) { return QLineF(sum - top, top, sum - bottom, bottom); });
    if (style == BrushStyle::ForwardDiagonal || style == BrushStyle::DiagonalCross)
        family(left - bottom, right - top, [&](double rest) { return QLineF(rest + top, top, rest + bottom, bottom); });
    return hatch;
}

PlacedText::PlacedText(const SizedFont &font, QPoint at, QStringView text, int degrees, int width)
    : font(font), at(at), text(text), degrees(((degrees % 360) + 360) % 360), width(font.width(text))
{
    gaps = int(text.size()) - 1;
    if (width >= 0 && gaps > 0) {
        extra = width - this->width;
        this->width = width;
    }
    const int length = this->width, height = font.height();
    switch (this->degrees) {
    case 0:
        cell = QRect(at.x(), at.y(), length, height);
        break;
    case 90:
        cell = QRect(at.x() - height, at.y(), height, length);
        break;
    case 180:
        cell = QRect(at.x() - length, at.y() - height, length, height);
        break;
    case 270:
        cell = QRect(at.x(), at.y() - length, height, length);
        break;
    default:
        cell = toPage().mapRect(QRectF(0, 0, length, height)).toAlignedRect();
    }
}

QTransform PlacedText::toPage() const
{
    QTransform turn = QTransform::fromTranslate(at.x(), at.y());
    return degrees == 0 ? turn : turn.rotate(degrees);
}

std::vector<QRect> textRules(const PlacedText &text, const TextStyle &style)
{
    std::vector<QRect> rules;
    if (style.underline)
        rules.push_back({0, text.font.ascent + text.font.underlineTop, text.width, text.font.ruleHeight});
    if (style.strikeOut)
        rules.push_back({0, text.font.ascent - text.font.strikeOutRise, text.width, text.font.ruleHeight});
    return rules;
}
