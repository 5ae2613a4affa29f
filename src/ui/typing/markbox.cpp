#include "markbox.h"

#include <QKeyEvent>
#include <QPainter>

MarkBox::MarkBox(const QList<QRect> &places, bool withText, QWidget *owner)
    : QWidget(owner), options(places), showsText(withText)
{
    setFocusPolicy(Qt::StrongFocus);
    setCursor(Qt::PointingHandCursor);
}

void MarkBox::set(const QString &now)
{
    if (now == value)
        return;
    value = now;
    update();
    emit changed();
}

void MarkBox::toggle()
{
    if (options.isEmpty())
        set(value == u"S" ? QStringLiteral("N") : QStringLiteral("S"));
    else
        set(toggled(current));
}

void MarkBox::keyPressEvent(QKeyEvent *event)
{
    const int last = int(options.size()) - 1;
    switch (event->key()) {
    case Qt::Key_Space:
        toggle();
        break;
    case Qt::Key_Up:
    case Qt::Key_Left:
        current = qMax(0, current - 1);
        break;
    case Qt::Key_Down:
    case Qt::Key_Right:
        current = qBound(0, current + 1, qMax(0, last));
        break;
    case Qt::Key_S:
    case Qt::Key_N:
        if (options.isEmpty())
            set(event->key() == Qt::Key_S ? QStringLiteral("S") : QStringLiteral("N"));
        break;
    default:
        QWidget::keyPressEvent(event);
        return;
    }
    update();
}

void MarkBox::mousePressEvent(QMouseEvent *event)
{
    press(event->position().toPoint());
}

void MarkBox::press(QPoint at)
{
    for (int i = 0; i < options.size(); ++i)
        if (options[i].contains(at))
            current = i;
    if (options.isEmpty() || options[current].contains(at))
        toggle();
    update();
}

void MarkBox::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (showsText) {
        painter.fillRect(rect(), palette().base());
        painter.drawText(rect().adjusted(4, 0, 0, 0), Qt::AlignVCenter,
                         value == u"S" ? QStringLiteral("S (Sim)") : QStringLiteral("N (Não)"));
    }
    QColor color = palette().color(QPalette::Highlight);
    painter.setPen(QPen(color, hasFocus() ? 2 : 1));
    color.setAlpha(40);
    painter.setBrush(color);
    const QRect around = options.isEmpty() ? rect() : options[current];
    painter.drawRect(around.adjusted(1, 1, -2, -2));
}
