#pragma once

#include "platform/canvas.h"

#include <QBrush>

#include <array>

// What pictures of black and white dots make of colours.

// Shades of grey that one bit can't show become a pattern of dots, eight by eight. Shade 0 is black, 8 white. A line
// has them from the width of a pattern on; a thinner one would fall apart, and is black.
inline constexpr int BlackShade = 0, WhiteShade = 8;
int shadeOf(QRgb color); // what isn't white keeps some dots
int lineShadeOf(Color color, int width);
QBrush halftone(QRgb color);
const std::array<uchar, 8> &halftoneRows(int shade); // a set bit is ink

// Whether most dots of a part of a one-bit picture are black, or any.
bool isDark(const QImage &picture, const QRect &part);
bool hasInk(const QImage &picture, const QRect &part);

// Every colour but white is ink, but a light text on dark ground stays light: it has to be read there too.
template <class Ground> bool isInk(Color text, Ground &&isOnDark)
{
    const QRgb rgb = toRgb(text);
    return rgb != qRgb(255, 255, 255) && (qGray(rgb) < 128 || !isOnDark());
}
