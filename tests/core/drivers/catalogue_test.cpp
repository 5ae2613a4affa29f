#include "drivers/catalogue.h"
#include "folders.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/tablefile.h"
#include "platform/tabletext.h"
#include "platform/text.h"
#include "store/columns.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

class CatalogueTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();
    void capture();
    void whatCannotBeMeasured();
    void inclusion();
    void exportedDeletedAndImported();
    void damagedFiles_data();
    void damagedFiles();
    void trays();
    void customSizes();

private:
    QTemporaryDir home;
    ScriptedMessages *said = nullptr;
};

namespace {

PrinterDescription laser()
{
    PrinterDescription printer;
    printer.name = "Laser do Caixa";
    printer.driver = "Laser PCL 6 (ação)";
    printer.resolutions = {600, 300};
    printer.duplex = true;
    printer.maxCopies = 99;
    printer.papers = {{9, "A4", {}, {2100, 2970}, {10, 20, 30, 40}}, {400, "Rolo A0", {}, {8410, 11890}, {}}};
    printer.trays = {{7, "Automática", {}}, {2, "Inferior", {}}};
    return printer;
}

} // namespace

void CatalogueTest::initTestCase()
{
    setProgramFolder(home.path());
    QVERIFY(QDir(home.path()).mkpath("TABLES"));
    const auto table = readTableText(SOURCE_FOLDER "/tables/PDrivers.table");
    QVERIFY(table && writeTable(**table, home.filePath("TABLES")));
}

void CatalogueTest::init()
{
    auto service = std::make_unique<ScriptedMessages>();
    said = service.get();
    installMessages(std::move(service));
}

void CatalogueTest::capture()
{
    DriverCatalogue catalogue;
    QVERIFY(catalogue.open());
    QVERIFY(catalogue.CaptureDriver(laser()));
    QVERIFY(!catalogue.CaptureDriver(laser()));
    const Dataset &row = catalogue.drivers;
    QCOMPARE(row.text(PDRIVERS::PAPERNAMES), "A4\r\n"); // the long one has no room in four digits
    QCOMPARE(row.text(PDRIVERS::PAPERSIZES), "21002970\r\n");
    // Upright 20, 40, 10, 30 tenths at 600 dpi; across the left edge is the top.
    QCOMPARE(row.text(PDRIVERS::PAPERSUTIL), "060000470094002400710024007100940047\r\n");
    QCOMPARE(row.text(PDRIVERS::CODBINS), "0007\r\n0002\r\n");
    QCOMPARE(row.text(PDRIVERS::RESOLUTIONS), "06000600\r\n03000300\r\n");

    const Driver driver = *catalogue.driver("Laser PCL 6 (ação)");
    const PrintableArea area = printableArea(driver, 0, 300, false, {2100, 2970});
    QCOMPARE(area.size, QSize(2480 - 12 - 36, 3508 - 24 - 47));
    QCOMPARE(area.margins, QMargins(12, 24, 36, 47));
}

void CatalogueTest::whatCannotBeMeasured()
{
    PrinterDescription printer = laser();
    printer.driver = "Sem margens";
    printer.papers[0].margins = {2000, 0, 2000, 0};
    printer.trays.clear();
    const auto driver = captureDriver(printer);
    QVERIFY(driver);
    QCOMPARE(driver->papers[0].marginDpi, 0);
    QCOMPARE(driver->trays[0].name, "Default");
    for (const int paper : {0, 7, -1}) { // also one that the catalogue has no line for
        const PrintableArea area = printableArea(*driver, paper, 600, true, {2970, 2100});
        QCOMPARE(area.margins, QMargins(150, 150, 150, 150));
        QCOMPARE(area.size, QSize(7016 - 300, 4961 - 300));
        QVERIFY(qAbs(area.inches.height() - (2100 / 254.0 - 0.5)) < 1e-9);
    }
    printer.resolutions.clear();
    QCOMPARE(captureDriver(printer).error().text, "Driver Incompatível (Resolutions)");
}

void CatalogueTest::inclusion()
{
    DriverCatalogue catalogue;
    QVERIFY(catalogue.open());
    catalogue.CaptureDriver(laser());
    const int before = catalogue.drivers.count();
    PrinterDescription fax = laser(), other = laser();
    fax.name = "Fax";
    fax.driver = "Microsoft Shared Fax Driver";
    other.name = "Outra";
    other.driver = "Outra";
    catalogue.IncludeAllDrivers({laser(), fax, other}, "LASER DO CAIXA");
    QCOMPARE(catalogue.drivers.count(), before);
    catalogue.IncludeAllDrivers({laser(), fax, other});
    catalogue.IncludeAllDrivers({laser(), fax, other});
    QCOMPARE(catalogue.drivers.count(), before + 2);
    QCOMPARE(catalogue.driver(fax.driver)->papers.size(), catalogue.driver(DefaultDriverName)->papers.size());
    QVERIFY(said->said.isEmpty());

    // A driver that is there changes only when its user agrees.
    other.maxCopies = 5;
    said->answers = {Answer::No, Answer::Yes};
    QVERIFY(catalogue.IncludeDriver(other).error().silent);
    QCOMPARE(catalogue.driver("Outra")->copies, 99);
    QVERIFY(catalogue.IncludeDriver(other));
    QCOMPARE(catalogue.driver("Outra")->copies, 5);

    other.driver = "Lexmark E323";
    said->answers = {Answer::Yes, Answer::Yes};
    QVERIFY(catalogue.IncludeSpecial(other));
    const Driver builtIn = *catalogue.driver(other.driver);
    QCOMPARE(builtIn.papers.size(), size_t(14));
    QCOMPARE(builtIn.papers[12].name, QString("Envelope 7 ¾"));
    QCOMPARE(builtIn.papers[0].upright, QMargins(150, 132, 150, 132));
    QCOMPARE(builtIn.trays.size(), size_t(4));

    QVERIFY(catalogue.driver(DefaultDriverName));
    QCOMPARE(catalogue.DeleteDriver().error().text, "Este Driver não poderá ser excluido");
}

void CatalogueTest::exportedDeletedAndImported()
{
    DriverCatalogue catalogue;
    QVERIFY(catalogue.open());
    catalogue.CaptureDriver(laser());
    for (const auto &[name, file] :
         {std::pair{laser().driver, "LaserPCL6ao.vdr"}, std::pair{QString(PdfPrinterName), "LumivartaPDF.vdr"}}) {
        said->answers = {Answer::Yes, Answer::Yes, Answer::Yes};
        QVERIFY(catalogue.driver(name));
        const auto values = [&catalogue] {
            QVariantList cells;
            for (const ColumnDefinition &column : catalogue.drivers.table()->schema().columns)
                cells += catalogue.drivers.value(column.name);
            return cells;
        };
        const QVariantList before = values();
        QVERIFY(catalogue.ExportDriver());
        QVERIFY(catalogue.DeleteDriver());
        QVERIFY(!catalogue.driver(name));
        const auto imported = catalogue.ImportDriverFile(home.filePath("DRIVERS/") + file);
        QVERIFY2(imported, imported ? "" : qPrintable(imported.error().text));
        QVERIFY(catalogue.driver(name));
        QCOMPARE(values(), before);
    }
}

void CatalogueTest::damagedFiles_data()
{
    QTest::addColumn<QString>("name");
    QTest::addColumn<QByteArray>("content");
    QTest::addColumn<QString>("reason"); // empty: taken as far as it goes
    QTest::newRow("another extension") << "a.txt" << QByteArray("DRIVERNAME=X") << "Arquivo de Driver incorreto";
    QTest::newRow("no name") << "a.vdr" << QByteArray("DUPLEX=1") << "Arquivo de Driver inconsistente";
    QTest::newRow("too long") << "a.vdr" << QByteArray(2 << 20, 'x') << "Arquivo de Driver inconsistente";
    QTest::newRow("numbers without end") << "a.VDR"
                                         << QByteArray(
                                                "drivername=X\r\ncodpapers=99999999999\r\npapernames=A\r\n"
                                                "papersizes=-9999999\r\npapersutil=0600\r\ncopias=99999999999\r\n"
                                                "tammaxx=2000000000\r\nduplex=-5\r\n")
                                         << "";
}

void CatalogueTest::damagedFiles()
{
    QFETCH(QString, name);
    QFETCH(QByteArray, content);
    QFETCH(QString, reason);
    QVERIFY(replaceFile(home.filePath(name), content));
    DriverCatalogue catalogue;
    QVERIFY(catalogue.open());
    said->answers = {Answer::Yes};
    const auto imported = catalogue.ImportDriverFile(home.filePath(name));
    QCOMPARE(imported ? QString() : imported.error().text, reason);
    if (!imported)
        return;
    const Driver driver = *catalogue.driver("X");
    QCOMPARE(driver.papers.size(), size_t(1));
    QVERIFY(!printableArea(driver, 0, 600, false, {2100, 2970}).size.isEmpty());
}

void CatalogueTest::trays()
{
    std::vector<TrayDescription> trays{{7, "Automática", {}}};
    QVERIFY(includeTray(trays, 2, " Inferior"));
    QCOMPARE(includeTray(trays, 7, "Outra").error().text, "Dispositivo já se encontra cadastrado");
    QVERIFY(!includeTray(trays, 3, "  ") && !renameTray(trays, 5, "x") && !removeTray(trays, -1));

    DriverCatalogue catalogue;
    QVERIFY(catalogue.open());
    catalogue.CaptureDriver(laser());
    QVERIFY(catalogue.driver(laser().driver) && catalogue.setTrays(trays));
    QCOMPARE(catalogue.drivers.text(PDRIVERS::CODBINS), "0002\r\n0007\r\n");
    QCOMPARE(catalogue.drivers.text(PDRIVERS::BINNAMES), " Inferior\r\nAutomática\r\n");
    QVERIFY(catalogue.driver(DefaultDriverName));
    QVERIFY(!catalogue.setTrays(trays));
}

void CatalogueTest::customSizes()
{
    Driver driver;
    driver.smallest = {132, 600};
    driver.largest = {6000, 0}; // doesn't say how long
    const CustomLimits limits = customLimits(driver, true);
    QCOMPARE(limits.smallest, QSize(600, 508));
    QCOMPARE(limits.largest, QSize(5080, 5080));
    QCOMPARE(heldCustomSize(limits, "", "99999"), QSize(600, 5080));
}

QTEST_GUILESS_MAIN(CatalogueTest)
#include "catalogue_test.moc"
