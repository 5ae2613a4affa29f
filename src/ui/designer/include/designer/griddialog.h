#pragma once

#include "controls/form.h"
#include "store/records.h"

namespace lvdesign {

// The grid of a project: GRID, GRIDESP and GRIDAUTO of its row.
class TFrmGrid : public Form
{
public:
    explicit TFrmGrid(ProjectRecord &project, QWidget *owner = nullptr);
};

} // namespace lvdesign
