#pragma once

#include "engine/layout.h"
#include "pagegeometry.h"
#include "render/barcode.h"
#include "render/renderers.h"

#include <array>

// What an object shows: values of a record on a printed page, stand-ins for them in the designer.
struct ObjectContent
{
    QString text; // of a text; the value of a barcode, the rows of a chart, the marked options of a group box
    char checked = 'N';
    Picture picture;
    QSize pictureSize; // in the dots of the design
    char stretch = 'N';
    std::array<QString, 3> chartLimits; // of the value axis, where they come from fields: maximum, minimum, step
};

// Puts an object and what it shows into its drawing record, and has it drawn.
class ObjectDrawing
{
public:
    // Answers the place that it takes, which for texts that size themselves and for barcodes follows from the content.
    QRect draw(const ObjectLayout &object, const ObjectContent &content, QPoint cell);
    QRect placeOf(const ObjectLayout &object, QPoint cell) const;                     // as it is stored
    QSize storedSize(const ObjectLayout &object, const ObjectContent &content) const; // in 1/96 inch

    const PageScale &scale;
    RenderState &render;
    Canvas &canvas;
    QList<GroupOption> *options = nullptr; // for who wants to know where those of a group box are

private:
    TobLabel labelOf(const ObjectLayout &object, const QRect &box, const ObjectContent &content) const;
    TobCodBar barcodeOf(const ObjectLayout &object, const QRect &box, const ObjectContent &content) const;
    TobCodBar bubblesOf(const ObjectLayout &object, const QRect &box, const ObjectContent &content) const;
    QRect drawText(const ObjectLayout &object, const QRect &box, const ObjectContent &content);
    void drawBox(const ObjectLayout &object, const QRect &box, const ObjectContent &content);
    void drawLine(const ObjectLayout &object, const QRect &box);
    QRect drawPicture(const ObjectLayout &object, QPoint cell, const ObjectContent &content);
    QRect drawBarcode(TobCodBar code);
    void drawChart(const ObjectLayout &object, const QRect &box, const ObjectContent &content);
};
