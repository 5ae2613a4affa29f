#include "platform/sourcefile.h"

#include <QDir>
#include <QFile>

#include <libdeflate.h>

#ifdef Q_OS_WIN
#include <qt_windows.h>
#else
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#endif

namespace {

struct Identity
{
    quint64 volume = 0, number = 0;
    bool operator==(const Identity &) const = default;
};

struct Stamp
{
    Identity identity;
    qint64 size = -1, changed = 0; // in the system's own units of time
    bool operator==(const Stamp &) const = default;
};

#ifdef Q_OS_WIN
using Handle = HANDLE;
const Handle None = INVALID_HANDLE_VALUE;

Handle openForReading(const QString &path)
{
    return CreateFileW(reinterpret_cast<const wchar_t *>(QDir::toNativeSeparators(path).utf16()), GENERIC_READ,
                       FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr, OPEN_EXISTING,
                       FILE_ATTRIBUTE_NORMAL, nullptr);
}

Stamp stampOf(Handle handle)
{
    BY_HANDLE_FILE_INFORMATION file;
    if (!GetFileInformationByHandle(handle, &file))
        return {};
    const auto joined = [](DWORD high, DWORD low) { return qint64(quint64(high) << 32 | low); };
    return {{file.dwVolumeSerialNumber, quint64(joined(file.nFileIndexHigh, file.nFileIndexLow))},
            joined(file.nFileSizeHigh, file.nFileSizeLow),
            joined(file.ftLastWriteTime.dwHighDateTime, file.ftLastWriteTime.dwLowDateTime)};
}

qint64 readAt(Handle handle, qint64 from, char *to, qint64 length)
{
    OVERLAPPED place{};
    place.Offset = DWORD(from);
    place.OffsetHigh = DWORD(from >> 32);
    DWORD got = 0;
    if (ReadFile(handle, to, DWORD(qMin<qint64>(length, 1 << 30)), &got, &place))
        return got;
    return GetLastError() == ERROR_HANDLE_EOF ? 0 : -1;
}

void closeFile(Handle handle)
{
    CloseHandle(handle);
}
#else
using Handle = int;
constexpr Handle None = -1;

Handle openForReading(const QString &path)
{
    return ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
}

Stamp stampOf(Handle handle)
{
    struct stat file;
    if (::fstat(handle, &file) != 0 || S_ISDIR(file.st_mode))
        return {};
    return {{file.st_dev, file.st_ino}, file.st_size, file.st_mtim.tv_sec * 1000000000LL + file.st_mtim.tv_nsec};
}

qint64 readAt(Handle handle, qint64 from, char *to, qint64 length)
{
    for (;;) {
        const ssize_t got = ::pread(handle, to, size_t(length), from);
        if (got >= 0 || errno != EINTR)
            return got;
    }
}

void closeFile(Handle handle)
{
    ::close(handle);
}
#endif

} // namespace

struct SourceFile::Private
{
    explicit Private(const QString &path)
        : handle(openForReading(path)), opened(handle == None ? Stamp() : stampOf(handle))
    {
    }
    ~Private()
    {
        if (handle != None)
            closeFile(handle);
    }
    Private(const Private &) = delete;

    const Handle handle;
    const Stamp opened;
    Pointer original;
};

SourceFile::Pointer SourceFile::open(const QString &path, const Pointer &original)
{
    auto opened = std::make_unique<Private>(path);
    if (opened->opened.size < 0)
        return nullptr;
    opened->original = original;
    return std::shared_ptr<const SourceFile>(new SourceFile(std::move(opened)));
}

SourceFile::SourceFile(std::unique_ptr<Private> opened) : d(std::move(opened)) {}
SourceFile::~SourceFile() = default;

qint64 SourceFile::size() const
{
    return d->opened.size;
}

qint64 SourceFile::read(qint64 from, char *to, qint64 length) const
{
    qint64 got = 0;
    while (got < length) {
        const qint64 part = readAt(d->handle, from + got, to + got, length - got);
        if (part < 0)
            return -1;
        if (part == 0)
            break;
        got += part;
    }
    return got;
}

bool SourceFile::hasChanged() const
{
    return stampOf(d->handle) != d->opened || (d->original && d->original->hasChanged());
}

quint32 SourceFile::checksum() const
{
    QByteArray block(1 << 20, Qt::Uninitialized);
    quint32 sum = 0;
    qint64 at = 0;
    for (qint64 got = 0; (got = read(at, block.data(), qMin<qint64>(block.size(), size() - at))) > 0; at += got)
        sum = libdeflate_crc32(sum, block.constData(), size_t(got));
    return at == size() ? sum : ~sum; // it was cut
}

bool SourceFile::isAt(const QString &path) const
{
    const Private now(path);
    return now.opened.size >= 0 && now.opened.identity == d->opened.identity;
}
