#pragma once

#include "controls/form.h"
#include "editor/pageeditor.h"
#include "formats/chartsettings.h"

// The settings of a chart object. Each change is stored at once, so the page shows it while the dialog is open.
class TFrmConfigGraph : public Form
{
public:
    TFrmConfigGraph(PageEditor &editor, int object, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    void captionFields(const QString &key, const QString &title, ChartCaption &caption);
    void generalTab();
    void panelTab();
    void legendTab();
    void axisTab(const QString &key, ChartAxis &axis);
    void barFields();
    void scaleFields();
    void limitFields(const QString &name, const QString &caption, QString &value, bool *automatic);
    void seriesTab();
    void markFields();
    void borderButton(const QString &name, ChartBorder &border);
    template <class T> Value<T> ofSeries(T ChartSeries::*member);

    Result<> chooseField(const QString &caption, QString &value);
    Result<> store();

    PageEditor &editor;
    const int object;
    QString text;                                     // as it is stored
    ChartSettings stored, chart;                      // and as it is shown
    int row = 0;                                      // the series that is shown
    QList<std::pair<QWidget *, const bool *>> limits; // of the y scale, with what makes them automatic
    QList<QWidget *> onlyBars, onlyManual, onlyDeep;
    QWidget *pie = nullptr;
};

class TFrmDBBorderEditor : public Form
{
public:
    explicit TFrmDBBorderEditor(ChartBorder &border, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    ChartBorder &border;
    QWidget *styles;
};

class TFrmDBPatterEditor : public Form
{
public:
    TFrmDBPatterEditor(int &color, int &style, QWidget *owner = nullptr);
};

class TFrmDBValores : public Form
{
public:
    TFrmDBValores(const QString &caption, double &value, QWidget *owner = nullptr);
};

// The field that an end or the step of the scale is taken from.
class TFrmDBValorCampo : public Form
{
public:
    TFrmDBValorCampo(const QString &caption, const QStringList &fields, int &chosen, QWidget *owner = nullptr);
};
