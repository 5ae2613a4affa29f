#include "allforms.h"
#include "designer/objectdialogs.h"
#include "platform/messages.h"
#include "store/columns.h"
#include "window/look.h"

#include <QAction>
#include <QDir>
#include <QListWidget>
#include <QMenu>
#include <QTemporaryDir>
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
    static void press(const QWidget &dialog, const char *name) { dialog.findChild<QAbstractButton *>(name)->click(); }
    void open(const QByteArray &objects)
    {
        QTemporaryDir folder;
        QFile file(folder.filePath("project.txt"));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write("project P\npage A\n    margins = 30 20 30 20\n" + objects);
        file.close();
        QVERIFY(packProjectText(folder.path(), folder.filePath("p.lvd")));
        window = std::make_unique<lvdesign::TFrmMain>();
        window->show();
        QVERIFY(window->OpenProject(folder.filePath("p.lvd")));
        QCoreApplication::processEvents();
    }
    void select(const QList<int> &codes)
    {
        window->editor.select(codes);
        QCoreApplication::processEvents();
    }
    QString places() const
    {
        QStringList found;
        for (const ObjectRecord &object : window->editor.objects())
            found += QStringLiteral("%1,%2").arg(object.left).arg(object.top);
        return found.join(u' ');
    }

private slots:
    void initTestCase() // with a program folder of its own, since settings are stored
    {
        prepareWindows(*qApp);
        QVERIFY(QDir().mkpath(home.filePath("TABLES")));
        const QDir tables(QStringLiteral(BUILD_FOLDER "/bin/TABLES"));
        for (const QString &name : tables.entryList(QDir::Files))
            if (!name.endsWith(QLatin1String(".inc")))
                QVERIFY(QFile::copy(tables.filePath(name), home.filePath("TABLES/" + name)));
        setProgramFolder(home.path());
    }
    void init()
    {
        auto script = std::make_unique<ScriptedMessages>();
        told = script.get();
        installMessages(std::move(script));
    }
    void cleanup()
    {
        window->project.Modified = false;
        window.reset();
        installMessages(nullptr);
    }

    // With nothing, one, two and all objects selected, each command is confirmed as it comes, and given up.
    void anySelection()
    {
        open("field NOME String 10\nfield OBS Memo 10x3\nfield COD BarCode 10\nLabel 40,40 40x16 a\n"
             "Label 40,60 40x16 b\nBox 40,80 100x50\nLine 40,150 100x1\nEdit 40,160 80x16 NOME\n"
             "Edit 140,160 80x16 NOME\nMemo 40,200 80x50 OBS\nBarCode 40,260 100x30 COD\n");
        QList<int> all;
        for (const ObjectRecord &object : window->editor.objects())
            all += object.code;
        QList<QList<int>> selections{{}, all.first(2), all.sliced(4, 2), all};
        for (const int code : all)
            selections.append(QList<int>{code});
        for (const char *confirms : {"", "Btnconfirma", "btnretorna"})
            for (const QList<int> &selection : selections)
                for (const QAction *listed : window->commands->menu("objects")->actions()) {
                    if (listed->isSeparator())
                        continue;
                    select(selection);
                    QTimer closing;
                    connect(&closing, &QTimer::timeout, this, [&] {
                        auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
                        if (!dialog)
                            return;
                        for (auto *push : dialog->findChildren<QPushButton *>())
                            if (push->isEnabled() &&
                                push->objectName().compare(QLatin1String(confirms), Qt::CaseInsensitive) == 0)
                                return push->click();
                        dialog->reject();
                    });
                    closing.start(0);
                    window->commands->action(listed->objectName())->trigger();
                    QCoreApplication::processEvents();
                    QCOMPARE(told->said.join(u'\n'), QString());
                    QCOMPARE(window->editor.objects().size(), size_t(all.size()));
                }
    }

    void alignmentIsOneStep()
    {
        open("Label 40,40 40x16 a\nLabel 90,60 60x16 b\n");
        select({1, 2});
        inDialogOf("Item2_7", [](QWidget &ways) {
            press(ways, "horizontal2");
            press(ways, "Vertical2");
            press(ways, "BtnConfirma");
        });
        QCOMPARE(places(), "40,40 40,40");
        QVERIFY(window->editor.undo(UndoJournal::Moved));
        QCOMPARE(places(), "40,40 90,60");
        select({1, 2});
        inDialogOf("btnalinha", [](QWidget &ways) { press(ways, "bt4"); });
        QCOMPARE(places(), "40,40 30,60"); // not over the margin
    }

    void rotation()
    {
        open("Label 40,40 40x16 a\n    ROTATION = 90\n");
        select({1});
        inDialogOf("Item2_9", [](QWidget &angles) { QTest::keyClick(angles.focusWidget(), Qt::Key_Return); });
        QCOMPARE(window->editor.objects()[0].rotation, 90);
        inDialogOf("Item2_9", [](QWidget &angles) { press(angles, "BitBtn1"); });
        QCOMPARE(window->editor.objects()[0].rotation, 0);
        QCOMPARE(window->editor.objects()[0].width, 16);
    }

    // What is typed behind a copied text must not begin a line that its label has no room for.
    void copiedTexts()
    {
        open("Label 40,40 40x16 a\nLabel 40,60 40x48 b\n    |\n    |\n");
        for (const auto &[code, typed] : {std::pair(1, "a"), std::pair(2, "b\n\n")}) {
            select({code});
            window->commands->action("Item2_3")->trigger();
            window->commands->action("Item2_4")->trigger();
            inDialogOf("Item2_11", [&](QWidget &editor) {
                static_cast<QDialog &>(editor).reject();
                QCOMPARE(editor.findChild<QPlainTextEdit *>("Memo1")->toPlainText(), QString(typed));
            });
        }
    }

    void columnSpaceFollowsAtOnce()
    {
        open("Label 40,40 40x16 a\nBox 40,80 100x50\n");
        select({1});
        const auto stored = [this] { return window->editor.object(1)->characterSpacing(); };
        inDialogOf("item2_24", [&](QWidget &space) {
            auto *whole = space.findChild<QSpinBox *>("vtcolumnspace");
            auto *hundredths = space.findChild<QSpinBox *>("vtdecimal");
            QVERIFY(!hundredths->isEnabled());
            whole->setValue(12);
            hundredths->setValue(5);
            QCOMPARE(stored(), 1205);
            whole->setValue(0);
            QCOMPARE(stored(), 0);
            press(space, "RadioGroup11");
            whole->setValue(3);
            QCOMPARE(stored(), -3);
            static_cast<QDialog &>(space).reject();
        });
        QCOMPARE(stored(), -3);
    }

    // Edits on anchors, which are moved; the journal still knows where everything was.
    void spacing()
    {
        open("field NOME String 10\nEdit 50,40 40x16 NOME\nEdit 200,40 40x16 NOME\nEdit 50,90 40x16 NOME\n");
        window->settings.AnchorList = {96, 204};
        select({1, 2, 3});
        window->commands->action("item2_25")->trigger();
        QPointer<QWidget> spacing = window->findChild<QWidget *>("RadioGroup1")->window();
        window->commands->action("item2_25")->trigger(); // it stays
        QVERIFY(spacing && spacing->isVisible());
        QTimer::singleShot(0, [] {
            QWidget *anchors = QApplication::activeModalWidget();
            anchors->findChild<QSpinBox *>("ED2")->stepUp();
            anchors->findChild<QSpinBox *>("ED1")->stepBy(50);
            press(*anchors, "Button1");
        });
        press(*spacing, "SpeedButton2");
        QCOMPARE(window->settings.AnchorList, QList<int>({204, 210}));
        QCOMPARE(places(), "204,40 210,40 204,90");
        press(*spacing, "BtnConfirma");
        QCoreApplication::processEvents();
        QVERIFY(!spacing);
        QVERIFY(window->editor.undo(UndoJournal::Moved));
        QCOMPARE(places(), "50,40 200,40 50,90");
    }

    void properties()
    {
        open("field NOME String 10\nfield FONE String 10\nLabel 40,40 40x16 a\nEdit 90,60 60x16 NOME\n");
        window->settings.MeasureUnit = MeasureUnit::Pixels;
        inDialogOf("Item2_10", [&](QWidget &properties) { // of the first object when none is selected
            properties.findChild<QLineEdit *>("vtnome")->setText("Titulo");
            QCOMPARE(properties.findChild<QComboBox *>("vtobjeto")->itemText(0), "Titulo");
            auto *left = properties.findChild<QDoubleSpinBox *>("vtleft");
            left->setValue(50);
            left->setValue(60);
            properties.findChild<QComboBox *>("vtobjeto")->setCurrentIndex(1);
            QCOMPARE(properties.findChild<QLineEdit *>("vtfield")->text(), "NOME");
            QTimer::singleShot(0, [] {
                QWidget *fields = QApplication::activeModalWidget();
                fields->findChild<QListWidget *>("ListBoxEdit")->setCurrentRow(1);
                press(*fields, "btnconfirma");
            });
            press(properties, "btswap");
            QCOMPARE(properties.findChild<QLineEdit *>("vtfield")->text(), "FONE");
            press(properties, "btnretorna");
        });
        QCOMPARE(window->editor.object(1)->description, "Titulo");
        QCOMPARE(window->editor.object(2)->fieldName, "FONE");
        QCOMPARE(places(), "60,40 90,60");
        select({1, 2});
        inDialogOf("btnprop", [&](QWidget &properties) {
            QVERIFY(!properties.findChild<QLineEdit *>("vtnome")->isEnabled());
            properties.findChild<QDoubleSpinBox *>("vttop")->setValue(100);
            properties.findChild<QComboBox *>("vtvisible")->setCurrentIndex(2);
            press(properties, "btnretorna");
        });
        QCOMPARE(places(), "60,100 90,100");
        QCOMPARE(window->editor.object(1)->visible, 'P');
        QVERIFY(window->editor.changeSelected(0, [](ObjectRecord &object) { object.visible = 'T'; })); // highlighted
        inDialogOf("btnprop", [&](QWidget &properties) {
            auto *visible = properties.findChild<QComboBox *>("vtvisible");
            QCOMPARE(visible->currentIndex(), 0);
            visible->setCurrentIndex(1);
            QCOMPARE(window->editor.object(1)->visible, 'N');
            visible->setCurrentIndex(0);
            press(properties, "btnretorna");
        });
        QCOMPARE(window->editor.object(1)->visible, 'T');
        QVERIFY(window->editor.undo(UndoJournal::Moved));
        QCOMPARE(places(), "60,40 90,60");
    }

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
    }

    void chartsAreStoredAtEachChange()
    {
        open("field VENDAS Graphic 2x3\nfield TOTAL Float 10\nGraphic 40,40 200x100 VENDAS\n");
        const int chart = window->editor.objects()[0].code;
        const auto settings = [&] { return window->editor.object(chart)->varLabel; };
        ChartSettings whole;
        whole.seriesCount = 2;
        const QString older = whole.text().remove("GTVISIBLE=TRUE\r\n");
        QVERIFY(window->editor.change({chart}, 0, [&](ObjectRecord &it) { it.varLabel = older; }));
        select({chart});
        window->project.Modified = false;
        const QString before = settings();
        inDialogOf("item2_20", [&](QWidget &dialog) {
            QCOMPARE(settings(), before);
            QVERIFY(!window->project.Modified);
            dialog.findChild<QSpinBox *>("GMLEFT")->setValue(17);
            QCOMPARE(settings(), whole.text().replace("GMLEFT=5", "GMLEFT=17"));
            dialog.findChild<QCheckBox *>("GTVISIBLE")->click();
            QVERIFY(settings().contains("GTVISIBLE=FALSE"));
            for (const char *automatic : {"YEAUTOMATICA", "YMAXIMUMAUTOMATICO"})
                if (auto *box = dialog.findChild<QCheckBox *>(automatic); box->isChecked())
                    box->click();
            QTimer::singleShot(0, [] { press(*QApplication::activeModalWidget(), "btnconfirma"); });
            press(dialog, "YMAXIMUMCAMPO");
            QVERIFY(settings().contains("YMAXIMUM=[TOTAL]"));
            dialog.findChild<QComboBox *>("ListSeries")->setCurrentIndex(1);
            QVERIFY(dialog.findChild<QWidget *>("vttipo2")->isHidden()); // only the first can be a pie
            dialog.findChild<QLineEdit *>("vtdescricao")->setText("Sul");
            press(dialog, "btnretorna");
        });
        QVERIFY(settings().contains("ESERIE2=Sul,"));
        QVERIFY(window->project.Modified);
    }

    void unitOfAPicture()
    {
        open("Label 40,40 40x16 a\n");
        QTimer::singleShot(0, [] {
            QWidget *picture = QApplication::activeModalWidget();
            press(*picture, "vtescala0");
            press(*picture, "btnconfirma");
        });
        window->settings.MeasureUnit = MeasureUnit::Inches;
        QVERIFY(lvdesign::insertImage(*window, {50, 50}));
        QCOMPARE(window->project.Project.integer(PROJECT::ESCALA), MeasureUnit::Pixels);
    }

    void imageLists()
    {
        open("Label 40,40 40x16 a\n");
        QTemporaryDir folder;
        QImage picture(30, 20, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QVERIFY(picture.save(folder.filePath("a.bmp")));
        told->files = {folder.filePath("a.bmp"), folder.filePath("a.bmp")};
        Dataset &lists = window->project.ImageList;
        inDialogOf("Item5_4", [&](QWidget &dialog) {
            press(dialog, "btnnovalista");
            press(dialog, "btnnovoitem");
            press(dialog, "btnnovoitem");
            press(dialog, "btnnovalista");
            auto *name = dialog.findChild<QLineEdit *>("DESCRIPTION");
            name->setText("IMAGELIST1"); // taken
            press(dialog, "btnretorna");
            QCOMPARE(told->said.last(), QString("Encontrada outra Lista de Imagens com o mesmo nome"));
            name->setText("FOTOS");
            press(dialog, "btnretorna");
        });
        QStringList names;
        lists.forEach([&](Dataset &list) { names += list.text({"DESCRIPTION"}); });
        QCOMPARE(names, QStringList({"IMAGELIST1", "FOTOS"}));
        QVERIFY(lists.first());
        QCOMPARE(window->project.ImageItem.count(), 2);
        QVERIFY(window->project.Modified);
    }

private:
    QTemporaryDir home;
    std::unique_ptr<lvdesign::TFrmMain> window;
    ScriptedMessages *told = nullptr;
};

QTEST_MAIN(ObjectDialogsTest)
#include "objectdialogs_test.moc"
