#pragma once

#include "editor/create.h"

// What one object shows, and the field it belongs to. None of this is in the undo journal.

// Text that a person types: TEXT of a Box, CheckBox or Label, the definition in VARLABEL of computed objects (lines
// ended by CR LF), title, items and columns of a GroupBox.
bool hasOwnText(const ObjectRecord &object);
QString ownText(const ObjectRecord &object);
Result<> setOwnText(PageEditor &editor, int code, const QString &text);
GroupBoxChoice groupBoxOf(const ObjectRecord &object);
Result<> setGroupBox(PageEditor &editor, int code, const GroupBoxChoice &choice);

bool showsField(const ObjectRecord &object);
std::vector<const FieldRecord *> fieldsFor(const PageEditor &editor, ObjectKind kind);
// The object's copy of what its field is: name, sample, lines, pictures of the size given.
void showField(ObjectRecord &object, const FieldRecord &field, QSize picture);
Result<> swapField(PageEditor &editor, int code, int field);

// A chart's settings for another field, or for a changed one: its own settings stay, value types, numbers of rows and
// series and the sample rows are the field's.
QString RewriteChartConfig(const QString &config, const QString &valueTypes, const QString &values, int lines,
                           int series);
