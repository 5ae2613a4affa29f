#pragma once

#include "controls/form.h"

// Where a new page goes, and what it is. In a plain-text project it is a whole document.
class TFrmInserePagina : public Form
{
public:
    TFrmInserePagina(const QStringList &kinds, int &kind, bool &isBefore, QWidget *owner = nullptr);
};

class TFrmLocalizaPagina : public Form
{
public:
    TFrmLocalizaPagina(int &page, int pages, QWidget *owner = nullptr);
};
