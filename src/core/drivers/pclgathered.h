#pragma once

#include "drivers/pclcanvas.h"
#include "platform/imagecanvas.h"

// What a page shows beside texts and boxes, as dots: which of them were drawn on, and which of those are ink.
class PclCanvas::Gathered
{
public:
    struct Shapes : ImageCanvas
    {
        using ImageCanvas::ImageCanvas;
        using ImageCanvas::shape;
    };
    enum Over { All, Ink, White }; // dots of a picture: all of them, its ink, or its ink as white

    explicit Gathered(int dpi);
    void startPage(QSize size);

    const QRect &place() const { return used; }
    bool covers(const QRect &box) const; // any dot of it
    bool isDark(const QRect &box) const;

    // Draws on a canvas of the box's size, in black, and takes over the dots in a shade. The canvas's
    // corner lies where patterns begin anew.
    void draw(const QRect &box, int shade, const std::function<void(Shapes &, QPoint corner)> &work);
    void put(QPoint at, const QImage &dots, const QRect &part, Over over);

    // Sends all of it and is empty again. White dots are sent only where something lies under them.
    void send(PclStream &to, const QImage *ground, std::span<const QRect> sent);

private:
    void sendWhite(PclStream &to, const QImage *ground, std::span<const QRect> sent);
    static void clear(QImage &image, const QRect &place);

    const int dpi, patternStep;
    QImage ink, drawn, white;
    QRect used, withWhite; // where anything was drawn, and where white dots may be among it
    std::vector<uchar> scratch;
};
