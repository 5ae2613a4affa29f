#pragma once

#include "controls/form.h"
#include "drivers/catalogue.h"
#include "drivers/projectprinter.h"
#include "editor/pageeditor.h"
#include "scripted/scripteditor.h"
#include "store/projectvalues.h"

// A project as a whole: its name, what it is printed on, and what becomes of its data. Without a work folder it is a
// new one, which begins with the system's printer.
class TFrmOpenProjectnew : public Form
{
public:
    explicit TFrmOpenProjectnew(ProjectRecord &project, const QString &workFolder = {}, QWidget *owner = nullptr,
                                const ScriptEditing &editing = {});

protected:
    void refresh() override;

private:
    void projectTab();
    void paper();
    void trays();
    void sheets();
    void scriptTab();
    void entryTab();
    void pdfTab();
    void buttons();

    void takeDriver(int place);
    Result<> setDefaults();
    Result<> clearScript();
    Result<> openScript(Result<bool> (*open)(const ScriptEditing &, QWidget *));
    Result<> apply();

    ProjectRecord &project, edited;
    const QString script; // its file; empty in a new project
    ScriptEditing editing;
    DriverCatalogue catalogue;
    QStringList drivers;
    Driver driver;
    PrinterChoice chosen;
    QPoint offset;
    tpdfconv options;

    QTabWidget *tabs = nullptr;
    QLineEdit *description = nullptr;
    QComboBox *tipopapel = nullptr, *tipobin = nullptr, *tipobinaux = nullptr, *resolucao = nullptr;
    QSpinBox *tamx = nullptr, *tamy = nullptr, *qtdintercala = nullptr, *copias = nullptr;
    QWidget *orientacao = nullptr, *duplex = nullptr;
    QPushButton *btncriarscript = nullptr, *btnscript = nullptr, *btnlimpascript = nullptr, *btnconfirma = nullptr;
};

// Changes the open project. Asks before a smaller paper or printer takes room from its pages.
Result<> configureProject(PageEditor &editor, QWidget *owner);
