#pragma once

#include "engine/pagepainter.h"
#include "platform/rounding.h"

// Where things lie on a page, in dots of the canvas. Designs are kept in dots of 96 dpi.
struct PageScale
{
    PageScale(const PageLayout &layout, const PageView &view);

    int x(int design) const { return int(scaleCeil(design, view.dpiX, 96)); }
    int y(int design) const { return int(scaleCeil(design, view.dpiY, 96)); }
    // The job's offset, from 1/10 mm.
    QPoint offset() const;

    // An object in a cell; on a page that is drawn upside down it lies at the opposite corner.
    QRect place(int left, int top, QSize size, QPoint cell) const;
    int rotation(int stored) const;

    const PageLayout &layout;
    const PageView &view;
    const bool isTurned;          // the page is drawn upside down
    int width, height;            // of the page
    int left, right, top, bottom; // its margins
    QSize cell;                   // of a label
};
