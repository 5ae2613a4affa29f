#include "platform/trust.h"

#include "platform/paths.h"
#include "platform/text.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QMutex>
#include <QStandardPaths>

#include <algorithm>
#include <map>

#ifndef Q_OS_WIN
#include <fcntl.h>
#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>
#endif
#ifdef Q_OS_LINUX
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/xattr.h>
#endif

static constexpr auto OwnerOnly = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;

static bool isBesidePrograms(const QString &path)
{
    const QString programs = programFolder(), real = QFileInfo(programs).canonicalFilePath(); // the first may be a link
    return path.startsWith(programs + u'/') || (!real.isEmpty() && path.startsWith(real + u'/'));
}

#ifdef Q_OS_WIN
static bool isPrivate(const QString &)
{
    return true;
}

bool isOwn(const QString &path)
{
    return QFileInfo::exists(path);
}

bool isTrusted(const QString &path)
{
    return isOwn(path);
}

QString atHome(const QString &place)
{
    return place;
}

void shareWithFolder(int, const QString &, bool) {}

Result<QString> behindLinks(const QString &path)
{
    const QFileInfo file(path);
    return file.isSymLink() ? file.symLinkTarget() : path;
}
#else
namespace {

enum Right { Enter = 1, Write = 2 };

struct Grant
{
    enum { User, Group, Everybody } to;
    uint id;
    int rights;
};

// What the mode of a file grants, its owner first, or its list of rights. Then the group's bits of the mode are the
// most that the list can grant.
std::vector<Grant> grantsOn(const QString &path)
{
    struct stat entry;
    const QByteArray name = QFile::encodeName(path);
    if (::stat(name.constData(), &entry) != 0)
        return {};
    const int mode = int(entry.st_mode), group = (mode >> 3) & 7;
    std::vector<Grant> grants{{Grant::User, entry.st_uid, (mode >> 6) & 7}, {Grant::Everybody, 0, mode & 7}};
#ifdef Q_OS_LINUX
    QByteArray list(0x10000, Qt::Uninitialized); // the longest one
    const ssize_t size = ::getxattr(name.constData(), "system.posix_acl_access", list.data(), size_t(list.size()));
    posix_acl_xattr_entry each;
    for (size_t at = sizeof(posix_acl_xattr_header); size > 0 && at < size_t(size); at += sizeof each) {
        memcpy(&each, list.constData() + at, sizeof each);
        if (each.e_tag == ACL_USER)
            grants.push_back({Grant::User, each.e_id, each.e_perm & group});
        else if (each.e_tag == ACL_GROUP || each.e_tag == ACL_GROUP_OBJ)
            grants.push_back({Grant::Group, each.e_tag == ACL_GROUP ? each.e_id : entry.st_gid, each.e_perm & group});
    }
    if (size > 0)
        return grants;
#endif
    grants.push_back({Grant::Group, entry.st_gid, group});
    return grants;
}

// Many systems give each user a group of his own name.
bool isOwnGroup(uint id)
{
    const passwd *const user = ::getpwuid(::geteuid());
    const ::group *const found = ::getgrgid(id);
    if (!user || !found || qstrcmp(user->pw_name, found->gr_name) != 0)
        return false;
    for (char **member = found->gr_mem; *member; ++member)
        if (qstrcmp(*member, user->pw_name) != 0)
            return false;
    return true;
}

// This user's, and nobody else may write there.
bool isPrivate(const QString &folder)
{
    const std::vector<Grant> grants = grantsOn(folder);
    return !grants.empty() && grants[0].id == ::geteuid() && std::ranges::none_of(grants, [](const Grant &grant) {
        const bool isHis =
            (grant.to == Grant::User && grant.id == ::geteuid()) || (grant.to == Grant::Group && isOwnGroup(grant.id));
        return (grant.rights & Write) && !isHis;
    });
}

std::vector<gid_t> groupsOf(uint person)
{
    static QMutex guard;
    static std::map<uint, std::vector<gid_t>> known; // thousands of files may lie behind one link
    const QMutexLocker lock(&guard);
    const auto [found, isNew] = known.try_emplace(person, 1000);
    if (std::vector<gid_t> &groups = found->second; isNew) {
        int count = int(groups.size());
        const passwd *const user = ::getpwuid(person);
        const bool isKnown = user && ::getgrouplist(user->pw_name, user->pw_gid, groups.data(), &count) >= 0;
        groups.resize(isKnown ? size_t(count) : 0);
    }
    return found->second;
}

// Whether somebody may write in a folder, which he has to get into first.
bool mayWriteIn(uint person, const QString &folder)
{
    const std::vector<gid_t> groups = groupsOf(person);
    const auto may = [&](const QString &place, Right right) {
        return std::ranges::any_of(grantsOn(place), [&](const Grant &grant) {
            const bool isHis = grant.to == Grant::Everybody || (grant.to == Grant::User && grant.id == person) ||
                               (grant.to == Grant::Group && std::ranges::find(groups, grant.id) != groups.end());
            return isHis && (grant.rights & right);
        });
    };
    for (QString place = folder; may(place, Enter); place = QFileInfo(place).path())
        if (place == QLatin1String("/"))
            return may(folder, Write);
    return false;
}

bool mayFollow(const QString &link)
{
    struct stat made, around;
    if (::lstat(QFile::encodeName(link).constData(), &made) != 0)
        return false;
    if (made.st_uid == 0 || made.st_uid == ::geteuid())
        return true;
    const QFileInfo target(QFileInfo(link).symLinkTarget());
    const QString goal = target.canonicalFilePath(), folder = target.isDir() ? goal
                                                              : goal.isEmpty()
                                                                  ? QFileInfo(target.path()).canonicalFilePath()
                                                                  : QFileInfo(goal).path();
    if (!mayWriteIn(made.st_uid, folder))
        return false;
    // In one like /tmp everybody may change his own files alone.
    const bool isSticky = ::stat(QFile::encodeName(folder).constData(), &around) == 0 && (around.st_mode & S_ISVTX);
    return !isSticky || goal.isEmpty() || goal == folder || around.st_uid == made.st_uid ||
           QFileInfo(goal).ownerId() == made.st_uid;
}

} // namespace

// Some network drives show another owner than the one who writes there.
bool isOwn(const QString &path)
{
    struct stat entry, mine;
    return ::lstat(QFile::encodeName(path).constData(), &entry) == 0 &&
           (entry.st_uid == ::geteuid() ||
            (path.startsWith(userFolder() + u'/') && ::stat(QFile::encodeName(userFolder()).constData(), &mine) == 0 &&
             entry.st_uid == mine.st_uid));
}

bool isTrusted(const QString &path)
{
    struct stat entry, home;
    return ::lstat(QFile::encodeName(path).constData(), &entry) == 0 &&
           (entry.st_uid == ::geteuid() || entry.st_uid == 0 ||
            (::stat(QFile::encodeName(programFolder()).constData(), &home) == 0 && entry.st_uid == home.st_uid));
}

QString atHome(const QString &place)
{
    const QString home = QDir::homePath(); // "/" where there is no HOME, and "//.config" what lies in it
    const QFileInfo folder(home);
    const bool isHis = !folder.isRoot() && (::geteuid() == 0 ? folder.ownerId() == 0 : folder.isWritable());
    const passwd *const user = isHis || !place.startsWith(home + u'/') ? nullptr : ::getpwuid(::geteuid());
    return user ? QDir::cleanPath(QFile::decodeName(user->pw_dir) + u'/' + place.sliced(home.size())) : place;
}

void shareWithFolder(int handle, const QString &path, bool inAnyFolder)
{
    struct stat made, folder, old;
    if (::fstat(handle, &made) != 0 || made.st_uid != ::geteuid() ||
        ::stat(QFile::encodeName(QFileInfo(path).path()).constData(), &folder) != 0)
        return;
    const bool isFolder = S_ISDIR(made.st_mode), isSticky = folder.st_mode & S_ISVTX; // like /tmp: each has his own
    const mode_t others =
        (folder.st_mode & S_IWGRP ? S_IRGRP | S_IWGRP : 0) | (folder.st_mode & S_IWOTH ? S_IROTH | S_IWOTH : 0);
    const bool isReplaced =
        ::lstat(QFile::encodeName(path).constData(), &old) == 0 && S_ISREG(old.st_mode) && old.st_ino != made.st_ino;
    const bool isShared = (others != 0 || made.st_uid == 0) && ((inAnyFolder && !isSticky) || isBesidePrograms(path));
    if (!isFolder && (made.st_nlink > 1 || (!isReplaced && !isShared))) // a second name is one elsewhere
        return;
    const struct stat &model = isReplaced ? old : folder;
    (void)!::fchown(handle, made.st_uid == 0 ? model.st_uid : uid_t(-1), model.st_gid);
    if (!isReplaced)
        (void)::fchmod(handle, (isFolder ? folder.st_mode : made.st_mode | others) & 07777);
}

Result<QString> behindLinks(const QString &path)
{
    QString reached;
    QStringList steps = QFileInfo(path).absoluteFilePath().split(u'/', Qt::SkipEmptyParts);
    for (int links = 0; !steps.isEmpty();) {
        const QString step = steps.takeFirst(), next = reached + u'/' + step;
        struct stat entry;
        if (step == QLatin1String("..")) {
            reached.truncate(qMax<qsizetype>(0, reached.lastIndexOf(u'/')));
        } else if (::lstat(QFile::encodeName(next).constData(), &entry) != 0 || !S_ISLNK(entry.st_mode)) {
            reached = next;
        } else if (++links > 40 || !mayFollow(next)) {
            return Error{QStringLiteral("o link %1 é de outro usuário").arg(next)};
        } else {
            steps = QFileInfo(next).symLinkTarget().split(u'/', Qt::SkipEmptyParts) + steps;
            reached.clear();
        }
    }
    return reached.isEmpty() ? QStringLiteral("/") : reached;
}
#endif

// ---- My folder

static bool canBeWritten(const QString &path)
{
    const QFileInfo file(path);
    return file.exists() ? file.isWritable() : !file.isRoot() && canBeWritten(file.path());
}

QString homeFolder()
{
    for (const QString &place :
         {atHome(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation)) + QLatin1String("/Lumivarta"),
          atHome(QDir::homePath() + QLatin1String("/.lumivarta"))}) // where root has made the first one
        if (canBeWritten(place))
            return place;
    QString last = QDir::tempPath() + QLatin1String("/lumivarta");
#ifndef Q_OS_WIN
    last += u'_' + QString::number(::geteuid());
    struct stat entry;
    while (::lstat(QFile::encodeName(last).constData(), &entry) == 0 && entry.st_uid != ::geteuid())
        last += u'_'; // somebody else has taken the name
#endif
    return last;
}

// A network drive may show it as open to all.
static bool makeAtHome(const QString &folder)
{
    return QDir().mkdir(folder, OwnerOnly) || QFileInfo(folder).isWritable();
}

static QString userFolderFor(const QString &programs)
{
    const QString home = homeFolder(), temp = storedPath(programs, QStringLiteral("TEMP"));
    if (programs == home || !QDir().mkpath(programs))
        return programs;
    const QString place = QFileInfo(programs).canonicalFilePath();
    const QByteArray mark = QCryptographicHash::hash(QFile::encodeName(place), QCryptographicHash::Sha1).toHex();
    const QString own = home + u'/' + QFileInfo(place).fileName() + u'-' + QString::fromLatin1(mark.first(8));
    // Once he has one it stays in use, also when he is alone again.
    if (!QFileInfo::exists(own) && isPrivate(programs) && (!QFileInfo::exists(temp) || isPrivate(temp)))
        return programs;
    (void)QDir().mkpath(QFileInfo(home).path());
    return makeAtHome(home) && makeAtHome(own) ? own : programs;
}

QString userFolder()
{
    static QMutex guard;
    static QString programs, folder;
    const QMutexLocker lock(&guard);
    if (const QString now = programFolder(); now != programs) {
        folder = userFolderFor(now);
        programs = now;
    }
    return folder;
}

QString inUserFolder(const QString &name)
{
    const QString path = storedPath(userFolder(), name);
    const QFileInfo file(path);
    (void)QDir().mkpath(file.path());
    if (file.exists() && !file.isWritable() && !isOwn(path)) // root has left it there
        QFile::rename(path, path + QLatin1String("_0"));
    return path;
}

QString userTempFolder()
{
    const QString temp = QStringLiteral("TEMP");
    (void)commonFolder(temp); // other programs put files there
    const QString own = inUserFolder(temp);
    (void)QDir().mkdir(own);
    return own;
}

QStringList ownInTemp(const QStringList &patterns)
{
    QStringList folders{userTempFolder(), inProgramFolder(QStringLiteral("TEMP"))}, found;
    folders.removeDuplicates();
    for (const QDir folder : folders)
        for (const QString &name : folder.entryList(patterns, QDir::AllEntries | QDir::System, QDir::Name))
            if (isOwn(folder.filePath(name)))
                found += folder.filePath(name);
    return found;
}

QStringList filesNamed(const QString &name)
{
    QStringList files{storedPath(userFolder(), name), inProgramFolder(name)};
    files.removeDuplicates();
    files.removeIf([](const QString &file) { return !QFileInfo(file).isFile(); });
    return files;
}

QString fileNamed(const QString &name)
{
    return filesNamed(name).value(0, inProgramFolder(name));
}

bool makeOwnFolder(const QString &path)
{
    const auto folder = behindLinks(path);
    if (!folder)
        return false;
    if (QDir().mkdir(*folder, OwnerOnly))
        return true;
    (void)QFile::setPermissions(*folder, OwnerOnly);
    return QFileInfo(*folder).isDir() && isOwn(*folder);
}

// ---- What all have in common

// A link there leads a log or a note to where somebody wants it.
static void removeLinks(const QString &path)
{
    if (!isBesidePrograms(path))
        return;
    removeLinks(QFileInfo(path).path());
    if (QFileInfo(path).isSymLink() && !behindLinks(path))
        QFile::remove(path);
}

QString commonFile(const QString &name)
{
    const QString path = inProgramFolder(name);
    removeLinks(path);
    return canBeWritten(path) ? path : inUserFolder(name);
}

QString commonFolder(const QString &name)
{
    if (const qsizetype end = name.lastIndexOf(u'/'); end > 0)
        (void)commonFolder(name.first(end));
    const QString folder = commonFile(name);
    if (QFileInfo::exists(folder) || !QDir().mkpath(QFileInfo(folder).path()) || !QDir().mkdir(folder))
        return folder;
#ifndef Q_OS_WIN
    const int handle = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (handle >= 0) {
        shareWithFolder(handle, folder);
        ::close(handle);
    }
#endif
    return folder;
}

bool mayBeLog(const QString &path)
{
    const auto reached = behindLinks(path);
    if (!reached)
        return false;
    const QString name = lower(QFileInfo(*reached).fileName());
    const bool isLog = (name.endsWith(QLatin1String(".log")) || name.endsWith(QLatin1String(".txt"))) &&
                       name != QLatin1String("emailsilence.txt") && name != QLatin1String("symbol.txt");
    QString steps = *reached;
    for (const QString &home : {programFolder(), userFolder(), installedFolder()}) {
        const QString own = QFileInfo(home).canonicalFilePath() + u'/';
        if (!reached->startsWith(own, Qt::CaseInsensitive))
            continue;
        steps = reached->sliced(own.size()); // for many it lies in a hidden one
        // Where the programs keep settings and tables, a new name may be one that they read. Folders that people made
        // there are theirs.
        const QString folder = upper(QFileInfo(steps).path());
        if (folder == QLatin1String("TEMP/ENVIOS") ||
            (!isLog && QStringList{".", "TEMP", "TABLES", "DRIVERS"}.contains(folder)))
            return false;
    }
    if (steps.startsWith(u'.') || steps.contains(QLatin1String("/.")))
        return false;
    QFile file(*reached);
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly))
        return true;
    const QByteArray start = file.read(64);
    const bool isProgram = start.startsWith("\x7F"
                                            "ELF") ||
                           (start.startsWith("MZ") && start.contains('\0'));
    return !isProgram && !start.startsWith("#!");
}
