#pragma once

#include "controls/form.h"
#include "editor/pageeditor.h"

class QListWidget;

namespace lvdesign {

// Objects of the page are chosen from a list, on request of some kinds alone.
class TFrmSelObjects : public Form
{
public:
    explicit TFrmSelObjects(PageEditor &editor, QWidget *owner = nullptr);

private:
    QListWidget *newList(const QString &name);
    void addObject(QListWidget *to, const ObjectRecord &object);
    void fillObjects(bool all); // of the kinds that are ticked; what was chosen goes
    void choose();
    void giveBack();

    PageEditor &editor;
    QListWidget *ListBox1, *ListBox2; // the objects, and those chosen
    QList<std::pair<QCheckBox *, ObjectKind>> kinds;
};

} // namespace lvdesign
