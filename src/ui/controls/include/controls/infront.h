#pragma once

#include <QObject>

class QWidget;

// While it lives, a window stays in front of the dialog that it belongs to: some window systems raise a modal dialog
// above it at every click.
class InFront : public QObject
{
public:
    InFront(QWidget *window, QWidget *dialog); // ends with the window

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *const window, *const dialog;
};
