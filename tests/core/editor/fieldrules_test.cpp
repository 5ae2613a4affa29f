#include "editor/fieldrules.h"

#include <QtTest>

// What becomes of a field when its type, size, decimals or lines change, and which default values it takes.
class FieldRulesTest : public QObject
{
    Q_OBJECT
private slots:
    void types_data();
    void types();
    void barcodes_data();
    void barcodes();
    void sizes_data();
    void sizes();
    void lines();
    void values_data();
    void values();
};

static FieldRecord fieldOf(const QString &type, const QString &barcode = {})
{
    FieldRecord field;
    takeType(field, type);
    if (!barcode.isEmpty())
        takeBarcodeType(field, barcode);
    return field;
}

void FieldRulesTest::types_data()
{
    QTest::addColumn<int>("size");
    QTest::addColumn<int>("decimals");
    QTest::addColumn<int>("lines");
    QTest::addColumn<QString>("value");
    QTest::addColumn<QString>("mask");
    QTest::addColumn<QString>("sample");
    QTest::newRow("String") << 20 << 0 << 0 << QString(20, 'X') << "" << QString(20, 'X');
    QTest::newRow("Numeric") << 5 << 0 << 0 << "99999"
                             << "00000"
                             << "99999";
    QTest::newRow("Float") << 10 << 2 << 0 << "9999999.99"
                           << "9.999,99"
                           << "9.999.999,99";
    QTest::newRow("Date") << 8 << 0 << 0 << "01031999"
                          << "DD/MM/AAAA"
                          << "01/03/1999";
    QTest::newRow("Time") << 6 << 0 << 0 << "214515"
                          << "HH:MM:SS"
                          << "21:45:15";
    QTest::newRow("DateTime") << 14 << 0 << 0 << "01031999214515"
                              << "DD/MM/AAAA HH:MM:SS"
                              << "01/03/1999 21:45:15";
    QTest::newRow("CheckBox") << 1 << 0 << 0 << "S"
                              << ""
                              << "S";
    QTest::newRow("GroupBox") << 255 << 0 << 0 << "0"
                              << ""
                              << "0";
    QTest::newRow("Image") << 10 << 0 << 0 << ""
                           << ""
                           << "";
    QTest::newRow("FileImage") << 255 << 0 << 0 << ""
                               << ""
                               << "";
    QTest::newRow("Graphic") << 1 << 0 << 10 << "Numeric,Float"
                             << ""
                             << "Numeric,Float";
    QTest::newRow("BarCode") << 10 << 0 << 0 << "*99999999*"
                             << ""
                             << "*99999999*";
}

void FieldRulesTest::types()
{
    const FieldRecord field = fieldOf(QTest::currentDataTag());
    QTEST(field.size, "size");
    QTEST(field.decimals, "decimals");
    QTEST(field.lines, "lines");
    QTEST(field.value, "value");
    QTEST(field.printMask, "mask");
    if (field.type != "Graphic")
        QTEST(field.sample, "sample");
}

void FieldRulesTest::barcodes_data()
{
    QTest::addColumn<int>("size");
    QTest::addColumn<int>("typed");
    QTest::addColumn<int>("taken");
    QTest::addColumn<QString>("sample");
    QTest::newRow("I25_M") << 10 << 11 << 12 << "9999999999";
    QTest::newRow("I25") << 10 << 251 << 250 << "9999999999";
    QTest::newRow("I25dv") << 9 << 10 << 11 << "9999999999";
    QTest::newRow("I25dv_L") << 9 << 250 << 249 << "9999999999";
    QTest::newRow("Code128c_L") << 10 << 0 << 2 << "9999999999";
    QTest::newRow("Ean13dv_B") << 12 << 5 << 12 << "7896012202586";
    QTest::newRow("BolhaCode6cpi") << 10 << 200 << 128 << "1111111111";
    QTest::newRow("DataMatrix") << 10 << 255 << 255 << "0000000000";
}

void FieldRulesTest::barcodes()
{
    QFETCH(int, typed);
    FieldRecord field = fieldOf("BarCode", QTest::currentDataTag());
    QTEST(field.size, "size");
    QTEST(field.sample, "sample");
    QVERIFY(finishDefault(field));
    takeSize(field, typed);
    QTEST(field.size, "taken");
}

void FieldRulesTest::sizes_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("value");
    QTest::addColumn<int>("size");
    QTest::addColumn<QString>("fitted");
    QTest::newRow("sample grows") << "String"
                                  << "XXXXX" << 7 << "XXXXXXX";
    QTest::newRow("empty is a sample") << "String"
                                       << "" << 3 << "XXX";
    QTest::newRow("text is cut") << "String"
                                 << "fatura" << 3 << "fat";
    QTest::newRow("text is not filled") << "String"
                                        << "fat" << 6 << "fat";
    QTest::newRow("number sample") << "Numeric"
                                   << "99999" << 7 << "9999999";
    QTest::newRow("number above the limit") << "Numeric"
                                            << "99" << 25 << "99999999999999999999";
    QTest::newRow("decimals stay") << "Float"
                                   << "9999999.99" << 6 << "999.99";
    QTest::newRow("no room for decimals") << "Float"
                                          << "12.50" << 1 << "1.50";
    QTest::newRow("fixed") << "Date"
                           << "24122001" << 3 << "24122001";
}

void FieldRulesTest::sizes()
{
    QFETCH(QString, type);
    QFETCH(QString, value);
    QFETCH(int, size);
    FieldRecord field = fieldOf(type);
    field.value = value;
    takeSize(field, size);
    QTEST(field.value, "fitted");
}

void FieldRulesTest::lines()
{
    FieldRecord memo = fieldOf("Memo");
    takeLines(memo, 2);
    takeSize(memo, 3);
    QCOMPARE(memo.valueText, "XXX\r\nXXX\r\n");
    memo.valueText = "um\r\ndois\r\ntres\r\n";
    takeLines(memo, 300);
    QCOMPARE(memo.lines, 255);
    QCOMPARE(memo.valueText, "um\r\ndoi\r\ntre\r\n");

    FieldRecord chart = fieldOf("Graphic");
    takeLines(chart, 2);
    takeSize(chart, 2);
    QCOMPARE(chart.valueText.trimmed(), "1;1000.00;-1;0.00;-1\r\n1;1000.00;-1;0.00;-1");

    FieldRecord code = fieldOf("Numeric");
    takeSize(code, 8);
    QCOMPARE(code.sample, "99999999"); // all digits are printed
    code.printMask = "000-00";
    takeSize(code, 9);
    QCOMPARE(code.printMask, "000-00");
    code.printMask = "(00) 000-0000";
    takeSize(code, 8);
    QCOMPARE(code.printMask, "(00) 000-0000");
    takeSize(code, 9);
    takeSize(code, 10); // it would cut the last digit
    QCOMPARE(code.sample, "9999999999");

    FieldRecord price = fieldOf("Float");
    for (const char *mask : {"\"R$ \"9.999,99", "'R$ '9.999,99"}) {
        price.decimals = 2;
        price.printMask = mask;
        takeDecimals(price, 9);
        QCOMPARE(price.decimals, 8);
        QCOMPARE(price.printMask, "\"R$ \"9.999,99999999");
    }
    QCOMPARE(sizeLimits(price).least, 10);
}

void FieldRulesTest::values_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("value");
    QTest::addColumn<QString>("stored"); // or the beginning of the message
    QTest::newRow("negative") << "Numeric"
                              << "-12"
                              << "-12";
    QTest::newRow("a postal code") << "Numeric"
                                   << "12-345"
                                   << "12345";
    QTest::newRow("letter") << "Numeric"
                            << "12a"
                            << "O campo  espera um número inteiro";
    QTest::newRow("decimals filled") << "Float"
                                     << "12.5"
                                     << "12.50";
    QTest::newRow("comma") << "Float"
                           << "1.250,5"
                           << "1250.50";
    QTest::newRow("too long") << "Float"
                              << "12345678"
                              << "O campo  aceita no máximo";
    QTest::newRow("leap day") << "Date"
                              << "29021900"
                              << "29021900";
    QTest::newRow("no leap day") << "Date"
                                 << "29021901"
                                 << "Formato válido";
    QTest::newRow("no number in a date") << "Date"
                                         << "1-012001"
                                         << "Formato válido";
    QTest::newRow("no date") << "Date"
                             << ""
                             << "";
    QTest::newRow("no hour 24") << "Time"
                                << "240000"
                                << "Formato válido";
    QTest::newRow("date without time") << "DateTime"
                                       << "24122001"
                                       << "24122001";
    QTest::newRow("half a time") << "DateTime"
                                 << "2412200112"
                                 << "Formato válido";
    QTest::newRow("neither S nor N") << "CheckBox"
                                     << "X"
                                     << "Valores válidos";
    QTest::newRow("check digit") << "Ean13"
                                 << "7896012202587"
                                 << "Formato inválido";
    QTest::newRow("lower case in Code 128 A") << "Code128a_L"
                                              << "abc"
                                              << "Formato inválido";
}

void FieldRulesTest::values()
{
    QFETCH(QString, type);
    QFETCH(QString, value);
    QFETCH(QString, stored);
    const bool barcode = barcodeTypes().contains(type);
    FieldRecord field = fieldOf(barcode ? "BarCode" : type, barcode ? type : QString());
    field.value = value;
    const auto finished = finishDefault(field);
    const QString said = finished ? field.value : finished.error().text;
    QVERIFY2(finished ? said == stored : said.startsWith(stored), qPrintable(said));
}

QTEST_GUILESS_MAIN(FieldRulesTest)
#include "fieldrules_test.moc"
