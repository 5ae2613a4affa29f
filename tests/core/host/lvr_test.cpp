#include "host/lvr.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <functional>

// What a program that starts the runtime says to it. A script stands for the runtime: it keeps its command line and its
// command file.
class LvrTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();

    void commandFile_data();
    void commandFile();
    void stepFile();
    void refusals_data();
    void refusals();
    void runtimeThatEndsEarly();

private:
    QString at(const QString &name) const { return home.filePath(name); }
    QString textOf(const QString &name) const
    {
        const auto text = readFile(at(name));
        return text ? fromAnsi(*text).replace(home.path(), "~") : "none";
    }
    void install(const QByteArray &script)
    {
        QVERIFY(replaceFile(at("lvrun"), "#!/bin/sh\ncd '" + home.path().toUtf8() + "'\n" + script));
        QFile::setPermissions(at("lvrun"), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }

    QTemporaryDir home;
    ScriptedMessages *said = nullptr;
};

using Change = std::function<void(TLvR &)>;
Q_DECLARE_METATYPE(Change)

void LvrTest::initTestCase()
{
#ifdef Q_OS_WIN
    QSKIP("The script that stands for the runtime needs a shell");
#endif
    setProgramFolder(home.path());
    for (const char *name : {"nota.lvr", "dados.txt"})
        QVERIFY(replaceFile(at(name), "x"));
    auto messages = std::make_unique<ScriptedMessages>();
    said = messages.get();
    installMessages(std::move(messages));
}

void LvrTest::init()
{
    said->said.clear();
    install("for a; do echo \"$a\"; done > arguments.txt\n"
            "for a; do case $a in -c/*) cp \"${a#-c}\" command.txt; rm \"${a#-c}\";; esac; done\n");
}

void LvrTest::commandFile_data()
{
    QTest::addColumn<Change>("change");
    QTest::addColumn<QString>("word");
    QTest::addColumn<QString>("lines");
    const QString always = "objects = 0|searchfile = N|validate = N|even = S|odd = S|killfile = N|silence = N|";
    QTest::newRow("nothing set") << Change([](TLvR &) {}) << "preview"
                                 << "datafile = ~/dados.txt|" + always;
    QTest::newRow("sample data, in any letter case")
        << Change([](TLvR &run) { run.LVDatafile = "%default%"; }) << "preview"
        << "datafile = %DEFAULT%|" + always;
    QTest::newRow("export keys stay away from a print") << Change([](TLvR &run) {
        run.LVTipoCmd = TLvR::cprint;
        run.LVArquivoExportacao = "a.pdf";
    }) << "print"
                                                        << "datafile = ~/dados.txt|" + always;
    QTest::newRow("all that there is")
        << Change([](TLvR &run) {
               run.LVTipoCmd = TLvR::cexport;
               run.LVPrinter = "Laser";
               run.LVFilePrint = "/tmp/a.prn";
               run.LVTipoObj = TLvR::coverlay;
               run.LVTrocaArquivo = run.LVValidate = run.LVKillFile = run.LVQuiet = true;
               run.LVLogFile = "/tmp/a.log";
               run.LVBandejaBin1 = 1;
               run.LVBandejaBin2 = 0;
               run.LVBandejaIntercala = TLvR::cTrue;
               run.LVBandejaQtdIntercala = 3;
               run.LVBandejaBoneca = "NOTA.1=7";
               run.LVCopias = 65535;
               run.LVPares = run.LVImpares = false;
               run.LVpgSplit = 4;
               run.LVpgInicial = 5;
               run.LVpgFinal = 6;
               run.LVoffsetX = 7;
               run.LVoffsetY = 8;
               run.LVDuplex = TLvR::d4DefaultPrinter;
               run.LVParScript = " A=1,B=2 ";
               run.LVSQLUser = "joão";
               run.LVSQLPassword = "segredo";
               run.LVSQLDataBase = "banco";
               run.LVTipoExportacao = TLvR::PDF;
               run.LVArquivoExportacao = "/tmp/a.pdf";
               run.LVResolucao = TLvR::p192;
               run.LVPaletaCor = TLvR::monocromatica;
           })
        << "export"
        << "datafile = ~/dados.txt|printer = Laser|fileprint = /tmp/a.prn|objects = 2|searchfile = S|"
           "validate = S|log = /tmp/a.log|bin1 = 1|bin2 = 0|intercala = 0|qtdintercala = 3|"
           "boneca = NOTA.1=7|copies = 65535|even = N|odd = N|splitpage = 4|beginpage = 5|endpage = 6|"
           "offsetx = 7|offsety = 8|duplex = 255|script = A=1,B=2|sqluser = joão|sqlpassword = segredo|"
           "sqldatabase = banco|ExportType = 3|ExportLocation = /tmp/a.pdf|resolution = 192|palette = 1|"
           "killfile = S|silence = S|";
    QTest::newRow("one side, trays not by turns")
        << Change([](TLvR &run) {
               run.LVDuplex = TLvR::d1Simplex;
               run.LVBandejaIntercala = TLvR::cFalse;
           })
        << "preview"
        << "datafile = ~/dados.txt|objects = 0|searchfile = N|validate = N|intercala = 1|even = S|odd = S|"
           "duplex = 0|killfile = N|silence = N|";
}

void LvrTest::commandFile()
{
    QFETCH(Change, change);
    QFETCH(QString, word);
    QFETCH(QString, lines);
    TLvR run;
    run.LVProjeto = at("nota.lvr");
    run.LVDatafile = at("dados.txt");
    change(run);
    QVERIFY2(run.Execute(), qPrintable(said->said.join(' ')));
    QCOMPARE(textOf("command.txt"), lines.replace("|", "\r\n"));
    const QStringList arguments = linesOf(textOf("arguments.txt"));
    QCOMPARE(arguments.size(), 3);
    QCOMPARE(arguments[0], word);
    QCOMPARE(arguments[1], "-p~/nota.lvr");
    QVERIFY(arguments[2].startsWith("-c~/TEMP/"));
}

void LvrTest::stepFile()
{
    TLvR run;
    run.LVTipoCmd = TLvR::cexport;
    run.LVDatafile = at("dados.txt");
    run.LVCopias = 2;
    run.LVImpares = false;
    run.LVTipoExportacao = TLvR::GIF;
    run.LVArquivoExportacao = "/tmp/a.gif";
    run.LVResolucao = TLvR::p144;
    run.LVoffsetY = 9;
    QVERIFY(run.SendStep(at("1.res")));
    QCOMPARE(textOf("1.res"),
             QString("step|export|~/dados.txt|||2|TRUE|FLASE|0|0|2|/tmp/a.gif|144|0|TRUE|TRUE|FLASE|FLASE|0|9||")
                 .replace("|", "\r\n"));
}

void LvrTest::refusals_data()
{
    QTest::addColumn<Change>("change");
    QTest::addColumn<QString>("message");
    QTest::newRow("no project") << Change([](TLvR &run) { run.LVProjeto += "x"; })
                                << "Arquivo de Projeto ~/nota.lvrx não foi localizado";
    QTest::newRow("no data") << Change([](TLvR &run) { run.LVDatafile += "x"; })
                             << "Arquivo de Dados ~/dados.txtx não foi localizado";
    QTest::newRow("no command file of the project's")
        << Change([](TLvR &run) { run.LVCnfFile = true; }) << "Arquivo CNF ~/nota.cnf não foi localizado";
    QTest::newRow("a line of its own") << Change([](TLvR &run) { run.LVPrinter = "Laser\nkillfile = S"; })
                                       << "Um parâmetro da execução contém quebra de linha";
}

void LvrTest::refusals()
{
    QFETCH(Change, change);
    QFETCH(QString, message);
    QFile::remove(at("arguments.txt"));
    TLvR run;
    run.LVProjeto = at("nota.lvr");
    run.LVDatafile = at("dados.txt");
    change(run);
    QVERIFY(!run.Execute());
    QCOMPARE(said->said.join(' ').replace(home.path(), "~"), message);
    QVERIFY(!QFile::exists(at("arguments.txt")));
}

void LvrTest::runtimeThatEndsEarly()
{
    install("exit 1\n");
    TLvR run;
    run.LVProjeto = at("nota.lvr");
    run.LVSQLPassword = "segredo";
    QVERIFY(!run.Execute());
    run.StepMode = true;
    QVERIFY(!run.Execute());
    QVERIFY(!run.Step());
    QCOMPARE(filesIn(at("TEMP/WDIRTEMP"), "*.*"), QStringList()); // no password stays behind
}

QTEST_GUILESS_MAIN(LvrTest)
#include "lvr_test.moc"
