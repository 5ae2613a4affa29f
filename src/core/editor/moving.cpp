/*
 * Works out where objects go when they are dragged, resized, nudged by keys or given typed
 * numbers. The two outline classes copy what they need at the start of a gesture, change only
 * their own rectangle while the pointer moves, and write to the page in commit. The functions for
 * keys and typed numbers change the selected objects at once. All changes go through PageEditor,
 * which keeps the undo journal, and hasFixedLength decides throughout which sides may be resized.
 */
#include "editor/moving.h"

#include "editor/guides.h"
#include "render/barcode.h"

#include <algorithm>

namespace {

QRect boxOf(const ObjectRecord &object)
{
    return {object.left, object.top, object.width, object.height};
}

// Of the selected objects; QRect's own union leaves out lines without a width.
QRect selectedBox(const PageEditor &editor)
{
    const auto objects = editor.selectedObjects();
    // Without this the extreme starting values would be subtracted from each other and overflow.
    if (objects.empty())
        return {};
    int left = INT_MAX, top = INT_MAX, right = INT_MIN, bottom = INT_MIN;
    for (const ObjectRecord *object : objects) {
        left = std::min(left, object->left);
        top = std::min(top, object->top);
        right = std::max(right, object->left + object->width);
        bottom = std::max(bottom, object->top + object->height);
    }
    return {left, top, right - left, bottom - top};
}

// A barcode's length follows from its value.
bool hasFixedLength(const ObjectRecord &object, bool across)
{
    const bool upright = object.rotation == 0 || object.rotation == 180;
    return object.type == ObjectKind::VarImage || (object.type == ObjectKind::BarCode && upright == across);
}

} // namespace

MovedOutline::MovedOutline(const PageEditor &editor, QPoint pressed) : outline(selectedBox(editor))
{
    const PageGeometry &x = editor.page().x;
    const int step = gridStep(editor.projectRecord());
    const auto axis = [step](int start, int formStart, int pressedAt) {
        // How far the block lies off the grid that begins at the form's edge. With step 6, start
        // 20 and form 9 it is 2 - 3 = -1, made 5. The block keeps this offset, so the furthest
        // left it can go is 9 + 5 = 14; pressed at 25, that is the anchor 19.
        int offset = start % step - formStart % step;
        if (offset < 0)
            offset += step;
        return Axis{step, formStart, pressedAt, pressedAt, pressedAt - start + formStart + offset, start};
    };
    across = axis(outline.x(), x.formLeft, pressed.x());
    down = axis(outline.y(), x.formTop, pressed.y());
    begin = outline.topLeft();
}

// Answers the pointer position that the block should follow, a whole number of steps from the
// anchor. To the right a step is taken at once, to the left only when it is complete: with step 6
// and the anchor at 25, pointer 26 gives 31, and after that 26 to 31 change nothing, while 25
// leads back. A position that would put the block before the form's edge gives the lowest anchor
// instead.
int MovedOutline::Axis::snapped(int pointer) const
{
    const int by = pointer - last;
    const int to = by > 0 ? anchor + by - by % step + step : anchor + by - by % step;
    return to < formStart + anchor - start ? lowestAnchor : to;
}

bool MovedOutline::moveTo(QPoint pointer)
{
    const int x = across.snapped(pointer.x()), y = down.snapped(pointer.y());
    bool moved = false;
    // Each axis moves by itself, so the block can slide along one edge of the form while the other
    // axis is stopped.
    for (const auto &[axis, to] : {std::pair(&across, x), std::pair(&down, y)}) {
        if (std::abs(to - axis->anchor) < axis->step)
            continue;
        axis->start += to - axis->anchor;
        axis->anchor = to;
        moved = true;
    }
    if (!moved)
        return false;
    across.last = x;
    down.last = y;
    outline.moveTo(across.start, down.start);
    return true;
}

Result<> MovedOutline::commit(PageEditor &editor) const
{
    const QPoint by = outline.topLeft() - begin;
    // Only a single object that stayed in place is passed over; several are posted even with a
    // shift of zero.
    if (editor.selection().size() < 2 && by.isNull())
        return {};
    return editor.changeSelected(UndoJournal::Moved, [by](ObjectRecord &object) {
        object.left += by.x();
        object.top += by.y();
    });
}

// With the last bars of a barcode, which reads in the direction of its rotation.
static QRect shownBox(const ObjectRecord &object)
{
    const QString type = object.type == ObjectKind::BarCodeBank ? QStringLiteral("I25") : object.barcodeType;
    const bool isBarcode = object.type == ObjectKind::BarCodeBank || object.type == ObjectKind::BarCode;
    const int more = isBarcode ? BarcodeOverhang(type) : 0;
    switch (object.rotation) {
    case 90:
        return boxOf(object).adjusted(0, 0, 0, more);
    case 180:
        return boxOf(object).adjusted(-more, 0, 0, 0);
    case 270:
        return boxOf(object).adjusted(0, -more, 0, 0);
    default:
        return boxOf(object).adjusted(0, 0, more, 0);
    }
}

// The order must be that of Handle, since handlesAt turns the index into one. The far sides are
// counted as position plus size, because QRect::right() and bottom() lie one less. An inset draws
// in the corners and sides but leaves the middles where they are.
std::array<QPoint, 8> handlePoints(const ObjectRecord &object, int inset)
{
    const QRect box = shownBox(object);
    const int left = box.x() + inset, top = box.y() + inset;
    const int right = box.x() + box.width() - inset, bottom = box.y() + box.height() - inset;
    const int middle = box.x() + box.width() / 2, centre = box.y() + box.height() / 2;
    return {{{left, top},
             {middle, top},
             {right, top},
             {left, centre},
             {right, centre},
             {left, bottom},
             {middle, bottom},
             {right, bottom}}};
}

QList<Handle> handlesAt(const PageEditor &editor, const ObjectRecord &object, QPoint at)
{
    const int step = gridStep(editor.projectRecord());
    const auto points = handlePoints(object);
    QList<Handle> found;
    // A handle reaches half a step to each side: with step 6, from 3 before its point to 3 behind
    // it. On an object 4 wide the left, middle and right ones overlap.
    for (size_t i = 0; i < points.size(); ++i)
        if (const QPoint from = at - points[i] + QPoint(step / 2, step / 2);
            from.x() >= 0 && from.x() <= step && from.y() >= 0 && from.y() <= step)
            found.append(Handle(i));
    return found;
}

ResizedOutline::ResizedOutline(const PageEditor &editor, const ObjectRecord &object, const QList<Handle> &held)
    : outline(boxOf(object)), held(held), code(object.code), step(gridStep(editor.projectRecord())),
      across(!hasFixedLength(object, true)), down(!hasFixedLength(object, false))
{
}

void ResizedOutline::moveTo(QPoint pointer)
{
    // An edge that is drawn towards the opposite one stops before it.
    const auto nearEdge = [this](int pointer, int &start, int &length) {
        if (pointer > start && pointer >= start + length - step)
            return;
        length += start - pointer;
        start = pointer;
    };
    // The start stays: with start 10 and step 6, pointer 17 gives length 7, while 16 is ignored.
    const auto farEdge = [this](int pointer, int start, int &length) {
        if (pointer > start + step)
            length = pointer - start;
    };
    int left = outline.x(), top = outline.y(), width = outline.width(), height = outline.height();
    // Several handles may be held, and each works on what the one before it left. The comparisons
    // with TopRight and BottomLeft rely on the reading order of Handle: the first three are at the
    // top, the last three at the bottom.
    for (const Handle handle : held) {
        const bool atLeft = handle == TopLeft || handle == MiddleLeft || handle == BottomLeft;
        const bool atRight = handle == TopRight || handle == MiddleRight || handle == BottomRight;
        if (across && atLeft)
            nearEdge(pointer.x(), left, width);
        if (down && handle <= TopRight)
            nearEdge(pointer.y(), top, height);
        if (across && atRight)
            farEdge(pointer.x(), left, width);
        if (down && handle >= BottomLeft)
            farEdge(pointer.y(), top, height);
    }
    outline = {left, top, width, height};
}

Result<> ResizedOutline::commit(PageEditor &editor) const
{
    const ObjectRecord *object = editor.object(code);
    if (!object)
        return {};
    // A copy, since the object's pointer holds only until the next change and the size is compared
    // after the move.
    const QRect before = boxOf(*object);
    // Dragging a left or top edge changes both place and size, in two changes of different kinds;
    // this makes them one step of undo.
    const PageEditor::Step together(editor);
    if (before.topLeft() != outline.topLeft()) {
        auto moved = editor.change({code}, UndoJournal::Moved, [this](ObjectRecord &changed) {
            changed.left = outline.x();
            changed.top = outline.y();
        });
        if (!moved)
            return moved;
    }
    if (before.size() == outline.size())
        return {};
    return editor.change({code}, UndoJournal::Resized, [this](ObjectRecord &changed) {
        changed.width = outline.width();
        changed.height = outline.height();
    });
}

Result<> moveSelected(PageEditor &editor, QPoint by)
{
    if (editor.project.Saving)
        return Error::givenUp();
    const QRect box = selectedBox(editor);
    const PageGeometry &x = editor.page().x;
    // Limits steps to the left and up only. From 20 with the margin at 15, -10 becomes -5. A block
    // that already lies beyond the margin, say at 10, stays there and isn't pushed back in.
    const auto limited = [](int by, int start, int margin) {
        return by < 0 ? std::min(0, std::max(by, margin - start)) : by;
    };
    by = {limited(by.x(), box.x(), x.leftMargin), limited(by.y(), box.y(), x.topMargin)};
    // A key that moves nothing still drops the journal of earlier moves.
    if (editor.selection().isEmpty() || by.isNull()) {
        editor.forgetUndo(UndoJournal::Moved);
        return {};
    }
    return editor.changeSelected(UndoJournal::Moved, [by](ObjectRecord &object) {
        object.left += by.x();
        object.top += by.y();
    });
}

Result<> resizeSelected(PageEditor &editor, int width, int height)
{
    QList<int> codes;
    // One direction at a time: a width other than 0 means across. An object that would get a
    // negative size is left out while the others change; 0 is still allowed.
    for (const ObjectRecord *object : editor.selectedObjects())
        if (!hasFixedLength(*object, width != 0) && object->width + width >= 0 && object->height + height >= 0)
            codes.append(object->code);
    if (codes.isEmpty() && editor.selection().size() < 2)
        return {};
    // Kind 0: nothing goes into the undo journal here, unlike resizing with the mouse.
    return editor.change(codes, 0, [=](ObjectRecord &object) {
        object.width += width;
        object.height += height;
    });
}

bool canChange(const ObjectRecord &object, BoxEdge edge)
{
    return edge == BoxEdge::Left || edge == BoxEdge::Top || !hasFixedLength(object, edge == BoxEdge::Width);
}

Result<> setSelected(PageEditor &editor, BoxEdge edge, int to)
{
    // This table and the limits below are indexed by BoxEdge and must keep its order.
    static constexpr int ObjectRecord::*numbers[] = {&ObjectRecord::left, &ObjectRecord::top, &ObjectRecord::width,
                                                     &ObjectRecord::height};
    const PageGeometry &x = editor.page().x;
    const int least[] = {x.leftMargin, x.topMargin, 0, 0};
    QList<int> codes;
    for (const ObjectRecord *object : editor.selectedObjects())
        if (canChange(*object, edge))
            codes.append(object->code);
    const bool moves = edge == BoxEdge::Left || edge == BoxEdge::Top;
    // Too small a number is raised, not refused: left 3 with a margin of 10 becomes 10, and width
    // -5 becomes 0.
    return editor.change(codes, moves ? UndoJournal::Moved : UndoJournal::Resized,
                         [&](ObjectRecord &object) { object.*numbers[int(edge)] = std::max(to, least[int(edge)]); });
}
