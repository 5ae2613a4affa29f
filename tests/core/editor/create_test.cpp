/*
 * Checks what the Create functions put on a page when the user draws, clicks or drops something.
 * Each test opens its own OpenPage, hands page coordinates to a Create function and reads the new
 * object back through the editor by the code that the call returned or that follows from the order
 * of creation. Expected text sizes come from measuredText with the preferences of the object's
 * kind, so they don't depend on the fonts of the machine. Preferences and project settings are
 * shared state that creation reads, so a test changes them before the call that should feel them.
 */
#include "editor/create.h"
#include "editorfixture.h"
#include "formats/chartsettings.h"
#include "store/columns.h"
#include "store/referencetables.h"

// New objects of every kind. The left margin is 30, the top one 20.
class CreateTest : public QObject
{
    Q_OBJECT
private slots:
    void numbersAndNames();
    // Qt Test pairs the two by name: lines_data fills the table, then lines runs once for each
    // row.
    void lines_data();
    void lines();
    void boxes();
    void labels();
    void pictures();
    void fields();
    void groupBoxes();
    void computed();
    void alignsToTheGrid();
};

// Changes one column in the preferences row of a kind. The change counts for objects created
// afterwards; those already on the page keep what they got.
static void setPreference(ObjectKind kind, Column column, const QVariant &value)
{
    const auto table = referenceTable("PrefObjects");
    QVERIFY(table);
    Dataset rows(*table);
    QVERIFY(rows.locate("OBJECTTYPE", {preferencesRow(kind)}));
    rows.set(column, value);
    VERIFY_DONE(rows.post());
}

void CreateTest::numbersAndNames()
{
    OpenPage page("page B\nLabel 40,40 10x10 a\n    DESCRIPTION = label7\nLabel 40,40 10x10 b\n"
                  "    DESCRIPTION = Title\nBox 40,40 10x10\n    DESCRIPTION = BoxA\n");
    PageEditor &editor = page.editor;
    // Page A is still empty here, because the objects in the text belong to page B. Codes
    // therefore start at 1 and are counted per page across all kinds, while the number in a name
    // is counted per kind: the third object is Box2.
    QCOMPARE(*CreateBoxObject(editor, {40, 40}, {50, 50}), 1);
    QCOMPARE(*CreateLabelObject(editor, {40, 40}, {50, 50}, "x"), 2);
    QCOMPARE(*CreateBoxObject(editor, {40, 40}, {50, 50}), 3);
    QCOMPARE(editor.object(3)->description, "Box2");
    QCOMPARE(editor.object(3)->order, 16003);
    QCOMPARE(editor.selection(), QList<int>({3}));
    QVERIFY(page.session.Modified);

    // On page B the highest number behind the word counts, whatever the letter case: label7 leads
    // to Label8. BoxA ends in no number, so the first new box is Box1.
    QVERIFY(page.session.Page.last());
    const auto nameOf = [&](const Result<int> &code) { return code ? editor.object(*code)->description : QString(); };
    QCOMPARE(nameOf(CreateLabelObject(editor, {40, 40}, {50, 50}, "x")), "Label8");
    QCOMPARE(nameOf(CreateBoxObject(editor, {40, 40}, {50, 50})), "Box1");
}

void CreateTest::lines_data()
{
    QTest::addColumn<QPoint>("from");
    QTest::addColumn<QPoint>("to");
    QTest::addColumn<int>("direction");
    QTest::addColumn<QRect>("box");
    // Up to 3 dots off the axis the line is straightened onto its starting point: x stays 100
    // although the mouse ended at 103. With 4 dots, as in the row "rising", it stays a diagonal.
    QTest::newRow("almost vertical") << QPoint(100, 100) << QPoint(103, 50) << 1 << QRect(100, 50, 1, 50);
    QTest::newRow("almost horizontal") << QPoint(100, 100) << QPoint(50, 97) << 0 << QRect(50, 100, 50, 1);
    // Directions are 0 horizontal, 1 vertical, 2 falling to the right and 3 rising to the right.
    // Which end was drawn first doesn't matter, as the box is the same.
    QTest::newRow("falling") << QPoint(200, 200) << QPoint(100, 100) << 2 << QRect(100, 100, 100, 100);
    QTest::newRow("rising") << QPoint(100, 200) << QPoint(104, 100) << 3 << QRect(100, 100, 4, 100);
    QTest::newRow("rising, from the right") << QPoint(200, 100) << QPoint(100, 200) << 3 << QRect(100, 100, 100, 100);
    QTest::newRow("a click") << QPoint(100, 100) << QPoint(100, 100) << 0 << QRect(100, 100, 1, 1);
    // A line is cut at the margin: from 30 to 130 leaves 100 of the 120 dots drawn.
    QTest::newRow("from the margin") << QPoint(10, 100) << QPoint(130, 100) << 0 << QRect(30, 100, 100, 1);
}

void CreateTest::lines()
{
    QFETCH(QPoint, from);
    QFETCH(QPoint, to);
    OpenPage page;
    QCOMPARE(*CreateLineObject(page.editor, from, to), 1);
    QTEST(page.editor.object(1)->lineDirection, "direction");
    QTEST(page.box(1), "box");
    QCOMPARE(page.editor.object(1)->lines[0].height, 3);
    QCOMPARE(page.editor.object(1)->fontName, "");
}

void CreateTest::boxes()
{
    OpenPage page;
    // A box is moved inside the margin and not cut, unlike a line: the height stays 150 - 10 = 140
    // while the top goes from 10 to 20. A width of 0 becomes 1.
    VERIFY_DONE(CreateBoxObject(page.editor, {200, 150}, {200, 10}));
    QCOMPARE(page.box(1), QRect(200, 20, 1, 140));
    const ObjectRecord &box = *page.editor.object(1);
    QCOMPARE(box.editType, 'N');
    QCOMPARE(box.wordWrap, 'G');
    QCOMPARE(box.brushStyle, 1);
}

void CreateTest::labels()
{
    OpenPage page;
    PageEditor &editor = page.editor;
    QVERIFY(LabelByClick());
    // With automatic size the drawn 200 by 200 dots are ignored and the text decides. The record
    // is copied below because its height is needed again after more objects have been created.
    VERIFY_DONE(CreateLabelObject(editor, {100, 100}, {300, 300}, "Nota"));
    const ObjectRecord oneLine = *editor.object(1);
    QCOMPARE(page.box(1).topLeft(), QPoint(100, 100));
    QCOMPARE(QSize(oneLine.width, oneLine.height), measuredText(editor, objectPreferences(ObjectKind::Label), "Nota"));
    QCOMPARE(oneLine.vAlignment, 1);

    setPreference(ObjectKind::Label, OBJECTS::AUTOSIZE, "N");
    QVERIFY(!LabelByClick());
    // Without automatic size a click still needs some extent: 104 dots wide and one line high,
    // even though this text has two lines.
    VERIFY_DONE(CreateLabelObject(editor, {100, 100}, {100, 100}, "Nota\r\nfiscal"));
    QCOMPARE(page.box(2), QRect(100, 100, 104, oneLine.height));
    // Drawn from the lower right to the upper left, so the corners have to be put in order first:
    // 300 - 100 wide, 200 - 100 high.
    VERIFY_DONE(CreateLabelObject(editor, {300, 200}, {100, 100}, "Nota"));
    QCOMPARE(page.box(3), QRect(100, 100, 200, 100));
    QCOMPARE(editor.object(2)->text, "Nota\r\nfiscal");
}

void CreateTest::pictures()
{
    OpenPage page("field FOTO FileImage 60\n    sample = fica.bmp\n");
    VERIFY_DONE(CreateImageObject(page.editor, {100, 100}));
    QCOMPARE(page.box(1), QRect(100, 100, 80, 80));
    // BM are the first two bytes of a bitmap file, so the object carries the picture itself and
    // not a path.
    QVERIFY(page.editor.object(1)->picture.startsWith("BM"));
    QVERIFY(!page.editor.SelectionRotatable());
    VERIFY_DONE(CreateFileImageObject(page.editor, {100, 100}, 1));
    QCOMPARE(page.box(2), QRect(100, 100, 80, 80)); // the file is missing
}

void CreateTest::fields()
{
    OpenPage page("field NOME String 20\n    RESULTMASK = Maria\nfield VAZIO String 20\n"
                  "field OBS Memo 60x4\nfield VENDAS Graphic 2x3\n    FIELDVALUE = String,Float\n"
                  "field COD BarCode 10\n    TYPECODBAR = Code39\nfield QR BarCode 10\n    TYPECODBAR = QrCode\n"
                  "    FIELDVALUETEXT = 1\nfield ATIVO CheckBox 1\n    SUMARY = Ativo\nfield LOGO Image 20\n"
                  "field MES Date 8\n    EDITMASK = MMMM\n    RESULTMASK = Maio\n"
                  "field VALOR Float 10.2\n    EDITMASK = 9.999,99\n    RESULTMASK = 1,50\n");
    PageEditor &editor = page.editor;
    // The example is emptied in the dataset after opening, so that VAZIO has a null mask while
    // NOME has one.
    QVERIFY(page.session.Fields.locate("DESCRIPTION", {"VAZIO"}));
    page.session.Fields.set(FIELDS::RESULTMASK, QVariant());
    VERIFY_DONE(page.session.Fields.post());
    // Goes through a copy of the fields, so the loop doesn't depend on the editor's own list while
    // objects are being added. Object codes then follow the order of the fields: 1 is NOME, 10 is
    // VALOR.
    for (const FieldRecord &field : std::vector(editor.fields()))
        VERIFY_DONE(createForField(editor, {100, 100}, field.code));
    QStringList names;
    for (const ObjectRecord &object : editor.objects())
        names += object.description + ' ' + object.fieldName;
    QCOMPARE(names.join(u','), "Edit1 NOME,Edit2 VAZIO,Memo1 OBS,Graphic1 VENDAS,BarCode1 COD,BarCode2 QR,"
                               "CheckBox1 ATIVO,VarImage1 LOGO,Edit3 MES,Edit4 VALOR");

    const auto text = [&](ObjectKind kind, const char *shown) {
        return measuredText(editor, objectPreferences(kind), shown);
    };
    // The declared length of 20 gives the width, as 20 letters X and a blank.
    for (const int name : {1, 2}) // whatever their example is
        QCOMPARE(page.box(name).size(), text(ObjectKind::Edit, "XXXXXXXXXXXXXXXXXXXX "));
    // A month written out takes the room of the longest name, not that of the example Maio.
    QCOMPARE(page.box(9).size(), text(ObjectKind::Edit, "Dezembro "));
    // Size 10 with 2 decimals leaves 7 digits before the comma, and the mask adds the dots between
    // thousands.
    QCOMPARE(page.box(10).size(), text(ObjectKind::Edit, "9.999.999,99 "));
    const QSize letter = text(ObjectKind::Memo, "X");
    // A memo starts one letter wide; just its height follows the declared 4 lines.
    QCOMPARE(page.box(3).size(), QSize(letter.width(), 4 * letter.height()));
    // The chart settings travel as text in varLabel. The size 2x3 of the field is read as 2 series
    // with 3 rows.
    const ChartSettings chart = ChartSettings::parse(editor.object(4)->varLabel);
    QCOMPARE(page.box(4).size(), QSize(400, 250));
    QCOMPARE(chart.valueTypes, "String,Float");
    QCOMPARE(chart.rows, 3);
    QCOMPARE(chart.seriesCount, 2);
    QCOMPARE(editor.object(5)->varLabel, "");
    QVERIFY(!editor.object(6)->varLabel.isEmpty());
    QCOMPARE(editor.object(7)->text, "Ativo");
    QCOMPARE(page.box(8).size(), QSize(0, 0));
    QVERIFY(!CreateEditObject(editor, {100, 100}, 99));
}

void CreateTest::groupBoxes()
{
    OpenPage page("field SEXO GroupBox 1\n");
    PageEditor &editor = page.editor;
    const auto text = [&](const char *shown) {
        return measuredText(editor, objectPreferences(ObjectKind::GroupBox), shown);
    };
    // Without options the caption GroupBox gives the width, with 32 dots added, and the height is
    // three lines.
    VERIFY_DONE(CreateGroupBoxObject(editor, {100, 100}, 1, {}));
    QCOMPARE(page.box(1).size(), QSize(text("GroupBox").width() + 32, 3 * text("X").height()));
    // The longest option, with a letter and a blank before it, is the width of one column. Two
    // columns of it and the same 32 dots make the box, and lineDirection keeps the number of
    // columns.
    VERIFY_DONE(CreateGroupBoxObject(editor, {100, 100}, 1, {"S", {"Feminino", "Masculino", "Outro"}, 2}));
    QCOMPARE(page.box(2).size(), QSize(2 * text("A Masculino").width() + 32, 5 * text("X").height()));
    QCOMPARE(editor.object(2)->varLabel, "Feminino\r\nMasculino\r\nOutro\r\n");
    QCOMPARE(editor.object(2)->lineDirection, 2);
}

void CreateTest::computed()
{
    OpenPage page;
    PageEditor &editor = page.editor;
    setPreference(ObjectKind::TextBank, OBJECTS::FONTSIZE, 33);
    VERIFY_DONE(CreateExpressionObject(editor, {100, 100}, "VALOR * 2"));
    VERIFY_DONE(CreateIifObject(editor, {100, 100}));
    // The object shows the first copy name and keeps the whole list in varLabel, each name closed
    // by a line break.
    VERIFY_DONE(CreateViaTextObject(editor, {100, 100}, copyNames(3)));
    VERIFY_DONE(CreateTextBankObject(editor, {100, 100}));
    VERIFY_DONE(CreateBarCodeBankObject(editor, {100, 100}));
    QStringList texts;
    for (const ObjectRecord &object : editor.objects())
        texts += object.text;
    QCOMPARE(texts, QStringList({"Expression1", "IIF1", "Primeira Via", "TextBank1", QString(44, u'9')}));
    QCOMPARE(page.box(1).size(), measuredText(editor, objectPreferences(ObjectKind::Expression), "Expression1"));
    QCOMPARE(editor.object(3)->varLabel, "Primeira Via\r\nSegunda Via\r\nTerceira Via\r\n");
    QCOMPARE(editor.object(4)->fontSize, 33);
    // At least one name comes back for 0, and the list ends with the tenth when 12 are asked for.
    QCOMPARE(copyNames(0), QStringList({"Primeira Via"}));
    QCOMPARE(copyNames(12).last(), "Décima Via");
}

void CreateTest::alignsToTheGrid()
{
    OpenPage page;
    page.session.Project.set(PROJECT::GRID, "S");
    VERIFY_DONE(page.session.Project.post());
    // Just the corner goes to the grid, 67 to 72 and 66 to 60. The size still comes from the drawn
    // points: 100 - 67 = 33 and 100 - 66 = 34.
    VERIFY_DONE(CreateBoxObject(page.editor, {67, 66}, {100, 100}));
    QCOMPARE(page.box(1), QRect(72, 60, 33, 34));
    // With GRIDAUTO at 1 the corner stays where it was drawn, although GRID is still S.
    page.session.Project.set(PROJECT::GRIDAUTO, 1);
    VERIFY_DONE(page.session.Project.post());
    VERIFY_DONE(CreateBoxObject(page.editor, {67, 66}, {100, 100}));
    QCOMPARE(page.box(2), QRect(67, 66, 33, 34));
}

QTEST_MAIN(CreateTest)
#include "create_test.moc"
