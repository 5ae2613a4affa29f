#pragma once

#include <QStringList>

// The step log "lvrun_N.log" in the program folder and the creation log in TEMP/CREALOG. The switches of the command
// line create them; whoever writes adds lines to logs that exist and never fails.
struct RunLogs
{
    bool RunLogSwitch = false;
    int runLog = -1;
    int creationLog = -1;
};
RunLogs startRunLogs(const QStringList &arguments); // the program's name first

bool WriteRunLog(int runLogNumber, const QString &text, int creationLogNumber, const QString &creationText);
