#pragma once

#include "store/records.h"

// The project's pages and fields with their sample values, for programs that make its data files.
QString layoutDescription(const ProjectContent &project);
