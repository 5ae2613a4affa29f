/*
 * Sends mouse and key events to the designer's main window and compares the objects in its editor
 * with what each gesture should leave. One temporary folder with the preference tables serves all
 * tests, while every test function and data row gets a new window. A test loads a page written as
 * text, acts on it through the canvas, the commands or the editor, and reads the outcome from the
 * editor's objects, often as one line of text. Modal dialogs hold up the call that opens them, so
 * their answers are put on a timer before the gesture or command that brings them up.
 */
#include "allforms.h"
#include "designer/selobjects.h"
#include "editor/copytext.h"
#include "platform/imagecanvas.h"
#include "platform/messages.h"
#include "platform/tablefile.h"
#include "platform/tabletext.h"
#include "store/columns.h"
#include "store/referencetables.h"
#include "window/look.h"

#include <QAction>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRandomGenerator>
#include <QScrollArea>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QtTest>

using lvdesign::TFrmMain;

// Mouse and keys on the page, and what the rows hold afterwards.
class GesturesTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();
    void cleanup();

    void mouse_data();
    void mouse();
    void keys_data();
    void keys();
    void escapeGivesUp();
    void rightClicks();
    void anotherPageIsShownFromItsTop();
    void savingWaits();
    void whatIsTooLargeBecomesSmaller();
    void draggingScrollsByAndBy();
    void labelIsTyped();
    void labelOfSeveralLines();
    void contentsAreAsked();
    void fieldsAreDropped();
    void undone();
    void chosenFromAList();
    void anythingInARow();

private:
    void open(const QByteArray &objects);
    // Tests speak in page coordinates; the canvas is the one that knows how they lie on the
    // widget.
    QPoint at(QPoint onPage) const { return window->canvas()->toWidget(QPointF(onPage)).toPoint(); }
    void drag(QPoint from, QPoint to, Qt::KeyboardModifiers keys = {});
    QString rows() const; // "1:60,40 80x12*": code, place and size, a star when it is selected

    // Declared before the window, so that it is destroyed after it.
    QTemporaryDir folder;
    std::unique_ptr<TFrmMain> window;
};

// Runs once. The tables have to be in place before the folder is named as the program's, and
// before init() makes the first window.
void GesturesTest::initTestCase()
{
    prepareWindows(*qApp);
    const QString tables = folder.filePath("TABLES");
    const auto preferences = readTableText(SOURCE_FOLDER "/tables/PrefObjects.table");
    QVERIFY(QDir().mkpath(tables) && preferences && writeTable(**preferences, tables));
    QVERIFY(QFile::copy(SOURCE_FOLDER "/tables/none.bmp", tables + "/none.bmp"));
    setProgramFolder(folder.path());
}

// Runs before each test function and each data row, so no selection, tool or scroll position is
// carried over. The scripted messages are installed first, to be there for whatever the window
// reports while it is being made.
void GesturesTest::init()
{
    installMessages(std::make_unique<ScriptedMessages>());
    window = std::make_unique<TFrmMain>();
    window->show();
    QVERIFY(QTest::qWaitForWindowActive(window.get()));
}

// Runs after a failed test too. The changed flag is cleared while the window still exists, and the
// messages are taken out only when it is gone.
void GesturesTest::cleanup()
{
    window->project.Modified = false;
    window.reset();
    installMessages(nullptr);
}

// Writes a project with one page, packs it and opens it in the window. The given text follows the
// page's margins, so it may hold objects, fields and even further pages. Objects are numbered from
// 1 in the order written, which is how the tests name them. The margins of 30 and 20 matter to the
// tests that draw or move at the edge.
void GesturesTest::open(const QByteArray &objects)
{
    QFile file(folder.filePath("project.txt"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write("project P\npage A\n    margins = 30 20 30 20\n" + objects);
    // Closed before packing, so that the whole text is on disk when it is read.
    file.close();
    const QString archive = folder.filePath("p.lvd");
    QVERIFY(packProjectText(folder.path(), archive));
    QVERIFY(window->OpenProject(archive));
    QCoreApplication::processEvents();
}

// Presses, holds, moves and releases with the left button, in page coordinates. Equal points give
// a long click without a move. The modifier keys go with the press and the release only, as
// QTest::mouseMove takes none. If the release opens a modal dialog, this does not return until it
// is answered.
void GesturesTest::drag(QPoint from, QPoint to, Qt::KeyboardModifiers keys)
{
    QTest::mousePress(window->canvas(), Qt::LeftButton, keys, at(from));
    QTest::qWait(160); // quicker ones are taken for a click that trembled
    if (from != to)
        QTest::mouseMove(window->canvas(), at(to));
    QTest::mouseRelease(window->canvas(), Qt::LeftButton, keys, at(to));
    QCoreApplication::processEvents();
}

// Follows the editor's own order of objects, so a changed order fails a comparison just as a
// changed place does.
QString GesturesTest::rows() const
{
    QStringList found;
    for (const ObjectRecord &object : window->editor.objects())
        found += QStringLiteral("%1:%2,%3 %4x%5%6")
                     .arg(object.code)
                     .arg(object.left)
                     .arg(object.top)
                     .arg(object.width)
                     .arg(object.height)
                     .arg(window->editor.isSelected(object.code) ? "*" : "");
    return found.join(u' ');
}

void GesturesTest::mouse_data()
{
    QTest::addColumn<QString>("tool");
    QTest::addColumn<QPoint>("from");
    QTest::addColumn<QPoint>("to");
    QTest::addColumn<int>("keys");
    QTest::addColumn<QString>("rows");
    // Coordinates are those of the page, and the last text is compared with rows(). The modifiers
    // travel as an int and are turned back in mouse().
    const auto row = [](const char *name, const char *tool, QPoint from, QPoint to, int keys, const char *rows) {
        QTest::newRow(name) << QString(tool) << from << to << keys << QString(rows);
    };
    // Two filled boxes, at 60,60 and 300,60.
    const char *const select = "btnunselect";
    row("a click selects", select, {100, 80}, {100, 80}, 0, "1:60,60 100x50* 2:300,60 100x50");
    row("beside everything it selects nothing", select, {500, 500}, {500, 500}, 0, "1:60,60 100x50 2:300,60 100x50");
    // The band ends at 310, only 10 into the second box, and still takes it: touching is enough.
    row("a band takes what it touches", select, {40, 30}, {310, 80}, 0, "1:60,60 100x50* 2:300,60 100x50*");
    row("Ctrl begins a band on an object", select, {100, 80}, {310, 90}, int(Qt::ControlModifier),
        "1:60,60 100x50* 2:300,60 100x50*");
    // The box ends at 78, three grid steps of 6 from 60. The same drag is used in savingWaits()
    // and undone(), which count on 78 as well.
    row("an object moves in steps of the grid", select, {100, 80}, {112, 80}, 0, "1:78,60 100x50* 2:300,60 100x50");
    row("a box is drawn", "btnbox", {90, 200}, {180, 260}, 0, "1:60,60 100x50 2:300,60 100x50 3:90,200 90x60*");
    row("a line is drawn", "btnline", {90, 200}, {180, 200}, 0, "1:60,60 100x50 2:300,60 100x50 3:90,200 90x1*");
    row("a picture is placed", "btnimage", {90, 200}, {90, 200}, 0, "1:60,60 100x50 2:300,60 100x50 3:90,200 80x80*");
    // The press at 10 lies inside the left margin of 30; that the mouse is released on the page
    // does not help.
    row("nothing is drawn in the margin", "btnbox", {10, 200}, {180, 260}, 0, "1:60,60 100x50 2:300,60 100x50");
}

void GesturesTest::mouse()
{
    QFETCH(QString, tool);
    QFETCH(QPoint, from);
    QFETCH(QPoint, to);
    QFETCH(int, keys);
    open("Box 60,60 100x50\n    BRUSHSTYLE = 0\nBox 300,60 100x50\n    BRUSHSTYLE = 0\n");
    window->commands->action(tool)->trigger();
    QTimer answer; // a picture is asked for
    // The dialog runs inside drag(), where the test cannot reach it, so the timer looks every 5 ms
    // for a modal window and confirms it. Rows without a dialog pass through untouched.
    connect(&answer, &QTimer::timeout, [] {
        if (const QWidget *dialog = QApplication::activeModalWidget())
            dialog->findChild<QPushButton *>("btnconfirma")->click();
    });
    answer.start(5);
    drag(from, to, Qt::KeyboardModifiers(keys));
    QTEST(rows(), "rows");
    QCOMPARE(window->tool(), QStringLiteral("btnunselect")); // a tool serves once
}

void GesturesTest::keys_data()
{
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("rows");
    QTest::newRow("the next object") << "Down"
                                     << "1:60,60 100x50 2:300,60 100x50*";
    QTest::newRow("round to the last") << "Up"
                                       << "1:60,60 100x50 2:300,60 100x50*";
    QTest::newRow("dots add up") << "Ctrl+Right;Ctrl+Right;Ctrl+Right"
                                 << "1:63,60 100x50* 2:300,60 100x50";
    QTest::newRow("a step of the grid") << "Ctrl+Shift+Down"
                                        << "1:60,66 100x50* 2:300,60 100x50";
    // Eight steps of 6 would lead from 60 to 12. The box stops at 20, the top margin, although
    // that is no whole number of steps away.
    QTest::newRow("not into the margin") << "Ctrl+Shift+Up;Ctrl+Shift+Up;Ctrl+Shift+Up;Ctrl+Shift+Up;Ctrl+Shift+Up;"
                                            "Ctrl+Shift+Up;Ctrl+Shift+Up;Ctrl+Shift+Up"
                                         << "1:60,20 100x50* 2:300,60 100x50";
    // The upper left corner stays in place: one dot more in width, one less in height.
    QTest::newRow("wider and lower") << "Shift+Right;Shift+Up"
                                     << "1:60,60 101x49* 2:300,60 100x50";
    QTest::newRow("deleted") << "Del"
                             << "2:300,60 100x50";
}

void GesturesTest::keys()
{
    QFETCH(QString, keys);
    open("Box 60,60 100x50\nBox 300,60 100x50\n");
    // Selected through the editor, so that no mouse gesture comes before the keys.
    window->editor.select({1});
    window->canvas()->setFocus();
    QCoreApplication::processEvents();
    for (const QString &key : keys.split(u';')) {
        const QKeyCombination pressed = QKeySequence(key)[0];
        QTest::keyClick(window->canvas(), pressed.key(), pressed.keyboardModifiers());
    }
    QFETCH(QString, rows);
    // The fetched column hides the method of the same name, hence this->rows().
    QTRY_COMPARE(this->rows(), rows); // steps are gathered for a moment
}

// Escape in the middle of a move must put an end to it: the release that follows may neither move
// the box nor mark the project as changed. The key goes to the window, not to the canvas.
void GesturesTest::escapeGivesUp()
{
    open("Box 60,60 100x50\n    BRUSHSTYLE = 0\n");
    QTest::mousePress(window->canvas(), Qt::LeftButton, {}, at({100, 80}));
    QTest::qWait(160);
    QTest::mouseMove(window->canvas(), at({200, 200}));
    QTest::keyClick(window.get(), Qt::Key_Escape);
    QTest::mouseRelease(window->canvas(), Qt::LeftButton, {}, at({200, 200}));
    QCoreApplication::processEvents();
    QCOMPARE(rows(), QStringLiteral("1:60,60 100x50*")); // the selection stays
    QVERIFY(!window->project.Modified);
}

// The right button has three effects here: during a move it gives the move up, beside all objects
// it clears the selection, and on the magnifier it closes that window.
void GesturesTest::rightClicks()
{
    open("Box 60,60 100x50\n    BRUSHSTYLE = 0\n");
    QTest::mousePress(window->canvas(), Qt::LeftButton, {}, at({100, 80}));
    QTest::qWait(160);
    QTest::mouseMove(window->canvas(), at({200, 200}));
    QTest::mouseClick(window->canvas(), Qt::RightButton, {}, at({200, 200}));
    QTest::mouseRelease(window->canvas(), Qt::LeftButton, {}, at({200, 200}));
    QCoreApplication::processEvents();
    QCOMPARE(rows(), QStringLiteral("1:60,60 100x50*"));
    QVERIFY(!window->project.Modified);
    QTest::mouseClick(window->canvas(), Qt::RightButton, {}, at({400, 400}));
    QCOMPARE(rows(), QStringLiteral("1:60,60 100x50"));

    window->OpenMagnifier({100, 80});
    QTest::mouseClick(window->findChild<QWidget *>("Frmzoom"), Qt::RightButton);
    // Tried repeatedly, since the window may be deleted only when events are handled.
    QTRY_VERIFY(!window->findChild<QWidget *>("Frmzoom"));
}

// Choosing another page must scroll back to 0, and pasting must then scroll to the new object. The
// copied box lies at 1000, so bringing it into view on page B takes more than the 300 of before.
void GesturesTest::anotherPageIsShownFromItsTop()
{
    open("Box 60,60 100x50\nBox 60,1000 100x50\npage B\nBox 60,60 100x50\n");
    window->editor.select({2});
    QVERIFY(copyObjects(window->editor));
    QScrollBar *bar = window->view()->verticalScrollBar();
    window->scrollTo({0, 300});
    QCOMPARE(bar->value(), 300);
    // Emitted by hand, because setting the index in code does not send activated().
    emit window->findChild<QComboBox *>("pagelist")->activated(1);
    QTRY_COMPARE(bar->value(), 0);
    window->commands->action("Item2_4")->trigger();
    QVERIFY(bar->value() > 300); // what is pasted is seen
}

// Also the question whether to save: it would take the release.
void GesturesTest::savingWaits()
{
    open("Box 60,60 100x50\n    BRUSHSTYLE = 0\n");
    // A change made beforehand gives the automatic save something to do while the button is held.
    QVERIFY(window->editor.change({1}, 0, [](ObjectRecord &box) { box.top = 66; }));
    window->settings.AutoSaveConfirm = false;
    QTest::mousePress(window->canvas(), Qt::LeftButton, {}, at({100, 80}));
    QTest::qWait(160);
    QTest::mouseMove(window->canvas(), at({112, 80}));
    window->saveAutomatically();
    // Still unsaved and still dragging: the save was put off, not carried out and not forgotten,
    // as the wait after the release shows.
    QVERIFY(window->project.Modified && window->canvas()->hasGesture());
    QTest::mouseRelease(window->canvas(), Qt::LeftButton, {}, at({112, 80}));
    QTRY_VERIFY(!window->project.Modified);
    QCOMPARE(rows(), QStringLiteral("1:78,66 100x50*"));
}

void GesturesTest::labelIsTyped()
{
    open("");
    // Must be called before drag(), which stays in the dialog. The 400 ms outlast the 160 ms that
    // drag() holds the button, so the dialog is open by then. The text is captured by value, as
    // the timer fires after this call has returned.
    const auto type = [](const QString &text, Qt::Key end) {
        QTimer::singleShot(400, [text, end] {
            auto *edit = QApplication::activeModalWidget()->findChild<QLineEdit *>("Edit1");
            QTest::keyClicks(edit, text);
            QTest::keyClick(edit, end);
        });
    };
    window->commands->action("btnlabel")->trigger();
    type("Total", Qt::Key_Escape);
    drag({90, 200}, {90, 200});
    QCOMPARE(rows(), QString());
    // The tool is chosen anew, since it serves once even when the label was given up.
    window->commands->action("btnlabel")->trigger();
    type("Total", Qt::Key_Return);
    drag({90, 200}, {90, 200});
    QCOMPARE(window->editor.objects().size(), 1U);
    QCOMPARE(window->editor.objects()[0].text, QStringLiteral("Total"));
}

void GesturesTest::whatIsTooLargeBecomesSmaller()
{
    open("Box 60,60 720x50\n    BRUSHSTYLE = 0\n"); // the form ends at 764
    window->editor.select({1});
    // Taken at the middle of the right side: 60 + 720 = 780 across and 60 + 25 = 85 down. Moving 8
    // to the left gives 712, which still reaches past the form's end at 764, so a box may shrink
    // without fitting at once.
    drag({780, 85}, {772, 85});
    QCOMPARE(rows(), QStringLiteral("1:60,60 712x50*"));
    drag({772, 85}, {500, 85});
    QCOMPARE(rows(), QStringLiteral("1:60,60 440x50*"));
}

void GesturesTest::draggingScrollsByAndBy()
{
    open("Box 60,60 100x50\n    BRUSHSTYLE = 0\n");
    const QScrollBar *bar = window->view()->verticalScrollBar();
    // A point 10 pixels above the lower edge of the visible part, in canvas coordinates. It holds
    // only while nothing is scrolled, so it is taken before the press.
    const int foot = window->view()->viewport()->height() - window->canvas()->y() - 10;
    QTest::mousePress(window->canvas(), Qt::LeftButton, {}, at({100, 80}));
    QTest::qWait(160);
    QTest::mouseMove(window->canvas(), QPoint(100, foot - 100));
    QTest::mouseMove(window->canvas(), QPoint(100, foot));
    // Reaching the edge must not jump to the end; the rest of the way is scrolled while the mouse
    // stands still.
    QVERIFY(bar->value() < bar->maximum() / 2);
    QTRY_COMPARE(bar->value(), bar->maximum()); // the mouse rests
    // The canvas has moved up under the resting mouse, so the same spot on the screen now lies
    // further down by the scrolled amount: with a foot of 500 and 300 scrolled, at 800.
    QTest::mouseRelease(window->canvas(), Qt::LeftButton, {}, QPoint(100, foot + bar->value()));
    QCoreApplication::processEvents();
    QVERIFY(window->editor.objects()[0].top > foot);
}

void GesturesTest::labelOfSeveralLines()
{
    // Changes the preference for new labels in the reference table. With N the label keeps the
    // size drawn for it, here 290 - 90 = 200 by 260 - 200 = 60.
    const auto setAutoSize = [](const char *value) {
        Dataset preferences(*referenceTable("PrefObjects"));
        QVERIFY(preferences.locate("OBJECTTYPE", {int(ObjectKind::Label)}));
        preferences.set(OBJECTS::AUTOSIZE, QString(value));
        QVERIFY(preferences.post());
    };
    open("");
    setAutoSize("N");
    window->commands->action("btnlabel")->trigger();
    QTimer::singleShot(400, [] {
        QWidget *editor = QApplication::activeModalWidget();
        editor->findChild<QPlainTextEdit *>("Memo1")->setPlainText("Nota\nfiscal");
        editor->findChild<QPushButton *>("btnconfirma")->click();
    });
    drag({90, 200}, {290, 260});
    // Put back before the comparisons, because a failing one returns at once and could leave the
    // changed preference to later tests.
    setAutoSize("S");
    QCOMPARE(rows(), QStringLiteral("1:90,200 200x60*"));
    // Carriage returns are dropped, so only the lines themselves are compared.
    QCOMPARE(QString(window->editor.objects()[0].text).remove(u'\r'), QStringLiteral("Nota\nfiscal"));
}

// Dropped fields whose objects say more than their value.
void GesturesTest::contentsAreAsked()
{
    open("field ATIVO CheckBox 1\nfield SEXO GroupBox 1\n");
    // Takes the first field listed for the tool and drops it without a platform drag. The answer
    // is armed first because drop() waits for the dialog; the second argument names the line edit
    // to fill, which differs between the two dialogs.
    const auto drop = [this](const char *tool, const char *box, const char *typed) {
        window->commands->action(tool)->trigger();
        window->findChild<QListWidget *>("ListBoxEdit")->setCurrentRow(0);
        QTimer::singleShot(100, [box, typed] {
            QWidget *dialog = QApplication::activeModalWidget();
            dialog->findChild<QLineEdit *>(box)->setText(typed);
            QTest::keyClick(dialog->findChild<QLineEdit *>(box), Qt::Key_Return);
        });
        QVERIFY(window->drop({60, 60}));
        QCOMPARE(window->editor.reference()->text, QString(typed));
    };
    drop("btncheckbox", "Edit1", "Cliente ativo");
    drop("btngroupbox", "edtitulo", "Sexo");
}

void GesturesTest::fieldsAreDropped()
{
    open("field NOME String 10\nfield OBS Memo 10x3\nfield DATA Date 8\n");
    window->commands->action("btnedit")->trigger();
    auto *picker = window->findChild<QWidget *>("FrmDbObjects");
    QVERIFY(picker && window->commands->action("btnedit")->isChecked());
    auto *list = picker->findChild<QListWidget *>("ListBoxEdit");
    // Three fields are declared, but the memo is not offered to this tool.
    QCOMPARE(list->count(), 2);
    list->selectAll();
    QVERIFY(window->drop({60, 60}));
    QCoreApplication::processEvents();
    // A reference, so the later checks see the objects as they are after each change of spacing.
    const auto &objects = window->editor.objects();
    QCOMPARE(objects.size(), 2U);
    QCOMPARE(objects[0].fieldName + ' ' + objects[1].fieldName, QStringLiteral("NOME DATA"));
    QCOMPARE(window->editor.selection().size(), 2);
    QVERIFY(!picker->isVisible());

    // They lie beside each other, then below each other again, while the window for it is open.
    auto *spacing = window->findChild<QWidget *>("VTFIELDSIZE")->window();
    spacing->findChild<QAbstractButton *>("RadioGroup11")->click();
    QCoreApplication::processEvents();
    QCOMPARE(objects[1].left - objects[0].left, 96);
    QCOMPARE(objects[1].top, 60);
    spacing->findChild<QAbstractButton *>("RadioGroup10")->click();
    spacing->findChild<QSpinBox *>("VTFIELDSIZE")->setValue(25);
    QCoreApplication::processEvents();
    // The new distance counts from the first object: 60 + 25 = 85.
    QCOMPARE(objects[1].top, 85);
    spacing->close();
    QCoreApplication::processEvents();
    // The list was hidden while the spacing window was open and comes back when that closes, which
    // also keeps the 25 in the settings.
    QVERIFY(picker->isVisible());
    QCOMPARE(window->settings.SpacingVertical, 25);
    picker->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(picker));
    QTest::keyClick(list, Qt::Key_Escape);
    QTRY_VERIFY(!window->findChild<QWidget *>("FrmDbObjects"));
    window->commands->action("btnedit")->trigger();
    window->releaseTools();
    QVERIFY(!window->findChild<QWidget *>("FrmDbObjects"));
}

void GesturesTest::undone()
{
    open("Box 60,60 100x50\n    BRUSHSTYLE = 0\nBox 300,60 100x50\n    BRUSHSTYLE = 0\n");
    // Undoing opens a modal dialog, so the Return that accepts its ready choice is queued before
    // the command starts.
    const auto undo = [&] { // what was done last stands ready
        QTimer::singleShot(0, [] { QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Return); });
        window->commands->action("btnundo")->trigger();
        QCoreApplication::processEvents();
    };
    const auto &objects = window->editor.objects();
    drag({100, 80}, {112, 80});
    window->commands->action("btnlimpar")->trigger();
    QCOMPARE(objects.size(), 1U);
    undo();
    QCOMPARE(objects.size(), 2U);
    // The deleted box returns at the end of the list and at 78, not 60: only the deletion was
    // undone, not the move before it.
    QCOMPARE(objects[1].left, 78);

    window->commands->action("btnlimpar")->trigger();
    drag({340, 80}, {352, 80});
    QVERIFY(objects[0].left > 300);
    undo();
    QCOMPARE(objects.size(), 1U);
    // This time the move came last, so the box goes back to 300 and the deletion stands.
    QCOMPARE(objects[0].left, 300);
}

// The form works on the window's own editor, so what is confirmed shows up as the selection there.
// The boxes have the codes 1 and 3, with the label as 2 between them.
void GesturesTest::chosenFromAList()
{
    open("Box 60,60 100x50\nLabel 300,60 100x50 Texto\nBox 60,300 100x50\n");
    lvdesign::TFrmSelObjects form(window->editor);
    form.show();
    const auto press = [&](const char *name) { form.findChild<QAbstractButton *>(name)->click(); };
    press("BitBtn2"); // none
    QCOMPARE(form.findChild<QListWidget *>("ListBox1")->count(), 0);
    press("CheckBox2"); // boxes
    press("SpeedButton2");
    QCOMPARE(form.findChild<QListWidget *>("ListBox2")->count(), 2);
    press("BtnConfirma");
    QCOMPARE(window->editor.selection(), (QList<int>{1, 3}));
}

// Two hundred gestures, keys and commands as nobody would think them up: the canvas must show what a window opened on
// the same page now would show, and only objects that exist are selected.
void GesturesTest::anythingInARow()
{
    open("field NOME String 20\n    sample = Maria\nfield SEXO GroupBox 1\nfield ATIVO CheckBox 1\n"
         "Box 60,60 100x50\nEdit 300,60 160x16 NOME\nLabel 60,200 100x16 Texto\n");
    // A fixed seed makes a reported step worth looking for again. Every draw comes from this one
    // generator, so adding one anywhere, even in the answers below, changes all steps after it.
    QRandomGenerator random(7);
    const auto upTo = [&random](int end) { return int(random.bounded(end)); };
    // One point in four falls freely on a 700 by 500 area, the others on an existing object, since
    // most free points would hit nothing. The width and height count as at least 1, because a draw
    // needs a range that is not empty.
    const auto anywhere = [&] {
        const auto &objects = window->editor.objects();
        if (objects.empty() || !upTo(4))
            return QPoint(upTo(700), upTo(500));
        const ObjectRecord &object = objects[size_t(upTo(int(objects.size())))];
        return QPoint(object.left + upTo(qMax(1, object.width)), object.top + upTo(qMax(1, object.height)));
    };
    QTimer answer; // whatever is asked
    // Accepts three dialogs in four and gives up the rest. One that is still open after the key is
    // rejected, so that no dialog can hold up the run.
    connect(&answer, &QTimer::timeout, [&] {
        auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (!dialog)
            return;
        if (auto *edit = dialog->findChild<QLineEdit *>("Edit1"))
            edit->setText("Total");
        QTest::keyClick(dialog, upTo(4) ? Qt::Key_Return : Qt::Key_Escape);
        if (dialog->isVisible())
            dialog->reject();
    });
    answer.start(5);
    // btnundo stands here twice and is therefore drawn twice as often.
    static constexpr const char *Commands[] = {
        "btnbox",    "btnline",       "btnlabel",     "btnimage",     "btnundo", "btnrecortar", "btncopiar", "btncolar",
        "btnlimpar", "btnmovefrente", "btnmovertras", "btnaligngrid", "btnundo", "btnunselect", "Item2_6"};
    static constexpr Qt::Key Keys[] = {Qt::Key_Left, Qt::Key_Right,  Qt::Key_Up,       Qt::Key_Down,
                                       Qt::Key_Tab,  Qt::Key_Escape, Qt::Key_PageDown, Qt::Key_Delete};
    static constexpr Qt::KeyboardModifiers Modifiers[] = {Qt::NoModifier, Qt::ControlModifier, Qt::ShiftModifier,
                                                          Qt::ControlModifier | Qt::ShiftModifier};
    for (int step = 0; step < 200; ++step) {
        QByteArray where = "step " + QByteArray::number(step) + ": ";
        const Qt::KeyboardModifiers modifiers = Modifiers[upTo(4)];
        switch (upTo(4)) {
        case 0:
            where += "drag";
            drag(anywhere(), anywhere(), modifiers);
            break;
        case 1:
            where += "click";
            QTest::mouseClick(window->canvas(), Qt::LeftButton, modifiers, at(anywhere()));
            break;
        case 2:
            where += "key";
            QTest::keyClick(window->canvas(), Keys[upTo(int(std::size(Keys)))], modifiers);
            break;
        default:
            const char *const name = Commands[upTo(int(std::size(Commands)))];
            where += name;
            // From 60 objects on, commands are left out, which keeps pasting from piling them up;
            // the Delete key can still bring the number down.
            if (QAction *action = window->commands->action(name); action && window->editor.objects().size() < 60)
                action->trigger();
        }
        QTest::qWait(1);
        QCoreApplication::sendPostedEvents(); // of a move by keys that has just ended
        for (const int code : window->editor.selection())
            QVERIFY2(window->editor.object(code), where.constData());
        const QImage shown = window->canvas()->picture();
        // Images are equal only if size and format agree too, so both are taken from the canvas.
        // The page is then composed from the editor alone, and any pixel the canvas failed to
        // repaint shows up as a difference.
        QImage afresh(shown.size(), shown.format());
        afresh.fill(Qt::white);
        ImageCanvas canvas(afresh, 96);
        lvdesign::PagePicture(window->editor).compose(canvas);
        QVERIFY2(shown == afresh, where.constData());
    }
}

QTEST_MAIN(GesturesTest)
#include "gestures_test.moc"
