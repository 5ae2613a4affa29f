#include "figure.h"
#include "pagetimer.h"
#include "render/barcode.h"

namespace {

// Microseconds for each barcode of a page at 600 dpi that is filled with them.
double costOf(TobCodBar bar)
{
    constexpr int Pages = 200, Columns = 2, Rows = 50;
    RenderState state;
    state.RenderDpiX = state.RenderDpiY = 600;
    const bool matrix = bar.TypeName == u"QrCode" || bar.TypeName == u"DataMatrix";
    bar.Width = bar.Height = matrix ? 100 : 300;
    int next = 100000;
    return quickestPage(Pages,
                        [&](Canvas &canvas) {
                            for (int i = 0; i < Columns * Rows; ++i) {
                                bar.Left = 100 + i % Columns * 2300;
                                bar.Top = 100 + i / Columns * 130;
                                if (matrix) // symbols that were drawn before are known
                                    bar.Data.replace(bar.Data.size() - 6, 6, QString::number(next++));
                                DrawBarcode(state, bar, canvas);
                            }
                        }) /
           (Columns * Rows) * 1e6;
}

TobCodBar barcode(const char *type, const char *data, const char *options = "")
{
    TobCodBar bar;
    bar.TypeName = QString::fromLatin1(type);
    bar.Data = QString::fromLatin1(data);
    bar.Options = QString::fromLatin1(options);
    return bar;
}

} // namespace

void barcodeFigures()
{
    const char *slip = "50123456789011234567890128345678901243456789012345";
    figureAtMost("a Code 128 of 20 characters", costOf(barcode("Code128b", "Nota 2024-000123456X")), 10, "µs");
    figureAtMost("a bank slip's barcode with its framed digits", costOf(barcode("I25", slip)), 10, "µs");
    figureAtMost("an EAN-13 with its digits", costOf(barcode("Ean13", "7896012202586")), 10, "µs");
    figureAtMost("a QR Code of 40 characters", costOf(barcode("QrCode", "https://example.com/nota?id=000123456789")),
                 75, "µs");
    figureAtMost("a PDF417 of 240 codewords", costOf(barcode("Pdf417", "Nota 2024-000123456X", "2412010103")), 500,
                 "µs");
}
