#pragma once

#include "editor/fieldlist.h"

#include <QWidget>

class QDropEvent;
class QListWidget;

namespace lvdesign {

// A floating list of the page's fields, or of the texts that are worked out, from which they are dragged to the page.
class TFrmDbObjects : public QWidget
{
public:
    TFrmDbObjects(PageEditor &editor, FieldTool tool, const QString &button, QWidget *owner);

    const QString &button() const { return toolButton; } // the tool button that opened it

    bool brings(const QDropEvent *event) const;
    QList<int> chosen() const;   // from top to bottom
    ObjectKind computed() const; // the kind of the chosen text that is worked out; None for fields

protected:
    bool event(QEvent *event) override;

private:
    PageEditor &editor;
    const FieldTool tool;
    const QString toolButton;
    QListWidget *ListBoxEdit;
};

} // namespace lvdesign
