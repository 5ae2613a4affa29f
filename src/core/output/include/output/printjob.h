#pragma once

#include "output/jobstatistics.h"
#include "output/pageoutput.h"
#include "output/printsettings.h"

// Notes which pages went to paper, for who must not print one twice. What can't be noted is not printed.
class PrintAccount
{
public:
    virtual ~PrintAccount();
    // All pages of the run so far, from 1: the last of them are about to go. It may be asked again, for fewer.
    virtual Result<> prepare(const JobRecord &job, std::span<const int> pages) = 0;
    virtual Result<> commit() = 0; // they have gone
};

// Prints pages of the loaded document, or its blank forms, as the run asks for it, or as the print dialog answers where
// one is given. Pages that need another tray or paper become a job of their own; the jobs of one run are released
// together, in order. A print file, and the built-in PDF printer, get one PDF with all pages.
RunResult printDocument(DocumentRun &document, ProjectSession &session, PrintSystem &system = printSystem(),
                        const AskPrintSettings &ask = {}, PrintAccount *account = nullptr);

// Pages that are no documents, such as a report or the reason of a failure, as one job or into a file.
Result<> printPages(const PdfSource &pages, const QString &title, const PrinterDescription &printer,
                    const QString &file, PrintSystem &system, const std::function<bool()> &givenUp);

// One page that says why an unattended print or PDF export has failed, for whoever waits for its pages.
Result<> WriteErrorPdf(const QString &path, const QStringList &reason);
void PrintErrorPage(ProjectSession &session, const QStringList &reason, PrintSystem &system = printSystem());
