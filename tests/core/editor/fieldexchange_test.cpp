/*
 * Checks the two ways in which fields arrive as text: the copy format that fieldSetText writes and
 * readFieldSet reads, and the list with bars that readFieldList reads. Both give a FieldSet with
 * the usable fields and, in leftOut, what couldn't be used. addFields then puts the set into a
 * project, where names that are taken get changed. The data tables hold the damaged or careless
 * input, one case to a row.
 */
#include "editor/fieldexchange.h"
#include "editor/fieldrules.h"
#include "editorfixture.h"

// Fields as text and back, and lists of columns with the mistakes that people make.
class FieldExchangeTest : public QObject
{
    Q_OBJECT
private slots:
    void thereAndBack();
    void damagedSets_data();
    void damagedSets();
    void names_data();
    void names();
    void lists_data();
    void lists();
};

// The value is chosen to strain the format: it has an empty line and a line starting with the
// bracket that closes a value of several lines. The key is set to show that it doesn't travel.
static FieldRecord sampleField()
{
    FieldRecord field;
    takeType(field, "Memo");
    field.description = "OBS";
    field.valueText = "um\r\n) dois\r\n\r\ntres";
    field.summary = "Observação:";
    field.required = 'N';
    field.rangeMin = 1.5;
    field.singleChoice = -1;
    field.combo = "A=1\r\nB=2";
    field.keyCode = "PK";
    return field;
}

void FieldExchangeTest::thereAndBack()
{
    const QString text = fieldSetText({sampleField(), sampleField()});
    QVERIFY(text.startsWith("BEGIN_COPY;\r\nBEGIN_FIELD: OBS\r\n    TYPEFIELD: Memo\r\n    FIELDVALUE: \r\n"));
    // Following lines are indented by four blanks, and a bracket alone on its line ends the value.
    // The line ") dois" has more behind the bracket and so remains text.
    QVERIFY(text.contains("    VALUETEXT: (um\r\n    ) dois\r\n    \r\n    tres\r\n    )\r\n    SUMARY: Observação:"));
    QVERIFY(text.endsWith("    )\r\nEND_FIELD;\r\nEND_COPY;\r\n"));
    auto set = readFieldSet(text);
    QVERIFY(set);
    QCOMPARE(set->leftOut, QStringList());
    QCOMPARE(set->fields.size(), 2u);
    QCOMPARE(set->fields[1].valueText, sampleField().valueText);
    QCOMPARE(set->fields[1].keyCode, "");
    // Writing what was read must give the same text again, which also covers the members not
    // compared one by one.
    QCOMPARE(fieldSetText(set->fields), text);

    OpenPage open("field OBS String 5\n");
    // The project already has an OBS and the set brings two more, so the last one must become
    // OBS2.
    VERIFY_DONE(addFields(open.editor, *set));
    QCOMPARE(open.editor.fields()[2].description, "OBS2");
    QCOMPARE(open.editor.fields()[2].code, 3);
}

void FieldExchangeTest::damagedSets_data()
{
    QTest::addColumn<QString>("what");
    QTest::addColumn<QString>("with");
    QTest::addColumn<int>("read");
    // The last column is how many of the two fields survive. Just the first occurrence is
    // replaced, so one field is damaged and the other must still be read.
    QTest::newRow("whole") << ""
                           << "" << 2;
    QTest::newRow("a size that is no number") << "FIELDSIZE: 10"
                                              << "FIELDSIZE: dez" << 1;
    QTest::newRow("a line is missing") << "    SUMARY: Observação:\r\n"
                                       << "" << 1;
    QTest::newRow("a type that there isn't") << "TYPEFIELD: Memo"
                                             << "TYPEFIELD: Mapa" << 1;
    // Without the closing line the last field counts as cut off and is left out; the first is
    // kept.
    QTest::newRow("no end") << "END_COPY;\r\n"
                            << "" << 1;
    // A decimal comma is accepted, so both fields stay.
    QTest::newRow("a comma in a number") << "RANGEMIN: 1.5"
                                         << "RANGEMIN: 1,5" << 2;
}

void FieldExchangeTest::damagedSets()
{
    QFETCH(QString, what);
    QFETCH(QString, with);
    QString text = fieldSetText({sampleField(), sampleField()});
    if (!what.isEmpty())
        text.replace(text.indexOf(what), what.size(), with);
    const auto set = readFieldSet(text);
    QVERIFY(set);
    QTEST(int(set->fields.size()), "read");
    // Each field that isn't read must be reported: 2 minus 1 read leaves one entry.
    QCOMPARE(set->leftOut.size(), 2 - int(set->fields.size()));
    // A size beyond the limit is brought down to 255 and doesn't cost the field. In the row with
    // "dez" just the intact second field has a size to replace.
    text.replace("FIELDSIZE: 10", "FIELDSIZE: 2000000000");
    const auto bounded = readFieldSet(text);
    QVERIFY(bounded);
    for (const FieldRecord &field : bounded->fields)
        QCOMPARE(field.size, 255);
    // Text that is no field set at all is an error, not an empty set.
    QVERIFY(!readFieldSet("outra coisa"));
}

void FieldExchangeTest::names_data()
{
    QTest::addColumn<QString>("there");
    QTest::addColumn<QString>("wanted");
    QTest::addColumn<QString>("given");
    QTest::newRow("free") << "A"
                          << "CLIENTE2"
                          << "CLIENTE2";
    QTest::newRow("as long as its column") << "A"
                                           << "VENCIMENTO_ORIGINAL"
                                           << "VENCIMENTO_ORIGINAL";
    // The highest number counts, not the first gap: after CLIENTE2 and CLIENTE7 comes CLIENTE8,
    // not CLIENTE3.
    QTest::newRow("next number") << "CLIENTE2 CLIENTE7"
                                 << "CLIENTE2"
                                 << "CLIENTE8";
    // A number behind these 10 letters would make 11, which is too long, so the name falls back to
    // FIELD with the number after FIELD4.
    QTest::newRow("too long") << "CODIGOCLIE FIELD4"
                              << "CODIGOCLIE"
                              << "FIELD5";
    // Here the number itself grows: 9 becomes 10, and the name would have 11 characters.
    QTest::newRow("too long with its number") << "ABCDEFGHI9"
                                              << "ABCDEFGHI9"
                                              << "FIELD1";
}

void FieldExchangeTest::names()
{
    QFETCH(QString, there);
    QFETCH(QString, wanted);
    QByteArray text;
    for (const QString &name : there.split(' '))
        text += "field " + name.toLatin1() + " String 5\n";
    OpenPage open(text);
    // The second bar is required; without it the line would be left out.
    FieldSet set = readFieldList(wanted + "|string|");
    VERIFY_DONE(addFields(open.editor, set));
    QTEST(open.editor.fields().back().description, "given");
    // A changed name must be noted in renamed, and an unchanged one must not.
    QCOMPARE(set.renamed.isEmpty(), open.editor.fields().back().description == wanted);
}

void FieldExchangeTest::lists_data()
{
    QTest::addColumn<QString>("line");
    QTest::addColumn<QString>("field"); // name type size decimals lines value; empty: left out
    // Accented letters and the hyphen are dropped and the rest becomes upper case. In the next row
    // leading digits go too.
    QTest::newRow("other letters go") << "cód-cliente|string|3|"
                                      << "CDCLIENTE String 3 0 0 XXX";
    QTest::newRow("usual size") << "12AB|numeric|"
                                << "AB Numeric 5 0 0 99999";
    QTest::newRow("no second bar") << "12AB|numeric"
                                   << "";
    QTest::newRow("not named so here") << "DATA|DateTime|8|0"
                                       << "";
    // The type is spelt datatime in these lists. Its length is always 14 here, whatever the line
    // says.
    QTest::newRow("date and time") << "DATA|datatime|8|0"
                                   << "DATA DateTime 14 0 0 01031999214515";
    // The size includes the point: 6 with 2 decimals is 999.99, and 3 with 2 leaves .99.
    QTest::newRow("decimals") << "VALOR|FLOAT|6|2"
                              << "VALOR Float 6 2 0 999.99";
    QTest::newRow("no room for decimals") << "VALOR|FLOAT|3|2"
                                          << "VALOR Float 3 2 0 .99";
    // Negative sizes count as not given, so the usual 10 without decimals applies.
    QTest::newRow("negative") << "VALOR|FLOAT|-3|-2"
                              << "VALOR Float 10 0 0 9999999999";
    // The number doesn't fit into an int, so the usual size of 5 is taken.
    QTest::newRow("more than there can be") << "N|NUMERIC|99999999999|"
                                            << "N Numeric 5 0 0 99999";
    QTest::newRow("barcode") << "C|BARCODE|4|"
                             << "C BarCode 4 0 0 9999";
    QTest::newRow("no name") << "|string|5|"
                             << "";
    QTest::newRow("comma separated") << "NOME,STRING,5"
                                     << "";
}

void FieldExchangeTest::lists()
{
    QFETCH(QString, line);
    QFETCH(QString, field);
    // The line breaks around the line make empty lines, which must not count as left out.
    const FieldSet set = readFieldList("\r\n" + line + "\r\n");
    QString read;
    for (const FieldRecord &found : set.fields)
        read = QStringList{found.description,
                           found.type,
                           QString::number(found.size),
                           QString::number(found.decimals),
                           QString::number(found.lines),
                           found.value}
                   .join(' ');
    QCOMPARE(read, field);
    QCOMPARE(set.leftOut.size(), field.isEmpty() ? 1 : 0);
}

QTEST_MAIN(FieldExchangeTest)
#include "fieldexchange_test.moc"
