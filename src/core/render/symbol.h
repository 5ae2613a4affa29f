#pragma once

#include "platform/result.h"

#include <QByteArrayView>
#include <QRect>

#include <vector>

// The dark modules of a two-dimensional symbol, counted in modules from its top left corner. Whatever library makes
// the symbols stays behind these functions.
struct Symbol
{
    int columns = 0, rows = 0;
    std::vector<QRect> dark; // as few rectangles as the pattern allows
};

Result<Symbol> makeQrCode(QByteArrayView data);
Result<Symbol> makeDataMatrix(QByteArrayView data); // always square
// Exactly as many rows as asked for; a datum that needs more is refused.
Result<Symbol> makePdf417(QByteArrayView data, int rows, int dataColumns, int correctionLevel);
