#include "preview/sendforms.h"

#include "controls/listitems.h"
#include "controls/refusal.h"
#include "controls/textrule.h"
#include "host/exportformats.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QFileInfo>
#include <QLabel>
#include <QListWidget>

#include <algorithm>

namespace {

QStringList fieldReferences(const ProjectContent &project, TFrmEmailFields::Kind kind)
{
    QStringList all;
    for (const PageContent &page : project.pages)
        for (const FieldRecord &field : page.fields) {
            const bool isText = field.type == QLatin1String("String");
            if (kind == TFrmEmailFields::OnEveryPage && isText)
                all += u'[' + field.description + u']';
            else if (kind == TFrmEmailFields::Qualified && (isText || field.type == QLatin1String("Numeric")))
                all += page.page.description + u'.' + field.description;
        }
    if (kind == TFrmEmailFields::Qualified)
        return all;
    QStringList everywhere;
    const auto filled = // a fixed back page has no fields
        std::ranges::count_if(project.pages, [](const PageContent &page) { return !page.fields.empty(); });
    all.sort();
    for (const QString &field : std::as_const(all))
        if (!everywhere.contains(field) && all.count(field) == filled)
            everywhere += field;
    return everywhere;
}

// "S" and "T" log in, "T" over TLS; a 1 behind them hides the sender.
Value<int> authentication(MailAccount &account)
{
    return {[&account] { return account.demandsTls() ? 2
                                : account.logsIn()   ? 0
                                                     : 1; },
            [&account](int choice) {
                const QString hidden = account.hidesSender() ? QStringLiteral("1") : QString();
                account.mode = choice == 0   ? QLatin1Char('S') + hidden
                               : choice == 2 ? QLatin1Char('T') + hidden
                                             : QStringLiteral("N");
            }};
}

Value<int> hiddenSender(MailAccount &account)
{
    return {[&account] { return account.hidesSender() ? 1 : 0; },
            [&account](int choice) {
                if (account.logsIn())
                    account.mode = account.mode.left(1) + (choice == 1 ? QStringLiteral("1") : QString());
            }};
}

const QStringList LoginChoices{"Sim", "Não", "TLS"}, HiddenChoices{"Não", "Sim"};

QString sendTitle(ExportFormat format, const char16_t *road)
{
    return QStringLiteral("Envio de %1 via %2").arg(QString::fromUtf16(rowOf(format).parcel), QString::fromUtf16(road));
}

} // namespace

TFrmEmailFields::TFrmEmailFields(const QString &caption, const ProjectContent &project, QString &FieldName, Kind kind,
                                 QWidget *owner)
    : Form(caption, owner), ListBox1(new QListWidget)
{
    const QStringList fields = fieldReferences(project, kind);
    ListBox1->addItems(fields);
    ListBox1->setCurrentRow(int(fields.indexOf(FieldName)));
    field("ListBox1", {}, ListBox1);
    note(kind == Qualified ? QStringLiteral("OBS: Serão disponibilizados somente Campos do Tipo String e Numeric.")
                           : QStringLiteral("OBS: Serão disponibilizados somente Campos do Tipo String, presente em "
                                            "todas as páginas."));
    auto *Button1 = confirm("Button1", "Con&firma", [this, &FieldName]() -> Result<> {
        if (!ListBox1->currentItem())
            return Error{"Nenhum Campo foi selecionado"};
        FieldName = ListBox1->currentItem()->text();
        return {};
    });
    connect(ListBox1, &QListWidget::itemDoubleClicked, Button1, &QPushButton::click);
    cancel("Button2", "&Cancela");
}

TFrmConfigEmail::TFrmConfigEmail(QWidget *owner) : Form("Configuração de Email", owner), settings(readMailSettings())
{
    auto &[account, message] = settings.mail;
    const auto required = [this](QLineEdit *box) {
        QFont underlined = font();
        underlined.setUnderline(true);
        captionOf(box)->setFont(underlined);
        return box;
    };
    QLineEdit *server = required(text("vsmtp_server", "&Servidor SMTP:", account.server, 80));
    server->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    unit(server, "ou servidor:porta");
    text("vsmtp_user", "&Usuário:", account.user, 80);
    password("vsmtp_password", "S&enha:", account.password, 80);
    beginColumns();
    radio("vsmtp_autentic", "Autenticação", LoginChoices, authentication(account), 3);
    nextColumn();
    vsmtp_oculto = radio("vsmtp_oculto", "Remetente Oculto", HiddenChoices, hiddenSender(account), 2);
    endColumns();
    required(text("vnome_remet", "&Nome Remetente:", message.senderName, 80));
    required(text("vemail_remet", "E&mail Remetente:", message.senderAddress, 80));
    helpTopic("vejaemail");
    note("Obs: Os parâmetros sublinhados são obrigatórios.");
    confirm("btnconfirma", "Con&firma", [this] {
        if (settings.attachment != QLatin1String("PDF"))
            settings.attachment = "GIF";
        return writeMailSettings(settings);
    });
    cancel("btncancela", "&Cancela");
}

void TFrmConfigEmail::refresh()
{
    vsmtp_oculto->setEnabled(settings.mail.account.logsIn());
}

TFrmEmailset::TFrmEmailset(ExportFormat format, MailCommand &target, const ProjectContent &project, QWidget *owner)
    : Form(sendTitle(format, u"Email"), owner), mail(target)
{
    auto &[account, message] = mail;
    const auto recipient = [&](const char *name, const char16_t *caption, QString &value) {
        const QString title = QString::fromUtf16(caption);
        beginLine(title + u':');
        QLineEdit *box = text(QLatin1String(name), {}, value, 80);
        beside(box,
               button(QLatin1String(name) + QLatin1String("_campo"), "...",
                      [&, title] {
                          TFrmEmailFields(title, project, value, TFrmEmailFields::OnEveryPage, this).exec();
                          return Result<>();
                      }),
               36)
            ->setToolTip(QStringLiteral("Escolher o campo: ") + title);
        endLine();
    };
    beginColumns();
    text("vsmtp_server", "&Servidor SMTP:", account.server, 80)->setMinimumWidth(28 * fontMetrics().averageCharWidth());
    number("vport", "&Port:", account.port, 0, 65535);
    text("vsmtp_user", "&Usuário:", account.user, 80);
    password("vsmtp_password", "S&enha:", account.password, 80);
    radio("vsmtp_autentic", "Autenticação", LoginChoices, authentication(account), 3);
    vsmtp_oculto = radio("vsmtp_oculto", "Remetente Oculto", HiddenChoices, hiddenSender(account), 2);
    text("vnome_remet", "Nome &Remetente:", message.senderName, 80);
    text("vemail_remet", "Email Re&metente:", message.senderAddress, 80);
    nextColumn();
    recipient("vnome_dest", u"Nome Destinatário", message.recipientName);
    recipient("vemail_dest", u"Email Destinatário", message.recipientAddress);
    text("vsubject", "Su&bject:", message.subject, 80);
    memo("vmessage", "Messa&ge:", message.text);
    endColumns();
    confirm("btnconfirma", "Con&firma", [this] { return check(); });
    cancel("btncancela", "&Cancela");
}

void TFrmEmailset::refresh()
{
    vsmtp_oculto->setEnabled(mail.account.logsIn());
}

Result<> TFrmEmailset::check()
{
    if (mail.account.server.trimmed().isEmpty())
        return refusalAt(*this, "vsmtp_server", "Servidor de SMTP é obrigatório");
    if (mail.account.port == 0)
        return refusalAt(*this, "vport", "Port de acesso ao Serviço SMTP é obrigatório");
    if (mail.message.senderAddress.trimmed().isEmpty())
        return refusalAt(*this, "vemail_remet", "Email do Remetente é obrigatório");
    if (mail.message.recipientAddress.trimmed().isEmpty())
        return refusalAt(*this, "vemail_dest", "Email do Destinatário é obrigatório");
    return {};
}

TFrmFtpset::TFrmFtpset(ExportFormat format, FtpCommand &target, QWidget *owner)
    : Form(format == ExportFormat::None ? QStringLiteral("Carga de Arquivo de Dados Via FTP")
                                        : sendTitle(format, u"FTP"),
           owner),
      command(target)
{
    FtpTransfer &transfer = command.transfer;
    text("vhost", "&Servidor FTP:", transfer.host, 80)->setMinimumWidth(36 * fontMetrics().averageCharWidth());
    number("vport", "&Port:", transfer.port, 0, 65535);
    unit(number("vtimeout", "&TimeOut:", command.timeOut, 20, 3600), "segundos");
    text("vuser", "&Usuário:", transfer.user, 80);
    password("vpasswd", "S&enha:", transfer.password, 80);
    text("vfile", "&Arquivo:", transfer.remotePath, 255);
    if (format == ExportFormat::None)
        radio("vtype", "Tipo de Arquivo", {"Ascii", "Binary"},
              {[&transfer] { return transfer.binary ? 1 : 0; }, [&transfer](int type) { transfer.binary = type == 1; }},
              2);
    confirm("btnconfirma", "Con&firma", [this] { return check(); });
    cancel("btncancela", "&Cancela");
}

Result<> TFrmFtpset::check()
{
    FtpTransfer &transfer = command.transfer;
    transfer.host = transfer.host.trimmed();
    transfer.remotePath = transfer.remotePath.trimmed();
    if (transfer.host.isEmpty())
        return refusalAt(*this, "vhost", "Nome/Endereço IP do Servidor FTP é obrigatório");
    if (transfer.port == 0)
        return refusalAt(*this, "vport", "Port de acesso ao Serviço FTP é obrigatório");
    if (transfer.user.trimmed().isEmpty())
        return refusalAt(*this, "vuser", "Nome do usuário é obrigatório");
    if (transfer.password.isEmpty())
        return refusalAt(*this, "vpasswd", "Senha é obrigatória");
    if (transfer.remotePath.isEmpty())
        return refusalAt(*this, "vfile", "Nome do Arquivo é obrigatório");
    return {};
}

std::optional<FtpCommand> AskFtpTarget(ExportFormat format, QWidget *owner)
{
    FtpCommand command = readFtpSettings();
    if (TFrmFtpset(format, command, owner).exec() != QDialog::Accepted)
        return std::nullopt;
    Form::attempt(owner, [&] { return writeFtpSettings(command); });
    return command;
}

std::optional<MailCommand> AskMailTarget(ExportFormat format, const ProjectContent &project, QWidget *owner)
{
    MailSettings settings = readMailSettings();
    if (TFrmEmailset(format, settings.mail, project, owner).exec() != QDialog::Accepted)
        return std::nullopt;
    Form::attempt(owner, [&] { return writeMailSettings(settings); });
    return settings.mail;
}

TFrmConfigNomeArquivo::TFrmConfigNomeArquivo(const QString &PageName, QString &folder, QString &prefix, QWidget *owner)
    : Form("Configuração do Nome de Arquivos", owner), PageName(PageName), folder(folder), prefix(prefix)
{
    beginLine("Informe a Pasta para geração dos Arquivos:");
    QLineEdit *Edit1 = text("Edit1", {}, folder);
    Edit1->setReadOnly(true);
    QPushButton *Button1 = button("Button1", "...", [this]() -> Result<> {
        const QString chosen =
            messages().askFile(this, {.title = windowTitle(), .folder = this->folder, .chooseFolder = true});
        if (!chosen.isEmpty())
            this->folder = chosen;
        return {};
    });
    beside(Edit1, Button1, 40)->setToolTip("Escolher a pasta");
    endLine();
    radio("RadioGroup1", "Prefíxo para nome dos Arquivos",
          {"&Não utilizar Prefíxo", "&Utilizar o nome da Página", "&Informar Prefíxo"}, kind);
    Edit2 = text("Edit2", "&Prefíxo:", prefix, 80);
    Edit2->setValidator(new NameLettersRule(Edit2, u' ' + NotInFileNames, true));
    confirm("btnconfirma", "Con&Firma", [this] { return check(); });
    cancel("btncancela", "&Cancela");
}

void TFrmConfigNomeArquivo::refresh()
{
    if (std::exchange(shownKind, kind) != kind)
        prefix = kind == 1 ? PageName : QString();
    Edit2->setEnabled(kind == 2);
}

Result<> TFrmConfigNomeArquivo::check()
{
    prefix = MakeFileNameSafe(prefix.trimmed());
    if (folder.trimmed().isEmpty())
        return Error{"Pasta para geração dos Arquivos não foi informada"};
    if (!QFileInfo(folder).isDir())
        return Error{"Pasta para geração dos Arquivos não foi localizada"};
    if (QFileInfo(folder).isRoot())
        return Error{"Pasta selecionada não pode ser utilizada para exportação de arquivos"};
    if (kind == 2 && prefix.isEmpty())
        return Error{"Prefíxo para nome dos Arquivos não foi informado"};
    return {};
}
