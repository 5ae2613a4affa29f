#include "store/workfolder.h"

#include "platform/files.h"
#include "platform/paths.h"

#include <QDir>
#include <QFileInfo>

#include <optional>

namespace {

constexpr int FolderCount = 20;

QString folderName(int number)
{
    return inProgramFolder(QStringLiteral("TEMP/DIRTEMP%1").arg(number, 2, 10, QChar(u'0')));
}

std::optional<LockFile> lockOf(const QString &folder)
{
    auto lock = LockFile::take(folder + QStringLiteral(".lock"));
    return lock ? std::optional(std::move(*lock)) : std::nullopt;
}

void removeFolder(const QString &folder)
{
    (void)emptyFolder(folder);
    QDir().rmdir(folder);
}

} // namespace

WorkFolder::~WorkFolder()
{
    release();
}

WorkFolder &WorkFolder::operator=(WorkFolder &&other) noexcept
{
    release();
    folder = std::exchange(other.folder, {});
    lock = std::move(other.lock);
    return *this;
}

WorkFolder::WorkFolder(WorkFolder &&other) noexcept
    : folder(std::exchange(other.folder, {})), lock(std::move(other.lock))
{
}

Result<WorkFolder> WorkFolder::take(const QString &suffix)
{
    const QString temp = inProgramFolder(QStringLiteral("TEMP"));
    if (!QDir().mkpath(temp) || !QFileInfo(temp).isWritable())
        return Error{QStringLiteral("A pasta %1 não pode ser gravada").arg(QDir::toNativeSeparators(temp))};

    QStringList candidates;
    if (suffix.isEmpty())
        for (int number = 1; number <= FolderCount; ++number)
            candidates += folderName(number);
    else if (isPlainFileName(suffix))
        candidates += temp + QStringLiteral("/_DIRTEMP") + suffix;

    for (const QString &path : candidates) {
        auto lock = lockOf(path);
        if (!lock || !QDir().mkpath(path) || !emptyFolder(path))
            continue;
        WorkFolder taken;
        taken.folder = path;
        taken.lock = std::move(*lock);
        return taken;
    }
    return Error{QStringLiteral("Excedido o número máximo de Projetos Abertos Simultaneamente")};
}

void WorkFolder::release()
{
    if (folder.isEmpty())
        return;
    removeFolder(folder);
    folder.clear();
    lock.release();
}

void WorkFolder::sweep()
{
    for (int number = 1; number <= FolderCount; ++number) {
        const QString path = folderName(number);
        if (!QFileInfo::exists(path))
            continue;
        if (const auto lock = lockOf(path))
            removeFolder(path);
    }
}
