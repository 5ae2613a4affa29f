#include "platform/trust.h"

#include "platform/paths.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>

#ifndef Q_OS_WIN
#include <sys/stat.h>
#include <unistd.h>
#endif

#ifdef Q_OS_WIN
bool isOwn(const QString &path)
{
    return QFileInfo::exists(path);
}

bool isTrusted(const QString &path)
{
    return isOwn(path);
}

QStringList namesForUser(const QString &path)
{
    return {path};
}
#else
bool isOwn(const QString &path)
{
    struct stat entry;
    return ::lstat(QFile::encodeName(path).constData(), &entry) == 0 && entry.st_uid == ::geteuid();
}

bool isTrusted(const QString &path)
{
    struct stat entry, home;
    return ::lstat(QFile::encodeName(path).constData(), &entry) == 0 &&
           (entry.st_uid == ::geteuid() || entry.st_uid == 0 ||
            (::stat(QFile::encodeName(programFolder()).constData(), &home) == 0 && entry.st_uid == home.st_uid));
}

QStringList namesForUser(const QString &path)
{
    return {path, path + u'_' + QString::number(::geteuid())};
}
#endif

QString behindLinks(const QString &path)
{
    QString file = path;
    for (int links = 0; links < 40 && QFileInfo(file).isSymLink(); ++links) {
        if (file.startsWith(programFolder() + u'/') && !isTrusted(file)) {
            QFile::remove(file);
            break;
        }
        file = QFileInfo(file).symLinkTarget();
    }
    return file;
}

QString commonFolder(const QString &name)
{
    const QString folder = inProgramFolder(name);
    if (QFileInfo::exists(folder) || !QDir().mkpath(programFolder()) || !QDir().mkdir(folder))
        return folder;
#ifndef Q_OS_WIN
    if (struct stat home; ::stat(QFile::encodeName(programFolder()).constData(), &home) == 0)
        (void)::chmod(QFile::encodeName(folder).constData(), home.st_mode & 07777);
#endif
    return folder;
}

QString commonTempFolder()
{
    return commonFolder(QStringLiteral("TEMP"));
}

bool makeOwnFolder(const QString &path)
{
    constexpr auto ownerOnly = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    const QString folder = behindLinks(path);
    if (QDir().mkdir(folder, ownerOnly))
        return true;
    return QFileInfo(folder).isDir() && isOwn(folder) && QFile::setPermissions(folder, ownerOnly);
}

bool mayBeLog(const QString &path)
{
    const QString own = programFolder() + u'/'; // for many it lies in a hidden one
    const QStringList steps = (path.startsWith(own) ? path.sliced(own.size()) : path).split(u'/');
    if (std::ranges::any_of(steps, [](const QString &step) {
            return step.startsWith(u'.') && step != QLatin1String(".") && step != QLatin1String("..");
        }))
        return false;
    QFile file(path);
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly))
        return true;
    const QByteArray start = file.read(64);
    const bool isProgram = start.startsWith("\x7F"
                                            "ELF") ||
                           (start.startsWith("MZ") && start.contains('\0'));
    return !isProgram && !start.startsWith("#!");
}
