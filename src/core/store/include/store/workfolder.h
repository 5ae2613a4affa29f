#pragma once

#include "platform/lockfile.h"

// One of the twenty folders TEMP/DIRTEMP01 to DIRTEMP20 in which a user's programs keep their open projects. A folder
// is free when nobody holds its lock, whatever lies in it, so what a killed program left behind blocks nobody.
// Unattended runs may have a folder of their own instead, TEMP/_DIRTEMP with a suffix.
class WorkFolder
{
public:
    WorkFolder() = default;
    WorkFolder(WorkFolder &&other) noexcept;
    WorkFolder &operator=(WorkFolder &&other) noexcept;
    ~WorkFolder(); // removes the folder

    static Result<WorkFolder> take(const QString &suffix = {}); // locked, then emptied
    const QString &path() const { return folder; }
    void release();

    // At the start of a program: removes the folders that nobody holds, and old temporary files.
    static void sweep();

private:
    QString folder;
    LockFile lock;
};
