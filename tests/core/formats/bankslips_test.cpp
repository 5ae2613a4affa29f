#include "formats/banklist.h"

#include "pagevalues.h"

#include <QTest>

namespace {

// A bank object with fixed values for its items.
QString object(const QString &bank, const QString &kind, const QStringList &values)
{
    QStringList list{bank};
    if (kind.isEmpty() ? !bankSlips().Monta_Campos_Bar(list) : (list += kind, !bankSlips().Monta_Campos(list)))
        return {};
    const int first = kind.isEmpty() ? 1 : 2;
    for (qsizetype i = first; i < list.size(); ++i)
        list[i] = list[i].first(37) + values.value(i - first);
    return list.join("\r\n");
}

Evaluated evaluated(const QString &bank, const QString &kind, const QStringList &values)
{
    const TestPage page;
    return BankText(object(bank, kind, values), kind.isEmpty() ? BankText::BarCode : BankText::Text, page.fields)
        .evaluate(page);
}

const QString Line = "Linha Digitável", Code = "Código do Banco", Number = "Nosso Número";

} // namespace

class BankSlipsTest : public QObject
{
    Q_OBJECT

private slots:
    // Examples that the banks publish for their layouts, and for the general slip.
    void slips_data()
    {
        QTest::addColumn<QString>("bank");
        QTest::addColumn<QStringList>("values");
        QTest::addColumn<QString>("barcode");
        QTest::addColumn<QString>("line");
        const auto row = [](const char *bank, const QStringList &values, const char *barcode, const char *line) {
            QTest::newRow(bank) << QString(bank) << values << QString(barcode) << QString(line);
        };
        row("341 - Itaú", {"110", "12345678", "57", "12345", "01052002", "123.45"},
            "34196166700000123451101234567880057123457000", "34191.10121 34567.880058 71234.570001 6 16670000012345");
        row("001 - Banco do Brasil", {"1238798", "7777700168", "18", "03022008", "135.00"},
            "00193377100000135000000001238798777770016818", "00190.00009 01238.798779 77700.168188 3 37710000013500");
        row("237 - Bradesco", {"31", "04", "317720028", "95279", "04072000", "0"},
            "23797100100000000000031040031772002800952790", "23790.03102 40031.772003 28009.527905 7 10010000000000");
        row("033 - Santander", {"0282033", "566612457800", "101", "15052003", "273.71"},
            "03398204600000273719028203356661245780020101", "03399.02827 03356.661243 57800.201014 8 20460000027371");
        row("104 - Caixa Econômica Federal", {"005507", "14222333777777777", "23082006", "321.12"},
            "10494324200000321120055077222133347777777771", "10490.05505 77222.133348 77777.777713 4 32420000032112");
        row("Geral", {"341", "9", "1101234567880057123457000", "01052002", "123.45"},
            "34196166700000123451101234567880057123457000", "34191.10121 34567.880058 71234.570001 6 16670000012345");
    }
    void slips()
    {
        QFETCH(QString, bank);
        QFETCH(QStringList, values);
        QTEST(evaluated(bank, {}, values).text, "barcode");
        QTEST(evaluated(bank, Line, values).text, "line");
    }

    void texts_data()
    {
        QTest::addColumn<QString>("bank");
        QTest::addColumn<QString>("kind");
        QTest::addColumn<QStringList>("values");
        QTest::addColumn<QString>("text");
        const auto row = [](const char *name, const char *bank, const QString &kind, const QStringList &values,
                            const char *text) {
            QTest::newRow(name) << QString(bank) << kind << values << QString(text);
        };
        row("Itaú, number", "341 - Itaú", Number, {"110", "12345678", "0057", "12345"}, "110/12345678-8");
        row("Itaú, wallet alone", "341 - Itaú", Number, {"126", "12345678", "9999", "99999"}, "126/12345678-5");
        row("Bradesco, number", "237 - Bradesco", Number, {"19", "2"}, "19/00000000002-8");
        row("Bradesco, P", "237 - Bradesco", Number, {"19", "1"}, "19/00000000001-P");
        row("Bradesco, 0", "237 - Bradesco", Number, {"19", "6"}, "19/00000000006-0");
        row("Santander, number", "033 - Santander", Number, {"566612457800"}, "566612457800-2");
        row("Caixa, number", "104 - Caixa Econômica Federal", Number, {"14000000000000019"}, "14000000000000019-7");
        row("Caixa, code of seven digits", "104 - Caixa Econômica Federal", Line,
            {"1100001", "14000000000000019", "22022025", "100.00"},
            "10491.10008 01000.100048 00000.001966 8 10000000010000");
        row("Banco do Brasil has no digit", "001 - Banco do Brasil", Number, {"1238798", "168"}, "12387980000000168");
        row("bank code", "341 - Itaú", Code, {}, "341-7");
        row("bank code with digit 0", "104 - Caixa Econômica Federal", Code, {}, "104-0");
        row("bank code of the general slip", "Geral", Code, {"1"}, "001-9");
    }
    void texts()
    {
        QFETCH(QString, bank);
        QFETCH(QString, kind);
        QFETCH(QStringList, values);
        QTEST(evaluated(bank, kind, values).text, "text");
    }

    void amountsAreNeverCut()
    {
        const auto barcode = [](const char *date, const char *amount) {
            return evaluated("341 - Itaú", {}, {"110", "12345678", "57", "12345", date, amount});
        };
        QCOMPARE(barcode("", "99999999.99").text.sliced(5, 14), "00009999999999");
        QCOMPARE(barcode("31129999", "1.234,5").text.sliced(5, 14), "00000000123450");
        for (const char *amount : {"100000000.00", "-1.00", "1.005", "1.000", "x"}) {
            const Evaluated answer = barcode("01052002", amount);
            QCOMPARE(answer.text, "00");
            QVERIFY2(!answer, amount);
            QCOMPARE(answer.wrongItem, QString("o item Valor do Documento não aceita \"%1\"").arg(amount));
        }
        QVERIFY(!barcode("31022024", "1.00"));
        QCOMPARE(barcode("06101997", "1.00").wrongItem, "o item Data de Vencimento não aceita \"06101997\"");
        const auto wrong = [](const char *wallet, const char *number) {
            return evaluated("341 - Itaú", {}, {wallet, number, "57", "12345", "01052002", "1"}).wrongItem;
        };
        QCOMPARE(wrong("198", "12345678"), "o item Carteira não aceita \"198\"");
        QCOMPARE(wrong("110", "123456789"), "o item Nosso Número não aceita \"123456789\"");
        QCOMPARE(wrong("110", ""), "o item Nosso Número está vazio");
    }

    void itemLines()
    {
        QStringList list{"341 - Itaú"};
        QVERIFY(bankSlips().Monta_Campos_Bar(list));
        QCOMPARE(list.last(), "Valor do Documento           F(11,2) *************************");
        BankItem item = BankItem::parse(list.last());
        QVERIFY(item.association.isEmpty());
        QCOMPARE(item.line(), list.last());
        item.association = "[VALOR]";
        QCOMPARE(item.line(), "Valor do Documento           F(11,2) [VALOR]");

        list = {"999 - Other"};
        QVERIFY(!bankSlips().Monta_Campos_Bar(list));
        list = {};
        QVERIFY(!bankSlips().Monta_Tipos_Text(list));
    }

    void fixedValues()
    {
        QCOMPARE(fixedBankValue({"", u'N', 5}, u"123"), "00123");
        QCOMPARE(fixedBankValue({"", u'S', 5}, u"1 2"), "10200");
        QCOMPARE(fixedBankValue({"", u'F', 7, 2}, u"1234"), "1234.00");
        QCOMPARE(fixedBankValue({"", u'D', 8}, u"31122009"), "31122009");
        QVERIFY(!fixedBankValue({"", u'F', 5, 2}, u"1234"));
        QVERIFY(!fixedBankValue({"", u'N', 2}, u"123"));
        QVERIFY(!fixedBankValue({"", u'N', 5}, u"-5"));
        QVERIFY(!fixedBankValue({"", u'F', 9, 2}, u"1234,5"));
        QVERIFY(!fixedBankValue({"", u'N', 30}, u"1")); // its line has room for 25 digits
        QVERIFY(!fixedBankValue({"", u'D', 8}, u"31022009"));
    }

    void composedInADialog()
    {
        BankList list = *BankList::open({}, BankText::Text);
        QCOMPARE(list.bank(), list.banks()[0]);
        QCOMPARE(list.kind(), list.kinds()[0]);
        QVERIFY(!list.hasAssociations());
        QVERIFY(list.chooseBank("237 - Bradesco"));
        QVERIFY(list.chooseKind(Number));
        list.associate(0, "19");
        list.associate(1, "[NUMERO]");
        QCOMPARE(list.text(), object("237 - Bradesco", Number, {"19", "[NUMERO]"}) + "\r\n");
        QCOMPARE(list.item(1).association, "[NUMERO]");

        // Stored, and opened again.
        const QString stored = list.text();
        list = *BankList::open(stored, BankText::Text);
        QCOMPARE(list.text(), stored);
        QVERIFY(list.refresh());
        QCOMPARE(list.text(), stored);
        QString message;
        QCOMPARE(list.missingField({"NUMERO"}, message), -1);
        QCOMPARE(list.missingField({"OUTRO"}, message), 1);
        QCOMPARE(message, "Campo de Dados NUMERO não foi Localizado");
        list.associate(1, {});
        QVERIFY(list.line(1).endsWith("*************************"));

        // A bank that nobody knows any more gives way to the first one; an item that changed loses its value.
        QCOMPARE(BankList::open(QString(stored).replace("237", "999"), BankText::Text)->bank(), list.banks()[0]);
        list = *BankList::open(QString(stored).replace("N(02)", "N(09)"), BankText::Text);
        QVERIFY(list.refresh());
        QVERIFY(list.item(0).association.isEmpty());
        QCOMPARE(list.item(1).association, "[NUMERO]");
    }

    void aLibraryThatFails()
    {
        struct Broken : BankLibrary
        {
            bool Monta_Bank(QStringList &list) const override { return bankSlips().Monta_Bank(list); }
            bool Monta_Tipos_Text(QStringList &) const override { return false; }
            bool Monta_Campos(QStringList &) const override { return false; }
            bool Monta_Campos_Bar(QStringList &) const override { return false; }
            bool Processa_TextBank(const QStringList &, QString &) const override { return false; }
            bool Processa_BarCodeBank(const QStringList &, QString &) const override { return false; }
        } const broken;
        QCOMPARE(BankList::open({}, BankText::Text, broken).error().text,
                 "lvbank.dll: Erro Fatal função monta_Tipos_Text");
        QCOMPARE(BankList::open({}, BankText::BarCode, broken).error().text,
                 "lvbank.dll: Erro Fatal função monta_campos_bar");
    }

    void fieldsGiveTheValues()
    {
        TestPage page;
        page.add("NUMERO", FieldType::String, "00000002-junk", 8);
        const QString start = object("237 - Bradesco", Number, {"19", "[numero]"});
        QCOMPARE(BankText(start, BankText::Text, page.fields).evaluate(page).text, "19/00000000002-8");
        for (const char *missing : {"[OUTRO]", "[VAZIO]", "*************************", ""}) {
            const QString text = object("237 - Bradesco", Number, {"19", missing});
            const Evaluated answer = BankText(text, BankText::Text, page.fields).evaluate(page);
            QCOMPARE(answer.text, "erro");
            QVERIFY2(!answer, missing);
            QVERIFY2(answer.wrongItem.contains("Nosso Número"), qPrintable(answer.wrongItem));
        }
    }
};

QTEST_GUILESS_MAIN(BankSlipsTest)
#include "bankslips_test.moc"
