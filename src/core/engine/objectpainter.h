#pragma once

#include "engine/pagepainter.h"
#include "engine/recordvalues.h"
#include "objectdrawing.h"

QString damagedPicture(const QString &name); // as the user is told of one that the project holds

// Draws the objects of one page: works out what each shows of its record.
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
    bool contentOf(const ObjectLayout &object, int record, ObjectContent &content);
    bool blankOf(const ObjectLayout &object, ObjectContent &content); // on a form that somebody else fills in
    bool pictureOf(const ObjectLayout &object, const FieldValue *value, ObjectContent &content);
    QString barcodeValue(const ObjectLayout &object, const FieldValue &value) const;
    void tellUnscannable(const ObjectLayout &object, const FieldValue &value);
    void mark(const ObjectLayout &object, const QRect &box);
};
