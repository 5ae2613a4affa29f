#pragma once

#include "controls/formsamples.h"

QList<FormSample> entryForms();
