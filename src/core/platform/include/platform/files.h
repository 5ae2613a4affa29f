#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QString>

#include <functional>

class QFileDevice;
class QIODevice;

Result<QByteArray> readFile(const QString &path);
QStringList linesOfFile(const QString &path); // in Windows-1252; none where it can't be read

// A device or a pipe, which is written into and never replaced.
bool isStream(const QString &path);

// Writing is whole or not at all: beside the target, checked, then renamed over it. A failure leaves the old file
// byte for byte. The writer answers false, or leaves the device in error, to give up. A device or a pipe gets what is
// finished.
//
// Behind the call it is on the disk, too. With Disk::Later nobody waits for that, but on network drives: a killed
// program loses nothing, while a power cut may take the new file and the old one.
enum class Disk { Now, Later };
Result<> replaceFile(const QString &path, const QByteArray &content);
Result<> replaceFile(const QString &path, const std::function<Result<>(QIODevice &)> &writer, Disk disk = Disk::Now);
enum class Readable { ByAll, ByOwner }; // ByOwner for files that hold passwords
Result<> replaceFile(const QString &path, const QByteArray &content, Readable readable, Disk disk = Disk::Now);

// What a write that failed is told as: the system's reason in the users' language, and the file.
Error cannotWrite(const QString &path, const QString &why);
Error cannotWrite(const QString &path, QFileDevice &file);

// Moves a finished file onto its final name, also from one file system to another.
Result<> moveOver(const QString &from, const QString &to);
Result<> copyOver(const QString &from, const QString &to);
// The file as it is now under a second name, without a copy where the system can do so.
Result<> keepAs(const QString &path, const QString &name);
// The same under a free name beside it, which is the answer: "notas.lvf" as "notas_1.lvf".
Result<QString> keepBeside(const QString &path);

// Whether two names lead to one file, through links of either kind and in any letter case. A file that isn't there yet
// counts too.
bool sameFile(const QString &a, const QString &b);
// A file and the time when it was written; empty when it isn't there. Data files that somebody has to look at are put
// aside, into a folder ANT beside them. They stay the same there, also when they are corrected.
QString writtenFile(const QString &path);
QString asidePlace(const QString &written); // of such a file
bool isAside(const QString &path);
QString nameBefore(const QString &path);  // it was put there
QString latestAside(const QString &path); // of a file that isn't in its place; empty when there is none
// Where it is now; empty when it is gone, or written anew in its place.
QString placeOf(const QString &written);

// Appends under an exclusive lock that all running programs respect. A lock that is not had within the time given,
// or a file that can't be written, is an error and never an endless wait.
Result<> appendLocked(const QString &path, const QByteArray &content, bool create, int patienceMs = 2000);

// Adds to a file that exists. Behind this call it is on the disk, also when the machine goes down in the next moment.
// Who doesn't wait for the disk gives that up.
Result<> appendToDisk(const QString &path, const QByteArray &content, bool waits = true);

// Removes the files of a folder, not the folder. Folders below it go too.
Result<> emptyFolder(const QString &folder);
