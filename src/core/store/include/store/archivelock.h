#pragma once

#include "host/host.h"
#include "platform/files.h"
#include "platform/lockfile.h"
#include "store/unsaveddata.h"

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

// Holds an archive for whoever replaces it, by the function that takes its lock. When it is no longer what was seen,
// the user is asked, while others may go on with it; what they wrote is then kept under another name, which its
// replacer tells, or deletes when it fails. Nothing seen: it is no concern of this program's what the archive holds.
template <typename Take>
auto holdToReplace(Host &host, const QString &archive, const QByteArray &seen, QString &kept, const Take &take)
    -> decltype(take(archive))
{
    QByteArray agreed;
    for (;;) {
        QByteArray now;
        {
            auto held = take(archive);
            if (!held || seen.isEmpty())
                return held;
            now = fingerprintOf(archive);
            if (now.isEmpty() || now == seen)
                return held;
            if (now == agreed) {
                const auto safe = keepBeside(archive);
                if (!safe)
                    return safe.error();
                kept = *safe;
                return held;
            }
        }
        if (host.ask(aboutOthersChanges(archive)) != Answer::Yes)
            return Error::givenUp();
        agreed = now;
    }
}
void tellOfKept(Host &host, const QString &kept); // unless it is empty
