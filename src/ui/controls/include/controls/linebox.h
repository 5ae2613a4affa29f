#pragma once

#include <QLineEdit>

// A box of one line. The first click into a value selects all, whatever opened the box. The next one sets the caret,
// and so does each click once there is a caret; a letter alone is always selected. Other texts keep the caret where one
// clicks. What can't be taken is told: a key by a beep, a copied text by a message.
class LineBox : public QLineEdit
{
public:
    using QLineEdit::QLineEdit;
    void offer(); // to be typed over, also after a click

protected:
    bool isNumber() const { return inputMethodHints().testFlag(Qt::ImhPreferNumbers); } // or a date
    virtual bool isLetter() const { return maxLength() == 1; }
    virtual bool isValue() const { return isNumber() || isLetter(); }
    virtual void showValue() {} // as it is typed
    virtual void take(const QString &copied);

    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void dropEvent(QDropEvent *event) override;

    bool wasClicked = false; // and has a caret since
};

// For the boxes with arrows.
LineBox *valueLine();
