#pragma once

#include "engine/pagepainter.h"

// Draws a page as its designer sees it: upright, at the resolution of the canvas, hidden objects included, with what
// stands in for the data. Charts show their sample rows, expressions their names, barcodes a sample value.
class DesignPainter
{
public:
    DesignPainter(const ProjectLayout &layout, int page, Canvas &canvas, PictureFiles &pictures);
    ~DesignPainter();

    // Answers the size that the object takes and is stored with, in 1/96 inch on every canvas: that of its text when it
    // sizes itself, that of its symbol for barcodes, that of its picture for one from a list.
    QSize DrawObject(const ObjectLayout &object);
    void DrawObjects(); // all of the page, from bottom to top

private:
    struct Private;
    std::unique_ptr<Private> d;
};
