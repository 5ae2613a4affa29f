#pragma once

#include <QPlainTextEdit>

// A text of several lines. What no file of the system can hold is not taken, typed or pasted.
class MemoBox : public QPlainTextEdit
{
public:
    explicit MemoBox(QWidget *owner = nullptr);

    QString text() const; // lines end with CR LF, every other character is as it was typed

protected:
    void insertFromMimeData(const QMimeData *source) override;
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
};
