#include "deliveryservers.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "store/projecttext.h"

#include <QDirIterator>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>

#include <grp.h>
#include <sys/stat.h>
#include <unistd.h>

// Documents on their way to people: what lvrun sends, real servers receive.
class DeliveriesTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();

    void everybodyGetsTheirOwn();
    void unsent_data();
    void unsent();
    void killed();
    void answeredAfterKill();
    void sameCommandAgain();
    void dataFileThatStays();
    void startedTwice();
    void dataWrittenMeanwhile();
    void serverTroubles_data();
    void serverTroubles();
    void attachments_data();
    void attachments();
    void faults_data();
    void faults();
    void byFtp();
    void documentArchive_data();
    void documentArchive();
    void colleagues();

private:
    struct Customer
    {
        QString name, email;
    };
    QString at(const QString &name) const { return home.filePath(name); }
    // Two pages for each, the second one without a key.
    void writeData(const QList<Customer> &customers)
    {
        QString text;
        for (qsizetype i = 0; i < customers.size(); ++i)
            for (const QString &page : {"AVISO|" + QString::number(i + 1), QString("ANEXO")})
                text += QString("@BEGIN_PAGE %1|%2|%3|s%4|@END_PAGE|")
                            .arg(page, customers[i].name, customers[i].email, QString::number(i + 1));
        QVERIFY(replaceFile(at("dados.txt"), toAnsi(text.replace('|', "\r\n"))));
    }
    int lvrun(const QStringList &asked)
    {
        QFile::remove(at("lvrun.log"));
        const auto end = runProgram(BUILD_FOLDER "/bin/lvrun",
                                    QStringList{"EXPORT", "-Paviso.lvr", "-Ddados.txt", "-YS"} + asked, home.path());
        log = QFile::exists(at("lvrun.log")) ? fromAnsi(*readFile(at("lvrun.log"))) : QString();
        return end ? end->exitCode : -1;
    }
    QString toCustomers() const
    {
        return QString("-TMAILTO:localhost:ana|s3|nha|S:%1:Loja:loja@exemplo.com:[NOME]:[EMAIL]:Aviso:Olá@")
            .arg(servers.smtp);
    }
    QStringList recipients() const // in the order in which their mails arrived
    {
        return servers.arrived()
            .filter("X-Envelope")
            .replaceInStrings(QRegularExpression("X-Envelope: \\S+ (\\S+)@.*"), "\\1");
    }

    QTemporaryDir home;
    DeliveryServers servers;
    QString log;
};

void DeliveriesTest::initTestCase()
{
    setProgramFolder(home.path());
    qputenv("LUMIVARTA_HOME", QFile::encodeName(home.path()));
    QVERIFY(QFile::link(BUILD_FOLDER "/bin/TABLES", at("TABLES")));
    const auto packed = packProjectText(SOURCE_FOLDER "/tests/programs/aviso", at("aviso.lvr"));
    QVERIFY2(packed, packed ? "" : qPrintable(packed.error().text));
    QVERIFY(servers.start(home.path()));
}

void DeliveriesTest::init()
{
    servers.forgetMails();
    QFile::remove(at("emailsilence.txt"));
    QDir(at("TEMP/ENVIOS")).removeRecursively(); // each test begins without earlier deliveries
    writeData({{"Ana", "ana@x.com"}, {"Bia", "bia@x.com"}, {"Caio", "caio@x.com"}});
}

void DeliveriesTest::everybodyGetsTheirOwn()
{
    QList<Customer> customers;
    for (int i = 1; i <= 50; ++i)
        customers += {QString("Cliente n%1").arg(i), QString("c%1@x.com").arg(i)};
    writeData(customers);
    QVERIFY2(lvrun({"-X3", toCustomers()}) == 0, qPrintable(log));
    // Each mail: its number in the address, in the name, and on both pages of its PDF.
    static const QString check = R"py(
import email, email.policy, glob, re, subprocess, sys
folder, names, numbers = sys.argv[1], [], []
for name in sorted(glob.glob(folder + "/*.eml")):
    mail = email.message_from_binary_file(open(name, "rb"), policy=email.policy.default)
    number = re.search(r" c(\d+)@x.com", mail["X-Envelope"]).group(1)
    assert str(mail["To"]) == "Cliente n%s <c%s@x.com>" % (number, number), mail["To"]
    (part,) = mail.iter_attachments()
    assert part.get_filename() == "AVISOS.pdf", part.get_filename()
    open(name + ".pdf", "wb").write(part.get_content())
    names.append(name + ".pdf")
    numbers.append(number)
subprocess.run(["qpdf", "--empty", "--pages"] + names + ["--", folder + "/all.pdf"], check=True)
text = subprocess.run(["pdftotext", folder + "/all.pdf", "-"], check=True, capture_output=True, text=True).stdout
shown = re.findall(r"Cliente n(\d+)", text)
assert shown == [number for number in numbers for page in (1, 2)], shown[:20]
print(len(set(numbers)))
)py";
    const auto checked = runProgram("/usr/bin/python3", {"-c", check, home.path()});
    QVERIFY(checked);
    QCOMPARE(checked->output, QByteArray("50\n"));
    QCOMPARE(filesIn(at("TEMP/WDIRTEMP"), "*"), QStringList());
}

void DeliveriesTest::unsent_data()
{
    QTest::addColumn<QString>("third"); // the address of the third of five
    QTest::addColumn<bool>("silently");
    QTest::addColumn<int>("arrive");
    QTest::addColumn<QString>("reason");
    QTest::addColumn<QString>("rest");
    QTest::newRow("a refusal stops the run")
        << "recusado@x.com" << false << 2 << "(3): Recusado pelo servidor, recusado@x.com: 550"
        << "-I5 -J10";
    QTest::newRow("or not") << "recusado@x.com" << true << 4 << "(3): Recusado pelo servidor, recusado@x.com: 550"
                            << "-I5 -J6";
    QTest::newRow("the server goes away") << "sumido@x.com" << false << 2 << "interrompeu a conex"
                                          << "-I5 -J10";
    QTest::newRow("no address") << "" << false << 4 << "sem endere"
                                << "-I5 -J6";
}

// What the log names is sent by a second run, and nobody gets two.
void DeliveriesTest::unsent()
{
    QFETCH(QString, third);
    QFETCH(bool, silently);
    QFETCH(int, arrive);
    QFETCH(QString, reason);
    QFETCH(QString, rest);
    if (silently)
        QVERIFY(replaceFile(at("emailsilence.txt"), QByteArray()));
    QList<Customer> customers{
        {"Ana", "ana@x.com"}, {"Bia", "bia@x.com"}, {"Caio", third}, {"Dora", "dora@x.com"}, {"", "eva@x.com"}};
    writeData(customers);
    QCOMPARE(lvrun({"-X3", toCustomers()}), 1);
    QCOMPARE(recipients().size(), arrive);
    QVERIFY2(log.contains(reason), qPrintable(log));
    QVERIFY2(log.contains("Paginas nao enviadas: " + rest + "\r\n"), qPrintable(log));
    QVERIFY(!log.contains("s3|nha"));

    customers[2].email = "caio@x.com";
    writeData(customers);
    QVERIFY2(lvrun(QStringList{"-X3", toCustomers()} + rest.split(' ')) == 0, qPrintable(log));
    QStringList all = recipients();
    all.sort();
    QCOMPARE(all, QStringList({"ana", "bia", "caio", "dora", "eva"}));
}

// Wrong addresses, refused ones, and a run that is killed again and again: the same command reaches everybody once.
void DeliveriesTest::killed()
{
    QVERIFY(replaceFile(at("emailsilence.txt"), QByteArray()));
    QList<Customer> customers;
    for (int i = 1; i <= 40; ++i)
        customers += {QString("Cliente %1").arg(i), QString("c%1@x.com").arg(i)};
    const QList<Customer> right = customers;
    customers[6].email = "c7@x,com";
    customers[12].email = "recusado@x.com";
    customers[26].email = "<c27@x.com>";
    customers[32].email.clear();
    writeData(customers);
    const QStringList command{"-X3", toCustomers()};
    // Counted without reading them, or all would have arrived on a busy machine before the kill.
    const auto mails = [this] { return filesIn(home.path(), "*.eml").size(); };
    QString logs;
    for (int kill = 0; kill < 5; ++kill) {
        QProcess run;
        run.setWorkingDirectory(home.path());
        const qsizetype before = mails();
        run.start(BUILD_FOLDER "/bin/lvrun", QStringList{"EXPORT", "-Paviso.lvr", "-Ddados.txt", "-YS"} + command);
        QTRY_VERIFY_WITH_TIMEOUT(mails() > before + kill, 60000);
        if (kill == 0) {
            QCOMPARE(lvrun(command), 1);
            QVERIFY2(log.contains("em andamento"), qPrintable(log));
        }
        run.kill();
        QVERIFY(run.waitForFinished());
        logs += fromAnsi(*readFile(at("lvrun.log")));
    }
    QCOMPARE(lvrun(command), 1);
    QCOMPARE(log.count("Paginas nao enviadas"), 4);
    QStringList all = recipients();
    QVERIFY(all.removeDuplicates() <= (logs + log).count("pode chegar duas vezes"));
    QCOMPARE(all.size(), 36);

    // Whoever corrects the addresses has the others left alone.
    servers.forgetMails();
    writeData(right);
    QVERIFY2(lvrun(command) == 0, qPrintable(log));
    QCOMPARE(recipients(), QStringList({"c7", "c13", "c27", "c33"}));
    for (QDirIterator left(at("TEMP"), QDir::Files, QDirIterator::Subdirectories); left.hasNext();) {
        const QByteArray text = *readFile(left.next()); // no document, no address, no password
        QVERIFY2(text.size() < 20000 && !text.contains("x.com") && !text.contains("nha"), qPrintable(left.filePath()));
    }
}

// The mail program goes on when the run that asked it is killed. What it answers then counts for every later command,
// also for one with other pages.
void DeliveriesTest::answeredAfterKill()
{
    const QString sender = at("lv_email1");
    QVERIFY(replaceFile(sender, "#!/bin/sh\nto=$(sed -n 7p \"$1\" | tr -d '\\r')\necho $to >>para.txt\n"
                                "case $to in ana*|bia*) kill -9 $PPID;; esac\necho OK >\"$1\"\n"));
    QVERIFY(QFile::setPermissions(sender, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    const QStringList all{"-X3", toCustomers()}, rest = all + QStringList{"-I3"};
    for (const QStringList &command : {all, rest, all})
        lvrun(command);
    QCOMPARE(*readFile(at("para.txt")), QByteArray("ana@x.com\nbia@x.com\ncaio@x.com\n"));

    // A server that didn't confirm the mail may have it.
    init();
    QVERIFY(replaceFile(sender, "#!/bin/sh\nkill -9 $PPID\nprintf 'O servidor interrompeu a conex\\343o e n\\343o "
                                "confirmou a mensagem, que pode ter chegado' >\"$1\"\n"));
    lvrun(all);
    QVERIFY(QFile::remove(sender));
    QCOMPARE(lvrun(all), 0);
    QVERIFY2(log.contains("duas vezes a ana@x.com"), qPrintable(log));
    QCOMPARE(recipients().size(), 3);
}

void DeliveriesTest::sameCommandAgain()
{
    const auto arrive = [this](const QStringList &more, int status, const QStringList &expected) {
        servers.forgetMails();
        QVERIFY2(lvrun(QStringList{"-X3", toCustomers()} + more) == status, qPrintable(log));
        QCOMPARE(recipients(), expected);
    };
    writeData({{"Ana", "ana@x.com"}, {"Bia", "recusado@x.com"}, {"Caio", "caio@x.com"}, {"Dora", "recusada"}});
    arrive({}, 1, {"ana"});
    arrive({}, 1, {"caio"}); // the refused one comes last
    arrive({}, 1, {});
    arrive({"-I1"}, 1, {"ana", "caio"});
    writeData({{"Ana", "ana@x.com"}, {"Bia", "recusado@x.com"}, {"Caio", "caio@x.com"}, {"Davi", "recusada"}});
    arrive({}, 1, {}); // corrected, and wrong again
    QVERIFY2(log.contains(": enviados 2, faltam 2"), qPrintable(log));
    for (int time = 0; time < 2; ++time)
        arrive({"-I5", "-J6"}, 0, {"caio"}); // chosen pages are sent each time
    QVERIFY2(log.contains("Outra vez os documentos de"), qPrintable(log));
    writeData({{"Ana", "ana@x.com"}, {"Bia", "bia@x.com"}, {"Caio", "caio@x.com"}, {"Davi", "davi@x.com"}});
    arrive({"-I7", "-J8"}, 0, {"davi"});
    arrive({}, 0, {"bia"}); // the others have learned of it
    // A server that broke off may have the mail: it is sent once more behind all others, and named.
    writeData({{"Ana", "duvida@x.com"}, {"Bia", "bia@x.com"}});
    arrive({}, 1, {"duvida"});
    QVERIFY2(log.contains("pode ter chegado"), qPrintable(log));
    arrive({}, 1, {"duvida"});
    QVERIFY2(log.contains("pode chegar duas vezes a duvida@x.com"), qPrintable(log));
    // Whoever was refused doesn't keep the others from the next letter.
    init();
    for (const char *month : {"1", "2"}) {
        writeData({{QString("Bia") + month, "recusado@x.com"}, {QString("Ana") + month, "ana@x.com"}});
        arrive({}, 1, *month == '1' ? QStringList() : QStringList("ana"));
    }
    init();
    for (int time = 0; time < 2; ++time)
        arrive({}, 0, {"ana", "bia", "caio"});
    arrive({toCustomers().replace("[EMAIL]", "[MAIL]")}, 1, {});
    QCOMPARE(log.count("O campo MAIL não existe no projeto"), 1);
}

// It goes when everybody has his document, and lies aside while somebody has to help.
void DeliveriesTest::dataFileThatStays()
{
    const auto arrive = [this](const QStringList &more, int status, const QStringList &expected) {
        servers.forgetMails();
        QVERIFY2(lvrun(QStringList{"-X3", toCustomers()} + more) == status, qPrintable(log));
        QCOMPARE(recipients(), expected);
    };
    const auto lyingAside = [this] { return filesIn(at("ANT"), "*-dados.txt"); };
    const QList<Customer> right{{"Ana", "ana@x.com"}, {"Bia", "bia@x.com"}, {"Caio", "caio@x.com"}};
    const QList<Customer> oneLacks{right[0], {"Bia", ""}, right[2]};
    const QString accountant = toCustomers().replace("[NOME]:[EMAIL]", "Zeca:zeca@x.com");
    struct
    {
        QStringList before, more; // behind the letter to all, which lacks one
        QStringList arrive;
    } const cases[]{{{"-KS"}, {}, {}},
                    {{"-KS", "-I1", "-J4"}, {"-KS", "-I5"}, {"caio"}},
                    {{}, {"-KS", accountant}, {"zeca"}},
                    {{}, {"-KS", "-Tsaida.pdf"}, {}}};
    QVERIFY(replaceFile(at("emailsilence.txt"), QByteArray()));
    for (const auto &[before, more, expected] : cases) {
        QDir(at("TEMP/ENVIOS")).removeRecursively();
        writeData(oneLacks);
        arrive(before, 1, before.contains("-J4") ? QStringList("ana") : QStringList({"ana", "caio"}));
        if (!more.isEmpty()) {
            QCOMPARE(lyingAside().size(), 0);
            arrive(more, 0, expected);
        }
        QVERIFY2(!QFile::exists(at("dados.txt")) && lyingAside().size() == 1, qPrintable(log));
        const QString place = "ANT/" + lyingAside()[0];
        QVERIFY2(log.contains(at(place)), qPrintable(log));
        // The next data don't meet it, and whoever is corrected there gets his alone.
        writeData(right);
        arrive({"-KS", toCustomers().replace(":Aviso:", ":Novo:")}, 0, {"ana", "bia", "caio"});
        writeData(right);
        QVERIFY(moveOver(at("dados.txt"), at(place)));
        arrive({"-KS", "-D" + place}, 0, {"bia"});
        QVERIFY2(!QFile::exists(at("ANT")), qPrintable(log));
    }
    // Where nobody else is left, a closed mailbox holds up no other data.
    init();
    QVERIFY(replaceFile(at("emailsilence.txt"), QByteArray()));
    writeData({{"Ana", "recusado@x.com"}, {"Bia", ""}});
    arrive({"-KS"}, 1, {});
    QVERIFY2(!QFile::exists(at("dados.txt")) && QDir(at("ANT")).removeRecursively(), qPrintable(log));
    // Ten refusals in a row mean the sender, and everybody gets his later.
    init();
    QVERIFY(replaceFile(at("emailsilence.txt"), QByteArray()));
    writeData(QList<Customer>(12, {"Ana", "recusado@x.com"}));
    arrive({"-KS"}, 1, {});
    QCOMPARE(log.count("recusado@x.com: 550"), 10);
    QVERIFY2(QFile::exists(at("dados.txt")) && lyingAside().isEmpty(), qPrintable(log));
    // A server that is down has nothing to do with them.
    init();
    const QString dated = toCustomers().replace(":Aviso:", ":Aviso de 01/02:");
    arrive({"-KS", QString(dated).replace(QString::number(servers.smtp), "1")}, 1, {});
    QVERIFY(QFile::exists(at("dados.txt")));
    arrive({"-KS", QString(dated).replace("01/02", "02/02")}, 0, {"bia", "caio", "ana"});
    QVERIFY(!QFile::exists(at("dados.txt")));
    // What somebody has sent by hand meanwhile isn't sent again.
    init();
    writeData(right);
    arrive({"-KS", toCustomers().replace(QString::number(servers.smtp), "1")}, 1, {});
    arrive({}, 0, {"bia", "caio", "ana"});
    arrive({"-KS"}, 0, {});
    QVERIFY2(!QFile::exists(at("dados.txt")), qPrintable(log));
    // Lots: all have -KS, in any order, or only the last one.
    const QStringList half{"-J4"}, rest{"-I5", "-J6"}, deletes{"-KS"};
    for (const auto &[first, second] : {std::pair(half + deletes, rest), {rest + deletes, half}, {half, rest}}) {
        init();
        writeData(right);
        const QStringList both{"ana", "bia"}, one{"caio"};
        arrive(first, 0, first.contains("-J4") ? both : one);
        QVERIFY(QFile::exists(at("dados.txt")));
        arrive(second + deletes, 0, first.contains("-J4") ? one : both);
        QVERIFY2(!QFile::exists(at("dados.txt")), qPrintable(log));
    }
}

// The second one is refused, and the data go with the first: else the next night's start would mail everybody again.
// With another number it is a letter of its own.
void DeliveriesTest::startedTwice()
{
    const QString sender = at("lv_email1");
    const auto removed = qScopeGuard([&sender] { QFile::remove(sender); });
    for (const bool isSame : {true, false}) {
        init();
        QFile::remove(at("outro"));
        QFile::remove(at("para.txt"));
        const QString other = BUILD_FOLDER "/bin/lvrun EXPORT -Paviso.lvr -Ddados.txt -YS -X3 -KS '" +
                              toCustomers().replace(":Aviso:", isSame ? ":Aviso:" : ":Aviso 2:") + "'";
        QVERIFY(replaceFile(sender, "#!/bin/sh\necho >>para.txt\n[ -f outro ] || { >outro; " + other.toUtf8() +
                                        "; }\necho OK >\"$1\"\n"));
        QVERIFY(QFile::setPermissions(sender, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
        QVERIFY2(lvrun({"-X3", "-KS", toCustomers()}) == 0, qPrintable(log));
        QCOMPARE(log.contains("em andamento"), isSame);
        QCOMPARE(readFile(at("para.txt"))->size(), isSame ? 3 : 6);
        QVERIFY2(!QFile::exists(at("dados.txt")), qPrintable(log));
    }
}

// Whoever got his mail has it, and the next start sends what was added.
void DeliveriesTest::dataWrittenMeanwhile()
{
    const QString sender = at("lv_email1");
    const auto removed = qScopeGuard([&sender] { QFile::remove(sender); });
    for (const char *change :
         {"cat novo.txt >>dados.txt", "cat dados.txt novo.txt >outro.txt; mv outro.txt dados.txt"}) {
        init();
        QFile::remove(at("para.txt"));
        const QByteArray dora = "@BEGIN_PAGE AVISO\r\n4\r\nDora\r\ndora@x.com\r\ns4\r\n@END_PAGE\r\n";
        QVERIFY(replaceFile(at("novo.txt"), dora));
        QVERIFY(replaceFile(
            sender, QByteArray("#!/bin/sh\nsed -n 7p \"$1\" | tr -d '\\r' >>para.txt\n[ ! -f novo.txt ] || { ") +
                        change + "; rm novo.txt; }\necho OK >\"$1\"\n"));
        QVERIFY(QFile::setPermissions(sender, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
        QVERIFY2(lvrun({"-X3", "-KS", toCustomers()}) == 1, qPrintable(log));
        QVERIFY2(lvrun({"-X3", "-KS", toCustomers()}) == 0, qPrintable(log));
        QCOMPARE(*readFile(at("para.txt")), QByteArray("ana@x.com\nbia@x.com\ncaio@x.com\ndora@x.com\n"));
        QVERIFY(!QFile::exists(at("dados.txt")));
    }
}

// What each document would meet again ends the run even when it goes on silently: a refused login would lock the
// account.
void DeliveriesTest::serverTroubles_data()
{
    QTest::addColumn<QString>("password");
    QTest::addColumn<bool>("isThere");
    QTest::addColumn<QString>("reason");
    QTest::addColumn<int>("tries");
    QTest::newRow("login") << "errada" << true << "Usu" << 1;
    QTest::newRow("no server") << "s3|nha" << false << "O servidor n" << 3;
}

void DeliveriesTest::serverTroubles()
{
    QFETCH(QString, password);
    QFETCH(bool, isThere);
    QFETCH(QString, reason);
    QFETCH(int, tries);
    QVERIFY(replaceFile(at("emailsilence.txt"), QByteArray()));
    writeData({{"A", "a@x.com"}, {"B", "b@x.com"}, {"C", "c@x.com"}, {"D", "d@x.com"}, {"E", "e@x.com"}});
    QString target = toCustomers().replace("s3|nha", password);
    if (!isThere)
        target.replace(QString::number(servers.smtp), "1");
    QCOMPARE(lvrun({"-X3", target}), 1);
    QCOMPARE(log.count(reason), tries);
    QVERIFY2(log.contains("-I1 -J10"), qPrintable(log));
    // The right way to the server makes it no other delivery.
    QVERIFY2(lvrun({"-X3", toCustomers()}) == 0, qPrintable(log));
    QStringList all = recipients();
    all.sort();
    QCOMPARE(all, QStringList({"a", "b", "c", "d", "e"}));
}

void DeliveriesTest::attachments_data()
{
    QTest::addColumn<QStringList>("more");
    QTest::addColumn<QString>("data"); // of the second customer's second page
    QTest::addColumn<QStringList>("files");
    QTest::addColumn<int>("mails");
    const QString good = "|Bia|bia@x.com|s2|";
    QTest::newRow("data") << QStringList{"-X0"} << good << QStringList{"text/plain AVISOS.txt"} << 3;
    QTest::newRow("pictures of both pages")
        << QStringList{"-X2"} << good << QStringList{"image/gif AVISOS_3.gif", "image/gif AVISOS_4.gif"} << 3;
    QTest::newRow("document archive") << QStringList{"-X4"} << good
                                      << QStringList{"application/octet-stream AVISOS.qdx"} << 3;
    QTest::newRow("page that can't be drawn") << QStringList{"-X3"} << "|Bia|bia@x.com|s2||||x|" << QStringList() << 2;
    QTest::newRow("pages of two people") << QStringList{"-X3"} << "|Eva|eva@x.com|s2|" << QStringList() << 2;
    QTest::newRow("password of each document")
        << QStringList{"-X3", "-R[SENHA]"} << good << QStringList{"application/pdf AVISOS.pdf"} << 3;
    QTest::newRow("no password where there should be one")
        << QStringList{"-X3", "-R[FALTA]"} << good << QStringList() << 0;
}

void DeliveriesTest::attachments()
{
    QFETCH(QStringList, more);
    QFETCH(QString, data);
    QFETCH(QStringList, files);
    QFETCH(int, mails);
    const QByteArray before = toAnsi(QString("ANEXO|Bia|bia@x.com|s2|").replace('|', "\r\n"));
    QByteArray text = *readFile(at("dados.txt"));
    QVERIFY(text.contains(before));
    QVERIFY(replaceFile(at("dados.txt"), text.replace(before, "ANEXO" + toAnsi(data.replace('|', "\r\n")))));
    QVERIFY2(lvrun(QStringList{toCustomers()} + more) == (mails == 3 ? 0 : 1), qPrintable(log));
    QCOMPARE(recipients().size(), mails);
    QStringList arrived = servers.arrived();
    const qsizetype bia = arrived.indexOf("To: Bia <bia@x.com>");
    QCOMPARE(bia >= 0, mails == 3);
    for (qsizetype i = 0; i < files.size(); ++i)
        QVERIFY2(arrived.value(bia + 3 + i).startsWith(files[i]), qPrintable(arrived.value(bia + 3 + i)));
}

// What stands on a page decides who gets it, and whether the data are still needed.
void DeliveriesTest::faults_data()
{
    QTest::addColumn<QString>("lines"); // of the second customer's second page
    QTest::addColumn<int>("status");
    QTest::addColumn<QStringList>("arrive");
    QTest::addColumn<QString>("told");
    const QStringList all{"ana", "bia", "caio"}, others{"ana", "caio"};
    QTest::newRow("an amount that is none") << "N/D|" << 1 << others << "Página 4: \"N/D\" não é um número";
    QTest::newRow("a picture that is missing") << "|logo.bmp|" << 2 << all << "Página 4: A imagem \"logo.bmp\" não foi";
}

void DeliveriesTest::faults()
{
    QFETCH(QString, lines);
    QFETCH(int, status);
    QFETCH(QString, told);
    const QByteArray before = "s2\r\n@END_PAGE\r\n@BEGIN_PAGE AVISO";
    QByteArray text = *readFile(at("dados.txt"));
    QVERIFY(text.contains(before));
    QVERIFY(replaceFile(at("dados.txt"),
                        text.replace(before, "s2\r\n" + toAnsi(lines.replace('|', "\r\n")) + before.mid(4))));
    QVERIFY2(lvrun({"-X3", "-KS", toCustomers()}) == status, qPrintable(log));
    QTEST(recipients(), "arrive");
    QVERIFY2(log.contains(told), qPrintable(log));
    QVERIFY(!QFile::exists(at("dados.txt")));
    QCOMPARE(QDir(at("ANT")).removeRecursively() && log.contains("/ANT/"), status == 1);
}

void DeliveriesTest::byFtp()
{
    const auto to = [this](const QString &path, const QString &user = "Ana") {
        return QString("-TFTP://%1:S3nha:x@127.0.0.1:%2/%3;type=A").arg(user).arg(servers.ftp).arg(path);
    };
    QVERIFY2(lvrun({"-X0", to("Avisos.dat")}) == 0, qPrintable(log));
    QCOMPARE(*readFile(at("ftp/avisos.txt")), *readFile(at("dados.txt")));
    QVERIFY2(lvrun({"-X2", "-I3", "-J4", to("pasta com espaço/P.gif")}) == 0, qPrintable(log));
    QCOMPARE(filesIn(at("ftp/pasta com espaço"), "*"), QStringList({"p_1.gif", "p_2.gif"}));
    QCOMPARE(lvrun({"-X3", to("a.pdf", "ana")}), 1);
    QVERIFY2(log.contains("senha n") && !log.contains("S3nha"), qPrintable(log));
    QCOMPARE(lvrun({"-X3", "-TFTP://sem endereço"}), 1);
    QVERIFY2(log.contains("Arquivo de exportacao invalido/nao informado"), qPrintable(log));
}

void DeliveriesTest::documentArchive_data()
{
    QTest::addColumn<QStringList>("more");
    QTest::addColumn<QString>("expected"); // the index, and what else there is
    QTest::newRow("whole, with its project") << QStringList{"-X4"} << "1 1 1 1 1 1 Page.db";
    QTest::newRow("some pages, without") << QStringList{"-X5", "-I2", "-J4"} << "1 1 1 project.cnf";
}

// Read by another zip program: each line of the index leads to the block of its page.
void DeliveriesTest::documentArchive()
{
    QFETCH(QStringList, more);
    QFETCH(QString, expected);
    QVERIFY2(lvrun(more + QStringList{"-Tsaida.zip"}) == 0, qPrintable(log));
    static const QString check = R"py(
import sys, zipfile
archive = zipfile.ZipFile(sys.argv[1])
archive.setpassword(b"GDL")
data, index = archive.read("lvwdefault.txt"), archive.read("lvwdefault.idx").decode().split("\r\n")
assert archive.testzip() is None and index.pop() == ""
place = 0
for line in index:
    assert len(line) == 28, line
    start, length = int(line[10:18]), int(line[18:23])
    block = data[start:start + length]
    assert start == place and block.startswith(b"@BEGIN_PAGE") and block.endswith(b"@END_PAGE\r\n"), block
    place += length
    print(int(line[23:28]), end=" ")
assert place == len(data)
print(*[name for name in ("Page.db", "project.cnf") if name in archive.namelist()])
if "project.cnf" in archive.namelist():
    assert archive.read("project.cnf") == b"aviso.lvr\r\n"
)py";
    const auto checked = runProgram("/usr/bin/python3", {"-c", check, at("saida.qdx")});
    QVERIFY(checked);
    QCOMPARE(QString::fromUtf8(checked->output).trimmed(), expected);
}

// Root has tried a mail before TEMP was opened to the group, so the notes of deliveries are closed until he starts
// again.
void DeliveriesTest::colleagues()
{
    if (::geteuid() != 0)
        QSKIP("only root can be several people");
    constexpr uint Ana = 54321, Bia = 54322, Group = 54323;
    const auto make = [this](const QString &folder, uint owner, uint group, mode_t mode) {
        const QByteArray name = QFile::encodeName(at(folder));
        return QDir().mkpath(at(folder)) && ::chown(name.constData(), owner, group) == 0 &&
               ::chmod(name.constData(), mode) == 0;
    };
    const auto asBefore = qScopeGuard([this] { QDir(at("TEMP")).removeRecursively(); });
    QVERIFY(make(".", 0, 0, 0755) && make("TEMP", 0, Group, 02775) && make("TEMP/ENVIOS", 0, 0, 0755));
    QVERIFY(make("ana", Ana, Ana, 0700) && make("bia", Bia, Bia, 0700));
    const auto send = [&](uint user) {
        servers.forgetMails();
        QProcess process;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", at(user == Ana ? "ana" : "bia"));
        process.setProcessEnvironment(environment);
        process.setWorkingDirectory(home.path());
        process.setChildProcessModifier([user] {
            const gid_t group = Group;
            if (::setgroups(1, &group) != 0 || ::setgid(user) != 0 || ::setuid(user) != 0)
                ::_exit(1);
        });
        process.start(BUILD_FOLDER "/bin/lvrun", {"EXPORT", "-Paviso.lvr", "-Ddados.txt", "-YS", "-X3", toCustomers()});
        return process.waitForFinished(60000) ? QString::fromUtf8(process.readAllStandardError()) : "no end";
    };
    QString told = send(Ana);
    QVERIFY2(told.contains("Quem continuar o envio de um colega") && recipients().size() == 3, qPrintable(told));
    QCOMPARE(lvrun({"-X3", "-Tsaida.pdf"}), 0);
    QList<Customer> customers{{"D", "d@x.com"}, {"E", "e@x.com"}, {"F", "f@x.com"}, {"G", "sumido@x.com"}};
    writeData(customers);
    told = send(Ana);
    QVERIFY2(!told.contains("colega"), qPrintable(told));
    QCOMPARE(recipients(), QStringList({"d", "e", "f"}));
    customers.last().email = "g@x.com";
    writeData(customers);
    told = send(Bia);
    QVERIFY2(recipients() == QStringList("g"), qPrintable(told));
    // Where only root may write, she goes on by what she can read there, and by her own note from then on.
    init();
    QVERIFY(make("TEMP", 0, 0, 0755));
    customers.last().email = "sumido@x.com";
    writeData(customers);
    QCOMPARE(lvrun({"-X3", toCustomers()}), 1);
    customers.last().email = "g@x.com";
    writeData(customers);
    for (const QStringList &expected : {QStringList("g"), QStringList()}) {
        told = send(Bia);
        QVERIFY2(recipients() == expected, qPrintable(told));
    }
}

QTEST_GUILESS_MAIN(DeliveriesTest)
#include "deliveries_test.moc"
