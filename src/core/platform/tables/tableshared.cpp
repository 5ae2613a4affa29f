#include "platform/tablefile.h"

#include "platform/lockfile.h"
#include "platform/paths.h"
#include "tables/tablestorage.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QMutex>

namespace {

class SharedFile
{
public:
    static constexpr int Patience = 10000; // ms for others to finish their posts: a busy disk takes its time
    static QString lockPath(const QString &path) { return path + QLatin1String(".lock"); }

    SharedFile(const QString &path, const QString &own, Table &table)
        : path(path), own(own), table(table), seen(state())
    {
    }

    // Takes over what another program posted.
    bool refresh()
    {
        if (busy || state() == seen)
            return false;
        // A folder that can't be written has no lock, and nobody who writes.
        const auto lock = LockFile::take(lockPath(path), Patience);
        return bool(takeOver());
    }

    Result<> writeThrough(const std::function<Result<>()> &change)
    {
        if (!own.isEmpty() && path != own) {
            path = own;
            seen = QFileInfo::exists(own) ? QByteArray() : state(); // another program of this user has been first
        }
        const auto lock = LockFile::take(lockPath(path), Patience);
        if (!lock)
            return lock.error();
        if (state() != seen)
            if (auto current = takeOver(); !current)
                return current;
        busy = true;
        Result<> done = change();
        if (done)
            done = writeTable(table, QFileInfo(path).path());
        if (done)
            seen = state();
        else
            (void)takeOver(); // what can't be kept on disk must not seem kept
        busy = false;
        return done;
    }

private:
    // Another one after every post: the head of the file counts them, and names the second of the last.
    QByteArray state() const
    {
        QFile file(path);
        const bool open = file.open(QIODevice::ReadOnly);
        return (open ? file.read(0x78) : QByteArray()) + QByteArray::number(file.size()) + ' ' +
               QByteArray::number(QFileInfo(path).lastModified().toMSecsSinceEpoch());
    }

    Result<> takeOver()
    {
        const auto fresh = readTable(path);
        if (!fresh)
            return fresh.error();
        seen = state();
        return table.storage().takeRows((*fresh)->storage());
    }

    QString path;
    const QString own; // takes what is posted, when the table is somebody else's
    Table &table;
    QByteArray seen;
    bool busy = false;
};

} // namespace

Result<TablePointer> openSharedTable(const QString &path, const QString &own)
{
    static QMutex guard;
    static QHash<QString, std::weak_ptr<Table>> opened;
    const QMutexLocker locked(&guard);
    const QFileInfo given(path);
    const QString found = QFileInfo(storedPath(given.path(), given.fileName())).canonicalFilePath();
    if (TablePointer known = opened.value(found).lock())
        return known;

    const QString file = found.isEmpty() ? path : found;
    const auto lock = LockFile::take(SharedFile::lockPath(file), SharedFile::Patience);
    auto table = readTable(file);
    if (!table)
        return table;
    Table::Storage &rows = (*table)->storage();
    const auto shared = std::make_shared<SharedFile>(file, own, **table);
    rows.refresh = [shared] { return shared->refresh(); };
    rows.writeThrough = [shared](const auto &change) { return shared->writeThrough(change); };
    opened.insert(file, *table);
    return table;
}

Result<> packSharedTable(const TablePointer &table)
{
    return table->storage().change([] { return Result<>(); });
}
