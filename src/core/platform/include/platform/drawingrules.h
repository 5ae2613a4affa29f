#pragma once

#include "platform/canvas.h"

#include <QPainterPath>
#include <QTransform>

#include <vector>

// What both back ends must do alike.

inline bool draws(const Pen &pen)
{
    return pen.style != PenStyle::Clear;
}

inline bool isStyled(const Pen &pen)
{
    return pen.style != PenStyle::Solid && pen.style != PenStyle::InsideFrame && pen.style != PenStyle::Clear;
}

inline int widthOf(const Pen &pen)
{
    return pen.width < 1 ? 1 : pen.width;
}

// Dashes have flat ends, or the gaps between them would close.
inline bool hasRoundEnds(const Pen &pen)
{
    return widthOf(pen) > 1 && !isStyled(pen);
}

// An odd pen lies on the middle of its dot, an even one on the edge between two.
inline double shiftOf(const Pen &pen)
{
    return draws(pen) && widthOf(pen) % 2 != 0 ? 0.5 : 0;
}

// Where the pen runs for a box of whole dots: through its outermost dots, or all inside.
QRectF outlineOf(const QRect &box, const Pen &pen);

// Lengths drawn and left out by turns, in dots; empty for a solid pen.
std::vector<int> dashesOf(PenStyle style, int dpi);

// The lines of a hatched brush that cross a box, and how wide they are. They hang on the page's corner, so that shapes
// side by side have one pattern.
struct Hatch
{
    std::vector<QLineF> lines;
    int width = 1;
};
Hatch hatchOf(BrushStyle style, const QRectF &bounds, int dpi);

// A text on its way to the page: its characters as bytes, how far it reaches, and how it lies.
struct PlacedText
{
    PlacedText(const SizedFont &font, QPoint at, QStringView text, int degrees, int width);

    // From the text's own dots (right along the line, down from the cell's top) to the page's.
    QTransform toPage() const;
    bool needsClip(const QRect &clip) const { return !clip.isEmpty() && !clip.contains(cell); }
    // What a spread text gains, or a squeezed one loses, before its character number n.
    int gainBefore(int n) const { return gaps == 0 ? 0 : int(qint64(extra) * n / gaps); }

    const SizedFont &font;
    QPoint at;
    QStringView text;
    int degrees = 0; // 0 to 359
    int width = 0;
    int extra = 0; // dots to spread over the gaps between characters
    int gaps = 0;
    QRect cell; // what the turned cell covers
};

// Lines under and through a text, in the text's own dots.
std::vector<QRect> textRules(const PlacedText &text, const TextStyle &style);
