#pragma once

#include "controls/form.h"
#include "editor/designersettings.h"

// The unit in which lengths are shown (PROJECT::ESCALA) and the zoom of the magnifier in percent.
class TFrmEscala : public Form
{
public:
    TFrmEscala(int &unit, int &zoom, QWidget *owner = nullptr);
};

// Where projects are looked for and stored. The folder exists when the dialog is confirmed.
class TFrmPastaDefault : public Form
{
public:
    explicit TFrmPastaDefault(QString &folder, QWidget *owner = nullptr);
};

// Automatic saving; stores the settings itself.
class TFrmAutoSave : public Form
{
public:
    explicit TFrmAutoSave(DesignerSettings &settings, QWidget *owner = nullptr);
};

// A paper and rotation of its own for one page: a paper code, and 0, 1 or 90.
class TFrmAlterarFormato : public Form
{
public:
    TFrmAlterarFormato(int &Rotation, int &PaperCode, QWidget *owner = nullptr);
};
