#pragma once

#include "platform/lockfile.h"

#include <QTemporaryDir>

#include <optional>

// A folder for files on their way: passwords and other people's documents, which nobody else can read. It goes with
// this object. What a killed program left in one is removed at the next start of any program, as soon as those have
// ended too that it had started to read them.
class TempFolder
{
public:
    TempFolder();
    ~TempFolder();

    bool isValid() const { return lock.held(); }
    QString file(const QString &name) const { return folder->filePath(name); }

    // A companion reads its command from this file and answers in its first line.
    QString commandFile() const;
    bool isUnanswered() const; // it was asked, and ended without a word

    static void removeLeft(const QString &path); // by a killed program

private:
    std::optional<QTemporaryDir> folder;
    LockFile lock;
};
