#pragma once

#include "platform/table.h"

// Table files (NAME.db with .PX, .MB and the secondary index pairs), read and written whole, always as a complete
// set. Names are found without regard to letter case. Damaged and hostile files give a clear error.
Result<TablePointer> readTable(const QString &path);
Result<TablePointer> readDbase(const QString &path); // read only

// Writes beside the target, then renames the set over the old one; index files of an earlier set go.
Result<> writeTable(const Table &table, const QString &folder);

// A reference table that running programs share: a post writes through under a lock, and a changed file is read
// again before the next look or post. The same path gives the same table within one program.
Result<TablePointer> openSharedTable(const QString &path);
