#pragma once

#include "controls/memobox.h"

// A script, an SQL command or a help text. Positions count a line end as two characters, as the conversion does.
class ScriptText : public MemoBox
{
    Q_OBJECT

public:
    explicit ScriptText(QWidget *owner = nullptr);

    QStringList lines() const; // none for an empty text
    void setLines(const QStringList &lines);

    int selectionStart() const;
    int selectionLength() const;
    void select(int start, int length); // and scrolls there

    // In place of the selection; the clipboard keeps the text. The caret goes to this place in it, or behind it.
    void InsertScriptText(const QString &text, int caret = -1);
    bool find(const QString &capitals); // from the selection on, then from the beginning
    void moveLines(bool toTheRight);    // those of the selection, by one blank

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    int placeAt(int position) const; // in the document
    int positionAt(int place) const;
};
