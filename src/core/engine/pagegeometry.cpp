#include "pagegeometry.h"

PageScale::PageScale(const PageLayout &page, const PageView &onCanvas)
    : layout(page), view(onCanvas), isTurned(page.isTurned != onCanvas.upsideDown)
{
    const PageGeometry &design = page.page.x;
    width = x(design.width);
    height = y(design.height);
    left = x(design.leftMargin);
    right = x(design.rightMargin);
    top = y(design.topMargin);
    bottom = y(design.bottomMargin);
    cell = QSize(int(scaleHalfEven(width - left - right, 1, qMax(1, page.page.labelColumns))),
                 int(scaleHalfEven(height - top - bottom, 1, qMax(1, page.page.labelLines))));
}

QPoint PageScale::offset() const
{
    // 1/10 mm is 0.377953 dots at 96 dpi.
    return {int(scaleCeil(qint64(view.offset.x()) * view.dpiX, 377953, 96000000)),
            int(scaleCeil(qint64(view.offset.y()) * view.dpiY, 377953, 96000000))};
}

QRect PageScale::place(int designLeft, int designTop, QSize size, QPoint cellAt) const
{
    QPoint at = QPoint(x(designLeft), y(designTop)) + cellAt - view.margins;
    if (isTurned)
        at = QPoint(width - at.x() - size.width(), height - at.y() - size.height()) - 2 * view.margins;
    return {at, size};
}

int PageScale::rotation(int stored) const
{
    if (!isTurned)
        return stored;
    switch (stored) {
    case 0:
        return 180;
    case 90:
        return 270;
    case 180:
        return 0;
    default:
        return 90;
    }
}
