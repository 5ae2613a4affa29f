#include "editor/style.h"

#include <algorithm>
#include <climits>

namespace {

// The sides and corners of a box go round with it: each takes what stood so many quarter turns before.
void turnBox(ObjectRecord &box, int quarters)
{
    const std::array<char ObjectRecord::*, 4> corners{&ObjectRecord::boxRoundLU, &ObjectRecord::boxRoundRU,
                                                      &ObjectRecord::boxRoundRD, &ObjectRecord::boxRoundLD};
    const ObjectRecord before = box;
    for (size_t i = 0; i < 4; ++i) {
        const size_t from = (i + 4 - size_t(quarters)) % 4;
        box.*corners[i] = before.*corners[from];
        box.lines[i] = before.lines[from];
    }
    if (quarters % 2)
        std::swap(box.boxColumns, box.boxLines);
}

int turnedDirection(int direction)
{
    constexpr int turned[] = {1, 0, 3};
    return direction >= 0 && direction < 3 ? turned[direction] : 2;
}

} // namespace

Result<> rotate(PageEditor &editor, int angle)
{
    int left = INT_MAX, top = INT_MAX, right = 0, bottom = 0;
    for (const ObjectRecord *object : editor.selectedObjects()) {
        left = std::min(left, object->left);
        top = std::min(top, object->top);
        right = std::max(right, object->left + object->width);
        bottom = std::max(bottom, object->top + object->height);
    }
    return editor.changeSelected(0, [&](ObjectRecord &object) {
        const int before = object.rotation;
        object.rotation = angle;
        if (before % 90 != 0 || before < 0 || before > 270)
            return;
        const int quarters = (angle - before + 360) / 90 % 4;
        const int fromRight = right - (object.left + object.width), fromBottom = bottom - (object.top + object.height);
        const int fromLeft = object.left - left, fromTop = object.top - top;
        if (quarters == 1) {
            object.left = left + fromBottom;
            object.top = top + fromLeft;
        } else if (quarters == 2) {
            object.left = left + fromRight;
            object.top = top + fromBottom;
        } else if (quarters == 3) {
            object.left = left + fromTop;
            object.top = top + fromRight;
        }
        if (quarters % 2) {
            std::swap(object.width, object.height);
            if (object.type == ObjectKind::Line)
                object.lineDirection = turnedDirection(object.lineDirection);
        }
        if (object.type == ObjectKind::Box && quarters)
            turnBox(object, quarters);
    });
}
