#pragma once

#include "controls/formsamples.h"
#include "designer/mainwindow.h"

namespace lvdesign {

// The designer's own dialogs, on the page that a window shows. Each sample closes that window when it is gone.
QList<FormSample> designerForms(const std::function<TFrmMain *()> &openDesigner);

} // namespace lvdesign
