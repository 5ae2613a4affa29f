#pragma once

#include "render/barcode.h"

#include "platform/imagecanvas.h"
#include "platform/rounding.h"

#include <QImage>

// One barcode object with a white margin around it, drawn as a page shows it.
struct BarcodePicture
{
    BarcodePicture(TobCodBar bar, int dpi, bool designer = false)
    {
        constexpr int Margin = 24; // also for bars that are a little longer than their object
        state.RenderDpiX = state.RenderDpiY = dpi;
        state.DesignMode = designer;
        place(bar, state, Margin, Margin);
        const auto dots = [&](int value) { return int(scaleCeil(value, dpi, 96)); };
        const bool matrix = bar.TypeName == u"QrCode" || bar.TypeName == u"DataMatrix";
        image = QImage((matrix ? dots(bar.Width) : bar.Width) + 2 * dots(Margin),
                       (matrix ? dots(bar.Height) : bar.Height) + 2 * dots(Margin), QImage::Format_RGB32);
        image.fill(Qt::white);
        ImageCanvas canvas(image, dpi);
        size = DrawBarcode(state, bar, canvas);
        left = bar.Left;
        top = bar.Top;
    }

    // The object gets the size that its symbol asks for; the position is in 1/96 inch.
    static void place(TobCodBar &bar, const RenderState &state, int x, int y)
    {
        const auto dots = [&](int value) { return int(scaleCeil(value, state.RenderDpiY, 96)); };
        const QSize size = BarcodeSymbolSize(state, bar.TypeName, bar.Data, bar.Rotation, bar.Options, 100);
        bar.Left = dots(x);
        bar.Top = dots(y);
        bar.Width = size.width();
        bar.Height = size.height();
        if (bar.TypeName == u"QrCode" || bar.TypeName == u"DataMatrix")
            return;
        bar.Height = dots(bar.Height);
        if (bar.Rotation % 180 != 0)
            std::swap(bar.Width, bar.Height);
    }

    bool isDark(int x, int y) const { return qGray(image.pixel(left + x, top + y)) < 128; }

    RenderState state;
    QImage image;
    QSize size;
    int left = 0, top = 0;
};
