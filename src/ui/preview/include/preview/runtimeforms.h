#pragma once

#include "drivers/catalogue.h"
#include "output/passthrough.h"
#include "printing/listform.h"
#include "store/projectvalues.h"
#include "store/records.h"

// How a compiled project is printed on this machine: its driver, trays, offset and sides.
class TFrmConfigForm : public Form
{
public:
    TFrmConfigForm(ProjectRecord &project, const std::vector<PageRecord> &pages, QWidget *owner = nullptr,
                   PrintSystem &system = printSystem());

protected:
    void refresh() override;

private:
    bool findDriver(PrintSystem &system);
    void takeDriver(const QString &name);
    Result<> changeDriver();
    Result<> changeTrays();
    void store();

    ProjectRecord &project;
    const std::vector<PageRecord> pages;
    DriverCatalogue catalogue;
    bool hasDriver;
    Driver driver;
    TBinSource trays;
    QString trayList;
    QPoint offset;
    int sides;

    QComboBox *tipobin, *tipobinaux;
    QSpinBox *qtdintercala;
    QPushButton *btncustompage, *BtnConfirma;
    QWidget *duplex;
    QList<QWidget *> forDriver;
};

// Whether previews are shown in a window or made as PDF files, for all projects.
class TFrmConfigurarPreview : public Form
{
public:
    explicit TFrmConfigurarPreview(QWidget *owner = nullptr);

private:
    bool asPdf;
};

// The printer for a file that is printed without a project, which is done here too.
class TFrmByPass : public ListForm
{
public:
    explicit TFrmByPass(const PassThrough &what, QWidget *owner = nullptr, PrintSystem &system = printSystem());

protected:
    void refresh() override;
    void reject() override;
    void closeEvent(QCloseEvent *event) override;

private:
    Result<> print();

    const PassThrough what;
    PrintSystem &system;
    const std::vector<PrinterDescription> printers;
    int chosen = -1, copies = 1;
    QSpinBox *copias = nullptr;
    QPushButton *BitBtn1;
    bool isClosing = false;
};
