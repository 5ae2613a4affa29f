#pragma once

#include "platform/imagecanvas.h"
#include "render/drawingrecords.h"
#include "turnedframe.h"

// The text of a label as a bitmap, for page masks that a printer keeps: they hold no fonts. Everywhere else text is
// drawn as text, and nothing of this is made.
class LabelBitmap
{
public:
    LabelBitmap(const TobLabel &label, Canvas &page)
        : place(label.Left, label.Top, label.Width + 1, label.Height + 1), page(page), image(whiteImage(place.size())),
          inner(image, page.dpiX(), page.dpiY())
    {
        inner.setTextStyle(page.currentTextStyle());
    }
    // White leaves the page as it is.
    ~LabelBitmap()
    {
        page.setMode(DrawMode::And);
        page.picture(place, Picture(image));
        page.setMode(DrawMode::Copy);
    }
    Canvas &canvas() { return inner; }

private:
    static QImage whiteImage(QSize size)
    {
        QImage image(size, QImage::Format_RGB32);
        image.fill(Qt::white);
        return image;
    }

    QRect place;
    Canvas &page;
    QImage image;
    ImageCanvas inner;
};

// Has the text of a label drawn, where it belongs for this run: the work gets the label's frame and the canvas.
template <class Work> void drawText(const RenderState &state, const TobLabel &label, Canvas &canvas, Work &&work)
{
    if (label.Width < 1 || label.Height < 1)
        return;
    if (!state.PclMaskMode)
        return work(TurnedFrame(label), canvas);
    LabelBitmap bitmap(label, canvas);
    work(TurnedFrame(QRect(0, 0, label.Width, label.Height), label.Rotation), bitmap.canvas());
}
