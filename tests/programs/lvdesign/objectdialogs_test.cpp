#include "allforms.h"
#include "platform/messages.h"
#include "window/look.h"

#include <QAction>
#include <QTest>
#include <QTimer>

// The commands that ask before they change the selected objects.
class ObjectDialogsTest : public QObject
{
    Q_OBJECT

    // Chooses a command and works in the window that it opens.
    void inDialogOf(const char *command, const std::function<void(QWidget &)> &work)
    {
        bool opened = false;
        QTimer::singleShot(0, [&] {
            if (QWidget *dialog = QApplication::activeModalWidget()) {
                opened = true;
                work(*dialog);
            }
        });
        window->commands->action(command)->trigger();
        QCoreApplication::processEvents();
        QVERIFY2(opened, command);
    }
    static void press(const QWidget &dialog, const char *name) { dialog.findChild<QPushButton *>(name)->click(); }

private slots:
    void initTestCase()
    {
        prepareWindows(*qApp);
        installMessages(std::make_unique<ScriptedMessages>());
    }
    void cleanupTestCase() { installMessages(nullptr); }

    void aLabel()
    {
        window = std::make_unique<lvdesign::TFrmMain>();
        window->show();
        QVERIFY(window->OpenProject(sampleProject("invoice")));
        PageEditor &editor = window->editor;
        int label = 0;
        for (const ObjectRecord &object : editor.objects())
            if (object.type == ObjectKind::Label)
                label = object.code;
        QVERIFY(label);
        editor.select({label});
        QCoreApplication::processEvents();

        inDialogOf("btnalteratexto", [](QWidget &text) {
            text.findChild<QPlainTextEdit *>("Memo1")->setPlainText("Outro texto");
            press(text, "btnconfirma");
        });
        QCOMPARE(editor.object(label)->text, "Outro texto");
        const char weight = editor.object(label)->fontBold;
        inDialogOf("btnfont", [](QWidget &font) {
            font.findChild<QCheckBox *>("fontbold")->click();
            press(font, "btnconfirma");
        });
        QVERIFY(editor.object(label)->fontBold != weight);
        const int color = editor.object(label)->fontFillColor;
        inDialogOf("btntextstyle", [](QWidget &style) {
            QTimer::singleShot(0, [] {
                QWidget *colors = QApplication::activeModalWidget();
                colors->findChild<QSpinBox *>("Green")->setValue(77);
                press(*colors, "btnconfirma");
            });
            press(style, "btffontfillcolor");
            press(style, "btncancela");
        });
        QCOMPARE(editor.object(label)->fontFillColor, color);
        window.reset();
    }

private:
    std::unique_ptr<lvdesign::TFrmMain> window;
};

QTEST_MAIN(ObjectDialogsTest)
#include "objectdialogs_test.moc"
