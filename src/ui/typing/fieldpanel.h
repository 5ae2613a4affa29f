#pragma once

#include <QWidget>

class QLabel;
class QTableWidget;

// The fields of the label being typed, with their values as they print. Fields that the page doesn't show are typed
// here.
class FieldPanel : public QWidget
{
    Q_OBJECT
public:
    struct Line
    {
        QString label, value;
        bool isTyped = true;
    };

    explicit FieldPanel(QWidget *owner = nullptr);

    void setNotice(const QString &text);                             // what the operator must know all the time
    void showFields(const QString &title, const QList<Line> &lines); // in the order of the record
    void setCurrent(int slot, const QString &hint, const QString &instructions); // -1 none
    // Makes room for an editor in the place of a value.
    void place(QWidget *editor, int slot);
    QWidget *editorParent() const;

signals:
    void chosen(int slot);

private:
    QLabel *notice, *title, *name, *hint, *instructions;
    QTableWidget *table;
};
