#pragma once

#include "store/archivelock.h"

#include <array>

// The files that one save of a project replaces, all or none. Each is written beside its target; once all are whole,
// that is noted by a new name of the project's own, and they take their places. A program that is killed before leaves
// the old ones; what was missing after that is done when the project is opened or saved again.
class ArchiveSet
{
public:
    // For one save at a time: others wait.
    static Result<ArchiveSet> begin(const QString &project);
    // Does what a killed program had left to do. What can't be written stays as it is.
    static void finish(const QString &project);

    QString run() const { return targets[0]; }    // .lvr
    QString filler() const { return targets[1]; } // .lvf
    QString backup() const { return targets[2]; } // .bak
    QString project() const { return targets[3]; }

    // Where to write what replaces a target. An empty file stands for none; what isn't written stays.
    static QString fresh(const QString &target);
    Result<> replace();

    ArchiveSet(ArchiveSet &&) = default;
    ~ArchiveSet(); // what has not taken its place goes

private:
    ArchiveSet(const QString &project, ArchiveLock &&taken);
    void takePlaces();
    void removeUnfinished() const;

    std::array<QString, 4> targets; // in the order of replacing
    ArchiveLock lock;
};
