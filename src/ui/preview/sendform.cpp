#include "controls/textrule.h"
#include "preview/sendforms.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QFileInfo>

#include <algorithm>

namespace {

// Names without an extension, and folders.
const QString NotInNames = NotInFileNames + u'.', NotInPaths = QString(NotInFileNames).remove(u'/');

// A reference to a field that the project no longer has becomes the usual one, or goes.
void keepKnown(QString &reference, const QString &usual, const ProjectContent &project)
{
    const auto isKnown = [&project](const QString &wanted) {
        return std::ranges::any_of(project.pages, [&wanted](const PageContent &page) {
            return std::ranges::any_of(page.fields, [&wanted](const FieldRecord &field) {
                return field.type == QLatin1String("String") && sameText(u'[' + field.description + u']', wanted);
            });
        });
    };
    if (reference.isEmpty() || (reference.startsWith(u'[') && !isKnown(reference)))
        reference = isKnown(usual) ? usual : QString();
}

bool isField(const QString &text)
{
    return text.startsWith(u'[') && text.endsWith(u']');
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
    radio(QStringLiteral("tipoimagem"), QStringLiteral("Tipo de Imagem"),
          {QStringLiteral("QDX"), QStringLiteral("GIF"), QStringLiteral("PDF")}, image, 3);
    beginLine(QStringLiteral("Senha PDF:"));
    VTSENHAPDF = fieldBox(QStringLiteral("VTSENHAPDF"), QStringLiteral("btnsenhapdf"),
                          QStringLiteral("Campo para Senha Arquivo PDF"), password);
    VTSENHAPDF->setMaxLength(32);
    VTSENHAPDF->setMinimumWidth(14 * fontMetrics().averageCharWidth());
    limitToPdfPassword(VTSENHAPDF);
    btnsenhapdf = findChild<QPushButton *>(QStringLiteral("btnsenhapdf"));
    endLine();
    // The marker is the value: other runs see it too.
    QCheckBox *silently = check(QStringLiteral("vsilenciosa"), QStringLiteral("E&xecução Silenciosa"),
                                {[] { return goesOnSilently(); }, [](bool value) { goOnSilently(value); }});
    silently->setToolTip(
        QStringLiteral("Os documentos que não puderem ser enviados são anotados em lvrun.log, e o envio continua"));
    nextColumn();
    if (MultiFile)
        fileFields();
    else
        mailFields();
    endColumns();
    helpTopic(QStringLiteral("vejaemail"));
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"), [this] { return store(); });
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

// A box with a button that chooses a field for it.
QLineEdit *TFrmEnviarEmail::fieldBox(const QString &name, const QString &chooser, const QString &title, QString &field)
{
    QLineEdit *box = text(name, {}, field, 80);
    beside(box,
           button(chooser, QStringLiteral("..."),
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
    keepKnown(message.recipientName, QStringLiteral("[NOME]"), project);
    keepKnown(message.recipientAddress, QStringLiteral("[EMAIL]"), project);
    if (!QFileInfo(mail.htmlFile).isFile())
        mail.htmlFile.clear();
    messageKind = mail.htmlFile.isEmpty() ? 0 : 1;

    beginLine(QStringLiteral("Nome Destinatário:"));
    fieldBox(QStringLiteral("vnome_dest"), QStringLiteral("btnnome"), QStringLiteral("Nome Destinatário"),
             message.recipientName);
    endLine();
    beginLine(QStringLiteral("Email Destinatário:"));
    fieldBox(QStringLiteral("vemail_dest"), QStringLiteral("btnemail"), QStringLiteral("Email Destinatário"),
             message.recipientAddress);
    endLine();
    findChild<QPushButton *>(QStringLiteral("btnnome"))
        ->setToolTip(QStringLiteral("Selecionar Campo NOME do Arquivo de Dados"));
    findChild<QPushButton *>(QStringLiteral("btnemail"))
        ->setToolTip(QStringLiteral("Selecionar Campo EMAIL do Arquivo de Dados"));
    text(QStringLiteral("vsubject"), QStringLiteral("&Subject:"), message.subject, 80)
        ->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    radio(QStringLiteral("vtipomsg"), QStringLiteral("Tipo de Mensagem"),
          {QStringLiteral("Texto"), QStringLiteral("Arquivo HTML")}, messageKind, 2);
    beginPanel(QStringLiteral("textPanel"));
    memo(QStringLiteral("vmessage"), QStringLiteral("Messa&ge:"), message.text);
    endPanel();
    beginPanel(QStringLiteral("htmlPanel"));
    beginLine(QStringLiteral("Arquivo HTML:"));
    QLineEdit *vthml = text(QStringLiteral("vthml"), {}, mail.htmlFile);
    vthml->setReadOnly(true);
    beside(vthml, button(QStringLiteral("btnhtml"), QStringLiteral("..."), [this] { return chooseHtml(); }), 34)
        ->setToolTip(QStringLiteral("Escolher o arquivo HTML"));
    endLine();
    endPanel();
    note(QStringLiteral("Nome do Arquivo a ser anexado ao E-mail (sem extensão):"));
    QLineEdit *Edit1 = text(QStringLiteral("Edit1"), {}, attachment, 80);
    Edit1->setValidator(new NameLettersRule(Edit1, NotInNames, true));
}

void TFrmEnviarEmail::fileFields()
{
    keepKnown(files.field, QStringLiteral("[NOME]"), project);
    FtpTransfer &transfer = files.server.transfer;
    beginLine(QStringLiteral("Campo para nomear Arquivos:"));
    fieldBox(QStringLiteral("vtfield"), QStringLiteral("btfield"), QStringLiteral("Campo para nomear Arquivos"),
             files.field)
        ->setReadOnly(true);
    endLine();
    radio(QStringLiteral("vprefixo"), QStringLiteral("Prefíxo para nome dos Arquivos"),
          {QStringLiteral("Não utilizar Prefíxo"), QStringLiteral("Informar Prefíxo")},
          {[this] { return files.hasPrefix ? 1 : 0; }, [this](int kind) { files.hasPrefix = kind == 1; }}, 2);
    VTPREFIXO = text(QStringLiteral("VTPREFIXO"), QStringLiteral("Informar &Prefíxo:"), files.prefix, 80);
    VTPREFIXO->setValidator(new NameLettersRule(VTPREFIXO, NotInNames + u' ', true));
    radio(QStringLiteral("vtipoexp"), QStringLiteral("Tipo de Exportação"),
          {QStringLiteral("Copiar Arquivos para Pasta do Windows"), QStringLiteral("Enviar Arquivos via FTP")},
          {[this] { return files.byFtp ? 1 : 0; }, [this](int road) { files.byFtp = road == 1; }});
    beginPanel(QStringLiteral("folderPanel"));
    note(QStringLiteral("Informe a Pasta para armazenamento dos Arquivos:"));
    beginLine();
    QLineEdit *VTPASTA = text(QStringLiteral("VTPASTA"), {}, files.folder);
    QPushButton *chooser = button(QStringLiteral("btnpasta"), QStringLiteral("..."), [this]() -> Result<> {
        const QString chosen =
            messages().askFile(this, {.title = windowTitle(), .folder = files.folder, .chooseFolder = true});
        if (!chosen.isEmpty())
            files.folder = chosen;
        return {};
    });
    beside(VTPASTA, chooser, 34)->setToolTip(QStringLiteral("Escolher a pasta"));
    endLine();
    endPanel();
    beginPanel(QStringLiteral("ftpPanel"));
    text(QStringLiteral("vhost"), QStringLiteral("Servidor FTP:"), transfer.host, 80)
        ->setMinimumWidth(36 * fontMetrics().averageCharWidth());
    number(QStringLiteral("vport"), QStringLiteral("Port:"), transfer.port, 1, 65535);
    unit(number(QStringLiteral("vtimeout"), QStringLiteral("TimeOut:"), files.server.timeOut, 20, 3600),
         QStringLiteral("segundos"));
    text(QStringLiteral("vuser"), QStringLiteral("Usuário:"), transfer.user, 80);
    Form::password(QStringLiteral("vpasswd"), QStringLiteral("Senha:"), transfer.password, 80);
    QLineEdit *vpastaftp = text(QStringLiteral("vpastaftp"), QStringLiteral("Pasta:"), transfer.remotePath);
    vpastaftp->setValidator(new NameLettersRule(vpastaftp, NotInPaths));
    endPanel();
}

void TFrmEnviarEmail::refresh()
{
    PagesForm::refresh();
    if (image != 2)
        password.clear();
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
    const QString file = messages().askFile(this, {.title = QStringLiteral("Arquivo HTML"),
                                                   .filter = QStringLiteral("Html Files|*.htm;*.html"),
                                                   .folder = QFileInfo(mail.htmlFile).path()});
    if (file.isEmpty())
        return Error::givenUp();
    const QString extension = QFileInfo(file).suffix();
    if (!sameText(extension, u"htm") && !sameText(extension, u"html"))
        return Error{QStringLiteral("Extensão de arquivo inválida")};
    mail.htmlFile = file;
    return {};
}

Result<> TFrmEnviarEmail::checkMail() const
{
    if (mail.mail.message.recipientName.trimmed().isEmpty())
        return Error{QStringLiteral("Nome do Destinatário não foi informado")};
    if (mail.mail.message.recipientAddress.trimmed().isEmpty())
        return Error{QStringLiteral("Email do Destinatário não foi informado")};
    if (attachment.isEmpty())
        return Error{QStringLiteral("Nome do Arquivo a ser anexado ao E-mail não foi informado")};
    return {};
}

Result<> TFrmEnviarEmail::checkFiles()
{
    QString &remote = files.server.transfer.remotePath;
    remote = remote.split(u'/', Qt::SkipEmptyParts).join(u'/').trimmed();
    files.prefix = files.prefix.trimmed();
    files.folder = files.folder.trimmed();
    if (files.field.isEmpty())
        return Error{QStringLiteral("Campo para nomear arquivos não foi informado")};
    if (files.hasPrefix && files.prefix.isEmpty())
        return Error{QStringLiteral("Prefixo para o nome do arquivos não foi informado")};
    if (files.byFtp && files.server.transfer.host.trimmed().isEmpty())
        return Error{QStringLiteral("Servidor FTP não foi informado")};
    if (files.byFtp && files.server.transfer.user.trimmed().isEmpty())
        return Error{QStringLiteral("Usuário FTP não foi informado")};
    if (!files.byFtp && files.folder.isEmpty())
        return Error{QStringLiteral("Pasta para armazenamento dos Arquivos não foi informada")};
    if (image != 2)
        return Error{
            QStringLiteral("Tipo de Imagem para Exportação de Arquivos disponível somente no formato \"PDF\"")};
    return {};
}

Result<> TFrmEnviarEmail::store()
{
    attachment = attachment.trimmed();
    if (auto known = MultiFile ? checkFiles() : checkMail(); !known)
        return known;
    if (auto pages = choice.check(QStringLiteral("Nenhuma página foi selecionada para Impressão")); !pages)
        return pages;
    if (messageKind == 0)
        mail.htmlFile.clear();
    else if (!QFileInfo(mail.htmlFile).isFile())
        return Error{QStringLiteral("Escolha o arquivo HTML da mensagem")};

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
    mail.attachment = QStringList{"QDX", "GIF", "PDF"}[image];
    (MultiFile ? files.pdfPassword : mail.pdfPassword) = password;
    if (auto kept = writeMailSettings(mail); !kept)
        return kept;
    if (auto kept = writeMultiFileSettings(files); !kept)
        return kept;
    if (!messages().confirm(this, question))
        return Error::givenUp();
    choice.store(host);
    host.run.ExportType = format();
    host.run.ExportPdfPassword = password;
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
