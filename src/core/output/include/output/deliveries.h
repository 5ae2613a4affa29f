#pragma once

#include "host/host.h"
#include "platform/tempfolder.h"
#include "transfer/ftp.h"
#include "transfer/mail.h"

#include <QSet>

#include <optional>

// Documents leave through two programs of the family, lv_email and lv_ftp, so that an installation can have its own.
// What is asked of them travels as records; only a command line has addresses in one piece of text.

bool isDeliveryAddress(const QString &location);
// "MAILTO:server:user|password|mode:port:sender:address:recipient:address:subject:message". The message may hold ":";
// "$$" and a name stand for the text of a file. Recipients in brackets are fields of the documents. Nothing when a
// part is missing that no mail goes without.
std::optional<MailCommand> NormalizeMailTarget(const QString &location);
// "FTP://user:password@host:port/path". The file there gets the extension that is given.
std::optional<FtpCommand> NormalizeFtpTarget(const QString &location, const QString &extension);

// The text of a message that stands in a file, here or in the start folder; empty when it is nowhere.
QString messageFile(const QString &name);

// "[EMAIL]" names a field; empty for what is none.
QString fieldReference(const QString &text);

// Both succeed when the server has taken the files. The error holds the answer of the program. A run that is stopped
// waits a little for what is on its way, since nobody could tell then whether it arrived. In a folder of the caller's
// the answer stays until the caller has noted it.
Result<> SendMailByHelper(Host &host, const MailCommand &mail, const TempFolder *folder = nullptr);
Result<> SendFileByFtp(Host &host, FtpCommand command, const TempFolder *folder = nullptr);
// The same for a file that may travel as a text.
Result<> UploadDataFileByFtp(Host &host, FtpCommand command, const TempFolder *folder = nullptr);
Result<> FetchFileByFtp(Host &host, FtpCommand command);
// The names in the folder that is the command's path, in lower case as all that is sent there. None where the server
// shows none.
QSet<QString> FilesByFtp(Host &host, FtpCommand command, const TempFolder &folder);
// "FTP:ftp://user:password@host:port/path;type=I" as the source of a data file; without a type it is a text.
std::optional<FtpCommand> NormalizeFtpSource(const QString &address);

// While the marker "emailsilence.txt" stands in the program folder, documents that can't be delivered are logged and
// the others go on. Refused where somebody else has put it there for all.
bool goesOnSilently();
Result<> goOnSilently(bool silently);
