/*
 * Prints lots of a stored document against a recording print service and checks which pages the
 * document then notes as printed. Before each test a ten-page document is written and divided into
 * pages 1 to 6 and 7 to 10. The print helper opens it afresh, takes hold of its lots and prints a
 * range of the first one; the history stays inside the document, where the tests read it back as
 * text. A hook on the release of a job lets a test refuse it, or copy the files at that very
 * moment.
 */
#include "documentarchive.h"
#include "output/lotreport.h"
#include "platform/archive.h"
#include "platform/log.h"
#include "platform/paths.h"

#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>

// Lots of a document and what was printed of them, day after day.
class LotsTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();
    void division_data();
    void division();
    void nextPages_data();
    void nextPages();
    void printedOnTwoDays();
    void notedAsFarAsReleased();
    void nothingIsPrintedThatCannotBeNoted();
    void killedOnTheWayToThePrinter();
    void reportPages();

private:
    // The document is opened anew, as on another day, and a range of a lot printed.
    RunResult print(PrintSystem &system, int from, int to, QString *why = nullptr);
    QString history() const { return DocumentLots(document, {}).read()->text(); }

    QTemporaryDir home;
    // Path below home, set once; the file behind it is written again before each test.
    QString document;
};

namespace {

PrinterDescription laser()
{
    PrinterDescription printer;
    printer.name = printer.driver = "Laser";
    printer.isDefault = true;
    printer.papers = standardPapers();
    printer.trays = {{1, "Superior", {}}, {2, "Inferior", {}}};
    return printer;
}

// Each page is a job of its own; it runs something before a job is let go.
class Printer : public RecordingPrintSystem
{
public:
    Printer() : RecordingPrintSystem({laser()}) {}
    Result<> release(int job) override
    {
        if (beforeRelease)
            if (auto done = beforeRelease(job); !done)
                return done;
        return RecordingPrintSystem::release(job);
    }
    // Empty unless a test sets it. An error it returns goes back to the caller and the job is not
    // recorded as released.
    std::function<Result<>(int job)> beforeRelease;
};

const QString Divided = "0|Lote 001|1|6|||EM ABERTO\r\n0|Lote 002|7|10|||EM ABERTO\r\n";

// Without its times.
QString run(const QString &line)
{
    // Fields 4 and 5 are the begin and end of a run, which differ each time. Of 1|Lote
    // 001|1|3|begin|end|LASER there remains 1|Lote 001|1|3|LASER.
    return line.section('|', 0, 3) + '|' + line.section('|', 6);
}

} // namespace

void LotsTest::initTestCase()
{
    setProgramFolder(home.path());
    setProgramName("lvrun.exe");
    QVERIFY(QDir(home.path()).mkpath("nota"));
    QVERIFY(replaceFile(home.filePath("nota/project.txt"), "project NOTA\n    paper = A4\npage NOTA\n"
                                                           "field NOME String 30\nEdit 10mm,10mm 80mmx6mm NOME\n"));
    document = home.filePath("notas.qdx");
}

// Qt calls this before each test and each data row, so the history starts again without runs.
void LotsTest::init()
{
    QVERIFY(writeDocument(document, home.filePath("nota"),
                          QByteArray("@BEGIN_PAGE NOTA\r\nAna\r\n@END_PAGE\r\n").repeated(10)));
    DocumentLots lots(document, {});
    LotHistory history;
    // Ten pages by six give two lots, the second with the four pages left over. Divided holds the
    // same result as text.
    history.divide(10, 6);
    QVERIFY(lots.write(history) && lots.takePlace());
}

void LotsTest::division_data()
{
    QTest::addColumn<int>("pages");
    QTest::addColumn<int>("each");
    QTest::addColumn<int>("count");
    QTest::addColumn<QString>("last");
    // 1050 pages by 500 make 1 to 500, 501 to 1000 and a last lot of only 50 pages.
    QTest::newRow("a rest") << 1050 << 500 << 3 << "0|Lote 003|1001|1050|||EM ABERTO";
    QTest::newRow("no rest") << 9 << 3 << 3 << "0|Lote 003|7|9|||EM ABERTO";
    // smallestLot(1500) has to be 1 for 1500 lots to come out. The blank in the name gives way to
    // the fourth digit, so Lote1500 is as long as Lote 001.
    QTest::newRow("more than 999 lots have names of eight letters too")
        << 1500 << LotHistory::smallestLot(1500) << 1500 << "0|Lote1500|1500|1500|||EM ABERTO";
}

void LotsTest::division()
{
    QFETCH(int, pages);
    QFETCH(int, each);
    QFETCH(int, count);
    LotHistory history;
    history.divide(pages, each);
    QCOMPARE(int(history.lots().size()), count);
    QTEST(history.text().split("\r\n").value(count - 1), "last");
}

void LotsTest::nextPages_data()
{
    QTest::addColumn<QStringList>("runs");
    QTest::addColumn<int>("next");
    QTest::newRow("nothing printed") << QStringList{} << 1;
    QTest::newRow("a gap") << QStringList{"301|500", "1|200"} << 201;
    // 100 to 200 lies inside the first run and must not set the search back; 290 to 499 carries on
    // from 300, so 500 is the first page nobody printed.
    QTest::newRow("runs that overlap") << QStringList{"1|300", "100|200", "290|499"} << 500;
    QTest::newRow("all of it") << QStringList{"1|200", "301|500", "201|300"} << 0;
    // One number does not fit an int, and the other run begins before the lot and ends at the
    // largest int. The search must still come to an end, with nothing left to print.
    QTest::newRow("numbers of a broken file") << QStringList{"1|99999999999", "-5|2147483647"} << 0;
}

void LotsTest::nextPages()
{
    QFETCH(QStringList, runs);
    // Beside one good lot stand a lot from 0 to -1, a line that is no record and a run of that
    // unusable lot. None of them may count as a lot, yet text() has to give them back unchanged.
    QString text = "0|Lote 001|1|500|||EM ABERTO\r\n0|Lote 002|0|-1|||EM ABERTO\r\nnada\r\n1|Lote 002|1|500|||X\r\n";
    for (const QString &run : runs)
        text += "1|Lote 001|" + run + "|05/03/2004 10:15:02|05/03/2004 10:21:40|LASER | 1\r\n";
    const LotHistory history(text);
    QCOMPARE(int(history.lots().size()), 1);
    QTEST(history.nextPage(history.lots().front()), "next");
    QCOMPARE(history.text(), text);
}

// Goes the whole way from the packed document to the printer. A step that fails ends in
// Incomplete, and only a failed hold also fills why.
RunResult LotsTest::print(PrintSystem &system, int from, int to, QString *why)
{
    Host host;
    host.run.ShowMessages = 0;
    host.run.PrintEven = false; // of an earlier print; a lot has all its pages
    host.steps.StepLogLevel = host.steps.JobNumber = -1;
    host.run.ProjectFile = document;
    ProjectSession session(host);
    if (!session.UnpackProject(document, ArchiveKind::Document) || !session.OpenProjectTables())
        return RunResult::Incomplete;
    // The data lie inside the document, so this path has a file behind it only after the session
    // has unpacked it.
    host.run.DataFile = host.job.DataFileName = session.workFolder() + "/lvwdefault.txt";
    DocumentRun run(session);
    DocumentLots lots(document, host.job.DataFileName);
    if (!run.StartRun())
        return RunResult::Incomplete;
    // The hold comes before the lots are read, so that the history which is read is the one this
    // print adds to.
    if (const auto held = lots.hold(); !held) {
        if (why)
            *why = held.error().text;
        return RunResult::Incomplete;
    }
    const PrintLot lot = lots.read()->lots().front();
    // Two trays by turns: each page is a job.
    host.job.JobBin1 = 1;
    host.job.JobBin2 = 2;
    host.job.JobInterleave = true;
    // With a higher count several pages would share a job, and the tests could not stop between
    // two pages by the number of a job.
    host.job.JobInterleaveCount = 1;
    return printLot(run, session, lots, lot, from, system,
                    [to](Host &asked, const ProjectLayout &layout, PrintSystem &on) {
                        // The lot reaches to page 6, so the end of the range is set here, after
                        // the settings are confirmed. Without settings nothing is changed and the
                        // empty result goes back.
                        auto settings = confirmedPrintSettings(asked, layout.project, on);
                        if (settings)
                            settings->lastPage = to;
                        return settings;
                    });
}

void LotsTest::printedOnTwoDays()
{
    QVERIFY(replaceFile(document + ".salvando.Xy12", "part of an archive")); // of a killed program
    Printer printer;
    QCOMPARE(print(printer, 1, 3), RunResult::Complete);
    QStringList lines = history().split("\r\n");
    QCOMPARE(lines.value(0), "0|Lote 001|1|6|||EM ABERTO");
    QCOMPARE(run(lines.value(2)), "1|Lote 001|1|3|LASER");

    const LotHistory now(history());
    QCOMPARE(now.nextPage(now.lots().front()), 4);
    QCOMPARE(print(printer, 4, 6), RunResult::Complete);
    lines = history().split("\r\n");
    // Pages 4 to 6 complete the lot, which turns its state; the other lot stays open.
    QCOMPARE(lines.value(0), "0|Lote 001|1|6|||FINALIZADO");
    QCOMPARE(lines.value(1), "0|Lote 002|7|10|||EM ABERTO");
    QCOMPARE(run(lines.value(3)), "1|Lote 001|4|6|LASER");
    QCOMPARE(int(printer.releases.size()), 6);

    // The document itself is as it was, with its password, and the lots are open to all.
    QVERIFY(Archive::open(document, archivePassword(ArchiveKind::Document))->read("lvwdefault.txt"));
    QVERIFY(!Archive::open(document, {})->read("lvwdefault.txt"));
    QVERIFY(Archive::open(document, {})->read("lvprintprog.txt"));
    // The stale file from the top must be gone as well, and neither a lock nor a half-written copy
    // may remain.
    QCOMPARE(QDir(home.path()).entryList({"notas*"}, QDir::Files), QStringList("notas.qdx"));
}

// A job that the print service refuses keeps those behind it back; what was let go counts.
void LotsTest::notedAsFarAsReleased()
{
    Printer printer;
    // Jobs 1 and 2 pass and job 3 fails. With one page to a job the history must end at page 2,
    // not at the 6 that were asked for.
    printer.beforeRelease = [](int job) { return job < 3 ? Result<>() : Error{"Fila parada"}; };
    QCOMPARE(print(printer, 1, 6), RunResult::Incomplete);
    QCOMPARE(run(history().split("\r\n").value(2)), "1|Lote 001|1|2|LASER");
    QCOMPARE(printer.releases, (std::vector<int>{1, 2}));
}

void LotsTest::nothingIsPrintedThatCannotBeNoted()
{
    Printer printer;
    QString why;
    {
        const auto lock = LockFile::take(document + ".lock"); // somebody prints it
        QCOMPARE(print(printer, 1, 6, &why), RunResult::Incomplete);
        QVERIFY2(why.contains("está em uso"), qPrintable(why));
    }
    // Another document has taken the name of the one that is open.
    DocumentLots lots(document, home.filePath("nota/project.txt"));
    QVERIFY(lots.hold().error().text.contains("foi substituído"));

    // The disk fills up, or the document goes away, while pages are drawn.
    QVERIFY(QDir(home.path()).mkdir("notas.qdx.salvando"));
    // A directory with something in it cannot be replaced like a file, so the new state of the
    // document cannot be saved under this name.
    QVERIFY(QDir(home.path()).mkdir("notas.qdx.salvando/x"));
    // Runs also when a check below fails, so the directory cannot hinder the next test.
    const auto cleared = qScopeGuard([this] { QDir(document + ".salvando").removeRecursively(); });
    QCOMPARE(print(printer, 1, 6), RunResult::Incomplete);
    QVERIFY2(LastErrorMessage().contains("Erro de atualização do arquivo \"" + document),
             qPrintable(LastErrorMessage()));
    // The note is saved before the first job is let go, so a failed save means no sheet at all.
    QVERIFY(printer.releases.empty());
    QCOMPARE(history(), Divided);
}

// Only the user can say whether the sheets came out.
void LotsTest::killedOnTheWayToThePrinter()
{
    Printer printer;
    const QString kept = home.filePath("morto");
    // When job 1 is let go, the coming run is noted beside the document but not yet in it. The two
    // copies are what a program killed at that moment would leave; the print itself goes on to its
    // end.
    printer.beforeRelease = [&](int job) -> Result<> {
        if (job == 1) {
            QFile::copy(document, kept);
            QFile::copy(document + ".salvando", kept + ".salvando");
        }
        return {};
    };
    QCOMPARE(print(printer, 1, 4), RunResult::Complete);
    const QByteArray data = QByteArray("@BEGIN_PAGE NOTA\r\nAna\r\n@END_PAGE\r\n").repeated(10);
    // The same bytes that init put into the document, because its lots refuse other data.
    QVERIFY(replaceFile(home.filePath("dados.txt"), data));

    DocumentLots lots(kept, home.filePath("dados.txt"));
    const auto run = lots.interrupted();
    QVERIFY(run);
    QCOMPARE(run->first, 1);
    QCOMPARE(run->last, 4);
    // Until somebody settles it, the run is only reported and the history stays as it was divided.
    QCOMPARE(lots.read()->text(), Divided);
    // With true the run enters the history, and nothing is pending any more.
    QVERIFY(lots.settle(true));
    QCOMPARE(int(lots.read()->runs("Lote 001").size()), 1);
    QVERIFY(!lots.interrupted());
}

void LotsTest::reportPages()
{
    LotHistory history;
    history.divide(100, 1);
    history.add({"Lote 002", 2, 2, "05/03/2004 10:15:02", "05/03/2004 10:21:40", "LASER"});
    const LotReport report(history, "NOTA", "notas.qdx", QDateTime::currentDateTime());
    // 100 lots need more than one page, and fewer than five pages shows that many lots share one.
    QVERIFY(report.pageCount() > 1 && report.pageCount() < 5);
}

QTEST_MAIN(LotsTest)
#include "lots_test.moc"
