#include "output/sheetformat.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/paths.h"
#include "store/columns.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QTest>

// Two pages on one larger sheet.
class SheetFormatTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void pairs_data();
    void pairs();
    void refusals_data();
    void refusals();
    void looksLikeItsPages_data();
    void looksLikeItsPages();
    void differentPagesSideBySide();
    void theRuntimeWritesTheDocument_data();
    void theRuntimeWritesTheDocument();

private:
    void writeProject(const QString &text) { QVERIFY(replaceFile(home.filePath("p/project.txt"), toBytes(text))); }
    static QByteArray toBytes(const QString &text) { return text.toUtf8(); }
    QTemporaryDir home;
};

namespace {

struct Opened
{
    Opened(const QString &dataFile, const std::function<Result<>(ProjectSession &)> &open)
    {
        host.run.ShowMessages = 0;
        host.steps.StepLogLevel = host.steps.JobNumber = -1;
        if (!open(session))
            return;
        host.run.DataFile = host.job.DataFileName = dataFile;
        document = std::make_unique<DocumentRun>(session);
        isLoaded = document->StartRun();
    }

    QImage picture(int page)
    {
        const PageGeometry &size = document->layout().pages[document->index()[page].Page].page.x;
        QImage image(size.width * 2, size.height * 2, QImage::Format_RGB32);
        image.fill(Qt::white);
        PageView view;
        view.dpiX = view.dpiY = 192;
        ImageCanvas canvas(image, 192);
        if (!document->painter().DrawPage(page, view, canvas))
            return {};
        return image.convertToFormat(QImage::Format_Grayscale8);
    }

    Host host;
    ProjectSession session{host};
    std::unique_ptr<DocumentRun> document;
    bool isLoaded = false;
};

// How much ink one picture has where the other has none, a quarter of a millimetre away at most.
int strayDots(const QImage &a, const QImage &b)
{
    constexpr int Near = 2;
    int stray = 0;
    for (int y = Near; y + Near < qMin(a.height(), b.height()); ++y) {
        const uchar *line = a.constScanLine(y);
        for (int x = Near; x + Near < qMin(a.width(), b.width()); ++x) {
            if (line[x] > 100)
                continue;
            bool isNear = false;
            for (int dy = -Near; dy <= Near; ++dy)
                for (int dx = -Near; dx <= Near; ++dx)
                    isNear = isNear || b.constScanLine(y + dy)[x + dx] < 200;
            stray += !isNear;
        }
    }
    return stray;
}

} // namespace

void SheetFormatTest::initTestCase()
{
    setProgramFolder(home.path());
    setProgramName("lvrun.exe");
    QVERIFY(QDir(home.path()).mkpath("p"));
}

void SheetFormatTest::pairs_data()
{
    QTest::addColumn<int>("pages");
    QTest::addColumn<QString>("how"); // p in depth, d duplex, s swapped
    QTest::addColumn<QString>("sheets");
    QTest::newRow("one page") << 1 << "p"
                              << "1";
    QTest::newRow("stack") << 5 << "p"
                           << "1,4 2,5 3";
    QTest::newRow("stack, both sides, swapped") << 10 << "pds"
                                                << "1,7 8,2 3,9 10,4 5 -,6";
    QTest::newRow("stack, both sides") << 7 << "pd"
                                       << "1,6 2,7 3 4 5";
    QTest::newRow("neighbours") << 5 << ""
                                << "1,2 3,4 5";
    QTest::newRow("neighbours, both sides") << 6 << "d"
                                            << "1,3 2,4 5 6";
    QTest::newRow("neighbours, both sides, swapped") << 6 << "ds"
                                                     << "1,3 4,2 5 -,6";
}

void SheetFormatTest::pairs()
{
    QFETCH(int, pages);
    QFETCH(QString, how);
    QStringList found; // as the records lie
    for (const Sheet &sheet : sheetsOf(pages, {how.contains('p'), how.contains('d'), how.contains('s'), false})) {
        const QString first = QString::number(sheet.first + 1),
                      second = sheet.second < 0 ? QString() : QString::number(sheet.second + 1);
        if (sheet.swapped)
            found += (second.isEmpty() ? "-" : second) + ',' + first;
        else
            found += second.isEmpty() ? first : first + ',' + second;
    }
    QTEST(found.join(' '), "sheets");
}

void SheetFormatTest::refusals_data()
{
    QTest::addColumn<QString>("project");
    QTest::addColumn<QString>("reason");
    QTest::newRow("A4") << "paper = A4\npage P"
                        << "";
    QTest::newRow("A3") << "paper = A3\npage P"
                        << "Somente Formatos A4 e A5 podem ser exportados";
    QTest::newRow("a page on other paper") << "paper = A4\npage P\n    ROTATION = 11000"
                                           << "Somente Formatos A4 e A5 podem ser exportados";
    QTest::newRow("labels") << "paper = A4\npage P\n    cells = 1x2"
                            << "Projetos com páginas de múltiplos registros não podem ser exportados";
    QTest::newRow("copies") << "paper = A4\npage P\n    VIAS = 2"
                            << "Projetos com páginas de múltiplos vias não podem ser exportados";
    QTest::newRow("plain text") << "TYPEPROJECT = T\npage P"
                                << "Projetos do tipo Texto não podem ser exportados";
}

void SheetFormatTest::refusals()
{
    QFETCH(QString, project);
    writeProject("project X\n    " + project + "\n");
    QTEST(sheetFormatRefusal(*readProjectText(home.filePath("p"))), "reason");
}

void SheetFormatTest::looksLikeItsPages_data()
{
    QTest::addColumn<QString>("paper");
    QTest::addColumn<QString>("page");
    QTest::addColumn<bool>("across");
    const QString frame = "\n    MOLDURA = S\n    LINEHEIGHTM = 6\n    IMPLINES = S\n    margins = ";
    QTest::newRow("upright") << "A4" << frame + "20mm 10mm 8mm 12mm" << true;
    QTest::newRow("across") << "A5 landscape" << frame + "5mm 20mm 5mm 8mm" << false;
    QTest::newRow("turned page") << "A4" << frame + "10mm 10mm 10mm 10mm\n    ROTATION = 90" << false;
}

void SheetFormatTest::looksLikeItsPages()
{
    QFETCH(QString, paper);
    QFETCH(QString, page);
    QFETCH(bool, across);
    writeProject("project X\n    paper = " + paper + "\npage P" + page +
                 "\nfield NOME String 30\nfield OBS Memo 40x2\nEdit 25mm,25mm 80mmx10mm NOME\n    font = Arial 18\n"
                 "Memo 25mm,45mm 60mmx20mm OBS\nBox 22mm,80mm 100mmx20mm\nLabel 25mm,82mm 60mmx8mm Fixo\n");
    QByteArray data = "@COMMAND@ PRINT\r\n";
    for (const char *name : {"Ana", "Bia", "Caio"})
        data += "@BEGIN_PAGE P\r\n@BEGIN_RECORD 1\r\n" + QByteArray(name) +
                "\r\num\r\ndois\r\n@END_RECORD\r\n@END_PAGE\r\n";
    QVERIFY(replaceFile(home.filePath("dados.txt"), data));
    Opened source(home.filePath("dados.txt"),
                  [this](ProjectSession &session) { return openProjectText(session, home.filePath("p")); });
    QVERIFY(source.isLoaded);
    const SheetFormat format{.inDepth = false};
    const QString sheetData = home.filePath("folhas.txt"), project = home.filePath("folhas.lvr");
    QVERIFY(writeSheetData(*source.document, format, sheetData));
    QVERIFY(writeSheetProject(source.session, format, project));

    Opened sheets(sheetData, [&project](ProjectSession &session) {
        auto opened = session.UnpackProject(project, ArchiveKind::Run);
        return opened ? session.OpenProjectTables() : opened;
    });
    QVERIFY(sheets.isLoaded);
    QCOMPARE(sheets.document->pageCount(), 2);
    const QImage first = source.picture(0), second = source.picture(1), sheet = sheets.picture(0);
    const QPoint next = across ? QPoint(sheet.width() / 2, 0) : QPoint(0, sheet.height() / 2); // where it is cut
    QCOMPARE(strayDots(first, sheet), 0);
    QCOMPARE(strayDots(second, sheet.copy(QRect(next, second.size()))), 0);
    QCOMPARE(strayDots(sheet.copy(first.rect() & sheet.rect()), first), 0);
    QCOMPARE(strayDots(sheet.copy(QRect(next, second.size()) & sheet.rect()), second), 0);
    QCOMPARE(source.session.Project.integer(PROJECT::PAPERSIZE), paper == "A4" ? 9 : 11); // the open one is as it was
}

void SheetFormatTest::differentPagesSideBySide()
{
    writeProject("project X\n    paper = A4\npage P\nfield A String 9\nEdit 9,9 90x20 A\npage Q\nfield A String 9\n");
    QVERIFY(replaceFile(home.filePath("dados.txt"),
                        "@BEGIN_PAGE P\r\n1\r\n@END_PAGE\r\n@BEGIN_PAGE Q\r\n1\r\n@END_PAGE\r\n"));
    Opened source(home.filePath("dados.txt"),
                  [this](ProjectSession &session) { return openProjectText(session, home.filePath("p")); });
    QVERIFY(source.isLoaded);
    const auto written = writeSheetData(*source.document, {}, home.filePath("novo.txt"));
    QVERIFY(!written);
    QCOMPARE(written.error().text, "Internal Error: Erro de montagem em profundidade");
    QVERIFY(!QFile::exists(home.filePath("novo.txt")));
}

void SheetFormatTest::theRuntimeWritesTheDocument_data()
{
    QTest::addColumn<QByteArray>("runtime"); // in place of the program: its last argument names the target
    QTest::addColumn<QString>("told");
    QTest::addColumn<QByteArray>("target");
    QTest::newRow("whole") << QByteArray("test -s \"${4#-p}\" && cp \"${5#-d}\" \"${6#-t}\"")
                           << "Arquivo exportado com sucesso"
                           << QByteArray("@BEGIN_PAGE P\r\n@BEGIN_RECORD 1\r\n1\r\n@END_RECORD\r\n"
                                         "@BEGIN_RECORD 2\r\n2\r\n@END_RECORD\r\n@END_PAGE\r\n");
    QTest::newRow("an earlier document stays") << QByteArray("echo Disco cheio; exit 1")
                                               << "Internal Error: Não foi possível exportar documentos (3).\n"
                                                  "Disco cheio"
                                               << QByteArray("antes");
}

void SheetFormatTest::theRuntimeWritesTheDocument()
{
    QFETCH(QByteArray, runtime);
    const QString program = home.filePath("lvrun.exe"), target = home.filePath("folhas.qdx");
    QVERIFY(replaceFile(program, "#!/bin/sh\n" + runtime + "\n"));
    QVERIFY(QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    QVERIFY(replaceFile(target, "antes"));
    writeProject("project X\n    paper = A4\npage P\nfield A String 9\nEdit 9,9 90x20 A\n");
    QVERIFY(replaceFile(home.filePath("dados.txt"),
                        "@BEGIN_PAGE P\r\n1\r\n@END_PAGE\r\n@BEGIN_PAGE P\r\n2\r\n@END_PAGE\r\n"));
    Opened source(home.filePath("dados.txt"),
                  [this](ProjectSession &session) { return openProjectText(session, home.filePath("p")); });
    QVERIFY(source.isLoaded);
    auto *told = new ScriptedMessages;
    installMessages(std::unique_ptr<Messages>(told));
    source.host.run.ShowMessages = 1;
    const bool done = exportOnSheets(*source.document, source.session, {}, target);
    const QStringList said = told->said;
    installMessages(nullptr);
    QTEST(said.join('|'), "told");
    QTEST(*readFile(target), "target");
    QCOMPARE(done, said.first().endsWith("sucesso"));
    QCOMPARE(QDir(GetTempWorkFolder()).entryList({"LV_*"}), QStringList());
}

QTEST_MAIN(SheetFormatTest)
#include "sheetformat_test.moc"
