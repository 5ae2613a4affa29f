#include "transfer/mail.h"

#include "curlsession.h"
#include "platform/files.h"
#include "platform/text.h"

#include <QBuffer>
#include <QDateTime>
#include <QFileInfo>
#include <QRegularExpression>
#include <QUuid>

namespace {

using Lines = std::unique_ptr<curl_slist, void (*)(curl_slist *)>;

void add(Lines &lines, const QByteArray &line)
{
    lines.reset(curl_slist_append(lines.release(), line.constData()));
}

// What is typed stays within its line.
QString oneLine(QString text)
{
    for (QChar &letter : text)
        if (letter < u' ' || letter == QChar(0x7f))
            letter = u' ';
    return text.simplified();
}

// A header text of any letters. An encoded word holds at most 75 characters, and no letter is cut in two.
QByteArray headerText(const QString &typed)
{
    const QString text = oneLine(typed);
    const bool isPlain = std::all_of(text.begin(), text.end(), [](QChar letter) { return letter < QChar(0x7f); });
    if (isPlain && !text.contains(QLatin1String("=?")) && text.size() < 900)
        return text.toLatin1();
    QByteArrayList words;
    QByteArray word;
    for (const char32_t letter : text.toUcs4()) {
        const QByteArray bytes = QString::fromUcs4(&letter, 1).toUtf8();
        if (word.size() + bytes.size() > 45) {
            words += "=?UTF-8?B?" + word.toBase64() + "?=";
            word.clear();
        }
        word += bytes;
    }
    words += "=?UTF-8?B?" + word.toBase64() + "?=";
    return words.join("\r\n ");
}

QByteArray mailbox(const QString &name, const QString &address)
{
    const QByteArray brackets = '<' + address.toUtf8() + '>';
    QByteArray shown = headerText(name);
    if (shown.isEmpty())
        return brackets;
    if (!shown.startsWith("=?"))
        shown = '"' + shown.replace('\\', "\\\\").replace('"', "\\\"") + '"';
    return shown + ' ' + brackets;
}

// Lines of 64 characters.
QByteArray base64Lines(const QByteArray &content)
{
    constexpr qsizetype Length = 64;
    const QByteArray coded = content.toBase64();
    QByteArray lines;
    lines.reserve(coded.size() + 2 * (coded.size() / Length + 1));
    for (qsizetype place = 0; place < coded.size(); place += Length)
        lines += coded.mid(place, Length) + "\r\n";
    return lines;
}

Result<> addFile(curl_mimepart *part, const QString &path, bool shownInText)
{
    const auto content = readFile(path);
    if (!content)
        return Error{QStringLiteral("O arquivo %1 não pode ser lido").arg(path)};
    // The transfer library would code it, and send it, in pieces of some 300 bytes.
    const QByteArray coded = base64Lines(*content);
    if (curl_mime_data(part, coded.constData(), size_t(coded.size())) != CURLE_OK)
        return Error{QStringLiteral("O arquivo %1 é grande demais").arg(path)};
    const QString name = oneLine(QFileInfo(path).fileName()).remove(u'"');
    Lines headers(nullptr, &curl_slist_free_all);
    add(headers, "Content-Transfer-Encoding: base64");
    if (shownInText) {
        add(headers, "Content-ID: <" + name.toUtf8() + '>');
        add(headers, "Content-Disposition: inline");
    } else {
        add(headers, "Content-Disposition: attachment; filename=\"" + headerText(name).replace("\r\n ", " ") +
                         "\"; filename*=UTF-8''" + name.toUtf8().toPercentEncoding());
    }
    curl_mime_headers(part, headers.release(), 1);
    static const QHash<QString, const char *> kinds{
        {"pdf", "application/pdf"}, {"gif", "image/gif"},  {"bmp", "image/bmp"},
        {"htm", "text/html"},       {"html", "text/html"}, {"txt", "text/plain; charset=windows-1252"}};
    curl_mime_type(part, kinds.value(QFileInfo(path).suffix().toLower(), "application/octet-stream"));
    return {};
}

} // namespace

bool isMailAddress(const QString &text)
{
    static const QRegularExpression form(
        QStringLiteral("^[^\\s<>@,;:?\\\\\"\\x00-\\x1f]+@[^\\s<>@,;:?\\\\\"\\x00-\\x1f]+$"));
    return form.match(text).hasMatch();
}

bool isHtmlMessage(const QString &text)
{
    const QString start = text.left(500).trimmed().toLower();
    return start.startsWith(u"<!doctype html") || start.startsWith(u"<html") || start.startsWith(u"<head") ||
           start.startsWith(u"<body");
}

// The way to the server, for a session that sends or only asks.
static Result<> setServer(CurlSession &session, const MailAccount &account)
{
    static const QRegularExpression noHost(QStringLiteral("[/@?#:\\s]"));
    const qsizetype colon = account.server.lastIndexOf(u':');
    const QString host = account.server.left(colon < 0 ? account.server.size() : colon);
    const int port = colon < 0 ? account.port : intOr(account.server.sliced(colon + 1), 0);
    if (host.isEmpty() || host.contains(noHost) || port < 1 || port > 65535)
        return Error{QStringLiteral("O servidor de SMTP \"%1\" não é válido").arg(oneLine(account.server))};
    session.set(CURLOPT_URL, (port == 465 ? "smtps://" : "smtp://") + host.toUtf8() + ':' + QByteArray::number(port));
    session.set(CURLOPT_PROTOCOLS_STR, "smtp,smtps");
    session.demandTls(account.demandsTls());
    if (account.logsIn()) {
        session.set(CURLOPT_USERNAME, account.user);
        session.set(CURLOPT_PASSWORD, account.password);
        // Without Kerberos, which has no password: where a server offers it, the transfer library would try nothing
        // else.
        session.set(CURLOPT_LOGIN_OPTIONS, "AUTH=PLAIN;AUTH=LOGIN;AUTH=CRAM-MD5;AUTH=DIGEST-MD5;AUTH=NTLM");
    }
    return {};
}

static Result<> setEnvelope(CurlSession &session, Lines &recipients, const QString &sender, const QString &recipient)
{
    for (const QString &address : {sender, recipient})
        if (!isMailAddress(address))
            return Error{QStringLiteral("O endereço de email \"%1\" não é válido").arg(oneLine(address))};
    session.set(CURLOPT_MAIL_FROM, '<' + sender + '>');
    add(recipients, '<' + recipient.toUtf8() + '>');
    session.set(CURLOPT_MAIL_RCPT, recipients.get());
    return {};
}

Result<> sendMail(const MailAccount &account, const MailMessage &message, const TransferLimits &limits)
{
    CurlSession session(limits);
    Lines recipients(nullptr, &curl_slist_free_all);
    if (auto set = setEnvelope(session, recipients, message.senderAddress, message.recipientAddress); !set)
        return set;
    if (auto set = setServer(session, account); !set)
        return set;

    const QString domain = message.senderAddress.section(u'@', 1);
    Lines headers(nullptr, &curl_slist_free_all);
    // A hidden sender is known by name, and to the server; the reader sees no address to answer to.
    const QString shown = account.hidesSender() ? QStringLiteral("noreply@") + domain : message.senderAddress;
    add(headers, "MIME-Version: 1.0"); // the transfer library's own, "Mime-Version", counts as a sign of spam
    add(headers, "Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toLatin1());
    add(headers, "From: " + mailbox(message.senderName, shown));
    add(headers, "To: " + mailbox(message.recipientName, message.recipientAddress));
    add(headers, "Subject: " + headerText(message.subject));
    add(headers, "Message-ID: <" + QUuid::createUuid().toByteArray(QUuid::WithoutBraces) + '@' + domain.toUtf8() + '>');
    session.set(CURLOPT_HTTPHEADER, headers.get());

    const std::unique_ptr<curl_mime, void (*)(curl_mime *)> mime(curl_mime_init(session.get()), &curl_mime_free);
    QString text = withCrLf(message.text);
    const bool html = isHtmlMessage(text);
    QStringList files = message.attachments;
    QString picture;
    if (html && !files.isEmpty() && QFileInfo(files[0]).fileName().compare(u"message.gif", Qt::CaseInsensitive) == 0) {
        picture = files.takeFirst();
        static const QRegularExpression source(QStringLiteral("(src\\s*=\\s*[\"']?)[^\"'>\\s]*message\\.gif"),
                                               QRegularExpression::CaseInsensitiveOption);
        text.replace(source, QStringLiteral("\\1cid:") + QFileInfo(picture).fileName());
    }
    const auto addText = [&text, html](curl_mimepart *part) {
        const QByteArray bytes = text.toUtf8();
        curl_mime_data(part, bytes.constData(), size_t(bytes.size()));
        curl_mime_type(part, html ? "text/html; charset=UTF-8" : "text/plain; charset=UTF-8");
        curl_mime_encoder(part, "quoted-printable");
    };
    if (QFileInfo::exists(picture)) {
        curl_mime *const together = curl_mime_init(session.get());
        addText(curl_mime_addpart(together));
        if (auto added = addFile(curl_mime_addpart(together), picture, true); !added) {
            curl_mime_free(together);
            return added;
        }
        curl_mimepart *const part = curl_mime_addpart(mime.get());
        curl_mime_subparts(part, together);
        curl_mime_type(part, "multipart/related");
    } else {
        addText(curl_mime_addpart(mime.get()));
    }
    for (const QString &file : files)
        if (auto added = addFile(curl_mime_addpart(mime.get()), file, false); !added)
            return added;
    session.set(CURLOPT_MIMEPOST, mime.get());
    return session.perform();
}

Result<> reachMailServer(const MailAccount &account, const TransferLimits &limits)
{
    CurlSession session(limits);
    if (auto set = setServer(session, account); !set)
        return set;
    session.set(CURLOPT_CONNECT_ONLY, 1L);
    return session.perform();
}

Result<> sendFileMessage(const MailAccount &account, const FileMessage &message, const TransferLimits &limits)
{
    const auto content = readFile(message.file);
    if (!content)
        return content.error();
    const QByteArray body = base64Lines(*content),
                     name = oneLine(QFileInfo(message.file).fileName()).remove(u'"').toUtf8();
    const QByteArray size = QByteArray::number(body.size());
    QByteArray text = "To: " + mailbox({}, message.recipient) + "\r\nFrom: " + mailbox({}, message.sender) +
                      "\r\nSubject: " + headerText(message.subject) +
                      "\r\nDate: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toLatin1() +
                      "\r\nMessage-Id: <" + QUuid::createUuid().toByteArray(QUuid::WithoutBraces) + '@' +
                      message.sender.section(u'@', 1).toUtf8() +
                      ">\r\nMIME-Version: 1.0\r\nContent-Type: " + message.type.toUtf8() + "; SIZEONDISK=" + size +
                      "; NAME=\"" + name + "\"\r\nContent-length: " + size +
                      "\r\nContent-Transfer-Encoding: base64\r\nContent-Description: " + name + "\r\n\r\n" + body;

    CurlSession session(limits);
    Lines recipients(nullptr, &curl_slist_free_all);
    if (auto set = setEnvelope(session, recipients, message.sender, message.recipient); !set)
        return set;
    if (auto set = setServer(session, account); !set)
        return set;
    QBuffer source(&text);
    source.open(QIODevice::ReadOnly);
    session.upload(source);
    return session.perform();
}

void MailAccount::takeLogin(const QString &login)
{
    user = login.section(u'|', 0, 0);
    password = login.section(u'|', 1, -2);
    mode = upper(login.section(u'|', -1)).trimmed();
}

Result<MailCommand> parseMailCommand(const QString &text)
{
    const QStringList lines = linesOf(text);
    const auto line = [&lines](int number) { return lines.value(number - 1); };
    MailCommand command;
    command.account.server = line(1).trimmed();
    command.account.takeLogin(line(2));
    command.account.port = intOr(line(3), 25);
    command.message.senderName = line(4);
    command.message.senderAddress = line(5).trimmed();
    command.message.recipientName = line(6);
    command.message.recipientAddress = line(7).trimmed();
    command.message.subject = line(8);
    command.message.text = UnpackMessageText(line(9));
    for (const QString &file : lines.mid(9))
        if (!file.trimmed().isEmpty())
            command.message.attachments += file;
    if (command.account.server.isEmpty() || command.message.senderAddress.isEmpty() ||
        command.message.recipientAddress.isEmpty())
        return Error{QStringLiteral("ERRO - Parâmetros para envio de Email incorretos.")};
    return command;
}

QString mailCommandText(const MailCommand &command)
{
    const auto &[account, message] = command;
    QStringList lines{account.server,
                      account.user + u'|' + account.password + u'|' + account.mode,
                      QString::number(account.port),
                      message.senderName,
                      message.senderAddress,
                      message.recipientName,
                      message.recipientAddress,
                      message.subject,
                      PackMessageText(message.text)};
    lines += message.attachments;
    for (QString &line : lines) // one that breaks would shift all behind it
        line.replace(u'\r', u' ').replace(u'\n', u' ');
    return lines.join(QLatin1String("\r\n")) + QLatin1String("\r\n");
}

QString PackMessageText(const QString &text)
{
    QString packed;
    for (QString line : linesOf(text))
        packed += line.replace(u'@', TypedAt) + u'@';
    return packed;
}

QString UnpackMessageText(const QString &packed)
{
    QStringList lines = packed.split(u'@');
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines.join(QStringLiteral("\r\n")).replace(TypedAt, u'@');
}
