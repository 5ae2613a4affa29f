#include "store/referencetables.h"

#include "platform/paths.h"
#include "platform/tablefile.h"

Result<TablePointer> referenceTable(const QString &name)
{
    return openSharedTable(inProgramFolder(QStringLiteral("TABLES/%1.db").arg(name)));
}

Result<> PackTable(const QString &name)
{
    const auto table = referenceTable(name);
    return table ? packSharedTable(*table) : table.error();
}
