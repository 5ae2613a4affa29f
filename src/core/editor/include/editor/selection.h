#pragma once

#include "editor/pageeditor.h"

#include <QRect>

// Which objects are meant: by the mouse, by a band, by keys, by a list. Points are 1/96 inch of the page.

// Where an object can be touched: its box, and of a box that is nothing but a frame its four sides.
QList<QRect> GetObjectRects(const PageEditor &editor, const ObjectRecord &object);

// The topmost object at a point or up to 3 dots beside it; 0 when there is none.
int HitTest(const PageEditor &editor, QPoint at);

// What a band touches, in drawing order. The corners may lie in any order.
QList<int> objectsInBand(const PageEditor &editor, QPoint from, QPoint to);

// The object above or below the one selected first, round and round; the lowest one when none is selected.
void selectNeighbour(PageEditor &editor, bool above);

// Chosen from a list: they are selected in their drawing order, however they were chosen.
void selectInDrawingOrder(PageEditor &editor, const QList<int> &codes);

// "Edit1 (NOME)": an object in a list, with the field it shows.
QString objectListName(const ObjectRecord &object);

// The inside of the first label cell with its edges, in which objects are placed and moved.
bool isInForm(const PageEditor &editor, QPoint at);
QPoint movedIntoForm(const PageEditor &editor, QPoint at);
