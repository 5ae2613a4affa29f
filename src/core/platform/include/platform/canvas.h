#pragma once

#include "platform/font.h"
#include "platform/picture.h"

#include <QPoint>
#include <QRect>
#include <QString>

#include <span>
#include <vector>

class QPainterPath;

// Colours are the system's own numbers: red in the low byte, blue in the third; 0xFFFFFF is white. Negative numbers
// are the named colours of a window and stand for black or white on a page.
using Color = int;
QRgb toRgb(Color color);
inline constexpr Color White = 0xFFFFFF, Black = 0;

enum class PenStyle { Solid, Dash, Dot, DashDot, DashDotDot, Clear, InsideFrame };
enum class BrushStyle { Solid, Clear, BackwardDiagonal, ForwardDiagonal, Cross, DiagonalCross, Horizontal, Vertical };
enum class DrawMode { Copy, And, Invert }; // And leaves what lies under white; Invert works on bitmaps only

struct Pen
{
    Color color = Black;
    int width = 1; // dots
    PenStyle style = PenStyle::Solid;
    bool operator==(const Pen &) const = default;
};

struct Brush
{
    Color color = White;
    BrushStyle style = BrushStyle::Clear;
    bool operator==(const Brush &) const = default;
};

struct TextStyle
{
    const SizedFont *font = nullptr;
    Color color = Black;
    bool underline = false;
    bool strikeOut = false;
    bool operator==(const TextStyle &) const = default;
};

// Objects that look the same wherever they are drawn: on every page, or on all copies of one.
struct RunId
{
    int objects = -1;
    qint64 data = -1; // where the data lie that the copies show; -1 for objects that show none
    bool isEverywhere() const { return data < 0; }
    bool operator==(const RunId &) const = default;
};

// What everything is drawn on. The drawing rules that the renderers count on stand here once: a line leaves out its
// last dot, rectangles and ellipses their right and bottom edge (a box of 10 dots touches 10 dots, its outline
// included); styled pens have flat ends, their dashes measured in 1/96 inch so that they look alike at every
// resolution; wide pens have round ends. Coordinates are dots from the top left corner. Pen, brush, text style and
// mode stay set between calls.
//
// A pen of n dots covers n dots: those from n / 2 before the coordinate on. So a line of any width keeps within
// [top, top + n) when it is drawn at top + n / 2.
class Canvas
{
public:
    virtual ~Canvas();

    int dpiX() const { return horizontalDpi; }
    int dpiY() const { return verticalDpi; }
    virtual QSize size() const = 0;              // in dots
    virtual QImage *bitmap() { return nullptr; } // the target itself, where it is a bitmap

    void setPen(const Pen &value) { pen = value; }
    void setBrush(const Brush &value) { brush = value; }
    void setTextStyle(const TextStyle &value) { textStyle = value; }
    void setMode(DrawMode value) { mode = value; }
    const Pen &currentPen() const { return pen; }
    const TextStyle &currentTextStyle() const { return textStyle; }

    virtual void line(QPoint from, QPoint to) = 0;
    void polyline(std::span<const QPoint> points);
    virtual void rectangle(const QRect &box) = 0; // outline with the pen, filled with the brush
    void ellipse(const QRect &box);
    void roundedRectangle(const QRect &box, int radiusX, int radiusY);
    void polygon(std::span<const QPoint> points);
    // Part of the ellipse in the box, counter-clockwise from the ray through one point to the ray through another.
    void arc(const QRect &box, QPoint from, QPoint to);
    void pie(const QRect &box, QPoint from, QPoint to);

    // Solid fills without an outline: backgrounds, barcode bars, modules. All in one call are one shape.
    virtual void fill(std::span<const QRect> boxes, Color color) = 0;
    void fill(const QRect &box, Color color) { fill({&box, 1}, color); }

    // The top left corner of the text's cell is put at a point, and the text is turned about that point: at 90 degrees
    // it runs downwards, at 270 upwards. The width is the length to fill in dots, the sum of the font's advances when
    // it is negative. What lies outside the clip is cut; an empty clip cuts nothing.
    virtual void text(QPoint at, QStringView text, int degrees = 0, int width = -1, const QRect &clip = {}) = 0;

    // A part of a picture (all of it when the source is empty) stretched to a box.
    virtual void picture(const QRect &box, const Picture &picture, const QRect &source = {}) = 0;

    // Everything drawn until the clip is taken back is cut to the box. Clips nest.
    virtual void pushClip(const QRect &box) = 0;
    virtual void popClip() = 0;

    // True asks for the objects to be drawn now, followed by endRun(); false means that the canvas has kept them. A
    // canvas that keeps nothing always answers true. A run starts with the pen, brush, text style and mode of a new
    // canvas and gives back those that were set before it, drawn or kept. It may hold other runs. Whoever has to see
    // each drawing of a run ends it with false.
    virtual bool beginRun(const RunId &id);
    virtual void endRun(bool mayKeep = true);
    virtual int shortestRun() const { return 3; } // with fewer objects keeping costs more than it saves

protected:
    Canvas(int dpiX, int dpiY) : horizontalDpi(dpiX), verticalDpi(dpiY) {}

    // What is left to a canvas of all shapes but lines and boxes. Here a dot is a square from one whole number to the
    // next. An open shape has an outline only.
    virtual void shape(const QPainterPath &outline, bool closed) = 0;

    int horizontalDpi, verticalDpi;
    Pen pen;
    Brush brush;
    TextStyle textStyle;
    DrawMode mode = DrawMode::Copy;

private:
    struct Tools
    {
        Pen pen;
        Brush brush;
        TextStyle textStyle;
        DrawMode mode = DrawMode::Copy;
    };
    std::vector<Tools> beforeRuns;
};
