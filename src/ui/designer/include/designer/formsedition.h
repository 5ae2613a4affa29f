#pragma once

#include "editor/pageeditor.h"
#include "window/commands.h"

namespace lvdesign {

// The forms edition is the designer for single pages: they are kept as forms and have no project of their own, so it
// offers fewer commands, some under another name.
CommandGroup forForms(CommandGroup group);

// The name of a form, and for a new one its template.
class TFrmNovoFormulario : public Form
{
public:
    explicit TFrmNovoFormulario(QString &name, QWidget *owner = nullptr);
    TFrmNovoFormulario(QString &name, int &type, QWidget *owner = nullptr);

private:
    void nameAndButtons(QString &name, int *type);
};

Result<> newForm(PageEditor &editor, QWidget *owner);
Result<> renameForm(PageEditor &editor, QWidget *owner);

} // namespace lvdesign
