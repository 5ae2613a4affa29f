#pragma once

#include "drivers/pclextraction.h"
#include "drivers/pclstream.h"
#include "host/host.h"
#include "platform/result.h"
#include "store/records.h"

// The files of a project: a mask for each page, a soft font for each look of its data, a picture for each item of its
// image lists. More than the printer's numbers allow is refused.
Result<PclExtraction> planExtraction(const ProjectContent &project);

struct ExtractionOptions
{
    PclSheet sheet;
    QPoint corner; // of what the printer can reach of the sheet, in 1/10 mm
    int dpi = 600;
    bool start = true, end = true;          // "inicio.prn" and "fim.prn"
    bool formFeed = true, allLabels = true; // of the masks
    bool loadMasks = true, loadItems = true;
    bool softFonts = true;
    bool kordex = false; // every file gives back the unit in which KORDEX counts
};

// Writes the files of a plan into its folder: all of them, or none, and those of an earlier extraction stay.
Result<> extractProject(const ProjectContent &project, const QString &workFolder, const PclExtraction &plan,
                        const ExtractionOptions &options, Host &host);

struct PictureOptions
{
    PclSheet sheet{};
    QPoint corner{};
    int dpi = 600;
    int macro = 1;
    bool load = true;       // the printer keeps the picture under the macro's number
    bool resolution = true; // the file says how its dots are counted
    bool inPlace = true;    // as on its page, else in the corner
};

// An Image, FileImage or Graphic of a page as the designer shows it.
Result<> extractPicture(const ProjectContent &project, const QString &workFolder, const ObjectRecord &object,
                        const PictureOptions &options, const QString &file);
