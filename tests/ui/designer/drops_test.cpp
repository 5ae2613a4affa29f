/*
 * Drags the first entry of the field list onto the page with synthetic mouse events and checks
 * where, if anywhere, an object is placed. Each data row gives a target in page coordinates and
 * the text expected afterwards, empty when the drop is refused. The page is emptied of its objects
 * first, so what the editor holds at the end came from the drop.
 */
#include "allforms.h"
#include "platform/messages.h"
#include "platform/tablefile.h"
#include "platform/tabletext.h"

#include <QAction>
#include <QListWidget>
#include <QTemporaryDir>
#include <QtTest>

using lvdesign::TFrmMain;

// Fields dragged from their list onto the page as a hand does it: from outside inwards, through margins.
class DropsTest : public QObject
{
    Q_OBJECT
private slots:
    void fromTheList_data();
    void fromTheList();
};

void DropsTest::fromTheList_data()
{
    QTest::addColumn<QPoint>("to");
    QTest::addColumn<QString>("placed");
    QTest::newRow("into the first label") << QPoint(120, 100) << "120,100";
    QTest::newRow("into the margin") << QPoint(4, 100) << "";
    QTest::newRow("into another label") << QPoint(600, 100) << "";
}

void DropsTest::fromTheList()
{
    const QTemporaryDir folder;
    const QString tables = folder.filePath("TABLES");
    const auto preferences = readTableText(SOURCE_FOLDER "/tables/PrefObjects.table");
    QVERIFY(QDir().mkpath(tables) && preferences && writeTable(**preferences, tables));
    setProgramFolder(folder.path());
    installMessages(std::make_unique<ScriptedMessages>());
    TFrmMain window;
    window.setGeometry(0, 0, 1200, 800);
    window.show();
    QVERIFY(QTest::qWaitForWindowExposed(&window));
    QVERIFY(window.OpenProject(sampleProject("labels")));
    // A removal that fails leaves the test through QVERIFY, so the loop cannot spin on the same
    // object.
    while (!window.editor.objects().empty())
        QVERIFY(window.editor.remove({window.editor.objects().front().code}));
    QCoreApplication::processEvents(); // another page takes the list away
    window.commands->action("btnedit")->trigger();
    auto *list = window.findChild<QListWidget *>("ListBoxEdit");
    QVERIFY(list && list->count() > 0);
    list->window()->move(900, 200); // beside the page
    QVERIFY(QTest::qWaitForWindowExposed(list->window()));

    QFETCH(QPoint, to);
    QWindow *const from = list->window()->windowHandle();
    const QPoint begin = list->viewport()->mapTo(list->window(), list->visualItemRect(list->item(0)).center());
    // The events go to the list's window even while the mouse is over the page, so the target is
    // turned from page to canvas, to screen, and back into that window's coordinates.
    const QPoint end =
        list->window()->mapFromGlobal(window.canvas()->mapToGlobal(window.canvas()->toWidget(QPointF(to)).toPoint()));
    // Armed before the press, since the drag may keep control until the button is released.
    QTimer::singleShot(100, this, [&] { // inside the drag
        for (int step = 1; step <= 40; ++step) {
            // Multiplying first makes step 40 end exactly on the target: over 100 pixels, 100 / 40
            // would round to 3 and end at 120.
            QTest::mouseMove(from, begin + (end - begin) * step / 40);
            QTest::qWait(1);
        }
        QTest::mouseRelease(from, Qt::LeftButton, {}, end);
    });
    QTest::mousePress(from, Qt::LeftButton, {}, begin);
    QTest::mouseMove(from, begin + QPoint(15, 0));
    QTest::mouseMove(from, begin + QPoint(30, 0));
    QTest::qWait(300);
    QDragLeaveEvent leave; // which this platform tells the list's window alone; the next drag would look for the page
    QCoreApplication::sendEvent(window.canvas(), &leave);
    QString placed;
    for (const ObjectRecord &object : window.editor.objects())
        placed += QStringLiteral("%1,%2").arg(object.left).arg(object.top);
    QTEST(placed, "placed");
    window.project.Modified = false;
    installMessages(nullptr);
}

int main(int count, char **arguments)
{
    // Must be set before the QApplication is made, which picks its platform then.
    qputenv("QT_QPA_PLATFORM", "minimal:enable_fonts"); // the one for tests drags nothing
    QApplication application(count, arguments);
    DropsTest test;
    return QTest::qExec(&test, count, arguments);
}
#include "drops_test.moc"
