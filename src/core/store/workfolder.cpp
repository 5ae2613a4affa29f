#include "store/workfolder.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "store/unsaveddata.h"

#include <QDir>
#include <QFileInfo>

#include <optional>

namespace {

constexpr int FolderCount = 20;

const QString LockEnd = QStringLiteral(".lock");

std::optional<LockFile> lockOf(const QString &folder, int patienceMs = 0)
{
    auto lock = LockFile::take(folder + LockEnd, patienceMs);
    return lock ? std::optional(std::move(*lock)) : std::nullopt;
}

// By the one who holds its lock. What somebody typed and never saved goes aside first, or the folder stays.
Result<> clear(const QString &folder)
{
    auto safe = UnsavedData::putAside(folder);
    return safe ? emptyFolder(folder) : safe;
}

void removeFolder(const QString &folder)
{
    if (clear(folder))
        QDir().rmdir(folder);
    QFile::remove(folder + LockEnd);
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
            candidates += temp + QStringLiteral("/DIRTEMP%1").arg(number, 2, 10, QChar(u'0'));
    else if (isPlainFileName(suffix))
        candidates += temp + QStringLiteral("/_DIRTEMP") + suffix;

    const int patienceMs = suffix.isEmpty() ? 0 : 2000; // there is no other one
    for (const QString &path : candidates) {
        auto lock = lockOf(path, patienceMs);
        if (!lock || !QDir().mkpath(path) || !clear(path))
            continue;
        WorkFolder taken;
        taken.folder = path;
        taken.lock = std::move(*lock);
        return taken;
    }
    return Error{suffix.isEmpty()
                     ? QStringLiteral("Excedido o número máximo de Projetos Abertos Simultaneamente")
                     : QStringLiteral("A pasta de trabalho _DIRTEMP") + suffix + QStringLiteral(" está em uso")};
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
    const QDir temp(inProgramFolder(QStringLiteral("TEMP")));
    for (QString name : temp.entryList({QStringLiteral("DIRTEMP*"), QStringLiteral("_DIRTEMP*")}, QDir::AllEntries)) {
        if (name.endsWith(LockEnd))
            name.chop(LockEnd.size());
        if (const auto lock = lockOf(temp.filePath(name)))
            removeFolder(temp.filePath(name));
    }
    removeOldTempFiles();
}
