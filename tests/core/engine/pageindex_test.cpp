#include "engine/pagedata.h"
#include "engine/pagefaults.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/text.h"

#include <QTemporaryDir>
#include <QTest>

namespace {

FieldRecord field(const char *name, const char *type = "String", int size = 10, int lines = 1)
{
    FieldRecord record;
    record.description = name;
    record.type = type;
    record.size = size;
    record.lines = lines;
    return record;
}

PageContent page(int code, const char *name, std::vector<FieldRecord> fields, int cells = 1, int copies = 1)
{
    PageContent content;
    content.page.code = content.page.order = code;
    content.page.description = name;
    content.page.labelColumns = cells;
    content.page.copies = copies;
    for (FieldRecord &each : fields) {
        each.page = code;
        each.code = each.order = int(content.fields.size()) + 1;
        content.fields.push_back(each);
    }
    return content;
}

FieldRecord key(FieldRecord record)
{
    record.keyCode = "PK";
    return record;
}

ProjectContent project(char type, std::vector<PageContent> pages)
{
    ProjectContent content;
    content.project.typeProject = type;
    content.pages = std::move(pages);
    return content;
}

} // namespace

// Data files are written here with "|" for a line end.
class PageIndexTest : public QObject
{
    Q_OBJECT
private slots:
    void init()
    {
        auto script = std::make_unique<ScriptedMessages>();
        said = &script->said;
        installMessages(std::move(script));
    }
    void cleanup() { installMessages(nullptr); }

    void structure_data();
    void structure();
    void checkedValues_data();
    void checkedValues();
    void entries();
    void drawingState();
    void plainFiles();
    void values();
    void recordsAndMemos();
    void brokenPages();
    void manyFaults();
    void indexFile();

private:
    QString write(QByteArray text)
    {
        const QString path = folder.filePath("dados.txt");
        text.replace("|", "\r\n");
        [&] { QVERIFY(replaceFile(path, toAnsi(QString::fromUtf8(text)))); }();
        return path;
    }
    Result<PageIndex> index(const ProjectLayout &layout, const QByteArray &text, bool validate = false)
    {
        return indexDataFile(SourceFile::open(write(text)), layout, host, validate);
    }
    Result<> parse(PageData &data, const ProjectLayout &layout, const QByteArray &text, int page = 0)
    {
        const auto found = index(layout, text);
        if (!found)
            return found.error();
        PageBlocks blocks(found->data);
        const auto block = blocks.read((*found)[page]);
        return block ? data.parse(layout, *found, page, *block) : Result<>(block.error());
    }

    QTemporaryDir folder;
    QStringList *said = nullptr;
    Host host;
};

void PageIndexTest::structure_data()
{
    QTest::addColumn<QByteArray>("text");
    QTest::addColumn<bool>("validate");
    QTest::addColumn<QString>("fault"); // line and message; empty when the file is right
    const auto row = [](const char *name, const char *text, const char *fault, bool validate = false) {
        QTest::newRow(name) << QByteArray(text) << validate << QString(fault);
    };
    row("two pages", "@BEGIN_PAGE NOTA|Ana|10|@END_PAGE|@begin_page nota|Rui|20|@END_PAGE|", "");
    row("command line first", "@COMMAND@ PRINT|x|", "2 Comando @BEGIN_PAGE não encontrado");
    row("page in a page", "@BEGIN_PAGE NOTA|@BEGIN_PAGE NOTA|", "2 Comando @BEGIN_PAGE não esperado");
    row("record outside a page", "@BEGIN_RECORD 1|", "1 Comando @BEGIN_RECORD não esperado");
    row("end of no record", "@BEGIN_PAGE NOTA|@END_RECORD|", "2 Comando @END_RECORD não esperado");
    row("end inside a record", "@BEGIN_PAGE ETIQ|@BEGIN_RECORD 1|@END_PAGE|", "3 Comando @END_PAGE não esperado");
    row("unknown page", "@BEGIN_PAGE OUTRA|", "1 Nome de Página incorreto");
    row("record number too high", "@BEGIN_PAGE ETIQ|@BEGIN_RECORD 5|", "2 Código de RECORD incorreto");
    row("no number", "@BEGIN_PAGE ETIQ|@BEGIN_RECORD x|", "2 Código de RECORD incorreto");
    row("blank line between pages", "@BEGIN_PAGE NOTA|a|1|@END_PAGE|||@BEGIN_PAGE NOTA|a|1|@END_PAGE|",
        "5 Comando @BEGIN_PAGE não encontrado");
    row("value behind blank lines", "@BEGIN_PAGE NOTA|a|1|@END_PAGE||a|", "5 Comando @BEGIN_PAGE não encontrado");
    row("blank lines at the end", "@BEGIN_PAGE NOTA|a|1|@END_PAGE||  |", "");
    row("form feed and end sign", "@BEGIN_PAGE NOTA|a|1|@END_PAGE|\f\x1A", "");
    row("value outside a record", "@BEGIN_PAGE ETIQ|a|", "2 Comando @BEGIN_RECORD não encontrado");
    row("cut inside a page", "@BEGIN_PAGE NOTA|Ana|10|", "3 Comando incorreto");
    row("surplus line", "@BEGIN_PAGE NOTA|a|1|2|@END_PAGE|", "4 Comando incorreto", true);
    row("wrong value", "@BEGIN_PAGE NOTA|a|x|@END_PAGE|", "3 Conteúdo de Dado incorreto", true);
    row("right values", "@BEGIN_PAGE NOTA|a|12|@END_PAGE|", "", true);
    row("another number", "@BEGIN_PAGE NOTA|a|12.5|@END_PAGE|", "3 Conteúdo de Dado incorreto", true);
}

void PageIndexTest::structure()
{
    QFETCH(QByteArray, text);
    QFETCH(bool, validate);
    QFETCH(QString, fault);
    const ProjectLayout layout(project(
        'F', {page(1, "NOTA", {field("NOME"), field("TOTAL", "Numeric")}), page(2, "ETIQ", {field("NOME")}, 4)}));
    const auto found = index(layout, text, validate);
    QCOMPARE(bool(found), fault.isEmpty());
    if (found)
        return;
    QVERIFY(found.error().silent);
    QCOMPARE(said->size(), 1);
    QVERIFY2(said->first().startsWith(QStringLiteral("Arquivo de Dados inconsistente <Linha: %1>\n\r%2")
                                          .arg(fault.section(' ', 0, 0), fault.section(' ', 1))),
             qPrintable(said->first()));
}

// What prints right passes; the values of fixed width have blanks behind them.
void PageIndexTest::checkedValues_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("value");
    QTest::addColumn<bool>("isRight");
    const auto row = [](const char *type, const char *value, bool isRight = true) {
        QTest::addRow("%s '%s'", type, value) << type << value << isRight;
    };
    row("Date", "        ");
    row("Date", "00000000");
    row("Date", "2026-12-31");
    row("Date", "31022026", false);
    row("Date", "--------", false);
    row("Time", "      ");
    row("DateTime", "31122026 134500");
    row("DateTime", "00000000000000");
    row("DateTime", "31122026      ");
    row("DateTime", "31122026 1345", false);
    row("CheckBox", " ");
    row("CheckBox", "X", false);
    row("BarCode", "1234      ");
    row("BarCode", "12 34", false);
    row("Float", "+150.00");
    row("Float", "150,00    ");
    row("Float", "1.234,50");
    row("Float", "150,0");
    row("Float", "R$ 150,00");
    row("Float", "150,00 reais", false);
    row("Numeric", "           123");
    row("Numeric", "12,50", false);
}

void PageIndexTest::checkedValues()
{
    QFETCH(QString, type);
    QFETCH(QString, value);
    QFETCH(bool, isRight);
    FieldRecord record = field("CAMPO", qPrintable(type), type == "Date" ? 8 : type == "DateTime" ? 14 : 10);
    record.decimals = 2;
    record.barcodeType = "I25";
    const ProjectLayout layout(project('F', {page(1, "N", {record, key(field("NOME"))})}));
    const QByteArray text = "@BEGIN_PAGE N|" + value.toUtf8() + "|Ana|@END_PAGE|";
    QCOMPARE(bool(index(layout, text, true)), isRight);
    if (isRight)
        return;
    // Whoever gets the message finds the value; a script's data file is gone by then.
    QVERIFY2(said->last().contains("<Linha: 2>") && said->last().contains("Ana: \"" + value) &&
                 said->last().contains("campo CAMPO"),
             qPrintable(said->last()));
    QVERIFY(!indexDataFile(SourceFile::open(write(text)), layout, host, true, std::make_shared<MisreadLines>()));
    QVERIFY2(said->last().contains("<Cliente: Ana>"), qPrintable(said->last()));
    const ProjectLayout plain(project('T', {page(1, "N", {record})}));
    QVERIFY(!indexDataFile(SourceFile::open(write(value.toUtf8() + '|')), plain, host, true,
                           std::make_shared<MisreadLines>()));
    QVERIFY2(said->last().contains("<Página: 1>"), qPrintable(said->last()));
}

void PageIndexTest::entries()
{
    const ProjectLayout layout(project('F', {page(1, "NOTA", {key(field("NOME")), field("X")}, 1, 3)}));
    const auto found =
        index(layout, "@COMMAND@ -x|@BEGIN_PAGE NOTA| Ana |1|@END_PAGE|@BEGIN_PAGE NOTA|Rui|2|@END_PAGE|");
    QVERIFY(found);
    QCOMPARE(found->count(), 6);
    for (int i = 0; i < 6; ++i) {
        const TFileIndex &entry = (*found)[i];
        QCOMPARE(int(entry.Via), i % 3 + 1);
        QCOMPARE(entry.Offset, i < 3 ? 14 : 53);
        QCOMPARE(found->key(i), i < 3 ? QStringLiteral("Ana@") : QStringLiteral("Rui@"));
    }
    QCOMPARE((*found)[0].Length, 39u);
    QVERIFY(sizeof(TFileIndex) <= 64);

    // The 500,001st page, copies counted.
    const ProjectLayout many(project('F', {page(1, "N", {}, 1, 500)}));
    QVERIFY(index(many, QByteArray("@BEGIN_PAGE N|@END_PAGE|").repeated(1000)));
    QVERIFY(!index(many, QByteArray("@BEGIN_PAGE N|@END_PAGE|").repeated(1001)));
    QVERIFY(said->last().contains("Excedido máximo de Paginas (500000)"));
}

void PageIndexTest::drawingState()
{
    const ProjectLayout layout(project('F', {page(1, "NOTA", {field("NOME")}, 1, 2)}));
    const auto found = index(layout, "@BEGIN_PAGE NOTA|a|@END_PAGE|@BEGIN_PAGE NOTA|@@F,Courier New,12|b|@END_PAGE|"
                                     "@BEGIN_PAGE NOTA|c|@END_PAGE|");
    QVERIFY(found);
    QVERIFY(found->commandsBefore(2) == found->commandsBefore(0));
    QCOMPARE(found->commandsBefore(3).FontName, QStringLiteral("Courier New")); // the copy comes after the page
    QCOMPARE(found->commandsBefore(5).FontName, QStringLiteral("Courier New"));
}

void PageIndexTest::plainFiles()
{
    std::vector<PageContent> pages{page(1, "A", {field("X"), field("Y")}), page(2, "B", {field("Z")})};
    const ProjectLayout both(project('T', pages));
    const auto found = index(both, "1|2|3|4|5|6|");
    QVERIFY(found);
    QCOMPARE(found->count(), 4);
    QCOMPARE((*found)[2].Offset, 9);

    pages[1].page.onlyFirst = 'S';
    const ProjectLayout once(project('T', pages));
    const auto first = index(once, "1|2|3|4|5|6|7|");
    QVERIFY(first);
    QCOMPARE(first->count(), 4); // A and B, then A alone to the end
    QCOMPARE(int((*first)[3].Page), 0);

    const ProjectLayout single(project('T', {pages[0]}));
    const auto fed = index(single, "1\f2|3|\f\f4|5|");
    QVERIFY(fed);
    QCOMPARE(fed->count(), 3); // a form feed behind another makes no empty page

    // Half a record was cut; blank lines, and the end mark of old systems, belong to none.
    QVERIFY(!index(single, "1|2|3|"));
    QVERIFY2(said->last().contains("<Linha: 3>"), qPrintable(said->last()));
    std::vector<PageContent> labels{page(1, "E", {key(field("X")), field("Y")}, 3)};
    const ProjectLayout sheet(project('T', labels));
    const auto trailed = index(sheet, "1|2|3|4|\x1A");
    QVERIFY(trailed);
    QCOMPARE(trailed->count(), 1);
    QCOMPARE((*trailed)[0].Length, 12u);
    QCOMPARE(trailed->key(0), QStringLiteral("1@3@"));
    QCOMPARE(index(sheet, "1|2|3|4|5|6||")->count(), 1);
}

void PageIndexTest::values()
{
    FieldRecord total = field("TOTAL", "Float", 10);
    total.decimals = 2;
    total.printMask = "###,##0.00";
    const ProjectLayout layout(project(
        'F', {page(1, "NOTA", {field("NOME", "String", 5), total, field("OBS", "Memo", 20, 2), field("FIM")})}));
    PageData data;
    QVERIFY(parse(data, layout, "@BEGIN_PAGE NOTA|Ação longa|1234,5|linha 1|linha 2|z|@END_PAGE|"));
    QCOMPARE(data.field(1, 0)->formatted, QStringLiteral("Ação "));
    QCOMPARE(data.field(1, 1)->value, QStringLiteral("1234.50"));
    QCOMPARE(data.field(1, 2)->lines, QStringLiteral("linha 1\r\nlinha 2\r\n"));
    QCOMPARE(data.captured(u"fim"), QStringLiteral("z"));
    QVERIFY(data.captured(u"outro").isNull());
}

void PageIndexTest::recordsAndMemos()
{
    const ProjectLayout layout(project('F', {page(1, "E", {field("A"), field("M", "Memo", 20, 3)}, 3)}));
    PageData data;
    QVERIFY(parse(data, layout,
                  "@BEGIN_PAGE E|@BEGIN_RECORD 3 17|c|só uma|@END_RECORD|@BEGIN_RECORD 1|@END_RECORD|@END_PAGE|"));
    QVERIFY(data.hasRecord(1) && !data.hasRecord(2) && data.hasRecord(3));
    QVERIFY(!data.field(1, 0));
    QCOMPARE(data.field(3, 1)->lines, QStringLiteral("só uma\r\n"));
    QCOMPARE(data.recordConvert(3), 17);
    QCOMPARE(data.recordConvert(2), 0);
    QVERIFY(parse(data, layout,
                  "@BEGIN_PAGE E|@BEGIN_RECORD 1|c||||@END_RECORD|@BEGIN_RECORD 3|||||@END_RECORD|@END_PAGE|"));
    QCOMPARE(data.captured(u"a"), QStringLiteral("c"));

    const ProjectLayout plain(project('T', {page(1, "P", {field("A", "String", 20)})}));
    QVERIFY(parse(data, plain, "ABC\rABC|ABC\rXYZ|a\tb|"));
    QCOMPARE(data.field(1, 0)->value, QStringLiteral("{/B}ABC"));

    // A number that is printed over itself stays a number, a key names its document once.
    const ProjectLayout sums(project('T', {page(1, "P", {key(field("A")), field("N", "Numeric", 5)})}));
    QVERIFY(parse(data, sums, "ABC\rABC|12\r12|"));
    QCOMPARE(data.field(1, 1)->value, QStringLiteral("12"));
    QCOMPARE(index(sums, "ABC\rABC|12\r12|")->key(0), QStringLiteral("ABC@"));
}

void PageIndexTest::brokenPages()
{
    const ProjectLayout layout(project('F', {page(1, "N", {field("A")})}));
    PageData data;
    const auto surplus = parse(data, layout, "@BEGIN_PAGE N|a|@END_PAGE|@BEGIN_PAGE N|a|b|@END_PAGE|", 1);
    QVERIFY(!surplus);
    QCOMPARE(surplus.error().text, QStringLiteral("Arquivo de Dados Inconsistente - página: 2, linha 6: "
                                                  "Quantidade de Linhas maior que o esperado"));
    const auto large = parse(data, layout, "@BEGIN_PAGE N|" + QByteArray(65535, 'x') + "|@END_PAGE|");
    QVERIFY(!large);
    QCOMPARE(large.error().text, QStringLiteral("Estouro do tamanho de dados da página"));

    // Another program puts a new file in its place, or writes into it, while it is being printed.
    const auto found = index(layout, QByteArray("@BEGIN_PAGE N|a|@END_PAGE|").repeated(50));
    QVERIFY(found);
    const QString path = folder.filePath("dados.txt");
    QVERIFY(QFile::rename(path, folder.filePath("velho.txt")) && replaceFile(path, "novo"));
    QVERIFY(PageBlocks(found->data).read((*found)[40]));
    QVERIFY(!found->data->isAt(path));
    QFile old(folder.filePath("velho.txt"));
    QVERIFY(old.open(QIODevice::Append) && old.write("x") == 1);
    old.close();
    QVERIFY(!PageBlocks(found->data).read((*found)[40]));
}

// 60,000 amounts that nobody can read must not fill the disk of whoever prints them every night.
void PageIndexTest::manyFaults()
{
    PageFaults faults;
    for (int page = 0; page < 60000; ++page) {
        faults.add(page, QStringLiteral("%1 no campo VALOR").arg(page), "VALOR");
        if (page % 2 == 0)
            faults.add(page, page < 300 || page > 59000 ? "a imagem falta" : "outro");
        faults.add(page, "sempre");
    }
    const QStringList lines = faults.lines();
    QCOMPARE(lines.size(), 100 + 100 + 100 + 1 + 1 + 6 + 293);
    QVERIFY(lines.contains("Páginas 1 a 60000: sempre"));
    QVERIFY(lines.contains("O mesmo problema em mais páginas - VALOR: 101 a 60000"));
    QVERIFY(lines[302].startsWith("O mesmo problema em mais páginas - a imagem falta: 201, 203, 205, "));
    QVERIFY(faults.lines([](int page) { return QStringLiteral("cliente %1").arg(page); })[302].contains(
        ": 201 (cliente 200), 203 (cliente 202), "));

    PageFaults labels; // those between them are right
    for (const int label : {14, 27, 28})
        labels.add(label / 14, "sem data", "DIA", QString::number(label));
    QCOMPARE(labels.lines(), QStringList("Páginas 2 a 3 (14, 27, 28): sem data"));
}

void PageIndexTest::indexFile()
{
    const ProjectLayout layout(project('F', {page(7, "N", {field("A")})}));
    TFileIndex entry;
    entry.Length = 123;
    QCOMPARE(indexLine(7, 1, entry), QByteArray("0000700001000000000012300001\r\n"));
    QByteArray lines;
    for (const qint64 offset : {0LL, 99999999LL, 123456789LL, 1234567890LL}) {
        entry.Offset = offset;
        entry.Status = offset == 0;
        lines += indexLine(7, 1, entry, offset == 99999999 ? "12 chars@ok@" : "");
    }
    const auto data = SourceFile::open(write("x"));
    const auto read = readIndexFile(write(lines), data, layout, host);
    QVERIFY(read);
    QCOMPARE(read->count(), 4);
    QCOMPARE(int((*read)[0].Status), 1);
    QCOMPARE(read->key(1), QStringLiteral("12 chars@ok@"));
    QCOMPARE((*read)[2].Offset, 123456789);
    QCOMPARE((*read)[3].Offset, 1234567890);
    QCOMPARE((*read)[3].Length, 123u);
    QVERIFY(!readIndexFile(write("0000700001|"), data, layout, host));
}

QTEST_MAIN(PageIndexTest)
#include "pageindex_test.moc"
