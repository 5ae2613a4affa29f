#pragma once

#include "output/pageoutput.h"
#include "output/runrequest.h"

// Serves runs of the open project that another program asks for in step files, "PROCESS.res" beside the project or
// beside this program. A step changes the request, is run, and its file is deleted: that tells the other program that
// it is done. Ends with a file that holds no step, with a stop, or when the program that started this one has gone.
RunResult serveSteps(RunRequest &request, const std::function<RunResult()> &run);

// Takes over what a step asks for; a step that can't be is refused and changes nothing.
Result<> readStep(RunRequest &request, const QStringList &lines, bool isFirst);
