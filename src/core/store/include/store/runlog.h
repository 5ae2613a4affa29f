#pragma once

#include "host/runparameters.h"

#include <QStringList>

// What every program looks for in its command line before anything else.
struct ProgramSwitches
{
    bool FormsEdition = false; // the designer runs as the forms edition
    bool RunLogSwitch = false;
    int RunLogNumber = -1;      // of "lvrun_N.log" in the program folder
    int CreationLogNumber = -1; // of the log in today's folder of TEMP/CREALOG
};

// Reads the switches (the program's own name comes first) and begins the logs they ask for.
ProgramSwitches startProgramLogs(const QStringList &arguments);

// Adds a line to each of the two logs that exists. It never fails: a log that stays locked misses the line. Always
// true.
bool WriteRunLog(int runLogNumber, const QString &text, int creationLogNumber, const QString &creationText);
// Many lines at once, all with one time.
bool WriteRunLog(int runLogNumber, const QStringList &texts, int creationLogNumber, const QStringList &creationTexts);

// A step of a run in its two logs, which exist only when somebody asked for them. Without a second text it is in the
// first alone.
void logStep(const RunSteps &steps, const QString &text, const QString &creationText);
void logStep(const RunSteps &steps, const char16_t *text, const char16_t *creationText);
void logEnd(const RunSteps &steps);
