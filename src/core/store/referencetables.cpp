#include "store/referencetables.h"

#include "platform/dataset.h"
#include "platform/paths.h"
#include "platform/tablefile.h"

Result<TablePointer> referenceTable(const QString &name)
{
    return openSharedTable(inProgramFolder(QStringLiteral("TABLES/%1.db").arg(name)));
}

Result<> PackTable(const QString &name)
{
    const auto table = referenceTable(name);
    if (!table)
        return table.error();
    // Every post writes the whole set, without gaps.
    Dataset rows(*table);
    if (rows.first())
        rows.edit();
    return rows.post();
}
