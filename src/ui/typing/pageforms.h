#pragma once

#include "controls/form.h"

// Where a new page goes, and what it is. In a plain-text project it is a whole document.
//
// It lies in the window of its owner, which is blocked meanwhile: who types ahead confirms it, and the next key reaches
// what accepted() has made. A window of its own would miss the keys that come before it is in front.
class TFrmInserePagina : public Form
{
public:
    TFrmInserePagina(const QStringList &kinds, int &kind, bool &isBefore, QWidget *owner = nullptr);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void block(bool isBlocked);
    void centre();
};

class TFrmLocalizaPagina : public Form
{
public:
    TFrmLocalizaPagina(int &page, int pages, QWidget *owner = nullptr);
};
