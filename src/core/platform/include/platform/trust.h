#pragma once

#include <QStringList>

// Each user has a folder of the programs to himself, or several share one by its group: see programFolder. What an
// administrator sets for everybody lies beside the programs. The user's own comes before it.
QStringList filesNamed(const QString &name);         // those that there are, his own first
QString fileNamed(const QString &name);              // the one to read
QString folderNamed(const QString &name);            // in the folder of the programs, made when it is missing
QStringList leftInTemp(const QStringList &patterns); // by earlier runs, with whole names
// The same place in this user's own home where HOME is somebody else's, as it may be for root by sudo.
QString atHome(const QString &place);
// Where he has no home, as web servers and other services: a folder of his own in /var/tmp, else the same place.
QString withoutHome(const QString &place);

// Folders that the programs make in TEMP, and the start of their names for what was typed.
namespace InTemp {
inline constexpr QLatin1String Projects("DIRTEMP"), ProjectOfRun("_DIRTEMP"), WorkFiles("WDIRTEMP"), Journals("ENVIOS"),
    CreationLogs("CREALOG"), TypedData("DIGITADO_");
} // namespace InTemp

// Whoever may write in a folder may write in those that the programs make there, and in their logs.
bool makeFolder(const QString &path);    // when it is missing, with the rights of the one above it
bool makeOwnFolder(const QString &path); // that nobody else can read; false when it is somebody else's
void shareWithFolder(int handle, const QString &path);
// A new file gets the group of the one that it replaces, or of its folder, and also the owner when root has made it: he
// may only have tried something.
void belongWith(int handle, const QString &other);
// Whether this user may go by what a file in this folder says: it is his own or the folder owner's, as what root leaves
// there and all on drives that know no users, and not a colleague's who may write there, too.
bool isOwn(const QString &path, const QString &folder);

// What a write to this name reaches, behind all links, also where there is no such file yet.
QString realPath(const QString &path);
// Against writing, also by its owner. Otherwise the rights of the folder say who may replace a file.
bool isProtected(const QString &path);

// Whether a script, or the command line in a data file, may write a log under this name: they may come from anybody.
// Beside the programs and in TEMP it may write .log and .txt files that these don't read, and elsewhere wherever people
// have made the folder, but no hidden files. What is no text stays. The right to be executed says nothing, since on
// shared drives every file has it.
bool mayBeLog(const QString &path);
