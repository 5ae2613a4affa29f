#pragma once

#include "platform/pdf.h"
#include "platform/printers.h"
#include "store/printerturn.h"
#include "store/records.h"

// How a job is printed. The print system keeps one set of these for a job.
struct PrinterMode
{
    int paper = 9;      // the system's paper code, 256 custom
    QSize customTenths; // 1/10 mm, upright, for paper 256 and papers that only another printer knows
    bool landscape = false;
    int tray = 0;   // 0 the printer's own choice
    int duplex = 1; // 1 simplex, 2 vertical, 3 horizontal, 255 the printer's own setting
    int copies = 1;
    bool collate = true;
    int resolution = 600;

    bool operator==(const PrinterMode &) const = default;
};

// The sheet as it is printed, in dots of the mode's resolution.
struct PrinterGeometry
{
    QSize physical;
    QRect printable; // on the sheet
    PdfPage sheet;   // for pages whose dot (0, 0) is the corner of the printable area
};

// The printer through which a program prints. A job is a PDF that goes to the print system with the mode, or into
// OutputFileName. A job that is refused raises no error: callers look at JobStatus, and end the job as usual.
//
//     printer.BeginDoc();
//     if (printer.JobStatus != "erro")
//         printer.PrintPages(pages);
//     printer.EndDoc();
class TPrinter
{
public:
    explicit TPrinter(PrintSystem &system = printSystem());
    ~TPrinter(); // an open job is cancelled
    TPrinter(const TPrinter &) = delete;

    QString Title;          // its first 31 characters count
    QString OutputFileName; // of the next job; empty prints on the printer
    QString Run;            // the turn that the next job belongs to
    QString JobStatus;      // number of the job, or "erro"
    Error refusal;          // why it is "erro"
    int PageNumber = 0;     // 1 after BeginDoc, then the page last drawn; 0 after EndDoc
    bool Printing = false;
    bool Aborted = false;  // set while pages are drawn: the job is cancelled
    bool HoldJobs = false; // finished jobs wait for ReleaseJobs, which keeps the jobs of one run together
    PrinterMode Mode;      // of the next job

    QStringList GetPrinters(); // asked of the system once
    void refresh();            // asks again
    // The default printer is selected when none was; a mode that was set already stays.
    Result<int> GetPrinterIndex();
    Result<> SetPrinterIndex(int index); // brings back the printer's own mode; -1 selects the default printer
    Result<> SetToDefaultPrinter();      // the first printer when the system names none that is there
    Result<> SetPrinter(const QString &name, const PrinterMode &mode);
    Result<PrinterDescription> GetPrinter();

    Result<PrinterGeometry> geometry();
    int GetPageWidth(); // of the printable area, 0 without a printer
    int GetPageHeight();

    Result<> BeginDoc();                         // an error only when a job is open already
    Result<> PrintPages(const PdfSource &pages); // once for each job
    // The same for a job in the printer's own language, which the work writes into a file.
    Result<> PrintRaw(const std::function<Result<>(const QString &path)> &write);
    Result<> EndDoc();
    Result<> ReleaseJobs(); // in the order in which they were begun; behind one that fails all wait on
    int waitingJobs() const { return int(heldJobs.size()); }
    void CancelJobs();

private:
    void fail();
    Result<> print(const std::function<Result<>(const QString &path)> &write);
    Result<> sendRaw(const QString &path);

    PrintSystem &system;
    std::vector<PrinterDescription> known;
    int PrinterIndex = -1;
    int job = 0;
    std::unique_ptr<JobDocument> document; // the pages, until EndDoc
    bool isWritten = false;                // into OutputFileName
    bool isRaw = false;
    std::vector<int> heldJobs;
};

PrinterMode defaultMode(const PrinterDescription &printer);
PrinterGeometry printerGeometry(const PrinterDescription &printer, const PrinterMode &mode);
// The name of the mode's paper when the printer can't take it: its pages come out on another one. Else nothing.
QString missingPaper(const PrinterDescription &printer, const PrinterMode &mode);

// Paper, printable area and margins of a project for this printer.
void setPaper(ProjectRecord &project, const PrinterDescription &printer, const PrinterMode &mode);

// The installed printers as the dialogs list them: three lists side by side.
struct InstalledPrinters
{
    QStringList InstalledPrinterNames, InstalledPrinterDrivers, InstalledPrinterFlags;
    QString DefaultPrinterName;
    int SelectedPrinterIndex = -1;

    bool LoadInstalledPrinters(PrintSystem &system = printSystem());
    int FindDefaultPrinterIndex() const;
};
bool SelectPrinterByIndex(TPrinter &printer, int index); // an index out of range changes nothing
