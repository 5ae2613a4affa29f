#include "store/entrysettings.h"

#include <QtTest>

// What data entry reads out of a field's row.
class EntrySettingsTest : public QObject
{
    Q_OBJECT
private slots:
    void listsByType_data();
    void listsByType();
    void range();
};

static FieldRecord fieldOf(const QString &type, const QString &combo)
{
    FieldRecord field;
    field.type = type;
    field.combo = combo;
    field.aux3 = 1;
    return field;
}

void EntrySettingsTest::listsByType_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<int>("typedCase");
    QTest::addColumn<QString>("combo");
    QTest::addColumn<QString>("stored"); // after the dialog confirmed
    QTest::addColumn<int>("values");
    QTest::addColumn<int>("related");
    QTest::addColumn<int>("rules");
    QTest::newRow("values in the case of typing") << "String" << 2 << "Sim\r\n\r\nNão"
                                                  << "SIM\r\n\r\nNÃO" << 2 << 0 << 0;
    QTest::newRow("names of fields are capitals") << "CheckBox" << 0 << "casado"
                                                  << "CASADO" << 0 << 1 << 0;
    QTest::newRow("rules keep their keys") << "Float" << 0 << "@EXP1=[A]@OPER=>@EXP2=0@MSG=a@b"
                                           << "@EXP1=[A]@OPER=>@EXP2=0@MSG=a@b" << 0 << 0 << 1;
    QTest::newRow("no list") << "Memo" << 0 << "Sim"
                             << "Sim" << 0 << 0 << 0;
}

void EntrySettingsTest::listsByType()
{
    QFETCH(QString, type);
    QFETCH(int, typedCase);
    QFETCH(QString, combo);
    FieldRecord field = fieldOf(type, combo);
    field.typedCase = typedCase;
    QVERIFY(finishEntrySettings(field));
    QTEST(field.combo, "stored");
    QTEST(int(allowedValues(field).size()), "values");
    QTEST(int(relatedCheckBoxes(field).size()), "related");
    QTEST(int(validationRules(field).size()), "rules");
    QCOMPARE(isMandatory(field), type == "String"); // one column, two meanings
    QCOMPARE(isProtected(field), type == "Memo");
}

void EntrySettingsTest::range()
{
    FieldRecord field = fieldOf("Numeric", {});
    field.rangeMin = 5;
    QVERIFY(finishEntrySettings(field));
    field.rangeMax = 4;
    QVERIFY(!finishEntrySettings(field));
    field.isEntry = 'N'; // nobody types it
    QVERIFY(finishEntrySettings(field));
}

QTEST_MAIN(EntrySettingsTest)
#include "entrysettings_test.moc"
