#include "render/renderers.h"

#include "drawing.h"
#include "labelline.h"

void DrawCheckBox(RenderState &state, const TobLabel &label, Canvas &canvas)
{
    if (isSkipped(state, label.Visible))
        return;
    if (label.Transparent == 'N')
        canvas.fill(wholeBox(label), White);

    const TextFit fit(state, label);
    const int height = fit.lineHeight;
    canvas.setTextStyle(fit.style(label));
    const TurnedFrame frame(label);
    if (label.Width > 0 && label.Height > 0) {
        const int start = height + height / 2;
        const TurnedFrame caption(frame.box(start, 0, qMax(0, frame.length - start), frame.depth), frame.degrees());
        DrawTextLine(state, label, fit, caption, {label.Text}, textTop(label, frame.depth, height), canvas);
    }
    const QRect square = frame.box(0, 0, qMin(frame.length, height), qMin(frame.depth, height));
    const BoxSide pen{label.FontColor, 0, 2};
    drawFrame(state, square, pen, canvas);
    if (label.Checked != 'S')
        return;
    for (const int diagonal : {2, 3})
        DrawLine(state,
                 {'S', square.x(), square.y(), square.width(), square.height(), diagonal, pen.Color, 0, pen.Thickness},
                 canvas);
}
