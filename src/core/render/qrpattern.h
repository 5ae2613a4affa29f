#pragma once

#include <array>
#include <cstdint>

// The modules of a QR Code of up to 64 rows, a bit for each: the leftmost is the lowest, dark is 1.
using QrRows = std::array<uint64_t, 64>;

// What the standard's four rules count against a pattern: long runs, blocks of one colour, what looks like a finder,
// and more dark than light. The encoder takes the pattern with the least.
int qrPenalty(const QrRows &rows, int size);
