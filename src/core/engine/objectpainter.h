#pragma once

#include "engine/chart.h"
#include "engine/pagepainter.h"
#include "pagegeometry.h"
#include "recordvalues.h"
#include "render/barcode.h"

// Draws the objects of one page: works out what each shows and hands its drawing record to its renderer.
class ObjectPainter
{
public:
    void DrawObject(const ObjectLayout &object, int record, QPoint cell);

    const ProjectLayout &project;
    const PageData &data;
    const RecordValues &values;
    const PageScale &scale;
    PictureFiles &pictures;
    RenderState &render;
    Canvas &canvas;
    PageOutcome &outcome;

private:
    QRect placeOf(const ObjectLayout &object, QPoint cell) const;
    void drawText(const ObjectLayout &object, const QRect &box, const FieldValue *value);
    void drawBubbles(const ObjectLayout &object, const QRect &box, const FieldValue *value);
    void drawBox(const ObjectLayout &object, const QRect &box, const FieldValue *value);
    void drawLine(const ObjectLayout &object, const QRect &box);
    void drawPicture(const ObjectLayout &object, QPoint cell, Picture picture, QSize design, char stretch);
    void drawImage(const ObjectLayout &object, QPoint cell, const FieldValue *value);
    void drawBarcode(const ObjectLayout &object, QRect box, const FieldValue *value);
    void drawChart(const ObjectLayout &object, const QRect &box, int record, const FieldValue *value);
    void mark(const ObjectLayout &object, const QRect &box);
};
