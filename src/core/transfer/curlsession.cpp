#include "curlsession.h"

#include "platform/paths.h"
#include "platform/settings.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <vector>

static const QString Certificates = QStringLiteral("Transfer/Certificates");

QString extraCertificates()
{
    const QString file = Settings::text(Certificates);
    return file.isEmpty() ? QString() : absoluteName(file);
}

CurlSession::CurlSession(const TransferLimits &limits)
    : limits(limits), handle((curl_global_init(CURL_GLOBAL_DEFAULT), curl_easy_init()), &curl_easy_cleanup)
{
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_CONNECTTIMEOUT, long(limits.connectSeconds));
    set(CURLOPT_SERVER_RESPONSE_TIMEOUT, long(limits.stallSeconds));
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, long(limits.stallSeconds));
    set(CURLOPT_NOPROGRESS, 0L);
    set(CURLOPT_XFERINFOFUNCTION, &CurlSession::goOn);
    set(CURLOPT_XFERINFODATA, this);
    set(CURLOPT_HEADERFUNCTION, &CurlSession::keepAnswer);
    set(CURLOPT_HEADERDATA, this);
    set(CURLOPT_PROXY, ""); // a web proxy of the environment takes neither mail nor FTP
    if (const QString file = extraCertificates(); !file.isEmpty())
        curl_easy_setopt(handle.get(), CURLOPT_CAINFO, QFile::encodeName(file).constData());
}

void CurlSession::demandTls(bool demanded)
{
    set(CURLOPT_USE_SSL, long(demanded ? CURLUSESSL_ALL : CURLUSESSL_TRY));
    set(CURLOPT_SSL_VERIFYPEER, demanded ? 1L : 0L);
    set(CURLOPT_SSL_VERIFYHOST, demanded ? 2L : 0L);
}

static size_t readFrom(char *data, size_t size, size_t count, void *device)
{
    const qint64 got = static_cast<QIODevice *>(device)->read(data, qint64(size * count));
    return got < 0 ? size_t(CURL_READFUNC_ABORT) : size_t(got);
}

void CurlSession::upload(QIODevice &source)
{
    set(CURLOPT_UPLOAD, 1L);
    set(CURLOPT_READFUNCTION, &readFrom);
    set(CURLOPT_READDATA, static_cast<void *>(&source));
    set(CURLOPT_INFILESIZE_LARGE, curl_off_t(source.size()));
}

QByteArray CurlSession::escaped(const QString &text) const
{
    const QByteArray bytes = text.toUtf8();
    const std::unique_ptr<char, void (*)(void *)> safe(
        curl_easy_escape(handle.get(), bytes.constData(), int(bytes.size())), &curl_free);
    return safe.get();
}

size_t CurlSession::keepAnswer(char *data, size_t size, size_t count, void *session)
{
    auto *const own = static_cast<CurlSession *>(session);
    const QByteArray line = QByteArray(data, qsizetype(size * count)).trimmed();
    if (line.startsWith('4') || line.startsWith('5'))
        own->refusal = line.left(200);
    else if (line.startsWith('1') || (line.startsWith('2') && !line.startsWith("221"))) // it went on without that
        own->refusal.clear();
    own->isMailDue = line.startsWith("354");
    own->hasAnswered = true;
    return size * count;
}

int CurlSession::goOn(void *session, curl_off_t, curl_off_t, curl_off_t total, curl_off_t sent)
{
    const auto &[connectSeconds, stallSeconds, stopped, progress] = static_cast<CurlSession *>(session)->limits;
    if (progress)
        progress(sent, total);
    return stopped && stopped() ? 1 : 0;
}

static const QString Interrupted = QStringLiteral("O servidor interrompeu a conexão");

struct Reason
{
    std::vector<CURLcode> codes;
    QString text;
    Trouble trouble = Trouble::Message;
};

static const std::vector<Reason> &reasons()
{
    static const std::vector<Reason> all{
        {{CURLE_LOGIN_DENIED}, QStringLiteral("Usuário ou senha não aceitos pelo servidor"), Trouble::Login},
        {{CURLE_COULDNT_RESOLVE_HOST}, QStringLiteral("Servidor não localizado"), Trouble::Server},
        {{CURLE_COULDNT_CONNECT}, QStringLiteral("O servidor não aceita a conexão"), Trouble::Server},
        {{CURLE_OPERATION_TIMEDOUT}, QStringLiteral("O servidor não respondeu a tempo"), Trouble::Server},
        {{CURLE_PEER_FAILED_VERIFICATION, CURLE_SSL_CACERT_BADFILE},
         QStringLiteral("O certificado do servidor não é válido (um próprio é indicado em lumivarta.ini por "
                        "Certificates= de [Transfer])"),
         Trouble::Server},
        {{CURLE_USE_SSL_FAILED, CURLE_SSL_CONNECT_ERROR},
         QStringLiteral("O servidor não oferece conexão segura (TLS)"),
         Trouble::Server},
        {{}, Interrupted, Trouble::Server},
        {{CURLE_REMOTE_ACCESS_DENIED}, QStringLiteral("Acesso negado pelo servidor")},
        {{CURLE_REMOTE_FILE_NOT_FOUND}, QStringLiteral("Arquivo não localizado no servidor")},
        {{CURLE_READ_ERROR, CURLE_FILE_COULDNT_READ_FILE}, QStringLiteral("O arquivo a enviar não pode ser lido")},
        {{CURLE_WRITE_ERROR}, QStringLiteral("O arquivo recebido não pode ser gravado")},
        {{CURLE_ABORTED_BY_CALLBACK}, QStringLiteral("Transferência Interrompida")}};
    return all;
}

static const QString Refused = QStringLiteral("Recusado pelo servidor: "); // and its answer

Trouble troubleOf(const QString &answer)
{
    for (const Reason &reason : reasons())
        if (answer.startsWith(reason.text))
            return reason.trouble;
    const bool isMailbox = answer.contains(QLatin1String(" 4.2.")); // "452 4.2.2 Mailbox full": others get theirs
    const bool isForNow =
        answer.startsWith(Refused + u'4') || answer.contains(QLatin1String(" 5.4.5")); // a daily limit
    return isForNow && !isMailbox ? Trouble::ForNow : Trouble::Message;
}

static const QString Unconfirmed = QStringLiteral(" e não confirmou a mensagem, que pode ter chegado");

bool mayHaveArrived(const QString &answer)
{
    return answer.contains(Unconfirmed);
}

Result<> CurlSession::perform()
{
    CURLcode code = curl_easy_perform(handle.get());
    if (code == CURLE_OK)
        return {};
    const auto isOneOf = [&code](std::initializer_list<CURLcode> codes) {
        return std::ranges::find(codes, code) != codes.end();
    };
    // A server that hangs up at once, without a word or with "421 not available", does so to everybody.
    if (code == CURLE_OPERATION_TIMEDOUT && refusal.startsWith("421")) // as the library calls it with FTP
        code = CURLE_RECV_ERROR;
    if (isOneOf({CURLE_SEND_ERROR, CURLE_RECV_ERROR, CURLE_GOT_NOTHING, CURLE_WEIRD_SERVER_REPLY}) &&
        (!hasAnswered || refusal.startsWith("421")))
        code = CURLE_COULDNT_CONNECT;
    const auto known = std::ranges::find_if(
        reasons(), [code](const Reason &reason) { return std::ranges::count(reason.codes, code) > 0; });
    const bool isKnown = known != reasons().end();
    const QString doubt =
        isMailDue && isOneOf({CURLE_RECV_ERROR, CURLE_GOT_NOTHING, CURLE_OPERATION_TIMEDOUT}) ? Unconfirmed : QString();
    const bool serverAnswered = !isKnown || isOneOf({CURLE_COULDNT_CONNECT, CURLE_LOGIN_DENIED,
                                                     CURLE_REMOTE_ACCESS_DENIED, CURLE_REMOTE_FILE_NOT_FOUND});
    if (serverAnswered && !refusal.isEmpty() && doubt.isEmpty())
        return Error{(isKnown ? known->text + QStringLiteral(": ") : Refused) + QString::fromUtf8(refusal)};
    if (isKnown)
        return Error{known->text + doubt};
    if (isOneOf({CURLE_SEND_ERROR, CURLE_RECV_ERROR, CURLE_GOT_NOTHING, CURLE_PARTIAL_FILE}))
        return Error{Interrupted + doubt};
    return Error{QStringLiteral("Erro de transferência: ") + QString::fromUtf8(curl_easy_strerror(code))};
}
