#pragma once

#include "platform/canvas.h"

#include <memory>

struct PlacedText;

// Draws into a QImage that the caller owns (RGB32 for screens and previews, 1 bit for masks). Works without a display.
class ImageCanvas : public Canvas
{
public:
    ImageCanvas(QImage &target, int dpi) : ImageCanvas(target, dpi, dpi) {}
    ImageCanvas(QImage &target, int dpiX, int dpiY);
    ~ImageCanvas() override;

    QSize size() const override;
    QImage *bitmap() override;
    void line(QPoint from, QPoint to) override;
    void rectangle(const QRect &box) override;
    using Canvas::fill;
    void fill(std::span<const QRect> boxes, Color color) override;
    void text(QPoint at, QStringView text, int degrees = 0, int width = -1, const QRect &clip = {}) override;
    void picture(const QRect &box, const Picture &picture, const QRect &source = {}) override;
    void pushClip(const QRect &box) override;
    void popClip() override;

protected:
    void shape(const QPainterPath &outline, bool closed) override;

private:
    void drawStamps(const PlacedText &text, const QRect &clip, const QColor &ink);
    void drawOutlines(const PlacedText &text, const QRect &clip, const QColor &ink, bool exact);

    struct Private;
    std::unique_ptr<Private> d;
};
