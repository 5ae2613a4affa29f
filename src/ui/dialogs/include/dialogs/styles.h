#pragma once

#include "controls/form.h"
#include "editor/style.h"

// Colour, style and thickness of one line. Only solid lines have a thickness.
class TFrmCorLine : public Form
{
public:
    explicit TFrmCorLine(LineRecord &line, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    LineRecord &line;
    QSpinBox *thickness;
};

// Fill, sides, corners and inner grid of a box, with the box as it will be drawn.
class TFrmBoxStyle : public Form
{
public:
    explicit TFrmBoxStyle(BoxStyle &BoxStart, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    void lineButton(const QString &name, const QString &caption, int line);

    BoxStyle &box;
    std::vector<std::pair<QPushButton *, const char *>> corners;
};

// What fits the text depends on its object (the title of a box, a memo, any other), and then on each other.
class Tfrmtextstyle : public Form
{
public:
    Tfrmtextstyle(TextObjectStyle &style, TextClass StyleMode, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    TextObjectStyle &style;
    const TextClass mode;
    bool lineWrap, dots;
    QWidget *wraps, *autoSize;
    QCheckBox *withDots;
    QComboBox *formats;
};

// Those of the preferences have no text inside.
class TFrmContornoStyle : public Form
{
public:
    explicit TFrmContornoStyle(BubbleStyle &style, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    BubbleStyle &style;
    QLineEdit *label = nullptr;
};

class TFrmDirectionLine : public Form
{
public:
    explicit TFrmDirectionLine(int &direction, QWidget *owner = nullptr);
};
