#pragma once

#include "host/host.h"
#include "store/printer.h"
#include "store/projectvalues.h"

#include <optional>

// How a document is printed: the run's wishes, where it has any, and the project's, fitted to what the printer can do.
struct PrintSettings
{
    PrinterDescription printer;
    PrinterMode mode; // of the first tray
    TBinSource trays;
    QString trayList; // a line "PPCC=tray" for each page and copy
    QPoint offset;    // 1/10 mm
    int firstPage = 1, lastPage = 1;
    bool even = true, odd = true;
    int objects = 0; // 0 all, 1 those with data, 2 overlay
    QString printFile;

    // The tray of a page and copy; 0 keeps the one in use.
    int trayOf(int pageCode, int copy) const;
};

// The printer of that name; without a name the one that the project was made for, else the system's default printer.
// Null when there is none: what was meant for paper doesn't go elsewhere.
const PrinterDescription *chosenPrinter(const std::vector<PrinterDescription> &printers, const QString &name,
                                        const QString &projectDriver);

// What the print dialog would be confirmed with. Nothing when no printer serves or no page is chosen; the log says why.
// The choices are kept in the run, as the next print's proposals.
std::optional<PrintSettings> confirmedPrintSettings(Host &host, const ProjectRecord &project, int documentPages,
                                                    PrintSystem &system = printSystem());

// The file to print into, empty when it goes to the printer.
QString printFileFor(const PrinterDescription &printer, const RunParameters &run);

// The settings of a job that follow from the request of a run, made when its document is opened.
void deriveJobSettings(Host &host, const ProjectContent &project);
