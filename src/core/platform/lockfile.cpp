#include "platform/lockfile.h"

#include "platform/files.h"
#include "platform/trust.h"

#include <QCryptographicHash>
#include <QDeadlineTimer>
#include <QDir>
#include <QFileInfo>
#include <QThread>

#ifdef Q_OS_WIN
#include <qt_windows.h>
#else
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#endif

namespace {

enum class Attempt { Taken, Busy, Impossible };

#ifdef Q_OS_WIN
using Handle = HANDLE;

// Far behind any content, so that a log file stays readable while it is locked.
OVERLAPPED lockedPlace()
{
    OVERLAPPED place{};
    place.OffsetHigh = 0x7FFFFFFF;
    return place;
}

Attempt tryLock(const QString &path, LockFile::Place, bool create, Handle &handle)
{
    handle = CreateFileW(reinterpret_cast<const wchar_t *>(QDir::toNativeSeparators(path).utf16()),
                         GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                         create ? OPEN_ALWAYS : OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (handle == INVALID_HANDLE_VALUE)
        return Attempt::Impossible;
    OVERLAPPED place = lockedPlace();
    if (LockFileEx(handle, (create ? LOCKFILE_EXCLUSIVE_LOCK : 0) | LOCKFILE_FAIL_IMMEDIATELY, 0, 1, 0, &place))
        return Attempt::Taken;
    CloseHandle(handle);
    return Attempt::Busy;
}

void unlock(Handle handle)
{
    CloseHandle(handle);
}
#else
using Handle = int;

Attempt tryLock(const QString &path, LockFile::Place place, bool create, Handle &handle)
{
    const bool isShared = place == LockFile::SharedFolder;
    // Started programs must not inherit the lock: it would outlive its holder. A link would have the file made, and
    // held, wherever it leads.
    const int always = O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | O_APPEND;
    for (;;) {
        const QByteArray name = QFile::encodeName(path);
        handle = ::open(name.constData(), O_RDWR | always | (create ? O_CREAT : 0), 0666);
        if (handle < 0 && errno == EACCES) {            // what a colleague left behind can be locked all the same
            for (const int access : {O_RDWR, O_RDONLY}) // nor does every system let others "make" it
                handle = handle < 0 ? ::open(name.constData(), access | always) : handle;
            errno = EACCES; // or the folder is closed to this user, and not missing
        }
        if (handle < 0)
            return Attempt::Impossible;
        struct stat file;
        if (isShared && create)
            (void)::fchmod(handle, 0666); // whatever its maker's habits are; the others can't and needn't
        else if (create && ::fstat(handle, &file) == 0 && file.st_size == 0)
            shareWithFolder(handle, path);
        if (::flock(handle, (create ? LOCK_EX : LOCK_SH) | LOCK_NB) != 0) { // two who only look see no work
            const bool busy = errno == EWOULDBLOCK || errno == EINTR;
            ::close(handle);
            return busy ? Attempt::Busy : Attempt::Impossible;
        }
        // The file may have been removed or replaced before it was locked: the next one to come would lock another.
        if (::fstat(handle, &file) == 0 && file.st_nlink > 0)
            return Attempt::Taken;
        ::close(handle);
    }
}

void unlock(Handle handle)
{
    ::close(handle);
}
#endif

} // namespace

struct LockFile::Lock
{
    Handle handle;
    ~Lock() { unlock(handle); }
};

LockFile::LockFile() = default;
LockFile::~LockFile() = default;
LockFile::LockFile(LockFile &&) noexcept = default;
LockFile &LockFile::operator=(LockFile &&) noexcept = default;

Result<LockFile> LockFile::take(const QString &path, int patienceMs, Place place)
{
    const QDeadlineTimer end(patienceMs);
    for (;;) {
        Handle handle;
        switch (tryLock(path, place, true, handle)) {
        case Attempt::Taken: {
            LockFile file;
            file.lock.reset(new Lock{handle});
            return file;
        }
        case Attempt::Impossible:
            return cannotWrite(path, qt_error_string());
        case Attempt::Busy:
            break;
        }
        if (end.hasExpired())
            return Error{QStringLiteral("O arquivo %1 está em uso").arg(QDir::toNativeSeparators(path))};
        QThread::msleep(10);
    }
}

bool LockFile::isHeld(const QString &path, Place place)
{
    Handle handle;
    const Attempt attempt = tryLock(path, place, false, handle);
    if (attempt == Attempt::Taken)
        unlock(handle);
    return attempt == Attempt::Busy;
}

bool LockFile::openToAppend(QFile &file) const
{
#ifdef Q_OS_WIN
    return file.open(QIODevice::Append | QIODevice::ExistingOnly);
#else
    if (lock)
        return file.open(lock->handle, QIODevice::Append);
    const QByteArray name = QFile::encodeName(file.fileName());
    const int pipe = ::open(name.constData(), O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
    return pipe >= 0 && file.open(pipe, QIODevice::WriteOnly, QFile::AutoCloseHandle);
#endif
}

void LockFile::shareWithStartedPrograms()
{
#ifndef Q_OS_WIN
    if (lock)
        ::fcntl(lock->handle, F_SETFD, 0);
#endif
}

void LockFile::release()
{
    lock.reset();
}

QString commonLock(const QString &kind, const QByteArray &what)
{
#ifdef Q_OS_WIN
    const QString folder = qEnvironmentVariable("ProgramData");
#else
    const QString locks = QStringLiteral("/run/lock");
    const QString folder = QFileInfo(locks).permissions().testFlag(QFile::WriteOther) ? locks : QStringLiteral("/tmp");
#endif
    return folder + QStringLiteral("/lumivarta-%1-").arg(kind) +
           QString::fromLatin1(QCryptographicHash::hash(what, QCryptographicHash::Sha1).toHex()) +
           QLatin1String(".lock");
}
