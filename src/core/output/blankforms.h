#pragma once

#include "engine/pageindex.h"
#include "output/printsettings.h"

// The blank forms that were chosen, as pages without data.
PageIndex blankForms(const ProjectLayout &project, const PrintSettings &settings);
