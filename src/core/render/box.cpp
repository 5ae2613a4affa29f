#include "render/renderers.h"

#include "drawing.h"
#include "textfitting.h"
#include "turnedframe.h"

#include <array>

namespace {

// A box on its way to the page. The side that carries the title has moved in by half the title's height.
struct BoxPlan
{
    QRect area;
    int radius = 0; // of its corners; 0 where nothing is rounded or the box is too small for it
    std::array<BoxSide, 4> sides;
    std::array<bool, 4> round{}; // clockwise from the top left corner, as the sides from the top
    QRect title;                 // empty where there is none, or no room for it
    QRect gap;                   // that the title leaves in its side; only its place along the side counts
    int titleSide = -1;
};

// The thickness by which a box is divided; a little less than the pen that draws it.
int sideDepth(const RenderState &state, const BoxSide &side)
{
    return lineDots(side.Thickness, state.RenderDpiY);
}

bool hasFrame(const TobBox &box) // around its title
{
    return box.Border == 'S' || box.Border == 'X';
}

BoxPlan planBox(const RenderState &state, const TobBox &box, int titleHeight)
{
    BoxPlan plan;
    plan.area = QRect(box.Left, box.Top, box.Width, box.Height);
    plan.sides = {box.Top1, box.Right2, box.Bottom3, box.Left4};
    plan.round = {box.RoundLU != 'N', box.RoundRU != 'N', box.RoundRD != 'N', box.RoundLD != 'N'};
    if (plan.sides[2].Thickness > 99)
        plan.sides[2].Thickness = 1;
    const int moved = titleHeight / 2;
    switch (TurnedFrame(box).degrees()) {
    case 0:
        plan.area.adjust(0, moved, 0, 0);
        break;
    case 90:
        plan.area.adjust(0, 0, -moved, 0);
        break;
    case 180:
        plan.area.adjust(0, 0, 0, -moved);
        break;
    default:
        plan.area.adjust(moved, 0, 0, 0);
    }
    const int radius = box.CornerSize == 'P' ? 6 : box.CornerSize == 'M' ? 8 : 12;
    const bool rounded = plan.round[0] || plan.round[1] || plan.round[2] || plan.round[3];
    if (rounded && qMin(plan.area.width(), plan.area.height()) >= pixels(state, 2 * radius))
        plan.radius = pixels(state, radius);
    else
        plan.round = {};
    return plan;
}

void placeTitle(const RenderState &state, const TobBox &box, QSize needed, BoxPlan &plan)
{
    const TurnedFrame frame(box);
    const int margin = pixels(state, 16), room = frame.length - 2 * margin;
    if (room <= 0 || needed.height() <= 0)
        return;
    const int length = qMin(room, needed.width());
    const int start = box.Alignment == 1   ? margin
                      : box.Alignment == 2 ? margin + room - length
                      : box.Alignment > 2  ? margin + (room - length) / 2
                                           : 0;
    const int gapStart = start - pixels(state, 2), gap = length + pixels(state, 4);
    plan.title = frame.box(gapStart, 0, gap + pixels(state, 1), needed.height());
    plan.gap = hasFrame(box) ? plan.title : frame.box(gapStart, 0, gap, 0);
    plan.titleSide = frame.degrees() / 90;
}

void fillBox(const TobBox &box, const BoxPlan &plan, Canvas &canvas)
{
    if (box.BrushStyle < 0 || box.BrushStyle > int(BrushStyle::Vertical) || box.BrushStyle == int(BrushStyle::Clear))
        return;
    canvas.setPen({White, 1, PenStyle::Clear});
    canvas.setBrush({box.BrushColor, BrushStyle(box.BrushStyle)});
    const QRect &area = plan.area;
    const int a = plan.radius;
    if (a == 0) {
        canvas.rectangle(area);
    } else {
        canvas.roundedRectangle(area, a, a);
        const int right = area.x() + area.width() - a, bottom = area.y() + area.height() - a;
        const QPoint corners[] = {area.topLeft(), {right, area.y()}, {right, bottom}, {area.x(), bottom}};
        for (int corner = 0; corner < 4; ++corner)
            if (!plan.round[corner])
                canvas.rectangle({corners[corner], QSize(a, a)});
    }
    canvas.setBrush({});
}

// Where the lines of the inner grid lie between two sides of the box; nowhere when it would be too dense. The screen
// shows those that the paper will have room for.
template <class Place>
void divide(const RenderState &state, int length, int sides, int ownDepth, int count, Place &&place)
{
    const int free = length - sides;
    const int dpi = state.DesignMode ? state.MeasureDpi : std::max(state.MeasureDpi, state.RenderDpiY);
    const int printed = int(qint64(free) * dpi / state.RenderDpiY);
    if (count < 2 || printed / count <= 7)
        return;
    int at = sides / 2 - ownDepth / 2;
    for (int i = 1, rest = free % count; i < count; ++i, --rest) {
        at += free / count + (rest > 0 ? 1 : 0);
        place(at);
    }
}

void drawGrid(RenderState &state, const TobBox &box, const BoxPlan &plan, Canvas &canvas)
{
    const auto depth = [&](int side) { return sideDepth(state, plan.sides[side]); };
    const int own = sideDepth(state, box.Grid5);
    const QRect &area = plan.area;
    divide(state, area.height(), depth(0) + depth(2), own, box.Lines, [&](int at) {
        drawRule(state, {area.x(), area.y() + at, area.width(), 0}, box.Grid5, canvas);
    });
    divide(state, area.width(), depth(1) + depth(3), own, box.Columns, [&](int at) {
        drawRule(state, {area.x() + at, area.y(), 0, area.height()}, box.Grid5, canvas);
    });
}

void drawSides(RenderState &state, const BoxPlan &plan, Canvas &canvas)
{
    // The thinnest lines lie just outside the right and bottom edge.
    const auto pen = [&](int side) { return penWidth(state, plan.sides[side].Thickness); };
    const int left = plan.area.x(), right = left + plan.area.width() + (pen(1) == 0 ? 1 : 0);
    const int top = plan.area.y(), bottom = top + plan.area.height() + (pen(2) == 0 ? 1 : 0);
    // The end of a side lies in the arc that it meets.
    const auto cut = [&](int side, int corner) { return plan.round[corner] ? plan.radius - pen(side) / 2 - 1 : 0; };
    const int across[] = {top, right - qMax(1, pen(1)), bottom - qMax(1, pen(2)), left};
    const int firstCorner[] = {0, 1, 3, 0}, lastCorner[] = {1, 2, 2, 3};
    for (int side = 0; side < 4; ++side) {
        const bool level = side % 2 == 0;
        const auto draw = [&](int from, int to) {
            const QRect line =
                level ? QRect(from, across[side], to - from, 0) : QRect(across[side], from, 0, to - from);
            if (from < to)
                drawRule(state, line, plan.sides[side], canvas);
        };
        const int from = (level ? left : top) + cut(side, firstCorner[side]);
        const int to = (level ? right : bottom) - cut(side, lastCorner[side]);
        if (side == plan.titleSide) {
            const int gap = level ? plan.gap.x() : plan.gap.y();
            draw(from, gap);
            draw(gap + (level ? plan.gap.width() : plan.gap.height()), to);
        } else {
            draw(from, to);
        }
    }
    if (plan.radius == 0)
        return;
    const int size = 2 * plan.radius;
    const QPoint corners[] = {{left, top}, {right - size, top}, {right - size, bottom - size}, {left, bottom - size}};
    for (int corner = 0; corner < 4; ++corner) {
        if (!plan.round[corner])
            continue;
        const BoxSide &side = plan.sides[corner];
        DrawArc(state,
                {'S', corners[corner].x(), corners[corner].y(), size, corner, side.Color, side.Style, side.Thickness},
                canvas);
    }
}

void drawTitle(RenderState &state, const TobBox &box, const QRect &place, Canvas &canvas)
{
    TobLabel title;
    static_cast<ObjectFont &>(title) = box;
    title.Rotation = box.Rotation;
    title.Left = place.x();
    title.Top = place.y();
    title.Width = place.width();
    title.Height = place.height();
    title.Alignment = title.VAlignment = 3;
    title.Transparent = box.Transparent;
    title.FillColor = box.FillColor;
    title.BorderColor = box.BorderColor;
    title.Border = box.Border;
    title.Text = box.Title;
    DrawLabel(state, title, canvas);
}

QSize titleSize(const RenderState &state, const TobBox &box)
{
    if (box.Title.isEmpty())
        return {};
    const TextFit fit(state, box);
    const CharCells plain(0, 0, 0);
    int margin = 0;
    if (hasFrame(box)) {
        const int blank = outputLength(fit, plain, u" ");
        margin = 2 * (blank < outputLength(fit, plain, u"A") ? blank : blank / 2);
        // The label keeps half a letter free at both ends, which is more than that for large fonts.
        margin = qMax(margin, outputLength(fit, plain, u"M") - pixels(state, 5));
    }
    return {outputLength(fit, plain, box.Title) + margin, fit.lineHeight};
}

} // namespace

void DrawBox(RenderState &state, const TobBox &box, Canvas &canvas)
{
    if (isSkipped(state, box.Visible))
        return;
    const QSize title = titleSize(state, box);
    BoxPlan plan = planBox(state, box, title.height());
    const auto depth = [&](int side) { return sideDepth(state, plan.sides[side]); };
    const int moved = title.height() / 2;
    if (plan.area.height() < depth(0) + depth(2) + moved || plan.area.width() < depth(1) + depth(3) + moved)
        return;
    placeTitle(state, box, title, plan);
    fillBox(box, plan, canvas);
    drawGrid(state, box, plan, canvas);
    drawSides(state, plan, canvas);
    if (!plan.title.isEmpty())
        drawTitle(state, box, plan.title, canvas);
}
