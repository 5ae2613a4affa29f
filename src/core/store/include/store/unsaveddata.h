#pragma once

#include "platform/result.h"

#include <QDateTime>
#include <QFile>
#include <QStringList>

#include <thread>

// What an operator has typed and not saved yet outlives a killed program. While a note stands beside the work folder,
// whoever empties that folder first puts its data file aside, and the next one who opens the archive is asked.
//
// The data file is written with Disk::Later, so that no key waits for the disk. After a power cut a second file takes
// its place, which a thread brings onto the disk.
struct UnsavedData
{
    QString archive{};                      // that they are typed into
    QStringList origin{};                   // where saving writes them as well, as its owner puts it; no passwords
    QByteArray archiveSeen{}, originSeen{}; // fingerprints of what the operator had before them
    QByteArray boot{};                      // of the computer: another one since then means that it went down

    // Of data that were put aside:
    QString file{}, note{};
    QDateTime typed{};

    // Beside the work folder, for its owner alone.
    static Result<> announce(const QString &workFolder, const UnsavedData &data);
    static void forget(const QString &workFolder);
    // While this thread runs, a power cut costs the last second.
    static std::jthread keepOnDisk(const QString &workFolder);
    // By the one who holds the folder's lock. Without a note there is nothing to do; on an error all is still there.
    static Result<> putAside(const QString &workFolder);

    static QList<UnsavedData> of(const QString &archive); // the newest first
    void remove() const;                                  // the data are in good hands, or nobody wants them
    void leaveFile() const { QFile::remove(note); }       // nobody is asked again, but the file stays
};

// What a file holds, in a few bytes; empty when it isn't there or can't be read.
QByteArray fingerprintOf(const QString &file);
bool sameContent(const QString &a, const QString &b);
