#include "platform/paths.h"

#include "platform/files.h"
#include "platform/processes.h"
#include "platform/tempfolder.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QMutex>
#include <QRegularExpression>
#include <QStandardPaths>

#include <atomic>

namespace {

QMutex guard;
QString chosenFolder, ownName, ownFile;
// Taken before main runs, in case an outside library moves the process elsewhere.
QString startedIn = QDir::currentPath();

QString entryOf(const QString &folder, const QString &name)
{
    const QString exact = folder.endsWith(u'/') ? folder + name : folder + u'/' + name;
    if (name.isEmpty() || name == QLatin1String(".") || name == QLatin1String("..") || QFileInfo::exists(exact))
        return exact;
    QDirIterator entries(folder, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
    while (entries.hasNext()) {
        entries.next();
        if (sameText(entries.fileName(), name))
            return entries.filePath();
    }
    return exact;
}

QString walk(QString folder, const QString &name)
{
    for (const QString &step : name.split(u'/', Qt::SkipEmptyParts))
        folder = entryOf(folder, step);
    return folder;
}

QString folderOfProgramFile()
{
    return ownFile.isEmpty() ? QCoreApplication::applicationDirPath() : QFileInfo(ownFile).path();
}

QString findProgramFolder()
{
    const QString named = qEnvironmentVariable("LUMIVARTA_HOME"),
                  home = atHome(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
    QString folder =
        named.isEmpty() ? home + QLatin1String("/Lumivarta") : QDir::cleanPath(QDir(startedIn).absoluteFilePath(named));
    if (!QFileInfo::exists(folder) && !makeOwnFolder(folder) && named.isEmpty())
        folder = withoutHome(folder);
    if (QFileInfo::exists(folder))
        (void)makeFolder(folder + QLatin1String("/TABLES")); // what he adds to the installed ones, and choices of his
    return folder;
}

} // namespace

QString programFolder()
{
    const QMutexLocker lock(&guard);
    if (chosenFolder.isEmpty())
        chosenFolder = findProgramFolder();
    return chosenFolder;
}

void setProgramFolder(const QString &folder)
{
    const QMutexLocker lock(&guard);
    chosenFolder = folder.isEmpty() ? folder : QDir::cleanPath(folder);
}

QString installedFolder()
{
    const QMutexLocker lock(&guard);
    return folderOfProgramFile();
}

QString programName()
{
    const QMutexLocker lock(&guard);
    if (ownName.isEmpty())
        ownName =
            QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName().toLower() + QLatin1String(".exe");
    return ownName;
}

void setProgramName(const QString &name)
{
    const QMutexLocker lock(&guard);
    ownName = name;
}

void setProgramFile(const QString &file)
{
    const QMutexLocker lock(&guard);
    ownFile = file;
}

QString startFolder()
{
    const QMutexLocker lock(&guard);
    return startedIn;
}

void setStartFolder(const QString &folder)
{
    const QMutexLocker lock(&guard);
    startedIn = folder;
}

QString storedPath(const QString &folder, const QString &name)
{
    QString path = name;
    path.replace(u'\\', u'/');
    // The folder in which older installations lived stands for this one, wherever it is.
    static const QLatin1String oldHome("C:/LUMIVARTA");
    if (path.startsWith(oldHome, Qt::CaseInsensitive) &&
        (path.size() == oldHome.size() || path[oldHome.size()] == u'/'))
        return fileNamed(path.mid(oldHome.size() + 1));
    if (QDir::isAbsolutePath(path)) {
        const QString root = path.startsWith(QLatin1String("//")) ? QStringLiteral("//") : QStringLiteral("/");
#ifdef Q_OS_WIN
        return QDir::cleanPath(path);
#else
        return QFileInfo::exists(path) ? QDir::cleanPath(path) : QDir::cleanPath(walk(root, path));
#endif
    }
    return QDir::cleanPath(walk(folder, path));
}

QString absoluteName(const QString &name)
{
    return name.isEmpty() ? name : storedPath(startFolder(), name);
}

QString inProgramFolder(const QString &name)
{
    return storedPath(programFolder(), name);
}

QString projectsFolder()
{
    const QString name = QStringLiteral("PROJETOS"), beside = inProgramFolder(name);
    return QFileInfo(beside).isDir()
               ? beside
               : atHome(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)) + u'/' + name;
}

QString withExtension(const QString &name, QStringView extension)
{
    const QString old = QFileInfo(name).suffix();
    if (sameText(old, extension) || isStream(name))
        return name;
    return name.chopped(old.isEmpty() ? 0 : old.size() + 1) + u'.' + extension.toString();
}

QStringList filesIn(const QString &folder, const QString &pattern)
{
    const bool all = pattern == QLatin1String("*.*") || pattern == QLatin1String("*");
    const QRegularExpression wanted(QRegularExpression::wildcardToRegularExpression(pattern),
                                    QRegularExpression::CaseInsensitiveOption);
    QStringList names = QDir(folder).entryList(QDir::Files | QDir::Hidden | QDir::System, QDir::Name);
    if (!all)
        names.removeIf([&](const QString &name) { return !wanted.match(name).hasMatch(); });
    return names;
}

bool isPlainFileName(QStringView name)
{
    if (name.isEmpty() || name == QLatin1String(".") || name == QLatin1String(".."))
        return false;
    return std::none_of(name.begin(), name.end(),
                        [](QChar c) { return c == u'/' || c == u'\\' || c == u':' || c.unicode() < 0x20; });
}

QString GetTempWorkFolder()
{
    const QString first = folderNamed(QStringLiteral("TEMP")) + u'/' + InTemp::WorkFiles;
    QString folder = first;
    for (int user = 2; !makeOwnFolder(folder) && QFileInfo::exists(folder); ++user)
        folder = first + QString::number(user);
    return folder;
}

QString MakeTempFileName(const QString &extension)
{
    static std::atomic<quint32> count = 0;
    const QString folder = GetTempWorkFolder();
    for (;;) {
        const QString name =
            folder + QStringLiteral("/LV_%1_%2").arg(QCoreApplication::applicationPid(), 0, 16).arg(++count, 0, 16) +
            extension;
        if (!QFileInfo::exists(name)) // left by a program that ended badly and had the same number
            return name;
    }
}

void removeOldTempFiles()
{
    const QFileInfoList files =
        QDir(GetTempWorkFolder())
            .entryInfoList({QStringLiteral("LV_*_*")}, QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoSymLinks);
    const QDateTime now = QDateTime::currentDateTime();
    for (const QFileInfo &file : files) {
        if (file.isDir()) {
            TempFolder::removeLeft(file.filePath());
            continue;
        }
        // A command file may hold a password, and is read at once by whom it is for.
        const bool isOld = file.suffix() == QLatin1String("cnf") ? file.lastModified() < now.addSecs(-60)
                                                                 : file.lastModified() < now.addDays(-1);
        if (isOld && !isRunning(file.fileName().section(u'_', 1, 1).toLongLong(nullptr, 16)))
            QFile::remove(file.filePath());
    }
}

QString ShortFileName(const QString &longName)
{
    if (longName.startsWith(QLatin1String("\\\\")))
        return longName;
    const QFileInfo file(absoluteName(longName));
    return QFileInfo::exists(file.path()) ? file.filePath() : QString();
}
