#pragma once

#include "editor/pageeditor.h"

// To the nearest point of the visible grid, which counts from the corner of the page; halves go towards it. An object
// stays inside the margins, though they lie beside the grid.
void SnapToGrid(const PageEditor &editor, ObjectRecord &object);
Result<> alignToGrid(PageEditor &editor); // the selected objects
