/*
 * Calls a save function every few minutes; a save that has to ask waits while no window of the
 * program is active and is tried again after SaveSoon.
 */
#include "controls/autosave.h"

#include <QApplication>
#include <QTimer>

bool maySaveNow(bool asks)
{
    return !asks || QApplication::activeWindow();
}

void saveEvery(int minutes, bool asks, QObject *owner, const std::function<void()> &save)
{
    if (minutes <= 0)
        return;
    auto *timer = new QTimer(owner);
    QObject::connect(timer, &QTimer::timeout, owner, [=] {
        if (!maySaveNow(asks))
            return timer->setInterval(SaveSoon);
        if (timer->interval() == SaveSoon)
            timer->setInterval(minutes * 60'000);
        save();
    });
    timer->start(minutes * 60'000);
}
