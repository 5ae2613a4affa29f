#include "lvfiller/mainwindow.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "store/projecttext.h"

#include <QRadioButton>
#include <QTemporaryDir>
#include <QtTest>

#define VERIFY_DONE(call)                                                                                              \
    do {                                                                                                               \
        const auto outcome = (call);                                                                                   \
        QVERIFY2(outcome, qPrintable(outcome ? QString() : outcome.error().text));                                     \
    } while (false)

class FillerTest : public QObject
{
    Q_OBJECT
private slots:
    void init();
    void commandLines_data();
    void commandLines();
    void refusedCommandLines_data();
    void refusedCommandLines();
    void openedFromTheMenu();
    void archiveForReading();
    void windowAsItWasLeft();

private:
    QString file(const QString &name) const { return home->filePath(name); }

    std::unique_ptr<QTemporaryDir> home;
    ScriptedMessages *told = nullptr;
};

static QByteArray page(const QByteArray &value)
{
    return "@BEGIN_PAGE CARTA\r\n" + value + "\r\n@END_PAGE\r\n";
}

void FillerTest::init()
{
    home = std::make_unique<QTemporaryDir>();
    setProgramFolder(home->path());
    setStartFolder(home->path());
    auto script = std::make_unique<ScriptedMessages>();
    told = script.get();
    installMessages(std::move(script));
    QVERIFY(QDir().mkpath(file("texto")) && QDir().mkpath(file("TABLES")));
    VERIFY_DONE(replaceFile(file("texto/project.txt"),
                            "project Carta\n    XCOLLATE = 0\npage CARTA\n"
                            "field NOME String 40\n    sample = Ana\nEdit 20,20 300x20 NOME\n"));
    VERIFY_DONE(packProjectText(file("texto"), file("carta.lvd")));
    VERIFY_DONE(replaceFile(file("dados.txt"), page("Maria")));
    VERIFY_DONE(replaceFile(file("pwj.ic1"), QByteArray()));
    VERIFY_DONE(replaceFile(file("PWJ.IC2"), QByteArray()));
}

void FillerTest::commandLines_data()
{
    QTest::addColumn<QStringList>("words");
    QTest::addColumn<QByteArray>("value"); // none: no project
    QTest::addColumn<bool>("modified");
    QTest::newRow("nothing") << QStringList() << QByteArray() << false;
    QTest::newRow("archive") << QStringList{"carta.lvf"} << QByteArray("Ana") << false;
    QTest::newRow("with data") << QStringList{"CARTA.LVF", "dados.txt"} << QByteArray("Maria") << true;
    QTest::newRow("to be saved") << QStringList{"carta.lvf", "PWJ.IC1"} << QByteArray("Ana") << true;
    QTest::newRow("to be edited") << QStringList{"carta.lvf", "PWJ.IC2"} << QByteArray("Ana") << false;
    QTest::newRow("three words") << QStringList{"carta.lvf", "dados.txt", "x"} << QByteArray() << false;
}

void FillerTest::commandLines()
{
    QFETCH(QStringList, words);
    QFETCH(QByteArray, value);
    QFETCH(bool, modified);
    const auto arguments = lvfiller::readArguments(words);
    lvfiller::TFrmMain program;
    VERIFY_DONE(program.OpenFromCommandLine(arguments));
    program.Preview();
    QCOMPARE(program.entryWindow()->pageCount(), value.isEmpty() ? 0 : 1);
    QCOMPARE(program.DataModified(), modified);
    if (!value.isEmpty())
        QCOMPARE(*readFile(program.DataFile), page(value));
    if (arguments.EntryMode != lvfiller::Arguments::AsArchived)
        QVERIFY(!QFileInfo::exists(absoluteName(words[1]))); // used up
    QCOMPARE(told->said, QStringList());
}

void FillerTest::refusedCommandLines_data()
{
    QTest::addColumn<QStringList>("words");
    QTest::addColumn<QString>("expected");
    QTest::newRow("missing archive") << QStringList{"nada.lvf"} << "Arquivo de Projeto %1/nada.lvf não foi localizado";
    QTest::newRow("no archive") << QStringList{"dados.txt"} << "Arquivo de Projeto %1/dados.txt inválido";
    QTest::newRow("missing data") << QStringList{"carta.lvf", "x.txt"}
                                  << "Arquivo de Dados %1/x.txt não foi localizado";
    QTest::newRow("other data") << QStringList{"carta.lvf", "texto/project.txt"}
                                << "Arquivo de Dados %1/texto/project.txt inconsistente";
}

void FillerTest::refusedCommandLines()
{
    QFETCH(QStringList, words);
    QFETCH(QString, expected);
    lvfiller::TFrmMain program;
    const auto opened = program.OpenFromCommandLine(lvfiller::readArguments(words));
    QVERIFY(!opened);
    QCOMPARE(opened.error().text.section('\n', 0, 0), expected.arg(home->path()));
    QCOMPARE(QDir(file("TEMP")).entryList({"DIR*"}), QStringList()); // nothing is left open
}

void FillerTest::openedFromTheMenu()
{
    lvfiller::TFrmMain program;
    program.Preview();
    const auto choose = [](int source) {
        QTimer::singleShot(0, [source] {
            QWidget *form = QApplication::activeModalWidget();
            if (source < 0)
                return form->close(), void();
            form->findChildren<QRadioButton *>()[source]->click();
            form->findChild<QPushButton *>("btnconfirma")->click();
        });
    };
    choose(-1);
    QVERIFY(!program.OpenProject(file("carta.lvf")));
    QCOMPARE(QDir(file("TEMP")).entryList({"DIR*"}), QStringList());
    choose(0);
    VERIFY_DONE(program.OpenProject(file("carta.lvf")));
    QCOMPARE(*readFile(program.DataFile), page("Ana"));
    QVERIFY(!program.DataModified());
    program.CloseProject();
    choose(1);
    told->files = {file("carta.lvf"), file("dados.txt")};
    VERIFY_DONE(program.OpenProject());
    QCOMPARE(*readFile(program.DataFile), page("Maria"));
    QVERIFY(program.DataModified());
    QCOMPARE(program.recentProjects(), QStringList{file("carta.lvf")});

    told->files = {file("copia")};
    VERIFY_DONE(program.SaveProjectAs());
    QVERIFY(QFileInfo::exists(file("copia.lvf")));
    told->files = {file("copia")};
    QVERIFY(!program.SaveProjectAs()); // replaces nothing that the file dialog hasn't asked about
    QCOMPARE(program.recentProjects(), QStringList({file("copia.lvf"), file("carta.lvf")}));
}

void FillerTest::archiveForReading()
{
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(session.UnpackProject(file("carta.lvf"), ArchiveKind::Filler));
    VERIFY_DONE(replaceFile(session.workFolder() + "/readonly.ic", QByteArray()));
    VERIFY_DONE(session.packWorkFolder(file("carta.lvf"), ArchiveKind::Filler));
    for (const QStringList &words : {QStringList{"carta.lvf"}, QStringList{"carta.lvf", "PWJ.IC2"}}) {
        lvfiller::TFrmMain program;
        VERIFY_DONE(program.OpenFromCommandLine(lvfiller::readArguments(words)));
        QCOMPARE(program.readOnly, words.size() == 1);
    }
}

void FillerTest::windowAsItWasLeft()
{
    for (const bool maximized : {true, false, true}) {
        lvfiller::TFrmMain program;
        program.Preview();
        if (maximized)
            program.entryWindow()->showMaximized();
        else
            program.entryWindow()->showNormal();
        program.entryWindow()->close();
        QCOMPARE(QFileInfo::exists(file("TABLES/lvfnormal.inc")), !maximized);
        lvfiller::TFrmMain next;
        next.Preview();
        QCOMPARE(next.entryWindow()->isMaximized(), maximized);
    }
}

QTEST_MAIN(FillerTest)
#include "filler_test.moc"
