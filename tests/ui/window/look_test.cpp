#include "window/look.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QCompleter>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QShortcut>
#include <QSpinBox>
#include <QTest>
#include <QVBoxLayout>

class LookTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase()
    {
        prepareWindows(*qApp);
        QApplication::setKeyboardInputInterval(300);
    }
    void lettersWithAltAreNoText();
    void escLeavesTheMenuBar();
    void enterConfirms();
    void listsTakeWords_data();
    void listsTakeWords();
    void backspaceBehindAPause();
    void suggestionsLeaveLetters();
    void deadKeys();
};

void LookTest::lettersWithAltAreNoText()
{
    QDialog dialog;
    auto *rows = new QVBoxLayout(&dialog);
    auto *list = new QComboBox;
    list->setEditable(true);
    auto *button = new QPushButton("&Fecha");
    int closed = 0;
    connect(button, &QPushButton::clicked, this, [&] { ++closed; });
    const QList<QWidget *> boxes{new QLineEdit("7"), new QPlainTextEdit("7"), new QSpinBox, list};
    const char *const texts[] = {"text", "plainText", "text", "currentText"};
    for (QWidget *box : boxes)
        rows->addWidget(box);
    rows->addWidget(button);
    dialog.show();
    QVERIFY(QTest::qWaitForWindowActive(&dialog));
    for (qsizetype i = 0; i < boxes.size(); ++i) {
        boxes[i]->setFocus(Qt::TabFocusReason); // selects what is there
        const QVariant before = boxes[i]->property(texts[i]);
        QTest::keyClick(QApplication::focusWidget(), '1', Qt::AltModifier);
        QCOMPARE(boxes[i]->property(texts[i]), before);
        QTest::keyClick(QApplication::focusWidget(), 'f', Qt::AltModifier);
        QCOMPARE(closed, i + 1); // at once: the next key belongs to what the button opens
        QTest::keyClick(QApplication::focusWidget(), '1');
        QVERIFY(boxes[i]->property(texts[i]) != before);
    }

    QMenu menu; // whose letters count with Alt too
    const QAction *chosen = nullptr;
    menu.addAction("&Abrir");
    connect(&menu, &QMenu::triggered, this, [&](const QAction *action) { chosen = action; });
    menu.popup({});
    QTest::keyClick(&menu, 'a', Qt::AltModifier);
    QVERIFY(chosen);
}

// Who opens a menu by mistake types on, and an Esc too many closes nothing.
void LookTest::escLeavesTheMenuBar()
{
    QMainWindow window;
    auto *line = new QLineEdit;
    window.setCentralWidget(line);
    QMenu *menu = window.menuBar()->addMenu("&Página");
    menu->addAction("&Excluir");
    int closed = 0;
    connect(new QShortcut(Qt::Key_Escape, &window), &QShortcut::activated, this, [&] { ++closed; });
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    line->setFocus();
    const QPoint title = window.menuBar()->actionGeometry(menu->menuAction()).center();
    QTest::mouseClick(window.menuBar(), Qt::LeftButton, {}, title);
    QTRY_VERIFY(menu->isVisible());
    QWindow *const keyboard = window.windowHandle();
    QTest::keyClick(keyboard, Qt::Key_Escape);
    window.activateWindow(); // as a window system does
    QVERIFY(QTest::qWaitForWindowActive(&window));
    QTest::keyClick(keyboard, Qt::Key_Escape);
    for (const char letter : {'p', 'e'})
        QTest::keyClick(keyboard, letter);
    QCOMPARE(line->text(), "pe");
    QCOMPARE(closed, 0);
    QTest::keyClick(keyboard, Qt::Key_Escape);
    QCOMPARE(closed, 1);
}

void LookTest::enterConfirms()
{
    struct Tick : QCheckBox // as on GNOME
    {
        void keyPressEvent(QKeyEvent *event) override { event->key() == Qt::Key_Return ? click() : event->ignore(); }
    };
    QDialog dialog;
    auto *rows = new QVBoxLayout(&dialog);
    auto *tick = new Tick;
    auto *button = new QPushButton("Confirma");
    connect(button, &QPushButton::clicked, &dialog, &QDialog::accept);
    rows->addWidget(tick);
    rows->addWidget(button);
    dialog.show();
    QVERIFY(QTest::qWaitForWindowActive(&dialog));
    tick->setFocus();
    QTest::keyClick(tick, Qt::Key_Return);
    QCOMPARE(dialog.result(), int(QDialog::Accepted));
    QVERIFY(!tick->isChecked());
}

// Each letter has its place among the keys that wait for a busy program.
void LookTest::deadKeys()
{
    QLineEdit line;
    line.show();
    QVERIFY(QTest::qWaitForWindowActive(&line));
    const auto press = [&line](int key, quint32 symbol, const char *text) {
        QKeyEvent pressed(QEvent::KeyPress, key, {}, 0, symbol, 0, text);
        QApplication::sendEvent(line.windowHandle(), &pressed);
    };
    const std::tuple<int, quint32, const char *> keys[] = {
        {Qt::Key_A, 'A', "A"},       {Qt::Key_Dead_Acute, 0xFE51, ""},
        {Qt::Key_C, 'C', "C"},       {Qt::Key_Dead_Tilde, 0xFE53, ""},
        {Qt::Key_Shift, 0xFFE1, ""}, {Qt::Key_A, 'A', "A"},
        {Qt::Key_Shift, 0xFFE1, ""}, {Qt::Key_O, 'O', "O"}};
    for (const auto &[key, symbol, text] : keys)
        press(key, symbol, text);
    QCOMPARE(line.text(), "AÇÃO");

    // One that was hit by mistake waits for no letter behind a command.
    QAction save;
    save.setShortcut(QKeySequence("Ctrl+S"));
    line.addAction(&save);
    press(Qt::Key_Dead_Tilde, 0xFE53, "");
    QTest::keyClick(line.windowHandle(), Qt::Key_S, Qt::ControlModifier);
    press(Qt::Key_A, 'A', "A");
    QCOMPARE(line.text(), "AÇÃOA");

    QCompleter names(QStringList("AMAPÁ"));
    line.setCompleter(&names);
    line.clear();
    press(Qt::Key_A, 'A', "A");
    names.popup()->activateWindow(); // as on a desktop
    QVERIFY(QTest::qWaitForWindowActive(names.popup()));
    press(Qt::Key_Dead_Tilde, 0xFE53, "");
    press(Qt::Key_O, 'O', "O");
    QCOMPARE(line.text(), "AÕ");
}

void LookTest::listsTakeWords_data()
{
    QTest::addColumn<QString>("typed"); // ~ is a pause, < the backspace key
    QTest::addColumn<QString>("chosen");
    const struct
    {
        const char *name, *typed, *chosen;
    } cases[] = {{"accents", "são paulo", "São Paulo"},
                 {"without accents", "SAO P", "São Paulo"},
                 {"longest of three that begin alike", "rio grande do sul", "Rio Grande do Sul"},
                 {"whole value before a longer one", "mato grosso", "Mato Grosso"},
                 {"slowly", "ma~to~ grosso~ d", "Mato Grosso do Sul"},
                 {"another word behind a pause", "s~pa", "Pará"},
                 {"another that begins like the end of the first", "s~am", "Amapá"},
                 {"slip at the end of a long word", "são paiulo", "São Paulo"},
                 {"slips taken back", "sxy<<ã", "São Paulo"},
                 {"a letter goes to the next value", "m", "Mato Grosso do Sul"},
                 {"same letter again", "rr", "Rio Grande do Sul"},
                 {"same letter again after a look", "r~r", "Rio Grande do Sul"},
                 {"another letter after a long look", "s~~~a", "Amapá"}};
    for (const auto &[name, typed, chosen] : cases)
        QTest::newRow(name) << QString::fromUtf8(typed) << QString::fromUtf8(chosen);
}

void LookTest::listsTakeWords()
{
    QFETCH(QString, typed);
    QFETCH(QString, chosen);
    const QStringList states{"",         "Amapá",          "Mato Grosso",       "Mato Grosso do Sul",
                             "Pará",     "Rio de Janeiro", "Rio Grande do Sul", "Santa Catarina",
                             "São Paulo"};
    QDialog window;
    auto *rows = new QVBoxLayout(&window);
    auto *box = new QComboBox;
    auto *table = new QListWidget;
    rows->addWidget(box);
    rows->addWidget(table);
    box->addItems(states);
    table->addItems(states);
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    for (QWidget *list : QList<QWidget *>{box, table}) {
        box->setCurrentIndex(2);
        table->setCurrentRow(2);
        list->setFocus();
        for (const QChar c : typed) {
            if (c == u'~') {
                QTest::qWait(QApplication::keyboardInputInterval() + 20);
            } else if (c == u'<') {
                QTest::keyClick(list, Qt::Key_Backspace);
            } else if (c.unicode() > 127) { // from a dead key
                QInputMethodEvent composed;
                composed.setCommitString(c);
                QApplication::sendEvent(list, &composed);
            } else {
                QTest::keyClicks(list, c);
            }
        }
        QCOMPARE(list == box ? box->currentText() : table->currentItem()->text(), chosen);
        QVERIFY(!box->view()->isVisible());
    }
    box->setFocus(); // where no word is being typed a blank opens the list
    QTest::keyClick(box, Qt::Key_Space);
    QVERIFY(box->view()->isVisible());
    box->view()->setCurrentIndex(box->model()->index(3, 0)); // and Tab takes what is marked there
    QTest::keyClick(box->view(), Qt::Key_Tab);
    QVERIFY(!box->view()->isVisible() && table->hasFocus());
    QCOMPARE(box->currentIndex(), 3);
}

// In a choice of files it leads to the folder above.
void LookTest::backspaceBehindAPause()
{
    QListWidget folders;
    folders.addItems({"dados", "projetos"});
    folders.show();
    QVERIFY(QTest::qWaitForWindowActive(&folders));
    QTest::keyClicks(&folders, "pr");
    QTest::qWait(QApplication::keyboardInputInterval() + 20);
    QKeyEvent back(QEvent::KeyPress, Qt::Key_Backspace, Qt::NoModifier);
    QApplication::sendEvent(&folders, &back);
    QVERIFY(!back.isAccepted());
}

// The list of suggestions gets the keys of the box that it hangs from.
void LookTest::suggestionsLeaveLetters()
{
    QLineEdit box;
    box.setCompleter(new QCompleter({"casa", "corte"}, &box));
    box.show();
    QVERIFY(QTest::qWaitForWindowActive(&box));
    QTest::keyClick(&box, 'c');
    QTRY_VERIFY(QApplication::activePopupWidget());
    QTest::keyClick(QApplication::activePopupWidget(), 'o');
    QCOMPARE(box.text(), "co");
}

QTEST_MAIN(LookTest)
#include "look_test.moc"
