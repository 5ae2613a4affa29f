#pragma once

#include "engine/documentrun.h"

// Two pages of a document side by side on a sheet of the next larger paper: A4 on A3, A5 on A4.
struct SheetFormat
{
    bool inDepth = true; // a stack that is cut in two is in order; else neighbours lie side by side
    bool duplex = false;
    bool swapped = false;     // on back sides the second page comes first
    bool alongTheTop = false; // the sheets are turned over their short edge
};

// Pages of the document, from 0. One without a partner may lie in the second place.
struct Sheet
{
    int first = 0, second = -1; // -1 none
    bool swapped = false;
    bool operator==(const Sheet &) const = default;
};
std::vector<Sheet> sheetsOf(int pages, const SheetFormat &format);

// Why a project's documents can't be put on larger sheets; empty when they can.
QString sheetFormatRefusal(const ProjectContent &project);
void putOnSheets(ProjectContent &project, const SheetFormat &format);

// Exports the loaded document on larger sheets, as a document archive that the runtime writes. What went wrong has been
// told when the answer is false.
bool exportOnSheets(DocumentRun &document, ProjectSession &session, const SheetFormat &format, const QString &target);

// The loaded document on larger sheets, as a data file and the run archive that belongs to it.
Result<> writeSheetData(DocumentRun &document, const SheetFormat &format, const QString &path,
                        const std::function<bool(int sheetsDone)> &goesOn = {});
Result<> writeSheetProject(const ProjectSession &session, const SheetFormat &format, const QString &path);
