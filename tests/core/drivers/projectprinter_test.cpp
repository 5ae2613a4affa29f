#include "drivers/projectprinter.h"
#include "store/projectvalues.h"

#include <QtTest>

// A project and the driver it is printed with: what one has of the other's settings.
class ProjectPrinterTest : public QObject
{
    Q_OBJECT
private slots:
    void backAndForth();
    void otherDriver();
    void customPaper();
    void marginsOfTheDefaultDriver();
    void unknownMargins();
};

static Driver laser()
{
    Driver driver;
    driver.name = QStringLiteral("Laser");
    driver.papers = {{.code = 9,
                      .name = "A4",
                      .tenths = {2100, 2970},
                      .marginDpi = 300,
                      .upright = {50, 60, 70, 80},
                      .across = {60, 70, 80, 50}},
                     {.code = CustomPaper, .name = "Custom", .tenths = {1000, 1500}}};
    driver.trays = {{7, "Automática", {}}, {1, "Superior", {}}, {4, "Manual", {}}};
    driver.resolutions = {{600, 600}, {300, 300}};
    driver.duplex = true;
    driver.copies = 99;
    return driver;
}

void ProjectPrinterTest::backAndForth()
{
    const Driver driver = laser();
    PrinterChoice choice{.paper = 0,
                         .custom = {1000, 1500},
                         .landscape = true,
                         .tray = 2,
                         .otherTray = 1,
                         .interleave = true,
                         .every = 3,
                         .resolution = 1,
                         .duplex = 3,
                         .copies = 5};
    ProjectRecord project;
    QVERIFY(setPrinter(project, driver, choice));
    QCOMPARE(QSize(project.width, project.height), QSize(1123, 794));
    QCOMPARE(QMargins(project.leftMin, project.topMin, project.rightMin, project.bottomMin), QMargins(19, 22, 26, 16));
    QCOMPARE(project.leftMax, 359);
    QCOMPARE(DecodeBinSource(project.binSource), (TBinSource{4, 1, true, 3}));
    const PrinterChoice again = printerChoice(driver, project);
    QCOMPARE(again.tray, 2);
    QCOMPARE(again.otherTray, 1);
    QCOMPARE(again.every, 3);
    QCOMPARE(again.resolution, 1);
    QCOMPARE(again.duplex, 3);
    QCOMPARE(again.copies, 5);
    QVERIFY(again.landscape && again.interleave);
}

void ProjectPrinterTest::otherDriver()
{
    ProjectRecord project;
    setPrinter(project, laser(), {.landscape = true, .tray = 2, .resolution = 1, .duplex = 2, .copies = 50});
    Driver plain = laser();
    plain.trays = {{1, "Única", {}}};
    plain.resolutions = {{1200, 1200}};
    plain.duplex = false;
    plain.copies = 1;
    plain.landscape = 0;
    const PrinterChoice choice = printerChoice(plain, project);
    QVERIFY(!choice.landscape);
    QCOMPARE(choice.tray, 0);
    QCOMPARE(choice.resolution, 0);
    QCOMPARE(choice.duplex, 255);
    QCOMPARE(choice.copies, 1);
}

void ProjectPrinterTest::customPaper()
{
    const Driver driver = laser();
    ProjectRecord project;
    setPrinter(project, driver, {.paper = 1, .custom = {900, 1200}, .landscape = true});
    QCOMPARE(QSize(project.widthMm, project.heightMm), QSize(1200, 900));
    QCOMPARE(printerChoice(driver, project).custom, QSize(900, 1200));
    project.widthMm = 9000; // more than any driver takes
    QCOMPARE(printerChoice(driver, project).custom, QSize(1000, 1500));
}

// It is offered a resolution that its list doesn't have; its margins count at the first one.
void ProjectPrinterTest::marginsOfTheDefaultDriver()
{
    Driver driver = laser();
    driver.name = QString::fromLatin1(DefaultDriverName);
    QCOMPARE(resolutionNames(driver).last(), "1200/1200");
    ProjectRecord project;
    setPrinter(project, driver, {.resolution = 2});
    QCOMPARE(project.resolution, 1200);
    QCOMPARE(project.topMin, 19);
    QCOMPARE(printerChoice(driver, project).resolution, 2);
}

void ProjectPrinterTest::unknownMargins()
{
    Driver driver = laser();
    driver.papers[0].marginDpi = 0;
    ProjectRecord project;
    QVERIFY(!setPrinter(project, driver, {}));
    QCOMPARE(project.topMin, 24);
    QCOMPARE(project.widthUtil, 746);
    driver.papers.clear(); // a damaged row
    QVERIFY(!setPrinter(project, driver, {}));
    QCOMPARE(project.widthUtil, 746);
}

QTEST_GUILESS_MAIN(ProjectPrinterTest)
#include "projectprinter_test.moc"
