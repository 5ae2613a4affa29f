#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QSize>

// What a JPEG says of itself before its pixels.
struct JpegHeader
{
    static Result<JpegHeader> read(const QByteArray &bytes);

    QSize size;
    int components = 3;    // 1 grey, 3 colour, 4 CMYK
    qsizetype end = 0;     // what follows are tables and pixels
    bool inverted = false; // CMYK as one maker's programs write it: 0 is full ink
};
