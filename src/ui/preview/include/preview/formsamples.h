#pragma once

#include "controls/formsamples.h"

QList<FormSample> outputForms();
QList<FormSample> lotForms();  // lots, and two pages on a sheet
QList<FormSample> sendForms(); // among them
