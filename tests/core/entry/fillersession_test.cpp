#include "entry/fillersession.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "store/projecttext.h"
#include "store/returnfile.h"
#include "store/unsaveddata.h"

#include <QProcess>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QtTest>

#define VERIFY_DONE(call)                                                                                              \
    do {                                                                                                               \
        const auto outcome = (call);                                                                                   \
        QVERIFY2(outcome, qPrintable(outcome ? QString() : outcome.error().text));                                     \
    } while (false)

// A program that has an archive open.
struct Filler
{
    Host host;
    ProjectSession project{host};
    FillerSession session;
    Filler(DataServer server = {}) : session(project, std::move(server)) {}

    QByteArray data() const { return *readFile(session.DataFile()); }
    void type(const QByteArray &value)
    {
        session.setDataModified(true);
        (void)replaceFile(session.DataFile(), page(value));
    }
    static QByteArray page(const QByteArray &value) { return "@BEGIN_PAGE CARTA\r\n" + value + "\r\n@END_PAGE\r\n"; }
};

class FillerSessionTest : public QObject
{
    Q_OBJECT
private slots:
    void init();
    void savedIntoTheArchive();
    void failedSaveKeepsAll();
    void fromAFileAndBack();
    void fromAServerAndBack();
    void changedBySomebodyElse();
    void linesOfPages_data();
    void linesOfPages();
    void killedAnyTime();
    void powerCut();
    void savedInOneOfTwoFiles_data();
    void savedInOneOfTwoFiles();
    void unsavedDataOfOldPages();

private:
    QString file(const QString &name) const { return home->filePath(name); }
    void makeProject(const QByteArray &text, const QString &name);

    std::unique_ptr<QTemporaryDir> home;
    ScriptedMessages *told = nullptr;
};

static const QByteArray Letter =
    "project Carta\n    XCOLLATE = 0\npage CARTA\nfield NOME String 40\n    sample = Ana\n";

void FillerSessionTest::makeProject(const QByteArray &text, const QString &name)
{
    QVERIFY(QDir().mkpath(file("texto")));
    VERIFY_DONE(replaceFile(file("texto/project.txt"), text));
    VERIFY_DONE(packProjectText(file("texto"), file(name + ".lvd")));
}

void FillerSessionTest::init()
{
    home = std::make_unique<QTemporaryDir>();
    setProgramFolder(home->path());
    auto script = std::make_unique<ScriptedMessages>();
    told = script.get();
    installMessages(std::move(script));
    makeProject(Letter, "carta");
}

void FillerSessionTest::savedIntoTheArchive()
{
    Filler one;
    VERIFY_DONE(one.session.OpenProject(file("carta.lvf")));
    QCOMPARE(one.data(), Filler::page("Ana"));
    one.type("Maria");
    VERIFY_DONE(one.session.SaveProject());
    QVERIFY(!one.session.DataModified());
    one.type("Rita"); // stays open; an archive for the runtime has that one's password
    VERIFY_DONE(one.session.SaveProject(file("krv_carta.lvf")));
    QCOMPARE(one.session.ProjectArchive, file("krv_carta.lvf"));
    one.type("ninguém");
    one.session.CloseProject();

    for (const auto &[archive, value] : {std::pair("carta.lvf", "Maria"), std::pair("krv_carta.lvf", "Rita")}) {
        VERIFY_DONE(one.session.OpenProject(file(archive)));
        QCOMPARE(one.data(), Filler::page(value));
    }
    QVERIFY(Archive::open(file("krv_carta.lvf"), "KRV")->read("default.txt"));
    makeProject(Letter, "krv_nova");
    VERIFY_DONE(one.session.OpenProject(file("krv_nova.lvf")));
    QCOMPARE(told->said, QStringList());
    for (const char *wrong : {"nada.lvf", "carta.lvd"})
        QVERIFY(!one.session.OpenProject(file(wrong)));
    QVERIFY(!one.session.isOpen());
}

void FillerSessionTest::failedSaveKeepsAll()
{
    Filler one;
    QVERIFY(QDir().mkpath(file("pasta")));
    VERIFY_DONE(copyOver(file("carta.lvf"), file("pasta/c.lvf")));
    VERIFY_DONE(one.session.OpenProject(file("pasta/c.lvf")));
    one.type("Maria");
    QVERIFY(QDir().rename(file("pasta"), file("outra")));
    QVERIFY(!one.session.SaveProject());
    QVERIFY(one.session.DataModified());
    QCOMPARE(one.data(), Filler::page("Maria"));
    QVERIFY(!one.session.SaveProject(file("pasta/d.lvf")));
    QCOMPARE(one.session.ProjectArchive, file("pasta/c.lvf"));
    QVERIFY(QDir().rename(file("outra"), file("pasta")));
    VERIFY_DONE(one.session.SaveProject());
}

void FillerSessionTest::fromAFileAndBack()
{
    Filler one;
    VERIFY_DONE(one.session.OpenProject(file("carta.lvf")));
    VERIFY_DONE(replaceFile(file("ruim.txt"), "@BEGIN_PAGE OUTRA\r\nJoana\r\n@END_PAGE\r\n"));
    QVERIFY(!one.session.useFile(file("ruim.txt")));
    QCOMPARE(one.data(), Filler::page("Ana"));
    VERIFY_DONE(replaceFile(file("dados.txt"), Filler::page("Joana")));
    VERIFY_DONE(one.session.useFile(file("dados.txt")));
    QVERIFY(one.session.DataModified());
    one.type("Maria");
    VERIFY_DONE(one.session.SaveProject());
    QCOMPARE(*readFile(file("dados.txt")), Filler::page("Maria"));

    // It can't be written: the archive has the data, the operator is told, and the next save tries again.
    QVERIFY(QFile::remove(file("dados.txt")) && QDir().mkpath(file("dados.txt/x")));
    one.type("Rita");
    VERIFY_DONE(one.session.SaveProject());
    QCOMPARE(told->said.size(), 1);
    QVERIFY2(told->said[0].contains(file("dados.txt")), qPrintable(told->said[0]));
    QVERIFY(one.session.DataModified());

    // A run has taken it away, and would do so once more.
    QVERIFY(QDir().rename(file("dados.txt"), file("x")));
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        one.type("Rita");
        told->answers = {answer};
        VERIFY_DONE(one.session.SaveProject());
        QVERIFY(!one.session.DataModified());
        QCOMPARE(QFile::exists(file("dados.txt")), answer == Answer::Yes);
    }
    QCOMPARE(*readFile(file("dados.txt")), Filler::page("Rita"));
    QVERIFY(QFile::remove(file("dados.txt")));

    // What another installation has sent stays as it came.
    VERIFY_DONE(replaceFile(file("dados.txt"), Filler::page("Eva")));
    VERIFY_DONE(BuildReturnFile({}, file("dados.txt"), file("carta.ret")));
    const QByteArray sent = *readFile(file("carta.ret"));
    VERIFY_DONE(one.session.useFile(file("carta.ret")));
    QCOMPARE(one.data(), Filler::page("Eva"));
    one.type("Rita");
    VERIFY_DONE(one.session.SaveProject());
    QCOMPARE(*readFile(file("carta.ret")), sent);
    QVERIFY(QFile::remove(file("dados.txt")));

    // Another archive has nothing to do with that file.
    VERIFY_DONE(one.session.OpenProject(file("carta.lvf")));
    QCOMPARE(one.data(), Filler::page("Rita"));
    VERIFY_DONE(one.session.SaveProject());
    QVERIFY(!QFileInfo::exists(file("dados.txt")));
}

void FillerSessionTest::fromAServerAndBack()
{
    QByteArray remote = Filler::page("Joana");
    Result<> answer;
    FtpCommand command;
    command.transfer.host = "servidor";
    command.transfer.remotePath = "dados.txt";
    command.transfer.password = "s3nha";
    const auto transfer = [&](const FtpCommand &wanted) -> Result<> {
        if (!answer || wanted.transfer.password != "s3nha")
            return answer ? Error{"530"} : answer;
        if (!wanted.transfer.upload)
            return replaceFile(wanted.transfer.localFile, remote);
        remote = *readFile(wanted.transfer.localFile);
        return {};
    };
    {
        Filler one({.transfer = transfer});
        VERIFY_DONE(one.session.OpenProject(file("carta.lvf")));
        answer = Error{"ftp://ana:s3nha@servidor:21/dados.txt: 550"};
        const auto refused = one.session.useServer(command);
        QCOMPARE(refused.error().text, "FTP Error: ftp://ana:***@servidor:21/dados.txt: 550");
        answer = {};
        VERIFY_DONE(one.session.useServer(command));
        QCOMPARE(one.data(), Filler::page("Joana"));
        one.type("Maria");
        VERIFY_DONE(one.session.SaveProject());
        QCOMPARE(remote, Filler::page("Maria"));
        one.type("Rita");
        answer = Error{"552 cheio"};
        VERIFY_DONE(one.session.SaveProject());
        QVERIFY2(told->said.value(0).startsWith("FTP Error: 552 cheio"), qPrintable(told->said.value(0)));
        answer = {};
        one.type("Bia");
        told->said.clear();
    } // ended without a word, as by a fault of its own

    Filler next({.transfer = transfer, .askPassword = [](FtpCommand &login) {
                     login.transfer.password = "s3nha";
                     return true;
                 }});
    told->answers = {Answer::Yes};
    const auto goesOn = next.session.OpenProject(file("carta.lvf"));
    QVERIFY(goesOn && *goesOn);
    QCOMPARE(next.data(), Filler::page("Bia"));
    VERIFY_DONE(next.session.SaveProject());
    QCOMPARE(remote, Filler::page("Bia"));
}

void FillerSessionTest::changedBySomebodyElse()
{
    VERIFY_DONE(replaceFile(file("dados.txt"), Filler::page("Joana")));
    Filler one, other;
    VERIFY_DONE(one.session.OpenProject(file("carta.lvf")));
    VERIFY_DONE(one.session.useFile(file("dados.txt")));
    VERIFY_DONE(other.session.OpenProject(file("carta.lvf")));
    other.type("Rita");
    VERIFY_DONE(other.session.SaveProject());
    VERIFY_DONE(replaceFile(file("dados.txt"), Filler::page("Rita")));

    one.type("Maria");
    told->answers = {Answer::No};
    const auto refused = one.session.SaveProject();
    QVERIFY(!refused && refused.error().silent);
    QVERIFY(one.session.DataModified());
    told->answers = {Answer::Yes, Answer::No};
    VERIFY_DONE(one.session.SaveProject());
    QCOMPARE(told->said.size(), 4);
    QVERIFY2(told->said[2].contains(file("carta_1.lvf")), qPrintable(told->said[2]));
    QCOMPARE(*readFile(file("dados.txt")), Filler::page("Rita"));
    for (const auto &[archive, value] : {std::pair("carta.lvf", "Maria"), std::pair("carta_1.lvf", "Rita")}) {
        VERIFY_DONE(other.session.OpenProject(file(archive)));
        QCOMPARE(other.data(), Filler::page(value));
    }
}

void FillerSessionTest::linesOfPages_data()
{
    QTest::addColumn<bool>("formatted");
    QTest::addColumn<QByteArray>("data");
    QTest::addColumn<bool>("fits");
    const QByteArray cover = "@BEGIN_PAGE CAPA\r\nA\r\n@END_PAGE\r\n",
                     label = "@BEGIN_RECORD 1\r\na\r\nb\r\nc\r\n@END_RECORD\r\n";
    const auto labels = [](const QByteArray &records) {
        return "@BEGIN_PAGE ETIQUETA\r\n" + records + "@END_PAGE\r\n";
    };
    QTest::newRow("one of each") << true << cover + labels(label) << true;
    QTest::newRow("inserted pages") << true << labels(label) + labels(label) + cover + cover << true;
    QTest::newRow("command line and drawing commands")
        << true << "-S @COMMAND@\r\n" + cover + "@@LINE 1\r\n" + labels(label) << true;
    QTest::newRow("a line is missing") << true << labels("@BEGIN_RECORD 1\r\na\r\nb\r\n@END_RECORD\r\n") << false;
    QTest::newRow("one too many") << true << cover.chopped(11) + "B\r\n@END_PAGE\r\n" << false;
    QTest::newRow("cut") << true << cover.chopped(12) << false;
    QTest::newRow("empty") << true << QByteArray() << false;
    QTest::newRow("in UTF-8") << true << QByteArray(cover).replace("\nA", "\nJos\xC3\xA9") << false;
    QTest::newRow("plain: the cover comes once")
        << false << QByteArray("A\r\n1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n1\r\n2\r\n3\r\n") << true;
    QTest::newRow("plain: cut") << false << QByteArray("A\r\n1\r\n2\r\n3\r\n4\r\n") << false;
}

void FillerSessionTest::linesOfPages()
{
    QFETCH(bool, formatted);
    QFETCH(QByteArray, data);
    QFETCH(bool, fits);
    makeProject("project Duas\n    XCOLLATE = 0\n" + QByteArray(formatted ? "" : "    TYPEPROJECT = T\n") +
                    "page CAPA\n    ONLYFIRST = S\nfield TITULO String 40\n"
                    "page ETIQUETA\n    cells = 1x2\nfield NOME String 40\nfield OBS Memo 40x2\n",
                "duas");
    Filler one;
    VERIFY_DONE(one.session.OpenProject(file("duas.lvf")));
    VERIFY_DONE(one.session.useFile((void(replaceFile(file("d.txt"), one.data())), file("d.txt")))); // its own
    VERIFY_DONE(replaceFile(file("dados.txt"), data));
    const auto taken = one.session.useFile(file("dados.txt"));
    QVERIFY2(bool(taken) == fits, qPrintable(taken ? "taken" : taken.error().text));
}

// Types numbers and saves now and then until it is killed, and tells each number that stands in the file.
static int typeForEver(const QString &folder)
{
    setProgramFolder(folder);
    Filler filler;
    filler.host.run.ShowMessages = 0;
    if (!filler.session.OpenProject(folder + "/carta.lvf"))
        return 1;
    for (int number = filler.data().split('\n').value(1).trimmed().toInt() + 1;; ++number) {
        filler.type(QByteArray::number(number));
        std::printf("%d\n", number);
        std::fflush(stdout);
        if (number % 3 == 0 && !filler.session.SaveProject())
            return 1;
    }
}

void FillerSessionTest::killedAnyTime()
{
    const int kills = qEnvironmentVariableIntValue("KILLS");
    for (int i = 0; i < qMax(8, kills); ++i) {
        QProcess operating;
        operating.start(QCoreApplication::applicationFilePath(), {"type", home->path()});
        QVERIFY(operating.waitForReadyRead(20000));
        QTest::qSleep(QRandomGenerator::global()->bounded(40));
        operating.kill();
        QVERIFY(operating.waitForFinished());
        const int typed = operating.readAllStandardOutput().trimmed().split('\n').last().toInt();

        Filler next;
        told->answers = {Answer::Yes};
        VERIFY_DONE(next.session.OpenProject(file("carta.lvf")));
        const int found = next.data().split('\n').value(1).trimmed().toInt();
        QVERIFY2(found == typed || found == typed + 1, qPrintable(QString("%1 of %2").arg(found).arg(typed)));
        VERIFY_DONE(next.session.SaveProject());
        next.session.CloseProject();
        QCOMPARE(QDir(home->filePath("TEMP")).entryList({"DIRTEMP*", "*.nota", "*.txt"}), QStringList());
    }
}

// The system had not yet brought the data file onto the disk, and anything may be in it.
void FillerSessionTest::powerCut()
{
    const QString temp = file("TEMP/"), note = temp + "DIGITADO_DIRTEMP01.nota";
    Host host;
    ProjectSession project(host);
    {
        FillerSession session(project);
        VERIFY_DONE(session.OpenProject(file("carta.lvf")));
        session.setDataModified(true);
        VERIFY_DONE(replaceFile(session.DataFile(), Filler::page("Maria")));
        const auto onDisk = [&] {
            const auto data = readFile(temp + "DIGITADO_DIRTEMP01.disco");
            return data ? *data : QByteArray();
        };
        QTRY_COMPARE_WITH_TIMEOUT(onDisk(), Filler::page("Maria"), 20000);
    }
    VERIFY_DONE(replaceFile(temp + "DIRTEMP01/default.txt", QByteArray(4096, '\0')));
    VERIFY_DONE(replaceFile(note, readFile(note)->replace(QSysInfo::bootUniqueId(), "another")));
    project.CloseWorkFolder();

    Filler next;
    told->answers = {Answer::Yes};
    VERIFY_DONE(next.session.OpenProject(file("carta.lvf")));
    QCOMPARE(next.data(), Filler::page("Maria"));
    next.session.CloseProject();
    QCOMPARE(QDir(temp).entryList({"DI*"}), QStringList());
}

// The archive is saved already, the file that the data came from isn't. Nobody else has changed anything.
void FillerSessionTest::savedInOneOfTwoFiles_data()
{
    QTest::addColumn<bool>("isClosed");
    QTest::newRow("killed") << false;
    QTest::newRow("closed without saving, since that had failed") << true;
}

void FillerSessionTest::savedInOneOfTwoFiles()
{
    QFETCH(bool, isClosed);
    {
        Filler one;
        VERIFY_DONE(replaceFile(file("dados.txt"), Filler::page("Joana")));
        VERIFY_DONE(one.session.OpenProject(file("carta.lvf")));
        VERIFY_DONE(one.session.useFile(file("dados.txt")));
        one.type("Maria");
        QVERIFY(QDir().rename(file("dados.txt"), file("x")) && QDir().mkpath(file("dados.txt/x")));
        VERIFY_DONE(one.session.SaveProject());
        if (isClosed)
            one.session.CloseProject();
    }
    QVERIFY(QDir(file("dados.txt")).removeRecursively() && QDir().rename(file("x"), file("dados.txt")));
    told->said.clear();
    told->answers = {Answer::Yes};
    Filler next;
    VERIFY_DONE(next.session.OpenProject(file("carta.lvf")));
    VERIFY_DONE(next.session.SaveProject());
    QCOMPARE(told->said.size(), 1);
    QVERIFY2(!told->said[0].contains("outros dados"), qPrintable(told->said[0]));
    QCOMPARE(*readFile(file("dados.txt")), Filler::page("Maria"));
}

void FillerSessionTest::unsavedDataOfOldPages()
{
    {
        Filler one;
        VERIFY_DONE(one.session.OpenProject(file("carta.lvf")));
        one.type("Maria");
    }
    told->answers = {Answer::Cancel}; // nothing is opened, and all stays as it is
    Filler next;
    const auto givenUp = next.session.OpenProject(file("carta.lvf"));
    QVERIFY(!givenUp && givenUp.error().silent && !next.session.isOpen());

    // Another field in front would shift all values.
    makeProject(QByteArray(Letter).replace("field NOME", "field DATA Date\nfield NOME"), "carta");
    told->said.clear();
    VERIFY_DONE(next.session.OpenProject(file("carta.lvf")));
    const QStringList kept = QDir(file("TEMP")).entryList({"DIGITADO*"});
    QCOMPARE(kept.size(), 1);
    QCOMPARE(*readFile(file("TEMP/") + kept[0]), Filler::page("Maria"));
    QCOMPARE(told->said.size(), 1);
    QVERIFY(told->said[0].contains(kept[0]));
    VERIFY_DONE(next.session.OpenProject(file("carta.lvf")));
    QCOMPARE(told->said.size(), 1); // once is enough
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    if (application.arguments().value(1) == "type")
        return typeForEver(application.arguments().value(2));
    FillerSessionTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "fillersession_test.moc"
