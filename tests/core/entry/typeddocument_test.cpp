#include "entry/samplelines.h"
#include "entry/typeddocument.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/text.h"
#include "store/projecttext.h"

#include <QFileInfo>
#include <QTemporaryDir>
#include <QTest>

#include <optional>

namespace {

const char Formatted[] = "project Teste\n"
                         "page NOTA\n"
                         "field NOME String 20\n sample = Ana\n"
                         "field OBS Memo 20x3\n sample = um\n | dois\n"
                         "field VALOR Float 10.2\n sample = 1.00\n OBRIGATORIO = N\n"
                         "Edit 20,40 300x16 NOME\n"
                         "page SELOS\n cells = 2x2\n"
                         "field RUA String 20\n sample = Rua A\n"
                         "field CEP String 8\n sample = 01000000\n"
                         "page CAPA\n ONLYFIRST = S\n"
                         "field TITULO String 20\n sample = Capa\n";

const char Plain[] = "project Teste\n TYPEPROJECT = T\n"
                     "page CAPA\n ONLYFIRST = S\nfield TITULO String 20\n sample = Capa\n"
                     "page SELOS\n cells = 2x1\nfield RUA String 20\n sample = r\nfield CEP String 8\n sample = c\n";

} // namespace

// Data files are written here with "|" for a line end.
class TypedDocumentTest : public QObject
{
    Q_OBJECT
private slots:
    void values_data();
    void values();
    void laterPages();
    void refused_data();
    void refused();
    void pages_data();
    void pages();
    void filledLabels_data();
    void filledLabels();
    void failedWrite();
    void places();
    void describedLines();

private:
    TypedDocument &open(const QByteArray &project, QByteArray data)
    {
        const QString folder = own.path();
        data.replace("|", "\r\n");
        if (!replaceFile(folder + "/project.txt", project) || !replaceFile(folder + "/data.txt", data))
            qFatal("The document can't be written");
        const auto content = readProjectText(folder);
        if (!content)
            qFatal("%s", qPrintable(content.error().text));
        document = std::make_unique<TypedDocument>(*content, folder, host);
        if (!document->open(folder + "/data.txt"))
            qFatal("The data file is wrong");
        return *document;
    }
    QByteArray data() const { return readFile(document->dataFile())->replace("\r\n", "|").replace('\f', '^'); }

    QTemporaryDir own;
    Host host;
    std::unique_ptr<TypedDocument> document;
};

void TypedDocumentTest::values_data()
{
    QTest::addColumn<QByteArray>("project");
    QTest::addColumn<QByteArray>("before");
    QTest::addColumn<int>("record");
    QTest::addColumn<int>("slot");
    QTest::addColumn<QString>("value");
    QTest::addColumn<QByteArray>("after");
    const auto row = [](const char *name, const char *project, const char *before, int record, int slot,
                        const char *value, const char *after) {
        QTest::newRow(name) << QByteArray(project) << QByteArray(before) << record << slot << QString::fromUtf8(value)
                            << QByteArray(after);
    };
    row("its own line alone", Formatted, "@BEGIN_PAGE NOTA|@@F Arial|  a |1||3|9|@END_PAGE|", 1, 0, "b",
        "@BEGIN_PAGE NOTA|@@F Arial|b|1||3|9|@END_PAGE|");
    row("a memo takes all its lines", Formatted, "@BEGIN_PAGE NOTA|a|1|2|3|9|@END_PAGE|", 1, 1, "x\r\ny",
        "@BEGIN_PAGE NOTA|a|x|y||9|@END_PAGE|");
    row("line ends of another system stay", Formatted, "@BEGIN_PAGE NOTA\na\n1\n2\n3\n9\n@END_PAGE\n", 1, 2, "5",
        "@BEGIN_PAGE NOTA\na\n1\n2\n3\n5\n@END_PAGE\n");
    row("lines that are missing are made", Formatted, "@BEGIN_PAGE NOTA|a|@END_PAGE|", 1, 2, "5",
        "@BEGIN_PAGE NOTA|a||||5|@END_PAGE|");
    row("a label between others", Formatted,
        "@BEGIN_PAGE SELOS|@BEGIN_RECORD 1|a|b|@END_RECORD|@BEGIN_RECORD 4|c|d|@END_RECORD|@END_PAGE|", 2, 1, "x",
        "@BEGIN_PAGE SELOS|@BEGIN_RECORD 1|a|b|@END_RECORD|@BEGIN_RECORD 2||x|@END_RECORD|"
        "@BEGIN_RECORD 4|c|d|@END_RECORD|@END_PAGE|");
    row("a command line for the runtime stays", Plain, "@COMMAND@ PRINT|t|a|b|c|d|", 1, 0, "x",
        "@COMMAND@ PRINT|x|a|b|c|d|");
    row("plain lines may look like markers", Plain, "t|a|b|c|d|", 1, 0, "@END_PAGE", "@END_PAGE|a|b|c|d|");
    row("a line that is printed over itself holds its text once", Plain, "t\rt|a|b|c|d|", 1, 0, "t", "t\rt|a|b|c|d|");
    row("an emptied page that a form feed ends stays a page", Plain, "t\fa|b|c|d|", 1, 0, "", "|a|b|c|d|");
}

void TypedDocumentTest::values()
{
    QFETCH(QByteArray, project);
    QFETCH(QByteArray, before);
    QFETCH(int, record);
    QFETCH(int, slot);
    QFETCH(QString, value);
    TypedDocument &typed = open(project.constData(), before);
    const auto done = typed.setValues(0, record, {{slot, value}});
    QVERIFY2(done, qPrintable(done ? QString() : done.error().text));
    QTEST(data(), "after");
    QCOMPARE(typed.value({0, record, slot}), value);
}

void TypedDocumentTest::laterPages()
{
    TypedDocument &typed =
        open("project Teste\n TYPEPROJECT = T\npage LISA\npage P\n VIAS = 2\nfield A String 5\n", "a|b|c|");
    const auto values = [](const TypedDocument &document) {
        QStringList all;
        for (int page = 0; page < document.pageCount(); ++page)
            if (document.layoutPage(page) == 1)
                all += document.value({page, 1, 0});
        return all;
    };
    QVERIFY(typed.setValues(3, 1, {{0, "longo"}})); // a page without lines stands at the same place
    QVERIFY(typed.setValues(1, 1, {{0, ""}}));
    QCOMPARE(values(typed), QStringList({"", "longo", "c"}));
    QVERIFY(typed.open(typed.dataFile()));
    QCOMPARE(values(typed), QStringList({"", "longo", "c"}));
}

void TypedDocumentTest::refused_data()
{
    QTest::addColumn<QByteArray>("project");
    QTest::addColumn<QString>("value");
    QTest::newRow("a drawing command") << QByteArray(Formatted) << "@@maria";
    QTest::newRow("the end of the page") << QByteArray(Formatted) << " @end_page";
    QTest::newRow("a letter that no file holds") << QByteArray(Formatted) << QString(QChar(0x416));
    QTest::newRow("too many lines") << QByteArray(Formatted) << "a\r\nb";
    QTest::newRow("more than a page may have") << QByteArray(Formatted) << QString(65600, u'x');
    QTest::newRow("a command line for the runtime") << QByteArray(Plain) << "x @command@";
}

void TypedDocumentTest::refused()
{
    QFETCH(QByteArray, project);
    QFETCH(QString, value);
    const QByteArray before = project == Formatted ? "@BEGIN_PAGE NOTA|a|1|2|3|9|@END_PAGE|" : "t|a|b|c|d|";
    TypedDocument &typed = open(project.constData(), before);
    const auto done = typed.setValues(0, 1, {{0, value}});
    QVERIFY(!done && !done.error().text.isEmpty());
    QCOMPARE(data(), before);
}

void TypedDocumentTest::pages_data()
{
    QTest::addColumn<QByteArray>("project");
    QTest::addColumn<QByteArray>("before");
    QTest::addColumn<QString>("change"); // "+1:0" inserts a page of kind 0 before page 1, "-1" deletes page 1
    QTest::addColumn<int>("page");
    QTest::addColumn<QByteArray>("after");
    const auto row = [](const char *name, const char *project, const char *before, const char *change, int page,
                        const char *after) {
        QTest::newRow(name) << QByteArray(project) << QByteArray(before) << QString(change) << page
                            << QByteArray(after);
    };
    const char one[] = "@BEGIN_PAGE NOTA|a|1|2|3|9|@END_PAGE|", two[] = "@BEGIN_PAGE CAPA|t|@END_PAGE|";
    const char fresh[] = "@BEGIN_PAGE NOTA|Ana|um|dois|||@END_PAGE|";
    row("a page with its defaults", Formatted, one, "+0:0", 0, (QByteArray(fresh) + one).constData());
    row("behind a last line without an end", Formatted, "@BEGIN_PAGE CAPA|t|@END_PAGE", "+1:0", 1,
        (QByteArray(two) + fresh).constData());
    row("a page that is printed once", Formatted, one, "+1:2", 1,
        (QByteArray(one) + "@BEGIN_PAGE CAPA|Capa|@END_PAGE|").constData());
    row("a page goes", Formatted, (QByteArray(one) + two).constData(), "-0", 0, two);
    row("the first plain document", Plain, "t|a|b|c|d|", "+0:0", 1, "t|r|c|r|c|a|b|c|d|");
    row("the next one", Plain, "t|a|b|c|d|e|f|g|h|", "+2:0", 2, "t|a|b|c|d|r|c|r|c|e|f|g|h|");
    row("behind a sheet that isn't full", Plain, "t|a|b|", "+2:0", 2, "t|a|b|^r|c|r|c|");
    row("the first document leaves what is printed once", Plain, "t|a|b|c|d|e|f|g|h|", "-1", 0, "t|e|f|g|h|");
    row("a later one", Plain, "t|a|b|c|d|e|f|g|h|", "-2", 0, "t|a|b|c|d|");
}

void TypedDocumentTest::pages()
{
    QFETCH(QByteArray, project);
    QFETCH(QByteArray, before);
    QFETCH(QString, change);
    TypedDocument &typed = open(project.constData(), before);
    const int at = change.mid(1, 1).toInt(), pages = typed.pageCount();
    if (change.startsWith(u'+')) {
        const auto inserted = typed.insertPage(at, change.mid(3).toInt());
        QVERIFY(inserted);
        QTEST(*inserted, "page");
        QCOMPARE(typed.pageCount(), pages + 1);
    } else {
        QVERIFY(typed.deletePage(at));
        QCOMPARE(typed.pageCount(), pages - 1);
        while (typed.pageCount() > (project == Plain ? 2 : 1))
            QVERIFY(typed.deletePage(typed.pageCount() - 1));
        QVERIFY(!typed.deletePage(0));
    }
    QTEST(data(), "after");
    for (int page = 0; page < typed.pageCount(); ++page)
        QVERIFY(typed.ParsePage(page));
}

void TypedDocumentTest::filledLabels_data()
{
    QTest::addColumn<QByteArray>("type");
    QTest::addColumn<QByteArray>("typed");
    QTest::addColumn<QByteArray>("printed"); // empty: as it was typed
    const auto sheet = [](const QList<QByteArray> &values) {
        QByteArray text = "@BEGIN_PAGE S|";
        for (qsizetype i = 0; i < values.size(); ++i)
            text += "@BEGIN_RECORD " + QByteArray::number(i + 1) + '|' + values[i] + "|RS|@END_RECORD|";
        return text + "@END_PAGE|";
    };
    const QByteArray full = sheet({"Ana", "Bia", "Eva"});
    QTest::newRow("labels behind the last one filled in")
        << QByteArray("F") << full + sheet({"XXXX", "Bia", "XXXX"}) << full + sheet({"XXXX", "Bia"});
    QTest::newRow("a sheet that nobody touched") << QByteArray("F") << sheet({"XXXX", "XXXX", "XXXX"}) << QByteArray();
    QTest::newRow("plain lines") << QByteArray("T") << QByteArray("Ana|RS|XXXX|RS|XXXX|RS|Bia|RS|Eva|RS|Rita|RS|")
                                 << QByteArray("Ana|RS|^Bia|RS|Eva|RS|Rita|RS|");
}

void TypedDocumentTest::filledLabels()
{
    QFETCH(QByteArray, type);
    QFETCH(QByteArray, typed);
    QFETCH(QByteArray, printed);
    TypedDocument &document = open("project Teste\n TYPEPROJECT = " + type +
                                       "\npage S\n cells = 3x1\n"
                                       "field NOME String 4\n sample = XXXX\nfield UF String 2\n sample = RS\n",
                                   typed);
    const QString target = own.filePath("impressos.txt");
    const auto written = document.writeFilled(target);
    QVERIFY(written);
    QCOMPARE(*written, !printed.isEmpty());
    if (!*written)
        return;
    QCOMPARE(readFile(target)->replace("\r\n", "|").replace('\f', '^'), printed);
    const int pages = document.pageCount();
    QVERIFY(document.open(target));
    QCOMPARE(document.pageCount(), pages);
}

void TypedDocumentTest::failedWrite()
{
    const QByteArray before = "@BEGIN_PAGE NOTA|a|1|2|3|9|@END_PAGE|";
    TypedDocument &typed = open(Formatted, before);
    QVERIFY(QFile::remove(typed.dataFile())); // what was typed is still known
    QVERIFY(typed.setValues(0, 1, {{0, "b"}}));
    QCOMPARE(data(), QByteArray(before).replace("|a|", "|b|"));
    QVERIFY(replaceFile(typed.dataFile(), "of another program"));
    QVERIFY(!typed.setValues(0, 1, {{0, "c"}}));
    QCOMPARE(data(), "of another program");
    QCOMPARE(typed.value({0, 1, 0}), "b");
}

void TypedDocumentTest::places()
{
    TypedDocument &typed = open("project Teste\npage P\n cells = 2x1\n"
                                "field NOME String 20\nfield COR GroupBox 5\nfield OCULTO String 5\n"
                                "Edit 20,40 100x16 NOME\nEdit 20,70 100x16 OCULTO\n VISIBLE = N\n"
                                "GroupBox 20,100 200x100 COR\n VARLABEL = Azul\n | Verde\n",
                                "@BEGIN_PAGE P|@BEGIN_RECORD 2|Ana|1|x|@END_RECORD|@END_PAGE|");
    QImage image(typed.pageLayout(0).page.x.width, typed.pageLayout(0).page.x.height, QImage::Format_RGB32);
    ImageCanvas canvas(image, 96, 96);
    PageView view;
    view.dpiX = view.dpiY = 96;
    view.withPlaces = true;
    const auto drawn = typed.DrawPage(0, view, canvas);
    QVERIFY(drawn);
    QCOMPARE(drawn->fieldPlaces.size(), size_t(2));
    const FieldPlace &name = drawn->fieldPlaces[0], &color = drawn->fieldPlaces[1];
    QCOMPARE(name.record, 2);
    QVERIFY(name.box.left() > image.width() / 2);
    QCOMPARE(name.box.size(), QSize(100, 16));
    QCOMPARE(color.options.size(), 2);
    QVERIFY(color.box.contains(color.options[1].bubble));
    QVERIFY(color.options[1].bubble.top() > color.options[0].bubble.top());
}

void TypedDocumentTest::describedLines()
{
    open(Formatted, "");
    const auto lines = sampleLines(*readProjectText(own.path()));
    QStringList shown;
    for (const DataFileLine &line : lines)
        shown += line.subject + '=' + line.text;
    const QStringList label{"SELOS.RUA (Caracteres Alfa-Numéricos)=Rua A",
                            "SELOS.CEP (Caracteres Alfa-Numéricos)=01000000", "=@END_RECORD"};
    QCOMPARE(shown.mid(2, 3), QStringList({"NOTA.OBS (linha 1)=um", "NOTA.OBS (linha 2)=dois", "NOTA.OBS (linha 3)="}));
    QCOMPARE(shown.mid(9, 3), label);
    QCOMPARE(shown.mid(13, 3), label); // its fields begin again with each label
}

QTEST_MAIN(TypedDocumentTest)
#include "typeddocument_test.moc"
