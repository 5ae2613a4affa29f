#pragma once

#include "pagegeometry.h"

struct RenderState;

// What a page shows beside its objects.
void DrawLabelGrid(const PageScale &scale, Canvas &canvas); // the lines between the cells
void DrawPageFrame(const PageScale &scale, Canvas &canvas);
// A screen cuts what reaches into the right and bottom margins, as the printer will.
void ClearMargins(const PageScale &scale, Canvas &canvas);
// Over a cancelled page, as large as its form allows.
void DrawCancelledStamp(const PageScale &scale, QPoint cell, RenderState &render, Canvas &canvas);
