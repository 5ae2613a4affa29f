#pragma once

#include <QWidget>

#include <functional>

// Lies over a check box or the options of a group box, and marks them: by Space, by their letters or by the mouse. The
// page draws the marks.
class MarkBox : public QWidget
{
    Q_OBJECT
public:
    // Without options there is one mark, "S" or "N".
    MarkBox(const QList<QRect> &options, bool showsText, QWidget *owner);

    QString value;
    std::function<QString(int option)> toggled; // the value with an option marked or unmarked
    void press(QPoint at);                      // marks what is there

signals:
    void changed();

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    void set(const QString &now);
    void toggle();

    const QList<QRect> options;
    const bool showsText;
    int current = 0;
};
