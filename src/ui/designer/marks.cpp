#include "designer/mainwindow.h"
#include "designer/ruler.h"
#include "editor/guides.h"
#include "editor/moving.h"

#include <QPainter>

namespace lvdesign {

namespace {

void drawHandles(QPainter &painter, const ObjectRecord &object, bool alone)
{
    // Those of several objects lie inside, where they don't cover each other.
    painter.setPen(Qt::white);
    painter.setBrush(alone ? Qt::black : Qt::gray);
    for (const QPoint at : handlePoints(object, alone ? 0 : 2))
        painter.drawRect(at.x() - 3, at.y() - 3, 6, 6);
}

} // namespace

// What helps to place objects lies over the page.
void TFrmMain::paintMarks(QPainter &painter) const
{
    const QSize cell = editor.cell();
    const auto line = [&](Qt::Orientation ruler, int place, const QColor &color) {
        if (place < 0)
            return;
        QPen pen(color, 1, Qt::DotLine);
        pen.setCosmetic(true);
        painter.setPen(pen);
        if (ruler == Qt::Horizontal)
            painter.drawLine(place, 0, place, cell.height());
        else
            painter.drawLine(0, place, cell.width(), place);
    };
    line(Qt::Horizontal, HOR->guide(), Qt::red);
    line(Qt::Vertical, VER->guide(), Qt::red);
    for (const int anchor : settings.AnchorList)
        line(Qt::Horizontal, anchor, Qt::blue);
    const auto selection = editor.selectedObjects();
    for (const ObjectRecord *object : selection)
        drawHandles(painter, *object, selection.size() == 1);
}

} // namespace lvdesign
