#pragma once

#include "platform/table.h"

// A table of the TABLES folder ("PDrivers", "PageTypes", "PrefObjects" ...), shared by the running programs: what is
// posted is written at once.
Result<TablePointer> referenceTable(const QString &name);

// Writes the table with its indexes anew.
Result<> PackTable(const QString &name);
