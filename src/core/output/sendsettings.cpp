#include "output/sendsettings.h"

#include "output/deliveries.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QFileInfo>

namespace {

// Passwords are one user's alone: who shares the folder has a file of his own.
QString ownName(QString name)
{
    while (QFileInfo::exists(inProgramFolder(name)) && !QFileInfo(inProgramFolder(name)).isReadable())
        name += u'_';
    return name;
}

QStringList readLines(const QString &name)
{
    return linesOfFile(fileNamed(ownName(name)));
}

Result<> writeLines(const QString &name, QStringList lines)
{
    for (QString &line : lines)
        line.replace(u'\r', u' ').replace(u'\n', u' ');
    return replaceFile(inProgramFolder(ownName(name)),
                       toAnsi(lines.join(QLatin1String("\r\n")) + QLatin1String("\r\n")), Readable::ByOwner);
}

const QString MailFile = QStringLiteral("lastemail.cnf"), FtpFile = QStringLiteral("lastftp.cnf"),
              MultiFile = QStringLiteral("lastexpfile.cnf"), HtmlMark = QStringLiteral("HTML=");

QString flag(bool value)
{
    return value ? QStringLiteral("1") : QStringLiteral("0");
}

} // namespace

bool MailSettings::isComplete() const
{
    return !mail.account.server.trimmed().isEmpty() && !mail.message.senderName.trimmed().isEmpty() &&
           !mail.message.senderAddress.trimmed().isEmpty();
}

MailSettings readMailSettings()
{
    const QStringList lines = readLines(MailFile);
    MailSettings settings;
    auto &[account, message] = settings.mail;
    account.server = lines.value(0);
    account.takeLogin(lines.value(1));
    account.password = revealSecret(account.password);
    if (!lines.value(1).contains(u'|'))
        account.mode = QStringLiteral("N");
    message.senderName = lines.value(2);
    message.senderAddress = lines.value(3);
    message.recipientName = lines.value(4);
    message.recipientAddress = lines.value(5);
    message.subject = lines.value(6);
    message.text = UnpackMessageText(lines.value(7));
    if (lines.size() > 8)
        settings.attachment = lines[8];
    if (lines.value(9).startsWith(HtmlMark))
        settings.htmlFile = lines[9].sliced(HtmlMark.size()).trimmed();
    settings.pdfPassword = revealSecret(lines.value(10));
    return settings;
}

Result<> writeMailSettings(const MailSettings &settings)
{
    const auto &[account, message] = settings.mail;
    const bool isHtml = !settings.htmlFile.isEmpty();
    const QStringList lines{
        account.server,
        account.password.isEmpty() ? account.user
                                   : account.user + u'|' + protectSecret(account.password) + u'|' + account.mode,
        message.senderName,
        message.senderAddress,
        message.recipientName,
        message.recipientAddress,
        message.subject,
        isHtml ? QString() : PackMessageText(message.text),
        settings.attachment,
        isHtml ? HtmlMark + settings.htmlFile : QStringLiteral("TXT"),
        settings.pdfPassword.startsWith(u'[') ? settings.pdfPassword : protectSecret(settings.pdfPassword)};
    return writeLines(MailFile, lines);
}

void WriteMailTarget(const QString &location, ExportFormat format)
{
    const auto mail = NormalizeMailTarget(location);
    if (!mail || mail->message.recipientName.isEmpty())
        return;
    MailSettings settings;
    settings.mail = *mail;
    settings.pdfPassword = readMailSettings().pdfPassword;
    if (const int port = mail->account.port; port != 25) // which has no line of its own
        settings.mail.account.server += u':' + QString::number(port);
    settings.attachment = format == ExportFormat::Gif   ? QStringLiteral("GIF")
                          : format == ExportFormat::Qdx ? QStringLiteral("QDX")
                                                        : QStringLiteral("PDF");
    const QString file = location.section(u':', 9).trimmed();
    if (isHtmlMessage(mail->message.text) && file.startsWith(QLatin1String("$$")))
        settings.htmlFile = absoluteName(file.sliced(2).trimmed());
    (void)writeMailSettings(settings);
}

FtpCommand readFtpSettings()
{
    const QStringList lines = readLines(FtpFile);
    FtpCommand command;
    command.transfer.upload = true;
    command.transfer.user = lines.value(0);
    command.transfer.password = revealSecret(lines.value(1));
    command.transfer.host = lines.value(2);
    return command;
}

Result<> writeFtpSettings(const FtpCommand &command)
{
    const FtpTransfer &transfer = command.transfer;
    return writeLines(FtpFile, {transfer.user, protectSecret(transfer.password), transfer.host});
}

MultiFileSettings readMultiFileSettings()
{
    const QStringList lines = readLines(MultiFile);
    const auto isOne = [&lines](int line) { return lines.value(line).trimmed() == QLatin1String("1"); };
    MultiFileSettings settings;
    settings.field = lines.value(1);
    settings.hasPrefix = isOne(3);
    settings.prefix = settings.hasPrefix ? lines.value(2) : QString();
    settings.byFtp = isOne(4);
    if (QFileInfo(lines.value(5)).isDir())
        settings.folder = lines.value(5);
    FtpTransfer &transfer = settings.server.transfer;
    transfer.upload = true;
    transfer.host = lines.value(6);
    transfer.port = intOr(lines.value(7), 21);
    settings.server.timeOut = intOr(lines.value(8), 20);
    transfer.user = lines.value(9);
    transfer.password = revealSecret(lines.value(10));
    transfer.remotePath = lines.value(11);
    transfer.binary = isOne(12);
    settings.pdfPassword = revealSecret(lines.value(13));
    return settings;
}

Result<> writeMultiFileSettings(const MultiFileSettings &settings)
{
    const FtpTransfer &transfer = settings.server.transfer;
    return writeLines(
        MultiFile,
        {settings.field, settings.field, settings.prefix, flag(settings.hasPrefix), flag(settings.byFtp),
         settings.folder, transfer.host, QString::number(transfer.port), QString::number(settings.server.timeOut),
         transfer.user, protectSecret(transfer.password), transfer.remotePath, flag(transfer.binary),
         settings.pdfPassword.startsWith(u'[') ? settings.pdfPassword : protectSecret(settings.pdfPassword)});
}
