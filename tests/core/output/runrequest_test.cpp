#include "output/exportrun.h"
#include "output/runrequest.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/printers.h"

#include <QTemporaryDir>
#include <QTest>

#include <variant>

class RunRequestTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void reads_data();
    void reads();
    void unreadable_data();
    void unreadable();
    void dataFileCommand_data();
    void dataFileCommand();
    void commandOfAStranger_data();
    void commandOfAStranger();
    void secretsStayOutOfLogs();
    void documents_data();
    void documents();

private:
    QTemporaryDir folder;
};

namespace {

using Member = std::variant<int RunParameters::*, QString RunParameters::*, std::optional<bool> RunParameters::*,
                            ExportFormat RunParameters::*>;
const std::pair<const char *, Member> members[] = {
    {"RunMode", &RunParameters::RunMode},
    {"ProjectFile", &RunParameters::ProjectFile},
    {"DataFile", &RunParameters::DataFile},
    {"PrinterName", &RunParameters::PrinterName},
    {"PrintFileName", &RunParameters::PrintFileName},
    {"ObjectsMode", &RunParameters::ObjectsMode},
    {"Bin1", &RunParameters::Bin1},
    {"Bin2", &RunParameters::Bin2},
    {"Interleave", &RunParameters::Interleave},
    {"InterleaveCount", &RunParameters::InterleaveCount},
    {"BonecaBin", &RunParameters::BonecaBin},
    {"Duplex", &RunParameters::Duplex},
    {"Copies", &RunParameters::Copies},
    {"OffsetX", &RunParameters::OffsetX},
    {"OffsetY", &RunParameters::OffsetY},
    {"PrintEven", &RunParameters::PrintEven},
    {"PrintOdd", &RunParameters::PrintOdd},
    {"SplitPages", &RunParameters::SplitPages},
    {"FirstPage", &RunParameters::FirstPage},
    {"LastPage", &RunParameters::LastPage},
    {"ExportType", &RunParameters::ExportType},
    {"ExportLocation", &RunParameters::ExportLocation},
    {"ExportResolution", &RunParameters::ExportResolution},
    {"ExportPdfPassword", &RunParameters::ExportPdfPassword},
    {"ExportPalette", &RunParameters::ExportPalette},
    {"ShowMessages", &RunParameters::ShowMessages},
    {"ScriptParameters", &RunParameters::ScriptParameters},
    {"SqlUser", &RunParameters::SqlUser},
    {"SqlPassword", &RunParameters::SqlPassword},
    {"SqlDatabase", &RunParameters::SqlDatabase},
    {"LogFileName", &RunParameters::LogFileName},
    {"DoneFile", &RunParameters::DoneFile},
    {"KeepDataFile", &RunParameters::KeepDataFile},
    {"AllowDataFileChoice", &RunParameters::AllowDataFileChoice},
    {"ValidateData", &RunParameters::ValidateData},
    {"InstanceFolderSuffix", &RunParameters::InstanceFolderSuffix},
};

QString valueOf(const RunParameters &run, const Member &member)
{
    return std::visit(
        [&run](auto which) -> QString {
            const auto &value = run.*which;
            if constexpr (std::is_same_v<decltype(value), const QString &>)
                return value;
            else if constexpr (std::is_same_v<decltype(value), const std::optional<bool> &>)
                return value ? *value ? "yes" : "no" : "";
            else
                return QString::number(int(value));
        },
        member);
}

// What differs from a request that asks for nothing: "Copies=2 SqlUser=ana". The start folder is "~".
QString asked(const RunRequest &request)
{
    QStringList changes;
    const auto add = [&changes](const char *name, const QString &value) {
        changes += QLatin1String(name) + u'=' + QString(value).replace(startFolder(), "~").replace("\r\n", ";");
    };
    for (const auto &[name, member] : members)
        if (const QString value = valueOf(request.run, member); value != valueOf({}, member))
            add(name, value);
    if (!request.ParamFile.isEmpty())
        add("ParamFile", request.ParamFile);
    if (request.StepModeRequested)
        add("StepModeRequested", "1");
    return changes.join(u' ');
}

} // namespace

void RunRequestTest::initTestCase()
{
    setProgramFolder(folder.path());
    PrinterDescription laser;
    laser.name = "Laser";
    laser.isDefault = true;
    installPrintSystem(std::make_unique<RecordingPrintSystem>(std::vector{laser}));
}

void RunRequestTest::reads_data()
{
    QTest::addColumn<QString>("arguments"); // between "|"
    QTest::addColumn<QString>("file");      // lines between "|"
    QTest::addColumn<QString>("expected");
    const auto row = [](const char *name, const char *arguments, const char *file, const char *expected) {
        QTest::newRow(name) << arguments << file << expected;
    };
    row("every switch, first half",
        "print|-Pa.lvr|-Db.txt|-SS|-VS|-Gc.log|-Q1|-WLaser 2|-Fd.prn|-B1|-$B12|-$B23|-$IT0|-$IQ4|-$BOA.1=7|-$DU1|-N2",
        "",
        "RunMode=1 ProjectFile=~/a.lvr DataFile=~/b.txt PrinterName=Laser 2 PrintFileName=~/d.prn ObjectsMode=1 "
        "Bin1=2 Bin2=3 Interleave=yes InterleaveCount=4 BonecaBin=A.1=7 Duplex=2 Copies=2 LogFileName=~/c.log "
        "AllowDataFileChoice=yes ValidateData=yes InstanceFolderSuffix=1");
    row("every switch, second half",
        "export|-EN|-OS|-I2|-J9|-ZX-5|-ZY6|-X3|-Tx\\y.pdf|-R144|-L1|-YS|-KS|-Aa=1,b=2|-Uana|-Hx|-Mbase|-@pronto", "",
        "RunMode=2 OffsetX=-5 OffsetY=6 PrintEven=no PrintOdd=yes FirstPage=2 LastPage=9 ExportType=3 "
        "ExportLocation=~/x/y.pdf ExportResolution=1 ExportPalette=1 ShowMessages=no ScriptParameters=a=1;b=2; "
        "SqlUser=ana SqlPassword=x SqlDatabase=base DoneFile=~/pronto KeepDataFile=no");
    row("every key, first half", "",
        "datafile = b.txt|searchfile=s|validate=S|log=c.log|printer=default|fileprint=d.prn|objects=2|bin1=2|bin2=3|"
        "intercala=0|qtdintercala=4|boneca=A.1=7|duplex=0|copies=2|manual=s",
        "DataFile=~/b.txt PrinterName=Laser PrintFileName=~/d.prn ObjectsMode=2 Bin1=2 Bin2=3 Interleave=yes "
        "InterleaveCount=4 BonecaBin=A.1=7 Duplex=1 Copies=2 LogFileName=~/c.log AllowDataFileChoice=yes "
        "ValidateData=yes "
        "StepModeRequested=1");
    row("every key, second half", "",
        "even=n|odd=s|splitpage=3|beginpage=2|endpage=9|offsetx=-5|offsety=6|exporttype=0|exportlocation=/x.pdf|"
        "resolution=288|palette=0|silence=s|killfile=s|script=a=1,b=2|sqluser=ana|sqlpassword=x|sqldatabase=base",
        "OffsetX=-5 OffsetY=6 PrintEven=no PrintOdd=yes SplitPages=3 FirstPage=2 LastPage=9 ExportType=0 "
        "ExportLocation=/x.pdf ExportResolution=3 ExportPalette=0 ShowMessages=no ScriptParameters=a=1;b=2; "
        "SqlUser=ana SqlPassword=x SqlDatabase=base KeepDataFile=no");
    row("the switch wins", "-N2|-EN|-Db.txt", "copies=5|even=s|datafile=c.txt|endpage=7",
        "DataFile=~/b.txt Copies=2 PrintEven=no LastPage=7");
    row("the file wins for the database", "-Uana|-Hx", "sqluser=eva|sqlpassword=|script=b",
        "ScriptParameters=b; SqlUser=eva SqlPassword=x");
    row("a later switch wins, parameters add up", "-N2|-Aa|-N3|-Ab", "script=c", "Copies=3 ScriptParameters=a;b;c;");
    row("a folder is no file", "-Tpasta/", "exportlocation=pasta\\", "");
    row("a value with commas", "-AA=1,B=um,dois,C=3", "", "ScriptParameters=A=1;B=um,dois;C=3;");
    row("-SP is -S too", "-SP10", "", "SplitPages=10 AllowDataFileChoice=no");
    row("what is no number", "-Nx|-X9|-X-1|-B7|-L10|-$DUx", "bin1=x|exporttype=-3|objects=12|palette=2", "");
    row("duplex of the printer", "-$DU5", "", "Duplex=255");
    row("duplex of the project", "-$DU-1", "", "");
    row("a password of digits", "-R150", "", "ExportPdfPassword=150");
    row("a password in the file wins", "-R96", "resolution=abc", "ExportPdfPassword=abc");
    row("an empty line takes no password away", "-Rabc", "resolution=|even=", "ExportPdfPassword=abc");
    row("the first line with a name wins", "", "COPIES = 2|copies = 3", "Copies=2");
    row("quotes around a value", "", "copies=\"2\"|exportlocation=\"a b.pdf\"|script=\"A\",\"B\"|sqluser=\"\"",
        "Copies=2 ExportLocation=~/a b.pdf ScriptParameters=\"A\";\"B\";");
    row("addresses stay", "-Tmailto:a:b|-DFTP:ftp://x", "", "DataFile=FTP:ftp://x ExportLocation=mailto:a:b");
    row("the sample data", "-D%default%", "", "DataFile=%default%");
}

void RunRequestTest::reads()
{
    QFETCH(QString, arguments);
    QFETCH(QString, file);
    QFETCH(QString, expected);
    RunParameters run;
    RunRequest request(run);
    request.readArguments(arguments.split(u'|'));
    request.readCommandFile(file.replace(u'|', "\r\n"));
    QCOMPARE(asked(request), expected);
}

void RunRequestTest::unreadable_data()
{
    QTest::addColumn<QString>("arguments"); // between "|"
    QTest::addColumn<QString>("file");      // lines between "|"
    QTest::addColumn<QString>("expected");
    const auto row = [](const char *name, const char *arguments, const char *file, const char *expected) {
        QTest::newRow(name) << arguments << file << expected;
    };
    row("switches", "print|-$DU=1|-V=S|-N=2|--copies=2|-X=3|-L7|-$IT=0", "",
        "-$DU=1 -V=S -N=2 --copies=2 -X=3 -L7 -$IT=0");
    row("lines of a file", "", "copies = dois|validate = sim|duplex=x|exporttype=9|outra=x",
        "copies = dois validate = sim duplex=x exporttype=9");
    row("no secrets", "--sqlpassword=segredo|--resolution=segredo", "", "--*** --***");
    row("what programs write", "-$DU5|-$DU-1|-X-1|-cs|-V|-N|-E|-|-SP10|-SSim|-YS|-KN|-R=1|-H=1|-W=a",
        "duplex=255|objects=-1|even=N|killfile=s|log=|intercala=1", "");
}

void RunRequestTest::unreadable()
{
    QFETCH(QString, arguments);
    QFETCH(QString, file);
    RunParameters run;
    RunRequest request(run);
    request.readArguments(arguments.split(u'|'));
    request.readCommandFile(file.replace(u'|', "\r\n"));
    QTEST(request.unusedWords, "expected");
    QCOMPARE(request.refusal, QString());
}

void RunRequestTest::dataFileCommand_data()
{
    QTest::addColumn<QByteArray>("data");
    QTest::addColumn<QStringList>("arguments"); // "~" is the data file
    QTest::addColumn<QStringList>("expected");
    const QByteArray line = "@command@  EXPORT  -Pa.lvr \"-Tuma pasta/b.pdf\"\r\n@BEGIN_PAGE A\r\n";
    const QStringList words{"EXPORT", "-Pa.lvr", "-Tuma pasta/b.pdf"};
    QTest::newRow("its words come first, the others win")
        << line << QStringList{"-N2", "~", "-J1"} << words + QStringList{"-N2", "-J1", "-d~"};
    QTest::newRow("another data file") << line << QStringList{"~", "-Dc.txt"} << words + QStringList{"-Dc.txt"};
    QTest::newRow("no command in it") << QByteArray("a\r\nb\r\n") << QStringList{"PRINT", "~"}
                                      << QStringList{"PRINT", "~"};
    QTest::newRow("too long to be seen") << "@COMMAND@ " + QByteArray(1024, 'x') + "\r\n"
                                         << QStringList{"~"} << QStringList{"~"};
    for (const char *name : {"nota.lvr", "notas.QDX"})
        QTest::newRow(name) << line << QStringList{name} << QStringList{QLatin1String("-P") + name};
    QTest::newRow("a project among others")
        << QByteArray() << QStringList{"PRINT", "nota.lvr"} << QStringList{"PRINT", "nota.lvr"};
    QTest::newRow("no such file") << line << QStringList{"PRINT", "falta.txt"} << QStringList{"PRINT", "falta.txt"};
}

void RunRequestTest::dataFileCommand()
{
    QFETCH(QByteArray, data);
    QFETCH(QStringList, arguments);
    QFETCH(QStringList, expected);
    const QString path = folder.filePath("dados.txt");
    QVERIFY(replaceFile(path, data));
    const auto words = withDataFileCommand(arguments.replaceInStrings("~", path));
    QVERIFY(words);
    QCOMPARE(words->words, expected.replaceInStrings("~", path));
}

void RunRequestTest::commandOfAStranger_data()
{
    QTest::addColumn<QString>("words"); // between "|"; the data file lies in the start folder, "~"
    QTest::addColumn<QString>("expected");
    const auto row = [](const char *name, const QString &words, const QString &expected) {
        QTest::newRow(name) << words << expected;
    };
    const QString mail = "MAILTO:host:ana:25:Loja:l@x.com:Ana:a@x.com:Oi:";
    row("beside the data", "-@pronto|-Csub/../pedido.cnf|-Gsub/a.log",
        "LogFileName=~/sub/a.log DoneFile=~/pronto ParamFile=~/pedido.cnf");
    row("elsewhere", "-@/etc/motd|-Csub/letter.lvr|-G.bashrc|-N2", "Copies=2");
    row("a text", "-T" + mail + "$$ dados.txt", "ExportLocation=" + mail + "$$~/dados.txt");
    row("a text that isn't there", "-T" + mail + "$$falta.htm", "ExportLocation=" + mail);
    row("behind links", "-@atalho|-Cpasta/../atalho|-N2", "Copies=2");
    row("its command file", "-Cpedido.cnf", "Copies=3 ParamFile=~/pedido.cnf"); // has "manual", too
    row("a secret as text", "-T" + mail + "$$/etc/passwd", "ExportLocation=" + mail);
    row("no file", "-T" + mail + "a: $$5", "ExportLocation=" + mail + "a: $$5");
}

void RunRequestTest::commandOfAStranger()
{
    QFETCH(QString, words);
    QFETCH(QString, expected);
    const QString before = startFolder();
    setStartFolder(folder.path());
    RunParameters run;
    RunRequest request(run);
    QFile::link("/etc/passwd", folder.filePath("atalho"));
    request.readArguments(words.split(u'|'), folder.filePath("dados.txt"));
    if (words == "-Cpedido.cnf")
        request.readCommandFile("manual = s\r\ncopies = 3", folder.filePath("dados.txt"));
    const QString found = asked(request);
    setStartFolder(before);
    QCOMPARE(found, expected);
}

void RunRequestTest::secretsStayOutOfLogs()
{
    const QString text = loggedArguments({"EXPORT", "-Hsegredo", "-Rsegredo", "-Uana", "-ASENHA=segredo",
                                          "-TMAILTO:smtp:ana|segredo|S:25", "-DFTP:ftp://ana:segredo@host:21/a.txt"});
    QVERIFY2(!text.contains("segredo"), qPrintable(text));
    for (const char *kept : {"EXPORT", "-Uana", "MAILTO:smtp:ana", "ftp://ana:", "host:21/a.txt"})
        QVERIFY2(text.contains(kept), qPrintable(text));
}

void RunRequestTest::documents_data()
{
    // Of the pages from 1; "-" has none, "_" and "0" are blank, "=" with the same address, "a" is a sheet half full,
    // "2" a second copy.
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("documents");
    QTest::newRow("a new key begins a document") << "A-AB-C"
                                                 << "1-3 4-5 6-6";
    QTest::newRow("without a key before it, a page is alone") << "-AA"
                                                              << "1-1 2-3";
    QTest::newRow("no keys") << "---"
                             << "1-1 2-2 3-3";
    QTest::newRow("keys left blank") << "A__-"
                                     << "1-1 2-2 3-4";
    QTest::newRow("keys of zeros") << "A00-0=B"
                                   << "1-1 2-2 3-4 5-6 7-7";
    QTest::newRow("a sheet that isn't full") << "AaBbb"
                                             << "1-2 3-5";
    QTest::newRow("a copy without its first") << "A2"
                                              << "1-1 2-2";
    QTest::newRow("the same key again, later") << "ABA"
                                               << "1-1 2-2 3-3";
}

void RunRequestTest::documents()
{
    QFETCH(QString, keys);
    QFETCH(QString, documents);
    PageIndex index;
    for (const QChar key : keys) {
        TFileIndex entry;
        entry.KeyOffset = index.keys.size();
        entry.Via = key == u'2' ? 2 : 1;
        if (key != u'-')
            index.keys += QByteArray(key == u'_' ? 0 : 1, key == u'=' ? '0' : key.toUpper().toLatin1()) +
                          (key.isLower() ? "@0@" : "@");
        entry.KeyLength = quint32(index.keys.size() - entry.KeyOffset);
        index.entries.push_back(entry);
    }
    QStringList found;
    const auto isAddressedAsBefore = [&keys](int page) { return keys[page - 1] == u'='; };
    for (const PageRange &range : documentsByKey(index, {1, index.count()}, isAddressedAsBefore))
        found += QString("%1-%2").arg(range.first).arg(range.last);
    QCOMPARE(found.join(u' '), documents);
    const PageRange last{index.count(), index.count()}; // a range may begin inside a document
    QCOMPARE(documentsByKey(index, last), std::vector{last});
}

QTEST_GUILESS_MAIN(RunRequestTest)
#include "runrequest_test.moc"
