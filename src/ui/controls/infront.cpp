#include "controls/infront.h"

#include <QEvent>
#include <QWidget>
#include <QWindow>

InFront::InFront(QWidget *window, QWidget *dialog) : QObject(window), window(window), dialog(dialog)
{
    dialog->installEventFilter(this);
    if (QWindow *whole = dialog->windowHandle()) // hears of the clicks on everything in it
        whole->installEventFilter(this);
}

bool InFront::eventFilter(QObject *, QEvent *event)
{
    // A click on a window that the dialog blocks raises the dialog and tells it nothing but that it can be seen again.
    const bool isRaised = event->type() == QEvent::Expose && dialog->isActiveWindow();
    if (isRaised || event->type() == QEvent::MouseButtonPress || event->type() == QEvent::WindowActivate)
        window->raise();
    return false;
}
