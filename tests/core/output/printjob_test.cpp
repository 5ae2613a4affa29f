/*
 * Runs one small project with varying wishes against a recording print service and checks the
 * jobs, their states and the messages that result. The print helper sets defaults, applies the
 * wishes, opens the project, starts the run and hands it to printDocument, with an optional
 * callback that stands where the dialog would be. Tests act through that callback, which comes
 * after the run has started and before the first job, or through print systems that override a
 * step to fail, to count calls or to change the data. The project and data files are written once
 * and shared.
 */
#include "output/printjob.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text.h"
#include "store/printerturn.h"
#include "store/projecttext.h"

#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>

// What of a run's wishes, and of its project's, reaches the print service.
class PrintJobTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void jobs_data();
    void jobs();
    void blankForms();
    void refusedJobs();
    void serviceRestarts();
    void endedEarly();
    void changedData();
    void changedBehindTheFirstSheets_data();
    void changedBehindTheFirstSheets();
    void cancelled();
    void missingTray();
    void missingPaper();
    void missingPrinter_data();
    void missingPrinter();

private:
    using Wishes = std::function<void(RunParameters &)>;
    RunResult print(RecordingPrintSystem &system, const Wishes &wishes, const AskPrintSettings &ask = {});
    QTemporaryDir home;
    // Read by the host while a print is running, so a test can cancel in the middle. It has to be
    // false again before the next print.
    bool isCancelled = false;
};

namespace {

// Two notes and an annex for each customer, and a slip on smaller paper at the end.
const char Project[] = "project NOTAS\n    paper = A4\n    DIRRET = 0201=0002\n"
                       "page NOTA\n    VIAS = 2\nfield NOME String 30\nEdit 10mm,10mm 80mmx6mm NOME\n"
                       "Label 10mm,20mm 80mmx6mm Assinatura\n"
                       "page ANEXO\n    ROTATION = 90\nfield CONTA String 20\nEdit 10mm,10mm 80mmx6mm CONTA\n"
                       "page RECIBO\n    ROTATION = 11000\nfield TEXTO String 20\nEdit 10mm,10mm 80mmx6mm TEXTO\n";
// With NOTA in two copies this makes seven pages: 1 and 2 NOTA, 3 ANEXO, 4 and 5 NOTA, 6 ANEXO, 7
// RECIBO. The page numbers and jobs expected below rest on this order.
const char Data[] = "@BEGIN_PAGE NOTA\r\nAna\r\n@END_PAGE\r\n@BEGIN_PAGE ANEXO\r\n1\r\n@END_PAGE\r\n"
                    "@BEGIN_PAGE NOTA\r\nEva\r\n@END_PAGE\r\n@BEGIN_PAGE ANEXO\r\n2\r\n@END_PAGE\r\n"
                    "@BEGIN_PAGE RECIBO\r\nfim\r\n@END_PAGE\r\n";

// The second customer has more than is read ahead.
QByteArray longData()
{
    // Twenty notes with 30000 blanks each, about 600 KB, go in before the plain note of Eva. In
    // two copies they add 40 pages to the usual seven, 47 in all, and the first three pages stay
    // as they were.
    const QByteArray note("@BEGIN_PAGE NOTA\r\nEva\r\n"), line = "Eva" + QByteArray(30000, ' ');
    return QByteArray(Data).replace(note,
                                    (QByteArray(note).replace("Eva", line) + "@END_PAGE\r\n").repeated(20) + note);
}

// Tray 7 is where the jobs below go when neither the run nor the project names another.
PrinterDescription laser()
{
    PrinterDescription printer;
    printer.name = printer.driver = "Laser";
    printer.isDefault = printer.duplex = true;
    printer.papers = standardPapers();
    printer.trays = {{1, "Superior", {}}, {2, "Inferior", {}}, {7, "Automática", {}}};
    return printer;
}

// A printer gets all sheets upright.
int uprightPagesOf(const QByteArray &pdf, const QString &folder)
{
    // The file stays in the folder, and blankForms reads its text from there. -1 tells a failed
    // write from a document without upright pages, which gives 0.
    if (!replaceFile(folder + "/job.pdf", pdf))
        return -1;
    // Without a range pdfinfo tells only one size; with -1 as the last page it goes on to the end.
    const auto told = runProgram("pdfinfo", {"-f", "1", "-l", "-1", folder + "/job.pdf"});
    int pages = 0;
    if (told)
        for (const QByteArray &line : told->output.split('\n'))
            if (const QString text = line.simplified(); text.startsWith("Page") && text.contains("size:"))
                pages += text.section(' ', 3, 3).toDouble() < text.section(' ', 5, 5).toDouble();
    return pages;
}

} // namespace

void PrintJobTest::initTestCase()
{
    setProgramFolder(home.path());
    setProgramName("lvrun.exe");
    QVERIFY(QDir(home.path()).mkpath("notas"));
    QVERIFY(replaceFile(home.filePath("notas/project.txt"), Project));
    QVERIFY(replaceFile(home.filePath("dados.txt"), Data));
}

RunResult PrintJobTest::print(RecordingPrintSystem &system, const Wishes &wishes, const AskPrintSettings &ask)
{
    struct Operator : Host
    {
        // Keeps a reference and not a copy, so that a change made during the print is seen the
        // next time it is asked.
        explicit Operator(const bool &hasCancelled) : cancelled(hasCancelled) {}
        bool cancelRequested() override { return cancelled; }
        const bool &cancelled;
    } host(isCancelled);
    host.run.ShowMessages = 0;
    host.run.RunMode = 1;
    host.steps.StepLogLevel = host.steps.JobNumber = host.run.OffsetX = -1;
    host.run.ProjectFile = "notas.lvr";
    host.run.DataFile = home.filePath("dados.txt");
    // Applied after the defaults, so a wish can replace any of them, even the data file, and
    // before the session is opened.
    wishes(host.run);
    ProjectSession session(host);
    if (!openProjectText(session, home.filePath("notas")))
        return RunResult::Incomplete;
    deriveJobSettings(host, session.content());
    DocumentRun document(session);
    // A run that cannot start gives the same result as a print that was broken off; tests tell
    // them apart by the message or the jobs.
    return document.StartRun() ? printDocument(document, session, system, ask) : RunResult::Incomplete;
}

void PrintJobTest::jobs_data()
{
    QTest::addColumn<Wishes>("wishes");
    QTest::addColumn<QStringList>("expected"); // pages x copies, paper, tray and sides of each job
    const auto row = [](const char *name, const Wishes &wishes, const QStringList &expected) {
        QTest::newRow(name) << wishes << expected;
    };
    // Neighbouring pages share a job as long as paper and tray stay the same. DIRRET sends the
    // annex to tray 2, so seven pages fall into five jobs.
    row("the annex has a tray of its own, the slip its paper", [](RunParameters &) {},
        {"2x1 A4 tray 7", "1x1 A4 tray 2", "2x1 A4 tray 7", "1x1 A4 tray 2", "1x1 A5 tray 7"});
    // The second copy of NOTA and the annex both get tray 1 and stand next to each other, so pages
    // 2 and 3 become one job. The entry for ANEXO also wins over the tray 2 of the project.
    row("trays by page and copy, in any order", [](RunParameters &run) { run.BonecaBin = "ANEXO.1=1,NOTA.2=1:G"; },
        {"1x1 A4 tray 7", "2x1 A4 tray 1", "1x1 A4 tray 7", "2x1 A4 tray 1", "1x1 A5 tray 7"});
    // NOTA.2 and the slip have no entry and take tray 2 from Bin1. Only the first copy of each
    // note goes to tray 1.
    row("copies without a tray take the job's",
        [](RunParameters &run) {
            run.Bin1 = 2;
            run.BonecaBin = "NOTA.1=1,ANEXO.1=0";
        },
        {"1x1 A4 tray 1", "2x1 A4 tray 2", "1x1 A4 tray 1", "2x1 A4 tray 2", "1x1 A5 tray 2"});
    // Pages 1 and 2 go to tray 1, 3 and 4 to tray 2, and 5 to tray 1 again. The turn goes by pages
    // and takes no notice of which of them are notes.
    row("two trays by turns",
        [](RunParameters &run) {
            run.Interleave = true;
            run.Bin1 = 1;
            run.InterleaveCount = run.Bin2 = 2;
            run.LastPage = 5;
        },
        {"2x1 A4 tray 1", "2x1 A4 tray 2", "1x1 A4 tray 1"});
    // Pages 4 and 5 are the two copies of Eva's note. They make one job, and the three copies are
    // left to its ticket.
    row("sides, copies and a range",
        [](RunParameters &run) {
            run.Duplex = 2;
            run.Copies = 3;
            run.FirstPage = 4;
            run.LastPage = 5;
        },
        {"2x3 A4 tray 7 duplex 2"});
    const QString data = home.filePath("muitos.txt");
    QVERIFY(replaceFile(data, QByteArray("@BEGIN_PAGE RECIBO\r\nAna\r\n@END_PAGE\r\n").repeated(10002)));
    // A single copy may be spread over jobs, and here one ends at 10000 pages. The two pages left
    // over make a second job with the same paper and tray.
    row("a long run", [=](RunParameters &run) { run.DataFile = data; }, {"10000x1 A5 tray 7", "2x1 A5 tray 7"});
    // With two copies the 10002 pages stay together: split in two, the printer would give both
    // copies of the first part before the rest.
    row("long sets",
        [=](RunParameters &run) {
            run.DataFile = data;
            run.Copies = 2;
        },
        {"10002x2 A5 tray 7"});
    // Pages 1, 3, 5 and 7 remain. Page 5 is the second copy of a note, so it is the number of the
    // page in the run that counts.
    row("odd pages", [](RunParameters &run) { run.PrintEven = false; },
        {"1x1 A4 tray 7", "1x1 A4 tray 2", "1x1 A4 tray 7", "1x1 A5 tray 7"});
}

void PrintJobTest::jobs()
{
    QFETCH(Wishes, wishes);
    QFETCH(QStringList, expected);
    RecordingPrintSystem system({laser()});
    QCOMPARE(print(system, wishes), RunResult::Complete);
    QStringList found;
    for (const RecordingPrintSystem::Job &job : system.jobs) {
        QString text = QString("%1x%2 %3")
                           .arg(uprightPagesOf(job.document, home.path()))
                           .arg(job.ticket.copies)
                           .arg(laser().paper(job.ticket.paper)->name);
        text += QString(" tray %1").arg(job.ticket.tray);
        // 255 is what the ticket holds when the run has no wish about the sides, so it adds
        // nothing to the text.
        if (job.ticket.duplex != 255)
            text += QString(" duplex %1").arg(job.ticket.duplex);
        found += text;
        QCOMPARE(job.state, QString("released"));
    }
    QCOMPARE(found, expected);
}

// What the pages show without data, for each copy, from the tray of the job.
void PrintJobTest::blankForms()
{
    RecordingPrintSystem system({laser()});
    // Takes the place of the dialog: the confirmed settings are changed to blank forms of two
    // pages before anything is printed.
    const auto ask = [](Host &host, const ProjectLayout &document, PrintSystem &on) {
        auto settings = confirmedPrintSettings(host, document.project, on);
        settings->masks = true;
        // Numbers of pages in the project, counted from 0: NOTA and RECIBO, without the annex.
        settings->MaskPages = {0, 2};
        settings->trays.Interleave = true;
        return settings;
    };
    QCOMPARE(print(
                 system, [](RunParameters &run) { run.BonecaBin = "NOTA.2=2"; }, ask),
             RunResult::Complete);
    QCOMPARE(int(system.jobs.size()), 2);
    // Neither the turns set in the callback nor the tray wished for NOTA.2 has an effect here:
    // both copies lie in one job from tray 7.
    QCOMPARE(system.jobs[0].ticket.tray, 7);
    QCOMPARE(uprightPagesOf(system.jobs[0].document, home.path()), 2);
    // Reads the file that uprightPagesOf has just written for the first job, so no other job may
    // be counted in between.
    const auto text = runProgram("pdftotext", {home.filePath("job.pdf"), "-"});
    QVERIFY(text);
    // The label appears once on each of the two copies, while the name from the data must not
    // appear at all.
    QCOMPARE(text->output.count("Assinatura"), 2);
    QVERIFY2(!text->output.contains("Ana"), text->output.constData());
    QCOMPARE(laser().paper(system.jobs[1].ticket.paper)->name, "A5");
}

void PrintJobTest::refusedJobs()
{
    RecordingPrintSystem system({laser()});
    system.refusal = "Sem toner";
    QCOMPARE(print(system, [](RunParameters &) {}), RunResult::Incomplete);
    QCOMPARE(LastErrorMessage(), QString("Erro de Impressao: Sem toner"));
    // Printing into the project's own file would destroy it, so the run must refuse the name.
    QCOMPARE(print(system, [](RunParameters &run) { run.PrintFileName = run.ProjectFile; }), RunResult::Incomplete);
    QVERIFY2(LastErrorMessage().contains("esta sendo utilizado"), qPrintable(LastErrorMessage()));

    // Others don't wait until somebody has read why.
    bool isFree = false;
    // The callback runs while the message is being told and tries to get the printer's turn for
    // somebody else. That works only if the print has given its turn back before it speaks.
    installMessages(std::make_unique<UnattendedMessages>([&](const QString &) {
        const auto atOnce = [] { return true; };
        PatientPrintSystem others(system, atOnce);
        isFree = bool(PrinterTurn(others).take("Laser", atOnce));
    }));
    QCOMPARE(print(system, [](RunParameters &run) { run.ShowMessages = 1; }), RunResult::Incomplete);
    // Takes the callback away, which refers to variables of this test.
    installMessages(nullptr);
    QVERIFY(isFree);
}

// The service goes away while jobs are begun, sent and let go: no sheet is missing, and none comes twice.
void PrintJobTest::serviceRestarts()
{
    struct Restarting : RecordingPrintSystem
    {
        Restarting() : RecordingPrintSystem({laser()}) {}
        // Counts the calls of each step by itself and is true just once, at the given call; the
        // repeated call then goes through.
        bool isAway(const char *step, int time) { return ++steps[step] == time; }
        QString outage() const override { return "Fora do ar"; }
        Result<int> createJob(const PrintTicket &ticket) override
        {
            // Fails before the job exists, so the attempt leaves no trace among the jobs.
            return isAway("create", 2) ? Error{outage()} : RecordingPrintSystem::createJob(ticket);
        }
        Result<> sendDocument(int job, const QString &pdfFile) override
        {
            // The document is handed over first and the failure told afterwards, as when only the
            // answer is lost. The print cannot know that it arrived and has to begin that job
            // again.
            const auto sent = RecordingPrintSystem::sendDocument(job, pdfFile);
            return isAway("send", 3) ? Error{outage()} : sent;
        }
        Result<> release(int job) override
        {
            // Fails before the job is let go, so the same job must be released a second time.
            return isAway("release", 4) ? Error{outage()} : RecordingPrintSystem::release(job);
        }
        QMap<QString, int> steps;
    } system;
    QCOMPARE(print(system, [](RunParameters &) {}), RunResult::Complete);
    QCOMPARE(LastErrorMessage(), QString("A impressão continua"));
    QVERIFY(toldErrors().join('|').contains("Fora do ar. A impressão aguarda"));
    // The third job was sent when the service went away. It is cancelled and made again as job 4,
    // which is why 3 is missing here; job 5 meets the failed release and still appears once.
    QCOMPARE(system.releases, std::vector<int>({1, 2, 4, 5, 6}));
    QCOMPARE(system.jobs[2].state, QString("cancelled"));
    // The job made anew must equal the one given up, in its tray and in its document.
    QCOMPARE(system.jobs[3].ticket.tray, system.jobs[2].ticket.tray);
    QCOMPARE(system.jobs[3].document, system.jobs[2].document);
}

// Whoever prints the rest must not print anybody's sheets twice.
void PrintJobTest::endedEarly()
{
    struct Refusing : RecordingPrintSystem
    {
        Refusing() : RecordingPrintSystem({laser()}) {}
        Result<> release(int job) override
        {
            // The run begins at page 2, so job 1 has page 2, job 2 the annex on page 3, and job 3
            // would have had pages 4 and 5.
            return job == 3 ? Error{"Sem papel"} : RecordingPrintSystem::release(job);
        }
    } system;
    QCOMPARE(print(system, [](RunParameters &run) { run.FirstPage = 2; }), RunResult::Incomplete);
    // The hint starts at the first page that was not let go, not at the first one of the refused
    // run.
    QCOMPARE(LastErrorMessage(), QString("Impressas as paginas 2 a 3. Para imprimir o resto: -I4"));
    QCOMPARE(system.releases.size(), 2u);
}

// No page can be right any more: nothing is printed, and an older print file stays.
void PrintJobTest::changedData()
{
    const QString data = home.filePath("mudam.txt"), file = home.filePath("antes.pdf");
    QVERIFY(replaceFile(file, "antes"));
    // Once to the printer and once into a file that exists already.
    for (const QString &target : {QString(), file}) {
        // From one in UTF-8 a copy is read.
        QVERIFY(replaceFile(data, target.isEmpty() ? QByteArray(Data) : QByteArray(Data).replace("Eva", "Zoé")));
        const auto ask = [&](Host &host, const ProjectLayout &document, PrintSystem &on) {
            // The run has read the data by now and nothing is printed yet. Two more bytes are
            // enough to count as a change; if they cannot be written there are no settings, and
            // the check of the message fails.
            QFile changing(data);
            if (!changing.open(QFile::Append) || changing.write("\r\n") != 2)
                return std::optional<PrintSettings>();
            return confirmedPrintSettings(host, document.project, on);
        };
        RecordingPrintSystem system({laser()});
        const auto wishes = [&](RunParameters &run) {
            run.DataFile = data;
            run.PrintFileName = target;
        };
        QCOMPARE(print(system, wishes, ask), RunResult::Incomplete);
        QVERIFY2(LastErrorMessage().contains("foi alterado"), qPrintable(LastErrorMessage()));
        // Jobs may have been begun before the change was noticed, but each of them must have been
        // cancelled.
        for (const RecordingPrintSystem::Job &job : system.jobs)
            QCOMPARE(job.state, QString("cancelled"));
    }
    QCOMPARE(*readFile(file), QByteArray("antes"));
}

void PrintJobTest::changedBehindTheFirstSheets_data()
{
    QTest::addColumn<QString>("moment"); // the queue is full at the third job, and the first three pages go
    QTest::addColumn<QByteArray>("data");
    QTest::addColumn<RunResult>("result");
    QTest::addColumn<int>("released");
    QTest::addColumn<QString>("told");
    // more begins with the old bytes, so the old pages keep their numbers; other has a different
    // name on the very first page and the same length as before.
    const QByteArray old = longData(), more = old + old, other = QByteArray(old).replace("Ana", "Bia");
    const QString changed = "Erro de Impressao: O Arquivo de Dados foi alterado durante a execução",
                  some = "Impressas as paginas 1 a 3. ";
    // Jobs 1 and 2 hold pages 1 to 3 and are let go. The old data are still there in front, so the
    // rest can be printed from page 4.
    QTest::newRow("more data behind the old ones")
        << "create 4" << more << RunResult::Incomplete << 2 << some + "Para imprimir o resto: -I4";
    // The pages behind the third no longer belong to the same data, so no number to go on from may
    // be offered.
    QTest::newRow("other data") << "create 4" << other << RunResult::Incomplete << 2
                                << some + "Os dados das outras foram substituidos";
    // Nothing has gone yet and the old pages can be printed again from the changed file, so
    // everything is held back.
    QTest::newRow("more data, before anything went") << "send 2" << more << RunResult::Incomplete << 0 << changed;
    // The old data are gone from the file, so the pages already made could not be made again; they
    // are let go and told.
    QTest::newRow("other data, before anything went: what was made goes")
        << "send 2" << other << RunResult::Incomplete << 2 << some + "Os dados das outras foram substituidos";
    // All 47 old pages are out when the change comes. The run is complete, and the message only
    // tells where the added data begin.
    QTest::newRow("more data behind the last sheet") << "release 5" << more << RunResult::Complete << 5
                                                     << "Impressas as paginas 1 a 47. Para imprimir o resto: -I48";
    // With every page already made, a change of the data does no harm and nothing is told.
    QTest::newRow("other data behind the last page") << "send 5" << other << RunResult::Complete << 5 << "";
}

// Whoever prints again must print nobody's sheets twice.
void PrintJobTest::changedBehindTheFirstSheets()
{
    QFETCH(QString, moment);
    QFETCH(QByteArray, data);
    QFETCH(RunResult, result);
    QFETCH(int, released);
    QFETCH(QString, told);
    const QString file = home.filePath("mudam.txt");
    struct Changing : RecordingPrintSystem
    {
        explicit Changing(const std::function<void()> &act, const QString &moment)
            : RecordingPrintSystem({laser()}), change(act), when(moment)
        {
        }
        int count(const char *step)
        {
            // The change happens before the step itself is carried out, at the call named in
            // moment: create 4 is the first attempt after the queue was full.
            const int times = ++steps[step];
            if (when == QString("%1 %2").arg(step).arg(times))
                change();
            return times;
        }
        Result<int> createJob(const PrintTicket &ticket) override
        {
            // 0 stands for a full queue and is no error: the print lets its waiting jobs go and
            // asks again.
            return count("create") == 3 ? Result<int>(0) : RecordingPrintSystem::createJob(ticket);
        }
        Result<> sendDocument(int job, const QString &pdfFile) override
        {
            (void)count("send");
            return RecordingPrintSystem::sendDocument(job, pdfFile);
        }
        Result<> release(int job) override
        {
            (void)count("release");
            return RecordingPrintSystem::release(job);
        }
        const std::function<void()> change;
        const QString when;
        QMap<QString, int> steps;
    };
    QVERIFY(replaceFile(file, longData()));
    // Empties the last message, since one row expects that nothing is told.
    WriteErrorLog("notas.lvr", "");
    Changing system(
        [&] {
            // Opening it to write cuts the file to nothing first, so the new data replace the old
            // under the same name.
            QFile changing(file);
            QVERIFY(changing.open(QFile::WriteOnly) && changing.write(data) == data.size());
        },
        moment);
    QCOMPARE(print(system, [&](RunParameters &run) { run.DataFile = file; }), result);
    QCOMPARE(int(system.releases.size()), released);
    QCOMPARE(LastErrorMessage(), told);
}

// The statistics have what came out, and a window says it.
void PrintJobTest::cancelled()
{
    // Belongs to the installed messages from the next line on, so what was said has to be read
    // before they are taken away.
    auto *told = new ScriptedMessages;
    installMessages(std::unique_ptr<Messages>(told));
    const QString log = home.filePath("trabalhos.txt");
    for (const bool cancels : {false, true}) {
        const auto ask = [&](Host &host, const ProjectLayout &document, PrintSystem &on) {
            // Set only here, so the run has started normally and the cancelling meets the print
            // itself.
            isCancelled = cancels;
            return confirmedPrintSettings(host, document.project, on);
        };
        // Each round starts uncancelled, also when a check ends the test early.
        const auto restored = qScopeGuard([this] { isCancelled = false; });
        RecordingPrintSystem system({laser()});
        const auto wishes = [&](RunParameters &run) {
            run.LogFileName = log;
            run.ShowMessages = true;
        };
        QCOMPARE(print(system, wishes, ask), cancels ? RunResult::Incomplete : RunResult::Complete);
    }
    // One message for two prints: the run that went through says nothing.
    QCOMPARE(told->said, QStringList{"Impressão cancelada. Nada foi impresso."});
    installMessages(nullptr);
    const QStringList records = linesOf(fromAnsi(*readFile(log)));
    QCOMPARE(records.size(), 2);
    // Five digits from column 50 are the pages that came out, and the last letter tells how the
    // run ended: N after all seven, C for the cancelled one with none.
    QCOMPARE(records[0].mid(50, 5) + records[0].right(1), QString("00007N"));
    QCOMPARE(records[1].mid(50, 5) + records[1].right(1), QString("00000C"));
}

void PrintJobTest::missingTray()
{
    RecordingPrintSystem system({laser()});
    // A tray that the printer lacks does not stop the run. The log names it with those there are,
    // and the first job goes to tray 1 instead.
    QCOMPARE(print(system, [](RunParameters &run) { run.Bin1 = 5; }), RunResult::Complete);
    QCOMPARE(LastErrorMessage(),
             QString("Bandeja 5 nao existe na impressora Laser; ha 1 (Superior), 2 (Inferior), 7 (Automática)"));
    QCOMPARE(system.jobs[0].ticket.tray, 1);
    PrinterDescription queue = laser();
    queue.isRaw = true;
    queue.trays.clear();
    RecordingPrintSystem withoutDriver({queue});
    QCOMPARE(print(withoutDriver, [](RunParameters &run) { run.Bin1 = 5; }), RunResult::Complete);
    // Without a list of trays none of them can be confirmed. Besides the wished tray 5 the message
    // names tray 2, which the project gives to the annex.
    QVERIFY2(toldErrors().join('|').contains("Bandeja 5, 2 sem efeito"), qPrintable(LastErrorMessage()));
    // Only the first entry fits. NOTAS is the project and no page, NOTA has no third copy, and
    // ANEXO comes without the number of a copy; these three are told.
    QCOMPARE(print(system, [](RunParameters &run) { run.BonecaBin = "NOTA.1=1,NOTAS.1=2,NOTA.3=2,ANEXO=2"; }),
             RunResult::Complete);
    QVERIFY2(LastErrorMessage().endsWith(": NOTAS.1=2, NOTA.3=2, ANEXO=2"), qPrintable(LastErrorMessage()));
}

// An unattended run goes on, and its log tells; a person may say no. Only the papers of the pages that are printed
// count.
void PrintJobTest::missingPaper()
{
    PrinterDescription onlyA4 = laser();
    // Leaves A4 alone, so the slip on A5 at page 7 has no paper.
    onlyA4.papers.resize(1);
    RecordingPrintSystem system({onlyA4});
    WriteErrorLog("notas.lvr", "antes");
    // Stops one page before the slip, so its paper is not missed and the marker stays the last
    // message.
    QCOMPARE(print(system, [](RunParameters &run) { run.LastPage = 6; }), RunResult::Complete);
    QCOMPARE(LastErrorMessage(), QString("antes"));
    QCOMPARE(print(system, [](RunParameters &) {}), RunResult::Complete);
    QVERIFY2(LastErrorMessage().startsWith("Papel A5 nao existe na impressora Laser"), qPrintable(LastErrorMessage()));
    system.jobs.clear();

    auto script = std::make_unique<ScriptedMessages>();
    ScriptedMessages &told = *script;
    installMessages(std::move(script));
    const auto restored = qScopeGuard([] { installMessages(nullptr); });
    const auto ask = [](Host &host, const ProjectLayout &document, PrintSystem &on) {
        auto settings = confirmedPrintSettings(host, document.project, on);
        // Switched on after the settings are confirmed, so that the question about the paper is
        // the first thing a person is asked.
        host.run.ShowMessages = 1;
        return settings;
    };
    told.answers = {Answer::No};
    QCOMPARE(print(
                 system, [](RunParameters &) {}, ask),
             RunResult::Incomplete);
    QVERIFY2(told.said.value(0).contains("papel A5"), qPrintable(told.said.join('|')));
    QVERIFY(system.jobs.empty());

    // Up to 210 x 300 mm the printer now takes sizes of its own, so A5 (paper 11) is no longer
    // missing although its list does not have it.
    onlyA4.smallestCustom = {500, 500};
    onlyA4.largestCustom = {2100, 3000};
    PrinterMode mode;
    mode.paper = 11;
    // The colons are needed because the test of the same name hides the function.
    QVERIFY(::missingPaper(onlyA4, mode).isEmpty());
    mode.paper = 256;
    // 250 mm is wider than the 210 allowed. Turned it would fit, but the size is judged as it is
    // given.
    mode.customTenths = {2500, 1000};
    QCOMPARE(::missingPaper(onlyA4, mode), QString("250 x 100 mm"));
}

void PrintJobTest::missingPrinter_data()
{
    QTest::addColumn<int>("asked"); // how often the printers are asked for until it is gone
    QTest::addColumn<QString>("told");
    // The three rows move the moment of leaving along the print: before the settings, after them,
    // and at the first job. Each has a message of its own.
    QTest::newRow("never there") << 0 << "Impressora Laser nao foi localizada";
    QTest::newRow("gone when the dialog closes") << 1 << "Nao foi possivel alocar a Impressora Selecionada";
    QTest::newRow("gone when the job begins") << 2 << "Erro de Impressao: A impressora não existe";
}

void PrintJobTest::missingPrinter()
{
    struct Leaving : RecordingPrintSystem
    {
        explicit Leaving(int times) : RecordingPrintSystem({laser()}), left(times) {}
        std::vector<PrinterDescription> printers() override
        {
            // Counts down with each question, so with 1 the printer is there the first time and
            // gone the second.
            return left-- > 0 ? RecordingPrintSystem::printers() : std::vector<PrinterDescription>();
        }
        // Fails in each row, but only the last one gets this far; its text then follows Erro de
        // Impressao in the message.
        Result<int> createJob(const PrintTicket &) override { return Error{"A impressora não existe"}; }
        int left;
    };
    QFETCH(int, asked);
    Leaving system(asked);
    QCOMPARE(print(system, [](RunParameters &run) { run.PrinterName = "Laser"; }), RunResult::Incomplete);
    QTEST(LastErrorMessage(), "told");
    QVERIFY(system.jobs.empty());
}

QTEST_MAIN(PrintJobTest)
#include "printjob_test.moc"
