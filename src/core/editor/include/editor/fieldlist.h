#pragma once

#include "editor/pageeditor.h"

// The lists from which fields and computed texts are dragged to the page, one for each tool.
enum class FieldTool { Edit, CheckBox, GroupBox, Memo, Graphic, Image, BarCode, Computed };

struct FieldEntry
{
    int code = 0; // CODFIELD, or the number of a computed text
    QString text;
    int glyph = 0; // number of its type's picture
};
// The forms edition explains the fields that its templates have.
std::vector<FieldEntry> fieldEntries(const PageEditor &editor, FieldTool tool, bool formsEdition = false);

ObjectKind computedKind(int code); // the kind of object that a computed text becomes

// " (Nosso Número)": what follows a field's name in a list. The type is told where names are all there is.
QString FieldCaption(const QString &fieldName, const QString &type, bool formsEdition);
int fieldGlyph(const FieldRecord &field); // of a type, 0 to 16
