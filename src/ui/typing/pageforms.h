#pragma once

#include "controls/form.h"

// A question that somebody answers without a look at it. It lies in the window of its owner, which is blocked
// meanwhile: a window of its own would miss the keys that come before it is in front, and those behind its Enter.
class EntryQuestion : public Form
{
public:
    EntryQuestion(const QString &title, QWidget *owner);

    // Until it is answered, which deletes it. The next key reaches what the work has made.
    void ask(const Handler &confirmed);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void block(bool isBlocked);
    void centre();

    const QPointer<QWidget> editor; // has the keyboard again behind it
};

// Where a new page goes, and what it is. In a plain-text project it is a whole document.
class TFrmInserePagina : public EntryQuestion
{
public:
    TFrmInserePagina(const QStringList &kinds, int kind, QWidget *owner = nullptr);

    int kind;
    bool isBefore = false;
};

class TFrmLocalizaPagina : public EntryQuestion
{
public:
    TFrmLocalizaPagina(int page, int pages, QWidget *owner = nullptr);

    int page; // from 1
};
