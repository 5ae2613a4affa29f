#include "controls/windowmessages.h"
#include "deliveryservers.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text.h"
#include "preview/mailwindow.h"
#include "preview/sendforms.h"
#include "previewsample.h"

#include <QAction>
#include <QApplication>
#include <QListWidget>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

// Documents are sent from the preview as somebody does it who sees its dialogs; real servers take them.
class SendingTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();
    void cleanupTestCase() { installMessages(nullptr); }

    void mailForEachDocument();
    void partOfADocument();
    void correctedDocuments();
    void dataThatStay();
    void faultsOfDocuments();
    void fileForEachDocument();
    void documentArchive();
    void exportByFtp();
    void picturesNamedByField();
    void passwordsAreNotReadable();
    void dataFileByMail();

private:
    QString at(const QString &name) const { return home.filePath(name); }
    void press(const char *name) { preview->commands->action(QLatin1String(name))->trigger(); }
    // What the user does in the next dialog, and in the one that it opens.
    template <class Work> void inDialog(Work work)
    {
        QTimer::singleShot(0, this, [this, work] {
            if (auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
                work(dialog);
            else
                inDialog(work); // data are being read before it opens
        });
    }
    static void click(QWidget *dialog, const char *button)
    {
        dialog->findChild<QAbstractButton *>(QLatin1String(button))->click();
    }
    static void type(QWidget *dialog, const char *box, const QString &text)
    {
        dialog->findChild<QLineEdit *>(QLatin1String(box))->setText(text);
    }

    // The mails that arrive when the same letter is sent once more.
    qsizetype again(Answer answer, const char *pages = "paginas0")
    {
        servers.forgetMails();
        script->answers = {Answer::Yes, answer};
        inDialog([pages](QWidget *dialog) {
            click(dialog, pages);
            click(dialog, "btnconfirma");
        });
        press("Item1_9");
        return servers.arrived().filter("To: ").size();
    }

    QTemporaryDir home;
    DeliveryServers servers;
    ScriptedMessages *script = nullptr;
    std::unique_ptr<TFrmPreview> preview;
};

void SendingTest::initTestCase()
{
    qputenv("XDG_CONFIG_HOME", home.path().toLocal8Bit());
    qputenv("LUMIVARTA_HOME", home.path().toLocal8Bit());
    setProgramName("lvrun.exe");
    QVERIFY(QDir(home.path()).mkpath("p") && QDir(home.path()).mkpath("saida"));
    QVERIFY(replaceFile(at("p/project.txt"), "project NOTAS\n    paper = A5\npage NOTA\nfield NUMERO String 10\n"
                                             "    CONSISTFUNC = PK\nfield NOME String 10\nfield EMAIL String 20\n"
                                             "field VALOR Float 8\nEdit 20mm,30mm 60mmx6mm NOME\n"
                                             "Edit 20mm,40mm 60mmx6mm VALOR\npage VERSO\n"));
    QString data;
    for (const char *customer : {"NF 1/2.x|ANA|ana@x.com", "NF 3|BIA|", "NF 4|CAIO|caio@x.com"})
        data += QString("@BEGIN_PAGE NOTA|%1|@END_PAGE|").arg(customer);
    QVERIFY(replaceFile(at("dados.txt"), toAnsi(data.replace('|', "\r\n"))));
    QVERIFY(servers.start(home.path()));
}

void SendingTest::init()
{
    auto messages = std::make_unique<ScriptedMessages>();
    script = messages.get();
    installMessages(std::move(messages));
    servers.forgetMails();
    preview.reset(PreviewSample::preview(at("p"), at("dados.txt"), at("notas.lvr")));
    preview->show();
}

void SendingTest::mailForEachDocument()
{
    QFile::remove(at("lastemail.cnf"));
    inDialog([this](QWidget *account) { // nothing can be sent before it is there
        type(account, "vsmtp_server", QString("localhost:%1").arg(servers.smtp));
        type(account, "vsmtp_user", "ana");
        type(account, "vsmtp_password", "s3|nha");
        click(account, "vsmtp_autentic0");
        type(account, "vnome_remet", "Loja");
        type(account, "vemail_remet", "loja@x.com");
        click(account, "btnconfirma");
    });
    press("Item1_9");
    QVERIFY(script->said.last().startsWith("Parâmetros de configuração de Email incompletos"));

    script->answers = {Answer::Yes};
    inDialog([](QWidget *dialog) {
        QCOMPARE(dialog->findChild<QLineEdit *>("vemail_dest")->text(), "[EMAIL]");
        type(dialog, "vsubject", "Nota");
        dialog->findChild<QPlainTextEdit *>("vmessage")->setPlainText("fale com loja@x.com\n");
        click(dialog, "btnconfirma");
    });
    press("Item1_9");
    const QStringList mails = servers.arrived();
    QCOMPARE(mails.filter("To: "), QStringList({"To: ANA <ana@x.com>", "To: CAIO <caio@x.com>"}));
    QCOMPARE(mails.filter("text/plain").value(0), "text/plain None None 'fale com loja@x.com'");
    QVERIFY(mails.join('\n').contains("application/pdf NOTAS.pdf"));
    QVERIFY2(script->said.last().startsWith("Documentos enviados: 2 de 3.\nA página 2 não foi enviada."),
             qPrintable(script->said.last()));
    const QString log = fromAnsi(*readFile(at("lvrun.log")));
    QVERIFY2(log.contains("Paginas nao enviadas: -I2 -J2"), qPrintable(log));

    // The next time only those that are left are offered.
    QCOMPARE(again(Answer::Cancel), 0);
    QVERIFY2(script->said.last().contains("já saíram documentos para 2 de 3"), qPrintable(script->said.last()));
    QCOMPARE(again(Answer::Yes), 0);
    // Also when one was sent alone meanwhile, or the data were checked.
    PreviewSample::hostOf(*preview).run.ValidateData = true;
    QCOMPARE(again(Answer::Yes, "paginas1"), 1);
    QCOMPARE(again(Answer::Yes), 0);
    // Or who drew the project has begun.
    PreviewSample::hostOf(*preview).run.ProjectFile = at("notas.LVD");
    QCOMPARE(again(Answer::Yes), 0);
    // In other words it is another letter.
    inDialog([](QWidget *dialog) {
        type(dialog, "vsubject", "Convite");
        click(dialog, "btnconfirma");
    });
    script->answers = {Answer::Yes};
    press("Item1_9");
    QCOMPARE(servers.arrived().filter("To: ").size(), 2);
    QCOMPARE(again(Answer::No), 2);

    // Once everybody has his, somebody who only presses Enter sends no second mail.
    const QByteArray data = *readFile(at("dados.txt"));
    const auto restored = qScopeGuard([&] { (void)replaceFile(at("dados.txt"), data); });
    QVERIFY(replaceFile(at("dados.txt"), QByteArray(data).replace("BIA\r\n", "BIA\r\nbia@x.com")));
    init();
    QCOMPARE(again(Answer::Yes), 1);
    servers.forgetMails();
    installMessages(std::make_unique<WindowMessages>());
    QStringList asked;
    QTimer enter;
    connect(&enter, &QTimer::timeout, this, [&asked] {
        if (auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
            asked += box->text();
            QTest::keyClick(box, Qt::Key_Return);
        }
    });
    enter.start(20);
    inDialog([](QWidget *dialog) { click(dialog, "btnconfirma"); });
    press("Item1_9");
    QCOMPARE(asked.size(), 2);
    QVERIFY2(asked[1].contains("já saíram documentos para 3 de 3"), qPrintable(asked[1]));
    QCOMPARE(servers.arrived(), QStringList());
    inDialog([](QWidget *dialog) { // but another letter goes to everybody
        type(dialog, "vsubject", "Aviso");
        click(dialog, "btnconfirma");
    });
    press("Item1_9");
    QCOMPARE(servers.arrived().filter("To: ").size(), 3);
}

// Who gets the first page of his bill alone lacks the others.
void SendingTest::partOfADocument()
{
    QVERIFY(replaceFile(at("duas.txt"),
                        readFile(at("dados.txt"))->replace("NF 3\r\nBIA\r\n", "NF 1/2.x\r\nANA\r\nana@x.com")));
    preview.reset(PreviewSample::preview(at("p"), at("duas.txt"), at("notas.lvr")));
    preview->show();
    QCOMPARE(again(Answer::Yes, "paginas1"), 1);
    QCOMPARE(again(Answer::Yes), 2);

    // The next mailing has its password, and an export of all documents hasn't.
    inDialog([](QWidget *dialog) {
        type(dialog, "VTSENHAPDF", "[NUMERO]");
        type(dialog, "vsubject", "Com senha");
        click(dialog, "btnconfirma");
    });
    press("Item1_9");
    inDialog([](QWidget *account) { click(account, "btnconfirma"); });
    press("Item1_10");
    QCOMPARE(readMailSettings().pdfPassword, "[NUMERO]");
    QCOMPARE(PreviewSample::hostOf(*preview).run.ExportPdfPassword, "");
    // Also after everything went to one address, as a PDF without a password or in another form.
    const QByteArray forAll = *readFile(at("lastemail.cnf"));
    for (const auto &[kind, password, said] :
         {std::tuple("tipoimagem2", "", "Tudo irá a contador@x.com. Será"),
          {"tipoimagem0", "[NUMERO]", "Tudo irá a contador@x.com. Em QDX, os arquivos vão sem senha. "}}) {
        script->answers = {Answer::Yes, Answer::No};
        inDialog([kind, password](QWidget *dialog) {
            type(dialog, "vnome_dest", "Contador");
            type(dialog, "vemail_dest", "contador@x.com");
            type(dialog, "VTSENHAPDF", password);
            click(dialog, kind);
            click(dialog, "btnconfirma");
        });
        press("Item1_9");
        QVERIFY2(script->said.join('|').contains(said), qPrintable(script->said.join('|')));
        QCOMPARE(readMailSettings().pdfPassword, "[NUMERO]");
    }
    QVERIFY(replaceFile(at("lastemail.cnf"), forAll));
    // Or after somebody who couldn't open his got it once more.
    script->answers = {Answer::Yes};
    inDialog([](QWidget *dialog) {
        click(dialog, "paginas1");
        type(dialog, "VTSENHAPDF", "");
        click(dialog, "btnconfirma");
    });
    press("Item1_9");
    QCOMPARE(readMailSettings().pdfPassword, "[NUMERO]");
}

// A corrected bill goes to its customer alone. Where all are new, who fails meanwhile gets his when it goes on.
void SendingTest::correctedDocuments()
{
    const QString file = at("corrigir.txt");
    const QByteArray data = *readFile(at("dados.txt"));
    const auto open = [&](const QByteArray &content) {
        QVERIFY(replaceFile(file, content));
        script->files = {file};
        press("Item1_1");
    };
    open(data);
    QCOMPARE(again(Answer::Yes), 2);
    press("btnlastpage");
    QCOMPARE(again(Answer::Yes, "paginas1"), 1);
    QVERIFY2(script->said.join('|').contains("Só as páginas de 3 a 3. "), qPrintable(script->said.join('|')));
    press("btnfirstpage");
    open(data);
    QCOMPARE(preview->currentPage(), 3);
    servers.forgetMails();
    script->answers = {Answer::Yes, Answer::Yes};
    inDialog([](QWidget *dialog) { click(dialog, "btnconfirma"); });
    press("Item1_9");
    QCOMPARE(servers.arrived().filter("To: "), QStringList("To: CAIO <caio@x.com>"));

    open(QByteArray(data).replace("ana@x.com\r\n", "ana@x.com\r\nN/D\r\n"));
    QCOMPARE(again(Answer::No), 1);
    open(data);
    QCOMPARE(again(Answer::Yes), 1);
    QCOMPARE(servers.arrived().filter("To: "), QStringList("To: ANA <ana@x.com>"));
    // Also when the new document was for her alone, and stood on another page.
    for (const QByteArray before : {"", "@BEGIN_PAGE NOTA\r\nNF 0\r\nZOE\r\n@END_PAGE\r\n"}) {
        open(before + QByteArray(data).replace("ana@x.com\r\n", "ana@x.com\r\nN/D\r\n"));
        press("btnfirstpage");
        if (!before.isEmpty())
            press("btnnextpage");
        QCOMPARE(again(Answer::Yes, "paginas1"), 0);
        open(data);
        QCOMPARE(again(Answer::Yes), 1);
    }

    press("btnlastpage");
    QCOMPARE(again(Answer::Yes, "paginas1"), 1);
    script->files = {at("dados.txt")}; // other data
    press("Item1_1");
    QCOMPARE(preview->currentPage(), 1);
    QCOMPARE(PreviewSample::hostOf(*preview).job.JobPages, 0);
}

// They go with the window, and lie aside while somebody lacks his mail.
void SendingTest::dataThatStay()
{
    const QString data = at("copia.txt");
    for (const bool sends : {true, false}) {
        QFile::remove(data);
        QVERIFY(QFile::copy(at("dados.txt"), data));
        preview.reset(PreviewSample::preview(at("p"), data, at("notas.lvr"), false));
        preview->show();
        if (sends) {
            script->answers = {Answer::Yes, Answer::Yes};
            inDialog([](QWidget *dialog) {
                type(dialog, "vsubject", "Conta");
                click(dialog, "btnconfirma");
            });
            press("Item1_9");
            QCOMPARE(servers.arrived().filter("To: ").size(), 2);
        }
        preview->close();
        QVERIFY(!QFile::exists(data));
        QCOMPARE(QFile::exists(at("ANT")), sends);
        QVERIFY(QDir(at("ANT")).removeRecursively());
    }
}

// A mail that would show "<???>" waits for right data. A file is written all the same.
void SendingTest::faultsOfDocuments()
{
    const QByteArray data = *readFile(at("dados.txt"));
    const auto restored = qScopeGuard([&] { (void)replaceFile(at("dados.txt"), data); });
    QVERIFY(replaceFile(at("dados.txt"), QByteArray(data).replace("ana@x.com\r\n", "ana@x.com\r\nN/D\r\n")));
    QVERIFY(replaceFile(at("lastemail.cnf"),
                        toAnsi(QString("localhost:%1\r\n\r\nLoja\r\nloja@x.com\r\n").arg(servers.smtp))) &&
            emptyFolder(at("TEMP/ENVIOS"))); // no earlier delivery
    init();
    const QString fault = "Página 1 (NF 1/2.x): \"N/D\" não é um número que o campo VALOR possa mostrar";
    script->answers = {Answer::Yes};
    inDialog([](QWidget *dialog) { click(dialog, "btnconfirma"); });
    press("Item1_9");
    QCOMPARE(servers.arrived().filter("To: "), QStringList("To: CAIO <caio@x.com>"));
    QVERIFY2(script->said.last().startsWith("Documentos enviados: 1 de 3.\nPáginas 1 a 2 não foram enviadas.\n\n" +
                                            fault + "\nPágina 2 (NF 3): Documento sem endereço de email\n\n"),
             qPrintable(script->said.last()));

    // Files that lay there before may be another customer's.
    const auto write = [this](const QList<Answer> &answers) {
        script->answers = answers;
        inDialog([this](QWidget *dialog) {
            type(dialog, "VTPASTA", at("saida"));
            click(dialog, "btnconfirma");
        });
        press("Item1_13");
    };
    write({Answer::Yes});
    QCOMPARE(script->said.last(2), QStringList({fault, "Arquivo(s) PDF exportado com sucesso!"}));
    const QStringList files = filesIn(at("saida"), "*");
    QCOMPARE(files.size(), 3);
    QVERIFY(replaceFile(at("saida/") + files[0], "antes"));
    write({Answer::Yes, Answer::No});
    QVERIFY2(script->said.last().startsWith("3 arquivos já existem: substituir?"), qPrintable(script->said.last()));
    QCOMPARE(*readFile(at("saida/") + files[0]), QByteArray("antes"));
    write({Answer::Yes, Answer::Yes});
    QVERIFY(*readFile(at("saida/") + files[0]) != "antes");
    QVERIFY(emptyFolder(at("saida")));
}

void SendingTest::fileForEachDocument()
{
    const auto send = [this](bool byFtp, bool isAgain = false) {
        script->answers = {Answer::Yes, Answer::Yes, isAgain ? Answer::No : Answer::Yes};
        inDialog([this, byFtp](QWidget *dialog) {
            inDialog([](QWidget *fields) {
                auto *list = fields->findChild<QListWidget *>();
                QCOMPARE(list->count(), 3);
                list->setCurrentItem(list->findItems("[NUMERO]", Qt::MatchExactly).first());
                click(fields, "Button1");
            });
            click(dialog, "btfield");
            if (byFtp) {
                click(dialog, "vtipoexp1");
                type(dialog, "vhost", "localhost");
                dialog->findChild<QSpinBox *>("vport")->setValue(servers.ftp);
                type(dialog, "vuser", "Ana");
                type(dialog, "vpasswd", "S3nha:x");
                type(dialog, "vpastaftp", "/pasta: com espaço/");
            } else {
                click(dialog, "vprefixo1");
                type(dialog, "VTPREFIXO", "m /_"); // without what a file name can't hold
                type(dialog, "VTPASTA", at("saida"));
            }
            click(dialog, "btnconfirma");
        });
        press("Item1_13");
        if (isAgain)
            QVERIFY2(script->said.last().startsWith("3 arquivos já existem"), qPrintable(script->said.join('|')));
        else
            QCOMPARE(script->said.last(), "Arquivo(s) PDF exportado com sucesso!");
    };
    send(false);
    QCOMPARE(filesIn(at("saida"), "*"), QStringList({"M_NF 12.PDF", "M_NF 3.PDF", "M_NF 4.PDF"}));
    // Names that are the same as far as the first dot, in any case.
    const QByteArray data = *readFile(at("dados.txt"));
    QVERIFY(replaceFile(at("dados.txt"), QByteArray(data).replace("NF 3", "nf 1/2.y").replace("NF 4", "NF 12.z")));
    QVERIFY(emptyFolder(at("saida")));
    init();
    send(false);
    QCOMPARE(filesIn(at("saida"), "*"), QStringList({"M_NF 12.PDF", "M_NF 12_3.PDF", "M_nf 12_2.PDF"}));
    QVERIFY(fromAnsi(*readFile(at("lvrun.log"))).contains("M_NF 12_3.PDF"));
    QVERIFY(replaceFile(at("dados.txt"), data));
    init();
    send(true);
    QCOMPARE(filesIn(at("ftp/pasta com espaço"), "*"), QStringList({"m_nf 12.pdf", "m_nf 3.pdf", "m_nf 4.pdf"}));
    send(true, true);
    script->said.clear();
    send(true, true); // who has his is still known after it was given up
    QVERIFY2(script->said.join('|').contains("já saíram documentos para 3 de 3"), qPrintable(script->said.join('|')));
}

// Its index file knows nothing of documents.
void SendingTest::documentArchive()
{
    const QByteArray data = *readFile(at("dados.txt"));
    const qsizetype second = data.indexOf("@BEGIN", 1), third = data.indexOf("@BEGIN", second + 1);
    QByteArray index;
    for (const auto &[from, to] : {std::pair(qsizetype(0), second), {second, third}, {third, data.size()}}) {
        TFileIndex entry;
        entry.Offset = from;
        entry.Length = quint32(to - from);
        index += indexLine(1, 1, entry);
    }
    QVERIFY(replaceFile(at("lote.txt"), data) && replaceFile(at("lote.idx"), index) && emptyFolder(at("saida")));
    Settings::setText("Viewer/Program", "LVRUN.EXE");
    preview.reset(PreviewSample::preview(at("p"), at("lote.txt"), at("notas.qdx")));
    QCOMPARE(preview->pageCount(), 3);
    script->answers = {Answer::Yes};
    inDialog([this](QWidget *dialog) {
        click(dialog, "vtipoexp0");
        type(dialog, "VTPASTA", at("saida"));
        click(dialog, "btnconfirma");
    });
    press("Item1_13");
    Settings::remove("Viewer/Program");
    QVERIFY2(script->said.last().contains("sucesso"), qPrintable(script->said.join('\n')));
    QCOMPARE(filesIn(at("saida"), "*").size(), 3);
}

void SendingTest::exportByFtp()
{
    const auto send = [this](const QString &password) {
        inDialog([this, password](QWidget *dialog) {
            click(dialog, "tipoexp0");
            click(dialog, "vsaida1");
            inDialog([this, password](QWidget *server) {
                type(server, "vhost", "localhost");
                server->findChild<QSpinBox *>("vport")->setValue(servers.ftp);
                type(server, "vuser", "Ana");
                type(server, "vpasswd", password);
                type(server, "vfile", "Notas.txt");
                click(server, "btnconfirma");
            });
            click(dialog, "btnconfirma");
        });
        press("Item1_3");
    };
    send("errada");
    QVERIFY2(script->said.last().contains("senha não aceitos") && !script->said.last().contains("sucesso"),
             qPrintable(script->said.last()));
    send("S3nha:x");
    QCOMPARE(script->said.last(), "Arquivo de dados exportado com sucesso!");
    QCOMPARE(*readFile(at("ftp/notas.txt")), *readFile(at("dados.txt")));
}

void SendingTest::picturesNamedByField()
{
    QVERIFY(emptyFolder(at("saida")));
    script->files = {at("saida")};
    inDialog([this](QWidget *dialog) {
        click(dialog, "tipoexp2");
        inDialog([](QWidget *fields) {
            fields->findChild<QListWidget *>()->setCurrentRow(0);
            click(fields, "Button1");
        });
        click(dialog, "btfield");
        inDialog([](QWidget *folder) {
            click(folder, "Button1");
            click(folder, "RadioGroup11");
            click(folder, "btnconfirma");
        });
        click(dialog, "btnconfirma");
    });
    press("Item1_3");
    QCOMPARE(filesIn(at("saida"), "*"),
             QStringList({"NOTA_NF 1_2.x.gif", "NOTA_NF 3.gif", "NOTA_NF 4.gif", "NOTA_NUMERO_exports.log"}));
    QCOMPARE(script->said.last(), "3 Página(s) exportada(s) com sucesso!");
}

// Remembered for this user alone; what an older program wrote in the clear is read.
void SendingTest::passwordsAreNotReadable()
{
    FtpCommand server;
    server.transfer.user = "Ana";
    server.transfer.password = "S3nha:x";
    QVERIFY(writeFtpSettings(server));
    QVERIFY(!readFile(at("lastftp.cnf"))->contains("S3nha"));
    QCOMPARE(readFtpSettings().transfer.password, "S3nha:x");
    QVERIFY(QFile::remove(at("lumivarta.key"))); // another user
    QCOMPARE(readFtpSettings().transfer.password, QString());
    QVERIFY(replaceFile(at("lastftp.cnf"), "Ana\r\nclara\r\nhost\r\n"));
    QCOMPARE(readFtpSettings().transfer.password, "clara");
    QVERIFY(replaceFile(at("lastemail.cnf"), "smtp\r\nana|cla|ra|T1\r\nLoja\r\nloja@x.com\r\n"));
    MailSettings mail = readMailSettings();
    QCOMPARE(mail.mail.account.password, "cla|ra");
    QVERIFY(mail.mail.account.hidesSender() && mail.isComplete());
    // What a command line asked for is offered in the windows, with its port, and with the password of before.
    mail.pdfPassword = "[CPF]";
    QVERIFY(writeMailSettings(mail));
    WriteMailTarget("MAILTO:smtp:ana|cla|ra|S:587:Loja:loja@x.com:[NOME]:[EMAIL]:Nota:", ExportFormat::Pdf);
    QCOMPARE(readMailSettings().mail.account.server, "smtp:587");
    QCOMPARE(readMailSettings().pdfPassword, "[CPF]");
}

void SendingTest::dataFileByMail()
{
    QVERIFY(replaceFile(at("lastemail.cnf"), "smtp\r\n\r\nLoja\r\nloja@x.com\r\n"));
    std::unique_ptr<TFrmEmail> form(PreviewSample::mailWindow(at("p"), at("dados.txt")));
    script->answers = {Answer::Yes};
    form->show();
    type(form.get(), "eTo", "matriz@x.com");
    type(form.get(), "eSMTPServer", "localhost:1");
    click(form.get(), "SMTPConnectBtn");
    QVERIFY2(script->said.last().contains("não aceita a conexão"), qPrintable(script->said.last()));
    QVERIFY(!form->findChild<QPushButton *>("SendBtn")->isEnabled());
    type(form.get(), "eSMTPServer", QString("localhost:%1").arg(servers.smtp));
    script->answers.clear(); // who only presses Enter sends nothing
    click(form.get(), "SMTPConnectBtn");
    QVERIFY2(script->said.last().startsWith("Vão os dados de todas as páginas"), qPrintable(script->said.last()));
    QCOMPARE(servers.arrived(), QStringList());
    script->answers = {Answer::Yes};
    click(form.get(), "SendBtn");
    QCOMPARE(script->said.last(), "Mensagem enviada com sucesso!");
    QVERIFY(!form->isVisible());

    const QStringList mail = servers.arrived();
    QCOMPARE(mail.value(0), "X-Envelope: loja@x.com matriz@x.com  clear");
    QVERIFY2(mail.value(4).startsWith("application/ret"), qPrintable(mail.value(4)));
    QString text = mail.value(4).section('\'', 1).section('\'', 0, 0);
    QVERIFY(text.startsWith("CEI\\r\\n")); // "@BF", moved by three
    QVERIFY(text.contains("CEHJLQbSDJH#QRWD\\r\\n") && text.endsWith("CHI\\r\\n"));
}

QTEST_MAIN(SendingTest)
#include "sending_test.moc"
