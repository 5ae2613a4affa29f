#include "config/projectsetup.h"
#include "folders.h"
#include "platform/messages.h"
#include "platform/paths.h"

#include <QTabWidget>
#include <QTemporaryDir>
#include <QtTest>

// The project dialog on two printers.
class ProjectSetupTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();
    void cleanup() { installMessages(nullptr); }
    void cleanupTestCase() { installPrintSystem(nullptr); }

    void newProjectTakesTheDefaultPrinter();
    void changesThePrinter();
    void smallerPaper_data();
    void smallerPaper();
    void trayListThatDoesNotFit();
    void savesItself();

private:
    QTemporaryDir folder;
    ScriptedMessages *told = nullptr;
};

namespace {

class TwoPrinters : public PrintSystem
{
public:
    std::vector<PrinterDescription> printers() override
    {
        PrinterDescription large;
        large.name = large.driver = QStringLiteral("Grande");
        large.papers = {{8, "A3", {}, {2970, 4200}, {}}, {9, "A4", {}, {2100, 2970}, {}}};
        large.trays = {{1, "Superior", {}}, {2, "Inferior", {}}};
        PrinterDescription small = large;
        small.name = small.driver = QStringLiteral("Pequena");
        small.isDefault = true;
        small.papers = {{11, "A5", {}, {1480, 2100}, {}}, {9, "A4", {}, {2100, 2970}, {}}};
        small.trays = {{4, "Manual", {}}};
        return {large, small};
    }
    Result<int> createJob(const PrintTicket &) override { return Error::givenUp(); }
    Result<> sendDocument(int, const QString &) override { return {}; }
    Result<> sendRaw(int, const QByteArray &) override { return {}; }
    Result<> release(int) override { return {}; }
    void cancel(int) override {}
    std::optional<std::vector<int>> cancelRun(const QString &, const QString &, bool) override { return {}; }
};

void choose(QWidget &form, const char *name, const QString &item)
{
    auto *list = form.findChild<QComboBox *>(name);
    const int place = list->findText(item);
    QVERIFY2(place >= 0, qPrintable(item));
    list->setCurrentIndex(place);
}

void press(QWidget &form, const char *name)
{
    form.findChild<QAbstractButton *>(name)->click();
}

} // namespace

void ProjectSetupTest::initTestCase()
{
    QVERIFY(QDir(folder.path()).mkdir("TABLES"));
    QVERIFY(QFile::copy(BUILD_FOLDER "/bin/TABLES/PDrivers.db", folder.filePath("TABLES/PDrivers.db")));
    for (const QString &memo : QDir(BUILD_FOLDER "/bin/TABLES").entryList({"PDrivers.*"}))
        QFile::copy(BUILD_FOLDER "/bin/TABLES/" + memo, folder.filePath("TABLES/" + memo));
    setProgramFolder(folder.path());
    installPrintSystem(std::make_unique<TwoPrinters>());
}

void ProjectSetupTest::init()
{
    told = new ScriptedMessages;
    installMessages(std::unique_ptr<Messages>(told));
}

void ProjectSetupTest::newProjectTakesTheDefaultPrinter()
{
    ProjectRecord project;
    TFrmOpenProjectnew dialog(project);
    dialog.show();
    QCOMPARE(dialog.findChild<QTabWidget *>()->count(), 1);
    press(dialog, "btnconfirma");
    QCOMPARE(told->said, QStringList("Nome do Projeto é Obrigatório"));
    dialog.findChild<QLineEdit *>("description")->setText("etiquetas");
    press(dialog, "btnconfirma");
    QVERIFY(!dialog.isVisible());
    QCOMPARE(project.description, "ETIQUETAS");
    QCOMPARE(project.printerDriver, "Pequena");
    QCOMPARE(project.paperName, "A4");
    QCOMPARE(project.binSource, 4);
}

void ProjectSetupTest::changesThePrinter()
{
    ProjectRecord project;
    project.description = QStringLiteral("P");
    project.printerDriver = QStringLiteral("Grande");
    project.binSource = 2;
    project.trayList = QStringLiteral("0101=0002\r\n0102=0000\r\n");
    project.scriptAllowed = QStringLiteral("x");
    const ProjectRecord before = project;
    {
        TFrmOpenProjectnew dialog(project, nullptr, {folder.path()});
        dialog.show();
        QCOMPARE(dialog.findChild<QComboBox *>("tipobin")->currentText(), "2 - Inferior");
        choose(dialog, "DRIVERNAME", "Pequena");
        QCOMPARE(dialog.findChild<QComboBox *>("tipopapel")->currentText(), "A4");
        QCOMPARE(dialog.findChild<QComboBox *>("tipobin")->currentText(), "4 - Manual");
        press(dialog, "btncancela");
        QCOMPARE(project.trayList, before.trayList);
        QCOMPARE(project.printerDriver, "Grande");
    }
    TFrmOpenProjectnew dialog(project, nullptr, {folder.path()});
    dialog.show();
    choose(dialog, "DRIVERNAME", "Pequena");
    press(dialog, "orientacao1");
    QCOMPARE(dialog.findChild<QSpinBox *>("tamx")->value(), 2970);
    dialog.findChild<QLineEdit *>("vtownerpass")->setText("abc");
    press(dialog, "btnconfirma");
    QCOMPARE(project.printerDriver, "Pequena");
    QCOMPARE(project.binSource, 4);
    QCOMPARE(project.trayList, "0101=0004\r\n"); // only what was chosen
    QCOMPARE(project.width, 1123);
    QCOMPARE(ParsePdfOptions(project.pdfOptions).OwnerPassword, "abc");
}

void ProjectSetupTest::smallerPaper_data()
{
    QTest::addColumn<Answer>("answer");
    QTest::addColumn<int>("width");
    QTest::newRow("agreed") << Answer::Yes << 559;
    QTest::newRow("declined") << Answer::No << 794;
}

void ProjectSetupTest::smallerPaper()
{
    QFETCH(Answer, answer);
    Host host;
    ProjectSession session(host);
    DesignerSettings settings;
    PageEditor editor(session, settings);
    ProjectRecord project;
    project.description = QStringLiteral("P");
    project.printerDriver = QStringLiteral("Pequena");
    QVERIFY(session.CreateProjectTables() && session.addFirstRows(project));
    session.Modified = false;
    QTimer::singleShot(0, [] {
        QWidget &form = *QApplication::activeModalWidget();
        choose(form, "tipopapel", "A5");
        press(form, "btnconfirma");
    });
    told->answers = {answer};
    QCOMPARE(bool(configureProject(editor, nullptr)), answer == Answer::Yes);
    QCOMPARE(told->said,
             QStringList("A área util Horizontal e Vertical do Projeto foram reduzidas, isto poderá afetar o "
                         "posicionamento dos objetos. Confirma as alterações do projeto?"));
    QTEST(editor.projectRecord().width, "width");
    QCOMPARE(editor.page().formWidth, editor.projectRecord().width - 32);
    QCOMPARE(session.Modified, answer == Answer::Yes);
}

void ProjectSetupTest::trayListThatDoesNotFit()
{
    ProjectRecord project;
    project.description = QStringLiteral("P");
    project.printerDriver = QStringLiteral("Grande");
    for (int copy = 1; copy <= 32; ++copy)
        project.trayList += QStringLiteral("%1=0001\r\n").arg(100 + copy, 4, 10, QChar(u'0'));
    TFrmOpenProjectnew dialog(project, nullptr, {folder.path()});
    dialog.show();
    press(dialog, "btnconfirma");
    QVERIFY(dialog.isVisible());
    QCOMPARE(told->said.size(), 1);
}

// What stands in the dialog is saved, and a window over it puts that off.
void ProjectSetupTest::savesItself()
{
    ProjectRecord project;
    project.description = QStringLiteral("CARTAS");
    project.printerDriver = QStringLiteral("Grande");
    QStringList saved;
    OpenedProject opened{folder.path(), {PageRecord()}};
    opened.pages[0].code = 1;
    opened.editing.saveAsks = false;
    opened.editing.saveProject = [&] { return saved += "saved", Result<>(); };
    opened.isModified = [] { return false; };
    opened.store = [&](const ProjectRecord &record) { return saved += record.description, Result<>(); };
    TFrmOpenProjectnew dialog(project, nullptr, opened);
    dialog.setModal(true);
    dialog.show();
    QVERIFY(dialog.ApplyAndSaveProject(true));
    saved.clear();
    QVERIFY(dialog.ApplyAndSaveProject(true)); // nothing has changed since
    QCOMPARE(saved, QStringList());

    dialog.findChild<QLineEdit *>("description")->setText("contas");
    QTimer::singleShot(0, [&] {
        QWidget *trays = QApplication::activeModalWidget();
        QVERIFY(trays != &dialog);
        QVERIFY(dialog.ApplyAndSaveProject(true));
        QCOMPARE(saved, QStringList());
        QVERIFY(dialog.ApplyAndSaveProject(false)); // so the editor of its script saves, from above
        choose(*trays, "tipobin", "2 - Inferior");
        press(*trays, "Button1");
    });
    press(dialog, "btncustompage");
    QCOMPARE(saved, QStringList({"CONTAS", "saved"}));
    QVERIFY(dialog.ApplyAndSaveProject(true));
    QCOMPARE(saved, QStringList({"CONTAS", "saved", "CONTAS", "saved"}));
    QCOMPARE(project.trayList, "0101=0002\r\n");
}

QTEST_MAIN(ProjectSetupTest)
#include "projectsetup_test.moc"
