#pragma once

#include "editor/pageeditor.h"
#include "formats/expression.h"

// The fields of the page shown. The one under ProjectSession::Fields may be half edited in a dialog.

QList<FieldSlot> fieldsOfPage(const PageEditor &editor); // as expressions see them

Result<> addField(PageEditor &editor); // begins a new one, with code, place and name; storeField or cancel ends it
Result<> checkFieldName(const PageEditor &editor);
// Posts the field after its checks; the objects that show it follow.
Result<> storeField(PageEditor &editor);
Result<> deleteField(PageEditor &editor); // with the objects that show it; undo doesn't bring them back
// What names a field in its text and so loses it under another name: expressions, conditions, slips, charts, rules, and
// the check boxes that go out with another one. Nothing of it is rewritten.
QStringList usesOfField(const PageEditor &editor, const QString &name);
Result<> orderFields(PageEditor &editor, const QList<int> &codes);
// Makes the field a key of its page: "PK", "AK1" to "AK9", or none. A code belongs to one field; another one loses it.
Result<> giveKey(PageEditor &editor, const QString &code);
