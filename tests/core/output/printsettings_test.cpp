#include "output/printsettings.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"

#include <QTemporaryDir>
#include <QtTest>

class PrintSettingsTest : public QObject
{
    Q_OBJECT
private slots:
    void ownSizeAcross();
    void onlyPageLeftOut();
    void confirmedByAPerson();
};

// A project across keeps its paper as it lies, a printer wants the sheet upright.
void PrintSettingsTest::ownSizeAcross()
{
    PrinterDescription printer;
    printer.name = "A";
    printer.papers = standardPapers();
    RecordingPrintSystem system({printer});
    ProjectRecord project;
    PrinterMode mode;
    mode.paper = 256;
    mode.customTenths = {1000, 2000};
    mode.landscape = true;
    setPaper(project, printer, mode);

    Host host;
    host.job.DocPageCount = 1;
    const auto settings = confirmedPrintSettings(host, project, system);
    QVERIFY(settings);
    QCOMPARE(settings->mode.customTenths, QSize(1000, 2000));
    const PrinterGeometry geometry = printerGeometry(settings->printer, settings->mode);
    QCOMPARE(QSize(geometry.sheet.widthTenths, geometry.sheet.heightTenths), QSize(2000, 1000));
}

// Nothing would be printed, and the run would count as done.
void PrintSettingsTest::onlyPageLeftOut()
{
    const QTemporaryDir home; // of the log
    setProgramFolder(home.path());
    RecordingPrintSystem system({PrinterDescription()});
    Host host;
    host.run.ShowMessages = 0;
    host.run.PrintOdd = false;
    host.job.DocPageCount = 1;
    QVERIFY(!confirmedPrintSettings(host, {}, system));
}

// What the dialog does for a person, who answers its questions.
void PrintSettingsTest::confirmedByAPerson()
{
    const QTemporaryDir home;
    setProgramFolder(home.path());
    auto service = std::make_unique<ScriptedMessages>();
    ScriptedMessages &person = *service;
    installMessages(std::move(service));
    PrinterDescription printer;
    printer.name = printer.driver = "Laser";
    printer.trays = {{7, "Automática", {}}, {2, "Inferior", {}}};
    printer.duplex = true;
    Host host;
    host.job.DocPageCount = 9;
    host.job.DocCurrentPage = 4;
    host.run.PrinterName = "Outra";
    ProjectRecord project;
    project.printerDriver = "Laser";
    project.resolution = 600;
    QCOMPARE(choosePrinter(host, project, {printer})->name, "Laser"); // its project's, in place of one that isn't there
    host.run.PrinterName.clear();
    project.printerDriver.clear();
    QCOMPARE(choosePrinter(host, project, {printer})->name, "Laser"); // the first, where none is the usual one
    host.run.ShowMessages = false;
    QVERIFY(!choosePrinter(host, project, {printer}));
    QCOMPARE(LastErrorMessage(), QString("Nenhuma impressora e a padrao. Escolha uma com -W"));
    QVERIFY(readFile(home.filePath("lvrun.log"))->endsWith("Laser\r\n"));
    host.run.ShowMessages = true;
    project.printerDriver = "Laser";

    PrintSettings settings = proposedPrintSettings(host, project, printer);
    QCOMPARE(settings.lastPage, 9);
    choosePages(settings, host.job, 1);
    settings.even = false;
    QVERIFY(!confirmPrintSettings(host, project, settings));
    QCOMPARE(person.said.last(), "Nenhuma página foi selecionada para Impressão");

    settings.even = true;
    settings.trays.Bin = 2;
    settings.mode.duplex = 1;
    settings.objects = 1;
    settings.mode.resolution = 300;
    settings.intoFile = true;
    const QString old = home.filePath("velho.prn");
    QVERIFY(replaceFile(old, "old"));
    person.files = {old, old};
    person.answers = {Answer::Yes, Answer::No, Answer::Yes, Answer::Yes};
    QVERIFY(!confirmPrintSettings(host, project, settings)); // no to the resolution
    QCOMPARE(*readFile(old), QByteArray("old"));
    QVERIFY(confirmPrintSettings(host, project, settings));
    QCOMPARE(settings.mode.tray, 2);

    PrinterDescription other; // with neither these trays nor duplex
    other.trays = {{1, "Superior", {}}, {4, "Manual", {}}};
    PrintSettings next = proposedPrintSettings(host, project, other);
    QCOMPARE(next.firstPage, 4);
    QCOMPARE(next.printFile, old);
    next.intoFile = false;
    next.mode.resolution = 600;
    QVERIFY(confirmPrintSettings(host, project, next));
    next = proposedPrintSettings(host, project, printer);
    QCOMPARE(next.trays.Bin, 2);
    QCOMPARE(next.mode.duplex, 1);
    QCOMPARE(next.objects, 1);
}

QTEST_GUILESS_MAIN(PrintSettingsTest)
#include "printsettings_test.moc"
