#pragma once

#include "platform/picture.h"
#include "store/projectsession.h"

// The image lists of a project. Each function works on the current row of ProjectSession::ImageList and ImageItem and
// leaves the row current that it made, changed or moved. The fields and objects of all pages that show a picture follow
// it. The undo journal is emptied, since it may hold pictures that are gone. Errors are for message boxes.

Result<> addImageList(ProjectSession &project); // "IMAGELIST4"
Result<> renameImageList(ProjectSession &project, const QString &name);
Result<> removeImageList(ProjectSession &project);

Result<> addImageItem(ProjectSession &project, const Picture &picture); // "ITEM3"
Result<> removeImageItem(ProjectSession &project);
Result<> moveImageItem(ProjectSession &project, int by); // -1 upwards, 1 downwards
// Its frame and how the picture fills it ('S', 'N' or 'A'); and another or turned picture, where one is given.
Result<> changeImageItem(ProjectSession &project, QSize size, char stretch, const Picture &picture = {});

// What data entry shows and asks for an item. Kept in a file of its own, which travels in the project's archives.
struct ImageItemNotes
{
    QString description, password; // up to 50 and 8 characters; passwords are capitals
};
ImageItemNotes imageItemNotes(const ProjectSession &project);
ImageItemNotes imageItemNotes(const ProjectSession &project, int list, int item);
Result<> setImageItemNotes(const ProjectSession &project, const ImageItemNotes &notes); // empty ones remove the file
