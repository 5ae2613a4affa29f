#pragma once

#include "platform/result.h"
#include "transfer/session.h"

#include <QIODevice>

#include <curl/curl.h>

#include <memory>

// One use of the transfer library: limits set, errors in the user's language with the server's last words.
class CurlSession
{
public:
    explicit CurlSession(const TransferLimits &limits);

    template <class Value> void set(CURLoption option, Value value) { curl_easy_setopt(handle.get(), option, value); }
    // Texts are copied.
    void set(CURLoption option, const QByteArray &value) { set(option, value.constData()); }
    void set(CURLoption option, const QString &value) { set(option, value.toUtf8()); }
    void upload(QIODevice &source); // what is sent; it has to stay until the end
    void demandTls(bool demanded);  // with a valid certificate; else TLS is used when it is offered
    QByteArray escaped(const QString &text) const;
    CURL *get() const { return handle.get(); }

    Result<> perform();

private:
    static size_t keepAnswer(char *data, size_t size, size_t count, void *session);
    static int goOn(void *session, curl_off_t, curl_off_t, curl_off_t, curl_off_t);

    const TransferLimits limits;
    std::unique_ptr<CURL, void (*)(CURL *)> handle;
    QByteArray refusal; // the server's own words
    bool hasAnswered = false;
    bool isMailDue = false; // the server waits for a message, or has it and hasn't answered yet
};
