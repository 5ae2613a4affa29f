#include "store/workfolder.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/trust.h"
#include "store/unsaveddata.h"
#include "store/unsavedproject.h"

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

// A new folder of this user's own, by the one who holds its lock. What he typed or drew there and never saved goes
// aside first, or the old folder stays.
bool makeAnew(const QString &folder)
{
    return makeOwnFolder(folder) && UnsavedData::putAside(folder) && UnsavedProject::putAside(folder) &&
           emptyFolder(folder);
}

void removeFolder(const QString &folder)
{
    if (makeAnew(folder))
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
    const QString temp = folderNamed(QStringLiteral("TEMP"));
    if (!QFileInfo(temp).isWritable())
        return Error{QStringLiteral("A pasta %1 não pode ser gravada").arg(QDir::toNativeSeparators(temp))};

    QStringList candidates;
    if (suffix.isEmpty())
        for (int number = 1; number <= FolderCount; ++number)
            candidates += temp + u'/' + InTemp::Projects + QStringLiteral("%1").arg(number, 2, 10, QChar(u'0'));
    else if (isPlainFileName(suffix))
        candidates += temp + u'/' + InTemp::ProjectOfRun + suffix;

    const int patienceMs = suffix.isEmpty() ? 0 : 2000; // there is no other one
    for (const QString &candidate : candidates) {
        auto lock = lockOf(candidate, patienceMs);
        if (lock && makeAnew(candidate)) {
            WorkFolder taken;
            taken.folder = candidate;
            taken.lock = std::move(*lock);
            return taken;
        }
        if (lock)
            QFile::remove(candidate + LockEnd);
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
    for (QString folder : leftInTemp({InTemp::Projects + u'*', InTemp::ProjectOfRun + u'*'})) {
        if (folder.endsWith(LockEnd))
            folder.chop(LockEnd.size());
        if (const auto lock = lockOf(folder))
            removeFolder(folder);
    }
    removeOldTempFiles();
}
