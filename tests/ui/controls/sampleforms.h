#pragma once

#include "controls/form.h"

// One form of each kind, as the programs build them: on values, on rows, and one that stores at every change.

struct Label
{
    QString name{QStringLiteral("ETIQUETA")};
    int columns = 3, unit = 377952, style = 0;
    char frame = 'N';
    double tax = 1.5;
    QString notes{QStringLiteral("duas linhas\r\nde texto")};
};

class TFrmLabel : public Form
{
public:
    explicit TFrmLabel(Label &label);

protected:
    void refresh() override;

private:
    Label &label;
    QComboBox *styles;
};

// Pages as they are edited in place.
class TFrmRows : public Form
{
public:
    TFrmRows(Dataset &pages, Dataset &fields);

protected:
    void refresh() override;

private:
    Dataset &pages;
    QPushButton *order;
};

// Writes its settings after every change.
class TFrmLive : public Form
{
public:
    explicit TFrmLive(QStringList &written);

private:
    int margin = 5;
    bool visible = true;
    QString title;
};

TablePointer pageTable(); // two pages, ETIQ and FICHA
TablePointer fieldTable();
