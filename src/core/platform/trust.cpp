#include "platform/trust.h"

#include "platform/paths.h"
#include "platform/text.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QMutex>
#include <QStandardPaths>
#include <QTemporaryFile>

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

bool openAsFolderAbove(const QString &)
{
    return false;
}

bool mayRenew(const QString &path)
{
    const QFileInfo old(path);
    return !old.isFile() || old.isWritable();
}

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

#ifdef Q_OS_LINUX
// Its list of rights, where it has one, as the system keeps it.
constexpr char ListOfRights[] = "system.posix_acl_access";

QByteArray rightsOn(const QByteArray &name)
{
    QByteArray list(0x10000, Qt::Uninitialized); // the longest one
    list.resize(qMax<ssize_t>(0, ::getxattr(name.constData(), ListOfRights, list.data(), size_t(list.size()))));
    return list;
}
#endif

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
    const QByteArray list = rightsOn(name);
    posix_acl_xattr_entry each;
    for (size_t at = sizeof(posix_acl_xattr_header); at < size_t(list.size()); at += sizeof each) {
        memcpy(&each, list.constData() + at, sizeof each);
        if (each.e_tag == ACL_USER)
            grants.push_back({Grant::User, each.e_id, each.e_perm & group});
        else if (each.e_tag == ACL_GROUP || each.e_tag == ACL_GROUP_OBJ)
            grants.push_back({Grant::Group, each.e_tag == ACL_GROUP ? each.e_id : entry.st_gid, each.e_perm & group});
    }
    if (!list.isEmpty())
        return grants;
#endif
    grants.push_back({Grant::Group, entry.st_gid, group});
    return grants;
}

// Many systems give each user a group of his own name.
bool isOwnGroup(uint id, uint person)
{
    const passwd *const user = ::getpwuid(person);
    const ::group *const found = ::getgrgid(id);
    if (!user || !found || qstrcmp(user->pw_name, found->gr_name) != 0)
        return false;
    for (char **member = found->gr_mem; *member; ++member)
        if (qstrcmp(*member, user->pw_name) != 0)
            return false;
    return true;
}

// This person's, and nobody else may write there.
bool isPrivate(const QString &folder, uint person = ::geteuid())
{
    const std::vector<Grant> grants = grantsOn(folder);
    return !grants.empty() && grants[0].id == person && std::ranges::none_of(grants, [person](const Grant &grant) {
        const bool isHis = (grant.to == Grant::User && grant.id == person) ||
                           (grant.to == Grant::Group && isOwnGroup(grant.id, person));
        return (grant.rights & Write) && !isHis;
    });
}

// One like /tmp, where everybody may change his own files alone.
bool isSticky(const QString &folder)
{
    struct stat entry;
    return ::stat(QFile::encodeName(folder).constData(), &entry) == 0 && (entry.st_mode & S_ISVTX);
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

uint ownerOf(const QString &path) // of a link, the link
{
    struct stat entry;
    return ::lstat(QFile::encodeName(path).constData(), &entry) == 0 ? entry.st_uid : uint(-1);
}

bool mayFollow(const QString &link)
{
    const uint maker = ownerOf(link);
    if (maker == 0 || maker == ::geteuid())
        return true;
    const QFileInfo target(QFileInfo(link).symLinkTarget());
    const QString goal = target.canonicalFilePath(), folder = target.isDir() ? goal
                                                              : goal.isEmpty()
                                                                  ? QFileInfo(target.path()).canonicalFilePath()
                                                                  : QFileInfo(goal).path();
    return mayWriteIn(maker, folder) && (!isSticky(folder) || goal.isEmpty() || goal == folder ||
                                         ownerOf(folder) == maker || ownerOf(goal) == maker);
}

// What is made under this name, or lies there, for whoever may write in its folder.
bool shareAs(const struct stat &folder, const QString &path, int handle, const struct stat &made)
{
    const mode_t others =
        (folder.st_mode & S_IWGRP ? S_IRGRP | S_IWGRP : 0) | (folder.st_mode & S_IWOTH ? S_IROTH | S_IWOTH : 0);
    (void)!::fchown(handle, made.st_uid == 0 ? folder.st_uid : uid_t(-1), folder.st_gid);
#ifdef Q_OS_LINUX
    if (const QByteArray list = rightsOn(QFile::encodeName(QFileInfo(path).path())); !list.isEmpty())
        (void)::fsetxattr(handle, ListOfRights, list.constData(), size_t(list.size()), 0);
#endif
    return ::fchmod(handle, (S_ISDIR(made.st_mode) ? folder.st_mode : made.st_mode | others) & 07777) == 0;
}

} // namespace

// Some network drives show another owner than the one who writes there.
bool isOwn(const QString &path)
{
    const uint owner = ownerOf(path);
    return owner == ::geteuid() || (path.startsWith(userFolder() + u'/') && owner == QFileInfo(userFolder()).ownerId());
}

bool isTrusted(const QString &path)
{
    const uint owner = ownerOf(path);
    if (owner == 0 || isOwn(path) || owner == QFileInfo(programFolder()).ownerId())
        return true;
    struct stat made;
    QTemporaryFile mine(QFileInfo(path).path() + QLatin1String("/.lv_XXXXXX"));
    return owner != uint(-1) && mine.open() && ::fstat(mine.handle(), &made) == 0 && made.st_uid == owner;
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
    if (!S_ISDIR(made.st_mode) && made.st_nlink > 1) // a second name is one elsewhere
        return;
    const bool isReplaced =
        ::lstat(QFile::encodeName(path).constData(), &old) == 0 && S_ISREG(old.st_mode) && old.st_ino != made.st_ino;
    const bool isForSeveral = (folder.st_mode & (S_IWGRP | S_IWOTH)) || made.st_uid == 0;
    if (isReplaced && ::fchown(handle, made.st_uid == 0 ? old.st_uid : uid_t(-1), old.st_gid) == 0)
        return;
    if (!isReplaced && (S_ISDIR(made.st_mode) ||
                        (isForSeveral && ((inAnyFolder && !(folder.st_mode & S_ISVTX)) || isBesidePrograms(path)))))
        (void)shareAs(folder, path, handle, made);
    else if (folder.st_mode & S_ISGID) // what was made elsewhere and comes there is its group's, too
        (void)!::fchown(handle, uid_t(-1), folder.st_gid);
}

bool openAsFolderAbove(const QString &path)
{
    const QString above = QFileInfo(path).path();
    const uint owner = ownerOf(path);
    if (!isPrivate(path, owner) || isPrivate(above, owner) || isPrivate(above, 0))
        return false;
    struct stat folder, made;
    const int handle = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    const bool isOpen = handle >= 0 && ::fstat(handle, &made) == 0 && (S_ISDIR(made.st_mode) || made.st_nlink == 1) &&
                        ::stat(QFile::encodeName(QFileInfo(path).path()).constData(), &folder) == 0 &&
                        shareAs(folder, path, handle, made);
    if (handle >= 0)
        ::close(handle);
    return isOpen;
}

bool mayRenew(const QString &path)
{
    const QFileInfo old(path), folder(old.path());
    // With umask 027 older versions left documents to the group that their maker has to himself.
    const bool isPrivate =
        !old.isReadable() && !(old.permission(QFile::ReadGroup) && isOwnGroup(old.groupId(), old.ownerId()));
    return !old.isFile() || old.isWritable() ||
           (!isPrivate && old.permission(QFile::WriteOwner) && folder.isWritable() && !isSticky(folder.filePath()));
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
    return file.exists() ? file.isWritable() || (file.isFile() && mayRenew(path))
                         : !file.isRoot() && canBeWritten(file.path());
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
    if (!QDir().mkpath(programs) || (programs == home && canBeWritten(temp))) // else root has made that one
        return programs;
    const QString place = QFileInfo(programs).canonicalFilePath();
    const QByteArray mark = QCryptographicHash::hash(QFile::encodeName(place), QCryptographicHash::Sha1).toHex();
    QString own = home + u'/' + QFileInfo(place).fileName() + u'-' + QString::fromLatin1(mark.first(8));
    while (QFileInfo::exists(own) && !QFileInfo(own).isWritable()) // root has made that one
        own += QLatin1String("_1");
    // Once he has one it stays in use, also when he is alone again.
    if (!QFileInfo::exists(own) && isPrivate(programs) && (!QFileInfo::exists(temp) || isPrivate(temp)))
        return programs;
    (void)QDir().mkpath(QFileInfo(home).path());
    if (!makeAtHome(home) || !makeAtHome(own))
        return programs;
    (void)QDir().mkdir(own + QLatin1String("/TABLES")); // what he adds to them, and choices of his
    return own;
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
    const qsizetype end = name.lastIndexOf(u'/'); // the folder may have such a name, too
    const QString folder = end < 0 ? userFolder() : inUserFolder(name.first(end)),
                  path = storedPath(folder, name.sliced(end + 1)), beside = path + QLatin1String("_1");
    const QFileInfo file(path);
    const bool isHis = !file.exists() || file.isWritable() || isOwn(path);
    return isHis && !QFileInfo::exists(beside) ? path : beside; // which stays in use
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
    const QString own = storedPath(userFolder(), name), common = inProgramFolder(name);
    const QLatin1String putAside("_0");
    QStringList files{inUserFolder(name), own, common, own + putAside, common + putAside};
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

QString commonFile(const QString &name)
{
    const QString path = inProgramFolder(name);
    return canBeWritten(path) && behindLinks(path) ? path : inUserFolder(name);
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

// ---- Logs of scripts

// Of a place below the folder of the programs: logs that they don't read, and folders that people have made.
static bool isFreeForLogs(const QString &place)
{
    static const QStringList beside{"TABLES/", "DRIVERS/", "PDF/", "emailsilence.txt", "symbol.txt"},
        inTemp{InTemp::Projects,     InTemp::ProjectOfRun,        InTemp::WorkFiles,
               InTemp::Notes + u'/', InTemp::CreationLogs + u'/', InTemp::TypedData};
    const QString first = place.section(u'/', 0, 0);
    const bool isInTemp = sameText(first, u"TEMP") || sameText(first, u"TEMP_1"); // see inUserFolder
    const QString name = isInTemp ? place.section(u'/', 1) : place;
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
    const auto reached = behindLinks(path);
    if (!reached)
        return false;
    QStringList homes{programFolder(), userFolder(), installedFolder()};
    for (const QFileInfo &other : QDir(homeFolder()).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (QFileInfo::exists(other.filePath() + QLatin1String("/TEMP"))) // what he has there for another installation
            homes += other.filePath();
    QString place = *reached;
    for (const QString &home : std::as_const(homes)) {
        const QString own = QFileInfo(home).canonicalFilePath() + u'/';
        if (own.size() == 1 || !reached->startsWith(own, Qt::CaseInsensitive))
            continue;
        const QString below = reached->sliced(own.size());
        if (!isFreeForLogs(below))
            return false;
        if (below.size() < place.size()) // for many it lies in a hidden one
            place = below;
    }
    return !place.startsWith(u'.') && !place.contains(QLatin1String("/.")) && !isNoText(*reached);
}
