#include "platform/archive.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QMutex>
#include <QScopeGuard>

#include <atomic>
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

// A save writes its archives side by side, and libzip before 1.9 now and then refuses one of the first archives of a
// program when several are opened at once.
zip_t *openZip(const QString &path, int flags, int &code)
{
    static QMutex one;
    const QMutexLocker lock(&one);
    return zip_open(QFile::encodeName(path).constData(), flags, &code);
}

QString reason(int code)
{
    static const std::pair<int, const char16_t *> reasons[] = {
        {ZIP_ER_NOENT, u"o arquivo não existe"}, {ZIP_ER_NOZIP, u"não é um arquivo do Lumivarta, ou está incompleto"},
        {ZIP_ER_INCONS, u"está danificado"},     {ZIP_ER_CRC, u"está danificado"},
        {ZIP_ER_OPEN, u"sem permissão"},         {ZIP_ER_TMPOPEN, u"sem permissão, ou a pasta não existe"}};
    for (const auto &[known, text] : reasons)
        if (code == known)
            return QString::fromUtf16(text);
    zip_error_t error;
    zip_error_init_with_code(&error, code);
    const QString text = QString::fromUtf8(zip_error_strerror(&error));
    zip_error_fini(&error);
    return text;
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
    content->zip = openZip(path, ZIP_RDONLY | ZIP_CHECKCONS, code);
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

Result<QByteArray> Archive::read(const QString &name) const
{
    zip_t *zip = content->zip;
    qsizetype index = 0;
    while (index < content->names.size() && !sameText(content->names[index], name))
        ++index;
    zip_stat_t about;
    if (index == content->names.size() || zip_stat_index(zip, zip_uint64_t(index), 0, &about) != 0)
        return damaged(content->path, QStringLiteral("não contém %1").arg(name));
    zip_file_t *file = about.encryption_method == ZIP_EM_NONE
                           ? zip_fopen_index(zip, zip_uint64_t(index), 0)
                           : zip_fopen_index_encrypted(zip, zip_uint64_t(index), 0, content->password.constData());
    if (!file) {
        const int code = zip_error_code_zip(zip_get_error(zip));
        return damaged(content->path, code == ZIP_ER_WRONGPASSWD || code == ZIP_ER_NOPASSWD
                                          ? QStringLiteral("a senha não confere")
                                          : reason(code));
    }
    const auto closed = qScopeGuard([&] { zip_fclose(file); });
    // The size that the archive states is a promise of strangers: memory grows with what really comes.
    QByteArray bytes;
    QByteArray block(1 << 18, Qt::Uninitialized);
    for (;;) {
        const zip_int64_t got = zip_fread(file, block.data(), zip_uint64_t(block.size()));
        if (got < 0) // one wrong password in 256 gets as far as this
            return damaged(content->path, QStringLiteral("%1 está danificado, ou a senha não confere").arg(name));
        if (got == 0)
            return bytes;
        bytes.append(block.constData(), qsizetype(got));
    }
}

Result<> Archive::extractAll(const QString &folder) const
{
    for (const QString &name : content->names) {
        const auto bytes = read(name);
        if (!bytes)
            return bytes.error();
        QFile file(folder + u'/' + name);
        if (!file.open(QIODevice::WriteOnly) || file.write(*bytes) != bytes->size() || !file.flush())
            return Error{QStringLiteral("Não foi possível gravar o arquivo %1: %2")
                             .arg(QDir::toNativeSeparators(file.fileName()), file.errorString())};
    }
    return {};
}

Result<> Archive::write(const QString &path, const std::vector<ArchiveEntry> &entries, const QByteArray &password)
{
    static std::atomic<int> count = 0;
    const QString fresh = path + QStringLiteral(".%1_%2.new").arg(QCoreApplication::applicationPid()).arg(++count);
    const auto removed = qScopeGuard([&] { QFile::remove(fresh); });
    const auto failed = [&](const QString &why) {
        return Error{
            QStringLiteral("Não foi possível gravar o arquivo %1: %2").arg(QDir::toNativeSeparators(path), why)};
    };

    int code = 0;
    zip_t *zip = openZip(fresh, ZIP_CREATE | ZIP_TRUNCATE, code);
    if (!zip)
        return failed(reason(code));
    for (const ArchiveEntry &entry : entries) {
        zip_source_t *source = zip_source_buffer(zip, entry.content.constData(), zip_uint64_t(entry.content.size()), 0);
        const zip_int64_t index =
            source ? zip_file_add(zip, entry.name.toUtf8().constData(), source, ZIP_FL_ENC_UTF_8) : -1;
        const bool closed =
            index >= 0 && zip_set_file_compression(zip, zip_uint64_t(index), ZIP_CM_DEFLATE, Level) == 0 &&
            (!entry.encrypted || password.isEmpty() ||
             zip_file_set_encryption(zip, zip_uint64_t(index), ZIP_EM_TRAD_PKWARE, password.constData()) == 0);
        if (!closed) {
            const QString why = QString::fromUtf8(zip_strerror(zip));
            if (index < 0 && source)
                zip_source_free(source);
            zip_discard(zip);
            return failed(why);
        }
    }
    if (zip_close(zip) != 0) {
        const QString why = reason(zip_error_code_zip(zip_get_error(zip)));
        zip_discard(zip);
        return failed(why);
    }
    if (entries.empty()) // libzip makes no file for an archive without entries
        return failed(QStringLiteral("nada a gravar"));
    const auto check = open(fresh, password);
    if (!check || check->names().size() != qsizetype(entries.size()))
        return failed(QStringLiteral("a gravação está incompleta"));
    return moveOver(fresh, path);
}
