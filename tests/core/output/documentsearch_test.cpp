#include "output/pagemarks.h"
#include "output/pagesearch.h"
#include "output/saveas.h"
#include "output/textsearch.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QTest>

// What a preview does to find its way in a document.
class DocumentSearchTest : public QObject
{
    Q_OBJECT

    QTemporaryDir home;
    Host host;
    std::unique_ptr<ProjectSession> session;
    std::unique_ptr<DocumentRun> document;

    void open(const QString &project, const QString &data)
    {
        QVERIFY(QDir(home.path()).mkpath("p"));
        QVERIFY(replaceFile(home.filePath("p/project.txt"), project.toUtf8()));
        QVERIFY(replaceFile(home.filePath("dados.txt"), toAnsi(withCrLf(data))));
        document.reset();
        session = std::make_unique<ProjectSession>(host);
        QVERIFY(openProjectText(*session, home.filePath("p")));
        host.run.ShowMessages = 0;
        host.job.DataFileName = home.filePath("dados.txt");
        document = std::make_unique<DocumentRun>(*session);
        QVERIFY(document->StartRun());
    }

private slots:
    void initTestCase()
    {
        setProgramFolder(home.path());
        setProgramName("lvrun.exe");
    }
    void cleanupTestCase()
    {
        document.reset();
        session.reset();
    }

    void conditions_data()
    {
        QTest::addColumn<int>("field");
        QTest::addColumn<int>("sign");
        QTest::addColumn<QString>("wanted");
        QTest::addColumn<QString>("lines");
        const auto row = [](const char *name, int field, PageCondition::Sign sign, const char *wanted,
                            const char *lines) { QTest::newRow(name) << field << int(sign) << wanted << lines; };
        using enum PageCondition::Sign;
        row("anywhere in the data", -1, In, "ção", "00003");
        row("an empty text is nowhere", -1, In, " ", "");
        row("key", 0, Equal, "ana", "00001 - ANA");
        row("any key of the page", 0, Equal, "k2", "00003 - K2");
        row("part of a text", 2, In, "rua", "00001 - RUA A,00003 - RUA DA AÇÃO");
        row("another text", 2, Different, "Rua A", "00003 - RUA DA AÇÃO");
        row("number", 3, GreaterOrEqual, "-2.5", "00001 - 10.00,00003 - -2.50");
        row("number below", 3, Less, "0", "00003 - -2.50");
        row("date", 4, Greater, "2024-12-31", "00003 - 01012025"); // page 1 has none
    }

    // The second page of each is a copy, which is never listed.
    void conditions()
    {
        QFETCH(int, field);
        QFETCH(int, sign);
        QFETCH(QString, wanted);
        open("project T\npage P\n    VIAS = 2\nfield NOME String 10\n    CONSISTFUNC = PK\n"
             "field COD String 5\n    CONSISTFUNC = AK1\nfield RUA String 20\nfield VALOR Float 10.2\n"
             "field DATA Date 8\nfield OBS Memo 20x2\nfield FIM String 5\npage OUTRA\nfield X String 20\n",
             "@BEGIN_PAGE P\nAna\nk1\nRua A\n10,00\n\num\ndois\nx\n@END_PAGE\n"
             "@BEGIN_PAGE P\nk2\nk2\n@@T,1,1,1,aqui\nRua da ação\n-2,5\n2025-01-01\num\ndois\nx\n@END_PAGE\n"
             "@BEGIN_PAGE OUTRA\nação Rua\n@END_PAGE\n");
        PageCondition condition{.field = field, .sign = PageCondition::Sign(sign), .text = wanted};
        condition.number = wanted.toDouble();
        condition.date = QDate::fromString(wanted, Qt::ISODate);
        QStringList lines;
        const auto found = findPages(*document, condition, [](int, int) { return true; });
        QVERIFY(found);
        for (const PageMatch &match : found->pages)
            lines += match.line();
        QTEST(lines.join(','), "lines");
        QVERIFY(findPages(*document, condition, [](int, int) { return false; })->pages.isEmpty());
    }

    void plainPages()
    {
        open("project T\n    TYPEPROJECT = T\npage P\n    cells = 2x1\nfield A String 9\nfield M Memo 9x2\nfield B "
             "String 9\n",
             "a1\nm\nb2\nb1\na2\nm\nm\nb2\na3\nb2\nm\nb3\na4\nm\nm\nb4\n");
        const PageCondition condition{.field = 2, .sign = PageCondition::Equal, .text = "b2"};
        const auto found = findPages(*document, condition, [](int, int) { return true; })->pages;
        QCOMPARE(found.size(), 1); // its second label; the other texts are no values of the field
        QCOMPARE(found[0].page, 0);

        // As the page shows them: bold by a second print, and with blanks for a tab.
        open("project T\n    TYPEPROJECT = T\npage P\nfield A String 9\n", "x\n");
        QVERIFY(replaceFile(home.filePath("dados.txt"), "Ana\rAna\r\nR\tB\r\n"));
        QVERIFY(document->StartRun());
        for (const char *text : {"Ana", "R       B"}) {
            const PageCondition equal{.field = 0, .sign = PageCondition::Equal, .text = text};
            QCOMPARE(findPages(*document, equal, [](int, int) { return true; })->pages.size(), 1);
        }
    }

    void texts()
    {
        QString data;
        for (int page = 0; page < 500; ++page)
            data += QString("@BEGIN_PAGE P\n%1\n@END_PAGE\n").arg(page % 200 == 199 ? "Alvo" : "alvoroço nada");
        open("project T\npage P\nfield NOME String 20\nEdit 0,0 200x20 NOME\nLabel 0,30 200x20 Formulário\n", data);
        const auto always = [](int) { return true; };
        const TextQuery whole{.text = "ALVO", .wholeWords = true};
        QCOMPARE(*findText(*document, whole, 0, always), 199);
        QCOMPARE(*findText(*document, whole, 200, always), 399);
        QCOMPARE(*findText(*document, whole, 400, always), -1);
        QCOMPARE(*findText(*document, {.text = "ALVO", .matchCase = true}, 0, always), -1);
        QCOMPARE(*findText(*document, {.text = "formul"}, 0, always), -1);
        QCOMPARE(*findText(*document, {.text = "formul", .variableOnly = false}, 7, always), 7);
        QVERIFY(findText(*document, {.text = "nada de nada"}, 0, [](int) { return false; }).error().silent);

        PagePainter painter = document->painter();
        whole.applyTo(painter.render);
        QImage image(800, 400, QImage::Format_RGB32);
        ImageCanvas canvas(image, 96);
        PageView view;
        view.dpiX = view.dpiY = 96;
        const auto drawn = painter.DrawPage(199, view, canvas);
        QVERIFY(drawn && drawn->searchHits.size() == 1);

        // Nothing was found in data that can't be read: that is no answer.
        QFile file(home.filePath("dados.txt"));
        QVERIFY(file.open(QIODevice::Append) && file.write("x") == 1);
        file.close();
        QVERIFY(!findText(*document, whole, 0, always));
        QVERIFY(!findPages(*document, {.field = 0}, [](int, int) { return true; }));
    }

    void marks()
    {
        PageMarks marks;
        const QRect first(10, 10, 100, 20), second(10, 50, 100, 20), third(10, 90, 100, 20);
        const QRect early(20, 12, 30, 16), late(20, 52, 30, 16), later(70, 52, 20, 16);
        marks.setPage({first, second, third}, {early, late, later});
        marks.markRegionAt({15, 55});
        QCOMPARE(marks.region(), second);
        QVERIFY(marks.markNextHit()); // from the marked region on
        QCOMPARE(marks.hit(), late);
        QVERIFY(marks.markNextHit());
        QCOMPARE(marks.hit(), later);
        QCOMPARE(marks.region(), second);
        QVERIFY(!marks.markNextHit());
        QVERIFY(marks.markNextRegion());
        QCOMPARE(marks.region(), third);
        QVERIFY(marks.hit().isNull());
        QVERIFY(!marks.markNextRegion());
        QCOMPARE(marks.region(), third);
        marks.markRegionAt({500, 500});
        QVERIFY(marks.region().isNull());
        QVERIFY(marks.markPreviousRegion());
        QCOMPARE(marks.region(), third);
        marks.setPage({}, {early});
        QVERIFY(!marks.markNextRegion() && !marks.markPreviousRegion());
        QVERIFY(marks.markNextHit());
        QCOMPARE(marks.hit(), early);
    }

    void saveAs()
    {
        const QString archive = home.filePath("doc.qdx"), copy = home.filePath("copia.qdx");
        QVERIFY(replaceFile(archive, "PK"));
        QCOMPARE(proposedCopy(archive, home.path()), home.filePath("bk_doc.qdx"));
        QVERIFY(saveDocumentAs(archive, copy));
        QCOMPARE(*readFile(copy), QByteArray("PK"));
        QVERIFY(!saveDocumentAs(archive, home.filePath("DOC.qdx")));
        QVERIFY(QFile::link(archive, home.filePath("atalho.qdx")));
        QVERIFY(!saveDocumentAs(archive, home.filePath("atalho.qdx")));
        QVERIFY(!saveDocumentAs(archive, home.filePath("falta/x.qdx")));
    }
};

QTEST_MAIN(DocumentSearchTest)
#include "documentsearch_test.moc"
