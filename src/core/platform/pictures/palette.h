#pragma once

#include <QByteArray>
#include <QImage>

#include <optional>
#include <vector>

// A picture with at most 256 colours as one byte a dot, rows without a gap.
struct IndexedDots
{
    std::vector<QRgb> palette;
    QByteArray dots;
};

// Nothing when the picture has more colours.
std::optional<IndexedDots> withFewColors(const QImage &image);
// Always answers: more colours are brought down to the 256 that serve the picture best.
IndexedDots reducedColors(const QImage &image);
