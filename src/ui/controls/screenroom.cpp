#include "controls/screenroom.h"

#include <QScreen>
#include <QStyle>
#include <QWidget>

QSize screenRoom(const QWidget &window)
{
    constexpr int Panel = 44;
    QSize room = window.screen()->availableSize();
    if (room == window.screen()->size()) // with two screens the toolkit takes the place of a panel for free
        room.rheight() -= Panel;
    return room - QSize(0, window.style()->pixelMetric(QStyle::PM_TitleBarHeight));
}
