#include "platform/tablefile.h"

#include "platform/files.h"
#include "platform/text.h"

#include <QDate>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>

#ifdef HAS_PXLIB
extern "C" {
#include <paradox.h>
}
#endif

// The expected bytes are those of files that other programs of the family wrote and read.

namespace {

quint32 crc(const QByteArray &bytes)
{
    quint32 sum = ~0u;
    for (const char byte : bytes) {
        sum ^= uchar(byte);
        for (int bit = 0; bit < 8; ++bit)
            sum = sum >> 1 ^ (sum & 1 ? 0xEDB88320u : 0);
    }
    return ~sum;
}

ColumnDefinition column(const char *name, ColumnType type, int size = 0)
{
    return {QString::fromLatin1(name), type, size};
}

TablePointer sample()
{
    auto table = std::make_shared<Table>(
        Schema{QStringLiteral("T"),
               {column("CODPAGE", ColumnType::Long), column("CODOBJECT", ColumnType::Long),
                column("DESCRIPTION", ColumnType::Text, 20), column("TEXT", ColumnType::Memo, 10),
                column("PICTUREDATA", ColumnType::Graphic)},
               2,
               {{QStringLiteral("IE1T"), {QStringLiteral("CODPAGE"), QStringLiteral("DESCRIPTION")}}}});
    QByteArray picture("BM");
    for (int i = 0; i < 5000; ++i)
        picture += char(i % 250);
    (void)table->appendRow({1, 2, QStringLiteral("Label2"), QString(200, u'x'), QVariant()});
    (void)table->appendRow({1, 1, QStringLiteral("label1"), QStringLiteral("curto"), picture});
    (void)table->appendRow({2, 1, QStringLiteral("Boxá"), QString(5000, u'y'), QVariant()});
    return table;
}

QByteArray fileOf(const Table &table, const char *extension, uchar count = 1)
{
    const auto files = tableFiles(table, 0, count);
    if (files)
        for (const TableFile &file : *files)
            if (file.name.endsWith(QLatin1String(extension)))
                return file.content;
    return {};
}

QByteArray hex(const QByteArray &file, int offset, int length)
{
    return file.mid(offset, length).toHex().toUpper();
}

void overwrite(const QString &path, const QByteArray &content)
{
    QFile file(path);
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
}

// The set in a folder, for tests that damage it.
struct Set
{
    explicit Set(const Table &table)
    {
        const auto files = tableFiles(table, 0);
        for (const TableFile &file : *files)
            overwrite(folder.filePath(file.name), file.content);
        path = folder.filePath(table.schema().name + QLatin1String(".db"));
    }
    QByteArray bytes() const { return *readFile(path); }
    void write(const QByteArray &content) const { overwrite(path, content); }

    QTemporaryDir folder;
    QString path;
};

QList<QVariantList> rowsOf(const Table &table)
{
    QList<QVariantList> rows;
    for (int row = 0; row < table.rowCount(); ++row) {
        rows += QVariantList();
        for (size_t i = 0; i < table.schema().columns.size(); ++i)
            rows.last() += table.cell(row, int(i));
    }
    return rows;
}

} // namespace

class TableFileTest : public QObject
{
    Q_OBJECT
private slots:
    void encodesValues_data();
    void encodesValues();
    void writesTheKnownSet_data();
    void writesTheKnownSet();
    void placesLongTexts();
    void buildsTwoLevelsOfIndex();
    void readsWhatItWrote();
    void keepsRandomRows();
    void countsItsChanges();
    void replacesWholeSets();
    void followsTheChainOfBlocks();
    void readsOlderVersions();
    void losesOnlyWhatIsDamaged();
    void refusesWhatIsNoTable();
    void survivesHostileFiles();
    void readsDbase();
    void agreesWithAnIndependentReader();
};

void TableFileTest::encodesValues_data()
{
    QTest::addColumn<ColumnType>("type");
    QTest::addColumn<QVariant>("value");
    QTest::addColumn<QByteArray>("expected");
    const auto row = [](const char *name, ColumnType type, const QVariant &value, const char *expected) {
        QTest::newRow(name) << type << value << QByteArray(expected);
    };
    row("long 1", ColumnType::Long, 1, "80000001");
    row("long 0", ColumnType::Long, 0, "80000000");
    row("long -1", ColumnType::Long, -1, "7FFFFFFF");
    row("long null", ColumnType::Long, {}, "00000000");
    row("short -40", ColumnType::Short, -40, "7FD8");
    row("short null", ColumnType::Short, {}, "0000");
    row("number 0", ColumnType::Number, 0.0, "8000000000000000");
    row("number 100.5", ColumnType::Number, 100.5, "C059200000000000");
    row("number -40", ColumnType::Number, -40.0, "3FBBFFFFFFFFFFFF");
    row("number null", ColumnType::Number, {}, "0000000000000000");
    row("leap day", ColumnType::Date, QDate(2024, 2, 29), "800B4681");
    row("date null", ColumnType::Date, {}, "00000000");
    row("true", ColumnType::Logical, true, "81");
    row("false", ColumnType::Logical, false, "80");
    row("logical null", ColumnType::Logical, {}, "00");
    row("text", ColumnType::Text, QStringLiteral("Não"), "4EE36F000000");
    row("full text", ColumnType::Text, QStringLiteral("çççççç"), "E7E7E7E7E7E7");
}

void TableFileTest::encodesValues()
{
    QFETCH(ColumnType, type);
    QFETCH(QVariant, value);
    QFETCH(QByteArray, expected);
    Table table({QStringLiteral("V"), {column("VALUE", type, 6)}, 0, {}});
    QVERIFY(table.appendRow({value}));
    const Set set(table);
    QCOMPARE(hex(set.bytes(), 2048 + 6, int(expected.size()) / 2), expected);
    const auto read = readTable(set.path);
    QVERIFY(read);
    QCOMPARE((*read)->cell(0, 0), value);
}

void TableFileTest::writesTheKnownSet_data()
{
    QTest::addColumn<int>("size");
    QTest::addColumn<quint32>("expected");
    QTest::newRow(".db") << 4096 << 0xFF237DF1u;
    QTest::newRow(".MB") << 24576 << 0xA9198C0Au;
    QTest::newRow(".PX") << 4096 << 0xFB610F49u;
    QTest::newRow(".XG0") << 4096 << 0xE56524E3u;
    QTest::newRow(".YG0") << 4096 << 0x1F4BFBD8u;
}

void TableFileTest::writesTheKnownSet()
{
    QFETCH(int, size);
    const QByteArray file = fileOf(*sample(), QTest::currentDataTag());
    QCOMPARE(file.size(), size);
    QTEST(crc(file), "expected");
}

void TableFileTest::placesLongTexts()
{
    Table table({QStringLiteral("M"), {column("TEXT", ColumnType::Memo, 10)}, 0, {}});
    for (const int size : {0, 10, 11, 2048, 2049, 4087, 4088})
        QVERIFY(table.appendRow({QString(size, u'm')}));
    const QByteArray rows = fileOf(table, ".db").mid(2048 + 6), blobs = fileOf(table, ".MB");
    QByteArrayList positions;
    for (int row = 0; row < 7; ++row)
        positions += hex(rows, row * 20 + 10, 4);
    QCOMPARE(positions.join(' '), QByteArray("00000000 00000000 3F100000 3E100000 FF200000 FF300000 FF400000"));
    QCOMPARE(hex(blobs, 0x2001, 2) + hex(blobs, 0x3001, 2) + hex(blobs, 0x4001, 2), QByteArray("010001000200"));
}

void TableFileTest::buildsTwoLevelsOfIndex()
{
    // Three rows fill a block, and 500 blocks are too many for one level.
    Table table({QStringLiteral("I"),
                 {column("CODE", ColumnType::Long), column("A", ColumnType::Text, 255),
                  column("B", ColumnType::Text, 255), column("C", ColumnType::Text, 166)},
                 1,
                 {}});
    for (int code = 1500; code > 0; --code)
        QVERIFY(table.appendRow({code, QVariant(), QVariant(), QVariant()}));
    const QByteArray index = fileOf(table, ".PX");
    QCOMPARE(index.size(), 10240);
    QCOMPARE(hex(index, 0x06, 4) + hex(index, 0x20, 1), QByteArray("F701000002"));
    QCOMPARE(hex(index, 0x806, 30), QByteArray("80000001800282618000"
                                               "80000262800382618000"
                                               "800004C38004811A8000"));
    QCOMPARE(hex(index, 0x800 + 3 * 0x800 + 6 + 93 * 10, 10), QByteArray("800005DA81F480038000"));
}

void TableFileTest::readsWhatItWrote()
{
    const TablePointer table = sample();
    const Set set(*table);
    const auto read = readTable(set.path);
    QVERIFY(read);
    QCOMPARE(rowsOf(**read), rowsOf(*table));
    const Schema &schema = (*read)->schema();
    QCOMPARE(schema.keyColumns, 2);
    QCOMPARE(schema.columns[3].size, 10);
    QCOMPARE(schema.indexes.size(), size_t(1));
    QCOMPARE(schema.indexes[0].name + schema.indexes[0].columns.join(u';'), QStringLiteral("IE1TCODPAGE;DESCRIPTION"));
}

void TableFileTest::keepsRandomRows()
{
    std::vector<ColumnDefinition> columns = {column("CODE", ColumnType::Long)};
    const std::pair<ColumnType, int> kinds[] = {
        {ColumnType::Long, 0},  {ColumnType::Text, 20},   {ColumnType::Number, 0}, {ColumnType::Text, 255},
        {ColumnType::Memo, 10}, {ColumnType::Graphic, 1}, {ColumnType::Date, 0},   {ColumnType::Memo, 100}};
    for (int i = 0; i < 24; ++i)
        columns.push_back({QStringLiteral("C%1").arg(i), kinds[i % 8].first, kinds[i % 8].second});
    Table table(
        {QStringLiteral("R"), columns, 1, {{QStringLiteral("BYTEXT"), {QStringLiteral("C1"), QStringLiteral("C0")}}}});
    QRandomGenerator random(7);
    const auto text = [&](int longest) {
        QByteArray bytes(random.bounded(longest) + 1, Qt::Uninitialized);
        for (char &byte : bytes)
            byte = char(random.bounded(1, 256));
        return fromAnsi(bytes);
    };
    for (int row = 0; row < 2000; ++row) {
        QVariantList cells = {row * 7919 % 2000 - 1000};
        for (size_t i = 1; i < columns.size(); ++i) {
            const int longest = random.bounded(400) == 0 ? 300000 : random.bounded(10) == 0 ? 5000 : 120;
            switch (random.bounded(3) == 0 ? ColumnType::Logical : columns[i].type) {
            case ColumnType::Long:
                cells += int(random.bounded(2001)) - 1000;
                break;
            case ColumnType::Text:
                cells += text(columns[i].size);
                break;
            case ColumnType::Number:
                cells += random.bounded(1e6) - 5e5;
                break;
            case ColumnType::Date:
                cells += QDate(1900, 1, 1).addDays(random.bounded(60000));
                break;
            case ColumnType::Memo:
                cells += text(longest);
                break;
            case ColumnType::Graphic:
                cells += toAnsi(text(longest));
                break;
            default:
                cells += QVariant();
            }
        }
        QVERIFY(table.appendRow(cells));
    }
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("r.DB"));
    QVERIFY(writeTable(table, folder.path()));
    const auto read = readTable(path);
    QVERIFY2(read, qPrintable(read ? QString() : read.error().text));
    QVERIFY(rowsOf(**read) == rowsOf(table));
}

void TableFileTest::countsItsChanges()
{
    const TablePointer table = sample();
    for (const auto &[extension, places] :
         {std::pair(".db", QList{0x2D, 0x2E}), std::pair(".XG0", QList{0x2D, 0x2E, 0x2F}),
          std::pair(".PX", QList{0x2C}), std::pair(".YG0", QList{0x2C}), std::pair(".MB", QList<int>())}) {
        QByteArray before = fileOf(*table, extension, 0xFF), after = fileOf(*table, extension, 1);
        for (const int place : places) {
            QVERIFY(before[place] != after[place]);
            before[place] = after[place];
        }
        QCOMPARE(before, after);
    }
    QCOMPARE(hex(fileOf(*table, ".PX", 0xFF), 0x2C, 1) + hex(fileOf(*table, ".PX", 1), 0x2C, 1), QByteArray("4D4F"));

    QTemporaryDir folder;
    for (int count = 1; count < 4; ++count) {
        QVERIFY(writeTable(*table, folder.path()));
        QCOMPARE(int((*readFile(folder.filePath(QStringLiteral("T.db"))))[0x2D]), count);
    }
}

void TableFileTest::replacesWholeSets()
{
    QTemporaryDir folder;
    const auto names = [&] { return QDir(folder.path()).entryList(QDir::Files).join(u' '); };
    // Files of another program, with indexes that the new set doesn't have.
    for (const char *name : {"t.DB", "T.mb", "T.XG0", "T.XG3", "T.YG3", "T.X04", "T.VAL", "T.xls", "T2.XG1"})
        QVERIFY(replaceFile(folder.filePath(QLatin1String(name)), QByteArray("old")));
    const TablePointer table = sample();
    QVERIFY(writeTable(*table, folder.path()));
    QCOMPARE(names(), QStringLiteral("t.DB T.mb T.PX T.XG0 T.xls T.YG0 T2.XG1"));
    QVERIFY(readTable(folder.filePath(QStringLiteral("T.db"))));

    // A program that ended while it wrote: before the new set counts, the old one does; afterwards the new one.
    QVERIFY(table->appendRow({5, 5, QVariant(), QString(300, u'n'), QVariant()}));
    const auto files = tableFiles(*table, 0, 9);
    for (const TableFile &file : *files)
        QVERIFY(replaceFile(folder.filePath(file.name + QLatin1String(".new")), file.content));
    QCOMPARE((*readTable(folder.filePath(QStringLiteral("T.db"))))->rowCount(), 3);
    QVERIFY(QFile::rename(folder.filePath(QStringLiteral("T.db.new")), folder.filePath(QStringLiteral("T.db.set"))));
    const auto read = readTable(folder.filePath(QStringLiteral("T.db")));
    QVERIFY(read);
    QCOMPARE((*read)->cell(3, 3).toString().size(), 300);
    QCOMPARE(names(), QStringLiteral("t.DB T.mb T.PX T.XG0 T.xls T.YG0 T2.XG1"));
}

void TableFileTest::followsTheChainOfBlocks()
{
    Table table(
        {QStringLiteral("C"), {column("CODE", ColumnType::Long), column("TEXT", ColumnType::Text, 255)}, 0, {}});
    for (int code = 0; code < 28; ++code) // seven rows in a block
        QVERIFY(table.appendRow({code, QVariant()}));
    const Set set(table);
    QByteArray file = set.bytes();
    const auto link = [&](int block, int next) { file[2048 * block] = char(next); };
    link(1, 3);
    link(3, 2);
    link(2, 0);
    set.write(file);
    const auto read = readTable(set.path);
    QVERIFY(read);
    QCOMPARE((*read)->rowCount(), 21);
    QCOMPARE((*read)->cell(7, 0).toInt(), 14);
    QCOMPARE((*read)->cell(14, 0).toInt(), 7);
    link(2, 1);
    set.write(file);
    QVERIFY(!readTable(set.path));
    link(2, 77);
    set.write(file);
    QVERIFY(!readTable(set.path));
}

void TableFileTest::readsOlderVersions()
{
    const TablePointer table = sample();
    const Set set(*table);
    QByteArray file = set.bytes();
    const int area = 0x78 + 6 * 5 + 4;
    file.insert(2048, 182, '\0');
    file.remove(area + 79, 182);
    file[0x39] = file[0x58] = file[0x5A] = 0x0B;
    set.write(file);
    const auto read = readTable(set.path);
    QVERIFY(read);
    QCOMPARE(rowsOf(**read), rowsOf(*table));
}

void TableFileTest::losesOnlyWhatIsDamaged()
{
    const TablePointer table = sample();
    const Set set(*table);
    QVERIFY(QFile::resize(set.folder.filePath(QStringLiteral("T.MB")), 17000));
    const auto refused = readTable(set.path);
    QVERIFY(!refused);
    QVERIFY(refused.error().text.contains(QLatin1String("TEXT")));
    QStringList damaged;
    const auto read = readTable(set.path, &damaged);
    QVERIFY(read);
    QCOMPARE(damaged.size(), 1);
    QList<QVariantList> expected = rowsOf(*table);
    expected[2][3] = QVariant();
    QCOMPARE(rowsOf(**read), expected);
}

void TableFileTest::refusesWhatIsNoTable()
{
    const TablePointer table = sample();
    table->clear();
    const Set set(*table);
    QCOMPARE(set.bytes().size(), 2048);
    QCOMPARE((*readTable(set.path))->rowCount(), 0);
    QByteArray file = set.bytes();
    file[0x5C] = 1;
    set.write(file);
    QVERIFY(readTable(set.path).error().text.contains(QLatin1String("senha")));
    for (const QByteArray &content :
         {QByteArray(), QByteArray("table"), QByteArray(4096, '\0'), QByteArray(4096, '\xFF')}) {
        set.write(content);
        QVERIFY(!readTable(set.path));
    }
    QVERIFY(!readTable(set.folder.filePath(QStringLiteral("nowhere.db"))));
}

void TableFileTest::survivesHostileFiles()
{
    // Flipped bytes and cut files: an error or a table, never a crash, and no time or memory to speak of.
    const Set set(*sample());
    QRandomGenerator random(11);
    const QString blobPath = set.folder.filePath(QStringLiteral("T.MB"));
    const QByteArray table = set.bytes(), blobs = *readFile(blobPath);
    int read = 0;
    for (int round = 0; round < 400; ++round) {
        QByteArray changedTable = table, changedBlobs = blobs;
        for (int i = random.bounded(4); i >= 0; --i) {
            changedTable[random.bounded(2) ? random.bounded(0x200) : 2048 + random.bounded(300)] =
                char(random.bounded(256));
            changedBlobs[random.bounded(6) * 4096 + random.bounded(400)] = char(random.bounded(256));
        }
        if (random.bounded(8) == 0)
            changedTable.truncate(random.bounded(4096));
        set.write(changedTable);
        overwrite(blobPath, changedBlobs);
        QStringList damaged;
        if (const auto survived = readTable(set.path, &damaged)) {
            ++read;
            (void)rowsOf(**survived);
            (void)tableFiles(**survived, 0);
        }
    }
    QVERIFY(read > 30 && read < 390);
}

void TableFileTest::readsDbase()
{
    const auto field = [](const char *name, char type, int width, int decimals) {
        QByteArray described = QByteArray(name).leftJustified(11, '\0') + type + QByteArray(4, '\0');
        return (described + char(width) + char(decimals)).leftJustified(32, '\0');
    };
    QByteArray file("\x03\x18\x02\x1D\x04\0\0\0\xC1\0\x1C\0", 12);
    file = file.leftJustified(29, '\0') + '\x02' + QByteArray(2, '\0') + field("NOME", 'C', 6, 0) +
           field("TOTAL", 'N', 8, 2) + field("DATAEMISS", 'D', 8, 0) + field("DUPLIC", 'N', 4, 0) +
           field("PAGO", 'L', 1, 0) + "\r" + " N\xC6o      12.5020240229  -7T" + "*gone      0.0020240229   1F" +
           "                            " + " a b      -0.50           xF" + "\x1A";
    file[8] = char(32 + 5 * 32 + 1);
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("int_dbf.dbf"));
    overwrite(path, file);
    const auto read = readDbase(path);
    QVERIFY2(read, qPrintable(read ? QString() : read.error().text));
    const QList<QVariantList> expected = {{QStringLiteral("Não"), 12.5, QDate(2024, 2, 29), -7, true},
                                          QVariantList(5),
                                          {QStringLiteral("a b"), -0.5, QVariant(), QVariant(), false}};
    QCOMPARE(rowsOf(**read), expected);
    for (int length : {0, 31, 100, 200}) {
        overwrite(path, file.left(length));
        QVERIFY(!readDbase(path));
    }
}

void TableFileTest::agreesWithAnIndependentReader()
{
#ifdef HAS_PXLIB
    Table table(
        {QStringLiteral("P"),
         {column("CODE", ColumnType::Long), column("NAME", ColumnType::Text, 30), column("COUNT", ColumnType::Short),
          column("VALUE", ColumnType::Number), column("TRUE", ColumnType::Logical)},
         1,
         {}});
    for (int code = 3000; code > 0; --code)
        QVERIFY(table.appendRow({code, QStringLiteral("Seção %1").arg(code), code % 3 ? QVariant(-code) : QVariant(),
                                 code / 4.0 - 300, code % 2 == 0}));
    const Set set(table);
    PX_boot();
    pxdoc_t *file = PX_new(), *index = PX_new();
    QCOMPARE(PX_open_file(file, qPrintable(set.path)), 0);
    QCOMPARE(PX_open_file(index, qPrintable(set.folder.filePath(QStringLiteral("P.PX")))), 0);
    QCOMPARE(PX_read_primary_index(index), 0);
    QCOMPARE(PX_add_primary_index(file, index), 0);
    QCOMPARE(PX_get_num_records(file), 3000);
    for (int row = 0; row < 3000; ++row) {
        pxval_t **cells = PX_retrieve_record(file, row);
        QVERIFY(cells);
        const int code = row + 1;
        QCOMPARE(int(cells[0]->value.lval), code);
        QCOMPARE(QByteArray(cells[1]->value.str.val), toAnsi(QStringLiteral("Seção %1").arg(code)));
        QCOMPARE(bool(cells[2]->isnull), code % 3 == 0);
        QVERIFY(cells[2]->isnull || cells[2]->value.lval == -code);
        QCOMPARE(cells[3]->value.dval, code / 4.0 - 300);
        QCOMPARE(bool(cells[4]->value.lval), code % 2 == 0);
    }
    PX_close(file);
    PX_delete(file);
    PX_shutdown();
#else
    QSKIP("the independent reader is not installed");
#endif
}

QTEST_GUILESS_MAIN(TableFileTest)
#include "tablefile_test.moc"
