#pragma once

#include <array>

// The colours that the dialogs offer: standard, grey, blue, red and green. Blue is in the high byte.
extern const std::array<std::array<int, 16>, 5> ColorPalettes;
int ColorGroupOf(int color); // the first palette that has it; 0 when none does
