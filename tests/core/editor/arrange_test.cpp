#include "editor/align.h"
#include "editor/contents.h"
#include "editor/guides.h"
#include "editor/moving.h"
#include "editor/spacing.h"
#include "editor/style.h"
#include "editor/zorder.h"
#include "editorfixture.h"
#include "store/columns.h"

// Commands on the selected objects. The left margin is 30, the top one 20; the cell is 764 wide and 1103 high with
// them.
class ArrangeTest : public QObject
{
    Q_OBJECT
private slots:
    void alignments_data();
    void alignments();
    void alignedBothWays();
    void drawingOrder();
    void rotations_data();
    void rotations();
    void turnedBox();
    void styles();
    void contents();
    void chartOfAnotherField();
    void spacings_data();
    void spacings();
    void spacingOfTheSelection();
    void spacingIsUndone();
    void placedFields();
    void anchors();
};

void ArrangeTest::alignments_data()
{
    QTest::addColumn<int>("alignment");
    QTest::addColumn<QString>("places");
    const auto row = [](const char *name, Alignment alignment, const char *places) {
        QTest::newRow(name) << int(alignment) << places;
    };
    // Object 2 was selected first.
    row("guide across", Alignment::VerticalLine, "1:100,50 2:140,60 3:151,90");
    row("left", Alignment::Left, "1:50,50 2:50,60 3:50,90");
    row("centre across, halves to even", Alignment::CentreAcross, "1:52,50 2:50,60 3:52,90");
    row("right", Alignment::Right, "1:55,50 2:50,60 3:53,90");
    row("centre of the page", Alignment::CentreOnPageAcross, "1:360,50 2:400,60 3:411,90");
    row("no guide down", Alignment::HorizontalLine, "1:10,50 2:50,60 3:61,90");
    row("top", Alignment::Top, "1:10,60 2:50,60 3:61,60");
    row("bottom", Alignment::Bottom, "1:10,50 2:50,60 3:61,56");
    row("equal spaces", Alignment::SpaceEquallyAcross, "1:10,50 2:35,60 3:60,90");
    row("equal spaces down", Alignment::SpaceEquallyDown, "1:10,50 2:50,70 3:61,90");
}

void ArrangeTest::alignments()
{
    QFETCH(int, alignment);
    OpenPage page("Box 10,50 20x30\nBox 50,60 25x20\nBox 61,90 22x24\n");
    page.session.Page.set(PAGE::LINEHOR, 100);
    VERIFY_DONE(page.session.Page.post());
    page.editor.select({2, 1, 3});
    VERIFY_DONE(align(page.editor, Alignment(alignment)));
    QTEST(page.places(), "places");
}

void ArrangeTest::alignedBothWays()
{
    OpenPage page("Box 100,100 20x20\nBox 50,60 20x20\n");
    QCOMPARE(int(horizontalChoice(6)), int(Alignment::SpaceEquallyAcross));
    QCOMPARE(int(verticalChoice(1)), int(Alignment::HorizontalLine));
    page.editor.select({1, 2});
    VERIFY_DONE(align(page.editor, horizontalChoice(2), verticalChoice(2)));
    QCOMPARE(page.places(), "1:100,100 2:100,100");
    VERIFY_DONE(page.editor.undo(UndoJournal::Moved));
    QCOMPARE(page.places(), "1:100,100 2:50,60");
}

void ArrangeTest::drawingOrder()
{
    OpenPage page("Box 40,40 1x1\nBox 40,40 2x2\nBox 40,40 3x3\nBox 40,40 4x4\n");
    PageEditor &editor = page.editor;
    const auto order = [&] {
        QStringList codes;
        for (const ObjectRecord &object : editor.objects())
            codes += QString::number(object.code);
        return codes.join(u' ');
    };
    VERIFY_DONE(editor.change({1}, UndoJournal::Moved, [](ObjectRecord &object) { object.left += 10; }));
    editor.select({3, 1});
    VERIFY_DONE(bringToFront(editor));
    QCOMPARE(order(), "2 4 3 1");
    ObjectRecord box;
    box.type = ObjectKind::Box;
    QCOMPARE(*editor.insert(box), 5);
    QCOMPARE(order(), "2 4 3 1 5");
    VERIFY_DONE(sendToBack(editor));
    QCOMPARE(order(), "1 3 2 4 5");
    QCOMPARE(editor.objects().front().order, 16000);
    VERIFY_DONE(editor.undo(UndoJournal::Moved)); // finds it by its number, wherever it lies
    QCOMPARE(editor.object(1)->left, 40);
}

void ArrangeTest::rotations_data()
{
    QTest::addColumn<int>("angle");
    QTest::addColumn<QRect>("first");
    QTest::addColumn<QRect>("second");
    QTest::newRow("0") << 0 << QRect(40, 40, 40, 20) << QRect(90, 40, 20, 20);
    QTest::newRow("90") << 90 << QRect(40, 40, 20, 40) << QRect(40, 90, 20, 20);
    QTest::newRow("180") << 180 << QRect(70, 40, 40, 20) << QRect(40, 40, 20, 20);
    QTest::newRow("270") << 270 << QRect(40, 70, 20, 40) << QRect(40, 40, 20, 20);
}

void ArrangeTest::rotations()
{
    QFETCH(int, angle);
    OpenPage page("Label 40,40 40x20 a\nLabel 90,40 20x20 b\n");
    page.editor.select({1, 2});
    VERIFY_DONE(rotate(page.editor, angle));
    QTEST(page.box(1), "first");
    QTEST(page.box(2), "second");
    VERIFY_DONE(rotate(page.editor, 0));
    QCOMPARE(page.places(), "1:40,40 2:90,40");
}

void ArrangeTest::turnedBox()
{
    OpenPage page("Box 40,40 40x20\n    LINEHEIGHT1 = 9\n    BOXROUNDLU = S\n    BOXCOLUNMS = 3\n    BOXLINES = 2\n"
                  "Line 40,40 40x20\n    LINEDIRECTION = 2\n");
    page.editor.select({1, 2});
    VERIFY_DONE(rotate(page.editor, 90));
    const ObjectRecord box = *page.editor.object(1);
    QCOMPARE(box.lines[1].height, 9);
    QCOMPARE(box.boxRoundRU, 'S');
    QCOMPARE(box.boxRoundLU, 'N');
    QCOMPARE(box.boxColumns, 2);
    QCOMPARE(page.editor.object(2)->lineDirection, 3);
    VERIFY_DONE(rotate(page.editor, 270));
    QCOMPARE(page.editor.object(1)->lines[3].height, 9);
    QCOMPARE(page.editor.object(2)->lineDirection, 3);
}

void ArrangeTest::styles()
{
    OpenPage page("Label 40,40 40x20 a\n    LINEHEIGHT3 = 3\n    FONTCHARSET = 2\nBox 40,40 40x20\n    WORDWRAP = P\n"
                  "Line 40,40 40x1\nMemo 40,40 40x20\nfield ATIVO CheckBox 1\nCheckBox 40,40 9x9 ATIVO\n");
    PageEditor &editor = page.editor;
    editor.select({1, 2, 3});
    FontChoice font = fontOf(*editor.object(1));
    font.name = "Times New Roman";
    font.bold = true;
    VERIFY_DONE(setFont(editor, font));
    QCOMPARE(editor.object(2)->fontBold, 'S');
    QCOMPARE(editor.object(1)->fontCharset, 2);

    VERIFY_DONE(setTextStyle(editor, textStyleOf(*editor.object(5)))); // a check box has no spacing to give
    QCOMPARE(editor.object(1)->characterSpacing(), 3);
    QCOMPARE(editor.object(2)->wordWrap, 'P'); // its corners
    VERIFY_DONE(setLineStyle(editor, {255, 1, 7}));
    QCOMPARE(editor.object(3)->lines[0].height, 7);
    QVERIFY(editor.object(1)->lines[0].height != 7);
    VERIFY_DONE(setLineDirection(editor, 1));
    QCOMPARE(page.box(3), QRect(40, 40, 1, 40));
    QCOMPARE(page.box(1), QRect(40, 40, 40, 20));
    VERIFY_DONE(setLineDirection(editor, 3));
    QCOMPARE(page.box(3), QRect(40, 40, 40, 40));
    BoxStyle box = boxStyleOf(*editor.object(2));
    box.lines[2].height = 8;
    box.cornerSize = 'M';
    VERIFY_DONE(setBoxStyle(editor, box));
    QCOMPARE(editor.object(2)->wordWrap, 'M');
    QCOMPARE(editor.object(1)->characterSpacing(), 3);
    VERIFY_DONE(setColumnSpace(editor, 1205));
    QCOMPARE(editor.object(1)->characterSpacing(), 1205);
    QCOMPARE(editor.object(2)->lines[2].height, 8);
}

void ArrangeTest::contents()
{
    OpenPage page("field A String 9\n    sample = a\nfield N Numeric 9\n    RESULTMASK = 7\nfield OBS Memo 9x2\n"
                  "    sample = longo\nEdit 40,40 40x20 A\nLabel 40,40 40x20 a\nfield SEXO GroupBox 1\n"
                  "GroupBox 40,40 40x40 SEXO\n");
    PageEditor &editor = page.editor;
    QCOMPARE(fieldsFor(editor, ObjectKind::Edit).size(), 2u);
    VERIFY_DONE(swapField(editor, 1, 2));
    QCOMPARE(editor.object(1)->fieldName, "N");
    QCOMPARE(editor.object(1)->sample, "7");
    QVERIFY(!swapField(editor, 1, 3)); // a memo in an edit
    QVERIFY(!swapField(editor, 2, 1));

    VERIFY_DONE(setOwnText(editor, 2, "b"));
    QCOMPARE(ownText(*editor.object(2)), "b");
    QVERIFY(!setOwnText(editor, 1, "b"));
    VERIFY_DONE(setGroupBox(editor, 3, {"T", {"um", "dois"}, 2}));
    QCOMPARE(groupBoxOf(*editor.object(3)).items, QStringList({"um", "dois"}));
}

void ArrangeTest::chartOfAnotherField()
{
    QCOMPARE(RewriteChartConfig("@CNFGRAPH@\r\nECONFIG=A\r\nELINHAS=1\r\neseries=1\r\nESERIES=1\r\nGTDESC=T\r\n"
                                "@VALUES@\r\nold\r\n",
                                "B", "new", 3, 2),
             "@CNFGRAPH@\r\nECONFIG=B\r\nELINHAS=3\r\neseries=1\r\nESERIES=2\r\nGTDESC=T\r\n@VALUES@\r\nnew\r\n");
    QCOMPARE(RewriteChartConfig("GTDESC=T", "B", "1\r2", 3, 2), "GTDESC=T\r\n1\r\n2\r\n");
}

void ArrangeTest::spacings_data()
{
    QTest::addColumn<int>("kind");
    QTest::addColumn<QList<int>>("anchors");
    QTest::addColumn<QString>("places");
    const QList<int> none, three{96, 204, 300};
    QTest::newRow("column") << 0 << three << "1:50,980 2:50,1020 3:50,1060 4:50,1060 5:50,1060";
    QTest::newRow("row") << 1 << three << "1:50,980 2:350,980 3:650,980 4:650,980 5:650,980";
    QTest::newRow("anchors") << 2 << three << "1:96,980 2:204,980 3:300,980 4:96,1020 5:204,1020";
    QTest::newRow("no anchors") << 2 << none << "1:50,980 2:50,1020 3:50,1060 4:50,1060 5:50,1060";
}

void ArrangeTest::spacings()
{
    QFETCH(int, kind);
    QFETCH(QList<int>, anchors);
    OpenPage page(QByteArray("Label 40,40 40x20 a\n").repeated(5));
    page.settings.AnchorList = anchors;
    page.editor.select({1, 2, 3, 4, 5});
    VERIFY_DONE(ApplySpacing(page.editor, {kind, 40, 300, {50, 980}}));
    QTEST(page.places(), "places");
    QCOMPARE(page.editor.object(1)->width, kind == 2 && !anchors.isEmpty() ? 108 : 40);
    QCOMPARE(page.editor.object(3)->width, 40);
}

void ArrangeTest::spacingOfTheSelection()
{
    OpenPage page("Label 40,40 40x20 a\nLabel 150,43 40x20 b\nLabel 40,80 40x20 c\n");
    PageEditor &editor = page.editor;
    editor.select({1});
    QVERIFY(!spacingOfSelected(editor));
    editor.select({1, 2, 3});
    auto spacing = spacingOfSelected(editor);
    QVERIFY(spacing);
    QCOMPARE(spacing->kind, 1);
    QCOMPARE(spacing->horizontal, 110);
    QCOMPARE(spacing->vertical, 3);
    page.settings.AnchorList = {40, 150};
    spacing = spacingOfSelected(editor);
    QCOMPARE(spacing->kind, 2);
    QCOMPARE(spacing->vertical, 40);
}

// Whatever its dialog tries out is one step, and the move before it another.
void ArrangeTest::spacingIsUndone()
{
    OpenPage page("Label 40,40 40x20 a\n    AUTOSIZE = N\nLabel 150,43 40x20 b\nLabel 40,80 40x20 c\n");
    PageEditor &editor = page.editor;
    page.settings.AnchorList = {40, 148};
    editor.select({1, 2, 3});
    VERIFY_DONE(moveSelected(editor, {0, 10}));
    const FieldSpacing asTheyLie{FieldSpacing::Vertical, 5, 96, {40, 50}};
    {
        const PageEditor::Step dialog(editor);
        editor.select({1});
        VERIFY_DONE(ApplySpacing(editor, asTheyLie)); // changes nothing
        editor.select({1, 2, 3});
    }
    VERIFY_DONE(editor.undo(UndoJournal::Moved));
    QCOMPARE(page.places(), "1:40,40 2:150,43 3:40,80");

    VERIFY_DONE(moveSelected(editor, {0, 10}));
    {
        const PageEditor::Step dialog(editor);
        VERIFY_DONE(ApplySpacing(editor, {FieldSpacing::Vertical, 20, 96, {40, 200}}));
        VERIFY_DONE(ApplySpacing(editor, {FieldSpacing::AtAnchors, 30, 96, {40, 200}}));
    }
    QCOMPARE(editor.object(1)->width, 108);
    VERIFY_DONE(editor.undo(UndoJournal::Moved));
    QCOMPARE(page.places(), "1:40,50 2:150,53 3:40,90");
    QCOMPARE(editor.object(1)->width, 40);

    VERIFY_DONE(moveSelected(editor, {0, 10}));
    VERIFY_DONE(resizeSelected(editor, 7, 0));
    VERIFY_DONE(editor.undo(UndoJournal::Moved)); // a move alone leaves sizes alone
    QCOMPARE(editor.object(1)->width, 47);
}

void ArrangeTest::placedFields()
{
    OpenPage page("field A String 9\nfield B String 9\n");
    FieldSpacing spacing = spacingForFields(page.editor, {100, 100});
    QCOMPARE(spacing.vertical, spacing.fontHeight);
    spacing.vertical = 25;
    VERIFY_DONE(PlaceFields(page.editor, spacing, {2, 1}));
    QCOMPARE(page.places(), "1:100,100 2:100,125");
    QCOMPARE(page.editor.object(1)->fieldName, "B");
    QCOMPARE(page.editor.selection(), QList<int>({1, 2}));
    VERIFY_DONE(rememberSpacing(page.editor, spacing));
    DesignerSettings next;
    next.load();
    QCOMPARE(next.SpacingVertical, 25);
}

void ArrangeTest::anchors()
{
    OpenPage page;
    PageEditor &editor = page.editor;
    for (const int at : {204, 96, 300, 20, 5000, 301, 301})
        VERIFY_DONE(toggleAnchor(editor, at));
    QCOMPARE(page.settings.AnchorList, QList<int>({96, 204, 300}));
    VERIFY_DONE(moveAnchor(editor, 1, 210));
    VERIFY_DONE(moveAnchor(editor, 0, 400));  // stops before the next
    VERIFY_DONE(moveAnchor(editor, 2, 4000)); // inside the cell
    QCOMPARE(page.settings.AnchorList, QList<int>({204, 210, 762}));
    VERIFY_DONE(moveAnchor(editor, 0, 0));
    QCOMPARE(page.settings.AnchorList, QList<int>({36, 210, 762}));
    DesignerSettings next;
    next.load();
    QCOMPARE(next.AnchorList, page.settings.AnchorList);
}

QTEST_MAIN(ArrangeTest)
#include "arrange_test.moc"
