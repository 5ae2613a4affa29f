#include "allforms.h"
#include "controls/progress.h"
#include "designer/ruler.h"
#include "editor/copytext.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/settings.h"
#include "preview/previewwindow.h"
#include "store/unsavedproject.h"
#include "window/look.h"

#include <QAction>
#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QListWidget>
#include <QTemporaryDir>
#include <QtTest>

using lvdesign::TFrmMain;

// The designer's window, driven as its users do.
class DesignerTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();
    void cleanup();

    void everyCommandStands();
    void opensChangesSaves();
    void closing_data();
    void closing();
    void afterAKill_data();
    void afterAKill();
    void damagedProject();
    void newProject();
    void guides();
    void anchors();
    void preview();
    void maskImport();
    void pclFiles();
    void formsEdition();

private:
    void settle() { QCoreApplication::processEvents(); }
    QPoint onRuler(QWidget *ruler, int place) const
    {
        const QPoint page = ruler->mapFromGlobal(
            window->canvas()->mapToGlobal(window->canvas()->toWidget(QPointF(place, place)).toPoint()));
        return ruler->objectName() == "HOR" ? QPoint(page.x(), 10) : QPoint(10, page.y());
    }

    QTemporaryDir folder;
    std::unique_ptr<TFrmMain> window;
    ScriptedMessages *told = nullptr;
};

void DesignerTest::initTestCase()
{
    prepareWindows(*qApp);
    QVERIFY(QDir().mkpath(folder.filePath("TABLES")) && QDir().mkpath(folder.filePath("PROJETOS")));
    const QDir tables(QStringLiteral(BUILD_FOLDER "/bin/TABLES"));
    for (const QString &name :
         tables.entryList(QDir::Files).filter(QRegularExpression("^(?!.*\\.inc$)"))) // no settings
        QVERIFY(QFile::copy(tables.filePath(name), folder.filePath("TABLES/" + name)));
    setProgramFolder(folder.path());
}

void DesignerTest::init()
{
    auto script = std::make_unique<ScriptedMessages>();
    told = script.get();
    installMessages(std::move(script));
    window = std::make_unique<TFrmMain>();
    window->show();
    QVERIFY(QTest::qWaitForWindowActive(window.get()));
}

void DesignerTest::cleanup()
{
    window.reset();
    installMessages(nullptr);
}

void DesignerTest::everyCommandStands()
{
    QStringList missing;
    for (const QString &name :
         QStringLiteral(
             "item1_1 btnnew Item1_2 btnAbrir Item1_3 btnSalvar item1_4 Item1_5 Item1_6 Item1_7 Item1_8 Item1_9 "
             "item1_10 Item2_1 btnundo Item2_12 im0 btnmovefrente item2_13 im1 btnmovertras Item2_2 im2 "
             "btnrecortar Item2_3 im3 btncopiar Item2_4 im4 btncolar Item2_5 im5 btnlimpar Item2_6 im6 item2_21 "
             "im21 Item2_22 im22 Item2_23 im23 Item2_14 im14 btnaligngrid Item2_7 im7 btnalinha item2_25 im25 "
             "Item2_9 im9 btnrotacao Item2_8 im8 btnfont item2_17 im17 btntextstyle item2_24 im24 Item2_11 im11 "
             "btnalteratexto item2_18 im18 btnboxstyle item2_19 im19 btnlinestyle item2_20 im20 btnimagestyle "
             "Item2_15 im15 btnalteravalue item2_16 im16 btntrocacampo Item2_10 im10 btnprop Item3_1 Item3_2 "
             "Item3_2_1 Item3_2_2 Item3_3 Item4_1 BtnExecutar item4_2 item4_3 btnfiller item4_4 Item5_1 Item5_2 "
             "Item5_3 Item5_4 Item5_5 btnconfproj btndatarecord Btnimagelist btnPage btnDados Item6_1 Item6_2 "
             "Item6_4 btnunselect btnlabel btnbox btnline btnimage btnzoom btnedit btncheckbox btngroupbox BtnMemo "
             "btnvarimage btngraphic btnbarcode btnvarauto tup tdown tright tleft tctrlup TCtrlDown TCtrlRight "
             "TCtrlLeft TShiftUp TShiftDown TShiftRight TShiftLeft TCtrlShiftUp TCtrlShiftDown TCtrlShiftRight "
             "TCtrlShiftLeft TPageUp TPageDown TCtrlPageUp TCtrlPageDown THome TEnd Tedits")
             .split(' '))
        if (!window->commands->action(name))
            missing += name;
    QCOMPARE(missing, QStringList());
}

void DesignerTest::opensChangesSaves()
{
    const QString file = sampleProject("invoice");
    QVERIFY(window->OpenProject(file));
    settle();
    QCOMPARE(window->windowTitle(), QStringLiteral("Lumivarta Design <Fatura de energia> <%1>").arg(file));
    auto *pages = window->findChild<QComboBox *>("pagelist");
    QCOMPARE(pages->count(), 2);
    QVERIFY(!window->commands->action("btnnew")->isEnabled());
    QVERIFY(!window->commands->action("btnSalvar")->isEnabled());

    const size_t count = window->editor.objects().size();
    const ObjectRecord last = window->editor.objects().back();
    window->editor.select({last.code});
    settle();
    window->commands->action("btnlimpar")->trigger();
    settle();
    QVERIFY(window->commands->action("btnSalvar")->isEnabled());
    window->commands->action("btnSalvar")->trigger();
    QVERIFY(!window->commands->action("btnSalvar")->isEnabled());
    QVERIFY(window->CloseProject());
    settle();
    QCOMPARE(window->windowTitle(), QStringLiteral("Lumivarta Design"));

    QVERIFY(window->OpenProject(file));
    settle();
    QCOMPARE(window->editor.objects().size(), count - 1);
    QVERIFY(window->CloseProject());

    // What was compiled opens for those who have the marker, and never as its own design.
    const QString compiled = file.chopped(3) + "lvr";
    QVERIFY(!window->OpenProject(compiled));
    Settings::setText("Design/FullMode", file);
    const auto opened = window->OpenProject(compiled);
    Settings::remove("Design/FullMode");
    QVERIFY(opened);
    settle();
    QCOMPARE(window->windowTitle(), QStringLiteral("Lumivarta Design <Fatura de energia>"));
    QCOMPARE(told->said, QStringList());
}

void DesignerTest::closing_data()
{
    QTest::addColumn<QList<Answer>>("answers");
    QTest::addColumn<bool>("closes");
    QTest::addColumn<bool>("keeps"); // the change
    QTest::newRow("saves") << QList<Answer>{Answer::Yes} << true << true;
    QTest::newRow("drops") << QList<Answer>{Answer::No} << true << false;
    QTest::newRow("stays") << QList<Answer>{Answer::Cancel} << false << false;
}

void DesignerTest::closing()
{
    QFETCH(QList<Answer>, answers);
    const QString file = sampleProject("labels");
    QVERIFY(window->OpenProject(file));
    const size_t count = window->editor.objects().size();
    QVERIFY(window->editor.remove({window->editor.objects().front().code}));
    told->answers = answers;
    QTEST(window->close(), "closes");
    QCOMPARE(told->said,
             QStringList{QStringLiteral("O arquivo %1 foi alterado.\n\nDeseja Salvar o Projeto?").arg(file)});
    QCOMPARE(window->project.isOpen(), window->isVisible());

    Host host;
    ProjectSession stored(host);
    QVERIFY(stored.UnpackProject(file) && stored.OpenProjectTables());
    QFETCH(bool, keeps);
    QCOMPARE(stored.content().pages[0].objects.size(), keeps ? count - 1 : count);
    if (window->project.isOpen()) {
        told->answers = {Answer::No};
        QVERIFY(window->CloseProject());
    }
}

void DesignerTest::afterAKill_data()
{
    QTest::addColumn<bool>("hasName");
    QTest::addColumn<bool>("isOpened"); // by its name, with the start or later
    QTest::addColumn<bool>("isChanged");
    QTest::newRow("a new one") << false << false << false;
    QTest::newRow("at the next start") << true << false << false;
    QTest::newRow("with the file") << true << true << false;
    QTest::newRow("the file is another one now") << true << true << true;
}

void DesignerTest::afterAKill()
{
    QFETCH(bool, hasName);
    QFETCH(bool, isOpened);
    QFETCH(bool, isChanged);
    const QString file = folder.filePath("PROJETOS/carta.lvd"), other = folder.filePath("PROJETOS/outra.lvd");
    QFile::remove(file);
    QVERIFY(QFile::copy(sampleProject("labels"), file) && window->OpenProject(file));
    if (!hasName)
        window->project.OpenProjectFile.clear();
    QVERIFY(replaceFile(window->project.workFolder() + "/script.sct", "script"));
    QVERIFY(window->editor.remove({window->editor.objects().front().code}));
    const auto drawn = [this] {
        QList<int> objects;
        for (const ObjectRecord &object : window->editor.objects())
            objects += object.code;
        return objectText(window->editor, objects) +
               QString::fromLatin1(*readFile(window->project.workFolder() + "/script.sct"));
    };
    const QString before = drawn();
    QVERIFY(window->project.keepUnsaved());
    QTRY_VERIFY(QFileInfo::exists(UnsavedProject::beside(window->project.workFolder())));
    QVERIFY(UnsavedProject::putAside(window->project.workFolder())); // as the next program does
    if (isChanged)
        QVERIFY(replaceFile(file, "another one"));

    for (const Answer answer : {Answer::Cancel, Answer::Yes}) {
        window = std::make_unique<TFrmMain>();
        told->answers = {answer};
        const auto begun = window->begin(isOpened ? file : QString());
        QCOMPARE(bool(begun), !isOpened || answer == Answer::Yes);
        QCOMPARE(window->project.isOpen(), answer == Answer::Yes);
    }
    QCOMPARE(told->said.size(), 2);
    QCOMPARE(told->said[0].contains("foi alterado"), isChanged);
    QCOMPARE(drawn(), before);
    QCOMPARE(window->project.OpenProjectFile, hasName ? file : QString());
    QVERIFY(window->project.Modified);

    // It outlives a desktop that ends before anybody has answered, until it is saved or given up.
    window = std::make_unique<TFrmMain>();
    told->answers = {Answer::Yes, Answer::Yes};
    told->files = {file};
    QVERIFY(window->begin(other));
    QVERIFY(told->said.last().contains("outra.lvd"));
    QVERIFY(window->SaveProject());
    QVERIFY(UnsavedProject::putAside(window->project.workFolder()));
    QCOMPARE(UnsavedProject::left().size(), 0);
}

void DesignerTest::damagedProject()
{
    const QString file = folder.filePath("quebrado.lvd");
    QFile broken(file);
    QVERIFY(broken.open(QIODevice::WriteOnly) && broken.write("PK no archive at all") > 0);
    broken.close();
    const auto opened = window->OpenProject(file);
    QVERIFY(!opened && opened.error().text.startsWith("Arquivo de Projeto Inconsistente"));
    QVERIFY(!window->project.isOpen() && window->project.OpenProjectFile.isEmpty());
    QVERIFY(window->commands->action("btnnew")->isEnabled());
}

void DesignerTest::newProject()
{
    QTimer::singleShot(0, [] {
        auto *form = QApplication::activeModalWidget();
        form->findChild<QLineEdit *>("description")->setText("clientes");
        form->findChild<QPushButton *>("btnconfirma")->click();
    });
    window->commands->action("btnnew")->trigger();
    settle();
    QCOMPARE(window->canvas()->page(), QSize(794, 1123));
    QCOMPARE(window->focusWidget(), window->canvas()); // keys work at once
    QCOMPARE(window->windowTitle(), "Lumivarta Design <CLIENTES>");
    told->files = {folder.filePath("Cliente")};
    window->commands->action("btnSalvar")->trigger();
    QVERIFY(QFileInfo::exists(folder.filePath("Cliente.lvd")) && QFileInfo::exists(folder.filePath("Cliente.lvr")));
    QVERIFY(window->CloseProject());
    QCOMPARE(told->said, QStringList{"Arquivo de Projeto (.lvd)"});
}

void DesignerTest::guides()
{
    QVERIFY(window->OpenProject(sampleProject("invoice")));
    settle();
    auto *ruler = window->findChild<lvdesign::Ruler *>("HOR");
    const auto drag = [&](int from, int to) {
        QTest::mousePress(ruler, Qt::LeftButton, {}, onRuler(ruler, from));
        if (to != from)
            QTest::mouseMove(ruler, onRuler(ruler, to));
        QTest::mouseRelease(ruler, Qt::LeftButton, {}, onRuler(ruler, to));
        settle();
        return window->editor.page().lineHor;
    };
    QCOMPARE(drag(90, 121), 120); // snaps to the grid
    QVERIFY(window->project.Modified);
    QTest::mousePress(ruler, Qt::LeftButton, {}, onRuler(ruler, 120));
    QTest::mouseMove(ruler, onRuler(ruler, 300));
    QTest::keyClick(window.get(), Qt::Key_Escape);
    QTest::mouseRelease(ruler, Qt::LeftButton, {}, onRuler(ruler, 300));
    settle();
    QCOMPARE(window->editor.page().lineHor, 120);
    QCOMPARE(drag(120, 120), -1); // a click takes it away
    QCOMPARE(drag(120, 5), -1);   // there is none in the margin
    window->project.Modified = false;
}

void DesignerTest::anchors()
{
    QVERIFY(window->OpenProject(sampleProject("invoice")));
    settle();
    auto *ruler = window->findChild<lvdesign::Ruler *>("HOR");
    for (const int place : {240, 120, 5, 240})
        QTest::mouseClick(ruler, Qt::RightButton, {}, onRuler(ruler, place));
    QCOMPARE(window->settings.AnchorList, QList<int>{120});
    DesignerSettings next;
    next.load();
    QCOMPARE(next.AnchorList, QList<int>{120});
}

// Shows the page that is open, and leaves the project as it was, on the page seen last.
void DesignerTest::preview()
{
    QVERIFY(window->OpenProject(sampleProject("invoice")));
    QVERIFY(window->project.Page.last());
    settle();
    const QString file = window->host.run.ProjectFile;
    int shown = 0;
    QTimer looking;
    connect(&looking, &QTimer::timeout, this, [&] {
        auto *preview = window->findChild<TFrmPreview *>();
        if (preview && preview->currentPage() > 0) {
            shown = preview->currentPage();
            preview->showPage(1);
            preview->close();
        }
    });
    looking.start(10);
    window->commands->action("BtnExecutar")->trigger();
    QCOMPARE(shown, 3); // the page before it has two copies
    QCOMPARE(window->project.Page.position(), 1);
    QVERIFY(!window->project.Modified);
    QCOMPARE(window->host.run.ProjectFile, file);
    QCOMPARE(told->said, QStringList());
}

void DesignerTest::pclFiles()
{
    const QString file = sampleProject("invoice"), masks = file.chopped(4) + "_masc";
    QVERIFY(window->OpenProject(file));
    const auto confirmed = [&](const char *command) {
        QTimer::singleShot(0, window.get(), [] {
            QWidget *dialog = QApplication::activeModalWidget();
            dialog->findChild<QPushButton *>("btnconfirma")->click();
            dialog->findChild<QPushButton *>("btncancela")->click();
        });
        window->commands->action(command)->trigger();
        return told->said.value(told->said.size() - 1);
    };
    QCOMPARE(confirmed("item4_4"), QString("Extração das Máscaras, SoftFontes e ImageList realizada com sucesso!"));
    QVERIFY(QDir(masks).exists("MASC1.prn") && QDir(masks).exists("MASC2.prn") && QDir(masks).exists("FONT64.prn"));

    for (const ObjectRecord &object : window->editor.objects())
        if (object.type == ObjectKind::Image)
            window->editor.select({object.code});
    settle();
    QVERIFY(confirmed("Item2_23").endsWith("gerado com sucesso."));

    window->project.Modified = true;
    window->commands->action("item4_4")->trigger();
    QVERIFY(told->said.last().startsWith("Alterações pendentes no projeto"));
    window->project.Modified = false;
}

void DesignerTest::maskImport()
{
    const QString text = folder.filePath("nota.txt");
    QFile mask(text);
    QVERIFY(mask.open(QIODevice::WriteOnly) && mask.write("Nome\r\n.fgbox 1 1 2\r\n") > 0);
    mask.close();
    QVERIFY(window->OpenProject(sampleProject("labels")));
    settle();
    const size_t count = window->editor.objects().size();
    QAction *command = window->commands->action("Item1_8");
    told->files = {folder.filePath("outra.txt"), text, {}};
    for (int i = 0; i < 3; ++i)
        command->trigger();
    settle();
    QCOMPARE(told->said, QStringList({"Arquivo de Máscara do KORDEX",
                                      QStringLiteral("Arquivo %1 não foi localizado").arg(folder.filePath("outra.txt")),
                                      "Arquivo de Máscara do KORDEX", "Linha 2: faltam números no comando .fgbox",
                                      "Arquivo de Máscara do KORDEX"}));
    QVERIFY(!FrmProgress); // closed after the fault too
    QCOMPARE(window->editor.objects().size(), count + 1);
    window->project.Modified = false;
    QVERIFY(window->CloseProject());
}

// A form begins on a page that is installed, and is kept alone.
void DesignerTest::formsEdition()
{
    window = std::make_unique<TFrmMain>(TFrmMain::Forms);
    window->show();
    QVERIFY(!window->commands->action("btnPage") && !window->commands->action("Item4_1"));
    QTimer::singleShot(0, [] {
        QWidget *dialog = QApplication::activeModalWidget();
        dialog->findChild<QLineEdit *>("description")->setText("CARNE");
        dialog->findChild<QAbstractButton *>("RadioGroup11")->click(); // with a bank slip
        dialog->findChild<QAbstractButton *>("BtnConfirma")->click();
    });
    QVERIFY(window->NewProject());
    settle();
    QCOMPARE(window->windowTitle(), QStringLiteral("Lumivarta Formakit <CARNE>"));
    const size_t count = window->editor.objects().size();
    QVERIFY(count > 50);
    window->commands->action("btnbarcode")->trigger();
    QCOMPARE(window->findChild<QListWidget *>("ListBoxEdit")->item(0)->text(), "CODBARRA (Código de Barras)");

    const QString file = folder.filePath("carne.sob");
    told->files = QStringList{file};
    QVERIFY(window->SaveProject());
    QVERIFY(window->CloseProject());
    QVERIFY(window->OpenProject(file));
    settle();
    QCOMPARE(window->windowTitle(), QStringLiteral("Lumivarta Formakit <CARNE> <%1>").arg(file));
    QCOMPARE(window->editor.objects().size(), count);
    QVERIFY(!window->project.Modified);
    QCOMPARE(told->said, QStringList("Arquivo de Formulário (.sob)")); // where to keep it
}

QTEST_MAIN(DesignerTest)
#include "designer_test.moc"
