#include "formats/barcodehints.h"
#include "formats/copiedtext.h"
#include "formats/fieldvalues.h"
#include "formats/readings.h"

#include <QDate>
#include <QTest>

class FieldValuesTest : public QObject
{
    Q_OBJECT

private slots:
    void unscannableBars_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("value");
        QTest::addColumn<QString>("why"); // part of it; empty: it can be read
        const auto row = [](const char *type, const char *value, const char *why) {
            QTest::addRow("%s %s", type, value) << type << value << QString::fromUtf8(why);
        };
        row("Code39", "*ABC-1*", "");
        row("Code39_S", "ABC-1", "asterisco");
        row("Code39", "*", "asterisco");
        row("Code39", "**", "");
        row("Code39", "*AB$*", "O código aceita");
        row("Ean13", "7896012202586", "");
        row("Ean13", "7896012202587", "é 6, e não 7");
        row("Ean13_B", "789601220258", "São 12 algarismos em vez de 13");
        row("Ean13dv", "590123412345", "");
        row("Ean13dv", "78960122025X", "O código aceita");
        row("Ean13dv", "7896012202586", "");
        row("Ean13dv_B", "7896012202587", "é 6, e não 7");
        row("Ean8dv", "78900226", "");
        row("Ean14dv", "17896012202583", "São 14 algarismos em vez de 13");
        row("ECTSymbol", "13.010-0507", "");
        row("BolhaCode6cpi", "1 1", "");
        row("Ean8", "78900226", "");
        row("I25", "12A4", "O código aceita");
        row("QrCode", "á", "");
    }
    void unscannableBars()
    {
        QFETCH(QString, type);
        QFETCH(QString, value);
        QFETCH(QString, why);
        const QString told = unscannable(value, type);
        QVERIFY2(why.isEmpty() ? told.isEmpty() : told.contains(why), qPrintable(told));
    }
    void checks_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("barcode");
        QTest::addColumn<QString>("value");
        QTest::addColumn<QString>("message");
        const QString date = "Campo do tipo Date - Formato válido (DDMMAAAA)",
                      time = "Campo do tipo Time - Formato válido (HHMMSS)",
                      both = "Campo do Tipo DateTime - Formato válido (DDMMAAAAHHMMSS)",
                      numeric = "Campo do Tipo Numeric - Caracteres válidos (0 - 9)",
                      decimal = "Campo do Tipo Float - Caracteres válidos (0 - 9)",
                      barcode = "Campo do Tipo BarCode - Valor incorreto";
        const auto row = [](const char *name, const char *type, const char *code, const char *value,
                            const QString &message = {}) {
            QTest::newRow(name) << QString(type) << QString(code) << QString(value) << message;
        };
        row("leap year", "Date", "", " 29022024 ");
        row("every fourth year is a leap year", "Date", "", "29021900");
        row("29 February", "Date", "", "29022023", date);
        row("31 April", "Date", "", "31042024", date);
        row("day 00", "Date", "", "00012024", date);
        row("month 13", "Date", "", "01132024", date);
        row("no date", "Date", "", "", date);
        row("letters in a date", "Date", "", "1-012024", date);
        row("last second", "Time", "", "235959");
        row("hour 24", "Time", "", "240000", time);
        row("second 60", "Time", "", "000060", time);
        row("date and time", "DateTime", "", "29022024235959");
        row("date without time", "DateTime", "", "29022024", both);
        row("check box in any case", "CheckBox", "", " s ");
        row("check box", "CheckBox", "", "X", "Campo do Tipo CheckBox - Valores válidos (S ou N)");
        row("group box", "GroupBox", "", "1,2");
        row("group box with letters", "GroupBox", "", "1;2", "Campo do Tipo GroupBox - Caracteres válidos (0 - 9)");
        row("sign anywhere", "Numeric", "", "12-3");
        row("no number", "Numeric", "", "12a", numeric);
        row("decimal point", "Float", "", "-1.5");
        row("decimal comma", "Float", "", "1,5", decimal);
        row("item of the image list", "Image", "", " logo ");
        row("other item", "Image", "", "SEAL", "Campo do Tipo Image - Item não encontrado na ImageList");
        row("any text", "Memo", "", "{}[]");
        row("Ean13", "BarCode", "Ean13", "7896012202586");
        row("Ean13 with a wrong digit", "BarCode", "Ean13", "7896012202587", barcode);
        row("Ean13 of twelve digits", "BarCode", "Ean13_B", "036000291452");
        row("Ean14", "BarCode", "Ean14", "17896012202583");
        row("Ean8", "BarCode", "Ean8", "78900226");
        row("Code128a in small letters", "BarCode", "Code128a_L", "abc", barcode);
        row("Code128b in small letters", "BarCode", "Code128b", "abc~");
        row("Code128b, single quote", "BarCode", "Code128b", "a'b", barcode);
        row("Code39", "BarCode", "Code39", "ABC-123");
        row("Code39, $", "BarCode", "Code39", "AB$", barcode);
        row("I25", "BarCode", "I25dv_M", "12 3", barcode);
        row("bubbles", "BarCode", "BolhaCode8cpi", "0102", barcode);
        row("type that isn't known", "BarCode", "Ean99", "?");
    }
    void checks()
    {
        QFETCH(QString, type);
        QFETCH(QString, barcode);
        QFETCH(QString, value);
        QTEST(ValidateFieldValue(fieldTypeOf(type), barcode, value, {"LOGO"}), "message");
    }

    void numbers()
    {
        QCOMPARE(NormalizeIntegerText(u" 12-3 ", 5), "-123");
        QCOMPARE(NormalizeIntegerText(u"A1", 5), "01");
        QCOMPARE(NormalizeIntegerText(u"-", 5), "0");
        QCOMPARE(NormalizeIntegerText(u"123456", 4), "1234");
        QCOMPARE(NormalizeIntegerText(u"  ", 4), "");
        QCOMPARE(NormalizeIntegerText(u"12.5", 2), "12");
        for (const QStringView other : {u"12.5", u"1.234", u"1,5"})
            QCOMPARE(NormalizeIntegerText(other, 6), std::nullopt);

        QCOMPARE(NormaliseNumericText(u"1-2-3", 10), "-123");
        QCOMPARE(NormaliseNumericText(u"-", 10), "0");
        QCOMPARE(NormaliseNumericText(u"123456", 4), "1234");
        QCOMPARE(NormaliseFloatText(u"12.5", 10, 2), "12.50");
        QCOMPARE(NormaliseFloatText(u"9999999999", 10, 2, true), "9999999.99");
        QCOMPARE(NormaliseFloatText(u"-.5", 10, 2), "-0.50");
        QCOMPARE(NormaliseFloatText(u"123456.789", 8, 2), "12345.70");
    }

    // Of a data file, in a field of 8 with 2 decimals: the same number or none.
    void decimals_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("number"); // null: none
        const auto row = [](const char *text, const char *number) {
            QTest::newRow(text) << QString(text) << QString(number);
        };
        row("12,5", "12.50");
        row("-,5", "-0.50");
        row("7", "7.00");
        row("-", "0.00");
        row(" ", "");
        row("R$ 1234.567", "1234.56");
        row("1.234,50", "1234.50");
        row("1 234,50", "1234.50");
        row("12345.678901", "12345.67");
        row("000123.45", "00123.45");
        row("0000000.45", "00000.45");
        row("-00001234.50", "-1234.50");
        row("1234.50-", "-1234.50");
        row("(1.234,50)", "-1234.50");
        row("–12,50", "-12.50");
        row("        12.50", "12.50");
        row("BRL12,50D", "12.50");
        row("100un", "100.00");
        row("12.50 por mês - paga", "12.50");
        row("120,5m2", "120.50");
        row("15 M3", "15.00");
        row("1.234, 50", "1234.50");
        row("1.234 ,50", "1234.50");
        row("R$ 1. 234,50", "1234.50");
        row("1 234 , 50 CR", "1234.50");
        row("Total....858", "858.00");
        row("Total....1.234", nullptr);
        row("Sub-total 12,50", nullptr);
        row("(12, 50)", "-12.50");
        row("10,00 até o dia 5", nullptr);
        row("IPTU 2025 350,00", nullptr);
        row("PARCELA 03     150,00", nullptr);
        row("Erro:502", nullptr);
        row("\"Err:502\"", nullptr);
        for (const char *other :
             {"123456.78",         "123456",     "-12345.00", "1,234.56",    "1.234.567", "12.50,",   "1,234,567",
              "1.2E+05",           "12/05/2026", "12-3",      "12 50",       "1'234.56",  "1’234.56", "1´234.56",
              "12,50, 3",          "*****",      "6O.28",     "1OO",         "12,O5",     "l2,50",    "150, 10 vezes",
              "1.234, 50 por mês", ", 50",       "3x 50,00",  "3 x R$ 50,00"})
            row(other, nullptr);
    }
    void decimals()
    {
        QFETCH(QString, number);
        QFETCH(QString, text);
        QCOMPARE(NormalizeDecimalText(text, 8, 2), number.isNull() ? std::nullopt : std::optional(number));
    }

    void credits()
    {
        const auto read = [](QStringView text) {
            const auto amount = WrittenAmount::read(text);
            return amount && amount->isCredit ? u'C' : amount && amount->isNegative ? u'-' : u' ';
        };
        for (const QStringView credit : {u"17308.85CR", u"12,50 cr", u" 12 C ", u"1,5 Crédito", u"12,50 (CR)",
                                         u"CR 12,50", u"R$ CR 12,50", u"R$menos 12,50"})
            QCOMPARE(read(credit), u'C');
        for (const QStringView negative :
             {u"(12,50)", u"R$ (12,50)", u"(R$ 12,50)", u"Rs ( 12,50 )", u"12,50 –", u"– 12,50", u"12,50-"})
            QCOMPARE(read(negative), u'-');
        for (const QStringView other :
             {u"12.50", u"12,50 D", u"CR", u"CR$ 12", u"12 creches", u"12,50 por CR", u"12 cm3", u""})
            QCOMPARE(read(other), u' ');
    }

    void copiedAmounts()
    {
        const std::pair<const char *, const char *> amounts[] = {
            {"R$ 1.234,50", "1.234,50"}, {"US$ 1,234.5", "1,234.5"}, {"-12,5 %", "-12,5"},
            {"1.234.567", "1.234.567"},  {"R$ 1 234,50", "1234,50"}, {"−7,25", "-7,25"},
            {"(R$ 7,25)\n", "-7,25"},    {"\u200b12\u00a0", "12"},   {"12/05", "12/05"},
            {"12 50", "12 50"},          {"1\t300", "1\t300"},       {"1\r\n300", "1\r\n300"},
            {"12,50 CR", "12,50 CR"},    {"120 kg", "120 kg"},       {"R$ -", "R$ -"},
            {"USD 12,50", "12,50"},      {"BRL 12,50", "12,50"},     {"CPF 12,50", "CPF 12,50"}};
        for (const auto &[copied, typed] : amounts)
            QCOMPARE(plainAmount(copied), typed);
    }

    void yearFirst()
    {
        QCOMPARE(withDayFirst("20101231"), "31122010");
        QCOMPARE(withDayFirst("2010-12-31"), "31122010");
        QCOMPARE(withDayFirst("19000101134500"), "01011900134500");
        QCOMPARE(withDayFirst("2099-12-31 13:45"), "31122099 13:45");
        for (const char *other : {"20102010", "19122026", "21000101", "20100231", "2010-1-31", "2010123", "20", ""})
            QCOMPARE(withDayFirst(other), other);
    }

    void serials()
    {
        QCOMPARE(DateTextToSerial(FieldType::Date, u"05032024"), 45356.0);
        QCOMPARE(DateTextToSerial(FieldType::DateTime, u"05032024180000"), 45356.75);
        QCOMPARE(DateTextToSerial(FieldType::Time, u"060000"), 0.25);
        for (const QStringView wrong : {u"29021900", u"0503202", u"050320241", u"05-32024", u""})
            QVERIFY2(!DateTextToSerial(FieldType::Date, wrong), qPrintable(wrong.toString()));
    }
};

QTEST_GUILESS_MAIN(FieldValuesTest)
#include "fieldvalues_test.moc"
