#include "barcode_linear.h"
#include "turnedframe.h"

#include "render/renderers.h"

namespace {

TobLabel digitLabel(const TobCodBar &bar, int points)
{
    TobLabel label;
    label.Visible = bar.Visible;
    label.Rotation = bar.Rotation;
    label.Alignment = 3;
    label.FontName = QStringLiteral("Arial");
    label.FontSize = points;
    return label;
}

void drawDigits(RenderState &state, TobLabel &label, const QRect &box, const QString &digits, Canvas &canvas)
{
    label.Left = box.left();
    label.Top = box.top();
    label.Width = box.width();
    label.Height = box.height();
    label.Text = digits;
    DrawLabel(state, label, canvas);
}

// The digits take the place of the bars' feet; the guard bars stay long. The first digit of an EAN-13 stands before
// them.
void drawEanDigits(RenderState &state, const TobCodBar &bar, const TurnedFrame &frame, const LinearCode &code,
                   ModuleEdge edge, bool leading, Canvas &canvas)
{
    const int count = leading ? 6 : 4;
    // The module next to a guard bar is light and stays free.
    const int left = edge(code.left.from + 1), leftEnd = edge(code.left.to);
    const int right = edge(code.right.from), rightEnd = edge(code.right.to - 1);

    TobLabel label = digitLabel(bar, 11);
    label.Transparent = 'N';
    QSize digit = MeasureText(state, label, u"0");
    while (digit.width() * count > qMin(leftEnd - left, rightEnd - right) && label.FontSize > 4) {
        --label.FontSize; // a rough canvas has narrow modules
        digit = MeasureText(state, label, u"0");
    }
    if (digit.height() >= frame.depth)
        return;
    const auto draw = [&](int from, int to, qsizetype first, qsizetype digits) {
        drawDigits(state, label, frame.box(from, frame.depth - digit.height(), to - from, digit.height()),
                   bar.Data.mid(first, digits), canvas);
    };
    if (leading)
        draw(0, edge(code.bars.begin()->from - 1), 0, 1);
    draw(left, leftEnd, leading, count);
    draw(right, rightEnd, leading + count, count);
}

void drawEan14Digits(RenderState &state, const TobCodBar &bar, const TurnedFrame &frame, int length, Canvas &canvas)
{
    TobLabel label = digitLabel(bar, 9);
    label.Transparent = 'N';
    const int height = MeasureText(state, label, u"0").height();
    if (2 * height >= frame.depth)
        return;
    const QString &data = bar.Data, gap = QStringLiteral("  ");
    drawDigits(state, label, frame.box(0, frame.depth - height, length, height),
               data.mid(0, 1) + gap + data.mid(1, 2) + gap + data.mid(3, 5) + gap + data.mid(8, 5) + gap +
                   data.mid(13, 1),
               canvas);
}

// Four framed blocks, each with its check digit set apart, on the side away from the foot.
void DrawBankSlipBlocks(RenderState &state, const TobCodBar &bar, const TurnedFrame &frame, Canvas &canvas)
{
    const auto dots = [&](int value) { return scaled(value, state.RenderDpiY); };
    TobBox box;
    box.Rotation = bar.Rotation;
    box.BrushStyle = 0;
    for (BoxSide *side : {&box.Top1, &box.Right2, &box.Bottom3, &box.Left4})
        side->Thickness = 3;
    TobLabel label = digitLabel(bar, 8);
    label.Visible = 'S';
    label.Bold = 'S';
    const int inset = bar.Rotation < 180 ? 1 : 2;
    for (int block = 0; block < 4; ++block) {
        const QRect place = frame.box(dots(99 * block), 0, dots(92), dots(15));
        box.Left = place.left();
        box.Top = place.top();
        box.Width = place.width();
        box.Height = place.height();
        DrawBox(state, box, canvas);
        drawDigits(state, label, frame.box(dots(99 * block + inset), dots(2), dots(91), dots(14)),
                   bar.Data.mid(2 + 12 * block, 11) + QStringLiteral("  ") + bar.Data.mid(13 + 12 * block, 1), canvas);
    }
}

} // namespace

void drawBarcodeText(RenderState &state, const BarcodeType &type, const TobCodBar &bar, QSize box,
                     const LinearCode &code, ModuleEdge edge, Canvas &canvas)
{
    const QRect object(QPoint(bar.Left, bar.Top), box);
    const TurnedFrame frame(object, bar.Rotation);
    switch (type.symbology) {
    case Symbology::Ean13:
        return drawEanDigits(state, bar, frame, code, edge, true, canvas);
    case Symbology::Ean8:
        return drawEanDigits(state, bar, frame, code, edge, false, canvas);
    case Symbology::Ean14:
        return drawEan14Digits(state, bar, frame, edge(code.bars.length()), canvas);
    default:
        if (hasBankBlocks(type, bar.Data) && scaled(15, state.RenderDpiY) <= frame.depth) {
            // The bars and what stands beside them reach a little past the object.
            const QRect whole = bar.Rotation % 180 != 0 ? object.adjusted(0, 0, scaled(1, state.RenderDpiX), 0)
                                                        : object.adjusted(0, 0, 0, scaled(1, state.RenderDpiY));
            DrawBankSlipBlocks(state, bar, TurnedFrame(whole, bar.Rotation), canvas);
        }
    }
}
