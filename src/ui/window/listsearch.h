#pragma once

#include <QElapsedTimer>
#include <QObject>

class QKeyEvent;

// Finds what is typed into a list, be it a table, a closed box or an open one: words with their accents and blanks,
// from any key or input method. The same word chooses the same value, whatever was chosen before; a letter alone goes
// to the next value that begins with it.
class ListSearch : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct List;
    bool press(const List &list, const QKeyEvent &key);
    bool type(const List &list, const QString &letters);
    void choose(const List &list, int row);

    QString word;            // as far as it is typed
    qsizetype behindPause{}; // what of it came before the last pause
    int chosen = -1;         // by it
    QElapsedTimer sinceKey;
};
