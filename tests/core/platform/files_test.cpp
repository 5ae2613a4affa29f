#include "platform/archive.h"
#include "platform/files.h"
#include "platform/lockfile.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/secrets.h"
#include "platform/settings.h"
#include "platform/tempfolder.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QDir>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTest>

#include <csignal>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zip.h>

class FilesTest : public QObject
{
    Q_OBJECT
private slots:
    void init();
    void storedNames();
    void temporaryNames();
    void leftByKilledPrograms();
    void replacing();
    void keyOnAFullDisk();
    void pipes_data();
    void pipes();
    void locks();
    void logsOfStrangers_data();
    void logsOfStrangers();
    void errorLog();
    void secrets();
    void settings();
    void programs();
    void archives();
    void hostileArchives();

private:
    QString at(const QString &name) const { return home->filePath(name); }
    std::unique_ptr<QTemporaryDir> home;
};

void FilesTest::init()
{
    home = std::make_unique<QTemporaryDir>();
    setProgramFolder(home->path());
}

void FilesTest::storedNames()
{
    QVERIFY(QDir().mkpath(at("TABLES/Sub")));
    QVERIFY(replaceFile(at("TABLES/Empty.BMP"), "x"));
    QCOMPARE(inProgramFolder("tables\\empty.bmp"), at("TABLES/Empty.BMP"));
    QCOMPARE(inProgramFolder("C:\\Lumivarta\\tables\\sub"), at("TABLES/Sub"));
    QCOMPARE(inProgramFolder("tables\\novo.txt"), at("TABLES/novo.txt"));
    QCOMPARE(storedPath("/elsewhere", at("tables/EMPTY.bmp")), at("TABLES/Empty.BMP"));
    QCOMPARE(absoluteName("dados.txt"), startFolder() + "/dados.txt");
    QVERIFY(replaceFile(at("TABLES/SemPonto"), "x"));
    QCOMPARE(filesIn(at("TABLES"), "*.*"), QStringList({"Empty.BMP", "SemPonto"}));
    QCOMPARE(filesIn(at("TABLES"), "*.bmp"), QStringList({"Empty.BMP"}));
    for (const char *name : {"", ".", "..", "a/b", "..\\b", "C:x", "/etc"})
        QVERIFY2(!isPlainFileName(QString(name)), name);
    QVERIFY(isPlainFileName(u"Page.db"));
}

void FilesTest::temporaryNames()
{
    const QString first = MakeTempFileName(".cnf"), second = MakeTempFileName(".cnf");
    QVERIFY(first != second);
    QVERIFY(QFileInfo(first).fileName().startsWith("LV_") && first.endsWith(".cnf"));
    QCOMPARE(QFileInfo(first).path(), at("TEMP/WDIRTEMP"));
    QCOMPARE(ShortFileName("\\\\host\\share\\a.txt"), QStringLiteral("\\\\host\\share\\a.txt"));
    QCOMPARE(ShortFileName(at("missing/a.txt")), QString());
}

// What is in use stays: a companion may be reading it still.
void FilesTest::leftByKilledPrograms()
{
    const QString temp = GetTempWorkFolder() + u'/';
    for (const char *folder : {"LV_1_a", "LV_1_b"}) {
        QDir().mkpath(temp + folder);
        for (const char *name : {"/em_uso", "/a.pdf", "/comando.cnf"})
            QVERIFY(replaceFile(temp + folder + name, "x"));
    }
    const TempFolder own;
    {
        const auto companion = LockFile::take(temp + "LV_1_b/em_uso");
        removeOldTempFiles();
    }
    QCOMPARE(QDir(temp).entryList({"LV_1_*"}), QStringList("LV_1_b"));
    QVERIFY(own.isValid() && QFileInfo(own.file("em_uso")).exists());

    // In containers programs have the same number each night.
    for (int i = 1; i <= 200; ++i)
        QVERIFY(QFile(at(QString("a.pdf.%1-%2").arg(QCoreApplication::applicationPid()).arg(i)))
                    .open(QIODevice::WriteOnly));
    QVERIFY(replaceFile(at("a.pdf"), "%PDF"));
}

// With a part of it no password would ever be kept.
void FilesTest::keyOnAFullDisk()
{
    qputenv("XDG_CONFIG_HOME", QFile::encodeName(at("config")));
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{10, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const QString none = protectSecret("s3nha");
    setrlimit(RLIMIT_FSIZE, &before);
    QCOMPARE(none, QString());
    QCOMPARE(revealSecret(protectSecret("s3nha")), "s3nha");
}

// A file larger than the process may write stands for a full disk.
void FilesTest::replacing()
{
    QVERIFY(replaceFile(at("a.txt"), "old"));
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const auto full = replaceFile(at("a.txt"), QByteArray(100000, 'x'));
    const auto fullAtLast = replaceFile(at("a.txt"), QByteArray(5000, 'x')); // fits the buffer
    const auto fullBetween = replaceFile(at("a.txt"), [](QIODevice &file) -> Result<> {
        while (file.write(QByteArray(5000, 'x')) == 5000) {}
        return Error{file.errorString()};
    });
    const auto archive = Archive::write(at("a.txt"), {{"x", QByteArray(100000, 'x')}, {"y", {}}}, {});
    std::vector<ArchiveEntry> noise{{"n", {}}};
    for (quint32 i = 0; i < 50000; ++i)
        noise[0].content += char(i * i >> 5);
    const auto large = Archive::write(at("a.txt"), noise, "k");
    setrlimit(RLIMIT_FSIZE, &before);
    for (const auto &each : {full, fullAtLast, fullBetween}) {
        QVERIFY(!each);
        QVERIFY2(each.error().text.contains("arquivo muito grande"), qPrintable(each.error().text));
    }
    QVERIFY(archive); // packs into less than the limit
    QVERIFY(!large);
    QCOMPARE(filesIn(home->path(), "*"), QStringList({"a.txt"}));
    QVERIFY(Archive::open(at("a.txt"), {}));

    QVERIFY(replaceFile(at("b.txt"), "new"));
    constexpr auto own = QFile::ReadOwner | QFile::WriteOwner;
    QVERIFY(QFile::setPermissions(at("a.txt"), own) && QFile::link(at("a.txt"), at("link.txt")));
    QVERIFY(moveOver(at("b.txt"), at("link.txt")));
    QCOMPARE(*readFile(at("a.txt")), QByteArray("new"));
    QVERIFY(!(QFile::permissions(at("a.txt")) & (QFile::ReadGroup | QFile::ReadOther)));
    QVERIFY(replaceFile(at("secret.cnf"), "s", Readable::ByOwner));
    QVERIFY(!(QFile::permissions(at("secret.cnf")) & (QFile::ReadGroup | QFile::ReadOther)));
}

void FilesTest::pipes_data()
{
    QTest::addColumn<std::function<Result<>(const QString &from, const QString &to)>>("write");
    const auto row = [](const char *name, std::function<Result<>(const QString &, const QString &)> write) {
        QTest::newRow(name) << std::move(write);
    };
    row("replaced", [](const QString &from, const QString &to) { return replaceFile(to, *readFile(from)); });
    row("copied over", copyOver);
    row("moved over", moveOver);
}

// Who reads a pipe gets what is whole, and the pipe stays one.
void FilesTest::pipes()
{
    QFETCH(std::function<Result<>(const QString &, const QString &)>, write);
    const QByteArray content = QByteArray("linha\r\n").repeated(50000); // more than a pipe holds
    QVERIFY(replaceFile(at("a.txt"), content));
    QCOMPARE(::mkfifo(QFile::encodeName(at("cano")).constData(), 0600), 0);
    QVERIFY(!replaceFile(at("cano"), [](QIODevice &target) {
        return target.write("metade") > 0 ? Result<>(Error{"falha"}) : Result<>();
    }));
    QCOMPARE(withExtension(at("cano"), u"pdf"), at("cano"));
    QProcess reader;
    reader.setStandardOutputFile(at("lido.txt"));
    reader.start("cat", {at("cano")});
    const auto written = write(at("a.txt"), at("cano"));
    QVERIFY2(written, written ? "" : qPrintable(written.error().text));
    QVERIFY(reader.waitForFinished());
    QVERIFY(*readFile(at("lido.txt")) == content);
    QVERIFY(isStream(at("cano")));
}

void FilesTest::locks()
{
    QVERIFY(!LockFile::isHeld(at("x.lock")));
    auto lock = LockFile::take(at("x.lock"));
    QVERIFY(lock && lock->held());
    QVERIFY(!LockFile::take(at("x.lock"), 30));
    QVERIFY(LockFile::isHeld(at("x.lock")));
    // A program that is started meanwhile does not carry the lock on.
    QProcess child;
    child.start("sleep", {"5"});
    QVERIFY(child.waitForStarted());
    lock->release();
    QVERIFY(!LockFile::isHeld(at("x.lock")));
    child.kill();
    child.waitForFinished();
    // Who only looks at it isn't at work.
    const int looker = ::open(at("x.lock").toLocal8Bit().constData(), O_RDONLY | O_CREAT, 0600);
    QVERIFY(::flock(looker, LOCK_SH) == 0 && !LockFile::isHeld(at("x.lock")));
    ::close(looker);
}

void FilesTest::logsOfStrangers_data()
{
    QTest::addColumn<QString>("name");
    QTest::addColumn<QByteArray>("content");
    QTest::addColumn<bool>("allowed");
    QTest::newRow("a new one") << "logs/a.log" << QByteArray() << true;
    QTest::newRow("one with lines") << "a.txt" << QByteArray("MZ 12 linhas\r\n") << true;
    QTest::newRow("beside hidden programs") << ".local/Lumivarta/a.log" << QByteArray() << true;
    QTest::newRow("hidden below them") << ".local/Lumivarta/.a" << QByteArray() << false;
    const QString programs = ".local/Lumivarta/";
    QTest::newRow("settings") << programs + "conexoes.ini" << QByteArray() << false;
    QTest::newRow("a marker") << programs + "EmailSilence.txt" << QByteArray() << false;
    QTest::newRow("a table") << programs + "TABLES/a.db" << QByteArray() << false;
    QTest::newRow("a note of a delivery") << programs + "TEMP/ENVIOS/a.txt" << QByteArray() << false;
    QTest::newRow("in a folder of one's own there") << programs + "remessas/a.csv" << QByteArray() << true;
    QTest::newRow("in one below TEMP") << programs + "TEMP/remessas/a.csv" << QByteArray() << true;
    QTest::newRow("a log in TEMP") << programs + "temp/a.txt" << QByteArray() << true;
    QTest::newRow("typed data") << programs + "TEMP/DIGITADO_DIRTEMP01.txt" << QByteArray() << false;
    QTest::newRow("a log named like TEMP") << programs + "temp_carga.log" << QByteArray() << true;
    QTest::newRow("a log beside the notes") << programs + "TEMP/envios.log" << QByteArray() << true;
    QTest::newRow("an open project") << programs + "TEMP/DIRTEMP01/script.log" << QByteArray() << false;
    QTest::newRow("hidden") << ".bashrc" << QByteArray() << false;
    QTest::newRow("hidden folder") << ".ssh/authorized_keys" << QByteArray() << false;
    QTest::newRow("shell script") << "a.log" << QByteArray("#!/bin/sh\n") << false;
    QTest::newRow("program") << "a.log"
                             << QByteArray("\x7F"
                                           "ELF\2\1")
                             << false;
    QTest::newRow("a project") << "a.lvd" << QByteArray("PK\3\4\x14\0\0\x08", 8) << false;
    QTest::newRow("a picture") << "a.bmp" << QByteArray("BM\x46\0\0\0\0\0", 8) << false;
    QTest::newRow("for a printer") << "a.prn" << QByteArray("BM\x0F\x1BM\x0C") << true;
    QTest::newRow("Windows program") << "a.log" << QByteArray("MZ\x90\0\3\0\0\0", 8) << false;
}

void FilesTest::logsOfStrangers()
{
    QFETCH(QString, name);
    QFETCH(QByteArray, content);
    setProgramFolder(at(".local/Lumivarta"));
    for (const char *made : {"TEMP/ENVIOS", "TABLES"})
        QVERIFY(QDir().mkpath(at(".local/Lumivarta/") + made));
    QVERIFY(content.isEmpty() || replaceFile(at(name), content));
    QTEST(mayBeLog(at(name)), "allowed");
}

void FilesTest::errorLog()
{
    QVERIFY(WriteErrorLog("a.lvr", "FTP:joao:segredo@host não responde"));
    QVERIFY(!readFile(at("lvrun.log"))->contains("segredo"));
    QVERIFY(QFile::remove(at("lvrun.log")));
    QVERIFY(WriteErrorLog("C:\\pasta\\" + QString(30, 'n'), QString(54, 'm') + " o motivo\nna página 2"));
    const QStringList lines = linesOf(fromAnsi(*readFile(at("lvrun.log"))));
    QCOMPARE(lines.size(), 4); // the rest is an entry of its own
    QVERIFY(lines[0].contains(": <") && lines[0].endsWith(">"));
    QCOMPARE(lines[2], lines[0]);
    QCOMPARE(lines[3], QString(25, ' ') + "o motivo na página 2");
    QCOMPARE(lines[1], QString(25, ' ') + QString(54, 'm'));

    QVERIFY(toldErrors().last().endsWith("m o motivo\nna página 2"));

    const auto held = LockFile::take(at("lvrun.log"));
    QVERIFY(!appendLocked(at("lvrun.log"), "x", true, 50)); // gives up instead of waiting for ever
}

void FilesTest::secrets()
{
    QCOMPARE(maskSecrets("FTP:joao:segredo@host/dados"), QStringLiteral("FTP:joao:***@host/dados"));
    QCOMPARE(maskSecrets("ftp://joao:segredo@host"), QStringLiteral("ftp://joao:***@host"));
    QCOMPARE(maskSecrets("/dados/SFTP:/joao:segredo@host"), QStringLiteral("/dados/SFTP:/joao:***@host"));
    QCOMPARE(maskSecrets("UID=sa;PWD=abc;X=1"), QStringLiteral("UID=sa;PWD=***;X=1"));
    QCOMPARE(maskSecrets("-TFTP://ana@x.com:minha s/e:n@ha@host:21/a"),
             QStringLiteral("-TFTP://ana@x.com:***@host:21/a"));
    QCOMPARE(maskSecrets("MAILTO:smtp:ana|s3|n ha|S:25:Loja"), QStringLiteral("MAILTO:smtp:ana|***|S:25:Loja"));
    QCOMPARE(maskSecrets("-ASENHA=minha senha,MES=3"), QStringLiteral("-ASENHA=***,MES=3"));
    QCOMPARE(maskSecrets("host=h password='a b' dbname=x"), QStringLiteral("host=h password=*** dbname=x"));
    QCOMPARE(maskSecrets("Erro na linha 3: campo"), QStringLiteral("Erro na linha 3: campo"));
}

void FilesTest::settings()
{
    QCOMPARE(Settings::text("Design/Recent_0", "none"), QStringLiteral("none"));
    Settings::setText("Design/Recent_0", "C:\\Fáturas, 2ª via\\a.lvd");
    QCOMPARE(Settings::text("Design/Recent_0"), QStringLiteral("C:\\Fáturas, 2ª via\\a.lvd"));
    Settings::remove("Design/Recent_0");
    QVERIFY(!Settings::contains("Design/Recent_0"));
}

void FilesTest::programs()
{
    QVERIFY(replaceFile(at("lv_email"), "#!/bin/sh\nprintf '%s|' \"$@\"\nexit 3\n"));
    QFile::setPermissions(at("lv_email"), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    const auto end = runProgram(findProgram("LV_EMAIL.exe"), {"a b", "$HOME;x"});
    QVERIFY(end);
    QCOMPARE(end->exitCode, 3);
    QCOMPARE(end->output, QByteArray("a b|$HOME;x|"));
    QVERIFY(!runProgram(at("missing"), {}));
    QVERIFY(!runProgram("sleep", {"5"}, {}, 50));
    const auto id = startProgram(QStandardPaths::findExecutable("sleep"), {"0.2"});
    QVERIFY(id && isRunning(*id));
}

void FilesTest::archives()
{
    const QByteArray large(3000000, 'a');
    const std::vector<ArchiveEntry> entries{{"Page.db", "dados"}, {"Ação.txt", large}, {"aberto.txt", "x", false}};
    QVERIFY(Archive::write(at("p.lvd"), entries, "QMB"));
    const auto archive = Archive::open(at("p.lvd"), "QMB");
    QVERIFY(archive);
    QCOMPARE(archive->names(), QStringList({"Page.db", "Ação.txt", "aberto.txt"}));
    QCOMPARE(*archive->read("PAGE.DB"), QByteArray("dados"));
    QVERIFY(QDir().mkpath(at("out")));
    QVERIFY(archive->extractAll(at("out")));
    QCOMPARE(*readFile(at("out/Ação.txt")), large);

    const auto wrong = Archive::open(at("p.lvd"), "KRV");
    QVERIFY(wrong && !wrong->read("Page.db"));
    QCOMPARE(*wrong->read("aberto.txt"), QByteArray("x"));

    // Written as a stream: what the head of an entry can't know yet stands behind its content.
    QVERIFY(replaceFile(
        at("s.lvd"),
        QByteArray::fromBase64(
            "UEsDBBQACAAAAAAAIQAAAAAABQAAAAAAAAAFAAAAYS50eHRkYWRvc1BLBwjkgr1NBQAAAAUAAABQSwECFAMUAAgAAAAAACEA5IK9TQUA"
            "AAAFAAAABQAAAAAAAAAAAAAAgAEAAAAAYS50eHRQSwUGAAAAAAEAAQAzAAAAOAAAAAAA")));
    const auto stream = Archive::open(at("s.lvd"), {});
    QVERIFY(stream);
    QCOMPARE(*stream->read("a.txt"), QByteArray("dados"));

    // Another zip program reads it with the password.
    const auto other = runProgram("unzip", {"-P", "QMB", "-p", at("p.lvd"), "Page.db"});
    QVERIFY(other);
    QCOMPARE(other->output, QByteArray("dados"));

    // Entries from files; a writing that is given up leaves the old archive.
    const std::vector<ArchiveEntry> files{{"a.txt", "dados"}, {.name = "b.txt", .file = at("out/Ação.txt")}};
    QVERIFY(Archive::write(at("p.lvd"), files, "QMB"));
    QCOMPARE(*Archive::open(at("p.lvd"), "QMB")->read("b.txt"), large);
    const QByteArray before = *readFile(at("p.lvd"));
    QVERIFY(!Archive::write(at("p.lvd"), files, "QMB", [](double) { return false; }));
    QVERIFY(!Archive::write(at("p.lvd"), {{.name = "c.txt", .file = at("falta.txt")}}, "QMB"));
    QCOMPARE(*readFile(at("p.lvd")), before);
}

void FilesTest::hostileArchives()
{
    for (const char *name : {"../fora.txt", "/etc/fora.txt", "sub/fora.txt", "..\\fora.txt"}) {
        QFile::remove(at("h.lvd"));
        zip_t *zip = zip_open(QFile::encodeName(at("h.lvd")).constData(), ZIP_CREATE, nullptr);
        zip_file_add(zip, name, zip_source_buffer(zip, "x", 1, 0), ZIP_FL_ENC_UTF_8);
        QCOMPARE(zip_close(zip), 0);
        QVERIFY2(!Archive::open(at("h.lvd"), {}), name);
    }
    QVERIFY(Archive::write(at("p.lvd"), {{"Page.db", QByteArray(5000, 'd')}}, "QMB"));
    const QByteArray whole = *readFile(at("p.lvd"));
    QVERIFY(replaceFile(at("p.lvd"), whole.first(whole.size() / 2)));
    QVERIFY(!Archive::open(at("p.lvd"), "QMB"));
    QVERIFY(!Archive::open(at("missing.lvd"), "QMB"));
}

QTEST_GUILESS_MAIN(FilesTest)
#include "files_test.moc"
