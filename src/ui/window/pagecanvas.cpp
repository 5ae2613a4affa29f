#include "window/pagecanvas.h"

#include "platform/imagecanvas.h"

#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QPainter>

#include <cmath>

constexpr int ScreenDpi = 96;

Gesture::~Gesture() = default;

PageCanvas::PageCanvas(QWidget *owner) : QWidget(owner)
{
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setContentsMargins(6, 6, 6, 6);
}

PageCanvas::~PageCanvas() = default;

void PageCanvas::setPage(QSize page, Compose compose)
{
    cancelGesture();
    pageSize = page;
    composer = std::move(compose);
    refresh();
    resized();
}

void PageCanvas::setScale(double scale)
{
    if (scale == shownScale || scale <= 0)
        return;
    cancelGesture();
    shownScale = scale;
    refresh();
    resized();
}

void PageCanvas::resized()
{
    updateGeometry();
    resize(sizeHint());
}

void PageCanvas::refresh()
{
    composedRatio = 0;
    update();
}

QSize PageCanvas::sizeHint() const
{
    const QMargins around = contentsMargins();
    const QSizeF shown = QSizeF(pageSize) * shownScale;
    return QSize(int(std::ceil(shown.width())), int(std::ceil(shown.height()))).grownBy(around);
}

QPoint PageCanvas::toPage(QPointF inWidget) const
{
    const QPointF at = (inWidget - contentsRect().topLeft()) / shownScale;
    return {int(std::floor(at.x())), int(std::floor(at.y()))};
}

QPointF PageCanvas::toWidget(QPointF onPage) const
{
    return onPage * shownScale + contentsRect().topLeft();
}

QRectF PageCanvas::toWidget(const QRectF &onPage) const
{
    return {toWidget(onPage.topLeft()), onPage.size() * shownScale};
}

const QImage &PageCanvas::picture()
{
    if (composedRatio != devicePixelRatioF())
        compose();
    return composed;
}

// Always at a whole multiple of 96 dpi, so that barcodes are as wide as on paper beside what surrounds them; the
// finished picture is made smaller for all that lies between.
void PageCanvas::compose()
{
    composedRatio = devicePixelRatioF();
    composed = {};
    if (pageSize.isEmpty() || !composer)
        return;
    const int dpi = ScreenDpi * int(std::ceil(qMax(1.0, shownScale) * composedRatio - 0.01));
    const auto dots = [dpi](int length) { return int((qint64(length) * dpi + ScreenDpi - 1) / ScreenDpi); };
    QImage page(dots(pageSize.width()), dots(pageSize.height()), QImage::Format_RGB32);
    if (page.isNull()) // too large for the memory
        return;
    page.fill(Qt::white);
    {
        ImageCanvas canvas(page, dpi);
        composer(canvas);
    }
    if (const double shownDpi = ScreenDpi * shownScale * composedRatio; shownDpi < dpi - 0.5)
        page = page.scaled((QSizeF(pageSize) * shownDpi / ScreenDpi).toSize(), Qt::IgnoreAspectRatio,
                           Qt::SmoothTransformation);
    page.setDevicePixelRatio(composedRatio);
    composed = std::move(page);
}

void PageCanvas::addOverlay(Overlay overlay)
{
    overlays.push_back(std::move(overlay));
}

bool PageCanvas::event(QEvent *event)
{
    // The click that gives a gesture up asks for no menu.
    if (event->type() == QEvent::ContextMenu && gaveUp &&
        static_cast<QContextMenuEvent *>(event)->reason() == QContextMenuEvent::Mouse)
        return true;
    return QWidget::event(event);
}

void PageCanvas::paintEvent(QPaintEvent *)
{
    if (pageSize.isEmpty())
        return;
    QPainter painter(this);
    painter.drawImage(contentsRect().topLeft(), picture());
    painter.translate(contentsRect().topLeft());
    painter.scale(shownScale, shownScale);
    const auto over = [&](const auto &paint) {
        painter.save();
        QPen pen(Qt::black, 1);
        pen.setCosmetic(true);
        painter.setPen(pen);
        paint();
        painter.restore();
    };
    for (const Overlay &overlay : overlays)
        over([&] { overlay(painter); });
    if (gesture)
        over([&] { gesture->paint(painter); });
}

Pointer PageCanvas::pointer(const QMouseEvent *event) const
{
    return {toPage(event->position()), event->button(), event->modifiers()};
}

void PageCanvas::begin(std::unique_ptr<Gesture> next, Qt::MouseButton button)
{
    cancelGesture();
    gesture = std::move(next);
    heldButton = button;
    update();
}

void PageCanvas::follow(const Pointer &pointer, Qt::MouseButtons pressed)
{
    if (!gesture)
        return;
    if (!pressed.testFlag(heldButton)) { // another window has got the release
        cancelGesture();
        return;
    }
    gesture->move(pointer);
    update();
}

void PageCanvas::finish(const Pointer &pointer)
{
    if (pointer.button != heldButton)
        return;
    if (const auto last = std::exchange(gesture, nullptr)) { // what it does may begin another, or show a dialog
        last->release(pointer);
        update();
    }
}

void PageCanvas::cancelGesture()
{
    if (const auto last = std::exchange(gesture, nullptr)) {
        last->cancel();
        update();
    }
}

void PageCanvas::press(QMouseEvent *event, bool doubled)
{
    gaveUp = gesture && event->button() == Qt::RightButton;
    if (gaveUp)
        cancelGesture();
    if (gaveUp || gesture || pageSize.isEmpty() || !chooseGesture)
        return;
    Pointer at = pointer(event);
    at.doubled = doubled;
    if (auto chosen = chooseGesture(at))
        begin(std::move(chosen), at.button);
}

void PageCanvas::mousePressEvent(QMouseEvent *event)
{
    press(event, false);
}

void PageCanvas::mouseDoubleClickEvent(QMouseEvent *event)
{
    press(event, true);
}

void PageCanvas::mouseMoveEvent(QMouseEvent *event)
{
    if (gesture)
        follow(pointer(event), event->buttons());
    else
        emit hovered(toPage(event->position()));
}

void PageCanvas::mouseReleaseEvent(QMouseEvent *event)
{
    finish(pointer(event));
}

void PageCanvas::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && gesture)
        cancelGesture();
    else
        QWidget::keyPressEvent(event);
}

void PageCanvas::leaveEvent(QEvent *event)
{
    QWidget::leaveEvent(event);
    emit left();
}
