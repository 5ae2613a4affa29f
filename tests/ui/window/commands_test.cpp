#include "window/commands.h"

#include "platform/messages.h"

#include <QMainWindow>
#include <QMenuBar>
#include <QTest>
#include <QToolBar>
#include <QToolButton>

class CommandsTest : public QObject
{
    Q_OBJECT
private slots:
    void oneTable();
};

void CommandsTest::oneTable()
{
    auto script = std::make_unique<ScriptedMessages>();
    const ScriptedMessages &told = *script;
    installMessages(std::move(script));

    QMainWindow window;
    QWidget page(&window);
    page.setFocusPolicy(Qt::StrongFocus);
    window.setCentralWidget(&page);
    bool selected = false, grid = false, saving = false;
    int ran = 0;
    CommandTable table(&window);
    table.before = [&](const Command &) -> Result<> { return saving ? Result<>(Error::givenUp()) : Result<>(); };
    table.add(
        {.name = "Item2",
         .text = "&Editar",
         .lines = {{.name = "Item2_2",
                    .text = "Recor&tar",
                    .key = QKeySequence("Ctrl+X"),
                    .popup = "im2",
                    .button = "btnrecortar",
                    .enabled = [&] { return selected; },
                    .run = [&]() -> Result<> { return ++ran, Result<>(); }},
                   {},
                   {.name = "Item2_9", .text = "&Rotação", .popup = "im9"},
                   {.name = "item2_16",
                    .text = "Traca",
                    .popup = "im16",
                    .popupText = "Troca",
                    .enabled = [&] { return selected; },
                    .run = [&]() -> Result<> { return ran += 100, Result<>(); }},
                   {.name = "Item3_2",
                    .text = "&Grid",
                    .lines = {{.name = "Item3_2_1",
                               .text = "&Grid",
                               .checked = [&] { return grid; },
                               .run = [&]() -> Result<> { return grid = !grid, Result<>(Error{"Sem grade"}); }}}}}});
    table.add(
        {.name = "keys",
         .lines = {{.name = "tup", .key = Qt::Key_Up, .run = [&]() -> Result<> { return ran += 10, Result<>(); }}},
         .keysHoldIn = &page});
    QToolBar bar;
    QMenu canvasMenu;
    table.fillMenuBar(window.menuBar());
    table.fillToolBar(&bar, {"Item2"});
    table.fillCanvasMenu(&canvasMenu);
    table.update();

    // One state for the menu, the canvas menu and the button.
    auto *button = bar.findChild<QToolButton *>("btnrecortar");
    QVERIFY(button);
    QVERIFY(!button->isEnabled());
    QVERIFY(!table.action("im9")->isEnabled()); // nobody has built it
    selected = true;
    table.update();
    QVERIFY(button->isEnabled() && table.action("Item2_2")->isEnabled());
    QVERIFY(canvasMenu.actions().contains(table.action("im2")));
    QCOMPARE(button->toolTip(), QStringLiteral("Recortar (Ctrl+X)"));
    QAction *inCanvas = canvasMenu.actions().last();
    QCOMPARE(inCanvas->text(), QStringLiteral("Troca"));
    inCanvas->trigger();
    QCOMPARE(std::exchange(ran, 0), 100);

    button->click();
    QCOMPARE(ran, 1);
    saving = true;
    button->click();
    QCOMPARE(ran, 1);
    saving = false;

    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    page.setFocus();
    QTest::keyClick(&page, Qt::Key_Up);
    QCOMPARE(ran, 11);

    table.action("Item3_2_1")->trigger();
    QVERIFY(table.action("Item3_2_1")->isChecked());
    QCOMPARE(told.said, QStringList{"Sem grade"});
    installMessages(nullptr);
}

QTEST_MAIN(CommandsTest)
#include "commands_test.moc"
