#pragma once

#include <QStringList>

// The error log of unattended runs, "lvrun.log" in the program folder: a header line with the file's name and the
// time, then the message, indented, up to 79 columns. The rest of a longer one follows as entries of the same form. It
// never raises; a file that can't be written within a few seconds misses them. Passwords in the message are masked.
bool WriteErrorLog(const QString &fileName, const QString &message);
QString LastErrorHeader();
QString LastErrorMessage();
// The same for who reads no log, each in one line behind its file: the first ones, and how many more there are.
QStringList toldErrors();

// Replaces the passwords of addresses ("ftp://user:password@host") and of password keys ("senha=...") by "***".
QString maskSecrets(const QString &text);
