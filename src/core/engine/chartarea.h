#pragma once

#include "formats/chartsettings.h"
#include "platform/canvas.h"

#include <vector>

// The surface of one chart: its own upright coordinates, turned onto the canvas with the object.
class ChartArea
{
public:
    ChartArea(Canvas &target, const QRect &box, int degrees);

    int width() const { return size.width(); }
    int height() const { return size.height(); }
    // Dots for a length in pixels at 96 dpi, at least one for a length that isn't 0.
    int pixels(int at96) const;
    int thin() const; // of outlines, axes and ticks

    void line(QPoint from, QPoint to, int color, int style = 0, int width = 1);
    // A shape with a fill and an outline; -1 leaves either away.
    void box(const QRect &rect, int fill, int outline);
    void polygon(std::vector<QPoint> points, int fill, int outline);
    void slice(const QRect &circle, double fromDegrees, double toDegrees, int fill, int outline); // counter-clockwise
    void hatch(const QRect &rect, int color, int pattern);
    void border(const QRect &rect, const ChartBorder &border);

    QSize textSize(const QString &text, const ChartFont &font) const; // of all its lines
    // Lines of text in a rectangle, aligned 0 left, 1 centre, 2 right, and centred upright. An angle turns the text
    // counter-clockwise in steps of 90 degrees.
    void text(const QRect &rect, const QString &text, const ChartFont &font, int alignment = 1, int angle = 0);

private:
    QPoint map(QPoint point) const;
    QRect map(const QRect &rect) const;
    const SizedFont &sized(const ChartFont &font) const;

    Canvas &canvas;
    const QRect target;
    const int degrees;
    QSize size;
};
