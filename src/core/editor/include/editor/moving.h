#pragma once

#include "editor/pageeditor.h"

#include <QRect>

#include <array>

// The arithmetic of moving and resizing with the mouse and with keys. A gesture keeps one of the outlines, hands it
// the pointer and draws the rectangle; the objects change when it is committed. Positions are 1/96 inch of the page.

// The selected objects as one block. It moves in whole steps of the grid and stops at the left and top of the form.
class MovedOutline
{
public:
    MovedOutline(const PageEditor &editor, QPoint pressed);

    const QRect &rect() const { return outline; }
    bool moveTo(QPoint pointer); // whether it moved
    Result<> commit(PageEditor &editor) const;

private:
    struct Axis // the same across and down
    {
        int step = 6, formStart = 0;
        int anchor = 0, last = 0, lowestAnchor = 0;
        int start = 0; // of the outline
        int snapped(int pointer) const;
    };
    QRect outline;
    Axis across, down;
    QPoint begin;
};

// The handles around an object, in reading order.
enum Handle { TopLeft, TopMiddle, TopRight, MiddleLeft, MiddleRight, BottomLeft, BottomMiddle, BottomRight };
std::array<QPoint, 8> handlePoints(const ObjectRecord &object, int inset = 0);
// Those that a point takes hold of: several on a small object.
QList<Handle> handlesAt(const PageEditor &editor, const ObjectRecord &object, QPoint at);

// One object whose edges follow the pointer. Barcodes change across their bars only, pictures of a list not at all.
class ResizedOutline
{
public:
    ResizedOutline(const PageEditor &editor, const ObjectRecord &object, const QList<Handle> &held);

    const QRect &rect() const { return outline; }
    void moveTo(QPoint pointer);
    Result<> commit(PageEditor &editor) const;

private:
    QRect outline;
    QList<Handle> held;
    int code, step;
    bool across, down; // what may change
};

// Keys. To the left and up the block stops at the margins of the page.
Result<> moveSelected(PageEditor &editor, QPoint by);
Result<> resizeSelected(PageEditor &editor, int width, int height); // by one dot wider (1, 0), lower (0, -1) ...

// Numbers that somebody typed: each selected object takes them, but for the length of a barcode and the size of
// pictures from a list.
enum class BoxEdge { Left, Top, Width, Height };
bool canChange(const ObjectRecord &object, BoxEdge edge);
Result<> setSelected(PageEditor &editor, BoxEdge edge, int to);
