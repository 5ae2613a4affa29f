#include "folders.h"
#include "store/referencetables.h"

#include "formats/printmask.h"
#include "platform/dataset.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/printers.h"
#include "platform/tablefile.h"
#include "platform/tabletext.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/projectvalues.h"

#include <QTemporaryDir>
#include <QtTest>

// The tables that are given away with the programs, as the programs read them.
class ReferenceTablesTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void driversAreComplete();
    void traysOfAnotherDriver();
    void storedMasks();
    void changesOfOneUser();

private:
    QTemporaryDir home;
};

void ReferenceTablesTest::initTestCase()
{
    setProgramFolder(home.path());
    QVERIFY(QDir(home.path()).mkpath("TABLES"));
    const QString texts = SOURCE_FOLDER "/tables";
    for (const QString &name : filesIn(texts, "*.table")) {
        const auto table = readTableText(texts + "/" + name);
        QVERIFY2(table, qPrintable(table ? QString() : table.error().text));
        QVERIFY(writeTable(**table, home.filePath("TABLES")));
    }
}

void ReferenceTablesTest::driversAreComplete()
{
    const auto table = referenceTable("PDrivers");
    QVERIFY(table);
    Dataset drivers(*table);
    QVERIFY(drivers.locate("DRIVERNAME", {PdfPrinterName}));
    QVERIFY(drivers.locate("DRIVERNAME", {"Lumivarta Driver"}));
    drivers.forEach([](Dataset &driver) {
        const QStringList codes = linesOf(driver.text(PDRIVERS::CODPAPERS));
        const QStringList sizes = linesOf(driver.text(PDRIVERS::PAPERSIZES));
        QCOMPARE(linesOf(driver.text(PDRIVERS::PAPERNAMES)).size(), codes.size());
        QCOMPARE(sizes.size(), codes.size());
        QCOMPARE(linesOf(driver.text(PDRIVERS::BINNAMES)).size(), linesOf(driver.text(PDRIVERS::CODBINS)).size());
        const QStringList margins = linesOf(driver.text(PDRIVERS::PAPERSUTIL));
        QCOMPARE(margins.size(), codes.size());
        for (const QString &line : margins)
            QCOMPARE(line.size(), 36);
        // A paper that a project chooses here must be one that can be printed on.
        for (const PaperDescription &paper : standardPapers()) {
            const auto at = codes.indexOf(QString::number(paper.code).rightJustified(4, '0'));
            QVERIFY2(at >= 0, qPrintable(paper.name));
            QCOMPARE(sizes[at], QString::asprintf("%04d%04d", paper.tenths.width(), paper.tenths.height()));
        }
    });
}

void ReferenceTablesTest::traysOfAnotherDriver()
{
    Dataset drivers(*referenceTable("PDrivers"));
    drivers.append();
    drivers.set(PDRIVERS::DRIVERNAME, "Laser");
    drivers.set(PDRIVERS::CODBINS, "0007\r\n0015\r\n0025\r\n");
    QVERIFY(drivers.post());
    QCOMPARE(RemapBinCodes("Laser", "0101=0000\r\n0102=0015 frente\r\n0103=0008\r\nsem sinal\r\n0104=\r\n0105=0052"),
             "0101=0000\r\n0102=0015frente\r\n0103=0007\r\n0104=0000\r\n0105=0025\r\n");
    QCOMPARE(RemapBinCodes("Outra", "0101=0007"), QString());

    QVERIFY(QFile::remove(home.filePath("TABLES/PDrivers.PX")));
    QVERIFY(PackTable("PDrivers"));
    QVERIFY(QFileInfo::exists(home.filePath("TABLES/PDrivers.PX")));
}

void ReferenceTablesTest::storedMasks()
{
    Dataset masks(*referenceTable("PrefEditMask"));
    const std::tuple<const char *, const char *, const char *, const char *> examples[] = {
        {"CPF", "Numeric", "12345678901", "123.456.789-01"},
        {"CNPJ", "Numeric", "12345678000195", "12.345.678/0001-95"},
        {"CEP", "Numeric", "1310100", "01310-100"},
        {"Celular com DDD", "Numeric", "11987654321", "(11) 98765-4321"},
        {"Valor em reais", "Float", "1234.5", "R$ 1.234,50"},
        {"Valor sem zeros", "Float", "0.00", ""},
        {"Mês e ano", "Date", "05032024", "03/2024"},
    };
    for (const auto &[name, type, value, expected] : examples) {
        QVERIFY2(masks.locate("DESCRIPTION", {QString::fromUtf8(name)}), name);
        QCOMPARE(FormatByMask(QString(type), {}, masks.text(EDITMASKS::EDITMASK), QString(value), 0), expected);
    }
}

// What a user changes in a table that lies beside the programs is his own from then on.
void ReferenceTablesTest::changesOfOneUser()
{
    const QString name = "TABLES/PrefObjects.db";
    QVERIFY(QDir(home.path()).mkpath("dela/TABLES"));
    setProgramFolder(home.filePath("dela"));
    setProgramFile(home.filePath("lvrun"));
    const auto restored = qScopeGuard([] { setProgramFile({}); });
    const QByteArray before = *readFile(home.filePath(name));
    for (const int size : {11, 12}) { // the first time, and when he has his own
        {
            Dataset preferences(*referenceTable("PrefObjects"));
            QVERIFY(preferences.first());
            preferences.set(OBJECTS::FONTSIZE, size);
            QVERIFY(preferences.post());
        }
        Dataset next(*referenceTable("PrefObjects"));
        QVERIFY(next.first());
        QCOMPARE(next.integer(OBJECTS::FONTSIZE), size);
    }
    QCOMPARE(*readFile(home.filePath(name)), before);
    QVERIFY(QFileInfo::exists(inProgramFolder(name)));
}

QTEST_MAIN(ReferenceTablesTest)
#include "referencetables_test.moc"
