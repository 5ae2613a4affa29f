#include "window/look.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTest>
#include <QVBoxLayout>

class LookTest : public QObject
{
    Q_OBJECT
private slots:
    void lettersWithAltAreNoText();
};

void LookTest::lettersWithAltAreNoText()
{
    prepareWindows(*qApp);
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
        QTRY_COMPARE(closed, i + 1);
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

QTEST_MAIN(LookTest)
#include "look_test.moc"
