#include "store/referencetables.h"

#include "platform/paths.h"
#include "platform/tablefile.h"
#include "platform/trust.h"

static QString fileOf(const QString &table)
{
    return QStringLiteral("TABLES/%1.db").arg(table);
}

Result<TablePointer> referenceTable(const QString &name)
{
    return openSharedTable(fileNamed(fileOf(name)), inProgramFolder(fileOf(name)));
}

Result<> PackTable(const QString &name)
{
    const auto table = referenceTable(name);
    return table ? packSharedTable(*table) : table.error();
}
