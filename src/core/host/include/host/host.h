#pragma once

#include "host/runparameters.h"
#include "platform/messages.h"

#include <QStringList>

#include <optional>

// What the progress window shows.
struct Progress
{
    QString caption{}, title{}, folder{};
    qint64 minimum = 0, maximum = 100, position = 0;
    bool cancellable = false;
};

// The variables that a conversion script asks for before it starts, one "NAME=..." line each, with the connection
// that fills their lists.
struct ParameterRequest
{
    QStringList lines{};
    QString kind{}; // "TEXTO", "SQL", "DOZORUVOROR"
    QString user{}, password{}, connection{};
};

// What the engines ask of the program that runs them. Main windows implement it, and unattended runs use it as it
// is: nothing is shown, errors go to the log, questions get their safe answer.
class Host
{
public:
    virtual ~Host();

    RunParameters run;
    JobSettings job;
    RunSteps steps;

    virtual void showProgress(const Progress &) {} // opens the window or brings it up to date
    virtual void hideProgress() {}
    virtual bool cancelRequested() { return false; } // lets pending window messages run first

    // The lines with their values; nothing when the operator gave up.
    virtual std::optional<QStringList> askParameters(const ParameterRequest &request) { return request.lines; }

    virtual void closeProgram() {}
    virtual QWidget *window() { return nullptr; } // owner of message boxes

    // A message box, or an entry in the error log under the project's name when the run is unattended. The log may
    // have a text of its own.
    void report(MessageKind kind, const QString &text, const QString &logText = {});
    // The safe answer when the run is unattended.
    Answer ask(const Question &question);
    // Every way out of a run: tells the launcher by deleting DoneFile, then ends the step or the program.
    void endRun();
};
