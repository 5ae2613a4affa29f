#include "formats/slipdigits.h"

#include <QTest>

class SlipDigitsTest : public QObject
{
    Q_OBJECT

private slots:
    void checkDigits_data()
    {
        QTest::addColumn<QString>("digits");
        QTest::addColumn<int>("rule");
        QTest::addColumn<QString>("digit");
        // By hand: 5 x 2 = 10 leaves 10, 1 x 2 = 2 leaves 2, 55 gives 10 + 15 = 25, which leaves 3; 6 gives 12, 1.
        for (const auto &[name, digits, rule, digit] : {std::tuple{"slip, remainder 0", "0", SlipDigit, "1"},
                                                        {"slip, remainder 1", "6", SlipDigit, "1"},
                                                        {"slip, remainder 10", "5", SlipDigit, "1"},
                                                        {"slip", "55", SlipDigit, "8"},
                                                        {"remainder 0 gives 1", "0", ZeroOneDigit, "1"},
                                                        {"remainder 1 gives 0", "6", ZeroOneDigit, "0"},
                                                        {"never 0", "6", NeverZero, "1"},
                                                        {"remainder itself", "55", RemainderDigit, "3"},
                                                        {"remainder 10 is X", "5", RemainderDigit, "X"},
                                                        {"10 is 0", "6", TenIsZero, "0"},
                                                        {"11 is 0", "0", SmallIsZero, "0"},
                                                        {"ten times the sum", "55", TenfoldDigit, "8"},
                                                        {"ten times the sum, 10 is 0", "6", TenfoldDigit, "0"}})
            QTest::newRow(name) << digits << int(rule) << digit;
    }
    void checkDigits()
    {
        QFETCH(QString, digits);
        QFETCH(int, rule);
        QTEST(QString(modulo11Digit(digits, rule)), "digit");
    }

    void modulo10()
    {
        QCOMPARE(modulo10Digit(u"01230067896"), 3);
        QCOMPARE(modulo10Digit(u"341911012"), 1);
        QCOMPARE(modulo10Digit(u"0"), 0);
    }

    void factors_data()
    {
        QTest::addColumn<QDate>("due");
        QTest::addColumn<QString>("factor");
        QTest::newRow("base date") << QDate(1997, 10, 7) << "0000";
        QTest::newRow("first of four digits") << QDate(2000, 7, 3) << "1000";
        QTest::newRow("last before the restart") << QDate(2025, 2, 21) << "9999";
        QTest::newRow("restart") << QDate(2025, 2, 22) << "1000";
        QTest::newRow("after the restart") << QDate(2035, 7, 9) << "4789";
        QTest::newRow("last of the second round") << QDate(2049, 10, 13) << "9999";
        QTest::newRow("third round") << QDate(2049, 10, 15) << "1001";
        QTest::newRow("before the base date") << QDate(1990, 1, 1) << "2836";
        QTest::newRow("no due date") << QDate(9999, 12, 31) << "0000";
        QTest::newRow("no date") << QDate() << "0000";
    }
    void factors()
    {
        QFETCH(QDate, due);
        QTEST(dueDateFactor(due), "factor");
    }

    // The worked example that the bank publishes for its layout.
    void barcodeAndLine()
    {
        const QString barcode = slipBarcode(u"3419166700000123451101234567880057123457000");
        QCOMPARE(barcode, "34196166700000123451101234567880057123457000");
        QCOMPARE(slipLine(barcode), "34191.10121 34567.880058 71234.570001 6 16670000012345");
    }
};

QTEST_GUILESS_MAIN(SlipDigitsTest)
#include "slipdigits_test.moc"
