#pragma once

#include "platform/result.h"

#include <QMap>
#include <QMarginsF>
#include <QSize>
#include <QString>
#include <QStringList>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

// What is known of a printer, wherever it comes from: the print system, a description file, or built in.
struct PaperDescription
{
    int code = 0;       // the system's paper code: 1 letter, 5 legal, 7 executive, 8 A3, 9 A4, 11 A5, 256 custom
    QString name;       // as shown
    QString systemName; // as the print system calls it
    QSize tenths;       // 1/10 mm, upright
    QMargins margins;   // unprintable, 1/10 mm, upright
};

constexpr int AutomaticTray = 7;

struct TrayDescription
{
    int code = 0;
    QString name;
    QString systemName;
};

// Where a tray stands in a list; -1 when it isn't there.
int trayPlace(const std::vector<TrayDescription> &trays, int code);

struct PrinterDescription
{
    QString name;
    QString driver; // make and model, or a fixed name
    bool isDefault = false;
    bool isPdf = false; // the built-in PDF printer, which writes a file
    std::vector<PaperDescription> papers;
    std::vector<TrayDescription> trays;
    std::vector<int> resolutions{300, 600};
    bool duplex = false;
    bool color = true;
    bool takesPcl = false; // PCL 5 as it is, beside what the print system makes
    bool isRaw = false;    // the print system makes nothing for it
    int maxCopies = 999;
    QSize smallestCustom, largestCustom; // 1/10 mm; empty when the printer takes no other sizes, or doesn't say

    const PaperDescription *paper(int code) const;
    const TrayDescription *tray(int code) const;
};

// One job: a PDF with its options. The print system keeps one set of options for a job, so pages with another tray or
// paper are a job of their own (those that lie across are not); the jobs of one run are created on hold and released
// together, in order.
struct PrintTicket
{
    QString printer;
    QString title;
    int paper = 9;
    QSize customTenths; // upright, for a paper that the printer does not name
    int tray = 0;       // 0 = the printer's own choice
    int duplex = 1;     // 1 simplex, 2 along the long edge, 3 along the short edge, 255 the printer's own setting
    int resolution = 0; // dpi; 0 = the printer's own choice
    int copies = 1;
    bool collate = true;
    QString run;        // marks the jobs of one run; cancelRun finds them by it
    QString outputFile; // of the built-in PDF printer; empty: a new name in its folder
};

class PrintSystem
{
public:
    virtual ~PrintSystem();

    virtual std::vector<PrinterDescription> printers() = 0;
    // What kept the print service from answering; empty when it told its printers. Work that fails with this very text
    // may succeed later.
    virtual QString outage() const { return {}; }
    // Whose queues these are: all runs that print there take turns.
    virtual QString server() const { return {}; }
    // Creates the job on hold and answers its number, or the refusal; 0 while the service takes no more jobs.
    virtual Result<int> createJob(const PrintTicket &ticket) = 0;
    virtual Result<> sendDocument(int job, const QString &pdfFile) = 0;
    virtual Result<> sendRaw(int job, const QByteArray &data) = 0;
    // The same for what may be large, block by block: the bytes from that place on; none at the end.
    using BlockAt = std::function<QByteArray(qint64 from)>;
    virtual Result<> sendBlocks(int job, const BlockAt &blockAt);
    virtual Result<> release(int job) = 0;
    virtual void cancel(int job) = 0;
    // Cancels what a run has on hold, or all that isn't printed yet, also when its program ended long ago. Answers
    // these jobs; nothing when the print system can't be asked.
    virtual std::optional<std::vector<int>> cancelRun(const QString &printer, const QString &run, bool onlyHeld) = 0;
    // The last jobs of a run that were let go, where the print service broke down and nobody knows if they came out. It
    // may hold some of them again.
    virtual std::vector<int> lostJobs(const QString &) const { return {}; }
};

// The printers of this machine: those of the print system, those described by files in the DRIVERS folder, and always
// the built-in PDF printer. That one is the default printer only where there never was another.
PrintSystem &printSystem();
std::unique_ptr<PrintSystem> installPrintSystem(std::unique_ptr<PrintSystem> system); // for tests; gives the old one

inline constexpr char PdfPrinterName[] = "Lumivarta PDF";

// Printers from readable description files ("NAME.printer" in DRIVERS), so that a project can be made for a printer
// that isn't here. UTF-8 lines "key = value", those of papers and trays repeated:
//     name = Laser do Faturamento
//     driver = Laser PCL 6
//     resolutions = 300 600
//     duplex = sim
//     color = não
//     pcl = sim                                    it understands PCL 5
//     copies = 999
//     custom = 900 x 1480; 2159 x 3556             smallest and largest size of one's own, 1/10 mm
//     paper = 9; A4; 2100 x 2970; 42 42 42 42      code; name; 1/10 mm; margins left, top, right, bottom
//     tray = 7; Automática                         code; name
Result<PrinterDescription> readPrinterDescription(const QString &path);

// The papers that every printer has which says nothing of its own.
const std::vector<PaperDescription> &standardPapers();

// Keeps every job with its document, for tests.
class RecordingPrintSystem : public PrintSystem
{
public:
    explicit RecordingPrintSystem(std::vector<PrinterDescription> known);
    std::vector<PrinterDescription> printers() override;
    Result<int> createJob(const PrintTicket &ticket) override;
    Result<> sendDocument(int job, const QString &pdfFile) override;
    Result<> sendRaw(int job, const QByteArray &data) override;
    Result<> release(int job) override;
    void cancel(int job) override;
    std::optional<std::vector<int>> cancelRun(const QString &printer, const QString &run, bool onlyHeld) override;

    struct Job
    {
        PrintTicket ticket;
        QByteArray document;
        QString state; // "held", "released", "cancelled"
    };
    std::vector<Job> jobs;     // numbers count from 1
    std::vector<int> releases; // in order
    QString refusal;           // not empty: createJob fails with it

private:
    std::vector<PrinterDescription> known;
};
