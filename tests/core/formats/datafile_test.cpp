#include "formats/datafile.h"

#include <QTest>

class DataFileLinesTest : public QObject
{
    Q_OBJECT
private slots:
    void numbers_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<double>("value");
        QTest::addColumn<QByteArray>("line");

        QTest::newRow("a half goes away from zero") << "Numeric" << 2.5 << QByteArray("3");
        QTest::newRow("below zero too") << "Numeric" << -2.5 << QByteArray("-3");
        QTest::newRow("no minus before a zero") << "Numeric" << -0.4 << QByteArray("0");
        QTest::newRow("six decimals") << "Float" << 125.5 << QByteArray("125.500000");
        QTest::newRow("money as people round it") << "Float" << 1.0000005 << QByteArray("1.000001");
        QTest::newRow("a carry into the whole part") << "Float" << -0.9999999 << QByteArray("-1.000000");
        QTest::newRow("a large amount") << "Float" << 123456789012.25 << QByteArray("123456789012.250000");
        QTest::newRow("a date without its time") << "Date" << 45292.75 << QByteArray("01012024");
        QTest::newRow("no date") << "Date" << 0.0 << QByteArray();
        QTest::newRow("a time computed from seconds")
            << "Time" << (13 * 3600 + 5 * 60 + 9) / 86400.0 << QByteArray("130509");
        QTest::newRow("no time") << "Time" << 0.0 << QByteArray();
        QTest::newRow("date and time") << "DateTime" << 45292.5 << QByteArray("01012024120000");
        QTest::newRow("the first day counts as no date and time") << "DateTime" << 1.0 << QByteArray();
    }
    void numbers()
    {
        QFETCH(QString, type);
        QFETCH(double, value);
        QFETCH(QByteArray, line);
        QByteArray lines;
        DataFile::appendNumber(lines, DataFile::valueForm(type), value);
        QCOMPARE(lines, line + "\r\n");
    }

    void texts()
    {
        QByteArray lines;
        DataFile::appendText(lines, "ABCDEFGH", 5);
        DataFile::appendText(lines, "first\r\nsecond\nthird\r\n", 40);
        DataFile::appendText(lines, "");
        QCOMPARE(lines, QByteArray("ABCDE\r\nfirst second third\r\n\r\n"));
    }

    void linesOfAMemo()
    {
        const auto memo = [](QByteArrayView text, int count) {
            QByteArray lines;
            DataFile::appendLines(lines, text, count);
            return lines;
        };
        QCOMPARE(memo("A\r\n\r\nB\r\n", 3), QByteArray("A\r\n\r\nB\r\n"));
        QCOMPARE(memo("A\rB\nC\r\nD", 3), QByteArray("A\r\nB\r\nC\r\n"));
        QCOMPARE(memo("A", 3), QByteArray("A\r\n\r\n\r\n"));
    }
};

QTEST_GUILESS_MAIN(DataFileLinesTest)
#include "datafile_test.moc"
