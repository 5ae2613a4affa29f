#pragma once

#include "controls/form.h"

namespace lvfiller {

// Where the data of a project come from when it is opened.
enum class DataSource { Archive, File, Server };

class TFrmtipodatafile : public Form
{
public:
    explicit TFrmtipodatafile(DataSource &chosen, QWidget *owner = nullptr);
};

} // namespace lvfiller
