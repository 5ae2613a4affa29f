#include "store/printer.h"

#include "platform/paths.h"

#include <QTemporaryDir>
#include <QtTest>

static PrinterDescription printerCalled(const char *name)
{
    PrinterDescription printer;
    printer.name = QLatin1String(name);
    printer.driver = printer.name + " PCL";
    printer.papers = standardPapers();
    return printer;
}

static PdfSource pages(int count)
{
    PdfSource source;
    source.sheet = [count](int page, PdfPage &) { return page < count; };
    source.draw = [](int, Canvas &canvas) -> Result<> {
        canvas.fill(QRect(10, 10, 100, 100), Black);
        return {};
    };
    return source;
}

class PrinterTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase() { setProgramFolder(home.path()); }
    void selection();
    void jobs();
    void refusedJob();
    void printsIntoFile();
    void geometry();

private:
    QTemporaryDir home;
};

void PrinterTest::selection()
{
    RecordingPrintSystem none({});
    QCOMPARE(TPrinter(none).GetPrinterIndex().error().text, "There is no default printer currently selected");

    RecordingPrintSystem system({printerCalled("A"), printerCalled("B")});
    TPrinter printer(system);
    QCOMPARE(*printer.GetPrinterIndex(), 0); // no default that is there: the first one
    QVERIFY(printer.SetPrinterIndex(1));
    printer.Mode.copies = 5;
    QVERIFY(printer.SetPrinterIndex(1));
    QCOMPARE(printer.Mode.copies, 1);
    QCOMPARE(printer.SetPrinterIndex(2).error().text, "Printer index out of range");
    QCOMPARE(*printer.GetPrinterIndex(), 1);

    InstalledPrinters installed;
    installed.DefaultPrinterName = "b";
    QVERIFY(installed.LoadInstalledPrinters(system));
    QCOMPARE(installed.InstalledPrinterDrivers, QStringList({"A PCL", "B PCL"}));
    QCOMPARE(installed.SelectedPrinterIndex, 1);
}

void PrinterTest::jobs()
{
    RecordingPrintSystem system({printerCalled("A")});
    TPrinter printer(system);
    printer.Title = QString(40, 'x');
    printer.HoldJobs = true;
    for (const int tray : {1, 2}) {
        printer.Mode.tray = tray;
        QVERIFY(printer.BeginDoc());
        QCOMPARE(printer.JobStatus, QString::number(tray)); // the number is real before the first page
        QVERIFY(!printer.BeginDoc());
        QVERIFY(printer.PrintPages(pages(3)));
        QCOMPARE(printer.PageNumber, 3);
        QVERIFY(printer.EndDoc());
        QCOMPARE(printer.PageNumber, 0);
    }
    QVERIFY(system.releases.empty());
    QVERIFY(printer.ReleaseJobs());
    QCOMPARE(system.releases, (std::vector<int>{1, 2}));
    QCOMPARE(system.jobs[1].ticket.tray, 2);
    QCOMPARE(system.jobs[1].ticket.title.size(), 31);
    QVERIFY(system.jobs[1].document.startsWith("%PDF"));

    QVERIFY(printer.BeginDoc());
    PdfSource source = pages(1000);
    source.progress = [&](int) { return !(printer.Aborted = true); };
    QVERIFY(!printer.PrintPages(source));
    (void)printer.EndDoc();
    QCOMPARE(system.jobs[2].state, "cancelled");
    QVERIFY(QDir(GetTempWorkFolder()).isEmpty());
}

void PrinterTest::refusedJob()
{
    RecordingPrintSystem system({printerCalled("A")});
    system.refusal = "Impressora parada";
    TPrinter printer(system);
    QVERIFY(printer.BeginDoc());
    QCOMPARE(printer.JobStatus, "erro");
    QVERIFY(printer.Printing);
    QCOMPARE(printer.PageNumber, 1);
    QVERIFY(!printer.PrintPages(pages(1)));
    QVERIFY(printer.EndDoc());
    QVERIFY(!printer.Printing);
}

void PrinterTest::printsIntoFile()
{
    RecordingPrintSystem system({printerCalled("A")});
    TPrinter printer(system);
    printer.OutputFileName = home.filePath("saida.prn");
    QVERIFY(printer.BeginDoc());
    QVERIFY(printer.PrintPages(pages(1)));
    QVERIFY(printer.EndDoc());
    QVERIFY(system.jobs.empty());
    QVERIFY(QFileInfo(printer.OutputFileName).size() > 100);
}

void PrinterTest::geometry()
{
    PrinterDescription description = printerCalled("A");
    description.papers[0].margins = {50, 10, 20, 30};
    PrinterMode mode;
    mode.resolution = 254;
    QCOMPARE(printerGeometry(description, mode).printable, QRect(50, 10, 2030, 2930));
    mode.landscape = true;
    QCOMPARE(printerGeometry(description, mode).printable, QRect(30, 50, 2930, 2030));
    mode.paper = 256;
    mode.customTenths = {1000, 500};
    QCOMPARE(printerGeometry(description, mode).physical, QSize(500, 1000));

    // A page of a paper that this printer doesn't name is still as large as its paper.
    description.papers.resize(1);
    RecordingPrintSystem system({description});
    TPrinter printer(system);
    mode.landscape = false;
    for (const auto &[paper, size] : {std::pair{11, QSize(1480, 2100)}, {600, QSize(1000, 500)}}) {
        mode.paper = paper;
        QCOMPARE(printerGeometry(description, mode).physical, size);
        QVERIFY(printer.SetPrinter("A", mode) && printer.BeginDoc() && printer.EndDoc());
        QCOMPARE(system.jobs.back().ticket.customTenths, size);
    }

    ProjectRecord project;
    setPaper(project, description, PrinterMode());
    QCOMPARE(project.width, 794);
    QCOMPARE(project.height, 1123);
    QCOMPARE(project.leftMin, 19);
    QCOMPARE(project.leftMax, 256);
}

QTEST_MAIN(PrinterTest)
#include "printer_test.moc"
