#pragma once

#include "platform/canvas.h"

#include <QIcon>
#include <QStringList>

// Lines and fills as lists offer them, in the order of their stored codes.
QStringList lineStyleNames(); // "Solida" to "Transparente"
QStringList fillStyleNames(); // "Solido" to "Vertical"
QIcon lineStyleIcon(PenStyle style);
QIcon fillStyleIcon(BrushStyle style);

// So much of one colour, and the rest of another: for what is drawn on the windows' own colours, light or dark.
QColor mixedColor(const QColor &one, const QColor &other, double share);

// A type of data field ("String", "Float" ...) as a small picture.
QIcon fieldTypeIcon(const QString &type);
