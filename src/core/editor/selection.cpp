#include "editor/selection.h"

#include "render/renderers.h"

#include <algorithm>
#include <ranges>

namespace {

bool isFrameOnly(const ObjectRecord &object)
{
    return object.type == ObjectKind::Box && object.brushStyle == 1 && object.boxLines * object.boxColumns == 1;
}

// Edges count, so a rectangle is one dot larger here than Qt takes it.
bool touch(const QRect &a, const QRect &b)
{
    return a.x() + a.width() >= b.x() && a.y() + a.height() >= b.y() && a.x() <= b.x() + b.width() &&
           a.y() <= b.y() + b.height();
}

} // namespace

QList<QRect> GetObjectRects(const PageEditor &editor, const ObjectRecord &object)
{
    const int left = object.left, top = object.top, width = object.width, height = object.height;
    if (!isFrameOnly(object))
        return {{left, top, width, height}};
    std::array<int, 4> thickness;
    for (size_t side = 0; side < 4; ++side)
        thickness[side] = lineDots(object.lines[side].height, 96);
    if (!object.text.isEmpty()) {
        RenderState state;
        state.MeasureDpi = editor.projectRecord().resolution;
        const ObjectFont font{.FontName = object.fontName,
                              .FontSize = object.fontSize,
                              .Bold = object.fontBold,
                              .Italic = object.fontItalic};
        const size_t side = object.rotation == 0 ? 0 : object.rotation == 90 ? 1 : object.rotation == 180 ? 2 : 3;
        thickness[side] = MeasureText(state, font, u"X").height();
    }
    return {{left, top, width, thickness[0]},
            {left + width - thickness[1], top, thickness[1], height},
            {left, top + height - thickness[2], width, thickness[2]},
            {left, top, thickness[3], height}};
}

int HitTest(const PageEditor &editor, QPoint at)
{
    constexpr int Near = 3;
    const QRect around(at.x() - Near, at.y() - Near, 2 * Near, 2 * Near);
    for (const ObjectRecord &object : std::views::reverse(editor.objects()))
        if (touch({object.left, object.top, object.width, object.height}, around) &&
            std::ranges::any_of(GetObjectRects(editor, object), [&](const QRect &part) { return touch(part, around); }))
            return object.code;
    return 0;
}

QList<int> objectsInBand(const PageEditor &editor, QPoint from, QPoint to)
{
    const QRect band(std::min(from.x(), to.x()), std::min(from.y(), to.y()), std::abs(to.x() - from.x()),
                     std::abs(to.y() - from.y()));
    QList<int> codes;
    for (const ObjectRecord &object : editor.objects())
        if (touch({object.left, object.top, object.width, object.height}, band) &&
            std::ranges::any_of(GetObjectRects(editor, object), [&](const QRect &part) { return touch(part, band); }))
            codes.append(object.code);
    return codes;
}

void selectNeighbour(PageEditor &editor, bool above)
{
    const std::vector<ObjectRecord> &objects = editor.objects();
    if (objects.empty())
        return;
    const ObjectRecord *reference = editor.reference();
    const int count = int(objects.size());
    const int place = reference ? int(reference - objects.data()) + (above ? 1 : -1) : 0;
    editor.select({objects[size_t((place + count) % count)].code});
}

void selectInDrawingOrder(PageEditor &editor, const QList<int> &codes)
{
    QList<int> ordered;
    for (const ObjectRecord &object : editor.objects())
        if (codes.contains(object.code))
            ordered.append(object.code);
    editor.select(ordered);
}

QString objectListName(const ObjectRecord &object)
{
    const QString name = object.description.trimmed();
    return object.field ? QStringLiteral("%1 (%2)").arg(name, object.fieldName.trimmed()) : name;
}

bool isInForm(const PageEditor &editor, QPoint at)
{
    return movedIntoForm(editor, at) == at;
}

QPoint movedIntoForm(const PageEditor &editor, QPoint at)
{
    const PageGeometry &x = editor.page().x;
    return {std::clamp(at.x(), x.formLeft, x.formLeft + std::max(x.formWidth, 0)),
            std::clamp(at.y(), x.formTop, x.formTop + std::max(x.formHeight, 0))};
}
