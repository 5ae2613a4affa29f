#include "platform/tabletext.h"

#include "platform/files.h"

#include <QDate>
#include <QTemporaryDir>
#include <QTest>

class TableTextTest : public QObject
{
    Q_OBJECT
private slots:
    void readsWhatPeopleWrite();
    void everyType();
    void saysWhereTheFaultIs_data();
    void saysWhereTheFaultIs();

private:
    QString write(const QByteArray &text)
    {
        const QString path = folder.filePath(QStringLiteral("Drivers.table"));
        (void)replaceFile(path, text);
        return path;
    }
    QTemporaryDir folder;
};

void TableTextTest::readsWhatPeopleWrite()
{
    const auto read = readTableText(write(R"(# Printers
columns
    NAME    text 20  key
    WIDTH   long
    DUPLEX  short = 1
    TRAYS   memo 10
index BYWIDTH = WIDTH; NAME

rows
NAME | WIDTH
"B " |
    DUPLEX =
# the first one in the order of the key
Última | 5080
    TRAYS = 0007  Gaveta
    | "  0015"
    |
C
)"));
    QVERIFY2(read, qPrintable(read ? QString() : read.error().text));
    const Table &table = **read;
    QCOMPARE(table.schema().name, QStringLiteral("Drivers"));
    QCOMPARE(table.schema().keyColumns, 1);
    QCOMPARE(table.schema().indexes.at(0).columns.join(u';'), QStringLiteral("WIDTH;NAME"));
    QCOMPARE(table.rowCount(), 3);
    QCOMPARE(table.cell(0, 0).toString() + table.cell(1, 0).toString(), QStringLiteral("B C"));
    QVERIFY(!table.cell(0, 1).isValid() && !table.cell(0, 2).isValid());
    QCOMPARE(table.cell(1, 2).toInt(), 1);
    QCOMPARE(table.cell(2, 3).toString(), QStringLiteral("0007  Gaveta\r\n  0015\r\n"));
}

void TableTextTest::saysWhereTheFaultIs_data()
{
    QTest::addColumn<QByteArray>("text");
    QTest::addColumn<QString>("place");
    const QByteArray head = "columns\n    A text 3 key\n    B long\nrows\nA | B\n";
    QTest::newRow("no rows") << QByteArray("columns\n    A long\n") << "";
    QTest::newRow("unknown type") << QByteArray("columns\n    A int\n") << "linha 2";
    QTest::newRow("no size") << QByteArray("columns\n    A text\n") << "linha 2";
    QTest::newRow("late key") << QByteArray("columns\n    A long\n    B long key\n") << "linha 3";
    QTest::newRow("long text") << head + "abcd | 1\n"
                               << "linha 6";
    QTest::newRow("no number") << head + "a | b\n"
                               << "linha 6";
    QTest::newRow("too many cells") << head + "a | 1 | 2\n"
                                    << "linha 6";
    QTest::newRow("unknown column") << head + "a | 1\n    C = 1\n"
                                    << "linha 7";
    QTest::newRow("nothing to continue") << head + "a | 1\n    | b\n"
                                         << "linha 7";
    QTest::newRow("repeated key") << head + "a | 1\na | 2\n"
                                  << "chave";
    QTest::newRow("foreign letter") << head + "\xC5\xBC | 1\n"
                                    << "caracteres";
}

void TableTextTest::saysWhereTheFaultIs()
{
    QFETCH(QByteArray, text);
    QFETCH(QString, place);
    const auto read = readTableText(write(text));
    QVERIFY(!read);
    QVERIFY2(read.error().text.contains(place), qPrintable(read.error().text));
}

void TableTextTest::everyType()
{
    QVERIFY(replaceFile(folder.filePath(QStringLiteral("ponto.bmp")), "BM\r\n"));
    const auto read = readTableText(write(R"(columns
    NAME   text 30  key
    PRICE  number
    DAY    date
    USED   logical
    MARK   graphic
rows
NAME            | PRICE | DAY        | USED
"  a\x7Cb\x09 " | -0.1  | 1899-12-30 | false
    MARK = ponto.bmp
)"));
    QVERIFY2(read, qPrintable(read ? QString() : read.error().text));
    const Table &table = **read;
    QCOMPARE(table.cell(0, 0).toString(), QStringLiteral("  a|b\t "));
    QCOMPARE(table.cell(0, 1).toDouble(), -0.1);
    QCOMPARE(table.cell(0, 2).toDate(), QDate(1899, 12, 30));
    QCOMPARE(table.cell(0, 3), QVariant(false));
    QCOMPARE(table.cell(0, 4).toByteArray(), QByteArray("BM\r\n"));
}

QTEST_GUILESS_MAIN(TableTextTest)
#include "tabletext_test.moc"
