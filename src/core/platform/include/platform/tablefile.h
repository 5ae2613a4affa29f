#pragma once

#include "platform/table.h"

#include <QByteArray>
#include <QStringList>

#include <vector>

// Table files (NAME.db with .PX, .MB and the secondary index pairs), read and written whole, always as a complete set.
// Names are found without regard to letter case. Damaged and hostile files give a clear error. A memo or picture that
// can't be read refuses the table, so that it isn't lost with the next writing; with a list to name them in, such
// values become null.
Result<TablePointer> readTable(const QString &path, QStringList *damaged = nullptr);
Result<TablePointer> readDbase(const QString &path); // read only

// Writes beside the target, then renames the set over the old one; index files of an earlier set go.
Result<> writeTable(const Table &table, const QString &folder);

// The same set as bytes, for whoever packs it. The change count tells the sets of one table apart: 1 to 255, 1 after
// 255.
struct TableFile
{
    QString name;
    QByteArray content;
};
Result<std::vector<TableFile>> tableFiles(const Table &table, quint32 createdSecsSinceEpoch, uchar changeCount = 1);

// The rows as they are now, for another thread. Texts and pictures are shared until somebody changes them.
TablePointer copyOf(const Table &table);

// A reference table that running programs share: a post writes through under a lock, and a changed file is read again
// before the next look or post. The same path gives the same table within one program. What is posted goes into the
// own file, where one is named: it begins with what the other one holds.
Result<TablePointer> openSharedTable(const QString &path, const QString &own = {});
// Writes such a table with its indexes anew, though nothing changed.
Result<> packSharedTable(const TablePointer &table);
