#pragma once

#include "drivers/catalogue.h"
#include "printing/listform.h"

// The printers of this machine, and the drivers that projects can be made for.
class TFrmDrivers : public ListForm
{
public:
    explicit TFrmDrivers(QWidget *owner = nullptr, PrintSystem &system = printSystem());

protected:
    void refresh() override;

private:
    void printerButtons();
    void driverButtons();
    Result<> include(Result<> (DriverCatalogue::*how)(const PrinterDescription &));
    Result<> importDriver();
    Result<> editTrays();

    const std::vector<PrinterDescription> printers;
    int chosen;
    DriverCatalogue catalogue;
    std::vector<QPushButton *> forDrivers;
};
