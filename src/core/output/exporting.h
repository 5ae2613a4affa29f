#pragma once

#include "host/exportformats.h"
#include "output/exportrun.h"
#include "output/jobstatistics.h"
#include "platform/archive.h"
#include "store/takendata.h"

#include <QMutex>
#include <QScopeGuard>

#include <atomic>

// One export. It writes files; when they are for somebody else, each document is written, sent and forgotten before the
// next one begins.
class Export
{
public:
    Export(DocumentRun &document, ProjectSession &session, const ExportTarget &target, const QString &attachmentName);
    RunResult all();

private:
    struct OutputFile
    {
        QString path;
        PageRange range;
        Result<> written = {};
        bool lacksPassword = false; // or has two; the others may be right
    };

    bool isPicture() const { return rowOf(run.ExportType).isPicture(); }
    bool isArchive() const { return rowOf(run.ExportType).isArchive(); }
    RunResult fail(const QString &text, const QString &logText = {}) const;
    RunResult failedToWrite(const QString &why) const;
    bool choosePages();
    bool isWholeDocument(const std::vector<int> &pages) const
    {
        return document.pageCount() > 1 && int(pages.size()) == document.pageCount();
    }
    std::vector<int> pagesOf(PageRange part) const { return chosenPages(part.first, part.last, even, odd); }
    Result<PdfOptions> pdfOptions(int firstPage) const;
    Result<> hasOnePassword(const std::vector<int> &pages) const;
    std::vector<SheetView> sheetsOf() const;
    Result<> prepare(); // what all files need, before the first one is written
    Result<> writePdf(OutputFile &file, int threads, const PageOutput::Progress &progress);
    Result<> WriteDataExport(const OutputFile &file, const PageOutput::Progress &progress) const;
    Result<> WriteQdxDocument(const OutputFile &file, const PageOutput::Progress &progress);
    Result<std::vector<ArchiveEntry>> projectEntries() const;
    void write(OutputFile &file, int threads, bool isMainThread);
    RunResult writeAll(std::vector<OutputFile> files);
    RunResult writeFiles();
    RunResult writePictures();
    QString progressCaption(const QString &file) const;
    bool showProgress(const QString &file, int page);

    // A document on its way: to a mail address, or into a file of this name.
    struct Parcel
    {
        PageRange pages;
        bool isPart = false; // of a document
        QString recipient{};
        QString problem{};                         // why it can't be sent
        bool hasNumber = false;                    // behind a name that another one has already
        Journal::Arrival before = Journal::NotYet; // in an earlier start
        bool isSent = false;
        bool isWaiting = false; // it had no turn, or the server wants it later
    };
    // What became of it. HeldBack: for what stands on it. Skipped: what it lacks is no fault of the others. PutOff: the
    // server wants it later. The order counts: from PutOff on it waits, from Unreached on the server may be away.
    struct Outcome
    {
        enum Fate { Sent, HeldBack, Skipped, Refused, PutOff, Unreached, Unknown } fate = Sent;
        QString reason{};
    };
    bool findTarget();           // what the run's location asks for, when no dialog did
    Result<> findFields() const; // that name recipients, files and passwords
    std::vector<Parcel> parcels(PageRange of);
    bool hasAllPages() const { return int(pagesOf(range).size()) == document.pageCount(); }
    bool isChosenByHand() const { return isBatch && run.isInteractive() && !hasAllPages(); } // a part of all documents
    SentDocument identityOf(const Parcel &parcel);
    void addressMail(Parcel &parcel, const MailCommand &mail);
    void nameFile(Parcel &parcel, const NamedDocuments &named, QSet<QString> &taken);
    bool mayReplaceAll(const std::vector<Parcel> &documents, const NamedDocuments &named,
                       const TempFolder &folder) const; // people are asked once
    RunResult deliver();
    RunResult tellOutcome(const std::vector<Parcel> &documents, const QString &refusal);
    QString sendLeft(std::vector<Parcel> &documents, const TempFolder &folder);
    void tellRuntime(const std::vector<Parcel> &documents);
    static std::vector<PageRange> pagesOf(const std::vector<Parcel> &documents, bool areSent);
    QString concerning(const Parcel &parcel, const QString &reason) const;
    QString doneWord() const;
    QString notSentText(const std::vector<PageRange> &unsent) const;
    Outcome deliverDocument(const Parcel &parcel, const TempFolder &folder);
    // What a field holds on these pages, each value once and the last one at the end.
    Result<QStringList> valuesOf(const QString &field, const std::vector<int> &pages, bool areAddresses = false);
    // Empty when nobody may get it for what stands on it.
    Result<QStringList> writeFor(PageRange part, const TempFolder &folder);
    Result<> putIntoFolder(const QString &file, const QString &folder, const QString &name) const;
    // With many documents on their way a message box for each trouble would hold them all.
    template <class Work> auto quietly(const Work &work)
    {
        const auto before = std::exchange(run.ShowMessages, isBatch ? false : run.ShowMessages);
        const auto restored = qScopeGuard([&] { run.ShowMessages = before; });
        return work();
    }
    Result<> openJournal();
    const QString &journal() const { return own.isOpen() ? own.path() : host.job.Journal; }
    Result<> goOn(std::vector<Parcel> &documents, const TempFolder &folder);
    Result<bool> askWhoGetsIt(const std::vector<Parcel> &documents, const QString &date, const QStringList &doubtful);

    DocumentRun &document;
    ProjectSession &session;
    Host &host;
    RunParameters &run;
    ExportTarget target;
    QString attachmentName;
    PageOutput output;
    std::optional<PagePainter> reader;
    Journal own; // of a delivery, where the run has brought none
    std::vector<SheetView> sheets;
    std::vector<ArchiveEntry> entries; // of the project, for document archives
    PageRange range;
    RunResult drawn = RunResult::Complete; // of the documents that were sent
    FaultsByPage faulty, heldBack;         // pages that were sent with faults, and those that wait for right data
    bool even = true, odd = true, isBatch = false;
    std::atomic<bool> cancelled = false;
    QMutex statistics;
};
