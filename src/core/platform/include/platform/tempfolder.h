#pragma once

#include "platform/lockfile.h"

#include <QTemporaryDir>

#include <functional>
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
    QString name() const { return folder->path().section(u'/', -1); }
    QString file(const QString &name) const { return folder->filePath(name); }

    // A companion reads its command from this file and answers in its first line.
    QString commandFile() const;
    bool isUnanswered() const; // it was asked, and ended without a word
    // What it has answered there to a program that was killed meanwhile, which is kept for a month; empty when it
    // didn't. Waits for one that is at work still.
    static QString lastAnswer(const QString &name, const std::function<bool()> &givenUp);
    static void forgetAnswer(const QString &name);

    static void removeLeft(const QString &path); // by a killed program

private:
    std::optional<QTemporaryDir> folder;
    LockFile lock;
};
