#pragma once

#include "controls/form.h"
#include "editor/align.h"

// Windows that ask how the selected objects are to lie; their callers move them.

// One way across the page and one down, counted as the lists show them; 0 leaves a direction as it is.
class TFrmAlinhamento : public Form
{
public:
    TFrmAlinhamento(int &horizontal, int &Vertical, QWidget *owner = nullptr);
};

// The same as twelve buttons, of which one click is the whole answer.
class TFrmAlinha : public Form
{
public:
    explicit TFrmAlinha(Alignment &AlignCode, QWidget *owner = nullptr);
};

// Enter keeps the angle that the objects have.
class TFrmRotacao : public Form
{
public:
    explicit TFrmRotacao(int &Angle, QWidget *owner = nullptr);
};
