#pragma once

#include "platform/canvas.h"

#include <QPainterPath>

// Keeps what was drawn, so that a test can say where it must lie.
class RecordingCanvas : public Canvas
{
public:
    struct Text
    {
        QString text;
        QPoint at;
        int degrees, width;
    };
    struct Line
    {
        QPoint from, to;
        Pen pen;
    };
    struct Filled
    {
        QRect box;
        Color color;
    };

    explicit RecordingCanvas(int dpi = 96) : Canvas(dpi, dpi) {}
    QSize size() const override { return {100000, 100000}; }
    void line(QPoint from, QPoint to) override { lines.append({from, to, pen}); }
    void rectangle(const QRect &box) override { fills.append({box, brush.color}); }
    void fill(std::span<const QRect> boxes, Color color) override
    {
        for (const QRect &box : boxes)
            fills.append({box, color});
    }
    void text(QPoint at, QStringView text, int degrees, int width, const QRect &) override
    {
        texts.append({text.toString(), at, degrees, width});
    }
    void picture(const QRect &box, const Picture &, const QRect &source) override { pictures.append({box, source}); }
    void pushClip(const QRect &) override {}
    void popClip() override {}

    QStringList textsOnly() const
    {
        QStringList plain;
        for (const Text &text : texts)
            plain += text.text;
        return plain;
    }

    QList<Text> texts;
    QList<Line> lines;
    QList<Filled> fills;
    QList<std::pair<QRect, QRect>> pictures; // place and source
    int shapes = 0;

protected:
    void shape(const QPainterPath &, bool) override { ++shapes; }
};
