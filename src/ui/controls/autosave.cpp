#include "controls/autosave.h"

#include <QApplication>
#include <QTimer>

void saveEvery(int minutes, bool asks, QObject *owner, const std::function<void()> &save)
{
    if (minutes <= 0)
        return;
    constexpr int Soon = 500; // ms
    auto *timer = new QTimer(owner);
    QObject::connect(timer, &QTimer::timeout, owner, [=] {
        const bool mayAsk = !asks || QApplication::activeWindow();
        if (!mayAsk)
            return timer->setInterval(Soon);
        if (timer->interval() == Soon)
            timer->setInterval(minutes * 60'000);
        save();
    });
    timer->start(minutes * 60'000);
}
