#pragma once

#include "platform/result.h"

#include <QByteArray>

Error incompletePicture();

// Libraries show what there is of a picture file that was cut off, and memory that nobody filled for the rest; before
// that they make room for whatever size it claims. So it is looked at first. One that lacks only what stands behind its
// last dot is whole.
Result<> checkWhole(const QByteArray &bytes, const char *format); // "bmp", "gif" or "png"
int linesOfGif(const QByteArray &bytes); // from the top, that are there; 0 when they are stored in another order
