#pragma once

#include "output/exportrun.h"
#include "output/jobstatistics.h"
#include "platform/archive.h"

#include <QMutex>
#include <QScopeGuard>

#include <atomic>

constexpr int BmpExport = 1, GifExport = 2, PdfExport = 3, QdxFile = 4, QdxDados = 5; // 0 is the data file

inline bool isPicture(int exportType)
{
    return exportType == BmpExport || exportType == GifExport;
}
inline bool isArchive(int exportType)
{
    return exportType == QdxFile || exportType == QdxDados;
}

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
        bool lacksPassword = false; // which the others may have
    };

    RunResult fail(const QString &text, const QString &logText = {}) const;
    RunResult failedToWrite(const QString &why) const;
    bool choosePages();
    bool isWholeDocument(const std::vector<int> &pages) const
    {
        return document.pageCount() > 1 && int(pages.size()) == document.pageCount();
    }
    std::vector<int> pagesOf(PageRange part) const { return chosenPages(part.first, part.last, even, odd); }
    Result<PdfOptions> pdfOptions(int firstPage) const;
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

    // What became of a document that was to be sent.
    struct Outcome
    {
        enum Fate { Sent, Skipped, Refused } fate = Sent;
        QString reason{};
    };
    bool findTarget(); // what the run's location asks for, when no dialog did
    RunResult deliver();
    Outcome deliverDocument(PageRange part, const DeliveryFolder &folder);
    // What a field holds on these pages, each value once and the last one at the end.
    Result<QStringList> valuesOf(const QString &field, const std::vector<int> &pages) const;
    // Empty when a page of it is missing.
    Result<QStringList> writeFor(PageRange part, const DeliveryFolder &folder);
    Result<> deliverNamed(const NamedDocuments &named, const std::vector<int> &pages, const QString &file) const;
    // With many documents on their way a message box for each trouble would hold them all.
    template <class Work> auto quietly(const Work &work)
    {
        const int before = std::exchange(run.ShowMessages, isBatch ? 0 : run.ShowMessages);
        const auto restored = qScopeGuard([&] { run.ShowMessages = before; });
        return work();
    }
    QByteArray job() const; // the same for a run that is started once more
    void logUnsent(const std::vector<PageRange> &unsent) const;

    DocumentRun &document;
    ProjectSession &session;
    Host &host;
    RunParameters &run;
    ExportTarget target;
    QString attachmentName;
    PageOutput output;
    std::vector<SheetView> sheets;
    std::vector<ArchiveEntry> entries; // of the project, for document archives
    PageRange range;
    RunResult drawn = RunResult::Complete; // of the documents that were sent
    bool even = true, odd = true, isBatch = false;
    std::atomic<bool> cancelled = false;
    QMutex statistics;
};
