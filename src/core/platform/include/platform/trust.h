#pragma once

#include "platform/result.h"

#include <QStringList>

// Several people may share one installation. Two rules keep them apart, and whoever writes a file asks them here.

// 1. What is mine lies where nobody else can write: settings, work folders, documents on their way. That is the folder
// of the programs when it is this user's alone, and else one in his home, for each installation its own.
QString userFolder();
// Where he writes this file of his. It has a name of its own where root has written one that he may not change.
QString inUserFolder(const QString &name);
QString userTempFolder(); // made when missing
// What he has there, and in the common one, where older versions left things of his.
QStringList ownInTemp(const QStringList &patterns);
QString homeFolder(); // that holds those in his home, and all that is his where he has no folder of the programs

// What all users have in common lies beside the programs: logs, notes of deliveries, printed PDF files, markers. Where
// this user may not write there, it lies in his own folder. The second one makes the folder that it answers.
QString commonFile(const QString &name);
QString commonFolder(const QString &name);
// What was made there for its owner alone is opened to those who may write in the folder above, which he and root can
// do. False when there was nothing to open.
bool openAsFolderAbove(const QString &path);

// Folders that the programs make in TEMP, and the start of their names for what was typed. Scripts write no logs there:
// see mayBeLog.
namespace InTemp {
inline constexpr QLatin1String Projects("DIRTEMP"), ProjectOfRun("_DIRTEMP"), WorkFiles("WDIRTEMP"), Notes("ENVIOS"),
    CreationLogs("CREALOG"), TypedData("DIGITADO_");
} // namespace InTemp

// The files of this name that there are: the user's own, what root has written for him, the one beside the programs,
// and what older versions put aside when root had written it. And the one to read.
QStringList filesNamed(const QString &name);
QString fileNamed(const QString &name);

bool isOwn(const QString &path); // this user's; of a link, the link
// Beside the programs others may have put settings and programs that must not act for this user. Trusted is what he,
// root or the owner of that folder has put there.
bool isTrusted(const QString &path);

// Whoever may write in a folder of the programs may write what is made there, also when root makes it; logs and locks
// are shared in any folder. A file that takes the place of another one stays with its group, and root's with its owner.
// Called with the open file, before it does so.
void shareWithFolder(int handle, const QString &path, bool inAnyFolder = false);
// Whether a new file may take the place of this one: whoever may write in a folder may renew what a colleague has made
// there, unless it is private or protected, or each has his own files there, as in /tmp.
bool mayRenew(const QString &path);
// A folder that this user alone can read, new or his already. False when somebody else has the name.
bool makeOwnFolder(const QString &path);
// The same place in this user's own home where HOME is somebody else's, as it is for root by sudo.
QString atHome(const QString &place);

// 2. A link gives nobody more than he can do himself. The answer is what a write to this name reaches; an error, with
// the name of the link, when somebody has made it who may not write there himself.
Result<QString> behindLinks(const QString &path);

// Whether a script, or the command line in a data file, may write a log under this name. Beside the programs and in
// TEMP it may write .log and .txt files that they don't read, and elsewhere wherever people have made the folder, but
// no hidden files. What is no text stays. The right to be executed says nothing, since on shared drives every file has
// it.
bool mayBeLog(const QString &path);
