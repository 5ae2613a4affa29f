#pragma once

#include "editor/create.h"

// What the creators of all kinds share.

ObjectRecord newObject(ObjectKind kind, QPoint at); // all columns empty but those that every object has
void takeText(ObjectRecord &object, const ObjectRecord &preferences); // font, alignment and border
void takeBox(ObjectRecord &object, const ObjectRecord &preferences);  // corners, filling and lines
inline void setSize(ObjectRecord &object, QSize size)
{
    object.width = size.width();
    object.height = size.height();
}
QSize plainTextSize(const PageEditor &editor, const ObjectRecord &font, const QString &text);
QString withLineEnds(const QStringList &lines); // each ended by CR LF

Result<ObjectRecord> newEdit(const PageEditor &editor, QPoint at, int field);

Result<int> insertSelected(PageEditor &editor, const ObjectRecord &object,
                           const std::function<void(ObjectRecord &)> &named = {});
