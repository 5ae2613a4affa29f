#pragma once

#include <QByteArray>
#include <QImage>

// What can be read of a file that was cut off or damaged; the rest is white. Null when that is nothing.
QImage readablePart(const QByteArray &bytes, const char *format); // "bmp", "gif", "jpeg" or "png"
