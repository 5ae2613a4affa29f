#include "designer/ruler.h"

#include "controls/form.h"
#include "editor/guides.h"

#include <QMouseEvent>
#include <QPainter>

namespace lvdesign {

namespace {

constexpr int Inch = 96, Sixteenth = Inch / 16, Inches = 20;
constexpr int WhiteFrom = 8, WhiteTo = 24; // across the ruler

} // namespace

// A click on the guide takes it away; one that was dragged away and back stays.
class GuideDrag : public Gesture
{
public:
    GuideDrag(Ruler &ruler, int place) : ruler(ruler), before(guideOf(ruler.editor.page(), ruler.direction))
    {
        show(place);
    }
    ~GuideDrag() override
    {
        ruler.dragged = -2;
        ruler.update();
    }
    void move(const Pointer &pointer) override
    {
        const int place = snapped(qMax(0, ruler.along(pointer.at)), gridStep(ruler.editor.projectRecord()));
        hasLeft = hasLeft || place != ruler.dragged;
        show(place);
    }
    void release(const Pointer &) override
    {
        const int place = ruler.dragged == before && !hasLeft ? -1 : ruler.dragged;
        Form::attempt(&ruler, [&] { return setGuide(ruler.editor, ruler.direction, place); });
    }

private:
    void show(int place)
    {
        ruler.dragged = place;
        ruler.update();
        emit ruler.pointed(place);
    }

    Ruler &ruler;
    const int before;
    bool hasLeft = false;
};

Ruler::Ruler(Qt::Orientation direction, PageCanvas &canvas, PageEditor &editor, QWidget *owner)
    : QWidget(owner), direction(direction), canvas(canvas), editor(editor)
{
    if (direction == Qt::Horizontal)
        setFixedHeight(Thickness);
    else
        setFixedWidth(Thickness);
}

int Ruler::guide() const
{
    return dragged == -2 ? guideOf(editor.page(), direction) : dragged;
}

int Ruler::origin() const
{
    return along(mapFromGlobal(canvas.mapToGlobal(canvas.toWidget(QPointF()).toPoint())));
}

int Ruler::placeOf(const QMouseEvent *event) const
{
    return along(event->position().toPoint()) - origin();
}

void Ruler::mark(QPainter &painter, int place, const QColor &color) const
{
    if (place < 0)
        return;
    const QRect stripe(origin() + place - 1, WhiteFrom, 2, WhiteTo - WhiteFrom);
    painter.fillRect(
        direction == Qt::Horizontal ? stripe : QRect(stripe.y(), stripe.x(), stripe.height(), stripe.width()), color);
}

void Ruler::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const bool across = direction == Qt::Horizontal;
    const QRect white =
        across ? QRect(0, WhiteFrom, width(), WhiteTo - WhiteFrom) : QRect(WhiteFrom, 0, WhiteTo - WhiteFrom, height());
    painter.fillRect(white, palette().base());
    QFont small = font();
    small.setPixelSize(10);
    painter.setFont(small);
    painter.setPen(palette().color(QPalette::Text));
    const int from = origin(), length = across ? width() : height();
    for (int i = 0; i <= Inches * 16 && from + i * Sixteenth < length; ++i) {
        const int at = from + i * Sixteenth;
        if (at < -Inch)
            continue;
        if (i % 16 == 0) {
            const QRect place = across ? QRect(at - 20, WhiteFrom, 40, WhiteTo - WhiteFrom)
                                       : QRect(WhiteFrom, at - 10, WhiteTo - WhiteFrom, 20);
            painter.drawText(place, Qt::AlignCenter, QString::number(i / 16));
            painter.fillRect(across ? QRect(at, WhiteTo + 1, 1, 5) : QRect(WhiteTo + 1, at, 5, 1),
                             painter.pen().color());
            continue;
        }
        const int half = i % 8 == 0 ? 3 : i % 4 == 0 ? 2 : 1;
        const int middle = (WhiteFrom + WhiteTo) / 2;
        painter.fillRect(across ? QRect(at, middle - half, 1, 2 * half) : QRect(middle - half, at, 2 * half, 1),
                         painter.pen().color());
    }
    if (!editor.page().code)
        return;
    if (across)
        for (const int anchor : std::as_const(editor.settings.AnchorList))
            mark(painter, anchor, Qt::blue);
    mark(painter, guide(), Qt::red);
}

void Ruler::mousePressEvent(QMouseEvent *event)
{
    const bool gaveUp = canvas.hasGesture();
    emit pressed();
    if (!editor.page().code || gaveUp)
        return;
    const int place = placeOf(event);
    if (place < 0) {
        emit pointed(0);
        return;
    }
    const int step = snapped(place, gridStep(editor.projectRecord()));
    if (event->button() != Qt::RightButton) {
        canvas.begin(std::make_unique<GuideDrag>(*this, step), event->button());
    } else if (direction == Qt::Horizontal) {
        emit pointed(step);
        Form::attempt(this, [&] { return toggleAnchor(editor, step); });
        update();
        canvas.update();
    }
}

void Ruler::mouseMoveEvent(QMouseEvent *event)
{
    const int place = placeOf(event);
    canvas.follow({direction == Qt::Horizontal ? QPoint(place, 0) : QPoint(0, place), Qt::NoButton, event->modifiers()},
                  event->buttons());
}

void Ruler::mouseReleaseEvent(QMouseEvent *event)
{
    canvas.finish({{}, event->button(), event->modifiers()});
}

} // namespace lvdesign
