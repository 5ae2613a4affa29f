#pragma once

#include <QString>

// A position or size of 1/96 inch in the unit of a project's row (ESCALA): 96 inches, 377952 centimetres, anything else
// pixels.
QString readoutText(int unit, int a, int b);
