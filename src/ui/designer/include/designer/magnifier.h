#pragma once

#include "platform/picture.h"

#include <QWidget>

namespace lvdesign {

class PagePicture;

// A round lens over the page: the part around a point, drawn afresh at a higher resolution. It lies inside the window,
// since not every desktop lets a program move windows; follows the mouse, and closes when a button is released.
class TFrmzoom : public QWidget
{
public:
    TFrmzoom(PagePicture &picture, QSize page, int percent, QWidget *owner);

    void showAt(QPoint onPage, QPoint inOwner); // both are in its middle

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    const double factor;
    QImage enlarged; // the whole page
    QPoint middle;   // of the lens, on the page
};

} // namespace lvdesign
