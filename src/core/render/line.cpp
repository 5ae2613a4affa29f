#include "render/renderers.h"

#include "drawing.h"

#include <array>

int lineDots(int thickness, int dpi)
{
    return int(scaleHalfEven(qint64(dpi) * thickness, 1, 290));
}

Pen linePen(const RenderState &state, int color, int style, int thickness)
{
    if (style > 0 && style <= int(PenStyle::Clear))
        return {color, qMax(1, state.RenderDpiY / 100), PenStyle(style)};
    return {color, qMax(1, penWidth(state, thickness)), PenStyle::Solid};
}

void DrawLine(RenderState &state, const TobLine &line, Canvas &canvas)
{
    if (isSkipped(state, line.Visible))
        return;
    const Pen pen = linePen(state, line.Color, line.Style, line.Thickness);
    // The pen stays inside the box, with the round ends that wide solid ones have.
    const int inset = pen.width / 2, before = pen.style == PenStyle::Solid ? inset : 0;
    const int after = before ? pen.width - before : 0;
    const int left = line.Left + before, right = line.Left + line.Width - after;
    const int top = line.Top + before, bottom = line.Top + line.Height - after;
    canvas.setPen(pen);
    switch (line.Direction) {
    case 0:
        return canvas.line({left, line.Top + inset}, {right, line.Top + inset});
    case 1:
        return canvas.line({line.Left + inset, top}, {line.Left + inset, bottom});
    case 2:
        return canvas.line({left, top}, {right, bottom});
    default:
        return canvas.line({left, bottom}, {right, top});
    }
}

void drawRule(RenderState &state, const QRect &box, const BoxSide &pen, Canvas &canvas)
{
    const int direction = box.height() > box.width() ? 1 : 0;
    DrawLine(state, {'S', box.x(), box.y(), box.width(), box.height(), direction, pen.Color, pen.Style, pen.Thickness},
             canvas);
}

void drawFrame(RenderState &state, const QRect &box, const BoxSide &pen, Canvas &canvas)
{
    const int right = box.x() + box.width(), bottom = box.y() + box.height();
    const int corner = linePen(state, pen.Color, pen.Style, pen.Thickness).width; // where the last two sides meet
    drawRule(state, {box.x(), box.y(), box.width(), 0}, pen, canvas);
    drawRule(state, {right, box.y(), 0, box.height()}, pen, canvas);
    drawRule(state, {box.x(), bottom, box.width() + corner, 0}, pen, canvas);
    drawRule(state, {box.x(), box.y(), 0, box.height()}, pen, canvas);
}

void DrawArc(RenderState &state, const TobArc &arc, Canvas &canvas)
{
    if (isSkipped(state, arc.Visible))
        return;
    const Pen pen = linePen(state, arc.Color, arc.Style, arc.Thickness);
    // The pen runs where it runs in the two sides that the arc joins.
    const int inset = pen.width / 2, size = arc.Size - pen.width + 1;
    const QPoint corner(arc.Left, arc.Top), middle = corner + QPoint(arc.Size / 2, arc.Size / 2);
    const QPoint top(middle.x(), arc.Top), left(arc.Left, middle.y()), bottom(middle.x(), arc.Top + arc.Size),
        right(arc.Left + arc.Size, middle.y());
    const std::array<std::pair<QPoint, QPoint>, 4> ends{{{top, left}, {right, top}, {bottom, right}, {left, bottom}}};
    const auto &[from, to] = ends[arc.Corner & 3];
    canvas.setPen(pen);
    canvas.arc({arc.Left + inset, arc.Top + inset, size, size}, from, to);
}
