#pragma once

#include "host/host.h"
#include "store/printer.h"
#include "store/projectvalues.h"

#include <functional>
#include <optional>

struct ProjectLayout;

// How a document is printed. The print dialog and an unattended run go the same way: choose a printer, take what is
// proposed for it, and confirm. Between the last two a person changes what the dialog shows.
struct PrintSettings
{
    PrinterDescription printer;
    PrinterMode mode; // copies, resolution, duplex; its tray follows from the trays
    TBinSource trays;
    QString trayList;        // a line "PPCC=tray" for each page and copy
    QList<int> missingTrays; // asked for, but the printer has no such ones
    QPoint offset;           // 1/10 mm
    int pages = 0;           // 0 all, 1 the current one, 2 a range
    int firstPage = 1, lastPage = 1;
    bool even = true, odd = true;
    int objects = 0; // 0 all, 1 those with data, 2 overlay
    bool intoFile = false;
    QString printFile;

    // Blank forms: what pages show without data.
    bool masks = false;
    std::vector<int> MaskPages; // their places in the project
    bool allCopies = true;      // one for each copy

    // The tray of a page and copy: its own one, else the job's.
    int trayOf(int pageCode, int copy) const;
};

// The printer of that name; without a name the one that the project was made for, else the system's default printer.
// Null when there is none: what was meant for paper doesn't go elsewhere.
const PrinterDescription *chosenPrinter(const std::vector<PrinterDescription> &printers, const QString &name,
                                        const QString &projectDriver);
// The printer that the run asks for. Nothing, and a message or an entry in the log, when it isn't there, or when the
// print service has a trouble and hasn't told its printers.
std::optional<PrinterDescription> choosePrinter(Host &host, const ProjectRecord &project,
                                                const std::vector<PrinterDescription> &printers,
                                                const QString &outage = {});

// The run's wishes, where it has any, and the project's, fitted to what the printer can do. The host's job tells of the
// document: DocPageCount, DocCurrentPage, and the lot that is printed.
PrintSettings proposedPrintSettings(const Host &host, const ProjectRecord &project, const PrinterDescription &printer);
void choosePages(PrintSettings &settings, const JobSettings &job, int pages); // all, the current one or the range
int heldPage(const JobSettings &job, int page); // a typed page, within the document or lot
int mostCopies(const PrinterDescription &printer);

// Checks the settings, asks a person for the print file and about an unusual resolution, and keeps them in the run as
// the next print's proposals. False when that was refused, which has been told.
bool confirmPrintSettings(Host &host, const ProjectRecord &project, PrintSettings &settings);

// All of it at once, as an unattended run does.
std::optional<PrintSettings> confirmedPrintSettings(Host &host, const ProjectRecord &project,
                                                    PrintSystem &system = printSystem());
// The print dialog, which also offers trays for the copies of each page.
using AskPrintSettings =
    std::function<std::optional<PrintSettings>(Host &host, const ProjectLayout &document, PrintSystem &system)>;

// The file to print into, empty when it goes to the printer.
QString printFileFor(const PrinterDescription &printer, const RunParameters &run);

// The settings of a job that follow from the request of a run, made when its document is opened.
void deriveJobSettings(Host &host, const ProjectContent &project);
