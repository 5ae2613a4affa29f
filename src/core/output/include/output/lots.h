#pragma once

#include "output/printjob.h"
#include "platform/lockfile.h"

// A long document is printed by lots of its pages, on several days and printers. Which pages were printed, when and
// where, stands in the document archive itself, so that it travels with the document.

struct PrintLot
{
    QString name;
    int first = 1, last = 1;
    bool isFinished = false;
};

struct LotRun
{
    QString lot;
    int first = 1, last = 1;
    QString begun, ended; // dd/mm/yyyy hh:nn:ss
    QString target;       // printer or file
    bool operator==(const LotRun &) const = default;
};

// The text "lvprintprog.txt" of a document: a line for each lot and for each run. Other lines stay as they are.
class LotHistory
{
public:
    explicit LotHistory(const QString &text = {});
    QString text() const;

    std::vector<PrintLot> lots() const;
    std::vector<LotRun> runs(const QString &lot) const;
    int nextPage(const PrintLot &lot) const; // the first that no run has printed; 0 when there is none

    void divide(int pages, int pagesEach); // begins anew
    void add(const LotRun &run);           // and works out whether the lot is finished

    static int smallestLot(int pages); // lots have numbers of three digits, as far as that is possible

private:
    QStringList lines;
};

// The lots of one document archive. Whoever changes them holds the document until then, so that two people never print
// the same lot.
class DocumentLots
{
public:
    // The data file is the one that was unpacked from the archive: lots of another document that has taken its place
    // since are none of its pages.
    DocumentLots(QString archive, QString dataFile);
    ~DocumentLots();
    DocumentLots(const DocumentLots &) = delete;

    Result<LotHistory> read() const;
    Result<> hold();
    void release();
    // Both while it is held. What was written takes the place of the archive when it is whole.
    Result<> write(const LotHistory &history);
    Result<> takePlace();

    // A run whose pages were on their way to the printer when its program ended: nobody knows whether they came out.
    std::optional<LotRun> interrupted() const;
    Result<> settle(bool wasPrinted); // while it is held

private:
    QString beside(const char *end) const { return archive + QLatin1String(end); }
    Error notUpdated(const QString &why) const;

    const QString archive, dataFile;
    LockFile lock;
};

// Prints the lot of a document that is held, from a page on, and notes the pages that went to the printer.
RunResult printLot(DocumentRun &document, ProjectSession &session, DocumentLots &lots, const PrintLot &lot, int from,
                   PrintSystem &system, const AskPrintSettings &ask);
