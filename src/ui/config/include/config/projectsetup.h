#pragma once

#include "controls/form.h"
#include "drivers/catalogue.h"
#include "drivers/projectprinter.h"
#include "editor/pageeditor.h"
#include "scripted/scripteditor.h"
#include "store/projectvalues.h"

// What a project that is open already brings to its dialog.
struct OpenedProject
{
    QString workFolder{};
    std::vector<PageRecord> pages{};
    ScriptEditing editing{}; // also when and how the project is saved by itself
    std::function<bool()> isModified{};
    std::function<Result<>(const ProjectRecord &)> store{};
};

// A project as a whole: its name, what it is printed on, and what becomes of its data. One that isn't open is new and
// begins with the system's printer.
class TFrmOpenProjectnew : public Form
{
public:
    explicit TFrmOpenProjectnew(ProjectRecord &project, QWidget *owner = nullptr, const OpenedProject &opened = {});

    // With what stands in the dialog now. While a window lies over it, only that window may save, and it asks by
    // itself.
    Result<> ApplyAndSaveProject(bool ask);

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
    int ownPaper() const;
    Result<> changePaper();
    Result<> changeTrays();
    Result<> setDefaults();
    Result<> clearScript();
    Result<> openScript(Result<bool> (*open)(const ScriptEditing &, QWidget *));
    Result<> apply();
    bool complete(); // `edited`, from all that was chosen; false without a printer that knows its margins

    ProjectRecord &project, edited;
    const OpenedProject opened;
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
    QSpinBox *qtdintercala = nullptr, *copias = nullptr;
    QWidget *orientacao = nullptr, *duplex = nullptr;
    QPushButton *btncustom = nullptr, *btncustompage = nullptr;
    QPushButton *btncriarscript = nullptr, *btnscript = nullptr, *btnlimpascript = nullptr, *btnconfirma = nullptr;
};

// Changes the open project. Asks before a smaller paper or printer takes room from its pages.
Result<> configureProject(PageEditor &editor, QWidget *owner);
