#include "folders.h"
#include "lvrun/mainwindow.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "preview/runtimeforms.h"
#include "store/projecttext.h"

#include <QDir>
#include <QListWidget>
#include <QRadioButton>
#include <QTemporaryDir>
#include <QTimer>
#include <QtTest>

#include <filesystem>

// The dialogs of the runtime: how this machine prints a compiled project, how it previews, and where a file goes that
// passes through to a printer.
class RuntimeFormsTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();
    void cleanupTestCase();

    void projectIsConfigured();
    void anotherDriverKeepsWhatItHas();
    void driverThatIsMissing();
    void kindOfPreview();
    void fileForAPrinter();

private:
    QString at(const QString &name) const { return home.filePath(name); }
    template <class Control> static Control *in(QWidget *form, const char *name)
    {
        Control *found = form->findChild<Control *>(name);
        return found ? found : (qFatal("%s isn't there", name), nullptr);
    }
    // Works in the next modal window as soon as it stands.
    static void whenShown(const std::function<void(QWidget *)> &work)
    {
        QTimer::singleShot(0, [work] {
            if (QWidget *window = QApplication::activeModalWidget())
                work(window);
            else
                whenShown(work);
        });
    }

    QTemporaryDir home;
    ScriptedMessages *told = nullptr;
    RecordingPrintSystem *printers = nullptr;
};

void RuntimeFormsTest::initTestCase()
{
    setProgramFolder(home.path());
    std::filesystem::copy(BUILD_FOLDER "/bin/TABLES", at("TABLES").toStdString(),
                          std::filesystem::copy_options::recursive);
    PrinterDescription laser, matrix;
    laser.name = laser.driver = "Laser";
    laser.isDefault = laser.duplex = true;
    laser.papers = matrix.papers = standardPapers();
    laser.trays = {{1, "Superior", {}}, {2, "Inferior", {}}, {7, "Automática", {}}};
    matrix.name = matrix.driver = "Matricial";
    matrix.trays = {{4, "Manual", {}}, {2, "Trator", {}}};
    auto system = std::make_unique<RecordingPrintSystem>(std::vector{laser, matrix});
    printers = system.get();
    installPrintSystem(std::move(system));
}

void RuntimeFormsTest::init()
{
    auto messages = std::make_unique<ScriptedMessages>();
    told = messages.get();
    installMessages(std::move(messages));
}

void RuntimeFormsTest::cleanupTestCase()
{
    installMessages(nullptr);
}

void RuntimeFormsTest::projectIsConfigured()
{
    const QString archive = at("nota.lvr");
    QVERIFY(packProjectText(SOURCE_FOLDER "/tests/programs/nota", archive));
    const auto contentOf = [&] {
        Host host;
        ProjectSession session(host);
        return session.UnpackProject(archive, ArchiveKind::Run) && session.OpenProjectTables() ? session.content()
                                                                                               : ProjectContent();
    };
    const ProjectContent before = contentOf();
    WindowHost host;
    lvrun::TFrmMain window(host);
    told->files = {archive, archive};
    whenShown([](QWidget *form) {
        in<QComboBox>(form, "tipobin")->setCurrentIndex(1);
        in<QSpinBox>(form, "vtajttop")->setValue(-25);
        in<QPushButton>(form, "BtnConfirma")->click();
    });
    QVERIFY(window.configureProject());
    QCOMPARE(told->said.last(), "Alterações realizadas com sucesso");
    const ProjectContent after = contentOf();
    QCOMPARE(after.project.printerDriver, "Laser"); // of the default printer
    QCOMPARE(DecodeBinSource(after.project.binSource).Bin, 2);
    QCOMPARE(after.project.printOffset, "0@-25");
    QCOMPARE(after.pages.size(), before.pages.size());
    QCOMPARE(after.project.widthUtil, before.project.widthUtil);

    const QByteArray kept = *readFile(archive);
    whenShown([](QWidget *form) {
        in<QSpinBox>(form, "vtajttop")->setValue(9);
        in<QPushButton>(form, "BtnCancela")->click();
    });
    QVERIFY(!window.configureProject());
    QCOMPARE(*readFile(archive), kept);
    QVERIFY(QDir(at("TEMP")).entryList({"DIRTEMP??"}, QDir::Dirs).isEmpty());
}

void RuntimeFormsTest::anotherDriverKeepsWhatItHas()
{
    ProjectRecord project;
    project.printerDriver = "Laser";
    project.binSource = EncodeBinSource({.Bin = 2, .AuxBin = 1});
    project.trayList = "0101=0001\r\n0102=0002\r\n";
    project.duplex = 2;
    for (const char *end : {"BtnCancela", "BtnConfirma"}) {
        TFrmConfigForm form(project, {});
        form.show();
        QVERIFY(in<QWidget>(&form, "duplex")->isEnabled());
        whenShown([](QWidget *list) {
            auto *drivers = in<QListWidget>(list, "driver");
            drivers->setCurrentItem(drivers->findItems("Matricial", Qt::MatchExactly).value(0));
            in<QPushButton>(list, "BtnConfirma")->click();
        });
        in<QPushButton>(&form, "btndriver")->click();
        QVERIFY(!in<QWidget>(&form, "duplex")->isEnabled());
        in<QPushButton>(&form, end)->click();
    }
    QCOMPARE(project.printerDriver, "Matricial");
    const TBinSource trays = DecodeBinSource(project.binSource);
    QCOMPARE(trays.Bin, 2);
    QVERIFY(trays.AuxBin != 1); // it has none of that number
    QCOMPARE(project.duplex, 255);
    QVERIFY2(project.trayList.contains("0102=0002") && !project.trayList.contains("=0001"),
             qPrintable(project.trayList));
}

void RuntimeFormsTest::driverThatIsMissing()
{
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        ProjectRecord project;
        project.printerDriver = "De outra máquina";
        told->answers = {answer};
        TFrmConfigForm form(project, {});
        form.show();
        QVERIFY(told->said.last().contains("De outra máquina"));
        QCOMPARE(in<QPushButton>(&form, "BtnConfirma")->isEnabled(), answer == Answer::Yes);
        QVERIFY(in<QPushButton>(&form, "BtnCancela")->isEnabled());
    }
}

void RuntimeFormsTest::kindOfPreview()
{
    for (const bool asPdf : {true, false}) {
        TFrmConfigurarPreview form;
        form.show();
        const auto choices = form.findChildren<QRadioButton *>();
        QVERIFY(choices[asPdf ? 0 : 1]->isChecked()); // as it was
        choices[asPdf ? 1 : 0]->click();
        in<QPushButton>(&form, "Button1")->click();
        QCOMPARE(QFile::exists(at("pdffiles.inc")), asPdf);
    }
}

void RuntimeFormsTest::fileForAPrinter()
{
    const PassThrough what{.file = at("bruto.prn"), .start = 3, .isText = false, .deleteFile = true};
    const auto write = [&] {
        QVERIFY(replaceFile(what.file, QByteArray("@\r\n\x1B"
                                                  "E\0abc",
                                                  8)));
    };
    write();
    {
        TFrmByPass form(what);
        form.show();
        form.close(); // says nothing of the file
        QVERIFY(QFile::exists(what.file));
        form.show();
        printers->refusal = "Sem papel";
        in<QPushButton>(&form, "BitBtn1")->click();
        QVERIFY(told->said.last().contains("Erro ao inicializar a impressora"));
        QVERIFY(form.isVisible() && QFile::exists(what.file)); // for another printer
        printers->refusal.clear();
        in<QPushButton>(&form, "BitBtn1")->click();
        QCOMPARE(form.result(), int(QDialog::Accepted));
        QCOMPARE(printers->jobs.back().document, QByteArray("\x1B"
                                                            "E\0ab",
                                                            5));
        QCOMPARE(printers->jobs.back().state, "released");
        QVERIFY(!QFile::exists(what.file));
    }
    write();
    TFrmByPass form(what);
    form.show();
    QTest::keyClick(&form, Qt::Key_Escape);
    QVERIFY(!QFile::exists(what.file));
}

QTEST_MAIN(RuntimeFormsTest)
#include "runtimeforms_test.moc"
