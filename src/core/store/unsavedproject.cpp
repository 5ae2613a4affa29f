#include "store/unsavedproject.h"

#include "platform/files.h"
#include "platform/trust.h"
#include "store/projectsession.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>

#include <algorithm>

namespace {

const QString Start = QStringLiteral("DESENHO_"), End = QStringLiteral(".lvd");

} // namespace

QString UnsavedProject::beside(const QString &workFolder)
{
    const QFileInfo folder(workFolder);
    return folder.path() + u'/' + Start + folder.fileName() + End;
}

bool UnsavedProject::putAside(const QString &workFolder)
{
    const QString file = beside(workFolder);
    return !QFileInfo::exists(file) ||
           QFile::rename(file, file.chopped(End.size()) +
                                   QFileInfo(file).lastModified().toString(QStringLiteral("_yyyyMMdd_HHmmsszzz")) +
                                   End);
}

QByteArray UnsavedProject::note() const
{
    return QJsonDocument(QJsonObject{{QStringLiteral("archive"), archive},
                                     {QStringLiteral("seen"), QString::fromLatin1(seen)},
                                     {QStringLiteral("description"), description},
                                     {QStringLiteral("program"), program}})
        .toJson();
}

QList<UnsavedProject> UnsavedProject::left()
{
    QList<UnsavedProject> found;
    for (const QString &file : leftInTemp({Start + QStringLiteral("*_*") + End})) {
        const auto archive = openArchive(file, ArchiveKind::Design);
        const auto note = archive ? archive->read(Note) : Result<QByteArray>(archive.error());
        const QJsonObject parts = note ? QJsonDocument::fromJson(*note).object() : QJsonObject();
        const auto text = [&parts](const char *name) { return parts[QLatin1String(name)].toString(); };
        if (!parts.isEmpty() && text("program") == QCoreApplication::applicationName())
            found += {.archive = text("archive"),
                      .seen = text("seen").toLatin1(),
                      .description = text("description"),
                      .program = text("program"),
                      .file = file,
                      .kept = QFileInfo(file).lastModified()};
    }
    std::ranges::sort(found, std::greater(), &UnsavedProject::kept);
    return found;
}

Result<> ProjectSession::OpenUnsaved(const UnsavedProject &left)
{
    auto opened = UnpackProject(left.file);
    if (opened)
        opened = OpenProjectTables();
    if (opened) // from here on it is this program's, and outlives the next kill, too
        opened = moveOver(left.file, UnsavedProject::beside(workFolder()));
    if (!opened) {
        CloseWorkFolder();
        OpenProjectFile.clear();
        return opened;
    }
    QFile::remove(workFolder() + u'/' + UnsavedProject::Note);
    OpenProjectFile = left.archive;
    archiveSeen = left.seen;
    Modified = true;
    return {};
}
