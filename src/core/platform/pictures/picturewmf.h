#pragma once

#include "platform/result.h"

#include <QByteArrayView>
#include <QImage>

// Windows metafiles: the drawing commands of a picture, in 16-bit records.
bool isMetafile(QByteArrayView bytes);

// Drawn at 12 times its size at 96 dpi, the longest side at most 3600 dots. What it can't read or finish with a
// bounded amount of work is refused whole: half a picture would look like the right one.
Result<QImage> metafileImage(QByteArrayView bytes);
