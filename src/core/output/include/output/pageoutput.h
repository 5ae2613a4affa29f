#pragma once

#include "engine/documentrun.h"
#include "platform/pdf.h"

#include <QMutex>
#include <QSet>

#include <map>
#include <span>

// What a run gives back to whoever started it.
enum class RunResult {
    Complete = 0,   // every page came out as designed
    Incomplete = 1, // the output is missing, or pages or documents are: the data file is needed again
    Faulty = 2,     // all pages came out, some of them with faults
};
RunResult worse(RunResult a, RunResult b);
RunResult resultOf(FaultKind kind);

// How the pages of one layout page lie on their sheet.
struct SheetView
{
    PdfPage sheet;
    PageView view;
};

using FaultsByPage = std::map<int, QList<PageFault>>; // pages count from 0
bool isHeldBack(const FaultsByPage &faults);          // a document of its own that has them

// On a page that shows nothing else.
void drawReason(const QStringList &lines, const PdfPage &sheet, Canvas &canvas);

// Draws pages of a document into PDFs, on several threads, and gathers what went wrong. Errors are told in page order.
class PageOutput
{
public:
    explicit PageOutput(DocumentRun &document, Host &host);
    // Other pages of the same project, such as its blank forms. The index stays until the last page is drawn.
    PageOutput(DocumentRun &document, const PageIndex &pages, Host &host);
    ~PageOutput();

    // Gets the pages finished since the last call, in order; false gives up.
    using Progress = std::function<bool(std::span<const int> pages)>;
    // One sheet for each layout page of the project. The lists stay until the PDF is written.
    PdfSource source(const std::vector<int> &pages, const std::vector<SheetView> &sheets, Progress progress);

    // One page, on any thread. One that can't be drawn says why, as the report does; an error says that the data have
    // changed, and that no other page can be drawn either.
    Result<> draw(int page, const SheetView &sheet, Canvas &canvas);
    // Pages whose data went out as they are, on any thread. What a script has misread in them is told now: the data
    // don't say it.
    void copied(const std::vector<int> &pages, CopiedAs as);
    bool fillsSheet(int page); // every cell of its sheet of labels has data, or none; on any thread

    bool isMissing(int page); // of the pages finished so far
    FaultsByPage faults();    // of the pages finished since the last report
    RunResult report();       // writes the log: an entry for each fault of a page, or of several in a row
    // The entries of a log, with the customers' names; a message box gets the first ones.
    QStringList linesOf(const FaultsByPage &faults) const;
    static QString firstOf(const QStringList &lines);

private:
    struct Idle
    {
        int page; // drawn last
        std::unique_ptr<PagePainter> painter;
    };

    std::unique_ptr<PagePainter> takePainter(int page);
    void keep(int page, const std::vector<PageFault> &faults); // while guarded

    DocumentRun &document;
    const PageIndex &index;
    Host &host;
    QMutex guard;
    std::vector<Idle> idle;
    FaultsByPage found;
    QSet<QList<PageFault>> known; // each kept once: all pages may have the same ones
};

// Whether a run may write this file: its folder is there, and it is neither the run's own data or project nor in its
// work folder.
Result<> mayReplace(const Host &host, const QString &workFolder, const QString &path);

// The pages of a range that a parity choice leaves, counted from 0. First and last count from 1.
std::vector<int> chosenPages(int first, int last, bool even, bool odd);

// The sheet of a layout page in 1/10 mm, as it lies.
QSize sheetTenths(const ProjectRecord &project, const PageRecord &page);
