#pragma once

#include <QSize>

class QWidget;

// The largest size with which a window lies on its screen whole: with its title, and beside the desktop's panel.
QSize screenRoom(const QWidget &window);
