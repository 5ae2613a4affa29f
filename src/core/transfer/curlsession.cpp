#include "curlsession.h"

#include "platform/paths.h"
#include "platform/settings.h"

#include <QFile>

QString extraCertificates()
{
    const QString file = Settings::text(QStringLiteral("Transfer/Certificates"));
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
    if (const QByteArray line = QByteArray(data, qsizetype(size * count)).trimmed();
        line.startsWith('4') || line.startsWith('5'))
        static_cast<CurlSession *>(session)->refusal = line.left(200);
    return size * count;
}

int CurlSession::goOn(void *session, curl_off_t, curl_off_t, curl_off_t total, curl_off_t sent)
{
    const auto &[connectSeconds, stallSeconds, stopped, progress] = static_cast<CurlSession *>(session)->limits;
    if (progress)
        progress(sent, total);
    return stopped && stopped() ? 1 : 0;
}

static QString reasonOf(CURLcode code)
{
    switch (code) {
    case CURLE_COULDNT_RESOLVE_HOST:
        return QStringLiteral("Servidor não localizado");
    case CURLE_COULDNT_CONNECT:
        return QStringLiteral("O servidor não aceita a conexão");
    case CURLE_OPERATION_TIMEDOUT:
        return QStringLiteral("O servidor não respondeu a tempo");
    case CURLE_LOGIN_DENIED:
        return QStringLiteral("Usuário ou senha não aceitos pelo servidor");
    case CURLE_REMOTE_ACCESS_DENIED:
        return QStringLiteral("Acesso negado pelo servidor");
    case CURLE_REMOTE_FILE_NOT_FOUND:
        return QStringLiteral("Arquivo não localizado no servidor");
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_CACERT_BADFILE:
        return QStringLiteral("O certificado do servidor não é válido");
    case CURLE_USE_SSL_FAILED:
    case CURLE_SSL_CONNECT_ERROR:
        return QStringLiteral("O servidor não oferece conexão segura (TLS)");
    case CURLE_READ_ERROR:
    case CURLE_FILE_COULDNT_READ_FILE:
        return QStringLiteral("O arquivo a enviar não pode ser lido");
    case CURLE_WRITE_ERROR:
        return QStringLiteral("O arquivo recebido não pode ser gravado");
    case CURLE_ABORTED_BY_CALLBACK:
        return QStringLiteral("Transferência Interrompida");
    default:
        return {};
    }
}

Result<> CurlSession::perform()
{
    const CURLcode code = curl_easy_perform(handle.get());
    if (code == CURLE_OK)
        return {};
    QString text = reasonOf(code);
    if (const bool serverAnswered = code == CURLE_LOGIN_DENIED || code == CURLE_REMOTE_ACCESS_DENIED ||
                                    code == CURLE_REMOTE_FILE_NOT_FOUND || text.isEmpty();
        serverAnswered && !refusal.isEmpty())
        text = (text.isEmpty() ? QStringLiteral("Recusado pelo servidor") : text) + QStringLiteral(": ") +
               QString::fromUtf8(refusal);
    else if (text.isEmpty())
        text = QStringLiteral("Erro de transferência: ") + QString::fromUtf8(curl_easy_strerror(code));
    return Error{text};
}
