#pragma once

#include "platform/canvas.h"

#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QRegion>

// What the records of a metafile draw on: their own coordinates, tools and raster operations.

struct MetafilePen
{
    PenStyle style = PenStyle::Solid;
    double width = 0; // in the file's units
    Color color = Black;
    Qt::PenCapStyle ends = Qt::RoundCap;
    Qt::PenJoinStyle corners = Qt::RoundJoin;
};

struct MetafileBrush
{
    BrushStyle style = BrushStyle::Solid;
    Color color = White;
    QImage pattern{}; // in place of both
};

struct MetafileFont
{
    const FontFace *face = nullptr;
    double height = 0; // in the file's units; below 0 it is the em, else ascent and descent
    double width = 0;  // of an average character, 0 for the font's own
    double degrees = 0;
    bool underline = false, strikeOut = false;
};

// Which result a raster operation gives for source and target: bit 0 for neither, 1 for the target alone, 2 for the
// source alone, 3 for both.
using RasterOperation = int;
constexpr RasterOperation CopySource = 12;

struct MetafileState
{
    MetafilePen pen;
    MetafileBrush brush;
    MetafileFont font;
    Color textColor = Black, backColor = White;
    bool isOpaque = true; // the ground under texts and hatches
    int alignment = 0;
    RasterOperation operation = CopySource;
    Qt::FillRule fillRule = Qt::OddEvenFill;
    double characterExtra = 0, blankExtra = 0;
    QPointF position, origin;
    QSizeF extent{1, 1};
    QRegion clip;
};

class MetafileCanvas
{
public:
    // The dots of the target that one dot at 96 dpi takes.
    MetafileCanvas(QImage &target, double zoom);

    MetafileState state;

    // Every drawing costs the nanoseconds that it takes at most; false when the file has used up far more than any real
    // picture needs. Time itself would refuse on a busy machine what was accepted before.
    bool spend(double work) { return (budget -= work) >= 0; }

    QPointF map(QPointF point) const;
    QRectF map(const QRectF &box) const; // never turned inside out
    QRegion map(const QRegion &region) const;

    // In dots of the target.
    bool outline(const QPainterPath &path) { return drawOutline(path); }
    bool shape(const QPainterPath &path) { return fill(path, state.brush, state.operation) && drawOutline(path); }
    bool fill(const QPainterPath &path, const MetafileBrush &brush, RasterOperation operation);

    // The characters as bytes; the advances in the file's units, or none for the font's own.
    bool text(QPointF at, QByteArrayView text, const QList<int> &advances);
    bool picture(const QRectF &box, bool mirrored, bool flipped, const QImage &image, const QRect &source,
                 RasterOperation operation);
    bool clip(const QRegion &to); // in dots of the target
    QRegion whole() const { return target.rect(); }

private:
    bool drawOutline(const QPainterPath &path);
    bool affords(const QPainterPath &path, double perDot);
    void setOperation(RasterOperation operation);

    QImage &target;
    QPainter painter;
    const double zoom;
    const int dpi;
    double budget = 5e9;
};
