#include "platform/dataset.h"
#include "platform/printers.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/projectvalues.h"
#include "store/referencetables.h"

QString RemapBinCodes(const QString &driverName, const QString &binList)
{
    const auto drivers = referenceTable(QStringLiteral("PDrivers"));
    if (binList.isEmpty() || !drivers)
        return {};
    Dataset driver(*drivers);
    if (!driver.locate(QString::fromLatin1(PDRIVERS::DRIVERNAME.name), {driverName}))
        return {};
    const QStringList codes = linesOf(driver.text(PDRIVERS::CODBINS));
    std::vector<TrayDescription> trays;
    for (const QString &code : codes)
        trays.push_back({intOr(code, 0), {}, {}});

    const QString none = QStringLiteral("0000");
    QString remapped;
    for (const QString &line : linesOf(binList)) {
        if (line.size() < 5 || line[4] != u'=')
            continue;
        QString code = line.mid(5, 4);
        if (codes.isEmpty() || code.trimmed().isEmpty())
            code = none;
        else if (code != none)
            code = codes[qMax(0, trayPlace(trays, intOr(code, 0)))];
        remapped += line.first(5) + code + line.mid(9, 20).trimmed() + QStringLiteral("\r\n");
    }
    return remapped;
}
