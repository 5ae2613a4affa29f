#include "store/projectsession.h"

#include "archiveset.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/tablefile.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/layoutindex.h"
#include "store/projectvalues.h"
#include "store/unsavedproject.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>

#include <algorithm>

namespace {

const QString SampleData = QStringLiteral("default.txt");

// The data and pictures of documents that were shown or exported are no part of the project.
bool isLeftByRun(const QString &name)
{
    const QString file = upper(name);
    return file.startsWith(QLatin1String("LVIMG")) || file == QLatin1String("DEFAULT.TXT") ||
           file == QLatin1String("FILEOUT.TXT") || file == QLatin1String("LVWDEFAULT.TXT") ||
           file == QLatin1String("LVWDEFAULT.IDX");
}

Error notOpen()
{
    return {QStringLiteral("Nenhum projeto aberto")};
}

// The tables come from memory, so packing writes nothing into the work folder.
Result<std::vector<ArchiveEntry>> entriesOf(const ProjectTables &tables, const QString &workFolder, bool withRuns)
{
    std::vector<ArchiveEntry> entries;
    const quint32 now = quint32(QDateTime::currentSecsSinceEpoch());
    for (const TablePointer &table : tables.all) {
        auto files = tableFiles(*table, now);
        if (!files)
            return files.error();
        for (TableFile &file : *files)
            entries.push_back({std::move(file.name), std::move(file.content)});
    }
    for (const QString &name : filesIn(workFolder, QStringLiteral("*.*"))) {
        if (isTableFile(name) || (!withRuns && isLeftByRun(name)))
            continue;
        auto content = readFile(workFolder + u'/' + name);
        if (!content)
            return content.error();
        entries.push_back({name, std::move(*content)});
    }
    return entries;
}

} // namespace

Result<std::vector<ArchiveEntry>> ProjectSession::workFolderEntries() const
{
    return isOpen() ? entriesOf(open, workFolder(), true) : notOpen();
}

Result<> ProjectSession::packWorkFolder(const QString &fileName, ArchiveKind kind)
{
    const auto entries = workFolderEntries();
    if (!entries)
        return entries.error();
    return Archive::write(fileName, *entries, archivePassword(kind));
}

Result<> ProjectSession::keepUnsaved()
{
    if (!isOpen() || Saving)
        return {};
    if (keeping.valid()) {
        if (keeping.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            return {};
        if (auto written = keeping.get(); !written) {
            kept = {};
            return written;
        }
    }
    std::pair<quint64, QDateTime> now{0, QFileInfo(workFolder()).lastModified()};
    for (const TablePointer &table : open.all)
        now.first += table->changes();
    if (!Modified || std::exchange(kept, now) == now)
        return {};
    ProjectTables tables;
    std::ranges::transform(open.all, tables.all.begin(), [](const TablePointer &table) { return copyOf(*table); });
    const UnsavedProject about{.archive = OpenProjectFile,
                               .seen = archiveSeen,
                               .description = Project.text(PROJECT::DESCRIPTION),
                               .program = QCoreApplication::applicationName()};
    keeping = std::async(std::launch::async,
                         [tables, folder = workFolder(), note = about.note(),
                          password = archivePassword(ArchiveKind::Design)]() -> Result<> {
                             auto entries = entriesOf(tables, folder, false);
                             if (!entries)
                                 return entries.error();
                             entries->push_back({UnsavedProject::Note, note});
                             const QString file = UnsavedProject::beside(folder);
                             const auto bytes = Archive::pack(*entries, password);
                             return bytes ? replaceFile(file, *bytes, Readable::ByOwner)
                                          : cannotWrite(file, bytes.error().text);
                         });
    return {};
}

void ProjectSession::forgetUnsaved()
{
    keeping = {}; // waits
    kept = {};
    if (isOpen())
        QFile::remove(UnsavedProject::beside(workFolder()));
}

Result<> ProjectSession::WriteLayoutIndex()
{
    return replaceFile(workFolder() + QStringLiteral("/lvwdefault.idw"), layoutIndex(content()));
}

Result<> ProjectSession::WriteSampleDataFile(const QString &target)
{
    return replaceFile(target + QStringLiteral("/default.txt"), sampleDataFile(content()));
}

// Every page's objects become 16001, 16002 ... in the order that they have.
void ProjectSession::renumberObjects()
{
    Dataset objects(open[ProjectTable::Objects]);
    (void)objects.setOrder(QStringLiteral("CODPAGE;OBJECTORDER"));
    int page = 0, next = 0;
    objects.forEach([&](Dataset &object) {
        if (next == 0 || object.integer(OBJECTS::CODPAGE) != page)
            next = 16001;
        page = object.integer(OBJECTS::CODPAGE);
        if (object.integer(OBJECTS::ORDER) != next) {
            object.set(OBJECTS::ORDER, next);
            (void)object.post(); // no key changes
        }
        ++next;
    });
    countObjects();
}

bool ProjectSession::mayReplaceUnasked()
{
    const QString &file = OpenProjectFile;
    const QByteArray now = archiveSeen.isEmpty() ? QByteArray() : fingerprintOf(file);
    if (now.isEmpty() || now == archiveSeen)
        return true;
    if (!std::exchange(toldOfChange, true))
        host.report(MessageKind::Warning,
                    QStringLiteral("O arquivo %1 foi alterado por outro programa desde que foi aberto aqui.\n\n"
                                   "O salvamento automático não vai substituí-lo. Salve o projeto com outro nome para "
                                   "não perder nenhuma das alterações.")
                        .arg(QDir::toNativeSeparators(file)));
    return false;
}

Result<> ProjectSession::SaveProject(const QString &fileName)
{
    if (!isOpen() || Project.isEmpty())
        return notOpen();
    const bool before = std::exchange(Saving, true);
    const QString caption = QStringLiteral("Salvando Projeto ...");
    Progress progress{.caption = caption, .title = caption, .minimum = 1, .maximum = 5, .position = 1};
    const auto step = [&](const char *title) {
        progress.title = QStringLiteral("%1 Projeto ... %2").arg(QLatin1String(title)).arg(progress.position++);
        host.showProgress(progress);
    };
    host.showProgress(progress);
    const auto over = qScopeGuard([&] {
        host.hideProgress();
        Saving = before;
    });

    Project.set(PROJECT::USERNAME, FormatPdfOptions(ParsePdfOptions(Project.text(PROJECT::USERNAME))));
    if (auto posted = Project.post(); !posted)
        return posted;
    renumberObjects();

    step("Salvando");
    if (auto written = WriteLayoutIndex(); !written)
        return written;
    for (const QString &name : filesIn(workFolder(), QStringLiteral("*.*")))
        if (isLeftByRun(name))
            QFile::remove(workFolder() + u'/' + name);
    auto entries = workFolderEntries();
    if (!entries)
        return entries.error();

    const QByteArray seen = sameFile(fileName, OpenProjectFile) ? archiveSeen : QByteArray();
    QString others;
    auto set = holdToReplace(host, fileName, seen, others, ArchiveSet::begin);
    if (!set)
        return set.error();
    auto failed = qScopeGuard([&others] {
        if (!others.isEmpty())
            QFile::remove(others);
    });
    const int dataEntry = Project.integer(PROJECT::XCOLLATE);
    const bool fillable = dataEntry == 0 || dataEntry == 2;
    struct Target
    {
        QString file;
        ArchiveKind kind;
    };
    std::vector<Target> targets{{fileName, ArchiveKind::Design}, {set->run(), ArchiveKind::Run}};
    if (fillable)
        targets.push_back({set->filler(), ArchiveKind::Filler});
    std::vector<std::future<Result<>>> writing; // packing is most of the work
    for (const Target &target : targets) {
        step(target.kind == ArchiveKind::Design ? "Salvando" : "Compilando");
        if (target.kind == ArchiveKind::Filler)
            entries->push_back({SampleData, sampleDataFile(content())});
        writing.push_back(std::async(std::launch::async, [name = ArchiveSet::fresh(target.file), packed = *entries,
                                                          password = archivePassword(target.kind)] {
            return Archive::write(name, packed, password);
        }));
    }
    Result<> written;
    for (size_t i = 0; i < targets.size(); ++i)
        if (const auto one = writing[i].get(); !one && written)
            written = Error{QString(one.error().text).replace(ArchiveSet::fresh(targets[i].file), targets[i].file)};
    if (written && !fillable)
        written = replaceFile(ArchiveSet::fresh(set->filler()), QByteArray());
    if (written && QFileInfo::exists(fileName))
        written = copyOver(fileName, ArchiveSet::fresh(set->backup()));
    if (!written)
        return written;

    QString kept;
    if (holdsTypedData(set->filler())) {
        const auto safe = keepBeside(set->filler());
        if (!safe)
            return safe.error();
        kept = *safe;
    }
    if (auto replaced = set->replace(); !replaced) {
        if (!kept.isEmpty())
            QFile::remove(kept);
        return replaced;
    }
    OpenProjectFile = fileName;
    forgetUnsaved();
    failed.dismiss();
    archiveSeen = fingerprintOf(fileName);
    toldOfChange = false;
    const QString filler = set->filler();
    {
        const ArchiveSet finished = std::move(*set); // others may save while somebody reads the message
    }
    tellOfKept(host, others);
    if (!kept.isEmpty())
        host.report(MessageKind::Information, QStringLiteral("Os documentos digitados em %1 foram guardados em %2")
                                                  .arg(QFileInfo(filler).fileName(), QFileInfo(kept).fileName()));
    return {};
}

// Whether somebody typed documents into an archive of the filler. What can't be read may hold some.
bool ProjectSession::holdsTypedData(const QString &filler) const
{
    if (!QFileInfo::exists(filler))
        return false;
    const auto archive = openArchive(filler, ArchiveKind::Filler);
    if (!archive)
        return true;
    if (!archive->names().contains(SampleData, Qt::CaseInsensitive))
        return false;
    const auto data = archive->read(SampleData);
    if (data && *data == sampleDataFile(content()))
        return false;
    // Its fields may have been others than this project's.
    const auto own = WorkFolder::take();
    if (!data || !own || !archive->extractAll(own->path()))
        return true;
    const auto tables = readTables(own->path());
    return !tables || *data != sampleDataFile(readProject(*tables));
}
