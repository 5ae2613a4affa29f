#include "platform/checkdigits.h"
#include "platform/colors.h"
#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <QTest>

class BaseTest : public QObject
{
    Q_OBJECT
private slots:
    void everyByteIsOneCharacter();
    void lettersKeepTheirNumber();
    void lineEnds();
    void roundings();
    void numbers_data();
    void numbers();
    void smallServices();
};

void BaseTest::everyByteIsOneCharacter()
{
    QByteArray all;
    for (int byte = 0; byte < 256; ++byte)
        all += char(byte);
    const QString text = fromAnsi(all);
    QCOMPARE(text.size(), 256);
    QCOMPARE(toAnsi(text), all);
    QCOMPARE(text[0x80], QChar(0x20AC));
    QCOMPARE(text[0x81], QChar(0x81));
    QVERIFY(fitsAnsi(text));
    QVERIFY(!fitsAnsi(u"żółw"));
    QCOMPARE(toAnsi(u"aż"), QByteArray("a?"));
    QCOMPARE(toAnsi(u"\u0096"), QByteArray("\x96")); // as some editors read ANSI
    QCOMPARE(fromPc850("N\xC6o \x87"), QStringLiteral("Não ç"));
}

void BaseTest::lettersKeepTheirNumber()
{
    QCOMPARE(upper(u"ação ß ÷ ÿ œ"), QStringLiteral("AÇÃO ß ÷ Ÿ Œ"));
    QCOMPARE(lower(u"AÇÃO × Ÿ"), QStringLiteral("ação × ÿ"));
    QVERIFY(sameText(u"Página", u"PÁGINA"));
    QVERIFY(!sameText(u"Pagina", u"PÁGINA"));
}

void BaseTest::lineEnds()
{
    QCOMPARE(withCrLf(u"a\nb\r\nc\rd\n\n"), QStringLiteral("a\r\nb\r\nc\r\nd\r\n\r\n"));
    QCOMPARE(linesOf(u"a\r\n\r\nb\rc\n"), QStringList({"a", "", "b", "c"}));
    QCOMPARE(linesOf(u""), QStringList());
}

void BaseTest::roundings()
{
    struct Case
    {
        double value;
        qint64 even, up, down, away;
    };
    for (const Case &c : {Case{0.5, 0, 1, 0, 1}, Case{1.5, 2, 2, 1, 2}, Case{-0.5, 0, 0, -1, -1},
                          Case{-1.5, -2, -1, -2, -2}, Case{62.5, 62, 63, 62, 63}, Case{2.4999, 2, 2, 2, 2}}) {
        QCOMPARE(roundHalfEven(c.value), c.even);
        QCOMPARE(roundHalfUp(c.value), c.up);
        QCOMPARE(roundHalfDown(c.value), c.down);
        QCOMPARE(roundHalfAway(c.value), c.away);
    }
    QCOMPARE(scaleCeil(480, 203, 96), 1015); // doubles answer 1016
    QCOMPARE(scaleCeil(-7, 1, 2), -3);
    QCOMPARE(scaleFloor(-7, 1, 2), -4);
    QCOMPARE(scaleHalfEven(5, 1, 2), 2);
    QCOMPARE(scaleHalfEven(7, 1, 2), 4);
    QCOMPARE(scaleHalfEven(-5, 1, 2), -2);
}

void BaseTest::numbers_data()
{
    QTest::addColumn<double>("value");
    QTest::addColumn<QString>("general");
    QTest::addColumn<QString>("money");
    QTest::newRow("thousands") << 1234567.891 << "1234567.891"
                               << "1.234.567,89";
    QTest::newRow("half a cent that a double can't hold") << 1.005 << "1.005"
                                                          << "1,01";
    QTest::newRow("carries into a new digit") << 999.999 << "999.999"
                                              << "1.000,00";
    QTest::newRow("less than a cent") << 0.004 << "0.004"
                                      << "0,00";
    QTest::newRow("rounds up to a cent") << 0.005 << "0.005"
                                         << "0,01";
    QTest::newRow("never minus zero") << -0.001 << "-0.001"
                                      << "0,00";
    QTest::newRow("negative") << -1234.5 << "-1234.5"
                              << "-1.234,50";
    QTest::newRow("zero") << 0.0 << "0"
                          << "0,00";
    QTest::newRow("card number") << 4111111111111111.0 << "4111111111111111"
                                 << "4.111.111.111.111.111,00";
    QTest::newRow("more than the digits") << 1e20 << "1E20"
                                          << "100.000.000.000.000.000.000,00";
    QTest::newRow("tiny") << 0.00001234 << "0.00001234"
                          << "0,00";
}

void BaseTest::numbers()
{
    QFETCH(double, value);
    QTEST(FloatToStrPoint(value), "general");
    QTEST(fixedNumber(value, 2, NumberFormat::brazilian(), true), "money");
    double back = 0;
    QVERIFY(parseNumber(fixedNumber(value, 8, NumberFormat::brazilian(), true), back, NumberFormat::brazilian()));
    QVERIFY(qAbs(back - value) <= qAbs(value) * 1e-12);
    QVERIFY(!parseNumber(u"12a", back));
}

void BaseTest::smallServices()
{
    QCOMPARE(CalcCrc16Hex("123456789"), QStringLiteral("29B1"));
    QCOMPARE(CalcCrc16Hex(""), QStringLiteral("FFFF"));
    QCOMPARE(ExpandTabs("ab\tc"), QStringLiteral("ab      c"));
    QCOMPARE(StripStyleTags("{/b}a{/B}{/i}b{/S}"), QStringLiteral("ab"));
    QCOMPARE(CutTextUnlessTagged("abcdef", 3), QStringLiteral("abc"));
    QCOMPARE(CutTextUnlessTagged("{/B}abc", 3), QStringLiteral("{/B}abc"));
    QCOMPARE(ColorGroupOf(13107200), 2);
    QCOMPARE(ColorGroupOf(1), 0);
    QCOMPARE(Mod10CheckDigit("1234"), QStringLiteral("0"));
}

QTEST_APPLESS_MAIN(BaseTest)
#include "base_test.moc"
