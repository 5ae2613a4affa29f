#include "editor/commandstate.h"
#include "editor/guides.h"
#include "editor/readout.h"
#include "editor/referencecheck.h"
#include "editorfixture.h"
#include "store/columns.h"
#include "store/referencetables.h"

class GuidesTest : public QObject
{
    Q_OBJECT
private slots:
    void snaps();
    void guides();
    void anchors();
    void readouts();
    void commands_data();
    void commands();
    void missingPreferences();
};

// A step that is passed by one or two dots still holds, whatever the step.
void GuidesTest::snaps()
{
    const int cases[][3] = {{19, 6, 18}, {21, 6, 24}, {27, 6, 30}, {10, 8, 8}, {11, 8, 16}, {0, 4, 0}};
    for (const auto &[place, step, want] : cases)
        QCOMPARE(snapped(place, step), want);
}

void GuidesTest::guides()
{
    OpenPage open; // the cell begins at 30 and 20
    VERIFY_DONE(setGuide(open.editor, Qt::Horizontal, 120));
    VERIFY_DONE(setGuide(open.editor, Qt::Vertical, 21));
    QCoreApplication::processEvents();
    QCOMPARE(open.editor.page().lineHor, 120);
    QCOMPARE(open.editor.page().lineVer, 21);
    QVERIFY(open.session.Modified);
    VERIFY_DONE(setGuide(open.editor, Qt::Horizontal, 30)); // on the margin
    QCoreApplication::processEvents();
    QCOMPARE(open.editor.page().lineHor, -1);
}

void GuidesTest::anchors()
{
    OpenPage open;
    for (const int place : {240, 60, 30, 120, 60})
        VERIFY_DONE(toggleAnchor(open.editor, place));
    QCOMPARE(open.settings.AnchorList, (QList<int>{120, 240}));
    open.settings.AnchorList = {5, 120, 5000};
    dropAnchorsOutside(open.editor);
    QCOMPARE(open.settings.AnchorList, QList<int>{120});
}

void GuidesTest::readouts()
{
    QCOMPARE(readoutText(1, 120, 45), QStringLiteral("120 / 45 pel"));
    QCOMPARE(readoutText(96, 96, 48), QStringLiteral("1.000/0.500 inc"));
    QCOMPARE(readoutText(377952, 378, 0), QStringLiteral("10.001/0.000 cm"));
    QCOMPARE(readoutText(0, 378, 0), QStringLiteral("10.001/0.000 cm")); // a project that never chose a unit
}

void GuidesTest::commands_data()
{
    using enum ObjectKind;
    QTest::addColumn<QList<ObjectKind>>("kinds");
    QTest::addColumn<QString>("commands");
    const auto row = [](const char *name, const QList<ObjectKind> &kinds, const char *commands) {
        QTest::newRow(name) << kinds << QString(commands);
    };
    row("nothing", {}, "");
    row("an edit", {Edit}, "selected rotation font style column value");
    row("a label", {Label}, "selected rotation font style column text");
    row("a line", {Line}, "selected rotation line");
    row("a box spaces its text itself", {Box}, "selected rotation font style text box");
    row("a chart is not turned", {Graphic}, "selected image value");
    row("bars of a bank slip have no font", {BarCodeBank}, "selected rotation text");
    row("edits", {Edit, Edit}, "selected special rotation font style column");
    row("an edit and a label", {Edit, Label}, "selected rotation font style column");
    row("texts of two sorts share a font alone", {Label, Memo}, "selected rotation font");
    row("a picture among texts", {Edit, Image, Edit}, "selected");
    row("the last one says whether it is a box", {Label, Box}, "selected rotation font box");
}

void GuidesTest::commands()
{
    QFETCH(QList<ObjectKind>, kinds);
    std::vector<ObjectRecord> objects;
    for (const ObjectKind kind : kinds)
        objects.emplace_back().type = kind;
    std::vector<const ObjectRecord *> selection;
    for (const ObjectRecord &object : objects)
        selection.push_back(&object);
    const CommandState state = commandStateOf(selection);
    QStringList fits;
    for (const auto &[fit, name] :
         std::initializer_list<std::pair<bool, const char *>>{{state.selected, "selected"},
                                                              {state.specialAlignment, "special"},
                                                              {state.rotation, "rotation"},
                                                              {state.font, "font"},
                                                              {state.textStyle, "style"},
                                                              {state.columnSpace, "column"},
                                                              {state.changeText, "text"},
                                                              {state.boxStyle, "box"},
                                                              {state.lineStyle, "line"},
                                                              {state.imageStyle, "image"},
                                                              {state.fieldValue, "value"}})
        if (fit)
            fits += name;
    QTEST(fits.join(u' '), "commands");
}

// Older installations have no preferences for the younger kinds.
void GuidesTest::missingPreferences()
{
    QTemporaryDir home;
    setProgramFolder(home.path());
    QVERIFY(QDir().mkpath(home.filePath("TABLES")));
    setProgramFile(home.filePath("lvdesign")); // which has none beside it, either
    QVERIFY(!OpenReferenceTables());
    for (const QString &name : QDir(SOURCE_FOLDER "/tables").entryList({"*.table"}))
        if (const auto table = readTableText(SOURCE_FOLDER "/tables/" + name))
            VERIFY_DONE(writeTable(**table, home.filePath("TABLES")));
    {
        Dataset rows(*referenceTable("PrefObjects"));
        QVERIFY(rows.locate("OBJECTTYPE", {int(ObjectKind::Iif)}) && rows.remove());
    }
    VERIFY_DONE(OpenReferenceTables());
    Dataset rows(*referenceTable("PrefObjects"));
    QVERIFY(rows.locate("OBJECTTYPE", {int(ObjectKind::Iif)}));
    QCOMPARE(rows.text(OBJECTS::FONTNAME), QStringLiteral("Arial"));
    QCOMPARE(rows.text(OBJECTS::AUTOSIZE), QStringLiteral("S"));
}

QTEST_MAIN(GuidesTest)
#include "guides_test.moc"
