#include "formats/printmask.h"

#include <QTest>

namespace {

struct Case
{
    const char *name, *type, *mask, *value, *result;
};

// Names say what is special; "Type mask value" where nothing is.
constexpr Case Cases[] = {
    {"day, month and year", "Date", "DD/MM/AAAA", "05031999", "05/03/1999"},
    {"without leading zeros", "Date", "D/M/AA", "05032024", "5/3/24"},
    {"short month in capitals", "Date", "D-MMM-AA", "05031999", "5-MAR-99"},
    {"year first", "Date", "AAAA.MM.DD", "05031999", "1999.03.05"},
    {"month first", "Date", "MM-DD-AAAA", "05031999", "03-05-1999"},
    {"day left out", "Date", "d/MMMM/AAAA", "05031999", "Março/1999"},
    {"month left out takes its separator along", "Date", "DD/m/AAAA", "05031999", "05/1999"},
    {"year left out", "Date", "DD/MM/a", "05031999", "05/03"},
    {"one separator character after each part", "Date", "DD de MMMM de AAAA", "05032024", "05 Março 2024"},
    {"a single A is the short year", "Date", "A/MM/DD", "05031999", "99/03/05"},
    {"letter missing", "Date", "MM/AAAA", "05031999", "03/1999"},
    {"month that doesn't exist", "Date", "DD/MMM/AAAA", "05131999", "05//1999"},
    {"empty date mask", "Date", "", "05031999", "9935"},
    {"no date", "Date", "DD/MM/AAAA", "", ""},

    {"24 hours", "Time", "HH:MM:SS", "134500", "13:45:00"},
    {"12 hours, afternoon", "Time", "hh:MM:SS", "214515", "09:45:15 pm"},
    {"small letters", "Time", "hh:mm", "134500", "01:45 pm"},
    {"noon is written 12 am", "Time", "hh:MM", "120000", "12:00 am"},
    {"midnight", "Time", "hh", "000000", "00 am"},
    {"always with colons", "Time", "HH.MM", "214515", "21:45"},
    {"empty time mask", "Time", "", "214515", "21"},

    {"date and time", "DateTime", "DD/MM/AAAA HH:MM:SS", "05031999214515", "05/03/1999 21:45:15"},
    {"date and 12 hours", "DateTime", "D/M/AA hh:MM", "05031999214515", "5/3/99 09:45 pm"},
    {"no time in the mask", "DateTime", "DD/MM/AAAA", "05031999214515", "05/03/1999"},

    {"every zero under # is blank", "Numeric", "#####", "102", "  1 2"},
    {"zeros in front", "Numeric", "00000", "102", "00102"},
    {"literals stay", "Numeric", "###.###", "1050", "  1. 5 "},
    {"tax number", "Numeric", "000.000.000-00", "12345678901", "123.456.789-01"},
    {"tax number with blanks", "Numeric", "###.###.###-##", "12345678901", "123.456.789- 1"},
    {"longer than the mask", "Numeric", "####", "123456", "1234"},
    {"sign in place of a blank", "Numeric", "###", "-12", "-12"},
    {"sign in place of a zero", "Numeric", "000", "-25", "-25"},
    {"sign in front of a digit that counts", "Numeric", "000", "-125", "-125"},
    {"sign in front of a cut number", "Numeric", "00000", "-123456", "-12345"},
    {"empty numeric mask", "Numeric", "", "-5", "-"},
    {"no number", "Numeric", "000", "", ""},

    {"decimals and thousands", "Float", "9.999,99", "1234567.5", "1.234.567,50"},
    {"separators of other countries", "Float", "9,999.99", "1234.5", "1,234.50"},
    {"no separators", "Float", "9999", "1234.5", "1234"},
    {"five characters: thousands only", "Float", "9.999", "1234.5", "1.234"},
    {"five characters with decimals", "Float", "99,99", "1234.5", "1234,50"},
    {"five characters with #", "Float", "#,###", "1234", "1,234"},
    {"four characters: decimals", "Float", "9,99", "2.999", "2,99"},
    {"zero prints nothing without a 9", "Float", "#.###,##", "0.00", ""},
    {"zero", "Float", "9.999,99", "0.00", "0,00"},
    {"currency in double quotes", "Float", "\"R$\"9.999,99", "1234.5", "R$1.234,50"},
    {"currency in single quotes, negative", "Float", "'R$'9.999,99", "-5", "-R$5,00"},
    {"separators in the currency", "Float", "\"U.S.\"9,99", "1234.5", "U.S.1234,50"},
    {"currency behind, negative", "Float", "9.999,99' US$'", "-1234.5", "-1.234,50 US$"},
    {"text without quotes loses its ends", "Float", "R$ 9,99", "1234.5", "$1234,50"},
    {"negative", "Float", "9.999,99", "-1234.5", "-1.234,50"},
    {"below one", "Float", "9.999,99", "0.05", "0,05"},
    {"empty float mask", "Float", "", "1234.5", "1234"},

    {"empty string mask", "String", "", "AbC", "AbC"},
    {"letter without a comma counts for nothing", "String", "U", "abcdef", "abcdef"},
    {"capitals, accents too", "String", "u,n", "coração", "CORAÇÃO"},
    {"small letters", "String", "L,N", "ÀbC", "àbc"},
    {"positions", "String", "U,S,2,4", "abcdef", "BCD"},
    {"end before start", "String", "N,S,5,3", "ABCDEFG", ""},
    {"start without the comma behind it", "String", "U,S,3", "abcdef", "ABCDEF"},
    {"positions beyond the value", "String", "N,S,5,99", "ABCDEFG", "EFG"},
    {"positions that are no numbers", "String", "N,S,x,y", "ABC", "ABC"},

    {"two columns", "String", "@3,R,1,4,L,0", "7|AB", "  7 AB  "},
    {"more fields than columns", "String", "@4,R,1,3,C,0", "AB|CD|EFG|H", "  AB CD EFGH"},
    {"field cut to its column", "String", "@4,L,1", "ABCDEFG", "ABCD"},
    {"last spacing without a comma", "String", "@2,L,3", "A|", "A    "},
    {"alignment without a comma", "String", "@4,R", "AB", "AB  "},

    {"check box", "CheckBox", "", "s", "S"},
    {"types without a mask", "Memo", "U,N", "text", "text"},
};

} // namespace

class PrintMaskTest : public QObject
{
    Q_OBJECT

private slots:
    void masks_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("mask");
        QTest::addColumn<QString>("value");
        QTest::addColumn<QString>("result");
        for (const Case &one : Cases)
            QTest::newRow(one.name) << one.type << one.mask << one.value << one.result;
    }
    void masks()
    {
        QFETCH(QString, type);
        QFETCH(QString, mask);
        QFETCH(QString, value);
        QTEST(FormatByMask(type, {}, mask, value, 20), "result");
    }

    void barcodes_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<int>("size");
        QTest::addColumn<QString>("value");
        QTest::addColumn<QString>("result");
        QTest::newRow("Ean13dv") << "Ean13dv" << 12 << "789601220258"
                                 << "7896012202586";
        QTest::newRow("Ean13") << "Ean13" << 13 << "789601220258"
                               << "0789601220258";
        QTest::newRow("Ean14dv") << "Ean14dv" << 13 << "1789601220258"
                                 << "17896012202583";
        QTest::newRow("Ean8dv") << "Ean8dv" << 7 << " 7890022 "
                                << "78900226";
        QTest::newRow("I25dv") << "I25dv" << 9 << "999999999"
                               << "9999999999";
        QTest::newRow("Code128c_L") << "Code128c_L" << 6 << "123"
                                    << "000123";
        QTest::newRow("ECTSymboldv") << "ECTSymboldv" << 3 << "123"
                                     << "1234";
        QTest::newRow("bubbles are filled behind") << "BolhaCode6cpi" << 5 << "101"
                                                   << "10100";
        QTest::newRow("blank") << "Ean13" << 13 << "  "
                               << "";
        QTest::newRow("type that isn't known") << "Ean99" << 13 << "123"
                                               << "";
    }
    void barcodes()
    {
        QFETCH(QString, type);
        QFETCH(int, size);
        QFETCH(QString, value);
        QTEST(FormatByMask(u"BarCode", type, u"000", value, size), "result");
    }

    // A mask comes from a project file; a hostile one must not ask for gigabytes.
    void hostileGroups()
    {
        const QString mask = "@" + QString("9,L,9,").repeated(80) + "1,L,2000000000";
        QCOMPARE(maskGroups(mask).size(), 50);
        QVERIFY(FormatStringMask(u"@1,L,2000000000", u"a|b").size() < 40000);
    }
};

QTEST_GUILESS_MAIN(PrintMaskTest)
#include "printmask_test.moc"
