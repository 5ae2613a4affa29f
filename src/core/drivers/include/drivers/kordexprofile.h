#pragma once

#include "drivers/pclextraction.h"
#include "platform/result.h"
#include "store/records.h"

#include <QPointF>
#include <QStringList>

// The texts with which the print system KORDEX prints an extracted project: a profile that loads the extracted files
// and has a print function for each label cell of every page, data to try it with, and a batch file that does so.

// The corner of a page from which all positions count, in inches from that of the sheet.
QPointF kordexCorner(const ProjectRecord &project, const PageGeometry &page);
constexpr double KordexPictureShift = 0.13; // across the paper the profile puts pictures so much lower than texts

struct FieldCommands
{
    QStringList CommandList, SampleList; // a value in the second for each ".fnext" in the first
};
// What prints the data of a page in the label cell at an offset in inches.
FieldCommands WriteFieldCommands(const ProjectContent &project, const PageContent &page,
                                 const PclExtraction &extraction, QPointF cellOffset);

Result<> WriteProfile(const ProjectContent &project, const PclExtraction &extraction, const QString &profileFile,
                      const QString &sampleFile);
Result<> WriteDemoBatch(const PclExtraction &extraction, const QString &batchFile);
Result<> RunDemoBatch(const QString &batchFile);
