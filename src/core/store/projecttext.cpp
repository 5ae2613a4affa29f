#include "store/projecttext.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "textdefaults.h"

#include <QDir>
#include <QFileInfo>

namespace {

// Texts are UTF-8 beside the sources and Windows-1252 in a project.
bool isText(const QString &name)
{
    const QString extension = QFileInfo(name).suffix();
    return sameText(extension, u"txt") || sameText(extension, u"sct") || sameText(extension, u"ret");
}

} // namespace

Result<> openProjectText(ProjectSession &session, const QString &folder)
{
    const auto project = readProjectText(folder);
    if (!project)
        return project.error();
    if (auto created = session.CreateProjectTables(); !created)
        return created;
    if (auto filled = fillTables(session.tables(), *project); !filled)
        return filled;
    const QString files = folder + QStringLiteral("/files");
    for (const QString &name : filesIn(files, QStringLiteral("*.*"))) {
        auto content = readFile(files + u'/' + name);
        if (!content)
            return content.error();
        if (isText(name)) {
            const QString text = withCrLf(QString::fromUtf8(*content).normalized(QString::NormalizationForm_C));
            if (const QString letter = outsideAnsi(text); !letter.isEmpty())
                return Error{QStringLiteral("%1/%2: a letra %3 não cabe em um projeto").arg(files, name, letter)};
            content = toAnsi(text);
        }
        if (auto copied = replaceFile(session.workFolder() + u'/' + name, *content); !copied)
            return copied;
    }
    return session.OpenProjectTables();
}

Result<> packProjectText(const QString &folder, const QString &archive)
{
    Host host;
    ProjectSession session(host);
    if (auto opened = openProjectText(session, folder); !opened)
        return opened;
    if (QFileInfo(archive).suffix().isEmpty()) // "F0001"
        return session.packWorkFolder(archive, ArchiveKind::FormTemplate);
    const ArchiveKind kind = archiveKindOf(archive);
    if (kind == ArchiveKind::Design)
        return session.SaveProject(archive);
    if (auto written = session.WriteLayoutIndex(); !written)
        return written;
    if (kind != ArchiveKind::Run)
        if (auto written = session.WriteSampleDataFile(session.workFolder()); !written)
            return written;
    return session.packWorkFolder(archive, kind);
}

Result<> unpackProjectText(const QString &archive, const QString &folder)
{
    Host host;
    ProjectSession session(host);
    if (auto unpacked = session.UnpackProject(archive, archiveKindOf(archive)); !unpacked)
        return unpacked;
    if (auto written = writeProjectText(session.content(), folder); !written)
        return written;
    for (const QString &name : filesIn(session.workFolder(), QStringLiteral("*.*"))) {
        if (isTableFile(name) || sameText(name, u"lvwdefault.idw"))
            continue;
        auto content = readFile(session.workFolder() + u'/' + name);
        if (!content)
            return content.error();
        if (isText(name))
            content = fromAnsi(*content).replace(QStringLiteral("\r\n"), QStringLiteral("\n")).toUtf8();
        const QString files = folder + QStringLiteral("/files");
        QDir().mkpath(files);
        if (auto copied = replaceFile(files + u'/' + name, *content); !copied)
            return copied;
    }
    return {};
}
