#include "chartarea.h"

#include "platform/rounding.h"

#include <cmath>
#include <numbers>

ChartArea::ChartArea(Canvas &onto, const QRect &box, int turned)
    : canvas(onto), target(box), degrees(turned), size(turned % 180 == 0 ? box.size() : box.size().transposed())
{
}

int ChartArea::pixels(int at96) const
{
    return at96 <= 0 ? 0 : qMax(1, int(scaleHalfEven(at96, canvas.dpiY(), 96)));
}

int ChartArea::thin() const
{
    return qMax(1, int(scaleHalfEven(3, canvas.dpiY(), 4 * 96)));
}

QPoint ChartArea::map(QPoint point) const
{
    switch (degrees) {
    case 90:
        return {target.x() + target.width() - point.y(), target.y() + point.x()};
    case 180:
        return {target.x() + target.width() - point.x(), target.y() + target.height() - point.y()};
    case 270:
        return {target.x() + point.y(), target.y() + target.height() - point.x()};
    default:
        return target.topLeft() + point;
    }
}

QRect ChartArea::map(const QRect &rect) const
{
    const QPoint a = map(rect.topLeft()), b = map(rect.topLeft() + QPoint(rect.width(), rect.height()));
    return {qMin(a.x(), b.x()), qMin(a.y(), b.y()), std::abs(a.x() - b.x()), std::abs(a.y() - b.y())};
}

void ChartArea::line(QPoint from, QPoint to, int color, int style, int width)
{
    canvas.setPen({color, style == 0 ? qMax(1, width) : 1, PenStyle(qBound(0, style, 4))});
    canvas.line(map(from), map(to));
}

void ChartArea::box(const QRect &rect, int fill, int outline)
{
    if (rect.width() <= 0 || rect.height() <= 0)
        return;
    const QRect place = map(rect);
    if (fill >= 0)
        canvas.fill(place, fill);
    if (outline < 0)
        return;
    canvas.setPen({outline, thin()});
    canvas.setBrush({});
    canvas.rectangle(place);
}

void ChartArea::polygon(std::vector<QPoint> points, int fill, int outline)
{
    for (QPoint &point : points)
        point = map(point);
    canvas.setPen({outline, thin(), outline < 0 ? PenStyle::Clear : PenStyle::Solid});
    canvas.setBrush({fill, fill < 0 ? BrushStyle::Clear : BrushStyle::Solid});
    canvas.polygon(points);
}

void ChartArea::slice(const QRect &circle, double from, double to, int fill, int outline)
{
    const auto onEdge = [&](double angle) {
        const double radians = angle * std::numbers::pi / 180;
        return map(QPoint(int(circle.x() + circle.width() / 2.0 + std::cos(radians) * circle.width() * 4),
                          int(circle.y() + circle.height() / 2.0 - std::sin(radians) * circle.height() * 4)));
    };
    canvas.setPen({outline, thin(), outline < 0 ? PenStyle::Clear : PenStyle::Solid});
    canvas.setBrush({fill, BrushStyle::Solid});
    if (to - from >= 359.99)
        canvas.ellipse(map(circle));
    else
        canvas.pie(map(circle), onEdge(from), onEdge(to));
}

void ChartArea::hatch(const QRect &rect, int color, int pattern)
{
    static constexpr BrushStyle styles[] = {BrushStyle::Solid,           BrushStyle::Clear,
                                            BrushStyle::Horizontal,      BrushStyle::Vertical,
                                            BrushStyle::ForwardDiagonal, BrushStyle::BackwardDiagonal,
                                            BrushStyle::Cross,           BrushStyle::DiagonalCross};
    if (pattern < HorizontalPattern || pattern > DiagonalCrossPattern || rect.isEmpty())
        return;
    canvas.setPen({Black, 1, PenStyle::Clear});
    canvas.setBrush({color, styles[pattern]});
    canvas.rectangle(map(rect));
}

void ChartArea::border(const QRect &rect, const ChartBorder &border)
{
    if (!border.visible)
        return;
    const int right = rect.x() + rect.width(), bottom = rect.y() + rect.height();
    const int thick = pixels(border.width);
    line(rect.topLeft(), {right, rect.y()}, border.color, border.style, thick);
    line({right, rect.y()}, {right, bottom}, border.color, border.style, thick);
    line({right, bottom}, {rect.x(), bottom}, border.color, border.style, thick);
    line({rect.x(), bottom}, rect.topLeft(), border.color, border.style, thick);
}

const SizedFont &ChartArea::sized(const ChartFont &font) const
{
    return SizedFont::get(font.name, qMax(1, font.size), canvas.dpiY(), font.bold, font.italic);
}

QSize ChartArea::textSize(const QString &text, const ChartFont &font) const
{
    const SizedFont &letters = sized(font);
    QSize whole;
    for (const QStringView line : QStringView(text).split(u'\n'))
        whole = {qMax(whole.width(), letters.width(line)), whole.height() + letters.height()};
    return whole;
}

void ChartArea::text(const QRect &rect, const QString &text, const ChartFont &font, int alignment, int angle)
{
    if (text.isEmpty())
        return;
    const SizedFont &letters = sized(font);
    canvas.setTextStyle({&letters, font.color, font.underline, font.strikeOut});
    const QList<QStringView> lines = QStringView(text).split(u'\n');
    const int turn = (360 - angle % 360) % 360; // the canvas turns clockwise
    const bool upright = turn % 180 == 0;
    const int along = upright ? rect.width() : rect.height(), across = upright ? rect.height() : rect.width();
    int at = (across - int(lines.size()) * letters.height()) / 2;
    for (const QStringView line : lines) {
        const int free = along - letters.width(line);
        const int start = alignment == 0 ? 0 : alignment == 1 ? free / 2 : free;
        QPoint place;
        switch (turn) {
        case 90:
            place = {rect.x() + rect.width() - at, rect.y() + start};
            break;
        case 180:
            place = {rect.x() + rect.width() - start, rect.y() + rect.height() - at};
            break;
        case 270:
            place = {rect.x() + at, rect.y() + rect.height() - start};
            break;
        default:
            place = {rect.x() + start, rect.y() + at};
        }
        canvas.text(map(place), line, (degrees + turn) % 360);
        at += letters.height();
    }
}
