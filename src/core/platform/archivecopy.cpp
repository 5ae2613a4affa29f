#include "platform/archivecopy.h"

#include "platform/archive.h"
#include "platform/files.h"

#include <QFile>
#include <QScopeGuard>

#include <libdeflate.h>
#include <zip.h>

#ifndef Q_OS_WIN
#include <unistd.h>
#endif

namespace {

// On the disk before it takes the place of the only other copy.
bool writeThrough(const QString &path)
{
#ifdef Q_OS_WIN
    return QFileInfo::exists(path);
#else
    QFile file(path);
    return file.open(QIODevice::ReadWrite) && ::fsync(file.handle()) == 0;
#endif
}

Result<> put(const QString &archive, const QString &name, const QByteArray &content)
{
    int code = 0;
    zip_t *zip = zip_open(QFile::encodeName(archive).constData(), 0, &code);
    if (!zip) {
        zip_error_t error;
        zip_error_init_with_code(&error, code);
        const auto freed = qScopeGuard([&error] { zip_error_fini(&error); });
        return cannotWrite(archive, QString::fromUtf8(zip_error_strerror(&error)));
    }
    const QByteArray entry = name.toUtf8();
    const zip_int64_t old = zip_name_locate(zip, entry.constData(), ZIP_FL_NOCASE);
    zip_source_t *source = zip_source_buffer(zip, content.constData(), zip_uint64_t(content.size()), 0);
    const bool isPut = source && (old < 0 ? zip_file_add(zip, entry.constData(), source, ZIP_FL_ENC_UTF_8) >= 0
                                          : zip_file_replace(zip, zip_uint64_t(old), source, 0) == 0);
    if (!isPut && source)
        zip_source_free(source);
    const bool isOpen =
        isPut && (old < 0 || zip_file_set_encryption(zip, zip_uint64_t(old), ZIP_EM_NONE, nullptr) == 0);
    if (isOpen && zip_close(zip) == 0)
        return {};
    const Error told = cannotWrite(archive, QString::fromUtf8(zip_strerror(zip)));
    zip_discard(zip);
    return told;
}

} // namespace

Result<> copyArchiveWith(const QString &from, const QString &to, const QString &name, const QByteArray &content)
{
    // The changed archive is written as a new file, so a second name for the old one does for a copy.
    if (auto copied = keepAs(from, to); !copied)
        return copied;
    auto removed = qScopeGuard([&to] { QFile::remove(to); });
    if (auto written = put(to, name, content); !written)
        return written;
    const auto before = Archive::open(from, {}), after = Archive::open(to, {});
    if (!before || !after)
        return before ? after.error() : before.error();
    QStringList expected = before->names(), found = after->names();
    if (!expected.contains(name, Qt::CaseInsensitive))
        expected += name;
    const auto read = after->read(name);
    if (found != expected || !read || *read != content || !writeThrough(to))
        return cannotWrite(to, QStringLiteral("O arquivo ficou incompleto"));
    removed.dismiss();
    return {};
}

bool isSameEntry(const QString &archive, const QString &name, const QString &path)
{
    int code = 0;
    zip_t *zip = zip_open(QFile::encodeName(archive).constData(), ZIP_RDONLY, &code);
    if (!zip)
        return false;
    const auto closed = qScopeGuard([zip] { zip_discard(zip); });
    zip_stat_t about;
    QFile file(path);
    if (zip_stat(zip, name.toUtf8().constData(), ZIP_FL_NOCASE, &about) != 0 || !file.open(QIODevice::ReadOnly) ||
        zip_uint64_t(file.size()) != about.size)
        return false;
    quint32 sum = 0;
    while (!file.atEnd()) {
        const QByteArray block = file.read(1 << 20);
        if (block.isEmpty())
            return false;
        sum = libdeflate_crc32(sum, block.constData(), size_t(block.size()));
    }
    return sum == about.crc;
}
