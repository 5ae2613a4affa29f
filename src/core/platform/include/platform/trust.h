#pragma once

#include <QStringList>

// Several people may write into the folder of the programs. What one of them puts there under the name of a log, of
// settings or of a program must not act for the others. Trusted is what this user, root or the owner of that folder has
// put there; a link counts by itself, not by the file that it leads to.
bool isTrusted(const QString &path);
bool isOwn(const QString &path); // this user's; of a link, the link

// The file that a write to this name reaches. A link in the folder of the programs that isn't trusted goes instead.
QString behindLinks(const QString &path);

// A folder of the program folder, such as TEMP. Whoever may write beside the programs may work there too.
QString commonFolder(const QString &name);
QString commonTempFolder();
// What each user has for himself there has the name that everybody knows for whoever came first, and else the same with
// the user's number.
QStringList namesForUser(const QString &path);
// A folder that this user alone can read, new or his already. False when somebody else has the name.
bool makeOwnFolder(const QString &path);

// Whether a script, or the command line in a data file, may write a log under this name: none needs a hidden file or
// folder, nor a file that begins as a program or a shell script does. The right to be executed says nothing, since on
// shared drives every file has it.
bool mayBeLog(const QString &path);
