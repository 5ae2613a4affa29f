#pragma once

#include "editor/pageeditor.h"

class QWidget;

// The forms edition keeps a page of objects as a form (".sob") and not a project. A form is put on the page of a
// template, a project that is installed with the reference tables: 1 empty, 2 and 3 with a bank slip.

Result<> SavePageAsForm(PageEditor &editor, const QString &fileName);
// When no project was open and these fail, none is. A form that could be read only in part gets no name: the next save
// asks for one.
Result<> openForm(PageEditor &editor, const QString &fileName, QWidget *owner = nullptr);
Result<> NewFormFromTemplate(PageEditor &editor, int templateNumber, const QString &name);
