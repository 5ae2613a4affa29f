#include "entry/fieldinput.h"
#include "entry/pagechecks.h"
#include "platform/files.h"
#include "platform/text.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QTest>

// What an operator may type, what the data file gets of it, and what a page is asked before it is left.
class EntryChecksTest : public QObject
{
    Q_OBJECT
private slots:
    void typed_data();
    void typed();
    void pasted();
    void options();
    void rules_data();
    void rules();
    void pages_data();
    void pages();
};

void EntryChecksTest::typed_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("settings"); // "size=5 decimals=2 ..."
    QTest::addColumn<QString>("input");
    QTest::addColumn<QString>("stored"); // null: refused
    const auto row = [](const char *name, const char *type, const char *settings, const char *input,
                        const char *stored) {
        QTest::newRow(name) << type << settings << QString::fromUtf8(input)
                            << (stored ? QString::fromUtf8(stored) : QString());
    };
    row("an empty text fits every type", "Date", "", " ", "");
    row("20 digits", "Numeric", "size=20", "12345678901234567890", "12345678901234567890");
    row("no digit is cut", "Numeric", "size=3", "1234", nullptr);
    row("no decimals in whole numbers", "Numeric", "size=5", "1,5", nullptr);
    row("a comma becomes a point", "Float", "size=10 decimals=2", "-1234,5", "-1234.50");
    row("thousands may be pasted", "Float", "size=10 decimals=2", "1.234,50", "1234.50");
    row("and without decimals", "Float", "size=10 decimals=2", "1.234", "1234.00");
    row("millions", "Float", "size=12 decimals=2", "-1.234.567,8", "-1234567.80");
    row("the point of the number keys", "Float", "size=10 decimals=2", "12.5", "12.50");
    row("among many decimals", "Float", "size=10 decimals=3", "1.234", "1.234");
    row("half, written in full", "Float", "size=10 decimals=2", "0.500", nullptr);
    row("points anywhere", "Float", "size=10 decimals=2", "12.34.5", nullptr);
    row("a CPF as it is printed", "Numeric", "size=11 mask=000.000.000-00", "123.456.789-09", "12345678909");
    row("thousands of a whole number", "Numeric", "size=7", "1.234", "1234");
    row("a point before decimals", "Numeric", "size=7 mask=000.000", "88.5", nullptr);
    row("digits before the comma are never cut", "Float", "size=6 decimals=2", "1234,5", nullptr);
    row("nor decimals", "Float", "size=10 decimals=2", "1,234", nullptr);
    row("a sign alone", "Float", "size=10 decimals=2", "-", nullptr);
    row("below the range", "Float", "size=10 decimals=2 min=0.5", "0,49", nullptr);
    row("the limit itself", "Numeric", "size=5 max=100", "100", "100");
    row("above the range", "Numeric", "size=5 max=100", "101", nullptr);
    row("a date in digits", "Date", "size=8", "29022024", "29022024");
    row("with single digits", "Date", "size=8", "1/2/2024", "01022024");
    row("a year has four digits", "Date", "size=8", "01/02/95", nullptr);
    row("no such day", "Date", "size=8", "31/04/2024", nullptr);
    row("a time without seconds", "Time", "size=6", "9:05", "090500");
    row("date and time", "DateTime", "size=14", "01/02/2024 12:30", "01022024123000");
    row("a small letter", "CheckBox", "size=1", "s", "S");
    row("neither yes nor no", "CheckBox", "size=1", "x", nullptr);
    row("a value of the list", "String", "size=10 list=AZUL;VERDE", "verde", "VERDE");
    row("none of the list", "String", "size=10 list=AZUL;VERDE", "ver", nullptr);
    row("in capitals", "String", "size=10 case=2", "ação", "AÇÃO");
    row("too long", "String", "size=3 case=1", "abcd", nullptr);
    row("a wide line goes on in the next", "Memo", "size=10 lines=3", "um texto bem longo\r\nfim",
        "um texto\r\nbem longo\r\nfim");
    row("more lines than there are", "Memo", "size=10 lines=1", "a\r\nb", nullptr);
    row("a copied file", "FileImage", "size=100", "file:///home/ana/Minha%20foto.png", "/home/ana/Minha foto.png");
    row("a check digit", "BarCode", "size=13 barcode=Ean13", "7896012202587", nullptr);
}

void EntryChecksTest::typed()
{
    QFETCH(QString, type);
    QFETCH(QString, settings);
    QFETCH(QString, input);
    QFETCH(QString, stored);
    FieldLayout field;
    field.record.type = type;
    field.record.typedCase = 1;
    field.type = fieldTypeOf(type);
    for (const QString &setting : settings.split(u' ', Qt::SkipEmptyParts)) {
        const QString key = setting.section(u'=', 0, 0), value = setting.section(u'=', 1);
        if (key == "size")
            field.record.size = value.toInt();
        else if (key == "decimals")
            field.record.decimals = value.toInt();
        else if (key == "lines")
            field.lines = field.record.lines = value.toInt();
        else if (key == "case")
            field.record.typedCase = value.toInt();
        else if (key == "min")
            field.record.rangeMin = value.toDouble();
        else if (key == "max")
            field.record.rangeMax = value.toDouble();
        else if (key == "mask")
            field.record.printMask = value;
        else if (key == "barcode")
            field.record.barcodeType = value;
        else
            field.record.combo = QString(value).replace(u';', u'\n');
    }
    const auto done = storedValue(field, input);
    QCOMPARE(bool(done), !stored.isNull());
    if (!done) {
        QVERIFY(!done.error().text.isEmpty());
        return;
    }
    QCOMPARE(*done, stored);
    const auto again = storedValue(field, typedText(field, stored)); // what is shown may be typed as it is
    QVERIFY(again);
    QCOMPARE(*again, stored);
    QVERIFY(mayBeTyped(field, typedText(field, stored)));
}

void EntryChecksTest::pasted()
{
    const auto stored = [](FieldType type, const QString &mask, const QString &text) {
        FieldLayout field;
        field.type = type;
        field.record.type = type == FieldType::Float ? "Float" : type == FieldType::Date ? "Date" : "Numeric";
        field.record.size = 12;
        field.record.decimals = type == FieldType::Float ? 2 : 0;
        field.record.printMask = mask;
        const auto value = storedValue(field, withoutFormat(field, text));
        return value ? *value : QStringLiteral("refused");
    };
    QCOMPARE(stored(FieldType::Float, "9.999,99", "R$ 1 234,50"), "1234.50");
    QCOMPARE(stored(FieldType::Float, "9.999,99", "12 50"), "refused");
    QCOMPARE(stored(FieldType::Float, "9.999,99' m2'", "122,50 m2"), "refused"); // not 1,50
    QCOMPARE(stored(FieldType::Numeric, "", "529 982 247 25"), "52998224725");
    QCOMPARE(stored(FieldType::Date, "DD/MM/AAAA", "2010-03-01"), "01032010");
}

void EntryChecksTest::options()
{
    FieldLayout field;
    QCOMPARE(withOption(field, "0,2", 1), "0,1,2");
    QCOMPARE(withOption(field, "0,2", 0), "2");
    field.record.singleChoice = 1; // a single choice
    QCOMPARE(withOption(field, "0", 2), "2");
}

void EntryChecksTest::rules_data()
{
    QTest::addColumn<QString>("left");
    QTest::addColumn<QString>("comparison");
    QTest::addColumn<QString>("right");
    QTest::addColumn<bool>("holds");
    QTest::newRow("a negative number is smaller") << "-5"
                                                  << "<"
                                                  << "3" << true;
    QTest::newRow("of two, the one nearer to 0 is larger") << "-5"
                                                           << ">"
                                                           << "-12" << true;
    QTest::newRow("minus nothing") << "-0.00"
                                   << "="
                                   << "0" << true;
    QTest::newRow("20 digits") << "12345678901234567891"
                               << ">"
                               << "12345678901234567890" << true;
    QTest::newRow("texts") << "B"
                           << ">"
                           << "A" << true;
    QTest::newRow("a CPF without its leading zero") << "1234567890"
                                                    << "CPF"
                                                    << "" << true;
    QTest::newRow("a wrong CPF") << "1234567891"
                                 << "CPF"
                                 << "" << false;
    QTest::newRow("a CGC without its leading zeros") << "191"
                                                     << "CGC"
                                                     << "" << true;
    QTest::newRow("a CGC with letters") << "12ABC34501DE35"
                                        << "CGC"
                                        << "" << true;
}

void EntryChecksTest::rules()
{
    QFETCH(QString, left);
    QFETCH(QString, comparison);
    QFETCH(QString, right);
    QTEST(ruleHolds(left, comparison, right), "holds");
}

void EntryChecksTest::pages_data()
{
    QTest::addColumn<QStringList>("labels"); // "name;total;part;day"
    QTest::addColumn<QString>("fault");      // "record.slot text"
    QTest::newRow("all is well") << QStringList{"Ana;10.00;-2.00;01012024"} << "";
    QTest::newRow("a label that holds its defaults") << QStringList{"Ana;1.00;;", "XXXX;;;"} << "";
    QTest::newRow("a mandatory field") << QStringList{"Ana;1.00;;", ";1.00;;"} << "2.0 O campo Nome é obrigatório";
    QTest::newRow("which still holds its placeholder")
        << QStringList{"XXXX;1.00;;"} << "1.0 O campo Nome é obrigatório";
    QTest::newRow("a rule names a later field") << QStringList{"Ana;1.00;2.00;"} << "1.1 Maior que o total";
    QTest::newRow("an empty field breaks no rule") << QStringList{"Ana;;2.00;"} << "";
    QTest::newRow("days are compared, not their digits") << QStringList{"Ana;;;31122023"} << "1.3 Antes de 2024";
    QTest::newRow("a rule names a field that is gone")
        << QStringList{"Ana;;;;7"}
        << "1.4 A regra do campo NOTA tem um erro e não pôde ser conferida: [NOTA] < [ANTIGO]. Avise quem preparou o "
           "formulário.";
}

void EntryChecksTest::pages()
{
    QFETCH(QStringList, labels);
    const QTemporaryDir folder;
    QByteArray data = "@BEGIN_PAGE P\r\n";
    for (qsizetype i = 0; i < labels.size(); ++i)
        data += "@BEGIN_RECORD " + QByteArray::number(i + 1) + "\r\n" + toAnsi(labels[i]).replace(";", "\r\n") +
                "\r\n@END_RECORD\r\n";
    QVERIFY(replaceFile(folder.filePath("data.txt"), data + "@END_PAGE\r\n"));
    QVERIFY(replaceFile(folder.filePath("project.txt"),
                        "project Teste\npage P\n cells = 2x1\n"
                        "field NOME String 20\n AUX3 = 1\n SUMARY = Nome\n sample = XXXX\n"
                        "field TOTAL Float 10.2\n COMBO = @EXP1=[TOTAL]@OPER=>=@EXP2=[PARTE]@MSG=Maior que o total\n"
                        "field PARTE Float 10.2\n"
                        "field DIA Date\n COMBO = @EXP1=[DIA]@OPER=>=@EXP2=01012024@MSG=Antes de 2024\n"
                        " | @EXP1=[DIA]@OPER=<@EXP2=1/1/2100@MSG=Depois de 2099\n"
                        "field NOTA Numeric 4\n COMBO = @EXP1=[NOTA]@OPER=<@EXP2=[ANTIGO]@MSG=Alta demais\n"));
    auto content = readProjectText(folder.path());
    QVERIFY2(content, content ? "" : qPrintable(content.error().text));
    Host host;
    TypedDocument document(*content, folder.path(), host);
    QVERIFY(document.open(folder.filePath("data.txt")));
    const auto fault = faultInDocument(document, [](int) { return true; });
    QTEST(fault ? QStringLiteral("%1.%2 %3").arg(fault->at.record).arg(fault->at.slot).arg(fault->text) : QString(""),
          "fault");
}

QTEST_MAIN(EntryChecksTest)
#include "entrychecks_test.moc"
