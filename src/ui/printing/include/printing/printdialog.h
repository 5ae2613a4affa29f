#pragma once

#include "controls/form.h"
#include "engine/layout.h"
#include "output/printsettings.h"

class QListWidget;
class QTabWidget;

// Asks a person how a document is printed; an unattended run answers for itself.
std::optional<PrintSettings> askPrintSettings(Host &host, const ProjectLayout &document, PrintSystem &system);

class TFrmPrinter : public Form
{
public:
    TFrmPrinter(Host &host, const ProjectLayout &document, PrintSystem &system, QWidget *owner = nullptr);

    PrintSettings settings;

protected:
    void refresh() override;

private:
    void printerFields();
    void trayFields();
    void sheetFields();
    void pageFields();
    void maskFields();
    void refreshMasks();
    Result<> excludePages();
    Result<> includeAllPages();
    void buttons();

    int printerPlace() const; // -1: none is chosen, or it has gone
    void takePrinter(int place);
    Result<> setDefaults();
    Result<> changeTrays();
    Result<> apply();

    Host &host;
    const ProjectLayout &document;
    PrintSystem &system;
    std::vector<PrinterDescription> printers;
    std::vector<int> maskPages; // whose blank forms are printed
    bool allCopies = true;

    QComboBox *impressoras = nullptr, *resolucao = nullptr, *tipobin = nullptr, *tipobinaux = nullptr;
    QSpinBox *qtdintercala = nullptr, *copias = nullptr, *paginaini = nullptr, *paginafim = nullptr;
    QTabWidget *tabs = nullptr; // pages or masks
    QListWidget *vtpagesel = nullptr;
    std::vector<QWidget *> parity;
    QWidget *duplex = nullptr, *paginas = nullptr, *intercala = nullptr, *tofile = nullptr;
    QPushButton *btncustompage = nullptr, *Btndefault = nullptr, *BtnConfirma = nullptr;
};
