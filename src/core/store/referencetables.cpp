#include "store/referencetables.h"

#include "platform/paths.h"
#include "platform/tablefile.h"
#include "platform/trust.h"

#include <QFileInfo>

static QString fileOf(const QString &table)
{
    return QStringLiteral("TABLES/%1.db").arg(table);
}

Result<TablePointer> referenceTable(const QString &name)
{
    const QString file = fileOf(name), own = storedPath(userFolder(), file), common = inProgramFolder(file);
    // Preferences are the user's own. So is what he adds to a table of all that he may not write.
    const bool isCommon = own == common || (!name.startsWith(QLatin1String("Pref")) && QFileInfo(common).isWritable());
    return isCommon ? openSharedTable(common) : openSharedTable(QFileInfo::exists(own) ? own : common, own);
}

Result<> PackTable(const QString &name)
{
    const auto table = openSharedTable(inProgramFolder(fileOf(name)));
    return table ? packSharedTable(*table) : table.error();
}
