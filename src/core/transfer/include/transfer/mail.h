#pragma once

#include "platform/result.h"
#include "transfer/session.h"

#include <QStringList>

// One message as it is given to a mail server. Texts may hold any letter; line breaks in names and subject are removed,
// so that nothing typed becomes a header.
struct MailAccount
{
    QString server; // "host", or "host:port" where there is no place for the port
    int port = 25;  // 465 begins with TLS
    QString user, password;
    QString mode; // "N" no login, "S" login, "T" login over TLS with a valid certificate; "S1" and "T1" hide the sender

    void takeLogin(const QString &login); // "user|password|mode"; the password may hold a "|" itself
    bool logsIn() const { return mode.startsWith(u'S') || mode.startsWith(u'T'); }
    bool demandsTls() const { return mode.startsWith(u'T'); }
    bool hidesSender() const { return mode == u"S1" || mode == u"T1"; }
};

struct MailMessage
{
    QString senderName, senderAddress;
    QString recipientName, recipientAddress;
    QString subject;
    QString text;            // HTML when it begins like a page
    QStringList attachments; // "message.gif" is the picture that an HTML text shows
};

bool isHtmlMessage(const QString &text);
bool isMailAddress(const QString &text); // by its form; whether anybody has it, only its server knows

// Succeeds when the server has taken the message for its recipient. The error holds the server's own words.
Result<> sendMail(const MailAccount &account, const MailMessage &message, const TransferLimits &limits = {});

// Whether a mail server is there and takes the login.
Result<> reachMailServer(const MailAccount &account, const TransferLimits &limits = {});

// A message that is nothing but a file, for a program at the other end.
struct FileMessage
{
    QString sender, recipient; // addresses
    QString subject;
    QString file;
    QString type; // "application/ret"
};
Result<> sendFileMessage(const MailAccount &account, const FileMessage &message, const TransferLimits &limits = {});

// The command file of the mail programs: nine lines and the attachments.
struct MailCommand
{
    MailAccount account;
    MailMessage message;
};
Result<MailCommand> parseMailCommand(const QString &text);
QString mailCommandText(const MailCommand &command);

// Lines of a message as one line: each is followed by "@"; an "@" that was typed travels as another character.
constexpr QChar TypedAt(0x81);
QString PackMessageText(const QString &text);
QString UnpackMessageText(const QString &packed);
