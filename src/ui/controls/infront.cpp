#include "controls/infront.h"

#include <QEvent>
#include <QWidget>
#include <QWindow>

InFront::InFront(QWidget *window, QWidget *dialog) : QObject(window), window(window)
{
    dialog->installEventFilter(this);
    if (QWindow *whole = dialog->windowHandle()) // hears of the clicks on everything in it
        whole->installEventFilter(this);
}

bool InFront::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::WindowActivate)
        window->raise();
    return false;
}
