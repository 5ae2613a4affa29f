#pragma once

#include "controls/colorgrid.h"
#include "controls/form.h"

// How a colour is chosen everywhere: the grid with its palettes, the three parts as numbers, and a sample.
class ColorSection : public QWidget
{
    Q_OBJECT
public:
    explicit ColorSection(QWidget *owner = nullptr);

    Color color() const { return now; }
    void setColor(Color color);

signals:
    void picked(Color color);

private:
    void pick(Color color);
    void showParts();

    Color now = -0x7FFFFFFF; // none yet
    TImpColorGrid *grid;
    QSpinBox *parts[3];
    QWidget *sample;
    bool showing = false;
};

// Asks for one colour.
class TFrmCor : public Form
{
    Q_OBJECT
public:
    explicit TFrmCor(Color &PickedColor, QWidget *owner = nullptr);
};

QIcon colorIcon(Color color);
