#include "barcode_types.h"
#include "turnedframe.h"

#include "render/renderers.h"

namespace {

// All in 1/96 inch but the letter, which is in points.
struct BubbleSizes
{
    int outline;
    int filled[3]; // large, medium, small
    int letter;
};
constexpr BubbleSizes sixPerInch{12, {12, 10, 8}, 7}, eightPerInch{10, {10, 8, 6}, 5};

} // namespace

// A circle for each character, filled where the datum says "1"; the others show a letter, upright on the page at any
// rotation.
void drawBubbleCode(RenderState &state, const BarcodeType &type, const TobCodBar &bar, Canvas &canvas)
{
    const int dpiX = state.RenderDpiX, dpiY = state.RenderDpiY, pitch = bubblePitch(type);
    const bool six = pitch == 16;
    const BubbleSizes &sizes = six ? sixPerInch : eightPerInch;
    const int filled = sizes.filled[bar.FillSize == 1 || bar.FillSize == 2 ? bar.FillSize : 0];
    const QSize cell(scaled(pitch, dpiX), scaled(pitch, dpiY));
    const auto centred = [&](QPoint corner, int diameter) {
        const QSize size(scaled(diameter, dpiX), scaled(diameter, dpiY));
        return QRect(corner + QPoint(int(scaleHalfEven(cell.width() - size.width(), 1, 2)),
                                     int(scaleHalfEven(cell.height() - size.height(), 1, 2))),
                     size);
    };

    TobLabel letter;
    letter.Width = letter.Height = scaled(filled, dpiY);
    letter.Rotation = bar.UpsideDown ? 180 : 0;
    letter.Alignment = letter.VAlignment = 3;
    letter.FontName = QStringLiteral("Arial");
    letter.FontColor = letter.BorderColor = bar.TextColor;
    letter.FontSize = sizes.letter;

    const bool turned = bar.Rotation % 180 != 0;
    const TurnedFrame frame(turned ? QRect(bar.Left, bar.Top, cell.width(), bar.Height)
                                   : QRect(bar.Left, bar.Top, bar.Width, cell.height()),
                            bar.Rotation);
    const int step = turned ? cell.height() : cell.width();
    for (int i = 0; i < bar.Data.size(); ++i) {
        const QPoint corner = frame.box(i * step, 0, step, frame.depth).topLeft();
        const bool marked = bar.Data[i] == u'1';
        if (bar.Outline == 1) {
            canvas.setBrush({White, BrushStyle::Solid});
            canvas.setPen({bar.BarColor, dpiY > 300 ? 2 : 1});
            canvas.ellipse(centred(corner, sizes.outline));
            if (!marked && i < bar.Caption.size()) {
                const QPoint place = centred(corner, filled).topLeft();
                const int lower = six ? dpiY / 192 : 0;
                letter.Left = place.x();
                letter.Top = place.y() + (bar.Rotation < 180 ? lower : -lower);
                letter.Text = bar.Caption[i];
                DrawLabel(state, letter, canvas);
            }
        }
        if (marked) {
            canvas.setBrush({Black, BrushStyle::Solid});
            canvas.setPen({Black});
            canvas.ellipse(centred(corner, filled));
        }
    }
}
