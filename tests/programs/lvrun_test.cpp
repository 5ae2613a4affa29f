#include "folders.h"
#include "platform/files.h"
#include "platform/lockfile.h"
#include "platform/paths.h"
#include "platform/picture.h"
#include "platform/processes.h"
#include "platform/text.h"
#include "store/projecttext.h"

#include <QDir>
#include <QDirIterator>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>

#include <csignal>
#include <filesystem>

// The runtime as its users start it: a command line in, files, a log and an exit status out.
class LvrunTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void cleanupTestCase();
    void init();

    void exports_data();
    void exports();
    void split();
    void pictures();
    void pagesThatFail();
    void earlierRunThatFailed();
    void dataFileIsCopiedByteForByte();
    void dataFileOfAnotherRun();
    void protectedPdf_data();
    void protectedPdf();
    void preview();
    void lostDisplay();
    void failsBeforeItBegins();
    void otherWaysToAsk();
    void dataOfAStranger_data();
    void dataOfAStranger();
    void encodings();
    void convertedData();
    void dataFileByFtp();
    void logs();
    void refusals_data();
    void refusals();
    void fullDisk();
    void killedInTheMiddle();
    void twoAtOnce();
    void printing();
    void runsAtOnePrinter();
    void fullQueue();
    void serviceRestarts_data();
    void serviceRestarts();
    void printedOnce();
    void stoppedPrintGoesOn();
    void printingEndedFromOutside();

private:
    struct Outcome
    {
        int status;
        QString log;
    };
    QString at(const QString &name) const { return home.filePath(name); }
    Outcome lvrun(const QStringList &asked, const QString &before = {})
    {
        const QStringList arguments = asked + QStringList{"-YS"};
        QFile::remove(at("lvrun.log"));
        // A shell only for what has to be set before the program starts.
        const auto end =
            before.isEmpty()
                ? runProgram(program, arguments, home.path())
                : runProgram("bash", QStringList{"-c", before + " exec \"$0\" \"$@\"", program} + arguments,
                             home.path());
        const auto log = readFile(at("lvrun.log"));
        return {end ? end->exitCode : -1,
                (end ? QString::fromUtf8(end->output) : end.error().text) + (log ? fromAnsi(*log) : QString())};
    }
    QString textOf(const QString &pdf, int page = 0) const
    {
        QStringList arguments{"-layout", "-enc", "UTF-8"};
        if (page > 0)
            arguments += {"-f", QString::number(page), "-l", QString::number(page)};
        const auto text = runProgram("pdftotext", arguments + QStringList{pdf, "-"});
        return text ? QString::fromUtf8(text->output) : QString();
    }
    int pagesOf(const QString &pdf) const
    {
        const auto pages = runProgram("qpdf", {"--show-npages", pdf});
        return pages ? pages->output.trimmed().toInt() : -1;
    }
    void writeData(const QStringList &customers, const QString &account = "1")
    {
        QString text;
        for (const QString &customer : customers)
            text += "@BEGIN_PAGE NOTA|" + customer + "|segredo1|12.50|@END_PAGE|@BEGIN_PAGE ANEXO|" + account +
                    "|@END_PAGE|";
        QVERIFY(replaceFile(at("dados.txt"), toAnsi(text.replace('|', "\r\n"))));
    }
    bool isLogged(const QString &text) const
    {
        const auto log = readFile(at("lvrun.log"));
        return log && fromAnsi(*log).contains(text);
    }
    // The first test that prints starts the service for all of them.
    void startPrinting() const
    {
        if (!QFile::exists(at("cups/pid")))
            QVERIFY(runProgram("bash", {SOURCE_FOLDER "/tests/support/cups.sh", "start", at("cups")}));
        qputenv("CUPS_SERVER", QFile::encodeName(at("cups/cups.sock")));
    }

    QTemporaryDir home;
    const QString program = BUILD_FOLDER "/bin/lvrun";
};

void LvrunTest::initTestCase()
{
    setProgramFolder(home.path());
    qputenv("LUMIVARTA_HOME", QFile::encodeName(home.path()));
    QVERIFY(QFile::link(BUILD_FOLDER "/bin/TABLES", at("TABLES")));
    const auto packed = packProjectText(SOURCE_FOLDER "/tests/programs/nota", at("nota.lvr"));
    QVERIFY2(packed, packed ? "" : qPrintable(packed.error().text));
}

void LvrunTest::cleanupTestCase()
{
    (void)runProgram("bash", {SOURCE_FOLDER "/tests/support/cups.sh", "stop", at("cups")});
}

void LvrunTest::init()
{
    for (const QString &name : filesIn(home.path(), "saida*"))
        QFile::remove(at(name));
    writeData({"João", "Ana"});
}

// Each customer has six pages in the index: the note twice, the annex once.
void LvrunTest::exports_data()
{
    QTest::addColumn<QStringList>("more");
    QTest::addColumn<int>("pages");
    QTest::newRow("all") << QStringList{} << 6;
    QTest::newRow("range") << QStringList{"-I2", "-J4"} << 3;
    QTest::newRow("odd pages") << QStringList{"-EN"} << 3;
    QTest::newRow("range beyond the end") << QStringList{"-I5", "-J99"} << 2;
    QTest::newRow("letters without a value") << QStringList{"-I", "-W", "-H"} << 6;
    QTest::newRow("checked values") << QStringList{"-VS"} << 6;
}

void LvrunTest::exports()
{
    QFETCH(QStringList, more);
    QFETCH(int, pages);
    const Outcome run = lvrun(QStringList{"export", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf"} + more);
    QVERIFY2(run.status == 0, qPrintable(run.log));
    QCOMPARE(pagesOf(at("saida.pdf")), pages);
    if (pages == 6) {
        QVERIFY(textOf(at("saida.pdf"), 1).contains("João"));
        QVERIFY(textOf(at("saida.pdf"), 2).contains("Segunda via"));
        const auto sizes = runProgram("pdfinfo", {"-f", "3", "-l", "3", at("saida.pdf")});
        QVERIFY(sizes && sizes->output.contains("841.89 x 595.2"));
    }
    QCOMPARE(QDir(at("TEMP")).entryList({"*DIRTEMP??"}, QDir::Dirs), QStringList()); // no work folder is left
}

void LvrunTest::split()
{
    const QStringList asked{"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-SP4"};
    Outcome run = lvrun(asked);
    QVERIFY2(run.status == 0, qPrintable(run.log));
    QCOMPARE(filesIn(home.path(), "saida*"), QStringList({"saida_0001.pdf", "saida_0002.pdf"}));
    QCOMPARE(pagesOf(at("saida_0001.pdf")), 4);
    QCOMPARE(pagesOf(at("saida_0002.pdf")), 2);

    // Whoever opens the first file with his password would read another customer's page.
    init();
    writeData({"Bia", "Ana"});
    run = lvrun(asked + QStringList{"-R[CLIENTE]"});
    QVERIFY2(run.status == 1 && run.log.contains("as páginas 1 a 4, de um só arquivo"), qPrintable(run.log));
    QCOMPARE(filesIn(home.path(), "saida*"), QStringList("saida_0002.pdf"));
    writeData({"Ana", "Ana"});
    QCOMPARE(lvrun(asked + QStringList{"-R[CLIENTE]"}).status, 0);
}

void LvrunTest::pictures()
{
    const QStringList asked{"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-Timagem.x", "-R144", "-I2", "-J3"};
    QVERIFY(lvrun(asked + QStringList{"-X1"}).status == 0);
    const Outcome run = lvrun(asked + QStringList{"-X2", "-L1"});
    QVERIFY2(run.status == 0, qPrintable(run.log));
    QCOMPARE(filesIn(home.path(), "imagem*"),
             QStringList({"imagem_2.bmp", "imagem_2.gif", "imagem_3.bmp", "imagem_3.gif", "imagem_exports.log"}));
    QStringList list;
    for (const char *name : {"imagem_2", "imagem_3"}) {
        const QImage colours(at(name + QString(".bmp")));
        const QImage mono = Picture::fromFile(at(name + QString(".gif")))->image();
        QCOMPARE(mono.size(), colours.size());
        QCOMPARE(mono, mono.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither).convertToFormat(mono.format()));
        QVERIFY(colours.width() > 1000 && colours != QImage(colours.size(), colours.format()));
        list += QStringLiteral("%1,%2,%3").arg(at(name + QString(".gif"))).arg(mono.width()).arg(mono.height());
    }
    QCOMPARE(linesOf(fromAnsi(*readFile(at("imagem_exports.log")))), list);
    QCOMPARE(lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-Tfalta/imagem", "-X2"}).status, 1);
}

// The status tells whether pages are missing, or only an expression's result; the log names them.
void LvrunTest::pagesThatFail()
{
    const QStringList asked{"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf"};
    writeData({"Ana"}, "0");
    Outcome run = lvrun(asked);
    QCOMPARE(run.status, 2);
    for (const char *fault :
         {"Página 3: Erro na expressão \"Expression1\"", "Página 3: Erro na expressão \"Expression2\""})
        QVERIFY2(run.log.contains(fault), qPrintable(run.log));
    QVERIFY(textOf(at("saida.pdf"), 3).contains("<\?\?\?>"));
    const QByteArray data = *readFile(at("dados.txt"));
    run = lvrun(asked + QStringList{"-KS"}); // the form may be at fault
    const QStringList aside = filesIn(at("ANT"), "*-dados.txt");
    QVERIFY(!QFile::exists(at("dados.txt")) && aside.size() == 1);
    QVERIFY2(run.status == 2 && run.log.contains(at("ANT/" + aside[0])), qPrintable(run.log));
    QCOMPARE(*readFile(at("ANT/" + aside[0])), data);

    // Programs may leave out the last lines, so they are told only when somebody checks.
    QVERIFY(replaceFile(at("dados.txt"), "@BEGIN_PAGE NOTA\r\nAna\r\n@END_PAGE\r\n"));
    run = lvrun(asked + QStringList{"-KS", "-VS"});
    QVERIFY2(run.status == 0 && run.log.contains("Página 1 (Ana): Faltam linhas"), qPrintable(run.log));

    writeData({"Ana|um valor a mais"}, "0");
    run = lvrun(asked + QStringList{"-KS"});
    QCOMPARE(run.status, 1);
    const QString surplus = "Arquivo de Dados Inconsistente, linha 5: Quantidade de Linhas maior que o esperado";
    QVERIFY2(run.log.contains("Páginas 1 a 2 (Ana): " + surplus), qPrintable(run.log));
    QCOMPARE(pagesOf(at("saida.pdf")), 3);
    QVERIFY(textOf(at("saida.pdf"), 2).contains(surplus));
    // Digits that were cut off come again from a wider box.
    QVERIFY(QDir().mkpath(at("estreito")));
    QVERIFY(replaceFile(at("estreito/project.txt"),
                        "project E\npage P\nfield V Float 12.2\n    EDITMASK = 9,99\nEdit 20,20 40x16 V\n"));
    QVERIFY(packProjectText(at("estreito"), at("estreito.lvr")));
    QVERIFY(replaceFile(at("dados.txt"), "@BEGIN_PAGE P\r\n12345678.50\r\n@END_PAGE\r\n"));
    QCOMPARE(lvrun({"EXPORT", "-Pestreito.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-KS"}).status, 2);
    QCOMPARE(filesIn(at("ANT"), "*-dados.txt").size(), 3);
    QVERIFY(QDir(at("ANT")).removeRecursively());

    writeData({"Ana"});
}

// The last of several runs has -KS, and finds that an earlier one has failed.
void LvrunTest::earlierRunThatFailed()
{
    const QStringList invoices{"EXPORT", "-Pnota.lvr", "-X3"}, labels{"PRINT", "-Pnota.lvr", "-Fsaida.pdf", "-KS"};
    for (const bool fails : {false, true}) {
        writeData({"Ana"});
        QCOMPARE(lvrun(invoices + QStringList{"-Ddados.txt", fails ? "-Tfalta/saida" : "-Tsaida"}).status, int(fails));
        QCOMPARE(lvrun(labels + QStringList{"-Ddados.txt"}).status, 0);
        QVERIFY(!QFile::exists(at("dados.txt")));
        QCOMPARE(filesIn(at("ANT"), "*-dados.txt").size(), qsizetype(fails));
    }
    const QString aside = "-DANT/" + filesIn(at("ANT"), "*-dados.txt")[0];
    QCOMPARE(lvrun(invoices + QStringList{aside, "-Tsaida", "-KS"}).status, 0);
    QVERIFY(!QFile::exists(at("ANT")));
    writeData({"Ana"});
}

void LvrunTest::dataFileIsCopiedByteForByte()
{
    QVERIFY(lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X0", "-Tsaida"}).status == 0);
    QCOMPARE(*readFile(at("saida.txt")), *readFile(at("dados.txt")));
    QVERIFY(lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X0", "-Tsaida.txt", "-I4", "-J5"}).status == 0);
    const QByteArray ana("@BEGIN_PAGE NOTA\r\nAna\r\nsegredo1\r\n12.50\r\n@END_PAGE\r\n");
    QCOMPARE(*readFile(at("saida.txt")), ana);
    QVERIFY(lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X0", "-Tsaida.txt", "-I5", "-J5"}).status == 0);
    QCOMPARE(*readFile(at("saida.txt")), ana); // a copy has the data of its page
}

// The next data may come while a run with -KS is at work.
void LvrunTest::dataFileOfAnotherRun()
{
    const QByteArray next = *readFile(at("dados.txt"));
    writeData(QStringList(5000, "Ana"));
    QProcess run;
    run.setWorkingDirectory(home.path());
    run.start(program, {"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-KS", "-Q7", "-YS"});
    QVERIFY(run.waitForStarted());
    QVERIFY(waitFor(60000, [this] { return !QFile::exists(at("dados.txt")); }));
    QVERIFY(replaceFile(at("dados.txt"), next));
    QVERIFY(run.waitForFinished(60000));
    QCOMPARE(run.exitCode(), 0);
    QCOMPARE(*readFile(at("dados.txt")), next);
    QCOMPARE(pagesOf(at("saida.pdf")), 15000);
    QVERIFY(!QFile::exists(at("ANT")));
}

void LvrunTest::protectedPdf_data()
{
    QTest::addColumn<QString>("asked");
    QTest::addColumn<QString>("password"); // empty: refused
    QTest::newRow("typed") << "abc123"
                           << "abc123";
    QTest::newRow("digits that are no resolution") << "150"
                                                   << "150";
    QTest::newRow("a bracket inside") << "a[b"
                                      << "a[b";
    QTest::newRow("from a field") << "[SENHA]"
                                  << "segredo1";
    QTest::newRow("a field that isn't there") << "[OUTRO]"
                                              << "";
    QTest::newRow("a character that can't be typed") << "a b-c"
                                                     << "";
}

void LvrunTest::protectedPdf()
{
    QFETCH(QString, asked);
    QFETCH(QString, password);
    const Outcome run = lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-R" + asked});
    QCOMPARE(run.status, password.isEmpty() ? 1 : 0);
    if (password.isEmpty()) { // never without the protection asked for: there is the reason alone
        const QString text = textOf(at("saida.pdf"));
        QVERIFY2(text.contains("senha") && !text.contains("Ana"), qPrintable(text));
        return;
    }
    const auto shut = runProgram("qpdf", {"--show-npages", at("saida.pdf")});
    QVERIFY(shut && shut->exitCode != 0);
    const auto open = runProgram("qpdf", {"--password=" + password, "--show-encryption", at("saida.pdf")});
    QVERIFY(open && open->exitCode == 0);
    QVERIFY(!run.log.contains(password));
}

// With a display it stays until it is closed; whoever started it learns of the end. Data that nobody is done with stay.
void LvrunTest::preview()
{
    QFile::remove(at("lvrun_7.log"));
    QVERIFY(replaceFile(at("pronto"), "x"));
    QProcess run;
    run.setWorkingDirectory(home.path());
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DISPLAY", "none");
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    run.setProcessEnvironment(environment);
    run.start(program, {"-Pnota.lvr", "-Ddados.txt", "-KS", "-@pronto", "-Q7"});
    QVERIFY(waitFor(60000, [this] {
        const auto steps = readFile(at("lvrun_7.log"));
        return steps && steps->contains("P13 ");
    }));
    QVERIFY(!run.waitForFinished(500));
    QVERIFY(QFile::exists(at("pronto")) && QFile::exists(at("dados.txt")));
    run.terminate();
    QVERIFY(run.waitForFinished(60000));
    QCOMPARE(run.exitCode(), 0);
    QVERIFY(!QFile::exists(at("pronto")) && QFile::exists(at("dados.txt")));
    QVERIFY(QDir(at("TEMP")).entryList({"*DIRTEMP*7*"}, QDir::Dirs).isEmpty());
    QVERIFY(QFile::remove(at("lvrun_7.log")));
}

// The display that the session names is gone: the run is an unattended one.
void LvrunTest::lostDisplay()
{
    const auto run = runProgram("env",
                                {"-u", "QT_QPA_PLATFORM", "-u", "WAYLAND_DISPLAY", "DISPLAY=:9999", program, "EXPORT",
                                 "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf"},
                                home.path());
    QVERIFY(run);
    QVERIFY2(run->exitCode == 0 && QFile::exists(at("saida.pdf")), run->output.constData());
}

// Whoever goes by the file must not take yesterday's for today's.
void LvrunTest::failsBeforeItBegins()
{
    const struct
    {
        const char *data, *option, *reason;
    } runs[] = {{"-Dfalta.txt", "-N1", "nao foi localizado"},
                {"-Ddados.txt", "-I9", "Intervalo de paginas incorreto"},
                {"-Dfalta.txt", "-KS", nullptr}}; // missing because it has been printed
    for (const auto &[data, option, reason] : runs) {
        QVERIFY(replaceFile(at("saida.pdf"), "ontem"));
        QCOMPARE(lvrun({"EXPORT", "-Pnota.lvr", data, "-X3", "-Tsaida.pdf", option}).status, 1);
        if (reason)
            QVERIFY2(textOf(at("saida.pdf")).contains(reason), qPrintable(textOf(at("saida.pdf"))));
        else
            QCOMPARE(*readFile(at("saida.pdf")), "ontem");
    }
}

void LvrunTest::otherWaysToAsk()
{
    QVERIFY(replaceFile(at("nota.cnf"),
                        "exporttype = 3\r\nexportlocation = saída.pdf\r\nbeginpage = 2\r\ndatafile = dados.txt\r\n"));
    Outcome run = lvrun({"EXPORT", "-Pnota.lvr", "-CS", "-I5"}); // the switch wins
    QVERIFY2(run.status == 0, qPrintable(run.log));
    QCOMPARE(pagesOf(at("saída.pdf")), 2);
    QVERIFY(QFile::exists(at("nota.cnf")));

    QVERIFY(replaceFile(at("pedido.cnf"), "\xEF\xBB\xBF" + *readFile(at("nota.cnf")))); // as editors write it
    QVERIFY(replaceFile(at("pronto"), ""));
    run = lvrun({"EXPORT", "-Pnota.lvr", "-Cpedido.cnf", "-@pronto"});
    QVERIFY2(run.status == 0, qPrintable(run.log));
    QVERIFY(!QFile::exists(at("pedido.cnf")) && !QFile::exists(at("pronto")));
    run = lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-Cpedido.cnf"});
    QVERIFY2(run.status == 0 && run.log.contains("Sem arquivo de comandos"), qPrintable(run.log));
    QVERIFY(QFile::copy(at("nota.lvr"), at("outra.lvr")));
    run = lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-Coutra.lvr"});
    QVERIFY2(run.status == 0 && run.log.contains("Mantido"), qPrintable(run.log));
    QVERIFY(QFile::remove(at("outra.lvr")));

    // The data file itself says what to do with it.
    QVERIFY(QDir(home.path()).mkpath("uma pasta"));
    QVERIFY(replaceFile(at("pedido.txt"),
                        "@COMMAND@ EXPORT -Pnota.lvr -X3 \"-Tuma pasta/saida.pdf\"\r\n" + *readFile(at("dados.txt"))));
    run = lvrun({"pedido.txt", "-J1"});
    QVERIFY2(run.status == 0, qPrintable(run.log));
    QCOMPARE(pagesOf(at("uma pasta/saida.pdf")), 1);

    run = lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-Gfalta/conta.txt"});
    QVERIFY2(run.status == 0 && run.log.contains("falta no log -G"), qPrintable(run.log));

    // What was cut from a value by a blank is told, but for the rest of a password.
    run = lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "sobra.pdf", "-Hminha", "senha"});
    QVERIFY2(run.status == 0 && run.log.contains("sobra.pdf ***"), qPrintable(run.log));

    QVERIFY(lvrun({"CONFIG", "-Pnota.lvr"}).status == 0);
    QVERIFY(
        readFile(at("nota.con"))
            ->startsWith("TIPO_PROJETO=F\r\nPAGE=NOTA,N,1,1\r\nFIELD=NOTA,CLIENTE,STRING,30,1,0\r\nVALUE=Maria\r\n"));
}

void LvrunTest::dataOfAStranger_data()
{
    QTest::addColumn<QString>("line");
    QTest::addColumn<QString>("commandFile");
    QTest::addColumn<QStringList>("arguments");
    QTest::addColumn<int>("status");
    QTest::newRow("other data leave") << "EXPORT -X0 -Tsaida.txt -Ddados.txt -KS"
                                      << "" << QStringList() << 1;
    QTest::newRow("named in its command file") << "EXPORT -X0 -Tsaida.txt -D -Cpedido.cnf"
                                               << "datafile = dados.txt\r\nkillfile = s" << QStringList() << 1;
    QTest::newRow("mailed, its server remembered")
        << "EXPORT -X3 -TMAILTO:localhost:ana|x|N:1:Loja:l@x.com:Ana:a@x.com:Oi:Texto"
        << "" << QStringList() << 1;
    QTest::newRow("printed into a file") << "PRINT -Fsaida.pdf -Ddados.txt -KS"
                                         << "" << QStringList() << 1;
    QTest::newRow("asked for by the user") << "EXPORT -X0 -Tsaida.txt -Dfalta.txt"
                                           << "" << QStringList{"-Ddados.txt"} << 0;
}

// The first line of a data file is written by whoever sent it.
void LvrunTest::dataOfAStranger()
{
    QFETCH(QString, line);
    QFETCH(QString, commandFile);
    QFETCH(QStringList, arguments);
    QFETCH(int, status);
    QVERIFY(
        replaceFile(at("pedido.txt"), toAnsi("@COMMAND@ -Pnota.lvr " + line + "\r\n") + *readFile(at("dados.txt"))));
    QVERIFY(replaceFile(at("pedido.cnf"), toAnsi(commandFile)));
    const Outcome run = lvrun(QStringList{"pedido.txt"} + arguments);
    QVERIFY(QFile::remove(at("pedido.txt")));
    QFile::remove(at("pedido.cnf"));
    QVERIFY2(run.status == status, qPrintable(run.log));
    QVERIFY(QFile::exists(at("dados.txt")) && !QFile::exists(at("lastemail.cnf")));
}

void LvrunTest::encodings()
{
    writeData(QStringList(20000, "Ana") + QStringList("João")); // the only accent
    const QByteArray ansi = *readFile(at("dados.txt"));
    const QString text = fromAnsi(ansi);
    const QByteArray wide("\xFF\xFE" + QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2));
    for (const auto &[data, status] : {std::pair(ansi, 0), {text.toUtf8(), 0}, {wide, 1}}) {
        QVERIFY(replaceFile(at("dados.txt"), data));
        const Outcome run = lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-I60001"});
        QVERIFY2(run.status == status && run.log.contains("ANSI") == bool(status), qPrintable(run.log));
        QVERIFY(status || textOf(at("saida.pdf"), 1).contains("João"));
    }
}

// The sample makes three slips a sheet out of a text file, in the order in which the cut stacks lie on each other.
void LvrunTest::convertedData()
{
    const auto packed = packProjectText(SOURCE_FOLDER "/samples/booklet", at("carne.lvr"));
    QVERIFY2(packed, packed ? "" : qPrintable(packed.error().text));
    const QStringList asked{"EXPORT", "-Pcarne.lvr", "-D" SOURCE_FOLDER "/samples/booklet/data.txt", "-X3",
                            "-Tsaida.pdf"};
    const Outcome run = lvrun(asked + QStringList{"-AAVISO=Feriado na sexta"});
    QVERIFY2(run.status == 0 && run.log.isEmpty(), qPrintable(run.log));
    QCOMPARE(pagesOf(at("saida.pdf")), 5);
    const QString first = textOf(at("saida.pdf"), 1), last = textOf(at("saida.pdf"), 5);
    QVERIFY2(first.contains("Parcela 1/3 - Caio Muñoz Ferreira - 1º ano A"), qPrintable(first));
    QCOMPARE(first.count("Feriado na sexta"), 3);
    QCOMPARE(last.count("Feriado na sexta"), 2); // of 14 slips

    // Values that a lone quote has moved are wrong, too.
    QVERIFY(replaceFile(at("carne.csv"), readFile(asked[2].sliced(2))->replace("Caio", "\"Caio")));
    QCOMPARE(lvrun({"EXPORT", "-Pcarne.lvr", "-Dcarne.csv", "-X3", "-Tsaida.pdf", "-KS"}).status, 2);
    QCOMPARE(filesIn(at("ANT"), "*-carne.csv").size(), 1);
    QVERIFY(QDir(at("ANT")).removeRecursively());
}

void LvrunTest::dataFileByFtp()
{
    // It notes its command, then brings the file or says what is wrong.
    QVERIFY(replaceFile(at("lv_ftp.exe"), "#!/bin/sh\ncp \"$1\" visto.txt\n"
                                          "if grep -q dir/dados.txt \"$1\"; then\n"
                                          "cp dados.txt \"$(sed -n 7p \"$1\" | tr -d '\\r')\"\n"
                                          "else printf 'Login incorreto' > \"$1\"; fi\n"));
    QFile::setPermissions(at("lv_ftp.exe"), QFile::ReadOwner | QFile::ExeOwner);
    const QStringList asked{"EXPORT", "-Pnota.lvr", "-X3", "-Tsaida.pdf"};
    Outcome run = lvrun(asked + QStringList{"-DFTP:ftp://Ana:Seg:Redo@Host:21/Dir/Dados.txt;type=I"});
    QVERIFY2(run.status == 0, qPrintable(run.log));
    QCOMPARE(
        linesOf(fromAnsi(*readFile(at("visto.txt")))),
        QStringList({"GET", "Ana", "Seg:Redo", "host", "21", "dir/dados.txt", at("file_ftp.txt"), "N", "20", "I"}));

    // Another run has its own data under that name until it has ended.
    {
        const auto held = LockFile::take(at("file_ftp.txt.lock"));
        QVERIFY(held && replaceFile(at("file_ftp.txt"), "dela"));
        run = lvrun(asked + QStringList{"-DFTP:ftp://Ana:SegRedo@Host:21/dir/dados.txt"});
        QVERIFY2(run.status == 0, qPrintable(run.log));
        QCOMPARE(*readFile(at("file_ftp.txt")), QByteArray("dela"));
        QCOMPARE(linesOf(fromAnsi(*readFile(at("visto.txt")))).last(), "A");
        QVERIFY(QFile::remove(at("file_ftp.txt.lock")));
    }
    run = lvrun(asked + QStringList{"-DFTP:ftp://Ana:SegRedo@Host:21/x.txt"});
    QVERIFY2(run.status == 1 && run.log.contains("FTP Error: Login incorreto"), qPrintable(run.log));
    QVERIFY(!run.log.contains("SegRedo"));
    QVERIFY(QDir(at("TEMP/WDIRTEMP")).isEmpty() && !QFile::exists(at("file_ftp.txt.lock")));
}

// Other programs follow a run by these files: every step in its place, records of a fixed width.
void LvrunTest::logs()
{
    QVERIFY(QDir(home.path()).mkpath("TEMP/CREALOG"));
    const QStringList asked{"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida_00042.pdf", "-Gconta.txt"};
    QVERIFY(lvrun(asked).status == 0);
    QVERIFY(lvrun(asked + QStringList{"-Q1", "-Hsegredo", "-Rsegredo"}).status == 0);

    const QString today = QDate::currentDate().toString("yyyyMMdd");
    const auto stepsOf = [this](const QString &log) {
        const QString text = fromAnsi(*readFile(at(log)));
        QStringList steps;
        for (const QString &line : linesOf(text))
            steps += line.section(u' ', 0, 0);
        return text.contains("segredo") ? QString("a password") : steps.join(u' ');
    };
    QCOMPARE(
        stepsOf("lvrun_1.log"),
        "---------- P1 P1A P1B P1C P1D P1E P1F P1G P1G1 P1G2 P1G3 P1G4 P1G5.1 P1G5.2 P1G6 P1G7 P1H P1I P1J P2 P3 P4 "
        "P5 P6 P7 P8 P9 P10 P11 P12 P12A P12B P12C P13 ----------");
    QCOMPARE(stepsOf("TEMP/CREALOG/" + today + "/00042.log"),
             "---------- P1 P1A P1B P1C P1D P1E P1F P1G P1G1 P1G2 P1G3 P1G4 P1G7 P1H P1I P2 P5 P6 P7 P8 P9 P10 P11 P12 "
             "P12A P12B P12C P13 ----------");

    const QByteArray quiet = *readFile(at(QDate::currentDate().toString("'log_lvrun_'ddMMyyyy'.txt'"))),
                     plain = *readFile(at("conta.txt"));
    QCOMPARE(quiet.size(), 118);
    QCOMPARE(plain.size(), 86);
    QVERIFY(plain.startsWith("NOTAS               13") && plain.sliced(50, 5) == "00006");
    QVERIFY(plain.endsWith("saida_00042.pdf     N\r\n"));
}

void LvrunTest::refusals_data()
{
    QTest::addColumn<QStringList>("arguments");
    QTest::addColumn<QString>("told");
    const auto row = [](const char *name, const QStringList &arguments, const char *told) {
        QTest::newRow(name) << arguments << QString(told);
    };
    const QStringList right{"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf"};
    const auto changed = [&right](int i, const char *argument) {
        QStringList arguments = right;
        arguments[i] = argument;
        return arguments;
    };
    row("no archive", changed(1, "-Pfalta.lvr"), "/falta.lvr: Arquivo de Projeto nao foi localizado");
    row("not an archive", changed(1, "-Pdados.txt"), "Arquivo de Projeto invalido");
    row("damaged archive", changed(1, "-Pruim.lvr"), "Arquivo de Projeto Inconsistente");
    row("no data file", changed(2, "-Dfalta.txt"), "falta.txt nao foi localizado");
    row("structure error", changed(2, "-Druim.txt"), "<Linha: 3><Comando @BEGIN_PAGE não esp");
    row("cut data file", changed(2, "-Dcortado.txt"), "Comando incorreto");
    row("unknown type", changed(3, "-X9"), "Tipo de exportacao nao foi informado");
    row("no place", changed(4, "-T"), "Arquivo de exportacao invalido/nao informado");
    row("no folder", changed(4, "-Tfalta/saida.pdf"), "não foi localizado");
    row("over its own data", {"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X0", "-Tdados.txt"}, "esta sendo utilizado");
    row("a log into the data, by another name", right + QStringList{"-Gelo.txt"}, "elo.txt seria apagado");
    row("a log into the output, in capitals", right + QStringList{"-GSAIDA.PDF"}, "SAIDA.PDF seria apagado");
    row("the project as command file", right + QStringList{"-Cnota.lvr"}, "nota.lvr seria apagado");
    row("the data as sign of the end", right + QStringList{"-@dados.txt"}, "dados.txt seria apagado");
    row("a work folder elsewhere", right + QStringList{"-Q../x"}, "-Q../x");
    row("preview", changed(0, "PREVIEW"), "PREVIEW");
    row("no command", right.mid(1), "o preview precisa de uma tela");
    row("a blank behind the letter", {"EXPORT", "-P", "nota.lvr"}, "-P: o valor segue a letra, sem espaço");
    row("a blank in front of the page", right + QStringList{"-I", "2", "-J", "3"}, "sem espaço");
    row("a blank in front of a password", right + QStringList{"-H", "senha"}, "-H: o valor");
    row("a page that is no number", right + QStringList{"-I=2"}, "-I=2: o número");
    row("no such pages", right + QStringList{"-I50", "-J60"}, "Intervalo de paginas incorreto");
    row("pages the wrong way round", right + QStringList{"-I5", "-J2"}, "Intervalo de paginas incorreto");
    row("no such pages to mail", changed(4, "-TMAILTO:h::25:eu:eu@x.com:ana:ana@x.com:a:b") + QStringList{"-I50"},
        "Intervalo de paginas incorreto");
    row("a mistyped address", changed(4, "-TMAILT:host:ana|senha|N:25:eu:eu@x.com:ana:ana@x.com:a:b"),
        "exportacao invalido/nao informado");
    row("half an address", changed(4, "-TMAILTO:host:ana|senha|N:25"), "exportacao invalido/nao informado");
    row("unknown printer", {"PRINT", "-Pnota.lvr", "-Ddados.txt", "-WNenhuma"},
        "Nenhuma"); // or there is no print service at all
}

void LvrunTest::refusals()
{
    QFETCH(QStringList, arguments);
    QFETCH(QString, told);
    const QByteArray data = *readFile(at("dados.txt"));
    QVERIFY(replaceFile(at("ruim.lvr"), data));
    QVERIFY(replaceFile(at("ruim.txt"), "@BEGIN_PAGE NOTA\r\nAna\r\n@BEGIN_PAGE NOTA\r\n"));
    QVERIFY(replaceFile(at("cortado.txt"), data.first(data.size() - 13)));
    QFile::remove(at("elo.txt"));
    std::filesystem::create_hard_link(at("dados.txt").toStdString(), at("elo.txt").toStdString());
    const Outcome run = lvrun(arguments + QStringList{"-KS"});
    QCOMPARE(run.status, 1);
    QVERIFY2(run.log.contains(told), qPrintable(run.log));
    QVERIFY(!run.log.contains("senha"));
    QCOMPARE(*readFile(at("dados.txt")), data); // although it was to be deleted after the run
    QVERIFY(QDir(at("TEMP")).entryList({"*DIRTEMP??"}, QDir::Dirs).isEmpty());
}

void LvrunTest::fullDisk()
{
    writeData(QStringList(2000, "Ana"));
    QVERIFY(replaceFile(at("saida.pdf"), "old"));
    const Outcome run = lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-Gsaida.log"},
                              "trap '' XFSZ; ulimit -f 100;");
    QCOMPARE(run.status, 1);
    QVERIFY2(run.log.contains("Erro na exportacao"), qPrintable(run.log));
    QVERIFY2(textOf(at("saida.pdf")).contains("Erro na exportacao"), "the reason has room, and is whole");
    QCOMPARE(filesIn(home.path(), "saida*"), QStringList({"saida.pdf"}));

    // What the first file has no room for, the others haven't either.
    const Outcome parts =
        lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-SP1000"}, "trap '' XFSZ; ulimit -f 100;");
    QCOMPARE(parts.status, 1);
    QCOMPARE(parts.log.count("Erro na exportacao"), 2); // in the log, and told
    QVERIFY2(!parts.log.contains("saida_0002.pdf"), qPrintable(parts.log));
}

void LvrunTest::killedInTheMiddle()
{
    writeData(QStringList(160000, "Ana")); // three pages each, of 500,000 at most
    for (const int signal : {SIGTERM, SIGKILL}) {
        QProcess run;
        run.setWorkingDirectory(home.path());
        run.start(program, {"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-YS"});
        QVERIFY(run.waitForStarted());
        QVERIFY(waitFor(60000, [this] { return !QDir(at("TEMP")).entryList({"DIRTEMP??"}, QDir::Dirs).isEmpty(); }));
        QTest::qWait(300);
        QCOMPARE(run.state(), QProcess::Running); // 0 would be everybody's number
        ::kill(pid_t(run.processId()), signal);
        QVERIFY(run.waitForFinished(60000));
        if (signal == SIGTERM)
            QCOMPARE(run.exitCode(), 1);
        QCOMPARE(filesIn(home.path(), "saida*"), QStringList()); // nor a part of it under another name
        QCOMPARE(QDir(at("TEMP")).entryList({"DIRTEMP??"}, QDir::Dirs).isEmpty(), signal == SIGTERM);
    }
    writeData({"Ana"});
    QCOMPARE(lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf"}).status, 0);
    QVERIFY(QDir(at("TEMP")).entryList({"DIRTEMP*"}).isEmpty()); // the killed run's folder and lock went too
}

void LvrunTest::twoAtOnce()
{
    writeData(QStringList(300, "Ana"));
    QProcess runs[2];
    for (int i = 0; i < 2; ++i) {
        runs[i].setWorkingDirectory(home.path());
        runs[i].start(program, {"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", QString("-Tsaida%1.pdf").arg(i), "-YS"});
    }
    for (int i = 0; i < 2; ++i) {
        QVERIFY(runs[i].waitForFinished(60000));
        QCOMPARE(runs[i].exitCode(), 0);
        QCOMPARE(pagesOf(at(QString("saida%1.pdf").arg(i))), 900);
    }
}

void LvrunTest::printing()
{
    startPrinting();
    const Outcome run = lvrun({"PRINT", "-Pnota.lvr", "-Ddados.txt", "-WLaser", "-N2", "-J3"});
    QVERIFY2(run.status == 0, qPrintable(run.log));

    // The annex comes from the other tray, so it is a job of its own, behind the notes.
    QVERIFY(waitFor(30000, [this] { return filesIn(at("cups/jobs"), "*.pdf").size() == 2; }));
    const QStringList jobs = filesIn(at("cups/jobs"), "*.pdf");
    QCOMPARE(pagesOf(at("cups/jobs/" + jobs[0])), 4); // two copies of two pages
    QVERIFY(readFile(at("cups/jobs/" + QString(jobs[0]).replace(".pdf", ".txt")))->contains("title=NOTAS"));
    QVERIFY(readFile(at("cups/jobs/" + QString(jobs[1]).replace(".pdf", ".txt")))->contains("InputSlot=Lower"));

    // The black box stands 50 mm from the left and 100 mm from the top of the sheet, whatever the printer can't reach.
    const auto picture = runProgram("pdftoppm", {"-r", "254", "-gray", "-f", "1", "-l", "1", "-singlefile",
                                                 at("cups/jobs/" + jobs[0]), at("folha")});
    QVERIFY(picture);
    const QImage sheet(at("folha.pgm"));
    QVERIFY(qAbs(sheet.width() - 2100) <= 2);
    int left = 0, top = 0;
    while (left < sheet.width() && qGray(sheet.pixel(left, 1050)) > 128)
        ++left;
    while (top < sheet.height() && qGray(sheet.pixel(600, top)) > 128)
        ++top;
    QVERIFY2(qAbs(left - 500) <= 3 && qAbs(top - 1000) <= 3, qPrintable(QString("%1, %2").arg(left).arg(top)));

    QVERIFY(lvrun({"PRINT", "-Pnota.lvr", "-Ddados.txt", "-WLaser", "-Fsaida.pdf"}).status == 0);
    QCOMPARE(pagesOf(at("saida.pdf")), 6);

    // The companion of a ".DFX" data file names the job, and goes.
    QVERIFY(replaceFile(at("JOB7.DFX"), *readFile(at("dados.txt"))));
    QVERIFY(replaceFile(at("JOB7.cfx"), "1\r\n2\r\n3\r\n4\r\n5\r\nLOTE 12-345\r\n"));
    QVERIFY(lvrun({"PRINT", "-Pnota.lvr", "-DJOB7.DFX", "-WLaser", "-J1"}).status == 0);
    QVERIFY(waitFor(30000, [this] { return filesIn(at("cups/jobs"), "*.pdf").size() == 3; }));
    QVERIFY(readFile(at("cups/jobs/3.txt"))->contains("title=12345/NOTAS"));
    QVERIFY(!QFile::exists(at("JOB7.cfx")));

    // More jobs than the print service takes at a time.
    writeData(QStringList(15, "Ana"));
    const Outcome many = lvrun({"PRINT", "-Pnota.lvr", "-Ddados.txt", "-WLaser", "-$BONOTA.1=1,ANEXO.1=2"});
    QVERIFY2(many.status == 0, qPrintable(many.log));
    QVERIFY(waitFor(30000, [this] { return filesIn(at("cups/jobs"), "*.pdf").size() == 33; }));
}

void LvrunTest::runsAtOnePrinter()
{
    startPrinting();
    const qsizetype before = filesIn(at("cups/jobs"), "*.pdf").size();
    writeData(QStringList(6, "Ana"));
    QProcess runs[2];
    for (int i = 0; i < 2; ++i) {
        const QString name = QString("LOTE%1").arg(i);
        QVERIFY(replaceFile(at(name + ".DFX"), *readFile(at("dados.txt"))));
        QVERIFY(replaceFile(at(name + ".cfx"), QByteArray("\r\n\r\n\r\n\r\n\r\n") + (i ? "1111" : "2222")));
        runs[i].setWorkingDirectory(home.path());
        if (i == 1) { // another user of the machine
            QVERIFY(QDir(home.path()).mkpath("outro") && QFile::link(BUILD_FOLDER "/bin/TABLES", at("outro/TABLES")));
            QProcessEnvironment own = QProcessEnvironment::systemEnvironment();
            own.insert("LUMIVARTA_HOME", at("outro"));
            runs[i].setProcessEnvironment(own);
        }
        runs[i].start(program,
                      {"PRINT", "-Pnota.lvr", "-D" + name + ".DFX", "-WLaser", "-$BONOTA.1=1,ANEXO.1=2", "-YS"});
    }
    for (QProcess &run : runs)
        QVERIFY(run.waitForFinished(60000) && run.exitCode() == 0);
    QVERIFY(waitFor(30000, [&] { return filesIn(at("cups/jobs"), "*.pdf").size() == before + 24; }));
    QStringList titles;
    for (qsizetype job = before + 1; job <= before + 24; ++job)
        titles += linesOf(QString::fromUtf8(*readFile(at(QString("cups/jobs/%1.txt").arg(job))))).first();
    titles.erase(std::unique(titles.begin(), titles.end()), titles.end());
    QCOMPARE(titles.size(), 2); // the sheets of a run lie together
}

// The jobs of others fill the queue: the run waits as it does for its own.
void LvrunTest::fullQueue()
{
    startPrinting();
    const auto lp = [this](const QStringList &arguments) { return runProgram("lp", arguments)->exitCode == 0; };
    QVERIFY(waitFor(30000, [] { return runProgram("lpstat", {"-o"})->output.isEmpty(); }));
    while (lp({"-H", "indefinite", SOURCE_FOLDER "/tests/support/page.pdf"}))
        continue;
    QFile::remove(at("lvrun.log"));
    QProcess run;
    run.setWorkingDirectory(home.path());
    run.start(program, {"PRINT", "-Pnota.lvr", "-Ddados.txt", "-WLaser", "-YS"});
    QVERIFY(waitFor(60000, [this] { return isLogged("cheia. A impressão aguarda"); }));
    QVERIFY(runProgram("cancel", {"-a", "-x", "Laser"}));
    QVERIFY(run.waitForFinished(60000));
    QCOMPARE(run.exitCode(), 0);
    const QString told = run.readAllStandardError();
    QVERIFY2(told.contains("cheia. A impressão aguarda") && told.contains("A impressão continua"), qPrintable(told));
}

void LvrunTest::serviceRestarts_data()
{
    QTest::addColumn<QByteArray>("history");
    QTest::addColumn<bool>("isKilled");
    QTest::newRow("every day, for its logs") << QByteArray("Yes") << false;
    QTest::newRow("without a history of its jobs") << QByteArray("No") << false;
    QTest::newRow("killed") << QByteArray("Yes") << true;
    QTest::newRow("killed, without a history") << QByteArray("No") << true;
}

// Each customer's sheets come out once. A service that was killed loses some, which the run tells.
void LvrunTest::serviceRestarts()
{
    QFETCH(QByteArray, history);
    QFETCH(bool, isKilled);
    startPrinting();
    const auto service = [this](const char *action) {
        return runProgram("bash", {SOURCE_FOLDER "/tests/support/cups.sh", action, at("cups")});
    };
    const auto jobs = [this] { return filesIn(at("cups/jobs"), "*.pdf"); };
    QVERIFY(waitFor(30000, [] { return runProgram("lpstat", {"-o"})->output.isEmpty(); }));
    QVERIFY(service("stop"));
    // When it is killed, it hasn't written down yet what it has let go, however slow the machine is.
    QVERIFY(appendToDisk(at("cups/cupsd.conf"), "DirtyCleanInterval 3600\nPreserveJobHistory " + history + '\n'));
    QVERIFY(service("start"));
    for (const QString &job : jobs())
        QFile::remove(at("cups/jobs/" + job));
    QStringList customers;
    for (int i = 10; i < 40; ++i)
        customers += QString("Cliente%1").arg(i);
    writeData(customers);
    QProcess run;
    run.setWorkingDirectory(home.path());
    run.start(program, {"PRINT", "-Pnota.lvr", "-Ddados.txt", "-WLaser", "-KS", "-$BONOTA.1=1,ANEXO.1=2", "-YS"});
    QVERIFY(waitFor(30000, [&] { return jobs().size() >= 5; }));
    if (isKilled)
        ::kill(readFile(at("cups/pid"))->trimmed().toInt(), SIGKILL);
    else
        QVERIFY(service("stop"));
    QVERIFY(service("start"));
    QVERIFY(run.waitForFinished(60000));
    const QByteArray told = run.readAllStandardError();
    QVERIFY2(run.exitCode() == int(isKilled), told.constData());
    if (isKilled) {
        QVERIFY2(told.contains("talvez faltem") && told.contains(": -I"), told.constData());
        // Once a sheet is known to be out, the same command would repeat it.
        const bool isRepeatable = told.contains("folhas: as paginas 1 a");
        QCOMPARE(QFile::exists(at("dados.txt")), isRepeatable);
        QCOMPARE(filesIn(at("ANT"), "*-dados.txt").size(), isRepeatable ? 0 : 1);
        QVERIFY(QDir(at("ANT")).removeRecursively());
        (void)runProgram("cancel", {"-a", "-x", "Laser"});
        return;
    }
    QVERIFY(!QFile::exists(at("dados.txt")));
    QVERIFY(waitFor(30000, [] { return runProgram("lpstat", {"-o"})->output.isEmpty(); }));
    QString printed;
    for (const QString &job : jobs())
        printed += textOf(at("cups/jobs/" + job));
    for (const QString &customer : std::as_const(customers))
        QCOMPARE(printed.count(customer), 2);
    QCOMPARE(jobs().size(), 60); // every other one from the second tray
}

// What is deleted when it is printed comes out once, also when somebody asks for it again meanwhile.
void LvrunTest::printedOnce()
{
    startPrinting();
    QVERIFY(waitFor(30000, [] { return runProgram("lpstat", {"-o"})->output.isEmpty(); }));
    writeData(QStringList(50000, "Ana"));
    const QStringList printing{"PRINT", "-Pnota.lvr", "-Ddados.txt", "-WLaser", "-KS"};
    QProcess first;
    first.setWorkingDirectory(home.path());
    first.start(program, printing + QStringList{"-YS"});
    QVERIFY(waitFor(60000, [] { return !runProgram("lpstat", {"-o"})->output.isEmpty(); }));
    const Outcome second = lvrun(printing);
    QVERIFY2(second.status == 1 && second.log.contains("outra execu"), qPrintable(second.log));
    // Others still find the data.
    QCOMPARE(lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-J1"}).status, 0);
    QCOMPARE(filesIn(at("ANT"), "*-dados.txt").size(), 1);
    first.kill();
    QVERIFY(first.waitForFinished(30000));
    QCOMPARE(lvrun(printing + QStringList{"-Fsaida.pdf"}).status, 0); // it begins anew
    QVERIFY(!QFile::exists(at("dados.txt")) && !QFile::exists(at("ANT")));
}

// Who stops a print finds in the log where it goes on, and with that the data are done.
void LvrunTest::stoppedPrintGoesOn()
{
    startPrinting();
    QVERIFY(waitFor(30000, [] { return runProgram("lpstat", {"-o"})->output.isEmpty(); }));
    const auto printed = [this] { return filesIn(at("cups/jobs"), "*.pdf"); };
    for (const QString &file : printed())
        QFile::remove(at("cups/jobs/" + file));
    writeData(QStringList(60, "Ana"));
    const QStringList printing{"PRINT", "-Pnota.lvr", "-WLaser", "-KS", "-$BONOTA.1=1,ANEXO.1=2", "-YS"};
    QProcess run;
    run.setWorkingDirectory(home.path());
    run.start(program, printing + QStringList{"-Ddados.txt"});
    QVERIFY(waitFor(60000, [&] { return printed().size() > 5; }));
    run.terminate();
    QVERIFY(run.waitForFinished(30000));
    const QString told = QString::fromUtf8(run.readAllStandardError());
    const auto rest = QRegularExpression("paginas 1 a (\\d+)\\. Para imprimir o resto: (-I\\d+)").match(told);
    QVERIFY2(rest.hasMatch(), qPrintable(told));
    int pages = 0;
    for (const QString &file : printed())
        pages += pagesOf(at("cups/jobs/" + file));
    const int last = rest.captured(1).toInt(); // what follows may be in the printer while it is cancelled
    QVERIFY2(pages >= last && pages <= last + 2, qPrintable(QString::number(pages) + told));
    const QStringList aside = filesIn(at("ANT"), "*-dados.txt");
    QCOMPARE(aside.size(), 1);
    const QStringList again = printing + QStringList{"-DANT/" + aside[0], rest.captured(2)};
    QCOMPARE(lvrun(again + QStringList{"-WNenhuma"}).status, 1);
    QVERIFY(QFile::exists(at("ANT/" + aside[0])));
    const Outcome done = lvrun(again);
    QVERIFY2(done.status == 0 && !done.log.contains("Corrija"), qPrintable(done.log));
    QVERIFY(QDir(at("ANT")).removeRecursively());
}

// Jobs that nobody will release go, at once or with the next run.
void LvrunTest::printingEndedFromOutside()
{
    startPrinting();
    const auto jobs = [] { return runProgram("lpstat", {"-o"})->output; };
    QVERIFY(waitFor(30000, [&] { return jobs().isEmpty(); }));
    writeData(QStringList(50000, "Ana"));
    for (const int signal : {SIGHUP, SIGKILL}) {
        QProcess run;
        run.setWorkingDirectory(home.path());
        run.start(program, {"PRINT", "-Pnota.lvr", "-Ddados.txt", "-WLaser", "-YS"});
        QVERIFY(run.waitForStarted() && waitFor(60000, [&] { return !jobs().isEmpty(); }));
        ::kill(pid_t(run.processId()), signal);
        QVERIFY(run.waitForFinished(60000));
        QCOMPARE(jobs().isEmpty(), signal == SIGHUP);
    }
    writeData({"Ana"});
    QCOMPARE(lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf"}).status, 0);
    QCOMPARE(jobs(), QByteArray());
    // A folder stays for a day when the kill came just behind its making.
    const auto found = QDir::Files | QDir::Hidden;
    QVERIFY(!QDirIterator(at("TEMP/WDIRTEMP"), found, QDirIterator::Subdirectories).hasNext());
    QCOMPARE(filesIn(at("TEMP"), "PRINTER_*"), QStringList());

    // Sheets that came out before the kill are told, so that nobody prints them again.
    const auto printed = [this] { return filesIn(at("cups/jobs"), "*.pdf"); };
    for (const QString &file : printed())
        QFile::remove(at("cups/jobs/" + file));
    writeData(QStringList(60, "Ana"));
    QProcess killed;
    killed.setWorkingDirectory(home.path());
    killed.start(program, {"PRINT", "-Pnota.lvr", "-Ddados.txt", "-WLaser", "-$BONOTA.1=1,ANEXO.1=2", "-YS"});
    QVERIFY(waitFor(60000, [&] { return printed().size() > 5; }));
    killed.kill();
    QVERIFY(killed.waitForFinished(30000));
    const Outcome next = lvrun({"EXPORT", "-Pnota.lvr", "-Ddados.txt", "-X3", "-Tsaida.pdf", "-J1"});
    QVERIFY(waitFor(30000, [&] { return jobs().isEmpty(); }));
    int pages = 0;
    for (const QString &file : printed())
        pages += pagesOf(at("cups/jobs/" + file));
    const QString told = QString("Impressas as paginas 1 a %1. Para imprimir o resto: -I%2").arg(pages).arg(pages + 1);
    QVERIFY2(next.log.contains(told), qPrintable(told + next.log));

    // What was meant for paper goes nowhere else when the print service can't be reached.
    (void)runProgram("bash", {SOURCE_FOLDER "/tests/support/cups.sh", "stop", at("cups")});
    for (const QStringList &printer : {QStringList(), {"-WDEFAULT"}}) {
        QFile::remove(at("lvrun.log"));
        QProcess run;
        run.setWorkingDirectory(home.path());
        run.start(program, QStringList{"PRINT", "-Pnota.lvr", "-Ddados.txt", "-YS"} + printer);
        QVERIFY(waitFor(30000, [this] { return isLogged("serviço de impressão não está disponível"); }));
        run.terminate();
        QVERIFY(run.waitForFinished(30000));
        QCOMPARE(run.exitCode(), 1);
    }
    QVERIFY(!QFileInfo::exists(at("PDF")));
}

QTEST_MAIN(LvrunTest)
#include "lvrun_test.moc"
