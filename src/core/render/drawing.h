#pragma once

#include "render/drawingrecords.h"

#include "platform/rounding.h"

// Measures and pens that all renderers share.

// 96-dpi pixels on the output, never less than asked for.
inline int pixels(const RenderState &state, int count)
{
    return int(scaleCeil(count, state.RenderDpiY, 96));
}

// The pen of a stored thickness; 0 for the thinnest ones, which are drawn one dot wide.
inline int penWidth(const RenderState &state, int thickness)
{
    return int(scaleHalfEven(qint64(state.RenderDpiY) * thickness, 10, 96 * 29));
}

// A horizontal or vertical line from the box's corner, along its longer side.
void drawRule(RenderState &state, const QRect &box, const BoxSide &pen, Canvas &canvas);
// The four sides of a box, the right and bottom one just outside.
void drawFrame(RenderState &state, const QRect &box, const BoxSide &pen, Canvas &canvas);

inline bool isSkipped(const RenderState &state, char visible)
{
    return !state.DesignMode && state.IsObjectHidden(visible);
}

// The background of a text reaches one dot beyond its right and bottom edge.
inline QRect wholeBox(const TobLabel &label)
{
    return {label.Left, label.Top, label.Width + 1, label.Height + 1};
}
