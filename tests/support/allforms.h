#pragma once

#include "controls/formsamples.h"
#include "window/formsamples.h"

// Every window of the programs with its sample data: each part of src/ui adds its list here.
inline QList<FormSample> allForms()
{
    return controlsForms() + windowForms();
}
