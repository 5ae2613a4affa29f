#pragma once

#include "output/pageoutput.h"
#include "output/printsettings.h"

// Prints pages of the loaded document as the run asks for it, without a window. Pages that need another tray or paper
// become a job of their own; the jobs of one run are released together, in order. A print file, and the built-in PDF
// printer, get one PDF with all pages.
RunResult printDocument(DocumentRun &document, ProjectSession &session, PrintSystem &system = printSystem());

// One page that says why the run of an unattended print or PDF export has failed: the last two lines of the log.
Result<> WriteErrorPdf(const QString &path);
void PrintErrorPage(ProjectSession &session, PrintSystem &system = printSystem());
