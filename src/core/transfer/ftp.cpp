#include "transfer/ftp.h"

#include "curlsession.h"
#include "platform/files.h"
#include "platform/text.h"

#include <QDateTime>
#include <QFile>
#include <QRegularExpression>

#include <algorithm>

static size_t writeTo(char *data, size_t size, size_t count, void *device)
{
    const qint64 wanted = qint64(size * count);
    return static_cast<QIODevice *>(device)->write(data, wanted) == wanted ? size_t(wanted) : 0;
}

// Texts have the line ends of the server there and CR LF here; the transfer library knows them with LF alone.
static size_t writeText(char *data, size_t size, size_t count, void *device)
{
    QByteArray text(data, qsizetype(size * count));
    text.replace('\r', "").replace('\n', "\r\n");
    return static_cast<QIODevice *>(device)->write(text) == text.size() ? size * count : 0;
}

static size_t readText(char *data, size_t size, size_t count, void *device)
{
    auto *file = static_cast<QIODevice *>(device);
    QByteArray text;
    while (text.isEmpty() && !file->atEnd()) {
        text = file->read(qint64(size * count));
        if (text.isEmpty())
            return CURL_READFUNC_ABORT;
        text.replace('\r', "");
    }
    std::ranges::copy(text, data);
    return size_t(text.size());
}

// Of a folder the names are fetched, one a line.
static bool isFolder(const FtpTransfer &transfer)
{
    return !transfer.upload && transfer.remotePath.endsWith(u'/');
}

static QByteArray addressOf(const CurlSession &session, const FtpTransfer &transfer)
{
    QByteArrayList steps;
    QString path = transfer.remotePath;
    if (path.startsWith(u'/')) {
        steps += "%2F";
        path.remove(0, 1);
    }
    for (const QString &step : path.split(u'/', Qt::SkipEmptyParts))
        steps += session.escaped(step);
    if (isFolder(transfer))
        steps += QByteArray();
    return "ftp://" + transfer.host.toUtf8() + ':' + QByteArray::number(transfer.port) + '/' + steps.join('/');
}

using Commands = std::unique_ptr<curl_slist, void (*)(curl_slist *)>;

static Commands commands(const char *one)
{
    return {curl_slist_append(nullptr, one), &curl_slist_free_all};
}

static Result<> transferOnce(const FtpTransfer &transfer, const TransferLimits &limits, bool isSecure)
{
    CurlSession session(limits);
    session.set(CURLOPT_URL, addressOf(session, transfer));
    session.set(CURLOPT_PROTOCOLS_STR, "ftp");
    if (isSecure) { // With TLS 1.3, the server may lose the end of what is sent.
        session.demandTls(false);
        session.set(CURLOPT_SSLVERSION, long(CURL_SSLVERSION_MAX_TLSv1_2));
    }
    session.set(CURLOPT_USERNAME, transfer.user);
    session.set(CURLOPT_PASSWORD, transfer.password);
    session.set(CURLOPT_TRANSFERTEXT, transfer.binary ? 0L : 1L);
    // A Windows server reads names in its own code page until it is told. Others may refuse the command, or hang up.
    const Commands first = commands("*OPTS UTF8 ON"), asText = commands("TYPE A");
    if (isFolder(transfer) || QString::fromLatin1(transfer.remotePath.toUtf8()) != transfer.remotePath)
        session.set(CURLOPT_QUOTE, first.get());
    if (transfer.upload) {
        QFile file(transfer.localFile);
        if (!file.open(QIODevice::ReadOnly))
            return Error{QStringLiteral("O arquivo %1 não pode ser lido").arg(transfer.localFile)};
        session.upload(file);
        if (!transfer.binary) {
            session.set(CURLOPT_READFUNCTION, &readText);
            session.set(CURLOPT_INFILESIZE_LARGE, curl_off_t(-1)); // it gets shorter on its way
            session.set(CURLOPT_CRLF, 1L);
        }
        return session.perform();
    }
    if (!transfer.binary) { // The library would make two lines of "CR CR LF", as some servers send those of Windows.
        session.set(CURLOPT_TRANSFERTEXT, 0L);
        session.set(CURLOPT_PREQUOTE, asText.get());
        session.set(CURLOPT_IGNORE_CONTENT_LENGTH, 1L);
    }
    session.set(CURLOPT_DIRLISTONLY, isFolder(transfer) ? 1L : 0L);
    session.set(CURLOPT_FILETIME, 1L);
    const auto fetched = replaceFile(transfer.localFile, [&](QIODevice &file) {
        session.set(CURLOPT_WRITEFUNCTION, transfer.binary ? &writeTo : &writeText);
        session.set(CURLOPT_WRITEDATA, static_cast<void *>(&file));
        return session.perform();
    });
    // By its time a delivery that was broken off knows its data again.
    curl_off_t written = -1;
    curl_easy_getinfo(session.get(), CURLINFO_FILETIME_T, &written);
    if (QFile file(transfer.localFile); fetched && written >= 0 && file.open(QIODevice::Append))
        file.setFileTime(QDateTime::fromSecsSinceEpoch(written), QFileDevice::FileModificationTime);
    return fetched;
}

// Some servers take nobody without TLS, and each says so in words of its own.
Result<> transferByFtp(const FtpTransfer &transfer, const TransferLimits &limits)
{
    static const QRegularExpression demand(QStringLiteral("\\b(TLS\\b|SSL\\b|AUTH\\b|encrypt)"));
    const auto done = transferOnce(transfer, limits, false);
    return done || !done.error().text.contains(demand) ? done : transferOnce(transfer, limits, true);
}

Result<FtpCommand> parseFtpCommand(const QString &text)
{
    const QStringList lines = linesOf(text);
    const auto line = [&lines](int number) { return lines.value(number - 1); };
    FtpCommand command;
    FtpTransfer &transfer = command.transfer;
    const QString direction = upper(line(1)).trimmed();
    transfer.upload = direction == u"PUT";
    transfer.user = line(2);
    transfer.password = line(3);
    transfer.host = line(4).trimmed();
    transfer.port = intOr(line(5), 0);
    transfer.remotePath = line(6).trimmed();
    transfer.localFile = line(7);
    transfer.binary = upper(line(10)).trimmed() != u"A";
    command.timeOut = qBound(20, intOr(line(9), 20), 3600);
    const bool isHost = !transfer.host.isEmpty() && !transfer.host.contains(QRegularExpression("[/@?#\\s]"));
    if ((direction != u"PUT" && direction != u"GET") || !isHost || transfer.port < 1 || transfer.port > 65535 ||
        transfer.remotePath.isEmpty() || transfer.localFile.isEmpty())
        return Error{QStringLiteral("Parâmetros para transferência FTP incorretos")};
    return command;
}

QString ftpCommandText(const FtpCommand &command)
{
    const FtpTransfer &transfer = command.transfer;
    QStringList lines{transfer.upload ? QStringLiteral("PUT") : QStringLiteral("GET"),
                      transfer.user,
                      transfer.password,
                      transfer.host,
                      QString::number(transfer.port),
                      transfer.remotePath,
                      transfer.localFile,
                      QStringLiteral("N"),
                      QString::number(command.timeOut),
                      transfer.binary ? QStringLiteral("I") : QStringLiteral("A")};
    for (QString &line : lines) // one that breaks would shift all behind it
        line.replace(u'\r', u' ').replace(u'\n', u' ');
    return lines.join(QLatin1String("\r\n")) + QLatin1String("\r\n");
}
