#include "host/host.h"

#include "platform/log.h"

#include <QFile>

Host::~Host() = default;

void Host::report(MessageKind kind, const QString &text, const QString &logText)
{
    if (run.isInteractive())
        messages().tell(window(), kind, text, {});
    else
        WriteErrorLog(run.ProjectFile, logText.isEmpty() ? text : logText);
}

Answer Host::ask(const Question &question)
{
    return run.isInteractive() ? messages().ask(window(), question) : question.safe;
}

void Host::endRun()
{
    if (!run.DoneFile.isEmpty())
        QFile::remove(run.DoneFile);
    if (run.StepMode)
        run.StepMode = false;
    else
        closeProgram();
}
