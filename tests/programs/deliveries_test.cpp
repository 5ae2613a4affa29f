#include "deliveryservers.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "store/projecttext.h"

#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>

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
    void killedWhileSending();
    void closedMailboxes();
    void everyNight_data();
    void everyNight();
    void startedTwice();
    void serverTroubles_data();
    void serverTroubles();
    void attachments_data();
    void attachments();
    void lettersWithoutKey();
    void faults_data();
    void faults();
    void byFtp();
    void documentArchive_data();
    void documentArchive();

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
        return QString(
                   "-TMAILTO:localhost:ana|s3|nha|S:%1:Loja:loja@exemplo.com:[NOME]:[EMAIL]:Aviso:Eva@eva.azul@x.io")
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
    for (const char *folder : {"TEMP/ENVIOS", "ANT"}) // each test begins without earlier deliveries
        QDir(at(folder)).removeRecursively();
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
    QTest::addColumn<QString>("reason");
    QTest::newRow("a closed mailbox") << "recusado@x.com"
                                      << "(3): Recusado pelo servidor, recusado@x.com: 550";
    QTest::newRow("the server breaks off") << "sumido@x.com"
                                           << "interrompeu a conex";
    QTest::newRow("an address that may be cut") << "caio" + QString(30, 'o') + "@x.com"
                                                << "aumente o tamanho do campo EMAIL";
    QTest::newRow("no address") << ""
                                << "sem endere";
}

// What the log names is sent by a second run, and nobody gets two.
void DeliveriesTest::unsent()
{
    QFETCH(QString, third);
    QFETCH(QString, reason);
    QList<Customer> customers{
        {"Ana", "ana@x.com"}, {"Bia", "bia@x.com"}, {"Caio", third}, {"Dora", "dora@x.com"}, {"", "eva@x.com"}};
    writeData(customers);
    QCOMPARE(lvrun({"-X3", toCustomers()}), 1);
    QCOMPARE(recipients().size(), 4);
    QVERIFY2(log.contains(reason), qPrintable(log));
    QVERIFY2(log.contains("Paginas nao enviadas: -I5 -J6\r\n"), qPrintable(log));
    QVERIFY(!log.contains("s3|nha"));

    customers[2].email = "caio@x.com";
    writeData(customers);
    QVERIFY2(lvrun({"-X3", toCustomers(), "-I5", "-J6"}) == 0, qPrintable(log));
    QStringList all = recipients();
    all.sort();
    QCOMPARE(all, QStringList({"ana", "bia", "caio", "dora", "eva"}));
}

// Wrong addresses, refused ones, and a run that is killed again and again: the same command reaches everybody once.
void DeliveriesTest::killed()
{
    QList<Customer> customers;
    for (int i = 1; i <= 40; ++i)
        customers += {QString("Cliente %1").arg(i), QString("c%1@x.com").arg(i)};
    const QList<Customer> right = customers;
    customers[6].email = "c7@x,com";
    customers[12].email = "recusado@x.com";
    customers[26].email = "<c27@x.com>";
    customers[32].email.clear();
    writeData(customers);
    const QStringList command{"-X3", toCustomers(), "-KS"};
    // Counted without reading them, or all would have arrived on a busy machine before the kill.
    const auto mails = [this] { return filesIn(home.path(), "*.eml").size(); };
    QString logs;
    for (int kill = 0; kill < 5; ++kill) {
        QProcess run;
        run.setWorkingDirectory(home.path());
        const qsizetype before = mails();
        run.start(BUILD_FOLDER "/bin/lvrun", QStringList{"EXPORT", "-Paviso.lvr", "-Ddados.txt", "-YS"} + command);
        QTRY_VERIFY_WITH_TIMEOUT(mails() > before + kill, 60000);
        QVERIFY(!QFile::exists(at("dados.txt"))); // others may come
        if (kill == 0) {
            QCOMPARE(lvrun(command), 1);
            QVERIFY2(log.contains("outra execu"), qPrintable(log));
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
    const QStringList aside = filesIn(at("ANT"), "*-dados.txt");
    QVERIFY2(aside.size() == 1 && log.contains(at("ANT/" + aside[0])), qPrintable(log));
    QCOMPARE(filesIn(at("ANT"), "*"), aside); // no password lies there
    writeData(right);
    QByteArray corrected = readFile(at("dados.txt"))->replace("\r\n", "\n"); // by an editor
    corrected = corrected.sliced(corrected.indexOf("@BEGIN_PAGE AVISO", 1)); // one has left
    QVERIFY(QFile::remove(at("dados.txt")) && replaceFile(at("ANT/" + aside[0]), corrected));
    // With the subject that they ask for now.
    const QStringList other{"-X3", toCustomers().replace(":Aviso:", ":Outro:"), "-DANT/" + aside[0]};
    QVERIFY2(lvrun(other) == 0, qPrintable(log));
    QCOMPARE(recipients(), QStringList({"c7", "c13", "c27", "c33"}));
    QCOMPARE(servers.arrived().filter("Subject: Outro").size(), 4);
    QVERIFY(!QFile::exists(at("ANT")));
    QCOMPARE(lvrun(other), 1);
    QVERIFY2(log.contains("foi localizado"), qPrintable(log));
}

// The mail program goes on when the run that asked it is killed. The next one sends this mail once more, and says so.
void DeliveriesTest::killedWhileSending()
{
    const QString sender = at("lv_email1");
    const auto removed = qScopeGuard([&sender] { QFile::remove(sender); });
    QVERIFY(replaceFile(sender, "#!/bin/sh\nsed -n 7p \"$1\" | tr -d '\\r' >>para.txt\n"
                                "[ -f morto ] || { >morto; kill -9 $PPID; sleep 3; }\necho OK >\"$1\"\n"));
    QVERIFY(QFile::setPermissions(sender, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    const QStringList all{"-X3", toCustomers()};
    lvrun(all);
    QCOMPARE(lvrun(all), 0);
    QVERIFY2(log.count("duas vezes") == 1 && log.contains("duas vezes a ana@x.com"), qPrintable(log));
    QCOMPARE(*readFile(at("para.txt")), QByteArray("ana@x.com\nana@x.com\nbia@x.com\ncaio@x.com\n"));
}

// Some servers refuse everybody once they have had enough, so a start ends behind ten. The next one comes further.
void DeliveriesTest::closedMailboxes()
{
    QList<Customer> customers(11, {"Bia", "recusado@x.com"});
    customers += Customer{"Ana", "ana@x.com"};
    writeData(customers);
    const QStringList command{"-X3", "-KS", toCustomers()};
    QCOMPARE(lvrun(command), 1);
    QCOMPARE(recipients(), QStringList());
    QCOMPARE(lvrun(command), 1);
    QCOMPARE(recipients(), QStringList("ana"));
}

// Each start is a letter: its subject, "<" for one while the server is down, and what else it is asked for; -DANT names
// the file there. "data" are those of the next night, "again" are the same once more.
void DeliveriesTest::everyNight_data()
{
    QTest::addColumn<QString>("story");
    QTest::addColumn<QString>("arrive"); // by start, with ! where it fails
    QTest::addColumn<int>("left");       // files in ANT
    const auto add = [](const char *story, const char *arrive, int left) {
        QTest::newRow(story) << QString(story) << QString(arrive) << left;
    };
    add("Aviso -KS", "ana bia", 0);
    add("Aviso, Aviso", "ana bia, ana bia", 0);
    add("<Aviso -KS, data, Novo -KS", "!, ana ana bia bia", 0);
    add("<Aviso -KS, Aviso -KS", "!, ana bia", 0);
    add("<Aviso -KS, Outro -KS, Outro -KS -DANT", "!, !, ana bia", 0); // its subject was corrected
    add("<Aviso -KS, again, Aviso -KS", "!, ana bia", 0);
    add("<Aviso 1, Aviso 2 -KS, data, Novo -KS", "!, ana bia, ana ana bia bia", 0);
    add("<Aviso 1, <Aviso 2 -KS", "!, !", 2);
    add("Aviso -KS -J2, Aviso -KS -I3, Aviso -KS -I3 -DANT", "ana, !, bia", 1);
    add("<Aviso -KS -J2, Aviso -KS -DANT", "!, ana bia", 0); // nobody had his
    add("<Aviso -KS, Aviso -KS -J2 -DANT, Aviso -KS -DANT", "!, ana, bia", 0);
    add("<Aviso -KS, Aviso -KS -J2 -DANT, data, Novo -KS", "!, ana, ana bia bia", 0); // she was in a hurry
    add("<Aviso -J2, Aviso -KS -I3, data, Novo", "!, bia, ana ana bia", 2);
    add("<Aviso, Aviso -KS", "!, ana bia", 0);
    add("Aviso -KS -TFTP://ana:x@127.0.0.1:1/a.pdf, data, <Aviso -KS, Aviso -KS", "!, !, ana bia", 1);
}

void DeliveriesTest::everyNight()
{
    QFETCH(QString, story);
    QList<Customer> people{{"Ana", "ana@x.com"}, {"Bia", "bia@x.com"}};
    writeData(people);
    QStringList arrived;
    for (const QString &step : story.split(", ")) {
        if (step == "data") // the night before
            for (const QString &name : filesIn(at("TEMP/ENVIOS"), "*")) {
                const QString journal = at("TEMP/ENVIOS/" + name);
                const QDate today = QDate::currentDate();
                QVERIFY(replaceFile(journal,
                                    readFile(journal)->replace(today.toString(Qt::ISODate).toLatin1(),
                                                               today.addDays(-1).toString(Qt::ISODate).toLatin1())));
            }
        if (step == "data" || step == "again") {
            people[0].name += step == "data" ? "a" : "";
            writeData(people);
            continue;
        }
        servers.forgetMails();
        const QStringList words = step.split(" -");
        QString target = toCustomers().replace(":Aviso:", ':' + QString(words[0]).remove('<') + ':');
        if (step.startsWith('<'))
            target.replace(QString::number(servers.smtp), "1");
        QStringList command{"-X3", target};
        for (const QString &word : words.sliced(1))
            command += word == "DANT" ? "-DANT/" + filesIn(at("ANT"), "*-dados.txt").value(0) : '-' + word;
        const int status = lvrun(command);
        QStringList all = recipients();
        all.sort();
        arrived += all.join(' ') + (status == 0 ? "" : "!");
    }
    QTEST(arrived.join(", "), "arrive");
    QTEST(int(filesIn(at("ANT"), "*-dados.txt").size()), "left");
    QCOMPARE(QFile::exists(at("dados.txt")), !story.contains("-KS") || story.endsWith("Novo"));
}

// The second one is refused. With another subject it is a letter of its own.
void DeliveriesTest::startedTwice()
{
    const QString sender = at("lv_email1");
    const auto removed = qScopeGuard([&sender] { QFile::remove(sender); });
    for (const bool isSame : {true, false}) {
        init();
        QFile::remove(at("outro"));
        QFile::remove(at("para.txt"));
        const QString other = "\"" BUILD_FOLDER "/bin/lvrun\" EXPORT -Paviso.lvr -Ddados.txt -YS -X3 -KS '" +
                              toCustomers().replace(":Aviso:", isSame ? ":Aviso:" : ":Aviso 2:") + "'";
        QVERIFY(replaceFile(sender, "#!/bin/sh\necho >>para.txt\n[ -f outro ] || { >outro; " + other.toUtf8() +
                                        "; }\necho OK >\"$1\"\n"));
        QVERIFY(QFile::setPermissions(sender, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
        QVERIFY2(lvrun({"-X3", "-KS", toCustomers()}) == 0, qPrintable(log));
        QCOMPARE(log.contains("outra execu"), isSame);
        QCOMPARE(readFile(at("para.txt"))->size(), isSame ? 3 : 6);
        QVERIFY2(!QFile::exists(at("dados.txt")) && !QFile::exists(at("ANT")), qPrintable(log));
    }
}

// What each document would meet again ends the run: a refused login would lock the account.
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
    QVERIFY(bia < 0 || arrived.value(bia + 2).endsWith("'Eva\\neva.azul@x.io'"));
    for (qsizetype i = 0; i < files.size(); ++i)
        QVERIFY2(arrived.value(bia + 3 + i).startsWith(files[i]), qPrintable(arrived.value(bia + 3 + i)));
}

// A letter in front of each bill would reach the customer before. A cover is the same for everybody.
void DeliveriesTest::lettersWithoutKey()
{
    const QByteArray data = *readFile(at("dados.txt")), cover = "@BEGIN_PAGE CAPA\r\n@END_PAGE\r\n";
    const qsizetype first = data.indexOf("@BEGIN_PAGE ANEXO"), last = data.lastIndexOf("@BEGIN_PAGE ANEXO");
    for (const QByteArray &before : {QByteArray(), cover}) {
        QVERIFY(replaceFile(at("dados.txt"), before + data.sliced(first, last - first)));
        QCOMPARE(lvrun({"-X3", toCustomers()}), 1);
        QVERIFY2(log.contains("ANEXO precisa de uma Primary Key"), qPrintable(log));
        QCOMPARE(recipients(), QStringList());
    }
    QVERIFY(replaceFile(at("dados.txt"), QByteArray(data).replace("@BEGIN_PAGE AVISO", cover + "@BEGIN_PAGE AVISO")));
    lvrun({"-X3", toCustomers()});
    QCOMPARE(recipients().size(), 3);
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
    QVERIFY2(lvrun({"-X3", to("a.pdf", "ana@x.com").replace("S3nha:x", "S3n@ha")}) == 0, qPrintable(log));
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

QTEST_GUILESS_MAIN(DeliveriesTest)
#include "deliveries_test.moc"
