#include "editor/grid.h"
#include "editor/moving.h"
#include "editor/selection.h"
#include "editorfixture.h"
#include "store/columns.h"

// What the mouse and the keys do to objects. The left margin is 30, the top one 20, the step 6.
class MovingTest : public QObject
{
    Q_OBJECT
private slots:
    void touching();
    void bands();
    void neighbours();
    void movesInSteps_data();
    void movesInSteps();
    void movedObjects();
    void resizes_data();
    void resizes();
    void resizedObject();
    void keys();
    void grid_data();
    void grid();
};

void MovingTest::touching()
{
    // A label below a frame, a filled box above another label.
    OpenPage page("Label 60,60 40x16 a\nBox 40,40 200x100\nLabel 300,40 40x16 b\nBox 290,30 100x100\n"
                  "    BRUSHSTYLE = 0\n");
    const auto at = [&](int x, int y) { return HitTest(page.editor, {x, y}); };
    QCOMPARE(at(70, 65), 1); // through the frame
    QCOMPARE(at(43, 90), 2);
    QCOMPARE(at(37, 90), 2);
    QCOMPARE(at(36, 90), 0);
    QCOMPARE(at(150, 90), 0);
    QCOMPARE(at(310, 50), 4);
}

void MovingTest::bands()
{
    OpenPage page("Box 40,40 200x100\nLabel 60,60 40x16 a\nLabel 300,40 40x16 b\n");
    const auto band = [&](QPoint from, QPoint to) { return objectsInBand(page.editor, from, to); };
    QCOMPARE(band({50, 50}, {230, 130}), QList<int>({2})); // inside the frame
    QCOMPARE(band({300, 40}, {100, 76}), QList<int>({1, 2, 3}));
    QCOMPARE(band({70, 70}, {70, 70}), QList<int>({2}));

    page.editor.select({3, 1});
    selectInDrawingOrder(page.editor, {3, 1});
    QCOMPARE(page.editor.selection(), QList<int>({1, 3}));
    QVERIFY(isInForm(page.editor, {30, 20}));
    QCOMPARE(movedIntoForm(page.editor, {0, 5000}), QPoint(30, 1103));
}

void MovingTest::neighbours()
{
    OpenPage page("Label 40,40 40x16 a\nLabel 40,60 40x16 b\nLabel 40,80 40x16 c\n");
    const auto next = [&](bool above) {
        selectNeighbour(page.editor, above);
        return page.editor.selection().value(0);
    };
    QCOMPARE(next(true), 1);
    QCOMPARE(next(false), 3);
    QCOMPARE(next(true), 1);
    page.editor.select({2, 1});
    QCOMPARE(next(true), 3);
}

void MovingTest::movesInSteps_data()
{
    QTest::addColumn<QList<QPoint>>("pointer");
    QTest::addColumn<QPoint>("corner");
    QTest::newRow("one dot is a step") << QList<QPoint>{{101, 100}} << QPoint(66, 60);
    QTest::newRow("a whole step at once is two") << QList<QPoint>{{106, 100}} << QPoint(72, 60);
    QTest::newRow("back only by whole steps") << QList<QPoint>{{95, 100}} << QPoint(60, 60);
    QTest::newRow("back by one") << QList<QPoint>{{100, 94}} << QPoint(60, 54);
    QTest::newRow("event after event") << QList<QPoint>{{103, 100}, {104, 100}, {107, 101}} << QPoint(72, 66);
    QTest::newRow("stops at the form, its offset kept") << QList<QPoint>{{0, 0}} << QPoint(30, 24);
    QTest::newRow("no limit on the other side") << QList<QPoint>{{799, 100}} << QPoint(762, 60);
}

void MovingTest::movesInSteps()
{
    OpenPage page("Label 60,60 40x16 a\n");
    page.editor.select({1});
    MovedOutline outline(page.editor, {100, 100});
    QFETCH(QList<QPoint>, pointer);
    for (const QPoint at : pointer)
        outline.moveTo(at);
    QTEST(outline.rect().topLeft(), "corner");
}

void MovingTest::movedObjects()
{
    OpenPage page("Label 60,60 40x16 a\nLabel 160,90 40x16 b\n");
    PageEditor &editor = page.editor;
    editor.select({1});
    VERIFY_DONE(MovedOutline(editor, {70, 70}).commit(editor));
    QVERIFY(!page.session.Modified); // a click
    editor.select({1, 2});
    MovedOutline outline(editor, {70, 70});
    QCOMPARE(outline.rect(), QRect(60, 60, 140, 46));
    QVERIFY(outline.moveTo({71, 71}));
    VERIFY_DONE(outline.commit(editor));
    QCOMPARE(page.places(), "1:66,66 2:166,96");
    VERIFY_DONE(editor.undo(UndoJournal::Moved));
    QCOMPARE(page.places(), "1:60,60 2:160,90");
}

void MovingTest::resizes_data()
{
    QTest::addColumn<QByteArray>("object");
    QTest::addColumn<Handle>("handle");
    QTest::addColumn<QPoint>("pointer");
    QTest::addColumn<QRect>("expected");
    const QByteArray box = "Box 100,100 100x50\n";
    QTest::newRow("right edge") << box << MiddleRight << QPoint(251, 0) << QRect(100, 100, 151, 50);
    QTest::newRow("right edge stops") << box << MiddleRight << QPoint(106, 0) << QRect(100, 100, 100, 50);
    QTest::newRow("left edge out") << box << MiddleLeft << QPoint(40, 0) << QRect(40, 100, 160, 50);
    QTest::newRow("left edge in") << box << TopLeft << QPoint(150, 110) << QRect(150, 110, 50, 40);
    QTest::newRow("left edge stops") << box << BottomLeft << QPoint(194, 170) << QRect(100, 100, 100, 70);
    QTest::newRow("upright barcode") << QByteArray("BarCode 100,100 100x50 COD\n") << BottomRight << QPoint(300, 200)
                                     << QRect(100, 100, 100, 100);
    QTest::newRow("turned barcode") << QByteArray("BarCode 100,100 100x50 COD\n    ROTATION = 90\n") << BottomRight
                                    << QPoint(300, 200) << QRect(100, 100, 200, 50);
}

void MovingTest::resizes()
{
    QFETCH(QByteArray, object);
    QFETCH(Handle, handle);
    QFETCH(QPoint, pointer);
    OpenPage page("field COD BarCode 10\n    TYPECODBAR = Code39\n" + object);
    ResizedOutline outline(page.editor, *page.editor.object(1), {handle});
    outline.moveTo(pointer);
    QTEST(outline.rect(), "expected");
}

void MovingTest::resizedObject()
{
    OpenPage page("Box 100,100 100x50\n");
    PageEditor &editor = page.editor;
    QCOMPARE(handlesAt(editor, *editor.object(1), {97, 103}), QList<Handle>({TopLeft}));
    QVERIFY(handlesAt(editor, *editor.object(1), {96, 103}).isEmpty());

    ObjectRecord slip; // its last bars lie outside the width that it is stored with
    slip.type = ObjectKind::BarCodeBank;
    slip.width = 391;
    QCOMPARE(handlePoints(slip)[TopRight], QPoint(405, 0));
    slip.rotation = 180;
    QCOMPARE(handlePoints(slip)[TopLeft], QPoint(-14, 0));
    ResizedOutline outline(editor, *editor.object(1), {TopLeft});
    outline.moveTo({90, 95});
    VERIFY_DONE(outline.commit(editor));
    QCOMPARE(page.box(1), QRect(90, 95, 110, 55));
    VERIFY_DONE(editor.undo(UndoJournal::Resized));
    QCOMPARE(page.box(1), QRect(90, 95, 100, 50));
    VERIFY_DONE(editor.undo(UndoJournal::Moved));
    QCOMPARE(page.box(1), QRect(100, 100, 100, 50));
}

void MovingTest::keys()
{
    OpenPage page("field PAIS Image 20\nLabel 38,60 40x16 a\nLabel 60,90 1x16 b\nVarImage 100,100 10x10 PAIS\n");
    PageEditor &editor = page.editor;
    editor.select({2, 1});
    VERIFY_DONE(moveSelected(editor, {-12, 5}));
    QCOMPARE(page.places(), "1:30,65 2:52,95 3:100,100"); // the group keeps its shape
    VERIFY_DONE(moveSelected(editor, {-1, 0}));
    QVERIFY(page.session.Journal.isEmpty(1));
    QCOMPARE(page.places(), "1:30,65 2:52,95 3:100,100");

    editor.select({1, 2, 3});
    for (int i = 0; i < 2; ++i)
        VERIFY_DONE(resizeSelected(editor, -1, 0));
    QCOMPARE(editor.object(1)->width, 38);
    QCOMPARE(editor.object(2)->width, 0);
    QCOMPARE(editor.object(3)->width, 10);
}

void MovingTest::grid_data()
{
    QTest::addColumn<int>("spacing");
    QTest::addColumn<int>("left");
    QTest::addColumn<int>("expected");
    QTest::newRow("down") << 12 << 65 << 60;
    QTest::newRow("half goes down") << 12 << 66 << 60;
    QTest::newRow("up") << 12 << 67 << 72;
    QTest::newRow("nothing stored is 12") << 0 << 67 << 72;
    QTest::newRow("16") << 16 << 73 << 80;
    QTest::newRow("the margin lies beside the grid") << 8 << 27 << 30;
    QTest::newRow("right of it") << 8 << 33 << 32;
}

void MovingTest::grid()
{
    QFETCH(int, spacing);
    QFETCH(int, left);
    OpenPage page("Label 60,60 40x16 a\n");
    VERIFY_DONE(page.editor.change({1}, 0, [&](ObjectRecord &object) { object.left = left; }));
    page.editor.select({1});
    VERIFY_DONE(alignToGrid(page.editor));
    QCOMPARE(page.editor.object(1)->left, left); // it isn't shown

    page.session.Project.set(PROJECT::GRID, "S");
    page.session.Project.set(PROJECT::GRIDESP, spacing);
    VERIFY_DONE(page.session.Project.post());
    VERIFY_DONE(alignToGrid(page.editor));
    QTEST(page.editor.object(1)->left, "expected");
}

QTEST_MAIN(MovingTest)
#include "moving_test.moc"
