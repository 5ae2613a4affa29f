#pragma once

#include "output/pageoutput.h"
#include "output/printsettings.h"

// Prints pages of the loaded document as the run asks for it, or as the print dialog answers where one is given. Pages
// that need another tray or paper become a job of their own; the jobs of one run are released together, in order. A
// print file, and the built-in PDF printer, get one PDF with all pages.
RunResult printDocument(DocumentRun &document, ProjectSession &session, PrintSystem &system = printSystem(),
                        const AskPrintSettings &ask = {});

// One page that says why an unattended print or PDF export has failed, for whoever waits for its pages.
Result<> WriteErrorPdf(const QString &path, const QStringList &reason);
void PrintErrorPage(ProjectSession &session, const QStringList &reason, PrintSystem &system = printSystem());
