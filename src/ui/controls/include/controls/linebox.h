#pragma once

#include <QLineEdit>

// A box of one line. One for a number or a date has Qt::ImhPreferNumbers among its input method hints: what is typed or
// pasted first replaces all of it, after a click, too, and the next click sets the caret. So does one for a letter.
// Texts keep the caret where one clicks. What is pasted and can't be taken is told.
class LineBox : public QLineEdit
{
public:
    using QLineEdit::QLineEdit;

protected:
    bool isValue() const { return inputMethodHints().testFlag(Qt::ImhPreferNumbers) || maxLength() == 1; }
    virtual void showValue() {} // as it is typed
    virtual void take(const QString &copied);

    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void dropEvent(QDropEvent *event) override;

    bool wasClicked = false; // since it was entered, or its window
};

// For the boxes with arrows.
LineBox *valueLine();
