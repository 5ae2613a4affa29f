#include "output/deliveries.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QStringDecoder>

namespace {

constexpr int LastChanceMs = 15000;

// Windows-1252, or UTF-8 as web pages are written.
QString textOfFile(const QByteArray &bytes)
{
    QStringDecoder decoder(QStringDecoder::Utf8);
    const QString text = decoder(bytes);
    return decoder.hasError() ? fromAnsi(bytes) : text;
}

// Starts a companion with a command file and reads its answer from there.
Result<> ask(Host &host, const QString &program, const QString &command, const QString &noAnswer,
             const TempFolder *folder = nullptr)
{
    std::optional<TempFolder> own;
    if (!folder)
        folder = &own.emplace();
    if (!folder->isValid())
        return Error{QStringLiteral("A pasta de trabalho não pode ser gravada")};
    const QString path = findProgram(program);
    if (path.isEmpty())
        return Error{QStringLiteral("ERRO - O programa %1 não foi localizado").arg(program.chopped(4))};
    const QString file = folder->commandFile();
    QFile asked(file); // which need not outlive the machine, as files that are replaced do
    if (const QByteArray text = toAnsi(command);
        !asked.open(QIODevice::WriteOnly) || asked.write(text) != text.size() || !asked.flush())
        return cannotWrite(file, asked);
    asked.close();
    std::optional<QDeadlineTimer> lastChance;
    const auto stopped = [&] {
        if (!lastChance && host.cancelRequested())
            lastChance.emplace(LastChanceMs);
        return lastChance && lastChance->hasExpired();
    };
    const bool isSilent = !host.run.isInteractive() || goesOnSilently();
    const auto ended =
        runProgram(path, {file, isSilent ? QStringLiteral("S") : QStringLiteral("N")}, programFolder(), -1, stopped);
    const QString first = linesOfFile(file).value(0).trimmed();
    if (first == QLatin1String("OK"))
        return {};
    if (!ended)
        return ended.error();
    // A program that fell over has left its command as it was.
    return Error{first.isEmpty() || first == linesOf(command).value(0).trimmed() ? noAnswer : first};
}

} // namespace

bool isDeliveryAddress(const QString &location)
{
    return location.startsWith(QLatin1String("FTP:"), Qt::CaseInsensitive) ||
           location.startsWith(QLatin1String("MAILTO:"), Qt::CaseInsensitive);
}

std::optional<MailCommand> NormalizeMailTarget(const QString &location)
{
    const QString fields = location.sliced(qMin<qsizetype>(7, location.size()));
    const auto field = [&fields](int number) { return fields.section(u':', number - 1, number - 1).trimmed(); };
    MailCommand mail;
    mail.account.server = field(1);
    mail.account.takeLogin(field(2));
    static const QStringList modes{"S", "T", "S1", "T1"};
    if (!modes.contains(mail.account.mode))
        mail.account.mode = QStringLiteral("N");
    mail.account.port = intOr(field(3), 25);
    mail.message.senderName = field(4);
    mail.message.senderAddress = lower(field(5));
    mail.message.recipientName = field(6);
    const QString recipient = field(7);
    mail.message.recipientAddress = fieldReference(recipient).isEmpty() ? lower(recipient) : recipient;
    mail.message.subject = field(8);
    // "@" begins a line, but not in an address. "V.Sa.", "ana.silva" and "fatura.pdf" are none.
    static const QRegularExpression inAddress(
        QStringLiteral("(?<=\\w)@(?!(?i)www\\.)(?=([a-z\\d.-]+\\.[a-z]{2}|(?i)[\\w.-]+\\."
                       "(com|net|org|br|info|edu|gov|site|shop|store|online|app|dev|tech|digital|cloud|rio))\\b)"));
    QString text = fields.section(u':', 8);
    mail.message.text = text.trimmed().startsWith(QLatin1String("$$"))
                            ? messageFile(text.trimmed().sliced(2).trimmed())
                            : UnpackMessageText(text.replace(inAddress, TypedAt));
    if (mail.account.server.isEmpty() || mail.message.senderAddress.isEmpty() ||
        mail.message.recipientAddress.isEmpty())
        return std::nullopt;
    return mail;
}

std::optional<FtpCommand> NormalizeFtpTarget(const QString &location, const QString &extension)
{
    // User and password count as typed; servers know the rest in lower case.
    static const QRegularExpression form(QStringLiteral("^ftp://([^:]+):(.+)@([^:/@]+):([^/]*)/([^;]+)"),
                                         QRegularExpression::CaseInsensitiveOption);
    const auto parts = form.match(location.trimmed());
    FtpCommand command;
    command.transfer = {true,
                        parts.captured(1).trimmed(),
                        parts.captured(2).trimmed(),
                        lower(parts.captured(3)).trimmed(),
                        intOr(parts.captured(4), 21),
                        lower(parts.captured(5)).trimmed(),
                        {},
                        true};
    QString &path = command.transfer.remotePath;
    const qsizetype name = path.lastIndexOf(u'/') + 1, dot = path.indexOf(u'.', name);
    path = path.left(dot < 0 ? path.size() : dot);
    if (!parts.hasMatch() || command.transfer.port == 0 || path.size() <= name)
        return std::nullopt;
    path += extension;
    return command;
}

std::optional<FtpCommand> NormalizeFtpSource(const QString &address)
{
    static const QRegularExpression form(
        QStringLiteral("ftp://([^:]+):(.+)@([^:/@]+):(\\d+)/([^;]+)(?:;type=([A-Za-z]))?"),
        QRegularExpression::CaseInsensitiveOption);
    const auto parts = form.match(address);
    FtpCommand command;
    command.transfer = {false,
                        parts.captured(1),
                        parts.captured(2),
                        lower(parts.captured(3)),
                        intOr(parts.captured(4), 0),
                        lower(parts.captured(5)),
                        {},
                        !parts.captured(6).isEmpty() && !sameText(parts.captured(6), u"A")};
    return parts.hasMatch() && command.transfer.port > 0 ? std::optional(command) : std::nullopt;
}

QString messageFile(const QString &name)
{
    if (name.isEmpty())
        return {};
    auto content = readFile(absoluteName(name));
    if (!content)
        content = readFile(storedPath(startFolder(), QString(name).replace(u'\\', u'/').section(u'/', -1)));
    return content ? textOfFile(*content) : QString();
}

QString fieldReference(const QString &text)
{
    const qsizetype open = text.indexOf(u'['), close = text.indexOf(u']', open + 1);
    return open < 0 || close < 0 ? QString() : upper(text.sliced(open + 1, close - open - 1));
}

Result<> SendMailByHelper(Host &host, const MailCommand &mail, const TempFolder *folder)
{
    if (mail.account.server.isEmpty() || mail.message.senderAddress.isEmpty() ||
        mail.message.recipientAddress.isEmpty())
        return Error{QStringLiteral("ERRO - Parâmetros para envio de Email incorretos.")};
    return ask(host, mail.account.logsIn() ? QStringLiteral("lv_email1.exe") : QStringLiteral("lv_email.exe"),
               mailCommandText(mail), QStringLiteral("ERRO - Erro de Envio do Email"), folder);
}

Result<> SendFileByFtp(Host &host, FtpCommand command, const TempFolder *folder)
{
    command.transfer.binary = true;
    return UploadDataFileByFtp(host, command, folder);
}

Result<> UploadDataFileByFtp(Host &host, FtpCommand command, const TempFolder *folder)
{
    command.transfer.upload = true;
    command.transfer.host = lower(command.transfer.host);
    command.transfer.remotePath = lower(command.transfer.remotePath);
    return ask(host, QStringLiteral("lv_ftp.exe"), ftpCommandText(command), QStringLiteral("ERRO"), folder);
}

// Whatever the program answers, a file that stands there now has come.
Result<> FetchFileByFtp(Host &host, FtpCommand command)
{
    command.transfer.upload = false;
    QFile::remove(command.transfer.localFile);
    const auto fetched =
        ask(host, QStringLiteral("lv_ftp.exe"), ftpCommandText(command), QStringLiteral("sem resposta do servidor"));
    if (QFileInfo::exists(command.transfer.localFile))
        return {};
    return Error{QStringLiteral("FTP Error: ") +
                 (fetched ? QStringLiteral("o arquivo não chegou") : fetched.error().text)};
}

QSet<QString> FilesByFtp(Host &host, FtpCommand command, const TempFolder &folder)
{
    QString &path = command.transfer.remotePath;
    path = (path.isEmpty() ? QStringLiteral(".") : lower(path)) + u'/';
    command.transfer.localFile = folder.file(QStringLiteral("nomes.txt"));
    command.transfer.binary = true;
    QSet<QString> names;
    if (FetchFileByFtp(host, command))
        if (const auto list = readFile(command.transfer.localFile))
            for (const QString &line : linesOf(textOfFile(*list)))
                names.insert(lower(line.section(u'/', -1)));
    QFile::remove(command.transfer.localFile);
    return names;
}

static const QString SilenceMarker = QStringLiteral("emailsilence.txt");

bool goesOnSilently()
{
    return !filesNamed(SilenceMarker).isEmpty();
}

Result<> goOnSilently(bool silently)
{
    if (silently)
        return goesOnSilently() ? Result<>() : replaceFile(inProgramFolder(SilenceMarker), QByteArray());
    for (const QString &marker : filesNamed(SilenceMarker))
        if (QFileInfo::exists(marker) && !QFile::remove(marker))
            return Error{QStringLiteral("A execução silenciosa vale para todos, e só %1 pode desligá-la, apagando %2")
                             .arg(QFileInfo(marker).owner(), marker)};
    return {};
}
