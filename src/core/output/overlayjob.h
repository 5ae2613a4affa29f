#pragma once

#include "output/pageoutput.h"
#include "output/printsettings.h"

struct OverlayPage
{
    int page; // of the document, from 0
    PrinterMode mode;
};

// Whether this job goes to the printer as overlays. Its own language loses a strip at both sides of the sheet: pages
// that reach there are printed whole, where the print system can do so.
bool printsOverlays(const PrintSettings &settings, const ProjectLayout &project);
bool isCutInOverlays(const PageLayout &page, const PrintSettings &settings); // loses something in that strip

// Writes pages as one job for a PCL printer, which gets the fixed objects of each layout page once and then only the
// data.
Result<> writeOverlayJob(const QString &path, const std::vector<OverlayPage> &pages, DocumentRun &document,
                         PageOutput &output, const PrintSettings &settings, Host &host,
                         const PageOutput::Progress &progress);
