#pragma once

#include "output/exportrun.h"

struct PictureFile
{
    int page; // from 0
    QString path;
};

// The name asked for, "_" and the page's number.
std::vector<PictureFile> picturesByNumber(const std::vector<int> &pages, const QString &name, const QString &extension);
// The pages of one layout that hold something in a field, each under that name. Of two pages with one name the later
// one stays.
Result<std::vector<PictureFile>> picturesByField(DocumentRun &document, const std::vector<int> &pages,
                                                 const NamedPages &names, const QString &folder,
                                                 const QString &extension);

// Pages as BMP or GIF files, one each. Beside them a list has a line for each: its name, width and height. Answers the
// files that were written.
struct ExportedPictures
{
    RunResult result = RunResult::Complete;
    QStringList files{};
    FaultsByPage faults{};
    bool isCancelled = false;
};
ExportedPictures exportImages(DocumentRun &document, ProjectSession &session, const std::vector<PictureFile> &pictures,
                              const QString &list);
