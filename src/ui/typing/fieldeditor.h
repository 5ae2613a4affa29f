#pragma once

#include "engine/layout.h"

#include <QIcon>
#include <QWidget>

// A picture that the operator may choose for an Image field.
struct PictureChoice
{
    QString name, caption, password; // the name is what the data file gets
    QIcon icon;
};

// What an editor is told of the place where it stands.
struct EditorPlace
{
    QFont font{};
    QList<QRect> options{}; // of a group box that the page shows, inside the editor
    bool isOnPage = false;
    QList<PictureChoice> pictures{};
    std::function<QString(const QString &)> wrap{}; // a text into lines as wide as its object
};

// The editor of one field: a line, a list, a box of several lines, or a frame around marks that the page itself shows.
class FieldEditor : public QWidget
{
    Q_OBJECT
public:
    FieldEditor(const FieldLayout &field, const EditorPlace &place, QWidget *owner);

    const FieldLayout field; // of its own: an editor may outlive its document for a moment

    void setValue(const QString &stored); // and nothing is typed yet
    void keepTyped() { shown = read(); }  // it is stored, and stays as it was typed
    bool isChanged() const { return typed() != shown; }
    Result<QString> value() const; // checked, as the data file gets it
    void selectAll();
    void press(QPoint at); // by a mouse that found no editor yet: this was the first click into it

signals:
    void typing();
    void marked(); // the page shows it at once
    void stepped(int by);
    void refused(const QString &why); // a copied text that can't be its value

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void makeControl(const EditorPlace &place);
    void makeList(const EditorPlace &place);
    void makeLine(const EditorPlace &place);
    void changeRows();
    QString typed() const { return read(); }

    QWidget *control = nullptr;
    std::function<QString()> read;
    std::function<void(const QString &)> write;
    const std::function<QString(const QString &)> wrap;
    QString shown;
};
