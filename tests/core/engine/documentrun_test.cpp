#include "engine/documentrun.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/projecttext.h"
#include "store/returnfile.h"

#include <QTemporaryDir>
#include <QTest>

namespace {

const QString Script = "@BEGIN_TYPEPAR\nTYPEFILE=%1\n@END_TYPEPAR\n@BEGIN_INTPAR\n@END_INTPAR\n@BEGIN_EXTPAR\n"
                       "@END_EXTPAR\n@BEGIN_SCRIPT\n%2\n@END_SCRIPT\n";
const QString EachLine = "WHILE ReadLn(LINHA) <> EOF DO\nBEGIN\n  P.REC1.NOME := 'de ' + LINHA;\n  BeginPage(P);\n"
                         "  WriteRecord(P, REC1);\n  EndPage(P)\nEND;";
const QString Ready = "@BEGIN_PAGE P\nAna\n@END_PAGE\n";

} // namespace

class DocumentRunTest : public QObject
{
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> home;
    Host host;
    std::unique_ptr<ProjectSession> session;
    ScriptedMessages *asked = nullptr;

    void write(const QString &name, const QString &text) const
    {
        QVERIFY(QDir().mkpath(QFileInfo(home->filePath(name)).path()));
        QVERIFY(replaceFile(home->filePath(name), toAnsi(withCrLf(text))));
    }

    // The project has one field; with a script it converts.
    void open(const QString &script = {}, bool allowed = true)
    {
        write("projeto/project.txt", QStringLiteral("project T\n    SENHA = %1\npage P\nfield NOME String 20\n")
                                         .arg(script.isEmpty() || !allowed ? 0 : 1));
        if (!script.isEmpty())
            write("projeto/files/script.sct", script);
        session = std::make_unique<ProjectSession>(host);
        const auto opened = openProjectText(*session, home->filePath("projeto"));
        QVERIFY2(opened, qPrintable(opened ? QString() : opened.error().text));
        QVERIFY(session->WriteLayoutIndex());
    }

    QString firstName(DocumentRun &run) const
    {
        PagePainter painter = run.painter();
        const auto page = painter.ParsePage(0);
        return page ? (*page)->captured(u"NOME") : page.error().text;
    }

private slots:
    void init()
    {
        home = std::make_unique<QTemporaryDir>();
        setProgramFolder(home->path());
        setProgramName("lvrun.exe");
        host.run = {};
        host.job = {};
        host.run.ShowMessages = 0;
        host.run.ProjectFile = "T.lvr";
        host.job.DataFileName = home->filePath("entrada.txt");
        auto service = std::make_unique<ScriptedMessages>();
        asked = service.get();
        installMessages(std::move(service));
    }
    void cleanup()
    {
        session.reset();
        installMessages(nullptr);
    }

    void sources_data()
    {
        QTest::addColumn<QString>("script");
        QTest::addColumn<QString>("program");
        QTest::addColumn<QString>("source");
        QTest::addColumn<QString>("name");
        QTest::newRow("no script") << ""
                                   << "lvrun.exe"
                                   << "NO"
                                   << "Ana";
        QTest::newRow("text") << Script.arg("TEXTO", EachLine) << "lvrun.exe"
                              << "TEXTO"
                              << "de @BEGIN_PAGE P";
        QTest::newRow("a program that only types data") << Script.arg("TEXTO", EachLine) << "lvfiller.exe"
                                                        << "NO"
                                                        << "Ana";
        // The kind is looked for at the start of the file alone; the script runs all the same.
        QTest::newRow("long head") << QString(3000, ' ') + "\n" + Script.arg("TEXTO", EachLine) << "lvdesign.exe"
                                   << "NO"
                                   << "de @BEGIN_PAGE P";
    }

    void sources()
    {
        QFETCH(QString, script);
        QFETCH(QString, program);
        setProgramName(program);
        open(script);
        write("entrada.txt", Ready);
        DocumentRun run(*session);
        QTEST(run.GetDataSourceType(), "source");
        QVERIFY2(run.StartRun(), qPrintable(LastErrorMessage()));
        QTEST(firstName(run), "name");

        // The sample data of a designer are never converted.
        QVERIFY(replaceFile(session->workFolder() + "/default.txt", toAnsi(withCrLf(Ready))));
        host.job.DataFileName = session->workFolder() + "/default.txt";
        QVERIFY(run.StartRun());
        QCOMPARE(firstName(run), QStringLiteral("Ana"));
    }

    // Its data come by mail, and are pages already.
    void typedElsewhere()
    {
        open(Script.arg("TEXTO", EachLine));
        write("digitado.txt", "@COMMAND@ PRINT -Poutro.lvr\n@com\fmand@ WINDOWS\n" + Ready);
        host.job.DataFileName = home->filePath("nota.ret");
        QVERIFY(BuildReturnFile(session->content().project, home->filePath("digitado.txt"), host.job.DataFileName));
        DocumentRun run(*session);
        QVERIFY2(run.StartRun(), qPrintable(LastErrorMessage()));
        QCOMPARE(firstName(run), QStringLiteral("Ana"));
        QCOMPARE(*readFile(host.job.DataFileName), toAnsi(withCrLf(Ready)));

        const QByteArray sent = *readFile(home->filePath("nota.ret"));
        QVERIFY(replaceFile(home->filePath("nota.ret"), QByteArray(sent).replace("\r\n", "\n"))); // by a mail program
        host.job.DataFileName = home->filePath("nota.ret");
        QVERIFY2(run.StartRun(), qPrintable(LastErrorMessage()));

        for (const qsizetype arrived : {sent.size() - 3, sent.size() - 20, qsizetype(30)}) {
            QVERIFY(replaceFile(home->filePath("nota.ret"), sent.first(arrived)));
            host.job.DataFileName = home->filePath("nota.ret");
            QVERIFY(!run.StartRun());
            QVERIFY2(LastErrorMessage().contains("incompleto"), qPrintable(LastErrorMessage()));
        }
    }

    // Its data are finished; a script in it is of whoever mailed it.
    void documentsNeverConvert()
    {
        write("projeto/project.txt", "project T\n    SENHA = 1\npage P\nfield NOME String 20\n");
        write("projeto/files/Script.SCT", Script.arg("TEXTO", EachLine));
        write("projeto/files/lvwdefault.txt", Ready);
        host.run.ProjectFile = home->filePath("conta.qdx");
        QVERIFY(packProjectText(home->filePath("projeto"), host.run.ProjectFile));
        session = std::make_unique<ProjectSession>(host);
        QVERIFY(session->UnpackProject(host.run.ProjectFile, ArchiveKind::Document) && session->OpenProjectTables());
        host.job.DataFileName = session->workFolder() + "/lvwdefault.txt";
        DocumentRun run(*session);
        QCOMPARE(run.GetDataSourceType(), QStringLiteral("NO"));
        QVERIFY2(run.StartRun(), qPrintable(LastErrorMessage()));
        QCOMPARE(firstName(run), QStringLiteral("Ana"));
    }

    void faults_data()
    {
        QTest::addColumn<QString>("script");
        QTest::addColumn<QString>("data");
        QTest::addColumn<QString>("error");
        QTest::newRow("cut inside a page")
            << "" << Ready + "@BEGIN_PAGE P\nRui\n"
            << "Arquivo de Dados inconsistente <Linha: 5><Comando incorreto - O arquivo termina dentro de uma página>";
        QTest::newRow("empty") << ""
                               << ""
                               << "O Arquivo de Dados nao tem paginas";
        QTest::newRow("missing") << "" << QString() << "Arquivo de Dados nao foi localizado";
        // The line is the one that the script editor shows; a message of several lines keeps their order.
        QTest::newRow("script fails") << Script.arg("TEXTO", "n := 1;\nAbort('fim' + NL + 'de linha')") << Ready
                                      << "Linha 2 do script: fim de linha <10> <error3>";
        QTest::newRow("spreadsheet") << Script.arg("TEXTO", EachLine) << "PK\3\4\rxl"
                                     << "Linha 1 do script: A entrada não é um texto. Se é uma planilha, salve-a como "
                                        "CSV <7> <error3>";
    }

    void faults()
    {
        QFETCH(QString, script);
        QFETCH(QString, data);
        open(script);
        if (!data.isNull())
            write("entrada.txt", data);
        DocumentRun run(*session);
        QVERIFY(!run.StartRun());
        QCOMPARE(run.pageCount(), 0);
        QTEST(LastErrorMessage(), "error");
        QVERIFY(asked->said.isEmpty());
    }

    void aBlockedScript()
    {
        open(Script.arg("TEXTO", EachLine), false);
        write("entrada.txt", "\nAna;12\n");
        QVERIFY(!DocumentRun(*session).StartRun());
        QCOMPARE(LastErrorMessage(), "Dados por converter, e o script esta bloqueado");
        write("entrada.txt", Ready);
        QVERIFY(DocumentRun(*session).StartRun());

        // Of pages that hold the values alone, only a sheet can be told.
        session->Project.set(PROJECT::TYPEPROJECT, "T");
        QVERIFY(session->Project.post());
        for (const auto &[name, starts] : {std::pair{"texto.txt", true}, {"texto.csv", true}, {"folha.CSV", false}}) {
            write(name, starts ? "Ana\n" : "Ana;12\n");
            host.job.DataFileName = home->filePath(name);
            QCOMPARE(DocumentRun(*session).StartRun(), starts);
        }
        QCOMPARE(LastErrorMessage(), "Dados por converter, e o script esta bloqueado");
    }

    // Documents that lack something come out, but not as a success.
    void losses()
    {
        const QString page = "BeginPage(P); WriteRecord(P, REC1); EndPage(P); ";
        for (const auto &[behind, told] : {std::pair{page + "Convert(0, FALSE, FALSE, TRUE)", "MarkUp"},
                                           {page + page + "MarkUp('b'); Convert(2, FALSE, FALSE)", "2 registros"}}) {
            open(Script.arg("TEXTO", page + "MarkUp('a'); " + behind));
            write("entrada.txt", "x");
            host.job.DataFileName = home->filePath("entrada.txt");
            QVERIFY(DocumentRun(*session).StartRun());
            QVERIFY2(LastErrorMessage().contains(told), qPrintable(LastErrorMessage()));
        }
    }

    // Columns that are cut by their places count bytes: there an accent in UTF-8 would be two letters.
    void accentsInUtf8()
    {
        const auto starts = [this](const char *what, const char *other, const char *more = "") {
            open(Script.arg("TEXTO", EachLine).replace(what, other));
            host.job.DataFileName = home->filePath("entrada.txt");
            return replaceFile(host.job.DataFileName, QByteArray("Jos\xC3\xA9 Dvo\xC5\x99\xC3\xA1k;1\r\n") + more) &&
                   DocumentRun(*session).StartRun();
        };
        QVERIFY(!starts("'de '", "''"));
        QVERIFY2(LastErrorMessage().contains("UTF-8"), qPrintable(LastErrorMessage()));
        const QByteArray others = QByteArray("Jo\xC3\xA3o;1\r\n").repeated(20); // that get no page
        QVERIFY(!starts("WHILE ReadLn(LINHA) <> EOF DO", "ReadLn(LINHA);", others.constData()));
        QVERIFY(starts("'de '", "''", "Jo\xE3o;1\r\n")); // the first one has long been spoilt in the customers' data
        QVERIFY(starts("+ LINHA", "+ Copy(LINHA, 1, 3)"));
        QVERIFY(starts("+ LINHA", "+ GetString(LINHA, 1, 3)"));
        for (const char *next : {"", "Ana;1 e um texto mais longo\r\n"}) // of an amount it could be a part
            QVERIFY(!starts("+ LINHA", "+ GetString(LINHA, 16, 1)", next));
        QVERIFY(starts("@END_INTPAR", "FIELDS_SEP=;\n@END_INTPAR"));
        QVERIFY2(LastErrorMessage().contains("trocadas por"), qPrintable(LastErrorMessage()));
    }

    // Who looks at the pages can still mend the data.
    void misreadValues()
    {
        open(Script.arg("TEXTO", EachLine)
                 .replace("'de ' + LINHA", "FormatFloat(GetFloat(LINHA, 1), '9,99')")
                 .replace("@END_INTPAR", "FIELDS_SEP=;\nDECIMAL_POINT=,\n@END_INTPAR"));
        write("entrada.txt", "12,50\n1234.50\n80.00\n");
        for (const bool isWatched : {false, true}) {
            host.run.ShowMessages = isWatched;
            host.job.DataFileName = home->filePath("entrada.txt");
            QVERIFY(DocumentRun(*session).StartRun());
            QCOMPARE(asked->said.size(), int(isWatched));
        }
        QVERIFY2(asked->said[0].contains("\"1234.50\" foi lido como 123450,00 (linha 2 da entrada); e mais 1"),
                 qPrintable(asked->said[0]));
    }

    void withoutDataFile()
    {
        open();
        write("entrada.txt", Ready);
        host.job.DataFileName.clear();
        QVERIFY(!DocumentRun(*session).StartRun());
        QCOMPARE(LastErrorMessage(), QStringLiteral("Arquivo de dados nao foi informado"));

        // Somebody is there: he chooses one, and may have it checked.
        host.run.ShowMessages = 1;
        asked->files = {home->filePath("entrada.txt")};
        asked->answers = {Answer::Yes};
        QVERIFY(DocumentRun(*session).StartRun());
        QVERIFY(host.run.ValidateData);
    }

    // A document archive marks its cancelled pages in the index that it brings.
    void documentViewer()
    {
        open();
        write("entrada.txt", Ready);
        write("entrada.idx", "0000100001000000000003000001@STATUSPAGE1\n");
        DocumentRun run(*session);
        QVERIFY(run.StartRun());
        QCOMPARE(int(run.index()[0].Status), 0);
        Settings::setText("Viewer/Program", "lvrun.exe");
        QVERIFY(run.StartRun());
        QCOMPARE(int(run.index()[0].Status), 1);
        QCOMPARE(firstName(run), QStringLiteral("Ana"));
    }

    void keysOfADocument()
    {
        write("projeto/project.txt", "project T\n    TYPEPROJECT = T\npage CAPA\npage P\nfield NOME String 20\n"
                                     "    CONSISTFUNC = PK\npage VERSO\n");
        session = std::make_unique<ProjectSession>(host);
        QVERIFY(openProjectText(*session, home->filePath("projeto")));
        write("entrada.txt", "Ana\nBia\n");
        DocumentRun run(*session);
        Settings::remove("Viewer/Program");
        QVERIFY(run.StartRun());
        QByteArray index;
        for (const TFileIndex &entry : run.index().entries)
            index += indexLine(entry.Page + 1, entry.Page + 1, entry);
        QVERIFY(replaceFile(home->filePath("entrada.idx"), index));
        Settings::setText("Viewer/Program", "lvrun.exe");
        QVERIFY(run.StartRun() && run.readKeys());
        QString keys;
        for (int page = 0; page < run.pageCount(); ++page)
            keys += run.index().key(page) + '/';
        QCOMPARE(keys, QString("Ana@/Ana@//Bia@/Bia@//"));
    }

    void oldSymbols()
    {
        open();
        QVERIFY(replaceFile(home->filePath("symbol.txt"), "12u\r\n"));
        QVERIFY(replaceFile(home->filePath("entrada.txt"), "@BEGIN_PAGE P\r\na\x87\xc6o \xb3x  \r\n@END_PAGE\r\n"));
        DocumentRun run(*session);
        QVERIFY(run.StartRun());
        QCOMPARE(firstName(run), QStringLiteral("ação  x"));
        PagePainter painter = run.painter();
        QVERIFY(*painter.PageContainsText(0, "AÇÃO", true, {}));
    }
};

QTEST_MAIN(DocumentRunTest)
#include "documentrun_test.moc"
