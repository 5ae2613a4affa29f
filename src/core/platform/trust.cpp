#include "platform/trust.h"

#include "platform/paths.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <filesystem>

#ifndef Q_OS_WIN
#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>
#endif

// ---- Where files are

QStringList filesNamed(const QString &name)
{
    QStringList files{inProgramFolder(name), storedPath(installedFolder(), name)};
    files.removeDuplicates();
    files.removeIf([](const QString &file) { return !QFileInfo::exists(file); });
    return files;
}

QString fileNamed(const QString &name)
{
    return filesNamed(name).value(0, inProgramFolder(name));
}

QString folderNamed(const QString &name)
{
    const QString folder = inProgramFolder(name);
    (void)makeFolder(folder);
    return folder;
}

QStringList leftInTemp(const QStringList &patterns)
{
    const QDir temp(inProgramFolder(QStringLiteral("TEMP")));
    QStringList found = temp.entryList(patterns, QDir::AllEntries | QDir::System, QDir::Name);
    for (QString &name : found)
        name = temp.filePath(name);
    return found;
}

QString atHome(const QString &place)
{
#ifndef Q_OS_WIN
    const QString home = QDir::homePath(); // "/" where there is no HOME
    const bool isHis = QFileInfo(qEnvironmentVariable("HOME")).ownerId() == ::geteuid();
    const passwd *const user = isHis || !place.startsWith(home) ? nullptr : ::getpwuid(::geteuid());
    if (user)
        return QDir::cleanPath(QFile::decodeName(user->pw_dir) + u'/' + place.sliced(home.size()));
#endif
    return place;
}

// ---- Who may write them

#ifdef Q_OS_WIN
void belongWith(int, const QString &) {}
void shareWithFolder(int, const QString &) {}
bool isOwn(const QString &, const QString &)
{
    return true;
}
#else
void belongWith(int handle, const QString &other)
{
    if (const QFileInfo like(other); like.exists())
        (void)!::fchown(handle, ::geteuid() == 0 ? like.ownerId() : uid_t(-1), like.groupId());
}

void shareWithFolder(int handle, const QString &path)
{
    const QString folder = QFileInfo(path).path();
    belongWith(handle, folder);
    struct stat above, made;
    if (::stat(QFile::encodeName(folder).constData(), &above) != 0 || ::fstat(handle, &made) != 0)
        return;
    const mode_t writers =
        above.st_mode & S_ISVTX ? 0 : above.st_mode & (S_IWGRP | S_IWOTH); // in /tmp each has his own
    const mode_t rights = S_ISDIR(made.st_mode) ? above.st_mode : made.st_mode | writers | writers << 1;
    (void)::fchmod(handle, rights & 07777);
}

bool isOwn(const QString &path, const QString &folder)
{
    const QFileInfo file(path);
    return file.isReadable() && (file.ownerId() == ::geteuid() || file.ownerId() == QFileInfo(folder).ownerId());
}
#endif

static bool make(const QString &path, void (*give)(int, const QString &))
{
    constexpr auto OwnerOnly = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    const QFileInfo folder(path);
    if (folder.isDir())
        return true;
    if (folder.isRoot() || !makeFolder(folder.absolutePath()) || !QDir().mkdir(path, OwnerOnly))
        return QFileInfo(path).isDir(); // another program was quicker
#ifndef Q_OS_WIN
    const int handle = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    give(handle, path);
    ::close(handle);
#endif
    return true;
}

bool makeFolder(const QString &path)
{
    return make(path, &shareWithFolder);
}

bool makeOwnFolder(const QString &path)
{
    const auto give = [](int handle, const QString &folder) { belongWith(handle, QFileInfo(folder).path()); };
    return make(path, give) && QFileInfo(path).isWritable();
}

QString withoutHome(const QString &place)
{
#ifndef Q_OS_WIN
    const QString temp = qEnvironmentVariable("TMPDIR", QStringLiteral("/var/tmp")),
                  own = temp + QLatin1String("/lumivarta_") + QString::number(::geteuid());
    if (makeOwnFolder(own) && isOwn(own, temp)) // a stranger may have taken the name
        return own;
#endif
    return place;
}

// In folders like /tmp the system follows nobody else's links.
static bool isFollowed(const QFileInfo &link)
{
    std::error_code why;
    (void)std::filesystem::status(link.filesystemFilePath(), why);
    return why != std::errc::permission_denied;
}

QString realPath(const QString &path)
{
    constexpr int MostLinks = 40; // as for the system
    QFileInfo file(path);
    for (int links = 0; links < MostLinks && file.isSymLink() && isFollowed(file); ++links)
        file.setFile(file.symLinkTarget());
    const QString folder = QFileInfo(file.absolutePath()).canonicalFilePath();
    return QDir::cleanPath(folder.isEmpty() ? file.absoluteFilePath() : folder + u'/' + file.fileName());
}

bool isProtected(const QString &path)
{
    const QFileInfo file(realPath(path));
    return file.isSymLink() || (file.isFile() && !file.isWritable() && !file.permission(QFile::WriteOwner));
}

// ---- Logs of scripts

// Of a place below the folder of the programs: logs that they don't read, and folders that people have made.
static bool isFreeForLogs(const QString &place)
{
    static const QStringList beside{"TABLES/", "DRIVERS/", "PDF/", "emailsilence.txt", "symbol.txt"},
        inTemp{InTemp::Projects,        InTemp::ProjectOfRun,        InTemp::WorkFiles,
               InTemp::Journals + u'/', InTemp::CreationLogs + u'/', InTemp::TypedData};
    const QLatin1String temp("TEMP/");
    const bool isInTemp = place.startsWith(temp, Qt::CaseInsensitive);
    const QString name = isInTemp ? place.sliced(temp.size()) : place;
    const auto begins = [&name](const QString &start) { return name.startsWith(start, Qt::CaseInsensitive); };
    const auto ends = [&name](QLatin1String end) { return name.endsWith(end, Qt::CaseInsensitive); };
    return std::ranges::none_of(isInTemp ? inTemp : beside, begins) &&
           (name.contains(u'/') || ends(QLatin1String(".log")) || ends(QLatin1String(".txt")));
}

// Programs, documents, pictures and archives.
static bool isNoText(const QString &path)
{
    QFile file(path);
    const QByteArray start = QFileInfo(file).isFile() && file.open(QIODevice::ReadOnly) ? file.read(64) : QByteArray();
    const auto begins = [&start](auto... signs) { return (start.startsWith(signs) || ...); };
    return begins("#!", "%PDF", "GIF8", "Rar!", "PK\3\4", "\x89PNG", "\xFF\xD8\xFF", "\x1F\x8B", "7z\xBC\xAF",
                  "\xD0\xCF\x11\xE0", "\x7F\x45LF") ||
           (start.contains('\0') && begins("MZ", "BM", "II", "MM")); // with which a text may begin
}

bool mayBeLog(const QString &path)
{
    QString place = realPath(path);
    for (const QString &programs : {programFolder(), installedFolder()}) {
        const QString own = QFileInfo(programs).canonicalFilePath() + u'/';
        if (!place.startsWith(own, Qt::CaseInsensitive))
            continue;
        place = place.sliced(own.size()); // for many it lies in a hidden folder
        if (!isFreeForLogs(place))
            return false;
    }
    return !place.startsWith(u'.') && !place.contains(QLatin1String("/.")) && !isNoText(path);
}
