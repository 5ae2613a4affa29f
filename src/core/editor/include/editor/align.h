#pragma once

#include "editor/pageeditor.h"

// The twelve ways to align the selected objects, numbered as the alignment palette answers them. "Line" is the page's
// guide, the reference object the one selected first.
enum class Alignment {
    None,
    VerticalLine,
    Left,
    CentreAcross,
    Right,
    CentreOnPageAcross,
    HorizontalLine,
    Top,
    CentreDown,
    Bottom,
    CentreOnPageDown,
    SpaceEquallyAcross,
    SpaceEquallyDown
};

// One or two of them as one step of undo. One that can't be done (no guide, too few objects) changes nothing.
Result<> align(PageEditor &editor, Alignment first, Alignment second = Alignment::None);

// What the items of the alignment dialog stand for, counted from 0.
Alignment horizontalChoice(int item);
Alignment verticalChoice(int item);
