#include "fontdata.h"

#include <QPainterPathStroker>
#include <QTransform>

#include <hb.h>

namespace {

struct Pencil
{
    GlyphOutline *outline;
    QPointF at;
};

void add(void *pencil, GlyphOutline::Kind kind, QPointF a, QPointF b = {}, QPointF c = {})
{
    auto &drawing = *static_cast<Pencil *>(pencil);
    drawing.outline->steps.push_back({kind, {a, b, c}});
    drawing.at = kind == GlyphOutline::Curve ? c : a;
}

hb_draw_funcs_t *pencilFunctions()
{
    hb_draw_funcs_t *functions = hb_draw_funcs_create();
    hb_draw_funcs_set_move_to_func(
        functions,
        [](auto *, void *to, auto *, float x, float y, void *) {
            add(to, GlyphOutline::Move, {x, y});
        },
        nullptr, nullptr);
    hb_draw_funcs_set_line_to_func(
        functions,
        [](auto *, void *to, auto *, float x, float y, void *) {
            add(to, GlyphOutline::Line, {x, y});
        },
        nullptr, nullptr);
    hb_draw_funcs_set_quadratic_to_func(
        functions,
        [](auto *, void *to, auto *, float cx, float cy, float x, float y, void *) {
            const QPointF from = static_cast<Pencil *>(to)->at, control(cx, cy), end(x, y);
            add(to, GlyphOutline::Curve, from + (control - from) * 2 / 3, end + (control - end) * 2 / 3, end);
        },
        nullptr, nullptr);
    hb_draw_funcs_set_cubic_to_func(
        functions,
        [](auto *, void *to, auto *, float ax, float ay, float bx, float by, float x, float y, void *) {
            add(to, GlyphOutline::Curve, {ax, ay}, {bx, by}, {x, y});
        },
        nullptr, nullptr);
    hb_draw_funcs_make_immutable(functions);
    return functions;
}

QPainterPath pathOf(const GlyphOutline &outline)
{
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    outline.addTo(path, {});
    return path;
}

GlyphOutline outlineOf(const QPainterPath &path)
{
    GlyphOutline outline;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element &element = path.elementAt(i);
        if (element.isCurveTo()) {
            outline.steps.push_back(
                {GlyphOutline::Curve, {element, QPointF(path.elementAt(i + 1)), QPointF(path.elementAt(i + 2))}});
            i += 2;
        } else {
            outline.steps.push_back({element.isMoveTo() ? GlyphOutline::Move : GlyphOutline::Line, {element}});
        }
    }
    return outline;
}

double areaOf(const QPainterPath &path)
{
    double area = 0;
    for (const QPolygonF &polygon : path.toSubpathPolygons())
        for (qsizetype i = 0, last = polygon.size() - 1; i <= last; ++i) {
            const QPointF a = polygon[i], b = polygon[i == last ? 0 : i + 1];
            area += a.x() * b.y() - b.x() * a.y();
        }
    return area;
}

// Bold that a family lacks is a line around the plain shape. It must turn the same way, or both would cancel out
// where they overlap.
void embolden(GlyphOutline &outline, int unitsPerEm)
{
    const QPainterPath plain = pathOf(outline);
    if (plain.isEmpty())
        return;
    QPainterPathStroker stroker;
    stroker.setWidth(unitsPerEm / 24.0);
    stroker.setJoinStyle(Qt::MiterJoin);
    QPainterPath edge = stroker.createStroke(plain);
    if ((areaOf(edge) < 0) != (areaOf(plain) < 0))
        edge = edge.toReversed();
    const GlyphOutline added = outlineOf(edge);
    outline.steps.insert(outline.steps.end(), added.steps.begin(), added.steps.end());
}

} // namespace

void GlyphOutline::addTo(QPainterPath &path, const QTransform &place) const
{
    for (const Step &step : steps) {
        if (step.kind == Move) {
            path.closeSubpath();
            path.moveTo(place.map(step.points[0]));
        } else if (step.kind == Line)
            path.lineTo(place.map(step.points[0]));
        else
            path.cubicTo(place.map(step.points[0]), place.map(step.points[1]), place.map(step.points[2]));
    }
    path.closeSubpath();
}

const std::array<GlyphOutline, 256> &FontFace::Data::outlines() const
{
    std::call_once(outlined, [this] {
        hb_draw_funcs_t *functions = pencilFunctions();
        for (size_t byte = 0; byte < 256; ++byte) {
            Pencil pencil{&drawn[byte], {}};
            hb_font_get_glyph_shape(font, glyphs[byte], functions, &pencil);
            if (boldAdded)
                embolden(drawn[byte], unitsPerEm);
            if (italicAdded)
                for (GlyphOutline::Step &step : drawn[byte].steps)
                    for (QPointF &point : step.points)
                        point.rx() += point.y() * 0.2126; // 12 degrees
        }
        hb_draw_funcs_destroy(functions);
    });
    return drawn;
}
