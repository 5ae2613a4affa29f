#include "editorfixture.h"
#include "store/columns.h"

class PageEditorTest : public QObject
{
    Q_OBJECT
private slots:
    void oneSignalForAnEvent();
    void moveAndUndo();
    void deleteAndUndo();
    void rowsChangedElsewhere();
    void pagesKeepTheirSelection();
};

static const char Labels[] = "Label 40,50 100x16 a\nLabel 140,50 100x16 b\nBox 240,50 100x16\n";

void PageEditorTest::oneSignalForAnEvent()
{
    OpenPage page(Labels);
    QSignalSpy spy(&page.editor, &PageEditor::changed);
    page.editor.select({1, 2});
    VERIFY_DONE(page.editor.changeSelected(UndoJournal::Moved, [](ObjectRecord &object) { object.left += 6; }));
    QCOMPARE(page.places(), "1:46,50 2:146,50 3:240,50"); // at once
    QCOMPARE(spy.count(), 0);
    QCoreApplication::processEvents();
    QCOMPARE(spy.count(), 1);
    QCOMPARE(spy[0][0].value<PageChanges>(), PageChange::Selection | PageChange::Objects | PageChange::Journal);
    QCOMPARE(spy[0][1].value<QList<int>>(), QList<int>({1, 2}));

    page.editor.storeMeasuredSize(1, {77, 16});
    QCoreApplication::processEvents();
    QCOMPARE(spy.count(), 1);
    QCOMPARE(page.editor.object(1)->width, 77);
}

void PageEditorTest::moveAndUndo()
{
    OpenPage page(Labels);
    PageEditor &editor = page.editor;
    const auto move = [&](const QList<int> &codes, int by) {
        return editor.change(codes, UndoJournal::Moved, [by](ObjectRecord &object) { object.left += by; });
    };
    VERIFY_DONE(move({1, 2, 3}, 10));
    {
        const PageEditor::Step step(editor);
        VERIFY_DONE(move({2}, 5));
        VERIFY_DONE(move({1, 2}, 5));
    }
    QVERIFY(page.session.Modified);
    VERIFY_DONE(editor.undo(UndoJournal::Moved));
    QCOMPARE(page.places(), "1:50,50 2:150,50 3:250,50"); // the last command alone, whole
    QCOMPARE(editor.selection(), QList<int>({2, 1}));
    QVERIFY(page.session.Journal.isEmpty(1));

    page.session.Saving = true;
    QVERIFY(!move({1}, 5));
    page.session.Saving = false;
    QCOMPARE(page.places(), "1:50,50 2:150,50 3:250,50");
}

void PageEditorTest::deleteAndUndo()
{
    OpenPage page(Labels);
    PageEditor &editor = page.editor;
    VERIFY_DONE(editor.change({1, 3}, UndoJournal::Moved, [](ObjectRecord &object) { object.left = 5; }));
    editor.select({3, 1});
    VERIFY_DONE(editor.remove({3, 1}));
    QCOMPARE(page.places(), "2:140,50");
    QCOMPARE(editor.selection(), QList<int>());

    // The number of the deleted box is given again; its move went with it.
    ObjectRecord line;
    line.type = ObjectKind::Line;
    QCOMPARE(*editor.insert(line), 3);
    VERIFY_DONE(editor.undo(UndoJournal::Moved));
    QCOMPARE(page.places(), "2:140,50 3:30,20");

    VERIFY_DONE(editor.undo(UndoJournal::Deleted));
    QCOMPARE(page.places(), "2:140,50 3:30,20 4:30,50 5:30,50"); // on top, inside the margins
    QCOMPARE(editor.selection(), QList<int>({4, 5}));
    QCOMPARE(editor.object(4)->description, "Box1");
    QCOMPARE(editor.object(5)->text, "a");
}

void PageEditorTest::rowsChangedElsewhere()
{
    OpenPage page(Labels);
    page.editor.select({1, 3});
    QCOMPARE(page.places(), "1:40,50 2:140,50 3:240,50");
    QSignalSpy spy(&page.editor, &PageEditor::changed);
    Dataset other(page.session.tables()[ProjectTable::Objects]);
    QVERIFY(other.locate("CODOBJECT", {1}));
    other.set(OBJECTS::ORDER, 17000);
    VERIFY_DONE(other.post());
    QVERIFY(other.locate("CODOBJECT", {3}));
    QVERIFY(other.remove());
    QCOMPARE(page.places(), "2:140,50 1:40,50");
    QCOMPARE(page.editor.selection(), QList<int>({1}));
    QCoreApplication::processEvents();
    QCOMPARE(spy.count(), 1);
    QCOMPARE(spy[0][1].value<QList<int>>(), QList<int>({1, 3}));
}

void PageEditorTest::pagesKeepTheirSelection()
{
    OpenPage page("Label 40,50 100x16 a\npage B\nLabel 50,60 100x16 b\n");
    PageEditor &editor = page.editor;
    editor.select({1});
    VERIFY_DONE(editor.remove({1}));
    QVERIFY(page.session.Page.last());
    QCOMPARE(page.places(), "1:50,60");
    QCOMPARE(editor.selection(), QList<int>());
    editor.select({1});
    QVERIFY(page.session.Page.first());
    QCOMPARE(editor.selection(), QList<int>());
    QVERIFY(page.session.Page.last());
    QCOMPARE(editor.selection(), QList<int>({1}));

    // A new page gets the number of a deleted one, and nothing of what it had.
    QVERIFY(page.session.Page.first());
    QVERIFY(page.session.Page.remove());
    QVERIFY(page.session.Journal.isEmpty(1));
}

QTEST_MAIN(PageEditorTest)
#include "pageeditor_test.moc"
