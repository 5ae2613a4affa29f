#pragma once

#include "controls/form.h"
#include "formats/chartrows.h"
#include "store/records.h"

class QListWidget;

// One row of a chart: its x, and a value and a colour for each series.
class TFrmDigitaGraphvalues : public Form
{
public:
    TFrmDigitaGraphvalues(QString &RowText, const QString &types, int series, QWidget *owner = nullptr);

private:
    void xField(const QString &type);

    ChartRow row;
};

// The rows that a Graphic field begins with, and how many rows and series it has.
class TFrmDigitaGraph : public Form
{
public:
    explicit TFrmDigitaGraph(FieldRecord &field, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    void rowButtons();
    void normalise(bool padRows = false);
    QString types() const;
    Result<> change();
    Result<> insert(bool before);
    Result<> remove();

    QString xType, yType;
    int lines, series;
    QStringList rows;
    int current = 0;
    QListWidget *Memo1 = nullptr;
    QLabel *header = nullptr;
};
