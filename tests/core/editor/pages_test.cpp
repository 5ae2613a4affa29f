#include "editor/pages.h"
#include "editorfixture.h"
#include "store/columns.h"

// The pages of a project: their cells, guides and names, and what goes with a page.
class PagesTest : public QObject
{
    Q_OBJECT
private slots:
    void names_data();
    void names();
    void margins_data();
    void margins();
    void newPages();
    void deletedPage();
    void order();
};

static ObjectRecord label()
{
    ObjectRecord object;
    object.type = ObjectKind::Label;
    return object;
}

void PagesTest::names_data()
{
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("refused");
    QTest::newRow("as it is") << "A"
                              << "";
    QTest::newRow("new") << "FICHA_2"
                         << "";
    QTest::newRow("empty") << " "
                           << "Descrição de Página é obrigatória";
    QTest::newRow("digit first") << "2A"
                                 << "Descrição de Página inválida";
    QTest::newRow("of another page") << "PAGE1"
                                     << "Encontrada outra página com o mesmo nome";
}

void PagesTest::names()
{
    QFETCH(QString, name);
    QFETCH(QString, refused);
    OpenPage open;
    VERIFY_DONE(addPage(open.editor, open.editor.page()));
    QVERIFY(open.session.Page.first());
    open.session.Page.set(PAGE::DESCRIPTION, name);
    const auto checked = checkPageName(open.editor);
    QCOMPARE(checked ? QString() : checked.error().text, refused);
}

void PagesTest::margins_data()
{
    QTest::addColumn<int>("rotation");
    QTest::addColumn<QPoint>("moved");
    QTest::addColumn<QString>("withMargin");
    QTest::addColumn<QString>("outOfMargin");
    QTest::addColumn<QPoint>("guides");
    // Left from 30 to 50, top from 30 to 60. A turned page has its left margin above.
    QTest::newRow("upright") << 0 << QPoint(20, 30) << "1:55,65 2:120,130"
                             << "1:50,60 2:100,100" << QPoint(-1, 200);
    QTest::newRow("turned") << 90 << QPoint(30, 20) << "1:65,55 2:130,120"
                            << "1:60,50 2:100,100" << QPoint(-1, 200);
}

void PagesTest::margins()
{
    QFETCH(int, rotation);
    QFETCH(QPoint, moved);
    for (const bool all : {true, false}) {
        OpenPage open("Label 35,35 100x32\nLabel 100,100 100x32\n");
        Dataset &page = open.session.Page;
        const std::pair<Column, int> before[] = {
            {PAGE::TOPMARGIN, 30},      {PAGE::LEFTMARGIN, 30}, {PAGE::RIGHTMARGIN, 20}, {PAGE::BOTTOMMARGIN, 20},
            {PAGE::ROTATION, rotation}, {PAGE::LINEHOR, 45},    {PAGE::LINEVER, 200}};
        for (const auto &[column, value] : before)
            page.set(column, value);
        VERIFY_DONE(postPage(open.editor));
        page.set(PAGE::TOPMARGIN, 60);
        page.set(PAGE::LEFTMARGIN, 50);
        page.set(PAGE::LABELCOLUMNS, 3);
        const auto by = postPage(open.editor);
        QVERIFY(by);
        QCOMPARE(*by, moved);
        VERIFY_DONE(all ? moveWithMargin(open.editor, *by) : moveOutOfMargin(open.editor));
        QTEST(open.places(), all ? "withMargin" : "outOfMargin");
        QTEST(QPoint(page.integer(PAGE::LINEHOR), page.integer(PAGE::LINEVER)), "guides");
        QCOMPARE(page.integer(PAGE::FORMWIDTH), 241); // (794 - 50 - 20) / 3
        QCOMPARE(page.integer(PAGE::FORMHEIGHT), 1043);
    }
}

void PagesTest::newPages()
{
    OpenPage open("field NOME String 20\nfield COD String 8\nLabel 40,40 100x32\n");
    PageEditor &editor = open.editor;
    open.session.Fields.set(FIELDS::CONSISTFUNC, "PK");
    VERIFY_DONE(open.session.Fields.post());
    const PageRecord first = editor.page();
    VERIFY_DONE(addPage(editor, first));
    QCOMPARE(editor.page().description, "PAGE1");
    VERIFY_DONE(copyFields(editor, first.code));
    QCOMPARE(editor.fields().size(), 2u);
    QCOMPARE(editor.fields()[0].description, "NOME");
    QCOMPARE(editor.fields()[0].keyCode, "");
    const auto inserted = editor.insert(label());
    QVERIFY(inserted);
    QCOMPARE(editor.object(*inserted)->description, "Label1");

    for (const char *name : {"PAGE10", "PAGEX"}) {
        VERIFY_DONE(addPage(editor, first));
        open.session.Page.set(PAGE::DESCRIPTION, name);
        VERIFY_DONE(open.session.Page.post());
    }
    VERIFY_DONE(addPage(editor, first));
    QCOMPARE(editor.page().description, "PAGE11");
    while (open.session.Page.count() < 32)
        VERIFY_DONE(addPage(editor, first));
    QVERIFY(!addPage(editor, first));
    QCOMPARE(open.session.Page.count(), 32);
    QCOMPARE(open.session.Page.state(), Dataset::State::Browse);
}

void PagesTest::deletedPage()
{
    OpenPage open("field NOME String 20\nLabel 40,40 100x32\n");
    PageEditor &editor = open.editor;
    QVERIFY(!deletePage(editor)); // the only one
    const int first = editor.page().code;
    VERIFY_DONE(addPage(editor, {}));
    VERIFY_DONE(copyFields(editor, first));
    QVERIFY(editor.insert(label()));
    VERIFY_DONE(editor.remove({1}));
    QVERIFY(editor.insert(label()));
    VERIFY_DONE(deletePage(editor));
    QCOMPARE(editor.page().code, first);
    QCOMPARE(open.session.content().pages.size(), 1u);
    QCOMPARE(open.session.tables()[ProjectTable::Objects]->rowCount(), 1);
    QCOMPARE(open.session.tables()[ProjectTable::Fields]->rowCount(), 1);
    // The next page gets the same code and nothing of what the other one had.
    VERIFY_DONE(addPage(editor, {}));
    VERIFY_DONE(editor.undo(UndoJournal::Deleted));
    QCOMPARE(open.places(), "");
}

void PagesTest::order()
{
    OpenPage open;
    for (int i = 0; i < 2; ++i)
        VERIFY_DONE(addPage(open.editor, {}));
    VERIFY_DONE(orderPages(open.editor, {3, 1, 2}));
    QCOMPARE(open.editor.page().code, 3);
    QStringList names;
    for (const PageContent &page : open.session.content().pages)
        names += page.page.description;
    QCOMPARE(names, QStringList({"PAGE2", "A", "PAGE1"}));
}

QTEST_MAIN(PagesTest)
#include "pages_test.moc"
