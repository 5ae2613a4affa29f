#pragma once

#include "output/pageoutput.h"
#include "output/printsettings.h"

struct OverlayPage
{
    int page; // of the document, from 0
    PrinterMode mode;
};

// Writes pages as one job for a PCL printer, which gets the fixed objects of each layout page once and then only the
// data.
Result<> writeOverlayJob(const QString &path, const std::vector<OverlayPage> &pages, DocumentRun &document,
                         PageOutput &output, const PrintSettings &settings, Host &host,
                         const PageOutput::Progress &progress);
