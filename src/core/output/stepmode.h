#pragma once

#include "output/pageoutput.h"
#include "output/runrequest.h"

// Where TLvR reads how a run or step has ended. Without one nothing is told.
class StatusFile
{
public:
    StatusFile(); // programs that this one starts don't see it
    void tell(RunResult result) const;

private:
    const QString path;
};

// Serves runs of the open project that another program asks for in step files, "PROCESS.res" beside the project or
// beside this program. A step changes the request, is run, and its file is deleted: that tells the other program that
// it is done. Ends with a file that holds no step, with a stop, or when the program that started this one has gone.
RunResult serveSteps(RunRequest &request, const StatusFile &status, const std::function<RunResult()> &run);

// Takes over what a step asks for; a step that can't be is refused and changes nothing.
Result<> readStep(RunRequest &request, QStringList lines, bool isFirst);
