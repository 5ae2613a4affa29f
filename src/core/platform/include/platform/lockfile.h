#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QFile>
#include <QString>

#include <memory>

// A lock on a file, which only its holder may delete. It vanishes with the process that holds it, however that process
// ends. A lock is held by an object, so two objects of one program exclude each other too.
class LockFile
{
public:
    LockFile();
    ~LockFile();
    LockFile(LockFile &&) noexcept;
    LockFile &operator=(LockFile &&) noexcept;

    // In a folder that every user of the machine can write, all may lock the file.
    enum Place { OwnFolder, SharedFolder };
    // Tries until the time is over; 0 tries once.
    static Result<LockFile> take(const QString &path, int patienceMs = 0, Place place = OwnFolder);
    static bool isHeld(const QString &path, Place place = OwnFolder); // by anybody
    bool held() const { return bool(lock); }
    // The locked file, which on many shares nobody else can write; without a lock a pipe, for which nobody waits.
    bool openToAppend(QFile &file) const;
    void release();
    // Programs that are started from now on hold it too, until the last of them has ended. Windows can't do that.
    void shareWithStartedPrograms();

private:
    struct Lock;
    std::unique_ptr<Lock> lock;
};

// A lock that all users of the machine see, in a shared folder, on what has this name.
QString commonLock(const QString &kind, const QByteArray &what);
