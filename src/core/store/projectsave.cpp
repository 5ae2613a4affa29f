#include "store/projectsession.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/tablefile.h"
#include "store/columns.h"
#include "store/layoutindex.h"
#include "store/projectvalues.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>

#include <future>

namespace {

// "X.lvd" gives "X.lvr": the extension alone counts, wherever the file lies.
QString compiledName(const QString &fileName, const char *extension)
{
    const bool design = fileName.endsWith(QStringLiteral(".lvd"), Qt::CaseInsensitive);
    return (design ? fileName.chopped(4) : fileName) + QLatin1String(extension);
}

Error notOpen()
{
    return {QStringLiteral("Nenhum projeto aberto")};
}

// Beside the archive that it will replace, with the number of the program that writes it.
const QString Unfinished = QStringLiteral(".salvando-");

QString unfinishedName(const QString &file)
{
    return file + Unfinished + QString::number(QCoreApplication::applicationPid());
}

// What programs left behind that were killed while they saved.
void removeUnfinished(const QString &archive)
{
    const QFileInfo file(archive);
    const QString start = file.fileName() + Unfinished;
    for (const QString &name : filesIn(file.path(), QStringLiteral("*.*")))
        if (name.startsWith(start) && !isRunning(name.mid(start.size()).section(u'.', 0, 0).toLongLong()))
            QFile::remove(file.path() + u'/' + name);
}

QString backupName(const QString &fileName)
{
    const QFileInfo file(fileName);
    return file.path() + u'/' + file.fileName().section(u'.', 0, 0) + QStringLiteral(".bak");
}

} // namespace

Result<> ProjectSession::writeTables()
{
    if (!isOpen())
        return notOpen();
    for (const TablePointer &table : open.all)
        if (auto written = writeTable(*table, workFolder()); !written)
            return written;
    return {};
}

// The tables come from memory, so packing writes nothing into the work folder.
Result<std::vector<ArchiveEntry>> ProjectSession::workFolderEntries() const
{
    if (!isOpen())
        return notOpen();
    std::vector<ArchiveEntry> entries;
    const quint32 now = quint32(QDateTime::currentSecsSinceEpoch());
    for (const TablePointer &table : open.all) {
        auto files = tableFiles(*table, now);
        if (!files)
            return files.error();
        for (TableFile &file : *files)
            entries.push_back({std::move(file.name), std::move(file.content)});
    }
    for (const QString &name : filesIn(workFolder(), QStringLiteral("*.*"))) {
        if (isTableFile(name))
            continue;
        auto content = readFile(workFolder() + u'/' + name);
        if (!content)
            return content.error();
        entries.push_back({name, std::move(*content)});
    }
    return entries;
}

Result<> ProjectSession::packWorkFolder(const QString &fileName, ArchiveKind kind)
{
    const auto entries = workFolderEntries();
    if (!entries)
        return entries.error();
    return Archive::write(fileName, *entries, archivePassword(kind));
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
    Journal.clear();

    step("Salvando");
    if (auto written = WriteLayoutIndex(); !written)
        return written;
    for (const QString &pattern :
         {QStringLiteral("LVIMG*.*"), QStringLiteral("default.txt"), QStringLiteral("FILEOUT.txt"),
          QStringLiteral("lvwdefault.txt"), QStringLiteral("lvwdefault.idx")})
        for (const QString &leftover : filesIn(workFolder(), pattern))
            QFile::remove(workFolder() + u'/' + leftover);
    auto entries = workFolderEntries();
    if (!entries)
        return entries.error();

    // All archives are written beside their targets before the first old one is touched.
    struct Target
    {
        QString file;
        ArchiveKind kind;
        QString fresh;
    };
    std::vector<Target> targets{{fileName, ArchiveKind::Design, {}},
                                {compiledName(fileName, ".lvr"), ArchiveKind::Run, {}}};
    const QString filler = compiledName(fileName, ".lvf");
    const int dataEntry = Project.integer(PROJECT::XCOLLATE);
    const bool fillable = dataEntry == 0 || dataEntry == 2;
    if (fillable)
        targets.push_back({filler, ArchiveKind::Filler, {}});
    const auto removed = qScopeGuard([&] {
        for (const Target &target : targets)
            if (!target.fresh.isEmpty())
                QFile::remove(target.fresh);
    });
    std::vector<std::future<Result<>>> writing; // packing is most of the work
    for (Target &target : targets) {
        step(target.kind == ArchiveKind::Design ? "Salvando" : "Compilando");
        target.fresh = unfinishedName(target.file);
        if (target.kind == ArchiveKind::Filler)
            entries->push_back({QStringLiteral("default.txt"), sampleDataFile(content())});
        writing.push_back(std::async(std::launch::async,
                                     [name = target.fresh, packed = *entries, password = archivePassword(target.kind)] {
                                         return Archive::write(name, packed, password);
                                     }));
    }
    Result<> written;
    for (size_t i = 0; i < targets.size(); ++i)
        if (const auto one = writing[i].get(); !one && written)
            written = Error{QString(one.error().text).replace(targets[i].fresh, targets[i].file)};
    if (!written)
        return written;

    // The backup is a copy, so at every moment a whole archive bears the project's name. Like the archives it takes the
    // place of the old file, which may belong to a colleague.
    if (QFileInfo::exists(fileName)) {
        const auto old = readFile(fileName);
        if (!old)
            return old.error();
        const QString backup = backupName(fileName), copy = unfinishedName(backup);
        auto kept = replaceFile(copy, *old);
        if (kept)
            kept = moveOver(copy, backup);
        if (!kept) {
            QFile::remove(copy);
            return kept;
        }
    }
    for (const Target &target : targets)
        if (auto moved = moveOver(target.fresh, target.file); !moved)
            return moved;
    if (!fillable)
        QFile::remove(filler);
    for (const Target &target : targets)
        removeUnfinished(target.file);
    removeUnfinished(backupName(fileName));
    host.run.OpenProjectFile = fileName;
    return {};
}
