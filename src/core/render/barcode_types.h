#pragma once

#include "formats/barcodetypes.h"
#include "platform/rounding.h"
#include "render/barcode.h"

// Four blocks of eleven digits, each with its check digit, as a bank slip carries them.
inline bool isBankDatum(QStringView data)
{
    return data.size() == 50 && data.startsWith(u"50");
}

// Its readable text stands in frames beside the bars.
inline bool hasBankBlocks(const BarcodeType &type, QStringView data)
{
    return type.symbology == Symbology::Interleaved && type.name == "I25" && isBankDatum(data);
}

// The cell of a bubble, in 1/96 inch.
inline int bubblePitch(const BarcodeType &type)
{
    return type.name == "BolhaCode6cpi" ? 16 : 12;
}

inline int scaled(int value, int dpi)
{
    return int(scaleCeil(value, dpi, 96));
}

// What could not be drawn: NoValue where no code is left, CutDigits for one that no reader takes as it should.
void reportBarcode(RenderState &state, FaultKind kind, const TobCodBar &bar, const QString &reason);

void noteEdges(RenderState &state, const QRect &drawn); // of the paper, when the code reaches over one

void drawBubbleCode(RenderState &state, const BarcodeType &type, const TobCodBar &bar, Canvas &canvas);
void DrawCmc7(RenderState &state, const TobCodBar &bar, QSize box, Canvas &canvas);
// QR Code and DataMatrix; the size is in 1/96 inch.
void DrawMatrixCode(RenderState &state, const BarcodeType &type, const TobCodBar &bar, int size, Canvas &canvas);
QSize drawPdf417(RenderState &state, const TobCodBar &bar, Canvas &canvas);
QSize sizePdf417(const QString &options);
