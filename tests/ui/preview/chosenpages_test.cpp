#include "lvrun/mainwindow.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QTest>

// What becomes of a data file with -KS when people choose the pages in the print dialog.
class ChosenPagesTest : public QObject
{
    Q_OBJECT
private slots:
    void stays_data();
    void stays();
};

void ChosenPagesTest::stays_data()
{
    QTest::addColumn<QString>("starts"); // first and last page, then o or e for the odd or the even ones alone
    QTest::addColumn<QString>("stays");  // after each: in its place, or nowhere
    QTest::newRow("all") << "1-9"
                         << "-";
    QTest::newRow("one to try the paper") << "1-1 1-9"
                                          << "+-";
    QTest::newRow("both sides by hand") << "1-9o 1-9e"
                                        << "++";
    QTest::newRow("cancelled") << "cancel 1-9"
                               << "+-";
    QTest::newRow("the next data come while the dialog is open") << "new 1-9"
                                                                 << "+-";
}

void ChosenPagesTest::stays()
{
    QFETCH(QString, starts);
    const QTemporaryDir home;
    setProgramFolder(home.path());
    QVERIFY(QDir(home.path()).mkpath("nota"));
    QVERIFY(replaceFile(home.filePath("nota/project.txt"), "project Notas\n    paper = A4\npage NOTA\n"
                                                           "field NOME String 30\nEdit 10mm,10mm 80mmx6mm NOME\n"));
    QVERIFY(packProjectText(home.filePath("nota"), home.filePath("nota.lvr")));
    const QString data = home.filePath("dados.txt");
    const QByteArray page = "@BEGIN_PAGE NOTA\r\nAna\r\n@END_PAGE\r\n";
    QVERIFY(replaceFile(data, page.repeated(9)));
    PrinterDescription laser;
    laser.name = laser.driver = "Laser";
    laser.isDefault = true;
    laser.papers = standardPapers();
    auto system = std::make_unique<RecordingPrintSystem>(std::vector{laser});
    const RecordingPrintSystem &printer = *system;
    auto usual = installPrintSystem(std::move(system));
    installMessages(std::make_unique<ScriptedMessages>());

    QString stays;
    for (const QString &start : starts.split(' ')) {
        const auto ask = [&](Host &host, const ProjectLayout &layout, PrintSystem &on) -> std::optional<PrintSettings> {
            PrintSettings settings = proposedPrintSettings(host, layout.project, on.printers().front());
            if (start == "cancel")
                return {};
            if (start == "new") {
                if (!replaceFile(data, page.repeated(9)))
                    return {};
            } else {
                settings.pages = 2;
                settings.firstPage = start.section('-', 0, 0).toInt();
                settings.lastPage = start.section('-', 1).remove('o').remove('e').toInt();
                settings.odd = !start.endsWith('e');
                settings.even = !start.endsWith('o');
            }
            return confirmPrintSettings(host, layout.project, settings) ? std::optional(settings) : std::nullopt;
        };
        const size_t before = printer.releases.size();
        lvrun::RunHost host;
        const RunResult result = runWithWindows({"PRINT", "-P" + home.filePath("nota.lvr"), "-D" + data, "-KS"},
                                                {.host = host, .preview = {}, .askPrintSettings = ask});
        const bool prints = start != "cancel";
        QCOMPARE(result, prints ? RunResult::Complete : RunResult::Incomplete);
        QCOMPARE(printer.releases.size() - before, size_t(prints));
        stays += QFile::exists(data) ? '+' : '-';
    }
    installPrintSystem(std::move(usual));
    installMessages(nullptr);
    QTEST(stays, "stays");
}

QTEST_MAIN(ChosenPagesTest)
#include "chosenpages_test.moc"
