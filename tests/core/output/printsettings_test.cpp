#include "output/printsettings.h"
#include "platform/paths.h"

#include <QTemporaryDir>
#include <QtTest>

class PrintSettingsTest : public QObject
{
    Q_OBJECT
private slots:
    void ownSizeAcross();
    void onlyPageLeftOut();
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
    const auto settings = confirmedPrintSettings(host, project, 1, system);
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
    host.run.PrintOdd = 1;
    QVERIFY(!confirmedPrintSettings(host, {}, 1, system));
}

QTEST_GUILESS_MAIN(PrintSettingsTest)
#include "printsettings_test.moc"
