#pragma once

#include "controls/form.h"
#include "editor/pageeditor.h"

class QListWidget;

namespace lvdesign {

// Which of the last operations on the page is taken back.
class Tfrmdesfaz : public Form
{
public:
    Tfrmdesfaz(PageEditor &editor, QWidget *owner);

    char UndoKind = 0;

private:
    QListWidget *ListBox1;
};

Result<> undo(PageEditor &editor, QWidget *owner);

} // namespace lvdesign
