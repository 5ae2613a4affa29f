#pragma once

#include "render/renderers.h"

#include <functional>

// One object in the middle of a cell of 180 x 180 units of 1/96 inch, turned by quarters.
struct SheetObject
{
    const char *name;
    QSize size; // before it is turned
    std::function<void(RenderState &, const QRect &place, QSize layout, int rotation, Canvas &)> draw;
    bool turns = true; // looks the same when the sheet is turned as far as the object
};

const QList<SheetObject> &sheetObjects();

inline constexpr int SheetCell = 180, SheetRows = 6;
int sheetPages();
QSize sheetSize(int dpi);
// A row for each object, a column for each quarter turn.
void drawSheet(int page, int dpi, Canvas &canvas);
// A single cell whose top left corner is the canvas's.
void drawSheetObject(const SheetObject &object, int rotation, int dpi, Canvas &canvas);
