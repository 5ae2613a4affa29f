#include "render/renderers.h"

#include "drawing.h"

namespace {

// An automatic picture is made smaller to fit its frame, but never larger. It stays in the corner where pictures begin.
TobImage settled(const TobImage &image, int dpiX, int dpiY, bool fromBottomRight)
{
    TobImage own = image;
    if (image.Stretch != 'A')
        return own;
    const qint64 width = scaleCeil(image.Picture.size().width(), dpiX, 96);
    const qint64 height = scaleCeil(image.Picture.size().height(), dpiY, 96);
    own.Stretch = 'N';
    if (image.Width < width || image.Height < height) {
        own.Stretch = 'S';
        if (height * image.Width > width * image.Height)
            own.Width = int(scaleHalfEven(width, image.Height, height));
        else
            own.Height = int(scaleHalfEven(height, image.Width, width));
        if (fromBottomRight) {
            own.Left += image.Width - own.Width;
            own.Top += image.Height - own.Height;
        }
    }
    return own;
}

// A picture at its own size, a pixel being 1/96 inch: the part that the frame shows, from its top left or bottom right.
void drawCropped(const RenderState &state, const Picture &picture, const QRect &frame, bool fromBottomRight,
                 Canvas &canvas)
{
    const QSize size = picture.size();
    const QSize shown(qMin(size.width(), int(scaleHalfEven(frame.width(), 96, state.RenderDpiX))),
                      qMin(size.height(), int(scaleHalfEven(frame.height(), 96, state.RenderDpiY))));
    QRect source(QPoint(0, 0), shown);
    QRect place(frame.topLeft(), QSize(int(scaleCeil(shown.width(), state.RenderDpiX, 96)),
                                       int(scaleCeil(shown.height(), state.RenderDpiY, 96)))
                                     .boundedTo(frame.size()));
    if (fromBottomRight) {
        source.moveBottomRight({size.width() - 1, size.height() - 1});
        place.moveBottomRight(frame.bottomRight());
    }
    canvas.picture(place, picture, source);
}

} // namespace

void DrawImage(RenderState &state, const TobImage &image, QSize visible, bool fromBottomRight, Canvas &canvas)
{
    if (isSkipped(state, image.Visible) || image.Picture.isNull())
        return;
    const TobImage own = settled(image, state.RenderDpiX, state.RenderDpiY, fromBottomRight);
    const QRect frame(own.Left, own.Top, own.Width, own.Height);
    QRect shown(frame.topLeft(), visible.boundedTo(frame.size()));
    if (fromBottomRight)
        shown.moveBottomRight(frame.bottomRight());
    if (shown.isEmpty())
        return;
    canvas.setMode(own.Visible == 'T' ? DrawMode::And : DrawMode::Copy);
    if (own.Stretch != 'S') {
        drawCropped(state, own.Picture, shown, fromBottomRight, canvas);
    } else if (shown == frame) {
        canvas.picture(frame, own.Picture);
    } else {
        canvas.pushClip(shown);
        canvas.picture(frame, own.Picture);
        canvas.popClip();
    }
    canvas.setMode(DrawMode::Copy);
}

void DrawImageFitted(RenderState &state, const TobImage &image, bool fromBottomRight, Canvas &canvas)
{
    DrawImage(state, image, {image.Width, image.Height}, fromBottomRight, canvas);
}

Picture RotateBitmap(int fromAngle, int toAngle, const Picture &source)
{
    const int turn = ((toAngle - fromAngle) % 360 + 360) % 360;
    return turn == 0 || turn % 90 != 0 ? source : source.turned(turn);
}
