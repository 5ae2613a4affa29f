#pragma once

#include "drivers/driver.h"

class QWidget;

// The printer catalogue and what its window does with it. Questions and results go through the messages service, to the
// owner's window; an operation that somebody declines ends with a silent error. Every refusal leaves the table as it
// was.
class DriverCatalogue
{
public:
    explicit DriverCatalogue(QWidget *owner = nullptr) : owner(owner) {}
    DriverCatalogue(const DriverCatalogue &) = delete;

    Result<> open(); // by name
    // What the window lists; the row under its cursor is the selected driver.
    Dataset drivers;
    std::optional<Driver> driver(const QString &name); // moves the cursor there

    // ---- From printers

    // Adds the driver of every printer, or of one, that isn't there yet. Silent: printers that can't be asked are left
    // out.
    void IncludeAllDrivers(const std::vector<PrinterDescription> &printers, const QString &OnlyPrinter = {});
    bool CaptureDriver(const PrinterDescription &printer);      // false when it was there, or couldn't be asked
    Result<> IncludeDriver(const PrinterDescription &printer);  // asks before it changes a driver that is there
    Result<> IncludeSpecial(const PrinterDescription &printer); // with the values of the default driver
    bool CopyDefaultDriver(const QString &DriverName);

    // ---- The selected driver

    Result<> DeleteDriver();
    Result<> mayEditTrays();
    Result<> setTrays(const std::vector<TrayDescription> &trays); // stored in the order of their codes
    Result<> ExportDriver();

    // ---- Description files (".vdr")

    Result<> ImportDriverFile(const QString &FileName);
    Result<> IncludeBuiltInModel();

private:
    Result<> import(const QStringList &lines);
    Result<> agree(const QString &question) const;
    Result<> mayUpdate(const QString &name) const;
    Result<> copyDefault(const QString &name);
    Result<> post();
    bool find(const QString &name);

    QWidget *owner;
};

// One line for each printer, whether its driver is known, in "lvdriver_log.txt". Answers the file.
Result<QString> WritePrinterDiagnostics(const std::vector<PrinterDescription> &printers);

// Trays while they are edited: codes 1 to 9999, each once, with a name.
Result<> includeTray(std::vector<TrayDescription> &trays, int code, const QString &name);
Result<> renameTray(std::vector<TrayDescription> &trays, int index, const QString &name);
Result<> removeTray(std::vector<TrayDescription> &trays, int index);
