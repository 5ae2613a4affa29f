#pragma once

#include "editor/pageeditor.h"
#include "window/pagecanvas.h"

namespace lvdesign {

// One of the two rulers beside the page, in inches. Dragging over it places the page's guide, a right click on the
// horizontal one an anchor.
class Ruler : public QWidget
{
    Q_OBJECT
public:
    Ruler(Qt::Orientation direction, PageCanvas &canvas, PageEditor &editor, QWidget *owner = nullptr);

    static constexpr int Thickness = 30;
    QSize sizeHint() const override { return {Thickness, Thickness}; }

    int guide() const; // where it is shown: while it is dragged, under the mouse; -1 none

signals:
    void pressed();          // before anything happens
    void pointed(int where); // the place under the mouse, snapped to the grid

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    friend class GuideDrag;
    int origin() const; // of the page, on the ruler
    int along(const QPoint &point) const { return direction == Qt::Horizontal ? point.x() : point.y(); }
    int placeOf(const QMouseEvent *event) const; // on the page
    void mark(QPainter &painter, int place, const QColor &color) const;

    const Qt::Orientation direction;
    PageCanvas &canvas;
    PageEditor &editor;
    int dragged = -2; // -2: nothing is
};

} // namespace lvdesign
