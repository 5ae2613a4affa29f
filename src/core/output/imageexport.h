#pragma once

#include "output/exportrun.h"

// Pages as BMP or GIF files, one each: the name asked for, "_" and the page's number. Beside them a list,
// "..._exports.log", has a line for each: its name, width and height.
RunResult exportImages(DocumentRun &document, ProjectSession &session, const std::vector<int> &pages);
