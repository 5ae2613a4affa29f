#include "designer/magnifier.h"

#include "designer/pagepicture.h"
#include "platform/imagecanvas.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include <cmath>

namespace lvdesign {

constexpr int Diameter = 192;

TFrmzoom::TFrmzoom(PagePicture &picture, QSize page, int percent, QWidget *owner)
    : QWidget(owner), factor(percent / 100.0)
{
    setObjectName("Frmzoom");
    setAttribute(Qt::WA_DeleteOnClose);
    setMouseTracking(true);
    setAttribute(Qt::WA_NoMousePropagation); // a press on the view would delete it within its own event
    setCursor(Qt::CrossCursor);
    setFixedSize(Diameter, Diameter);

    const double ratio = devicePixelRatioF();
    const int dpi = int(std::lround(96 * factor * ratio));
    enlarged = QImage((QSizeF(page) * dpi / 96).toSize(), QImage::Format_RGB32);
    if (enlarged.isNull())
        return;
    enlarged.fill(Qt::white);
    ImageCanvas canvas(enlarged, dpi);
    picture.compose(canvas);
    enlarged.setDevicePixelRatio(ratio);
}

void TFrmzoom::showAt(QPoint onPage, QPoint inOwner)
{
    middle = onPage;
    move(inOwner - rect().center());
    show();
    grabMouse(); // it follows however fast the mouse is
}

void TFrmzoom::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath round;
    round.addEllipse(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5));
    painter.save();
    painter.setClipPath(round);
    painter.fillRect(rect(), palette().dark());
    painter.drawImage(rect().center() - (QPointF(middle) * factor).toPoint(), enlarged);
    painter.restore();
    painter.setPen(QPen(Qt::gray, 3));
    painter.drawPath(round);
}

void TFrmzoom::mouseMoveEvent(QMouseEvent *event)
{
    const QPoint by = event->position().toPoint() - rect().center();
    if (by.isNull())
        return;
    middle += by;
    move(pos() + by);
    update();
}

void TFrmzoom::mouseReleaseEvent(QMouseEvent *)
{
    releaseMouse();
    close();
}

} // namespace lvdesign
