#include "window/windowhost.h"

#include "controls/progress.h"
#include "scripted/getpar.h"

void WindowHost::showProgress(const Progress &progress)
{
    if (run.isInteractive())
        showProgressWindow(owner, progress);
}

void WindowHost::hideProgress()
{
    hideProgressWindow();
}

bool WindowHost::cancelRequested()
{
    return progressCancelled();
}

std::optional<QStringList> WindowHost::askParameters(const ParameterRequest &request)
{
    // A preview that is made as a PDF file is silent, but its operator is there.
    if (!run.isInteractive() && run.PreviewKind != 2)
        return Host::askParameters(request);
    Tfrmgetpar form(request, owner);
    if (form.exec() != QDialog::Accepted)
        return std::nullopt;
    return form.ParamLines();
}

void WindowHost::closeProgram()
{
    if (owner)
        owner->close();
}
