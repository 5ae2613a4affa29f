#include "drivers/pclstream.h"
#include "ghostpcl.h"
#include "output/printjob.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "store/projecttext.h"

#include <QRegularExpression>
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
    void printersWithoutPcl();

private:
    using Wishes = std::function<void(RunParameters &)>;
    struct Printed
    {
        RunResult result = RunResult::Incomplete;
        QList<QImage> designed; // what the printer can reach of each page, drawn whole
    };
    Printed print(RecordingPrintSystem &system, const Wishes &wishes = {});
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
const char Data[] = "@BEGIN_PAGE NOTA\r\nAna\r\n12.50\r\n@END_PAGE\r\n@BEGIN_PAGE ANEXO\r\n1\r\n@END_PAGE\r\n"
                    "@BEGIN_PAGE ETIQUETAS\r\n@BEGIN_RECORD 1\r\nEva\r\n@END_RECORD\r\n"
                    "@BEGIN_RECORD 2\r\nRui\r\n@END_RECORD\r\n@END_PAGE\r\n";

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

OverlayJobTest::Printed OverlayJobTest::print(RecordingPrintSystem &system, const Wishes &wishes)
{
    Host host;
    host.run.ShowMessages = 0;
    host.run.RunMode = 1;
    host.run.ObjectsMode = 2;
    host.steps.StepLogLevel = host.steps.JobNumber = host.run.OffsetX = -1;
    host.run.ProjectFile = "notas.lvr";
    host.run.DataFile = home.filePath("dados.txt");
    if (wishes)
        wishes(host.run);
    ProjectSession session(host);
    if (!openProjectText(session, home.filePath("notas")))
        return {};
    deriveJobSettings(host, session.content());
    DocumentRun document(session);
    if (!document.StartRun())
        return {};
    Printed printed;
    for (int page = 0; page < document.pageCount(); ++page) {
        const bool landscape = document.layout().pages[document.index()[page].Page].page.x.orientation == 2;
        const QRect area = PclSheet{.tenths = {2100, 2970}, .landscape = landscape}.area(300);
        QImage dots = blankDots(area.size());
        ImageCanvas canvas(dots, 300);
        PageView view;
        view.dpiX = view.dpiY = 300;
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
    QCOMPARE(system.jobs.size(), 1u);
    QCOMPARE(system.jobs[0].ticket.copies, 1);
    const QList<QImage> pages = printedPcl(system.jobs[0].document, 300);
    QCOMPARE(pages.size(), 4);
    QCOMPARE(printed.designed.size(), 4);
    for (int page = 0; page < 4; ++page) {
        const bool landscape = page == 2;
        const PclSheet sheet{.tenths = {2100, 2970}, .landscape = landscape};
        const QImage upright = landscape ? pages[page].transformed(QTransform().rotate(90)) : pages[page];
        const QRect area = sheet.area(300);
        const QImage &wanted = printed.designed[page];
        int different = 0;
        for (int y = 0; y < upright.height() && y < wanted.height(); ++y) // a sheet may be a dot shorter
            for (int x = 0; x < wanted.width(); ++x)
                different += qGray(upright.pixel(x + area.x(), y)) != qGray(wanted.pixel(x, y));
        QVERIFY2(different == 0, qPrintable(QString("page %1: %2 dots").arg(page + 1).arg(different)));
    }
}

void OverlayJobTest::sheets_data()
{
    QTest::addColumn<Wishes>("wishes");
    QTest::addColumn<QStringList>("expected"); // paper, orientation, tray and sides, each time they change
    QTest::newRow("the annex has a tray of its own")
        << Wishes([](RunParameters &) {}) << QStringList{"26a0o7h0E", "26a1o4h0E", "26a0o4h0E"};
    QTest::newRow("two trays by turns, both sides, three copies") << Wishes([](RunParameters &run) {
        run.Duplex = 2;
        run.Copies = 3;
        run.Interleave = 0;
        run.Bin1 = 1;
        run.Bin2 = 2;
        run.InterleaveCount = 2;
    }) << QStringList{"3X", "26a0o1h1s0E", "26a1o4h1s0E", "26a0o4h1s0E"};
}

void OverlayJobTest::sheets()
{
    QFETCH(Wishes, wishes);
    QFETCH(QStringList, expected);
    RecordingPrintSystem system({laser()});
    QCOMPARE(print(system, wishes).result, RunResult::Complete);
    QCOMPARE(system.jobs.size(), 1u);
    static const QRegularExpression command("\x1B&l([^\x1B]*?[A-Z])");
    QStringList found;
    for (auto each = command.globalMatch(QString::fromLatin1(system.jobs[0].document)); each.hasNext();)
        found += each.next().captured(1);
    QCOMPARE(found, expected);
}

void OverlayJobTest::printersWithoutPcl()
{
    RecordingPrintSystem system({laser(false)});
    QCOMPARE(print(system).result, RunResult::Complete);
    QVERIFY(!system.jobs.empty());
    for (const RecordingPrintSystem::Job &job : system.jobs)
        QVERIFY(job.document.startsWith("%PDF"));
}

QTEST_MAIN(OverlayJobTest)
#include "overlayjob_test.moc"
