/*
 * Shows a round lens over the page that follows the mouse until a button is released or Escape is
 * pressed. The constructor composes the whole page once at the enlarged size, and painting merely
 * shifts that picture. showAt() must follow it to place and show the lens.
 */
#include "lvdesign/magnifier.h"

#include "lvdesign/pagepicture.h"
#include "platform/imagecanvas.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include <cmath>

namespace lvdesign {

constexpr int Diameter = 192;

TFrmzoom::TFrmzoom(PagePicture &picture, QSize page, int percent, QWidget *owner)
    : QWidget(owner, Qt::Popup | Qt::FramelessWindowHint), factor(percent / 100.0)
{
    setObjectName(QStringLiteral("Frmzoom"));
    setAttribute(Qt::WA_DeleteOnClose);
    setMouseTracking(true);
    setCursor(Qt::CrossCursor);
    setFixedSize(Diameter, Diameter);
    setMask(QRegion(rect(), QRegion::Ellipse));

    const double ratio = devicePixelRatioF();
    // At 200 percent on a screen of ratio 1.5 this gives 288 dpi, so a page 800 wide becomes 2400
    // pixels.
    const int dpi = int(std::lround(96 * factor * ratio));
    enlarged = QImage((QSizeF(page) * dpi / 96).toSize(), QImage::Format_RGB32);
    // Without a picture the lens still opens, as a grey disc.
    if (enlarged.isNull())
        return;
    enlarged.fill(Qt::white);
    ImageCanvas canvas(enlarged, dpi);
    picture.compose(canvas);
    // Set after composing, so that the canvas works in plain pixels.
    enlarged.setDevicePixelRatio(ratio);
}

void TFrmzoom::showAt(QPoint onPage, QPoint onScreen)
{
    middle = onPage;
    move(onScreen - rect().center());
    show();
}

void TFrmzoom::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::lightGray);
    // Puts the page point middle at the centre: with factor 2, (100, 50) shifts the picture by
    // (-200, -100).
    painter.drawImage(rect().center() - (QPointF(middle) * factor).toPoint(), enlarged);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::gray, 3));
    painter.drawEllipse(rect().adjusted(1, 1, -2, -2));
}

void TFrmzoom::mouseMoveEvent(QMouseEvent *event)
{
    // Moving the window by the same step brings its centre back under the mouse, so the next
    // distance starts from zero.
    const QPoint by = event->position().toPoint() - rect().center();
    if (by.isNull())
        return;
    middle += by;
    move(pos() + by);
    update();
}

void TFrmzoom::mouseReleaseEvent(QMouseEvent *)
{
    close();
}

void TFrmzoom::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        close();
}

} // namespace lvdesign
