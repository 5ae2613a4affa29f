#include "folders.h"
#include "host/lvr.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text.h"
#include "store/projecttext.h"

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include <csignal>
#include <sys/stat.h>

// Runs that other programs drive: in steps, in a queue, or with a file that only passes through to a printer.
class DrivenRunsTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void cleanupTestCase();
    void init();

    void steps();
    void stepsStartAsAsked();
    void statusOfOneRun();
    void stepsEndWithTheirProgram();
    void stepsOfOwnFiles();
    void queueOfPreviews();
    void passThrough_data();
    void passThrough();
    void passThroughIsRefused_data();
    void passThroughIsRefused();

private:
    QString at(const QString &name) const { return home.filePath(name); }
    QString log() const
    {
        const auto text = readFile(at("lvrun.log"));
        return text ? fromAnsi(*text) : QString();
    }
    QString textOf(const QString &pdf) const
    {
        const auto text = runProgram("pdftotext", {"-enc", "UTF-8", at(pdf), "-"});
        return text ? QString::fromUtf8(text->output) : QString();
    }
    void writeData(const QString &file, const QString &customer, int documents = 1)
    {
        const QString text = "@BEGIN_PAGE NOTA|" + customer + "|segredo1|12.50|@END_PAGE|";
        QVERIFY(replaceFile(at(file), toAnsi(QString(text).replace("|", "\r\n").repeated(documents))));
    }
    QStringList workFolders() const { return QDir(at("TEMP")).entryList({"DIRTEMP??"}, QDir::Dirs); }
    int lvrun(const QStringList &arguments) const
    {
        const auto end = runProgram(program, arguments, home.path());
        return end ? end->exitCode : -1;
    }

    QTemporaryDir home;
    const QString program = BUILD_FOLDER "/bin/lvrun";
};

void DrivenRunsTest::initTestCase()
{
    setProgramFolder(home.path());
    qputenv("LUMIVARTA_HOME", QFile::encodeName(home.path()));
    qunsetenv("DISPLAY");
    qunsetenv("WAYLAND_DISPLAY");
    QVERIFY(QFile::link(BUILD_FOLDER "/bin/TABLES", at("TABLES")));
    const auto packed = packProjectText(SOURCE_FOLDER "/tests/programs/nota", at("nota.lvr"));
    QVERIFY2(packed, packed ? "" : qPrintable(packed.error().text));
    (void)runProgram("bash", {SOURCE_FOLDER "/tests/support/cups.sh", "start", at("cups")});
    qputenv("CUPS_SERVER", QFile::encodeName(at("cups/cups.sock")));
}

void DrivenRunsTest::cleanupTestCase()
{
    (void)runProgram("bash", {SOURCE_FOLDER "/tests/support/cups.sh", "stop", at("cups")});
}

void DrivenRunsTest::init()
{
    QFile::remove(at("lvrun.log"));
    QFile::remove(at("pdffiles.inc"));
}

void DrivenRunsTest::steps()
{
    TLvR run;
    run.LVProjeto = at("nota.lvr");
    run.LVTipoCmd = TLvR::cexport;
    run.LVTipoExportacao = TLvR::PDF;
    run.StepMode = true;
    const auto next = [&](const QString &customer) {
        writeData(customer + ".txt", customer);
        run.LVDatafile = at(customer + ".txt");
        run.LVArquivoExportacao = at(customer + ".pdf");
        return run.StepActive ? run.Step() : run.Execute();
    };
    QVERIFY2(next("Ana"), qPrintable(log()));
    const qint64 runtime = run.ProcessId;
    QVERIFY(next("Rui"));
    QCOMPARE(run.LVStatus, 0);
    for (const QString customer : {"Ana", "Rui"})
        QVERIFY2(textOf(customer + ".pdf").contains(customer), qPrintable(log()));

    // What can't be done is in the log, and the next step finds the runtime as it was.
    QVERIFY(replaceFile(at("Eva.txt"), "@BEGIN_PAGE FALTA\r\n"));
    run.LVDatafile = at("Eva.txt");
    QVERIFY(run.Step());
    QCOMPARE(run.LVStatus, 1);
    QVERIFY(textOf("Rui.pdf").contains("Rui")); // what was there is not replaced by the reason
    QVERIFY2(log().contains("Arquivo de Dados inconsistente"), qPrintable(log()));
    QVERIFY(run.SendStep(run.StepFile()));
    QVERIFY(replaceFile(run.StepFile(), readFile(run.StepFile())->replace("\r\n0\r\n0\r\n", "\r\nx\r\n0\r\n")));
    QVERIFY(waitFor(10000, [&] { return !QFile::exists(run.StepFile()); }));
    QVERIFY2(log().contains("linha 9: x"), qPrintable(log()));

    QVERIFY(next("Leo"));
    QCOMPARE(run.LVStatus, 0);
    QCOMPARE(run.ProcessId, runtime);
    QVERIFY(textOf("Leo.pdf").contains("Leo"));
    QCOMPARE(workFolders().size(), 1);
    QVERIFY(run.SendClose());
    QVERIFY(waitFor(10000, [&] { return !isRunning(runtime); }));
    QCOMPARE(workFolders(), QStringList());
    QVERIFY(!run.Step());

    // A runtime that is killed is missed, and the next run starts another one.
    QVERIFY(next("Ivo"));
    ::kill(pid_t(run.ProcessId), SIGKILL);
    QVERIFY(!next("Ivo") && run.LVStatus == 1);
    QVERIFY(!run.SendClose());
    QVERIFY(next("Ivo") && run.LVStatus == 0);
}

// Nothing of a step but what it asks for reaches the next one: here the key that "email.txt" gives to its pages.
void DrivenRunsTest::stepsStartAsAsked()
{
    QDir().mkpath(at("carta"));
    QVERIFY(replaceFile(at("carta/project.txt"),
                        "project C\npage P\nfield NOME String 9\nfield V Float 8.2\nEdit 9,9 99x20 V"));
    QVERIFY(packProjectText(at("carta"), at("carta.lvr")));
    TLvR run;
    run.LVProjeto = at("carta.lvr");
    run.LVTipoCmd = TLvR::cexport;
    run.LVTipoExportacao = TLvR::PDF;
    run.LVArquivoExportacao = at("carta.pdf");
    run.StepMode = true;
    for (const QString file : {"outro.txt", "email.txt", "outro.txt"}) {
        init();
        QVERIFY(replaceFile(at(file), "@BEGIN_PAGE P\r\nAna\r\nx\r\n@END_PAGE\r\n"));
        run.LVDatafile = at(file);
        QVERIFY(run.StepActive ? run.Step() : run.Execute());
        QCOMPARE(run.LVStatus, 2);
        QVERIFY2(log().contains(file == "email.txt" ? "Página 1 (Ana): " : "Página 1: "), qPrintable(log()));
    }
}

// A program that waits for a single run learns of its end too.
void DrivenRunsTest::statusOfOneRun()
{
    TLvR run;
    run.LVProjeto = at("nota.lvr");
    run.LVDatafile = at("um.txt");
    run.LVTipoCmd = TLvR::cexport;
    run.LVTipoExportacao = TLvR::PDF;
    run.LVQuiet = run.LVModal = true;
    writeData("um.txt", "Ana");
    run.LVArquivoExportacao = at("um.pdf");
    QVERIFY(run.Execute() && run.LVStatus == 0);
    run.LVArquivoExportacao = at("falta/um.pdf");
    QVERIFY(run.Execute() && run.LVStatus == 1);
    run.LVModal = false;
    QVERIFY(run.Execute() && run.LVStatus == -1);
    QVERIFY(waitFor(10000, [&] { return !isRunning(run.ProcessId); }));
    QVERIFY(QDir(at("TEMP/WDIRTEMP")).entryList({"*.status"}).isEmpty());
}

// A program of somebody else's is killed between its steps: nobody would ever end its runtime.
void DrivenRunsTest::stepsEndWithTheirProgram()
{
    QStringList arguments{at("nota.lvr"), home.path()};
    for (int i = 0; i < 20; ++i) {
        const QString name = QString("passo%1").arg(i);
        writeData(name + ".txt", name);
        arguments += at(name + ".txt");
    }
    for (const bool isKilled : {false, true}) {
        QProcess client;
        client.start(BUILD_FOLDER "/bin/lvrclient", arguments);
        QByteArray told;
        QVERIFY(waitFor(60000, [&] {
            told += client.readAllStandardOutput();
            if (isKilled && told.count('\n') == 3)
                client.kill();
            return client.state() == QProcess::NotRunning;
        }));
        told += client.readAllStandardOutput();
        const qint64 runtime = told.left(told.indexOf(' ')).toLongLong();
        QVERIFY2(runtime > 0 && !told.contains("failed"), told.constData());
        if (!isKilled) {
            QCOMPARE(told.count("done"), 20);
            for (int i = 0; i < 20; ++i)
                QVERIFY(textOf(QString("passo%1.pdf").arg(i)).contains(QString("passo%1").arg(i)));
        }
        QVERIFY(waitFor(10000, [&] { return !isRunning(runtime); }));
        QCOMPARE(workFolders(), QStringList());
    }
}

// Programs that write the files themselves need not stay.
void DrivenRunsTest::stepsOfOwnFiles()
{
    QVERIFY(replaceFile(at("pedido.cnf"), "manual = S\r\nsilence = S\r\n"));
    QProcess runtime;
    runtime.start(program, {"EXPORT", "-P" + at("nota.lvr"), "-C" + at("pedido.cnf")});
    QVERIFY(waitFor(30000, [&] { return !workFolders().isEmpty() && !QFile::exists(at("pedido.cnf")); }));
    QVERIFY(!runtime.waitForFinished(2000));
    const QString step = at(QString::number(runtime.processId()) + ".res");
    const auto jobs = [this] { return filesIn(at("cups/jobs"), "*.pdf"); };
    const qsizetype before = jobs().size();
    const QStringList offsets{"0", "0"}, none; // which older programs don't send
    for (const QStringList &form : {offsets, none}) {
        const QString customer = form.isEmpty() ? "Bia" : "Ana";
        writeData("dados.txt", customer);
        QFile file(step); // written bit by bit
        QVERIFY(file.open(QIODevice::WriteOnly));
        for (const QString &line : QStringList{"step", "print", at("dados.txt"), "Laser", "", "0", "TRUE", "TRUE", "0",
                                               "0", "3", "", "96", "0", "", "", "FLASE", "FLASE"} +
                                       form + QStringList{""}) {
            QVERIFY(file.write(toAnsi(line) + "\r\n") > 0 && file.flush());
            QTest::qWait(15);
        }
        file.close();
        QVERIFY(waitFor(10000, [&] { return !QFile::exists(step); }));
        const qsizetype printed = before + (form.isEmpty() ? 2 : 1);
        QVERIFY2(waitFor(10000, [&] { return jobs().size() >= printed; }), qPrintable(log()));
        QCOMPARE(jobs().size(), printed);
        QVERIFY(textOf("cups/jobs/" + jobs().last()).contains(customer));
    }
    QVERIFY(replaceFile(at("fim"), "close"));
    if (::geteuid() == 0) { // a colleague's order counts, but not in a folder like /tmp
        const QByteArray folder = QFile::encodeName(home.path());
        QCOMPARE(::chown(QFile::encodeName(at("fim")).constData(), 54321, 54321), 0);
        QVERIFY(::chmod(folder.constData(), 01777) == 0 && QFile::rename(at("fim"), step));
        QVERIFY(!runtime.waitForFinished(1000));
        QCOMPARE(::chmod(folder.constData(), 0700), 0);
    } else {
        QVERIFY(QFile::rename(at("fim"), step));
    }
    QVERIFY(runtime.waitForFinished(10000));
    QVERIFY(!QFile::exists(step));
    QCOMPARE(runtime.exitCode(), 0);

    QVERIFY(replaceFile(at("pedido.cnf"), "manual = S\r\nsilence = S\r\n"));
    runtime.start(program, {"EXPORT", "-P" + at("nota.lvr"), "-C" + at("pedido.cnf")});
    QVERIFY(runtime.waitForStarted());
    QVERIFY(replaceFile(at(QString::number(runtime.processId()) + ".res"), "step\r\nexport\r\n")); // and no more
    QVERIFY(runtime.waitForFinished(10000));
    QCOMPARE(runtime.exitCode(), 1);
}

void DrivenRunsTest::queueOfPreviews()
{
    QVERIFY(replaceFile(at("pdffiles.inc"), ""));
    writeData("muitos.txt", "Ana", 1000);
    constexpr int Count = 6, Killed = 1;
    QProcess runs[Count];
    for (int i = 0; i < Count; ++i) {
        runs[i].setWorkingDirectory(home.path());
        runs[i].start(program, {"PREVIEW", "-Pnota.lvr", "-Dmuitos.txt", QString("-Tfila%1.pdf").arg(i), "-YS"});
    }
    const QString queue = at("TEMP/WDIRTEMP");
    qsizetype most = 0;
    QVERIFY(waitFor(120000, [&] {
        if (filesIn(queue, "LV_*.TMP").size() >= 2 && runs[Killed].state() == QProcess::Running)
            runs[Killed].kill();
        most = qMax(most, filesIn(queue, "LV_*.RUN").size());
        return std::ranges::all_of(runs, [](const QProcess &run) { return run.state() == QProcess::NotRunning; });
    }));
    QCOMPARE(most, 1);
    for (int i = 0; i < Count; ++i) {
        const auto pages = runProgram("qpdf", {"--show-npages", at(QString("fila%1.pdf").arg(i))});
        if (i != Killed)
            QCOMPARE(pages->output.trimmed(), QByteArray("2000"));
    }
    QCOMPARE(filesIn(queue, "LV_*.RUN") + filesIn(queue, "LV_*.TMP"), QStringList());
}

void DrivenRunsTest::passThrough_data()
{
    QTest::addColumn<QByteArray>("data");
    QByteArray all;
    for (int i = 0; i < 100000; ++i) // several blocks
        all += char(i * 7 + i / 256);
    QTest::newRow("every byte") << all;
    QTest::newRow("a single one") << QByteArray("\x1A");
}

void DrivenRunsTest::passThrough()
{
    QFETCH(QByteArray, data);
    QVERIFY(replaceFile(at("bruto.prn"), "@COMMAND@ BYPASS -WLASER -KS\r\n" + data));
    const qsizetype before = filesIn(at("cups/jobs"), "*.pdf").size();
    QVERIFY2(lvrun({"bruto.prn"}) == 0, qPrintable(log()));
    QVERIFY(waitFor(30000, [&] { return filesIn(at("cups/jobs"), "*.pdf").size() > before; }));
    const QStringList jobs = filesIn(at("cups/jobs"), "*.pdf");
    QVERIFY(*readFile(at("cups/jobs/" + jobs.last())) == data);
    QVERIFY(!QFile::exists(at("bruto.prn")));
}

void DrivenRunsTest::passThroughIsRefused_data()
{
    QTest::addColumn<QByteArray>("command");
    QTest::addColumn<QString>("told");
    QTest::newRow("unknown printer") << QByteArray("BYPASS -WNenhuma") << "A impressora Nenhuma nao esta instalada";
    QTest::newRow("bytes are no PDF") << QByteArray("BYPASS \"-WLumivarta PDF\"") << "nao esta instalada";
    QTest::newRow("nobody to choose the printer") << QByteArray("BYPASS") << "-WImpressora";
    QTest::newRow("nobody to see the dialog") << QByteArray("WINDOWS -WLaser") << "WINDOWS";
}

void DrivenRunsTest::passThroughIsRefused()
{
    QFETCH(QByteArray, command);
    QFETCH(QString, told);
    QVERIFY(replaceFile(at("bruto.prn"), "@COMMAND@ " + command + " -KS\r\nabc"));
    QCOMPARE(lvrun({"bruto.prn", "-YS"}), 1);
    QVERIFY2(log().contains(told), qPrintable(log()));
    QVERIFY(QFile::exists(at("bruto.prn")));
}

QTEST_GUILESS_MAIN(DrivenRunsTest)
#include "drivenruns_test.moc"
