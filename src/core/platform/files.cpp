#include "platform/files.h"

#include "platform/lockfile.h"
#include "platform/stop.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QScopeGuard>
#include <QTemporaryFile>

#include <atomic>
#include <cerrno>
#include <filesystem>

#ifndef Q_OS_WIN
#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>
#endif

namespace {

// The system's reason in the users' language.
QString reasonOf(const QString &why, const char16_t *missing)
{
    const std::pair<int, const char16_t *> reasons[] = {{ENOSPC, u"disco cheio"},
                                                        {EFBIG, u"arquivo muito grande"},
                                                        {EIO, u"o disco não responde"},
                                                        {EACCES, u"sem permissão"},
                                                        {EPERM, u"sem permissão"},
                                                        {EBADF, u"sem permissão"}, // it could only be locked
                                                        {EROFS, u"disco protegido"},
                                                        {EISDIR, u"é uma pasta"},
                                                        {ENAMETOOLONG, u"nome longo demais"},
                                                        {ENXIO, u"ninguém o lê"},
                                                        {ENOENT, missing}};
    for (const auto &[code, text] : reasons)
        if (why == qt_error_string(code))
            return QString::fromUtf16(text);
    return why;
}

Error cannotRead(const QString &path, const QString &why)
{
    return {QStringLiteral("Não foi possível ler o arquivo %2: %1")
                .arg(reasonOf(why, u"ele não existe"), QDir::toNativeSeparators(path))};
}

std::filesystem::path nativePath(const QString &path)
{
#ifdef Q_OS_WIN
    return path.toStdWString();
#else
    return QFile::encodeName(path).toStdString();
#endif
}

// A full disk takes a part of a block without a word, and says what is wrong when nothing fits any more. What is added
// to a file stays in it; any other file is given up.
void findReason(QFileDevice &file)
{
    const QByteArray more(1 << 16, 'x');
    for (int tries = 0; tries < 4 && file.isOpen(); ++tries)
        if (file.flush() && !(file.openMode() & QIODevice::Append))
            file.write(more);
}

#ifdef O_TMPFILE
// A new file that gets its name when it is whole: nothing is left of it when its program is killed.
class UnnamedFile : public QFile
{
public:
    // Not open where the system knows no such files, and for targets that are no ordinary files.
    explicit UnnamedFile(const QString &path)
    {
        const QFileInfo old(path);
        if (old.exists() && !old.isFile())
            return;
        target = QFile::encodeName(path);
        const QByteArray folder = QFile::encodeName(old.path());
        const int number = ::open(folder.constData(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0666);
        if (number < 0)
            return;
        if (::access(link(number).constData(), F_OK) != 0 || !open(number, WriteOnly, AutoCloseHandle))
            ::close(number);
        else if (old.exists())
            setPermissions(old.permissions());
    }

    bool commit()
    {
        if (!flush() || error() != NoError) {
            findReason(*this);
            return false;
        }
        static std::atomic<int> count = 0;
        bool isNamed = false;
        QByteArray name;
        do { // one that was killed in here, and had this program's number, has left a name
            name = target + '.' + QByteArray::number(::getpid()) + '-' + QByteArray::number(++count);
            isNamed =
                ::linkat(AT_FDCWD, link(handle()).constData(), AT_FDCWD, name.constData(), AT_SYMLINK_FOLLOW) == 0;
        } while (!isNamed && errno == EEXIST);
        if (isNamed && ::rename(name.constData(), target.constData()) == 0)
            return true;
        setErrorString(qt_error_string(errno));
        if (isNamed)
            ::unlink(name.constData());
        return false;
    }

private:
    static QByteArray link(int number) { return "/proc/self/fd/" + QByteArray::number(number); }

    QByteArray target;
};
#endif

#ifdef Q_OS_WIN
Result<> writeInto(const QString &path, QFile &content)
{
    QFile target(path);
    if (!target.open(QIODevice::WriteOnly))
        return cannotWrite(path, target.errorString());
    for (QByteArray block = content.read(1 << 16); !block.isEmpty(); block = content.read(1 << 16))
        if (target.write(block) != block.size() || !target.flush())
            return cannotWrite(path, target);
    return {};
}
#else
// A pipe may have to wait for its reader, and a printer for paper. Who asks for a stop isn't kept waiting.
Result<> writeInto(const QString &path, QFile &content)
{
    constexpr int TurnMs = 200;
    const QByteArray name = QFile::encodeName(path);
    struct stat kind = {};
    int target = -1;
    while ((target = ::open(name.constData(), O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC)) < 0) {
        const bool isUnread = errno == ENXIO && ::stat(name.constData(), &kind) == 0 && S_ISFIFO(kind.st_mode);
        if (!isUnread)
            return cannotWrite(path, qt_error_string(errno));
        if (stopRequested())
            return Error::givenUp();
        ::poll(nullptr, 0, TurnMs);
    }
    const auto closed = qScopeGuard([target] { ::close(target); });
    QByteArray block = content.read(1 << 16);
    while (!block.isEmpty()) {
        const ssize_t sent = ::write(target, block.constData(), size_t(block.size()));
        if (sent < 0 && errno != EAGAIN && errno != EINTR)
            return cannotWrite(path, qt_error_string(errno));
        if (stopRequested())
            return Error::givenUp();
        if (sent == block.size()) {
            block = content.read(1 << 16);
        } else if (sent > 0) {
            block.remove(0, sent);
        } else {
            pollfd room{target, POLLOUT, 0};
            ::poll(&room, 1, TurnMs);
        }
    }
    return content.error() == QFile::NoError ? Result<>() : cannotWrite(path, content.errorString());
}
#endif

Result<> renameOver(const QString &from, const QString &to)
{
    std::error_code failure;
    std::filesystem::rename(nativePath(from), nativePath(to), failure);
    return failure ? cannotWrite(to, qt_error_string(failure.value())) : Result<>();
}

// The file whose place a new one takes, or its folder.
QString placeOfNew(const QString &path)
{
    const QFileInfo file(path);
    return file.exists() ? path : file.path();
}

Result<> replaceWith(const QString &path, Readable readable, const std::function<Result<>(QIODevice &)> &writer,
                     Disk disk)
{
    const QString target = realPath(path);
    const auto write = [&](auto &file) -> Result<> {
        if (readable == Readable::ByOwner)
            file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
        if (auto written = writer(file); !written) {
            if (written.error().silent)
                return written;
            const Error told = cannotWrite(path, file);
            return file.error() == QFileDevice::NoError ? written : told;
        }
        belongWith(file.handle(), placeOfNew(target));
        if (!file.flush()) // which a QSaveFile doesn't look at
            return cannotWrite(path, file);
#ifndef Q_OS_WIN
        // Here a stick that was pulled out says so. A QSaveFile doesn't listen.
        if (disk == Disk::Now && ::fsync(file.handle()) != 0 && errno != EINVAL)
            return cannotWrite(path, qt_error_string(errno));
#endif
        return file.commit() ? Result<>() : cannotWrite(path, file.errorString());
    };
    if (isStream(path)) { // what fails halfway is never sent
        QTemporaryFile whole;
        if (!whole.open())
            return cannotWrite(whole.fileTemplate(), whole.errorString());
        if (auto written = writer(whole); !written)
            return written;
        if (!whole.flush() || !whole.seek(0))
            return cannotWrite(whole.fileTemplate(), whole);
        return writeInto(path, whole);
    }
    if (isProtected(target))
        return cannotWrite(path, qt_error_string(EACCES));
#ifdef O_TMPFILE
    if (UnnamedFile file(target); file.isOpen())
        return write(file);
#endif
    // On network drives. Nobody can save over a colleague's file, but whoever may write in the folder can replace it.
    const bool isColleagues = QFileInfo::exists(target) && !QFileInfo(target).isWritable();
    QSaveFile file(isColleagues ? target + u'.' + QString::number(QCoreApplication::applicationPid()) : target);
    if (!file.open(QIODevice::WriteOnly))
        return cannotWrite(path, file.errorString());
    const auto written = write(file);
    return written && isColleagues ? moveOver(file.fileName(), target) : written;
}

} // namespace

Error cannotWrite(const QString &path, const QString &why)
{
    return {QStringLiteral("Não foi possível gravar o arquivo %2: %1")
                .arg(reasonOf(why, u"a pasta não existe"), QDir::toNativeSeparators(path))};
}

Error cannotWrite(const QString &path, QFileDevice &file)
{
    findReason(file);
    return cannotWrite(path, file.errorString());
}

bool isStream(const QString &path)
{
    const QFileInfo file(path);
    return file.exists() && !file.isFile() && !file.isDir();
}

Result<QByteArray> readFile(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return cannotRead(path, file.errorString());
    QByteArray content = file.readAll();
    if (file.error() != QFile::NoError)
        return cannotRead(path, file.errorString());
    return content;
}

QStringList linesOfFile(const QString &path)
{
    const auto text = readFile(path);
    return text ? linesOf(fromAnsi(*text)) : QStringList();
}

Result<> replaceFile(const QString &path, const std::function<Result<>(QIODevice &)> &writer, Disk disk)
{
    return replaceWith(path, Readable::ByAll, writer, disk);
}

Result<> replaceFile(const QString &path, const QByteArray &content, Readable readable, Disk disk)
{
    const auto write = [&](QIODevice &device) -> Result<> {
        if (device.write(content) != content.size())
            return cannotWrite(path, device.errorString());
        return {};
    };
    return replaceWith(path, readable, write, disk);
}

Result<> replaceFile(const QString &path, const QByteArray &content)
{
    return replaceFile(path, content, Readable::ByAll);
}

Result<> moveOver(const QString &from, const QString &name)
{
    if (isStream(name)) {
        const auto sent = copyOver(from, name);
        if (sent)
            QFile::remove(from);
        return sent;
    }
    // As replaceFile does: a link goes on leading to its file, and who could read the old one can read the new one.
    const QString to = realPath(name);
    if (isProtected(to))
        return cannotWrite(name, qt_error_string(EACCES));
    if (const QFileInfo old(to); old.isFile())
        QFile::setPermissions(from, old.permissions());
    if (QFile moved(from); moved.open(QIODevice::ReadOnly))
        belongWith(moved.handle(), placeOfNew(to));
    if (renameOver(from, to))
        return {};
    // Another file system: copied beside the target first, so that the old file stays until the new one is whole.
    const auto copied = copyOver(from, to);
    if (copied)
        QFile::remove(from);
    return copied;
}

Result<> copyOver(const QString &from, const QString &to)
{
    if (isStream(to)) {
        QFile source(from);
        return source.open(QIODevice::ReadOnly) ? writeInto(to, source) : cannotRead(from, source.errorString());
    }
    return replaceFile(to, [&](QIODevice &device) -> Result<> {
        QFile source(from);
        bool done = source.open(QIODevice::ReadOnly);
        while (done && !source.atEnd()) {
            const QByteArray block = source.read(1 << 20);
            if (!block.isEmpty() && device.write(block) != block.size())
                return cannotWrite(to, device.errorString());
            done = !block.isEmpty();
        }
        return done ? Result<>() : cannotWrite(to, source.errorString());
    });
}

bool sameFile(const QString &a, const QString &b)
{
    if (a.isEmpty() || b.isEmpty())
        return false;
    std::error_code missing;
    if (std::filesystem::equivalent(nativePath(a), nativePath(b), missing))
        return true;
    return sameText(realPath(a), realPath(b));
}

Result<> keepAs(const QString &path, const QString &name)
{
    std::error_code failure;
    std::filesystem::remove(nativePath(name), failure);
    std::filesystem::create_hard_link(nativePath(QFileInfo(path).canonicalFilePath()), nativePath(name), failure);
    return failure ? copyOver(path, name) : Result<>();
}

Result<QString> keepBeside(const QString &path)
{
    const QFileInfo file(path);
    const QString end = file.suffix().isEmpty() ? QString() : u'.' + file.suffix();
    QString kept;
    for (int number = 1; kept.isEmpty() || QFileInfo::exists(kept); ++number)
        kept = QStringLiteral("%1_%2%3").arg(path.chopped(end.size())).arg(number).arg(end);
    const auto done = keepAs(path, kept);
    return done ? Result<QString>(kept) : Result<QString>(done.error());
}

// The name of a file that lies aside begins with the time when it was written, by UTC: who corrects it may have another
// time zone than the service.
static const QString Aside = QStringLiteral("ANT"), Stamp = QStringLiteral("yyyyMMdd-HHmmss-zzz-");

static QDateTime stampOf(const QFileInfo &file)
{
    const QString name = file.fileName();
    return file.dir().dirName() == Aside && name.size() > Stamp.size() && name[Stamp.size() - 1] == u'-'
               ? QDateTime(QDate::fromString(name.left(8), QStringLiteral("yyyyMMdd")),
                           QTime::fromString(name.mid(8, 11), QStringLiteral("-HHmmss-zzz")), Qt::UTC)
               : QDateTime();
}

QString writtenFile(const QString &path)
{
    const QFileInfo file(QFileInfo(path).canonicalFilePath());
    if (!file.isFile())
        return {};
    const auto written = [](const QString &name, const QDateTime &time) {
        return name + u'|' + QString::number(time.toMSecsSinceEpoch());
    };
    const QDateTime stamp = stampOf(file);
    if (stamp.isValid())
        return written(QFileInfo(file.path()).path() + u'/' + file.fileName().sliced(Stamp.size()), stamp);
    QDateTime time = file.lastModified();
    while (QFileInfo::exists(asidePlace(written(file.filePath(), time)))) // a copy that has the time of the other one
        time = time.addMSecs(1);
    return written(file.filePath(), time);
}

QString asidePlace(const QString &written)
{
    const QFileInfo file(written.section(u'|', 0, -2));
    const auto time = QDateTime::fromMSecsSinceEpoch(written.section(u'|', -1).toLongLong(), Qt::UTC);
    return file.path() + u'/' + Aside + u'/' + time.toString(Stamp) + file.fileName();
}

bool isAside(const QString &path)
{
    return stampOf(QFileInfo(QFileInfo(path).canonicalFilePath())).isValid();
}

QString nameBefore(const QString &path)
{
    return isAside(path) ? writtenFile(path).section(u'|', 0, -2) : path;
}

QString latestAside(const QString &path)
{
    const QFileInfo file(path);
    const bool wasAside = stampOf(file).isValid();
    const QString own = file.fileName().sliced(wasAside ? Stamp.size() : 0);
    const QDir folder(wasAside ? file.path() : file.path() + u'/' + Aside);
    QStringList names = folder.entryList(QDir::Files, QDir::Name);
    names.removeIf([&](const QString &name) {
        return name.sliced(qMin(name.size(), Stamp.size())) != own || !isAside(folder.filePath(name));
    });
    return names.isEmpty() ? QString() : folder.filePath(names.last());
}

QString placeOf(const QString &written)
{
    for (const QString &place : {written.section(u'|', 0, -2), asidePlace(written)})
        if (!written.isEmpty() && writtenFile(place) == written)
            return place;
    return {};
}

Result<> appendLocked(const QString &path, const QByteArray &content, bool create, int patienceMs)
{
    if (!create && !QFile::exists(path))
        return Error{QStringLiteral("O arquivo %1 não existe").arg(QDir::toNativeSeparators(path))};
    const bool isPipe = isStream(path); // where short lines arrive whole
    const auto lock = isPipe ? Result<LockFile>(LockFile()) : LockFile::take(realPath(path), patienceMs);
    if (!lock)
        return lock.error();
    QFile file(path);
    if (!lock->openToAppend(file))
        return cannotWrite(path, qt_error_string());
    if (file.write(content) != content.size() || !file.flush())
        return cannotWrite(path, file);
    return {};
}

Result<> appendToDisk(const QString &path, const QByteArray &content, bool waits)
{
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly | QIODevice::Append | QIODevice::ExistingOnly))
        return cannotWrite(path, file.errorString());
    if (file.write(content) != content.size() || !file.flush())
        return cannotWrite(path, file);
#ifndef Q_OS_WIN
    if (waits && ::fsync(file.handle()) != 0 && errno != EINVAL) // its name, too
        return cannotWrite(path, qt_error_string(errno));
#endif
    return {};
}

Result<> emptyFolder(const QString &folder)
{
    std::error_code failure;
    std::filesystem::remove_all(nativePath(folder), failure); // of a link the link alone
    if (failure || !makeOwnFolder(folder))
        return Error{QStringLiteral("Não foi possível apagar %1").arg(QDir::toNativeSeparators(folder))};
    return {};
}
