#include "platform/archive.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/stop.h"
#include "platform/text.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QMutex>
#include <QScopeGuard>

#include <algorithm>
#include <zip.h>

struct Archive::Content
{
    QString path;
    zip_t *zip = nullptr;
    QByteArray password;
    QStringList names;

    ~Content()
    {
        if (zip)
            zip_discard(zip);
    }
};

namespace {

constexpr zip_uint32_t Level = 6; // level 9 takes six times as long for 9 % less

Error damaged(const QString &path, const QString &why)
{
    return {QStringLiteral("O arquivo %1 não pode ser aberto: %2").arg(QDir::toNativeSeparators(path), why)};
}

// A save packs its archives side by side, and libzip before 1.9 now and then refuses one of the first archives of a
// program when several are opened at once.
QMutex opening;

QString reason(int code)
{
    static const std::pair<int, const char16_t *> reasons[] = {
        {ZIP_ER_NOENT, u"o arquivo não existe"}, {ZIP_ER_NOZIP, u"não é um arquivo do Lumivarta, ou está incompleto"},
        {ZIP_ER_INCONS, u"está danificado"},     {ZIP_ER_CRC, u"está danificado"},
        {ZIP_ER_OPEN, u"sem permissão"},         {ZIP_ER_TMPOPEN, u"sem permissão, ou a pasta não existe"}};
    for (const auto &[known, text] : reasons)
        if (code == known)
            return QString::fromUtf16(text);
    return QStringLiteral("não pode ser lido");
}

} // namespace

Archive::Archive(std::unique_ptr<Content> opened) : content(std::move(opened)) {}
Archive::Archive(Archive &&) noexcept = default;
Archive &Archive::operator=(Archive &&) noexcept = default;
Archive::~Archive() = default;

Result<Archive> Archive::open(const QString &path, const QByteArray &password)
{
    auto content = std::make_unique<Content>();
    int code = 0;
    content->path = path;
    content->password = password;
    {
        const QMutexLocker one(&opening);
        // Archives written as a stream tell their sizes behind each entry, so no check of consistency: each entry is
        // checked when it is read.
        content->zip = zip_open(QFile::encodeName(path).constData(), ZIP_RDONLY, &code);
    }
    if (!content->zip)
        return damaged(path, reason(code));
    const zip_int64_t count = zip_get_num_entries(content->zip, 0);
    for (zip_int64_t i = 0; i < count; ++i) {
        const char *raw = zip_get_name(content->zip, zip_uint64_t(i), ZIP_FL_ENC_GUESS);
        const QString name = QString::fromUtf8(raw ? raw : "");
        if (!isPlainFileName(name))
            return damaged(path, QStringLiteral("contém um nome que sai da pasta (%1)").arg(name));
        content->names += name;
    }
    return Archive(std::move(content));
}

QStringList Archive::names() const
{
    return content->names;
}

qint64 Archive::room() const
{
    return (qint64(1) << 30) + 100 * QFileInfo(content->path).size();
}

// Null when it can't be read.
static zip_file_t *openEntry(zip_t *zip, zip_uint64_t entry, const QByteArray &password)
{
    zip_stat_t about;
    return zip_stat_index(zip, entry, 0, &about) != 0 ? nullptr
           : about.encryption_method == ZIP_EM_NONE   ? zip_fopen_index(zip, entry, 0)
                                                      : zip_fopen_index_encrypted(zip, entry, 0, password.constData());
}

bool Archive::hasRightPassword() const
{
    for (qsizetype i = 0; i < content->names.size(); ++i) // one in 256 takes any password
        if (zip_file_t *const file = openEntry(content->zip, zip_uint64_t(i), content->password))
            zip_fclose(file);
        else if (const int code = zip_error_code_zip(zip_get_error(content->zip));
                 code == ZIP_ER_WRONGPASSWD || code == ZIP_ER_NOPASSWD)
            return false;
    return true;
}

Result<> Archive::unpack(qsizetype entry, qint64 &room, const std::function<Result<>(QByteArrayView)> &take) const
{
    zip_t *zip = content->zip;
    zip_file_t *const file = openEntry(zip, zip_uint64_t(entry), content->password);
    if (!file) {
        const int code = zip_error_code_zip(zip_get_error(zip));
        return damaged(content->path, code == ZIP_ER_WRONGPASSWD || code == ZIP_ER_NOPASSWD
                                          ? QStringLiteral("a senha não confere")
                                          : reason(code));
    }
    const auto closed = qScopeGuard([&] { zip_fclose(file); });
    // The size that the archive states is a promise of strangers: what really comes counts.
    QByteArray block(1 << 18, Qt::Uninitialized);
    for (;;) {
        const zip_int64_t got = zip_fread(file, block.data(), zip_uint64_t(block.size()));
        if (got < 0) // one wrong password in 256 gets as far as this
            return damaged(content->path,
                           QStringLiteral("%1 está danificado, ou a senha não confere").arg(content->names[entry]));
        if (got == 0)
            return {};
        room -= got;
        if (room < 0)
            return damaged(content->path, QStringLiteral("o conteúdo é grande demais"));
        if (stopRequested())
            return Error{QStringLiteral("A execução foi interrompida")};
        if (auto taken = take(QByteArrayView(block).first(qsizetype(got))); !taken)
            return taken;
    }
}

Result<QByteArray> Archive::read(const QString &name) const
{
    const auto entry =
        std::ranges::find_if(content->names, [&](const QString &known) { return sameText(known, name); });
    if (entry == content->names.end())
        return damaged(content->path, QStringLiteral("não contém %1").arg(name));
    QByteArray bytes;
    qint64 left = room();
    const auto done = unpack(entry - content->names.begin(), left, [&](QByteArrayView block) {
        bytes.append(block);
        return Result<>();
    });
    return done ? Result<QByteArray>(bytes) : done.error();
}

Result<> Archive::extractAll(const QString &folder) const
{
    qint64 left = room();
    for (qsizetype entry = 0; entry < content->names.size(); ++entry) {
        const QString path = folder + u'/' + content->names[entry];
        QFile file(path);
        if (!file.open(QIODevice::WriteOnly))
            return cannotWrite(path, file.errorString());
        const auto done = unpack(entry, left, [&](QByteArrayView block) {
            return file.write(block.data(), block.size()) == block.size() ? Result<>() : cannotWrite(path, file);
        });
        if (!done)
            return done;
        if (!file.flush())
            return cannotWrite(path, file);
    }
    return {};
}

namespace {

// Adds the entries and closes the archive; a failure discards it.
Result<> fill(zip_t *zip, const std::vector<ArchiveEntry> &entries, const QByteArray &password)
{
    const auto gaveUp = [zip] {
        const bool isCancelled = zip_error_code_zip(zip_get_error(zip)) == ZIP_ER_CANCELLED;
        const Error told = isCancelled ? Error::givenUp() : Error{QString::fromUtf8(zip_strerror(zip))};
        zip_discard(zip);
        return told;
    };
    for (const ArchiveEntry &entry : entries) {
        zip_source_t *source =
            entry.file.isEmpty()
                ? zip_source_buffer(zip, entry.content.constData(), zip_uint64_t(entry.content.size()), 0)
                : zip_source_file(zip, QFile::encodeName(entry.file).constData(), 0, -1);
        const zip_int64_t index =
            source ? zip_file_add(zip, entry.name.toUtf8().constData(), source, ZIP_FL_ENC_UTF_8) : -1;
        if (index < 0 && source)
            zip_source_free(source);
        if (index < 0 || zip_set_file_compression(zip, zip_uint64_t(index), ZIP_CM_DEFLATE, Level) != 0 ||
            (entry.encrypted && !password.isEmpty() &&
             zip_file_set_encryption(zip, zip_uint64_t(index), ZIP_EM_TRAD_PKWARE, password.constData()) != 0))
            return gaveUp();
    }
    return zip_close(zip) == 0 ? Result<>() : gaveUp();
}

} // namespace

Result<QByteArray> Archive::pack(const std::vector<ArchiveEntry> &entries, const QByteArray &password)
{
    zip_error_t error;
    zip_error_init(&error);
    const auto failed = [&error] {
        const Error told{QString::fromUtf8(zip_error_strerror(&error))};
        zip_error_fini(&error);
        return told;
    };
    zip_source_t *target = zip_source_buffer_create(nullptr, 0, 0, &error);
    if (!target)
        return failed();
    const auto freed = qScopeGuard([&] { zip_source_free(target); });
    zip_source_keep(target); // the archive frees it too
    zip_t *zip = nullptr;
    {
        const QMutexLocker one(&opening);
        zip = zip_open_from_source(target, ZIP_CREATE | ZIP_TRUNCATE, &error);
    }
    if (!zip) {
        zip_source_free(target);
        return failed();
    }
    if (auto filled = fill(zip, entries, password); !filled)
        return filled.error();

    QByteArray bytes;
    if (zip_source_open(target) != 0)
        return Error{QString::fromUtf8(zip_error_strerror(zip_source_error(target)))};
    if (zip_source_seek(target, 0, SEEK_END) == 0) {
        bytes.resize(qsizetype(zip_source_tell(target)));
        if (zip_source_seek(target, 0, SEEK_SET) != 0 ||
            zip_source_read(target, bytes.data(), zip_uint64_t(bytes.size())) != bytes.size())
            bytes.clear();
    }
    zip_source_close(target);
    return bytes.isEmpty() ? Result<QByteArray>(Error{QStringLiteral("nada a gravar")}) : bytes;
}

namespace {

// How much of the bytes is packed. The library counts entries, and one of them may hold nearly everything.
class Packing
{
public:
    Packing(const std::vector<ArchiveEntry> &entries, const Archive::Progress &progress) : progress(progress)
    {
        for (const ArchiveEntry &entry : entries)
            ends.push_back(ends.back() +
                           double(entry.file.isEmpty() ? entry.content.size() : QFileInfo(entry.file).size()));
    }

    void follow(zip_t *zip)
    {
        constexpr double Often = 0.0005; // of the library's count
        zip_register_progress_callback_with_state(
            zip, Often, [](zip_t *, double counted, void *self) { static_cast<Packing *>(self)->take(counted); },
            nullptr, this);
        zip_register_cancel_callback_with_state(
            zip,
            [](zip_t *, void *self) {
                const auto &now = *static_cast<Packing *>(self);
                return now.progress(now.done) ? 0 : 1;
            },
            nullptr, this);
    }

private:
    void take(double counted)
    {
        const double place = counted * double(ends.size() - 1);
        const size_t entry = std::min(size_t(place), ends.size() - 2);
        const double packed = ends[entry] + (place - double(entry)) * (ends[entry + 1] - ends[entry]);
        done = ends.back() > 0 ? std::clamp(packed / ends.back(), done, 1.0) : 1;
    }

    const Archive::Progress &progress;
    std::vector<double> ends{0}; // of the entries, in bytes
    double done = 0;
};

// Packed into a file of its own, which then takes the name.
Result<> packedFile(const QString &path, const std::vector<ArchiveEntry> &entries, const QByteArray &password,
                    const Archive::Progress &progress)
{
    const QString file = MakeTempFileName(QStringLiteral(".zip"));
    const auto removed = qScopeGuard([&file] { QFile::remove(file); });
    int code = 0;
    zip_t *zip = nullptr;
    {
        const QMutexLocker one(&opening);
        zip = zip_open(QFile::encodeName(file).constData(), ZIP_CREATE | ZIP_EXCL, &code);
    }
    if (!zip)
        return cannotWrite(path, reason(code));
    Packing packing(entries, progress);
    packing.follow(zip);
    if (auto filled = fill(zip, entries, password); !filled)
        return filled.error().silent ? filled : cannotWrite(path, filled.error().text);
    return moveOver(file, path);
}

} // namespace

Result<> Archive::write(const QString &path, const std::vector<ArchiveEntry> &entries, const QByteArray &password,
                        const Progress &progress)
{
    if (std::ranges::any_of(entries, [](const ArchiveEntry &entry) { return !entry.file.isEmpty(); }))
        return packedFile(path, entries, password, progress);
    const auto bytes = pack(entries, password);
    return bytes ? replaceFile(path, *bytes) : cannotWrite(path, bytes.error().text);
}
