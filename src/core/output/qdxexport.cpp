#include "exporting.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QFileInfo>
#include <QScopeGuard>

#include <algorithm>

static const QString IndexOfLayout = QStringLiteral("lvwdefault.idw");

// What a document archive says about its project: all of it, or the name of the one that its reader has.
Result<std::vector<ArchiveEntry>> Export::projectEntries() const
{
    auto all = session.workFolderEntries();
    if (!all)
        return all;
    const bool isWhole = run.ExportType == ExportFormat::Qdx;
    std::vector<ArchiveEntry> entries;
    if (!isWhole) {
        const QString name = QFileInfo(run.ProjectFile).fileName();
        entries.push_back({QStringLiteral("project.cnf"), toAnsi(name + QLatin1String("\r\n"))});
    }
    for (ArchiveEntry &entry : *all)
        if ((isWhole && isTableFile(entry.name)) || sameText(entry.name, IndexOfLayout) ||
            entry.name.startsWith(QLatin1String("LVIMG"), Qt::CaseInsensitive))
            entries.push_back(std::move(entry));
    return entries;
}

// The data of the pages, where each of them lies, and the project.
Result<> Export::WriteQdxDocument(const OutputFile &file, const PageOutput::Progress &progress)
{
    const std::vector<int> pages = pagesOf(file.range);
    QByteArray index;
    const TFileIndex *last = nullptr;
    qint64 place = 0;
    for (const int page : pages) {
        TFileIndex entry = document.index()[page];
        if (last && (entry.Offset != last->Offset || entry.Length != last->Length))
            place += last->Length;
        last = &document.index()[page];
        if (!isWholeDocument(pages))
            entry.Offset = place;
        if (entry.Offset > 999999999)
            return Error{QStringLiteral("mais de 1 GB de dados; divida o documento por páginas")};
        const PageRecord &layout = document.layout().pages[entry.Page].page;
        index += indexLine(layout.code, layout.order, entry);
    }
    const QString data = MakeTempFileName(QStringLiteral(".txt"));
    const auto removed = qScopeGuard([&data] { QFile::remove(data); });
    // The bar follows the packing, which takes nearly all of the time.
    const auto goesOn = [&progress](std::span<const int>) { return progress({}); };
    if (auto written = WriteDataExport({data, file.range}, goesOn); !written)
        return written;
    std::vector<ArchiveEntry> packed = entries;
    packed.push_back({.name = QStringLiteral("lvwdefault.txt"), .file = data});
    packed.push_back({QStringLiteral("lvwdefault.idx"), index});
    size_t told = 0;
    const auto isPacked = [&](double done) {
        const size_t now = qMax(told, size_t(done * double(pages.size())));
        return progress(std::span(pages).subspan(std::exchange(told, now), now - told));
    };
    auto written = Archive::write(file.path, packed, archivePassword(ArchiveKind::Document), isPacked);
    if (written)
        (void)isPacked(1);
    return written;
}
