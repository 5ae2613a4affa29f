#include "editor/fieldrules.h"
#include "editor/fields.h"
#include "editorfixture.h"
#include "platform/files.h"
#include "store/columns.h"

// Fields come, change and go, and the objects that show them follow.
class FieldsTest : public QObject
{
    Q_OBJECT
private slots:
    void newOnes();
    void objectsFollow();
    void refusals_data();
    void refusals();
    void defaultsOfOlderProjects();
    void deleted();
    void namedByTheScript();
    void keys();
};

static const char Page[] = "field TOTAL Numeric 5\nfield FIELD7 String 20\nfield FIELDX String 20\n"
                           "Edit 40,40 100x32 TOTAL\nEdit 40,80 100x32 FIELD7\nEdit 40,120 100x32 TOTAL\n";

void FieldsTest::newOnes()
{
    OpenPage open(Page);
    Dataset &row = open.session.Fields;
    VERIFY_DONE(addField(open.editor));
    VERIFY_DONE(storeField(open.editor));
    QCOMPARE(row.text(FIELDS::DESCRIPTION), "FIELD8");
    QCOMPARE(row.integer(FIELDS::CODFIELD), 4);
    VERIFY_DONE(addField(open.editor));
    row.cancel();
    QCOMPARE(open.editor.fields().size(), 4u);
    VERIFY_DONE(orderFields(open.editor, {4, 3, 2, 1}));
    QCOMPARE(open.editor.fields().front().description, "FIELD8");
}

void FieldsTest::objectsFollow()
{
    OpenPage open(Page);
    Dataset &row = open.session.Fields;
    QVERIFY(row.locate("DESCRIPTION", {"TOTAL"}));
    FieldRecord field = fieldFrom(row.row());
    field.description = "PRECO";
    takeSize(field, 3);
    setRow(row, field);
    VERIFY_DONE(storeField(open.editor));
    QStringList shown;
    for (const ObjectRecord &object : open.editor.objects())
        shown += object.fieldName + ' ' + QString::number(object.sample.size());
    QCOMPARE(shown[0], shown[2]);
    QVERIFY(shown[0].startsWith("PRECO "));
    QVERIFY(shown[1].startsWith("FIELD7 "));
}

void FieldsTest::refusals_data()
{
    QTest::addColumn<QString>("column");
    QTest::addColumn<QVariant>("value");
    QTest::addColumn<QString>("said");
    QTest::newRow("no name") << "DESCRIPTION" << QVariant("") << "Nome do Campo é obrigatório";
    QTest::newRow("name of another") << "DESCRIPTION" << QVariant("FIELD7")
                                     << "Encontrado outro campo com o mesmo nome";
    QTest::newRow("no size") << "FIELDSIZE" << QVariant(0) << "Tamanho do Campo não pode ser zero";
    QTest::newRow("memo without lines") << "TYPEFIELD" << QVariant("Memo")
                                        << "Número de Linhas de Campo Memo não pode ser zero";
}

void FieldsTest::refusals()
{
    QFETCH(QString, column);
    QFETCH(QVariant, value);
    QFETCH(QString, said);
    OpenPage open(Page);
    Dataset &row = open.session.Fields;
    QVERIFY(row.locate("DESCRIPTION", {"TOTAL"}));
    row.set(FIELDS::FIELDLINES, 0);
    row.set(column, value);
    const auto stored = storeField(open.editor);
    QVERIFY(!stored);
    QCOMPARE(stored.error().text, said);
    QCOMPARE(row.state(), Dataset::State::Edit);
}

void FieldsTest::defaultsOfOlderProjects()
{
    OpenPage open("field DIA Date\n sample = 31022001\n");
    Dataset &row = open.session.Fields;
    row.set(FIELDS::SUMARY, QString("Dia"));
    VERIFY_DONE(storeField(open.editor));
    row.set(FIELDS::FIELDVALUE, QString("30022001"));
    QVERIFY(!storeField(open.editor));
}

void FieldsTest::deleted()
{
    OpenPage open(Page);
    QVERIFY(open.session.Fields.locate("DESCRIPTION", {"TOTAL"}));
    VERIFY_DONE(deleteField(open.editor));
    QCOMPARE(open.editor.fields().size(), 2u);
    QCOMPARE(open.places(), "2:40,80");
    VERIFY_DONE(open.editor.undo(UndoJournal::Deleted));
    QCOMPARE(open.places(), "2:40,80");
}

void FieldsTest::namedByTheScript()
{
    OpenPage open(Page);
    QVERIFY(replaceFile(open.session.workFolder() + "/script.sct", "b.rec1.Total := 1; A.REC12.field7 := 'x'"));
    QCOMPARE(usesOfField(open.editor, "FIELD7"), QStringList("script do projeto, que deixa de funcionar"));
    for (const char *other : {"TOTAL", "FIELD", "FIELDX"})
        QCOMPARE(usesOfField(open.editor, other), QStringList());
}

void FieldsTest::keys()
{
    OpenPage open(Page);
    Dataset &row = open.session.Fields;
    const auto keys = [&] {
        QStringList found;
        for (const FieldRecord &field : open.editor.fields())
            found += field.keyCode;
        return found.join(u'|');
    };
    VERIFY_DONE(giveKey(open.editor, "PK"));
    QVERIFY(row.next());
    VERIFY_DONE(giveKey(open.editor, "AK1"));
    QCOMPARE(keys(), "PK|AK1|");
    VERIFY_DONE(giveKey(open.editor, "PK"));
    QCOMPARE(keys(), "|PK|");
    QCOMPARE(row.text(FIELDS::DESCRIPTION), "FIELD7");
    QVERIFY(row.first());
    row.set(FIELDS::DESCRIPTION, "FIELD7"); // can't be stored: the other one keeps its key
    QVERIFY(!giveKey(open.editor, "PK"));
    row.cancel();
    QCOMPARE(keys(), "|PK|");
}

QTEST_MAIN(FieldsTest)
#include "fields_test.moc"
