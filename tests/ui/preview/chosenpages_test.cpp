#include "lvrun/mainwindow.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QTest>

// With -KS the data file waits until all pages that somebody chooses in the print dialog have come out.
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
    QTest::addColumn<QString>("stays");  // after each
    QTest::newRow("all") << "1-9"
                         << "-";
    QTest::newRow("one to try the paper") << "1-1 2-9"
                                          << "+-";
    QTest::newRow("the last ones first") << "5-9 1-4"
                                         << "+-";
    QTest::newRow("both sides by hand") << "1-9o 1-9e"
                                        << "+-";
    QTest::newRow("the even ones of a half") << "1-4e 1-9o 5-9e"
                                             << "++-";
    QTest::newRow("left, and cancelled") << "1-3 cancel 4-9"
                                         << "++-";
    QTest::newRow("others add to the data while the dialog is open") << "added 1-10"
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
            if (start == "added") {
                QFile file(data);
                if (!file.open(QIODevice::Append) || file.write(page) != page.size())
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
        const bool prints = start[0].isDigit();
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
