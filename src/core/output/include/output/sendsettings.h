#pragma once

#include "host/runparameters.h"
#include "transfer/ftp.h"
#include "transfer/mail.h"

// What the dialogs that send documents remember, in files that the programs of the family share: a value on each line.
// Passwords are protected there; those that an older program has written in the clear are read.

// "lastemail.cnf"
struct MailSettings
{
    MailCommand mail;                          // without port
    QString attachment{QStringLiteral("PDF")}; // "QDX", "GIF" or "PDF"
    QString htmlFile;                          // the message, instead of a text
    QString pdfPassword;                       // or the field that holds it: "[SENHA]"

    bool isComplete() const; // a server and a sender
};
MailSettings readMailSettings();
Result<> writeMailSettings(const MailSettings &settings);

// What a command line asks for is what the dialogs offer next; an address that is incomplete changes nothing.
void WriteMailTarget(const QString &location, ExportFormat format);

// "lastftp.cnf": the server that was used last, without a file.
FtpCommand readFtpSettings();
Result<> writeFtpSettings(const FtpCommand &command);

// "lastexpfile.cnf": a file for each document.
struct MultiFileSettings
{
    QString field; // that names the files: "[NOME]"
    bool hasPrefix = false;
    QString prefix;
    bool byFtp = false;
    QString folder;
    FtpCommand server; // the remote path is a folder
    QString pdfPassword;
};
MultiFileSettings readMultiFileSettings();
Result<> writeMultiFileSettings(const MultiFileSettings &settings);
