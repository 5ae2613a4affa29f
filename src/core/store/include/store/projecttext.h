#pragma once

#include "store/projectsession.h"

// A project as a folder of readable text, for samples, tests and version control: "project.txt", its pictures beside
// it, and in "files" what else travels in the archive, such as a conversion script. tools/README.md shows how to
// write them.

// The whole project as structs, without a work folder: what a test of the engine needs.
// The warnings name expressions that can't be worked out, and banks and fields that don't exist, with their lines.
Result<ProjectContent> readProjectText(const QString &folder, QStringList *warnings = nullptr);
Result<> writeProjectText(const ProjectContent &project, const QString &folder);

// A new open project with these rows, and with the files in its work folder.
Result<> openProjectText(ProjectSession &session, const QString &folder);

// Archives and back in one step. The kind of the archive follows from its name; a ".lvd" is compiled too.
Result<> packProjectText(const QString &folder, const QString &archive);
Result<> unpackProjectText(const QString &archive, const QString &folder);
