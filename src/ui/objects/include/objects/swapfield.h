#pragma once

#include "controls/form.h"
#include "editor/pageeditor.h"

#include <QIcon>

class QListWidget;

QIcon fieldIcon(int glyph); // of a field's type, by the numbers of fieldGlyph()

// Chooses another field for an object among those that its kind can show.
class TFrmTrocaFields : public Form
{
public:
    TFrmTrocaFields(const PageEditor &editor, const ObjectRecord &object, int &field, QWidget *owner = nullptr);

private:
    QListWidget *ListBoxEdit;
};
