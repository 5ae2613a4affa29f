#pragma once

#include "output/pageoutput.h"
#include "output/printsettings.h"

#include <functional>

struct PassThrough;

// One run of the runtime without a window, from its arguments to its end: opens the run archive, converts or reads the
// data file, and prints or exports the documents. What went wrong is in the log; the done file goes in every case.
// A requested stop ends it behind the page being drawn.
RunResult runUnattended(const QStringList &arguments);

// What a program with windows adds: its host shows progress and messages, and without PRINT, EXPORT or CONFIG the
// documents are shown. -YS makes the run unattended here too.
struct RunWindows
{
    Host &host;
    // Loads the document and shows it until its user has seen enough; false when there was nothing to show.
    std::function<bool(DocumentRun &document, ProjectSession &session)> preview;
    AskPrintSettings askPrintSettings{};   // before PRINT prints
    std::function<void()> chooseProject{}; // no project was named
    // Asks for the printer and prints; false when it was given up or failed, which has been told.
    std::function<bool(const PassThrough &what)> passThrough{};
    std::function<void(const ProjectSession &session)> opened{}; // before anything is shown or exported
};
RunResult runWithWindows(const QStringList &arguments, const RunWindows &windows);
