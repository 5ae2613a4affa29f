/*
 * Prints a small project as PCL with its fixed parts kept by the printer, and checks the bytes
 * that leave. The print helper first draws each page whole into an image and then prints the same
 * run, so the rendered job can be compared with the design dot by dot. Other tests read the sheet
 * commands out of a job, bring about a print as PDF, or look at the log when something is cut at
 * the edges. The last test sends its jobs through a real print service started for it.
 */
#include "drivers/pclstream.h"
#include "folders.h"
#include "ghostpcl.h"
#include "output/printjob.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "store/projecttext.h"

#include <QRegularExpression>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>

// Documents whose fixed parts a printer keeps.
class OverlayJobTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void pagesAsTheyAreDesigned();
    void sheets_data();
    void sheets();
    void wholePages_data();
    void wholePages();
    void cutPagesAreTold();
    void arrivesAtThePrinter();

private:
    using Wishes = std::function<void(RunParameters &)>;
    struct Printed
    {
        // Stays so when the project or the run cannot be started; designed is then empty.
        RunResult result = RunResult::Incomplete;
        QList<QImage> designed; // what the printer can reach of each page, drawn whole
    };
    Printed print(PrintSystem &system, const Wishes &wishes = {});
    QTemporaryDir home;
};

namespace {

const char Project[] = "project NOTAS\n    paper = A4\n    DIRRET = 0201=0002\n"
                       "page NOTA\n    VIAS = 2\n    MOLDURA = S\n    margins = 15mm 15mm 15mm 15mm\n"
                       "field NOME String 30\nfield TOTAL Float 12.2\n"
                       "Box 20mm,20mm 120mmx20mm\n    BRUSHSTYLE = 0\n    BRUSHCOLOR = #204060\n"
                       "Label 22mm,22mm 40mmx6mm Nome\n    FONTCOLOR = #C0E0FF\n"
                       "Edit 22mm,30mm 60mmx6mm NOME\n    FONTCOLOR = #FFFFFF\n"
                       "Edit 80mm,30mm 50mmx6mm TOTAL\n    FONTCOLOR = #F0C040\n"
                       "Edit 20mm,50mm 60mmx6mm NOME\n    FONTTRANSPARENT = N\n    FONTFILLCOLOR = #C0C0C0\n"
                       "page ANEXO\n    ROTATION = 90\nfield CONTA String 20\n"
                       "Box 20mm,20mm 200mmx50mm\nEdit 22mm,22mm 80mmx6mm CONTA\n"
                       "page ETIQUETAS\n    cells = 2x3\n    IMPLINES = S\n    margins = 10mm 10mm 10mm 10mm\n"
                       "field CLIENTE String 20\nBox 20mm,20mm 60mmx20mm\nEdit 22mm,22mm 50mmx6mm CLIENTE\n";
// NOTA comes in two copies, so these data make four pages: NOTA twice, ANEXO across, and one sheet
// of labels on which two of the six cells are filled.
const char Data[] = "@BEGIN_PAGE NOTA\r\nAna\r\n12.50\r\n@END_PAGE\r\n@BEGIN_PAGE ANEXO\r\n1\r\n@END_PAGE\r\n"
                    "@BEGIN_PAGE ETIQUETAS\r\n@BEGIN_RECORD 1\r\nEva\r\n@END_RECORD\r\n"
                    "@BEGIN_RECORD 2\r\nRui\r\n@END_RECORD\r\n@END_PAGE\r\n";

// 300 dpi is the only resolution offered, since the designs are drawn and the jobs rendered with
// it.
PrinterDescription laser(bool takesPcl = true)
{
    PrinterDescription printer;
    printer.name = printer.driver = "Laser";
    printer.isDefault = printer.duplex = true;
    printer.takesPcl = takesPcl;
    printer.papers = standardPapers();
    printer.resolutions = {300};
    printer.trays = {{1, "Superior", {}}, {2, "Inferior", {}}, {7, "Automática", {}}};
    return printer;
}

} // namespace

void OverlayJobTest::initTestCase()
{
    setProgramFolder(home.path());
    setProgramName("lvrun.exe");
    QVERIFY(QDir(home.path()).mkpath("notas"));
    QVERIFY(replaceFile(home.filePath("notas/project.txt"), Project));
    QVERIFY(replaceFile(home.filePath("dados.txt"), Data));
}

OverlayJobTest::Printed OverlayJobTest::print(PrintSystem &system, const Wishes &wishes)
{
    Host host;
    host.run.ShowMessages = 0;
    host.run.RunMode = 1;
    host.run.ObjectsMode = 2;
    host.steps.StepLogLevel = host.steps.JobNumber = host.run.OffsetX = -1;
    host.run.ProjectFile = "notas.lvr";
    host.run.DataFile = home.filePath("dados.txt");
    // Wishes come after the defaults so that they win, and before the session is opened.
    if (wishes)
        wishes(host.run);
    ProjectSession session(host);
    if (!openProjectText(session, home.filePath("notas")))
        return {};
    // Reads the content of the project, so it cannot come before the project is open.
    deriveJobSettings(host, session.content());
    DocumentRun document(session);
    if (!document.StartRun())
        return {};
    Printed printed;
    for (int page = 0; page < document.pageCount(); ++page) {
        const bool landscape = document.layout().pages[document.index()[page].Page].page.x.orientation == 2;
        // A4 in tenths of a millimetre. The area is the part of the sheet that PCL reaches, in
        // dots, and the image gets exactly its size.
        const QRect area = PclSheet{.tenths = {2100, 2970}, .landscape = landscape}.area(300);
        QImage dots = blankDots(area.size());
        ImageCanvas canvas(dots, 300);
        PageView view;
        view.dpiX = view.dpiY = 300;
        // Shifts the drawing by the corner of the area, so that dot 0,0 of the image is the first
        // one the printer can reach.
        view.margins = area.topLeft();
        view.toPrinter = true;
        if (!document.painter().DrawPage(page, view, canvas))
            return {};
        printed.designed += dots;
    }
    printed.result = printDocument(document, session, system);
    return printed;
}

// Also light texts on dark ground, and the empty labels of a sheet.
void OverlayJobTest::pagesAsTheyAreDesigned()
{
    RecordingPrintSystem system({laser()});
    const Printed printed = print(system);
    QCOMPARE(printed.result, RunResult::Complete);
    // All four pages share one job although tray and orientation change on the way. The two copies
    // of NOTA are pages of that job, so the ticket asks for a single copy.
    QCOMPARE(system.jobs.size(), 1u);
    QCOMPARE(system.jobs[0].ticket.copies, 1);
    const QList<QImage> pages = printedPcl(system.jobs[0].document, 300);
    QCOMPARE(pages.size(), 4);
    QCOMPARE(printed.designed.size(), 4);
    for (int page = 0; page < 4; ++page) {
        const bool landscape = page == 2;
        const PclSheet sheet{.tenths = {2100, 2970}, .landscape = landscape};
        // The annex comes out of the rendering lying on its side; a quarter turn brings it back to
        // the way it was drawn.
        const QImage upright = landscape ? pages[page].transformed(QTransform().rotate(90)) : pages[page];
        // The design holds the area alone and the rendering the full width of the sheet, hence the
        // shift by area.x() when the dots are compared.
        const QRect area = sheet.area(300);
        const QImage &wanted = printed.designed[page];
        int different = 0;
        for (int y = 0; y < upright.height() && y < wanted.height(); ++y) // a sheet may be a dot shorter
            for (int x = 0; x < wanted.width(); ++x)
                different += qGray(upright.pixel(x + area.x(), y)) != qGray(wanted.pixel(x, y));
        // Not a single dot may differ; the count is only there to tell how far off a page is.
        QVERIFY2(different == 0, qPrintable(QString("page %1: %2 dots").arg(page + 1).arg(different)));
    }
}

void OverlayJobTest::sheets_data()
{
    QTest::addColumn<Wishes>("wishes");
    QTest::addColumn<QStringList>("expected"); // paper, orientation, tray and sides, each time they change
    // The first page sets A4 (26a), upright (0o) and tray 7 (7h), and the second changes nothing.
    // The annex goes across (1o) from tray 2, which is 4h in PCL, and the labels return to upright
    // and tray 7.
    QTest::newRow("the annex has a tray of its own")
        << Wishes([](RunParameters &) {}) << QStringList{"26a0o7h0E", "1o4h0E", "0o7h0E"};
    // 3X asks for the copies once, at the start. Pages 1 and 2 come from tray 1 (1h) on both sides
    // (1s), pages 3 and 4 from tray 2 (4h); page 4 therefore only turns upright again.
    QTest::newRow("two trays by turns, both sides, three copies") << Wishes([](RunParameters &run) {
        run.Duplex = 2;
        run.Copies = 3;
        run.Interleave = true;
        run.Bin1 = 1;
        run.Bin2 = 2;
        run.InterleaveCount = 2;
    }) << QStringList{"3X", "26a0o1h1s0E", "1o4h0E", "0o0E"};
}

void OverlayJobTest::sheets()
{
    QFETCH(Wishes, wishes);
    QFETCH(QStringList, expected);
    PrinterDescription withoutDriver = laser(); // nobody knows its trays
    withoutDriver.isRaw = true;
    withoutDriver.trays.clear();
    // A raw queue without a list of trays must get the very same commands as the printer with a
    // driver.
    for (const PrinterDescription &printer : {laser(), withoutDriver}) {
        RecordingPrintSystem system({printer});
        QCOMPARE(print(system, wishes).result, RunResult::Complete);
        QCOMPARE(system.jobs.size(), 1u);
        // Chained PCL commands go on in small letters and end with a capital, so the match stops
        // at the first capital: after the escape, &l26a0o7h0E yields 26a0o7h0E.
        static const QRegularExpression command("\x1B&l([^\x1B]*?[A-Z])");
        QStringList found;
        for (auto each = command.globalMatch(QString::fromLatin1(system.jobs[0].document)); each.hasNext();)
            found += each.next().captured(1);
        QCOMPARE(found, expected);
    }
}

void OverlayJobTest::wholePages_data()
{
    QTest::addColumn<bool>("takesPcl");
    QTest::addColumn<QByteArray>("extra");
    QTest::addColumn<int>("offset");
    QTest::newRow("a printer without PCL") << false << QByteArray() << 0;
    QTest::newRow("a line where PCL prints nothing") << true << QByteArray("Line 5mm,100mm 50mmx1\n") << 0;
    // The project is unchanged here; the offset alone pushes its boxes, which begin at 20 mm, over
    // the edge of what PCL reaches.
    QTest::newRow("a box that is moved there") << true << QByteArray() << -150;
}

void OverlayJobTest::wholePages()
{
    QFETCH(bool, takesPcl);
    QFETCH(QByteArray, extra);
    QFETCH(int, offset);
    // What is appended belongs to the last page of the project, ETIQUETAS.
    QVERIFY(replaceFile(home.filePath("notas/project.txt"), Project + extra));
    RecordingPrintSystem system({laser(takesPcl)});
    const Wishes moved = [offset](RunParameters &run) { run.OffsetX = offset; };
    QCOMPARE(print(system, moved).result, RunResult::Complete);
    QVERIFY(!system.jobs.empty());
    // One part out of reach on one page is enough: the whole print goes out as PDF, not just that
    // page.
    for (const RecordingPrintSystem::Job &job : system.jobs)
        QVERIFY(job.document.startsWith("%PDF"));
    // The other tests read the same file, so the plain project is put back.
    QVERIFY(replaceFile(home.filePath("notas/project.txt"), Project));
}

// A queue without a driver has nobody who would print the pages whole.
void OverlayJobTest::cutPagesAreTold()
{
    PrinterDescription queue = laser();
    queue.isRaw = true;
    RecordingPrintSystem system({queue});
    // A marker: if it is still the last message after a print, that print logged nothing.
    WriteErrorLog("notas.lvr", "antes");
    QCOMPARE(print(system).result, RunResult::Complete);
    QCOMPARE(LastErrorMessage(), QString("antes"));
    // The shift that turns the print into PDF for a printer with a driver. Here the job goes out
    // with its edges cut, and the log names the pages concerned; ANEXO is not among them.
    QCOMPARE(print(system, [](RunParameters &run) { run.OffsetX = -150; }).result, RunResult::Complete);
    QCOMPARE(LastErrorMessage(), QString("PCL5 Overlay corta 6 mm das bordas laterais: NOTA, ETIQUETAS"));
    // Without the overlay mode the queue still gets its job, but the log advises that mode.
    QCOMPARE(print(system, [](RunParameters &run) { run.ObjectsMode = 0; }).result, RunResult::Complete);
    QVERIFY(LastErrorMessage().endsWith("use PCL5 Overlay"));
}

void OverlayJobTest::arrivesAtThePrinter()
{
    const QString folder = home.filePath("cups"), script = SOURCE_FOLDER "/tests/support/cups.sh";
    QVERIFY(runProgram("bash", {script, "start", folder}));
    // Stops the service also when one of the checks below ends the test early.
    const auto stopped = qScopeGuard([&] { (void)runProgram("bash", {script, "stop", folder}); });
    // The CUPS library reads this variable, and so does lpadmin, which inherits it; it has to be
    // set before either of them looks for a server.
    qputenv("CUPS_SERVER", QFile::encodeName(folder + "/cups.sock"));
    QByteArray driver = *readFile(folder + "/laser.ppd");
    // CMD in the device ID lists the languages a printer understands. This driver names both PCL
    // and PCLXL.
    driver.replace("*PSVersion", "*1284DeviceID: \"MFG:Test;CMD:PJL,PCL,PCLXL;\"\n*PSVersion");
    QVERIFY(replaceFile(folder + "/pcl.ppd", driver));
    // Leaves PCLXL alone in the list. It is another language in spite of its name, so the queue Xl
    // must not count as one that takes PCL.
    driver.replace("PCL,PCLXL", "PCLXL");
    QVERIFY(replaceFile(folder + "/xl.ppd", driver));
    // Each list is the name of a queue and then its driver option. The name has to follow -p at
    // once, and -E enables the queue only when it stands after -p. Results are dropped because the
    // names checked below show which queues exist.
    for (const QStringList &queue :
         {QStringList{"Pcl", "-P", folder + "/pcl.ppd"}, {"Xl", "-P", folder + "/xl.ppd"}, {"Crua", "-m", "raw"}})
        (void)runProgram("/usr/sbin/lpadmin",
                         QStringList{"-p"} + queue.first(1) + QStringList{"-v", "keep:/job", "-E"} + queue.sliced(1));
    PrintSystem &system = printSystem();
    QStringList withPcl;
    for (const PrinterDescription &printer : system.printers())
        if (printer.takesPcl)
            withPcl += printer.name;
    // The raw queue counts as well, as it passes on whatever it is given.
    QCOMPARE(withPcl, QStringList({"Crua", "Pcl"}));

    QCOMPARE(print(system, [](RunParameters &run) { run.PrinterName = "Pcl"; }).result, RunResult::Complete);
    // The name ends in .pdf whatever the job contains; this one is read as PCL.
    const QString job = folder + "/jobs/1.pdf";
    // Another process writes the file, so it may appear some time after print has returned.
    QTRY_VERIFY_WITH_TIMEOUT(QFile::exists(job), 20000);
    QCOMPARE(printedPcl(*readFile(job), 300).size(), 4);

    const auto onBothSides = [](RunParameters &run) {
        run.PrinterName = "Crua";
        run.Duplex = 2;
    };
    QCOMPARE(print(system, onBothSides).result, RunResult::Complete);
    const QString rawJob = folder + "/jobs/2.pdf";
    QTRY_VERIFY_WITH_TIMEOUT(QFile::exists(rawJob), 20000);
    // 1s asks for both sides. A queue without a driver can learn that only from the bytes of the
    // job.
    QVERIFY(readFile(rawJob)->contains("1s0E"));
}

QTEST_MAIN(OverlayJobTest)
#include "overlayjob_test.moc"
