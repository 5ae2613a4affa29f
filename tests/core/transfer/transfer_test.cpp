#include "deliveryservers.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text.h"
#include "transfer/ftp.h"
#include "transfer/mail.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QTest>

#include <thread>

// Mail and files, to and from real servers.
class TransferTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();

    void mailArrivesAsWritten();
    void htmlShowsItsPicture();
    void logins_data();
    void logins();
    void refusals_data();
    void refusals();
    void silentServer();
    void closingServer();
    void troublesOfAnswers();
    void packedMessages();
    void ftpBothWays();
    void ftpFailures();

private:
    QString at(const QString &name) const { return home.filePath(name); }
    QStringList arrived() const { return servers.arrived(); }

    QTemporaryDir home;
    DeliveryServers servers;
    MailAccount account;
    MailMessage message;
};

void TransferTest::initTestCase()
{
    qputenv("LUMIVARTA_HOME", home.path().toLocal8Bit());
    QVERIFY(servers.start(home.path()));
}

void TransferTest::init()
{
    account = {"localhost", servers.smtp, "ana@x.com", "s3|nha", "N"}; // for Kerberos, it needs its domain
    message = {"João da Silva",
               "joao@exemplo.com.br",
               "Conceição \"Zezé\"",
               "cliente@exemplo.com.br",
               "Fatura de março",
               "Olá,\r\nsegue a fatura.",
               {}};
    servers.forgetMails();
}

void TransferTest::mailArrivesAsWritten()
{
    QVERIFY(replaceFile(at("fatura março.txt"), QByteArray("um\r\n.\r\ndois\r\n")));
    QVERIFY(replaceFile(at("b.pdf"), QByteArray("\x00\xFF", 2)));
    message.attachments = QStringList{at("fatura março.txt"), at("b.pdf")};
    message.subject = "Fatura de março\r\nBcc: outro@exemplo.com.br " + QString(60, u'ã'); // stays within its line
    const auto sent = sendMail(account, message);
    QVERIFY2(sent, sent ? "" : qPrintable(sent.error().text));
    QCOMPARE(arrived(), QStringList({"X-Envelope: joao@exemplo.com.br cliente@exemplo.com.br  clear",
                                     "From: João da Silva <joao@exemplo.com.br>",
                                     "To: \"Conceição \\\"Zezé\\\"\" <cliente@exemplo.com.br>",
                                     "Subject: Fatura de março Bcc: outro@exemplo.com.br " + QString(60, u'ã'),
                                     "text/plain None None 'Olá,\\nsegue a fatura.'",
                                     "text/plain fatura março.txt None 'um\\r\\n.\\r\\ndois\\r\\n'",
                                     "application/pdf b.pdf None '\\x00ÿ'"}));
}

void TransferTest::htmlShowsItsPicture()
{
    QVERIFY(replaceFile(at("message.gif"), QByteArray("GIF89a")));
    QVERIFY(replaceFile(at("doc.pdf"), QByteArray("%PDF")));
    message.text = "<html><body><img src=\"message.gif\"></body></html>";
    message.attachments = QStringList{at("message.gif"), at("doc.pdf")};
    QVERIFY(sendMail(account, message));
    QCOMPARE(arrived().mid(4),
             QStringList({"text/html None None '<html><body><img src=\"cid:message.gif\"></body></html>'",
                          "image/gif None <message.gif> 'GIF89a'", "application/pdf doc.pdf None '%PDF'"}));
}

void TransferTest::logins_data()
{
    QTest::addColumn<QString>("mode");
    QTest::addColumn<bool>("toTls");
    QTest::addColumn<bool>("trusted");
    QTest::addColumn<QString>("expected"); // login and connection, or the error
    QTest::newRow("login in the clear") << "S" << false << false << "ana clear";
    QTest::newRow("TLS is used when it is offered") << "S" << true << false << "ana TLS";
    QTest::newRow("TLS demanded of a server without it")
        << "T" << false << false << "O servidor não oferece conexão segura (TLS)";
    QTest::newRow("TLS demands a valid certificate")
        << "T" << true << false << "O certificado do servidor não é válido";
    QTest::newRow("a certificate of one's own") << "T1" << true << true << "ana TLS";
}

void TransferTest::logins()
{
    QFETCH(QString, mode);
    QFETCH(bool, toTls);
    QFETCH(bool, trusted);
    QFETCH(QString, expected);
    Settings::setText("Transfer/Certificates", trusted ? at("certificate.pem") : QString());
    account.mode = mode;
    account.port = toTls ? servers.tls : servers.smtp;
    const auto sent = sendMail(account, message);
    if (!sent) {
        QVERIFY2(sent.error().text.startsWith(expected), qPrintable(sent.error().text));
        return;
    }
    const QStringList mail = arrived();
    QCOMPARE(mail.value(0), "X-Envelope: joao@exemplo.com.br cliente@exemplo.com.br " + expected);
    QCOMPARE(mail.value(1).contains("joao@"), !account.hidesSender());
}

void TransferTest::refusals_data()
{
    QTest::addColumn<QString>("recipient");
    QTest::addColumn<QString>("password");
    QTest::addColumn<QString>("attachment");
    QTest::addColumn<QString>("expected");
    const QString good = "cliente@exemplo.com.br";
    QTest::newRow("recipient") << "recusado@exemplo.com.br"
                               << "s3|nha"
                               << ""
                               << "550 No such mailbox";
    QTest::newRow("password") << good << "errada"
                              << ""
                              << "Usuário ou senha não aceitos";
    QTest::newRow("server that goes away") << "sumido@exemplo.com.br"
                                           << "s3|nha"
                                           << ""
                                           << "O servidor interrompeu a conexão";
    QTest::newRow("no address") << "cliente"
                                << "s3|nha"
                                << ""
                                << "não é válido";
    QTest::newRow("two addresses at once") << "a@b.com>\r\nRCPT TO:<c@d.com"
                                           << "s3|nha"
                                           << ""
                                           << "não é válido";
    QTest::newRow("file that is missing") << good << "s3|nha"
                                          << "falta.pdf"
                                          << "falta.pdf não pode ser lido";
}

void TransferTest::refusals()
{
    QFETCH(QString, recipient);
    QFETCH(QString, password);
    QFETCH(QString, attachment);
    QFETCH(QString, expected);
    account.mode = "S";
    account.password = password;
    message.recipientAddress = recipient;
    if (!attachment.isEmpty())
        message.attachments = QStringList{at(attachment)};
    const auto sent = sendMail(account, message);
    QVERIFY(!sent);
    QVERIFY2(sent.error().text.contains(expected), qPrintable(sent.error().text));
    QVERIFY(!sent.error().text.contains(password));
    QVERIFY(arrived().isEmpty());
}

void TransferTest::silentServer()
{
    QTcpServer silent; // it takes the connection and says nothing
    QVERIFY(silent.listen(QHostAddress::LocalHost));
    account.server = "127.0.0.1";
    account.port = silent.serverPort();
    const auto late = sendMail(account, message, {.connectSeconds = 1, .stallSeconds = 1});
    QVERIFY(!late);
    QVERIFY2(late.error().text.contains("não respondeu a tempo"), qPrintable(late.error().text));
    const auto stopped = sendMail(account, message, {.stopped = [] { return true; }});
    QVERIFY(!stopped);
    QCOMPARE(stopped.error().text, QStringLiteral("Transferência Interrompida"));
}

void TransferTest::closingServer()
{
    for (const auto &[isMail, word] : {std::pair(true, ""), {true, "421 too many"}, {false, "421 too many"}}) {
        QTcpServer closing;
        QVERIFY(closing.listen(QHostAddress::LocalHost));
        account.server = "127.0.0.1";
        account.port = closing.serverPort();
        const FtpTransfer file{false, "Ana", "x", "127.0.0.1", account.port, "a.txt", at("a.txt"), true};
        std::optional<Result<>> sent;
        std::thread sender([&, isMail] { sent = isMail ? sendMail(account, message) : transferByFtp(file); });
        QVERIFY(closing.waitForNewConnection(20000));
        QTcpSocket *client = closing.nextPendingConnection();
        client->write(*word ? QByteArray(word) + "\r\n" : QByteArray());
        client->flush();
        client->disconnectFromHost();
        sender.join();
        QVERIFY(!*sent);
        QVERIFY2(troubleOf(sent->error().text) == Trouble::Server && sent->error().text.endsWith(word),
                 qPrintable(sent->error().text));
    }
}

// Who is refused for now gets his mail later; others may get theirs at once.
void TransferTest::troublesOfAnswers()
{
    for (const auto &[answer, trouble] : {std::pair("452 4.2.2 Mailbox full", Trouble::Message),
                                          {"550 5.1.1 No such mailbox", Trouble::Message},
                                          {"451 4.7.1 Try again later", Trouble::ForNow},
                                          {"550 5.4.5 Daily sending limit exceeded", Trouble::ForNow}})
        QCOMPARE(troubleOf(QStringLiteral("Recusado pelo servidor: ") + answer), trouble);
}

void TransferTest::packedMessages()
{
    const QString text = "ana@exemplo.com\r\n\r\nfim";
    QCOMPARE(PackMessageText(text), "ana" + QString(QChar(0x81)) + "exemplo.com@@fim@");
    QCOMPARE(UnpackMessageText(PackMessageText(text)), text);
    const auto command =
        parseMailCommand("smtp.exemplo.com\r\nana|s3|nha|t1\r\nx\r\nA\r\na@b\r\nB\r\nb@c\r\nS\r\nl1@l2@\r\n"
                         "c:\\a.pdf\r\nc:\\b.pdf\r\n");
    QVERIFY(command);
    QCOMPARE(command->account.password, QStringLiteral("s3|nha"));
    QCOMPARE(command->account.mode, QStringLiteral("T1"));
    QCOMPARE(command->account.port, 25);
    QCOMPARE(command->message.text, QStringLiteral("l1\r\nl2"));
    QCOMPARE(command->message.attachments.size(), 2);
}

void TransferTest::ftpBothWays()
{
    QByteArray bytes;
    for (int i = 0; i < 300000; ++i)
        bytes += char(i * 7);
    QVERIFY(replaceFile(at("envio.dat"), bytes));
    FtpTransfer transfer{true, "Ana", "S3nha:x", "127.0.0.1", servers.ftp, "pasta com espaço/a#1%.dat", at("envio.dat"),
                         true};
    const auto sent = transferByFtp(transfer);
    QVERIFY2(sent, sent ? "" : qPrintable(sent.error().text));
    QCOMPARE(*readFile(at("ftp/pasta com espaço/a#1%.dat")), bytes);
    transfer.upload = false;
    transfer.localFile = at("volta.dat");
    const QDateTime written = QDateTime::fromSecsSinceEpoch(1700000000);
    QFile remote(at("ftp/pasta com espaço/a#1%.dat"));
    QVERIFY(remote.open(QIODevice::Append) && remote.setFileTime(written, QFileDevice::FileModificationTime));
    QVERIFY(transferByFtp(transfer));
    QCOMPARE(*readFile(at("volta.dat")), bytes);
    QCOMPARE(QFileInfo(at("volta.dat")).lastModified(), written);

    // A text has the line ends of each side.
    QByteArray lines;
    for (int i = 0; i < 50000; ++i)
        lines += QByteArray::number(i) + "\r\n";
    QVERIFY(replaceFile(at("texto.txt"), lines));
    transfer = {true, "Ana", "S3nha:x", "127.0.0.1", servers.ftp, "texto.txt", at("texto.txt"), false};
    QVERIFY(transferByFtp(transfer));
    QCOMPARE(*readFile(at("ftp/texto.txt")), QByteArray(lines).replace("\r\n", "\n"));
    transfer.upload = false;
    transfer.localFile = at("volta.txt");
    for (const QByteArray &there :
         {QByteArray(lines).replace("\r\n", "\n"), lines}) { // the server adds a CR to each LF
        QVERIFY(replaceFile(at("ftp/texto.txt"), there));
        QVERIFY(transferByFtp(transfer));
        QCOMPARE(*readFile(at("volta.txt")), lines);
    }
}

void TransferTest::ftpFailures()
{
    FtpTransfer transfer{false, "Ana", "S3nha:x", "127.0.0.1", servers.ftp, "falta.txt", at("falta.txt"), false};
    const auto missing = transferByFtp(transfer);
    QVERIFY(!missing);
    QVERIFY2(missing.error().text.startsWith("Arquivo não localizado"), qPrintable(missing.error().text));
    QVERIFY(!QFile::exists(at("falta.txt")));
    transfer.password = "errada";
    const auto refused = transferByFtp(transfer);
    QVERIFY(!refused && refused.error().text.startsWith("Usuário ou senha"));
    for (const char *bad :
         {"GET\r\nu\r\np\r\nh\r\n0\r\nf\r\nl\r\nN\r\n20\r\na", "PUT\r\nu\r\np\r\nh/x\r\n21\r\nf\r\nl", "", "DEL"})
        QVERIFY(!parseFtpCommand(bad));
}

QTEST_GUILESS_MAIN(TransferTest)
#include "transfer_test.moc"
