#include "editor/spacing.h"

#include "creating.h"

#include <algorithm>

namespace {

constexpr int AnchorStep = 6;

struct Place
{
    QPoint at;
    int width = -1; // of a column between two anchors
};

std::vector<Place> placesFor(const PageEditor &editor, const FieldSpacing &spacing, qsizetype count)
{
    const PageGeometry &page = editor.page().x;
    const QList<int> &anchors = editor.settings.AnchorList;
    const int bottom = page.height - page.bottomMargin, right = page.width - page.rightMargin;
    const bool inColumns = spacing.kind == FieldSpacing::AtAnchors && !anchors.isEmpty();
    int x = spacing.start.x(), y = spacing.start.y();
    const auto nextRow = [&] { // what has no place any more piles up on the last row
        if (y + 2 * spacing.vertical < bottom)
            y += spacing.vertical;
    };

    std::vector<Place> places;
    for (qsizetype i = 0; i < count; ++i) {
        if (inColumns) {
            const qsizetype column = i % anchors.size();
            if (i > 0 && column == 0)
                nextRow();
            const bool isLast = column + 1 == anchors.size();
            places.push_back({{anchors[column], y}, isLast ? -1 : anchors[column + 1] - anchors[column]});
            continue;
        }
        places.push_back({{x, y}});
        if (spacing.kind != FieldSpacing::Horizontal)
            nextRow();
        else if (x + spacing.horizontal + 16 < right)
            x += spacing.horizontal;
    }
    return places;
}

void place(const PageEditor &editor, ObjectRecord &object, const Place &place)
{
    object.left = std::max(place.at.x(), editor.page().x.leftMargin);
    object.top = std::max(place.at.y(), editor.page().x.topMargin);
    if (place.width >= 0 && object.autoSize == 'N')
        object.width = place.width;
}

int fontHeight(const PageEditor &editor, const ObjectRecord &font)
{
    return std::max(4, plainTextSize(editor, font, QStringLiteral("X")).height());
}

FieldSpacing lastSpacing(const PageEditor &editor, const ObjectRecord &font, QPoint start)
{
    const DesignerSettings &settings = editor.settings;
    const int height = fontHeight(editor, font);
    return {.kind = settings.SpacingKind,
            .vertical = settings.SpacingVertical < 0 ? height : settings.SpacingVertical,
            .horizontal = settings.SpacingHorizontal < 0 ? 96 : settings.SpacingHorizontal,
            .start = start,
            .fontHeight = height};
}

} // namespace

Result<FieldSpacing> spacingOfSelected(PageEditor &editor)
{
    const auto objects = editor.selectedObjects();
    if (objects.size() < 2 || editor.project.Saving)
        return Error::givenUp();
    const QPoint start(objects[0]->left, objects[0]->top);
    const auto offset = [&](const ObjectRecord *object) { return QPoint(object->left, object->top) - start; };
    const QPoint second = offset(objects[1]);

    DesignerSettings &settings = editor.settings;
    if (second.x() > second.y() && settings.AnchorList.size() > 1) {
        // A row of columns: the first object below it tells the distance of the rows.
        settings.SpacingKind = FieldSpacing::AtAnchors;
        const auto below = std::find_if(objects.begin() + 2, objects.end(), [&](const ObjectRecord *object) {
            return offset(object).x() < offset(object).y();
        });
        const int distance = offset(below == objects.end() ? objects.back() : *below).y();
        settings.SpacingVertical = distance > 0 ? distance : -1;
    } else if (second.x() > second.y()) {
        if (second.x() > 1) {
            settings.SpacingKind = FieldSpacing::Horizontal;
            settings.SpacingHorizontal = second.x();
            if (second.y() > 1)
                settings.SpacingVertical = second.y();
        }
    } else if (second.y() > 1) {
        settings.SpacingKind = FieldSpacing::Vertical;
        settings.SpacingVertical = second.y();
        if (second.x() > 1)
            settings.SpacingHorizontal = second.x();
    }
    return lastSpacing(editor, *objects[0], start);
}

FieldSpacing spacingForFields(const PageEditor &editor, QPoint at)
{
    return lastSpacing(editor, objectPreferences(ObjectKind::Edit), at);
}

Result<> ApplySpacing(PageEditor &editor, const FieldSpacing &spacing, char undoKind)
{
    const auto places = placesFor(editor, spacing, editor.selection().size());
    const auto boxOf = [](const ObjectRecord &object) {
        return QRect(object.left, object.top, object.width, object.height);
    };
    size_t next = 0;
    bool changes = false;
    for (const ObjectRecord *object : editor.selectedObjects()) {
        ObjectRecord placed = *object;
        place(editor, placed, places[next++]);
        changes = changes || boxOf(placed) != boxOf(*object);
    }
    if (!changes) // what was done before can still be undone
        return {};
    next = 0;
    return editor.changeSelected(undoKind, [&](ObjectRecord &object) { place(editor, object, places[next++]); });
}

Result<> PlaceFields(PageEditor &editor, const FieldSpacing &spacing, const QList<int> &fields)
{
    const auto places = placesFor(editor, spacing, fields.size());
    QList<int> selected = editor.selection();
    for (qsizetype i = 0; i < fields.size(); ++i) {
        auto object = newEdit(editor, places[size_t(i)].at, fields[i]);
        if (!object)
            return object.error();
        place(editor, *object, places[size_t(i)]);
        const auto code = editor.insert(*object);
        if (!code)
            return code.error();
        selected.append(*code);
        editor.select(selected);
    }
    return {};
}

Result<> rememberSpacing(PageEditor &editor, const FieldSpacing &spacing)
{
    editor.settings.SpacingKind = spacing.kind;
    editor.settings.SpacingVertical = spacing.vertical;
    editor.settings.SpacingHorizontal = spacing.horizontal;
    return editor.settings.saveSpacing();
}

int shownAnchor(const PageEditor &editor, int anchor)
{
    return (editor.settings.AnchorList[anchor] + AnchorStep - 1) / AnchorStep * AnchorStep;
}

std::pair<int, int> anchorLimits(const PageEditor &editor, int anchor)
{
    const PageGeometry &x = editor.page().x;
    const int first = x.leftMargin + 1, last = x.leftMargin + x.formWidth - 1;
    return {anchor > 0 ? shownAnchor(editor, anchor - 1) + AnchorStep
                       : (first + AnchorStep - 1) / AnchorStep * AnchorStep,
            anchor + 1 < editor.settings.AnchorList.size() ? shownAnchor(editor, anchor + 1) - AnchorStep
                                                           : last / AnchorStep * AnchorStep};
}

Result<> moveAnchor(PageEditor &editor, int anchor, int to)
{
    QList<int> &anchors = editor.settings.AnchorList;
    if (anchor < 0 || anchor >= anchors.size())
        return {};
    const auto [lowest, highest] = anchorLimits(editor, anchor);
    anchors[anchor] = std::min(std::max(to, lowest), highest);
    editor.tell(PageChange::Page);
    return editor.settings.saveAnchors();
}
