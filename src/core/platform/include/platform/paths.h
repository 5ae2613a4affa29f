#pragma once

#include "platform/result.h"

#include <QString>
#include <QStringList>

// The folder of this user's settings, TEMP, TABLES, logs and printed files: the one that the variable LUMIVARTA_HOME
// names, else one in his home, or in /tmp. Without a separator at the end. What is shared: see platform/trust.h.
QString programFolder();
void setProgramFolder(const QString &folder); // for tests; an empty text returns to the rule above

// Some rules ask for the program's own name. It is set by main or by a test, always in the form "lvrun.exe".
QString programName();
void setProgramName(const QString &name);

// The folder in which the program was started. Nothing changes the process's current folder.
QString startFolder();

// Where the program file and its companions are installed, with what an administrator sets for everybody.
QString installedFolder();

// For a library that other programs call: its own file stands for the program's, and names count from another folder.
void setProgramFile(const QString &file);
void setStartFolder(const QString &folder);

// A name as a user, a script or a command line gives it, made absolute against the start folder. "\" is understood,
// and an existing file is found whatever the letter case of the name.
QString absoluteName(const QString &name);

// A stored name such as "tables\editres.ini" below a folder: "\" becomes "/", each step finds an existing entry
// without regard to letter case; what does not exist keeps the case given.
QString storedPath(const QString &folder, const QString &name);
QString inProgramFolder(const QString &name); // storedPath(programFolder(), name)

// Where projects are kept unless the user says otherwise: PROJETOS in the program folder where there is one, else in
// the user's documents, since the program folder may be deleted with the programs. Whoever saves there makes it.
QString projectsFolder();

// The name with this extension in place of another one; letter case ignored. "saida.txt", u"pdf" gives "saida.pdf".
QString withExtension(const QString &name, QStringView extension);

// The files of a folder that match patterns such as "*.db", letter case ignored, sorted by name; names only.
// "*.*" means every file, also one without a dot.
QStringList filesIn(const QString &folder, const QString &pattern);

// True for a name without separators, drive, "." or "..": it can't lead out of the folder it is put in.
bool isPlainFileName(QStringView name);
// What the names of files that people and data give may not hold, so that they work on every system.
inline const QString NotInFileNames = QStringLiteral("\"#'*/:<>?\\|");

// TEMP\WDIRTEMP, made when missing. Each user who shares the folder of the programs has one of his own.
QString GetTempWorkFolder();
// A name that no other call, thread or running program answers. The extension includes its dot.
QString MakeTempFileName(const QString &extension);
// What killed programs left of those, after a day: another program may still show or send one. Their folders go at
// once.
void removeOldTempFiles();
// The name as it is: there are no short names here. Empty when its folder is missing, "\\" names unchanged.
QString ShortFileName(const QString &longName);
