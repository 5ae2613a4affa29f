#pragma once

#include "platform/lockfile.h"
#include "platform/messages.h"

// Whoever replaces one of a project's archives holds this meanwhile, the designer for all of them and the filler for
// its own: so what one of them has looked at is still the same when it writes.
class ArchiveLock
{
public:
    static Result<ArchiveLock> take(const QString &archive); // waits some seconds for another one
    ArchiveLock(ArchiveLock &&) = default;
    ~ArchiveLock();
    bool held() const { return lock.held(); }

private:
    ArchiveLock(const QString &path, LockFile &&taken) : file(path), lock(std::move(taken)) {}

    QString file;
    LockFile lock;
};

// Asked before a file is replaced that somebody else has changed since this program read it.
Question aboutOthersChanges(const QString &file);
