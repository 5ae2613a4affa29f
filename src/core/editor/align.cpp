#include "editor/align.h"

#include "platform/rounding.h"

#include <algorithm>
#include <climits>

namespace {

// Every rule is the same across and down.
struct Axis
{
    int ObjectRecord::*start, ObjectRecord::*length;
    int margin, cell, guide;
};

struct Span
{
    int start = INT_MAX, end = INT_MIN;
};

Result<> spaceEqually(PageEditor &editor, const Axis &axis)
{
    std::vector<const ObjectRecord *> objects = editor.selectedObjects();
    const int count = int(objects.size());
    if (count < 3)
        return {};
    std::ranges::stable_sort(objects, {},
                             [&](const ObjectRecord *object) { return std::pair(object->*axis.start, object->order); });
    const int first = objects.front()->*axis.start, last = objects.back()->*axis.start;
    const int step = int(scaleFloor(last - first, 1, count - 1));
    QList<int> codes;
    for (const ObjectRecord *object : objects)
        codes.append(object->code);
    int next = first;
    return editor.change(codes, UndoJournal::Moved, [&](ObjectRecord &object) {
        object.*axis.start = next;
        next += step;
    });
}

// As one block, which keeps its shape but for objects that meet the margin.
Result<> moveBlock(PageEditor &editor, const Axis &axis, int by)
{
    return editor.changeSelected(UndoJournal::Moved, [&](ObjectRecord &object) {
        object.*axis.start = std::max(object.*axis.start + by, axis.margin);
    });
}

Result<> alignOnce(PageEditor &editor, Alignment alignment)
{
    const ObjectRecord *found = editor.reference();
    if (!found || alignment == Alignment::None)
        return {};
    const ObjectRecord reference = *found;
    const PageRecord page = editor.page();
    const QSize cell = editor.cell();
    const bool across = alignment < Alignment::HorizontalLine || alignment == Alignment::SpaceEquallyAcross;
    const Axis axis =
        across ? Axis{&ObjectRecord::left, &ObjectRecord::width, page.x.leftMargin, cell.width(), page.lineHor}
               : Axis{&ObjectRecord::top, &ObjectRecord::height, page.x.topMargin, cell.height(), page.lineVer};
    Span span;
    for (const ObjectRecord *object : editor.selectedObjects()) {
        span.start = std::min(span.start, object->*axis.start);
        span.end = std::max(span.end, object->*axis.start + object->*axis.length);
    }

    switch (alignment) {
    case Alignment::SpaceEquallyAcross:
    case Alignment::SpaceEquallyDown:
        return spaceEqually(editor, axis);
    case Alignment::VerticalLine:
    case Alignment::HorizontalLine:
        return axis.guide == -1 ? Result<>() : moveBlock(editor, axis, axis.guide - span.start);
    case Alignment::CentreOnPageAcross:
    case Alignment::CentreOnPageDown: {
        const qint64 centred = roundHalfEven((axis.margin + axis.cell + span.start - span.end) * 0.5);
        return moveBlock(editor, axis, int(centred) - span.start);
    }
    default:
        break;
    }
    return editor.change(editor.selection().sliced(1), UndoJournal::Moved, [&](ObjectRecord &object) {
        const int start = reference.*axis.start, spare = reference.*axis.length - object.*axis.length;
        int place = start;
        if (alignment == Alignment::Right || alignment == Alignment::Bottom)
            place = start + spare;
        else if (alignment == Alignment::CentreAcross || alignment == Alignment::CentreDown)
            place = start + int(roundHalfEven(spare * 0.5));
        object.*axis.start = std::max(place, axis.margin);
    });
}

} // namespace

Result<> align(PageEditor &editor, Alignment first, Alignment second)
{
    if (editor.project.Saving)
        return Error::givenUp();
    const PageEditor::Step together(editor);
    editor.beginUndo(UndoJournal::Moved);
    if (auto done = alignOnce(editor, first); !done)
        return done;
    return alignOnce(editor, second);
}

Alignment horizontalChoice(int item)
{
    return item == 6 ? Alignment::SpaceEquallyAcross : Alignment(item);
}

Alignment verticalChoice(int item)
{
    if (item == 0)
        return Alignment::None;
    return item == 6 ? Alignment::SpaceEquallyDown : Alignment(item + 5);
}
