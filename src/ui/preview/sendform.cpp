#include "controls/refusal.h"
#include "controls/textrule.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "preview/sendforms.h"

#include <QFileInfo>

#include <algorithm>

namespace {

// Names without an extension, and folders.
const QString NotInNames = NotInFileNames + u'.', NotInPaths = QString(NotInFileNames).remove(u'/');

bool isField(const QString &text)
{
    return text.startsWith(u'[') && text.endsWith(u']');
}

bool isKnown(const QString &wanted, const ProjectContent &project, bool anyType = false)
{
    return std::ranges::any_of(project.pages, [&](const PageContent &page) {
        return std::ranges::any_of(page.fields, [&](const FieldRecord &field) {
            return (anyType || field.type == u"String") && sameText(u'[' + field.description + u']', wanted);
        });
    });
}

// A reference to a field that the project no longer has becomes the usual one, or goes.
void keepKnown(QString &reference, const QString &usual, const ProjectContent &project)
{
    if (reference.isEmpty() || (reference.startsWith(u'[') && !isKnown(reference, project)))
        reference = isKnown(usual, project) ? usual : QString();
}

} // namespace

TFrmEnviarEmail::TFrmEnviarEmail(Host &programHost, const ProjectContent &content, bool MultiFile, bool HasPageKey,
                                 QWidget *owner)
    : PagesForm(MultiFile ? QStringLiteral("Exportação de Múltiplos Arquivos") : QStringLiteral("Envio de Emails"),
                programHost, owner),
      project(content), MultiFile(MultiFile), HasPageKey(HasPageKey), mail(readMailSettings()),
      files(readMultiFileSettings()), attachment(upper(project.project.description))
{
    image = mail.attachment == QLatin1String("PDF") ? 2 : mail.attachment == QLatin1String("GIF") ? 1 : 0;
    password = MultiFile ? files.pdfPassword : mail.pdfPassword;
    attachment.removeIf([](QChar letter) { return NotInNames.contains(letter); });
    beginColumns();
    choosePages();
    chooseParity();
    radio("tipoimagem", "Tipo de Imagem", {"QDX", "GIF", "PDF"}, image, 3);
    beginLine("Senha PDF:");
    VTSENHAPDF = fieldBox("VTSENHAPDF", "btnsenhapdf", "Campo para Senha Arquivo PDF", password);
    VTSENHAPDF->setMaxLength(32);
    VTSENHAPDF->setMinimumWidth(14 * fontMetrics().averageCharWidth());
    btnsenhapdf = findChild<QPushButton *>("btnsenhapdf");
    endLine();
    // The marker is the value: other runs see it too.
    QCheckBox *silently = check(
        "vsilenciosa", "E&xecução Silenciosa",
        {[] { return goesOnSilently(); }, [this](bool value) { attempt([value] { return goOnSilently(value); }); }});
    connect(silently, &QCheckBox::toggled, silently, [silently] { silently->setChecked(goesOnSilently()); });
    silently->setToolTip("Os documentos que não puderem ser enviados são anotados em lvrun.log, e o envio continua");
    nextColumn();
    if (MultiFile)
        fileFields();
    else
        mailFields();
    endColumns();
    helpTopic("vejaemail");
    confirm("btnconfirma", "Con&firma", [this] { return store(); });
    cancel("btncancela", "&Cancela");
}

// A box with a button that chooses a field for it.
QLineEdit *TFrmEnviarEmail::fieldBox(const QString &name, const QString &chooser, const QString &title, QString &field)
{
    QLineEdit *box = text(name, {}, field, 80);
    beside(box,
           button(chooser, "...",
                  [this, title, &field]() -> Result<> {
                      TFrmEmailFields(title, project, field, TFrmEmailFields::OnEveryPage, this).exec();
                      return {};
                  }),
           34)
        ->setToolTip(QStringLiteral("Escolher o campo: ") + title);
    return box;
}

void TFrmEnviarEmail::mailFields()
{
    MailMessage &message = mail.mail.message;
    keepKnown(message.recipientName, "[NOME]", project);
    keepKnown(message.recipientAddress, "[EMAIL]", project);
    if (!QFileInfo(mail.htmlFile).isFile())
        mail.htmlFile.clear();
    messageKind = mail.htmlFile.isEmpty() ? 0 : 1;

    beginLine("Nome Destinatário:");
    fieldBox("vnome_dest", "btnnome", "Nome Destinatário", message.recipientName);
    endLine();
    beginLine("Email Destinatário:");
    fieldBox("vemail_dest", "btnemail", "Email Destinatário", message.recipientAddress);
    endLine();
    findChild<QPushButton *>("btnnome")->setToolTip("Selecionar Campo NOME do Arquivo de Dados");
    findChild<QPushButton *>("btnemail")->setToolTip("Selecionar Campo EMAIL do Arquivo de Dados");
    QLineEdit *subject = text("vsubject", "&Subject:", message.subject, 80);
    subject->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    subject->setFocus(); // the rest is as in the last mail
    radio("vtipomsg", "Tipo de Mensagem", {"Texto", "Arquivo HTML"}, messageKind, 2);
    beginPanel("textPanel");
    memo("vmessage", "Messa&ge:", message.text);
    endPanel();
    beginPanel("htmlPanel");
    beginLine("Arquivo HTML:");
    QLineEdit *vthml = text("vthml", {}, mail.htmlFile);
    vthml->setReadOnly(true);
    beside(vthml, button("btnhtml", "...", [this] { return chooseHtml(); }), 34)->setToolTip("Escolher o arquivo HTML");
    endLine();
    endPanel();
    note("Nome do Arquivo a ser anexado ao E-mail (sem extensão):");
    QLineEdit *Edit1 = text("Edit1", {}, attachment, 80);
    Edit1->setValidator(new NameLettersRule(Edit1, NotInNames, true));
}

void TFrmEnviarEmail::fileFields()
{
    keepKnown(files.field, "[NOME]", project);
    FtpTransfer &transfer = files.server.transfer;
    beginLine("Campo para nomear Arquivos:");
    fieldBox("vtfield", "btfield", "Campo para nomear Arquivos", files.field)->setReadOnly(true);
    endLine();
    radio("vprefixo", "Prefíxo para nome dos Arquivos", {"Não utilizar Prefíxo", "Informar Prefíxo"},
          {[this] { return files.hasPrefix ? 1 : 0; }, [this](int kind) { files.hasPrefix = kind == 1; }}, 2);
    VTPREFIXO = text("VTPREFIXO", "Informar &Prefíxo:", files.prefix, 80);
    VTPREFIXO->setValidator(new NameLettersRule(VTPREFIXO, NotInNames + u' ', true));
    radio("vtipoexp", "Tipo de Exportação", {"Copiar Arquivos para Pasta do Windows", "Enviar Arquivos via FTP"},
          {[this] { return files.byFtp ? 1 : 0; }, [this](int road) { files.byFtp = road == 1; }});
    beginPanel("folderPanel");
    note("Informe a Pasta para armazenamento dos Arquivos:");
    beginLine();
    QLineEdit *VTPASTA = text("VTPASTA", {}, files.folder);
    QPushButton *chooser = button("btnpasta", "...", [this]() -> Result<> {
        const QString chosen =
            messages().askFile(this, {.title = windowTitle(), .folder = files.folder, .chooseFolder = true});
        if (!chosen.isEmpty())
            files.folder = chosen;
        return {};
    });
    beside(VTPASTA, chooser, 34)->setToolTip("Escolher a pasta");
    endLine();
    endPanel();
    beginPanel("ftpPanel");
    text("vhost", "Servidor FTP:", transfer.host, 80)->setMinimumWidth(36 * fontMetrics().averageCharWidth());
    number("vport", "Port:", transfer.port, 1, 65535);
    unit(number("vtimeout", "TimeOut:", files.server.timeOut, 20, 3600), "segundos");
    text("vuser", "Usuário:", transfer.user, 80);
    Form::password("vpasswd", "Senha:", transfer.password, 80);
    QLineEdit *vpastaftp = text("vpastaftp", "Pasta:", transfer.remotePath);
    vpastaftp->setValidator(new NameLettersRule(vpastaftp, NotInPaths));
    endPanel();
}

void TFrmEnviarEmail::refresh()
{
    PagesForm::refresh();
    VTSENHAPDF->setEnabled(image == 2);
    btnsenhapdf->setEnabled(image == 2);
    if (MultiFile) {
        if (!files.hasPrefix)
            files.prefix.clear();
        VTPREFIXO->setEnabled(files.hasPrefix);
        showPanel(files.byFtp ? QStringLiteral("ftpPanel") : QStringLiteral("folderPanel"));
    } else {
        showPanel(messageKind == 1 ? QStringLiteral("htmlPanel") : QStringLiteral("textPanel"));
    }
}

Result<> TFrmEnviarEmail::chooseHtml()
{
    const QString file = messages().askFile(
        this,
        {.title = "Arquivo HTML", .filter = "Html Files|*.htm;*.html", .folder = QFileInfo(mail.htmlFile).path()});
    if (file.isEmpty())
        return Error::givenUp();
    const QString extension = QFileInfo(file).suffix();
    if (!sameText(extension, u"htm") && !sameText(extension, u"html"))
        return Error{"Extensão de arquivo inválida"};
    mail.htmlFile = file;
    return {};
}

Result<> TFrmEnviarEmail::checkMail()
{
    if (mail.mail.message.recipientName.trimmed().isEmpty())
        return refusalAt(*this, "vnome_dest", "Nome do Destinatário não foi informado");
    if (mail.mail.message.recipientAddress.trimmed().isEmpty())
        return refusalAt(*this, "vemail_dest", "Email do Destinatário não foi informado");
    if (attachment.isEmpty())
        return refusalAt(*this, "Edit1", "Nome do Arquivo a ser anexado ao E-mail não foi informado");
    return {};
}

Result<> TFrmEnviarEmail::checkFiles()
{
    QString &remote = files.server.transfer.remotePath;
    remote = remote.split(u'/', Qt::SkipEmptyParts).join(u'/').trimmed();
    files.prefix = files.prefix.trimmed();
    files.folder = files.folder.trimmed();
    if (files.field.isEmpty())
        return refusalAt(*this, "vtfield", "Campo para nomear arquivos não foi informado");
    if (files.hasPrefix && files.prefix.isEmpty())
        return refusalAt(*this, "VTPREFIXO", "Prefixo para o nome do arquivos não foi informado");
    if (files.byFtp && files.server.transfer.host.trimmed().isEmpty())
        return refusalAt(*this, "vhost", "Servidor FTP não foi informado");
    if (files.byFtp && files.server.transfer.user.trimmed().isEmpty())
        return refusalAt(*this, "vuser", "Usuário FTP não foi informado");
    if (!files.byFtp && files.folder.isEmpty())
        return refusalAt(*this, "VTPASTA", "Pasta para armazenamento dos Arquivos não foi informada");
    if (image != 2)
        return refusalAt(*this, QStringLiteral("tipoimagem%1").arg(image),
                         "Tipo de Imagem para Exportação de Arquivos disponível somente no formato \"PDF\"");
    return {};
}

Result<> TFrmEnviarEmail::store()
{
    attachment = attachment.trimmed();
    if (auto known = MultiFile ? checkFiles() : checkMail(); !known)
        return known;
    if (auto pages = choice.check("Nenhuma página foi selecionada para Impressão"); !pages)
        return refusalAt(*this, "paginaini", pages.error().text);
    if (messageKind == 0)
        mail.htmlFile.clear();
    else if (!QFileInfo(mail.htmlFile).isFile())
        return refusalAt(*this, "vthml", "Escolha o arquivo HTML da mensagem");

    const MailMessage &message = mail.mail.message;
    const bool byDocument = isField(message.recipientName) || isField(message.recipientAddress);
    const QString question =
        MultiFile ? QStringLiteral("Serão gerados múltiplos arquivos agrupados pela Primary Key. Confirma execução?")
        : !byDocument
            ? QStringLiteral("Será enviado um único e-mail contendo todas as páginas selecionadas. Confirma envio do "
                             "e-mail?")
        : HasPageKey ? QStringLiteral("Será enviado um e-mail por documento agrupado pela Primary Key. Confirma envio "
                                      "dos e-mails?")
                     : QStringLiteral("Primary Key não foi definida para este Formulário. Será enviado um e-mail por "
                                      "página. Confirma envio dos e-mails?");
    // What was last printed or sent is proposed again, and easily passed over, as is somebody's address.
    const QString sides = choice.even == choice.odd ? QString() : choice.even ? "pares " : "ímpares ";
    QString part = choice.pages == 0 && sides.isEmpty()
                       ? QString()
                       : QStringLiteral("Só as páginas %1de %2 a %3. ").arg(sides).arg(choice.first).arg(choice.last);
    if (!MultiFile && !isField(message.recipientAddress))
        part += QStringLiteral("Tudo irá a %1%2. ")
                    .arg(message.recipientAddress.trimmed(),
                         image == 2 && isField(password) ? ", com a senha do campo " + password : QString());
    mail.attachment = QStringList{"QDX", "GIF", "PDF"}[image];
    if (image != 2 && !password.isEmpty()) // a notice in that form came between two months' bills
        part += "Em " + mail.attachment + ", os arquivos vão sem senha. ";
    QString &usual = MultiFile ? files.pdfPassword : mail.pdfPassword;
    const bool isForAll = choice.pages == 0 && (MultiFile || isField(message.recipientAddress));
    if (image == 2 && (isField(password) || !isField(usual) || (isForAll && isKnown(usual, project, true))))
        usual = password; // a letter or somebody's copy without one comes between two months' bills
    if (auto kept = writeMailSettings(mail); !kept)
        return kept;
    if (auto kept = writeMultiFileSettings(files); !kept)
        return kept;
    if (messages().ask(this, {.text = part + question, .costsWork = !part.isEmpty()}) != Answer::Yes)
        return Error::givenUp();
    choice.store(host);
    host.run.ExportType = format();
    host.run.ExportPdfPassword = image == 2 ? password : QString();
    host.run.ExportResolution = host.run.ExportPalette = 0;
    return {};
}

ExportFormat TFrmEnviarEmail::format() const
{
    return image == 0 ? ExportFormat::Qdx : image == 1 ? ExportFormat::Gif : ExportFormat::Pdf;
}

ExportTarget TFrmEnviarEmail::target() const
{
    if (MultiFile)
        return NamedDocuments{files.field, files.prefix, files.folder,
                              files.byFtp ? std::optional(files.server) : std::nullopt};
    MailCommand command = mail.mail;
    if (messageKind == 1)
        command.message.text = messageFile(mail.htmlFile);
    return command;
}
