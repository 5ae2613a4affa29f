#include "qrpattern.h"

#include <bit>
#include <cstdlib>

// All modules of a row are judged at once: a shifted row has each module's neighbour in the module's own place.

namespace {

// Runs of five and more modules of one colour: 3 for five, 1 for each further one.
int runsOf(const QrRows &rows, int size)
{
    const uint64_t pairs = (1ull << (size - 1)) - 1; // a row has one pair less than modules
    int penalty = 0;
    for (int y = 0; y < size; ++y) {
        const uint64_t row = rows[size_t(y)], same = ~(row ^ row >> 1) & pairs;
        const uint64_t five = same & same >> 1 & same >> 2 & same >> 3; // set where five begin
        penalty += std::popcount(five) + 2 * std::popcount(five & ~(five << 1));
    }
    return penalty;
}

// Dark and light as 1:1:3:1:1 with four light ones on either side. What lies outside of the symbol is light.
int findersOf(const QrRows &rows, int size)
{
    int found = 0;
    for (int y = 0; y < size; ++y) {
        const uint64_t dark = rows[size_t(y)], light = ~dark;
        const uint64_t finder = dark & light >> 1 & dark >> 2 & dark >> 3 & dark >> 4 & light >> 5 & dark >> 6;
        uint64_t before = ~0ull, after = ~0ull;
        for (int i = 1; i <= 4; ++i) {
            before &= light << i | ((1ull << i) - 1);
            after &= light >> (6 + i) | ~(~0ull >> (6 + i));
        }
        found += std::popcount(finder & (before | after));
    }
    return found;
}

// Rows become columns: halves of ever smaller squares change places.
QrRows turned(QrRows rows)
{
    uint64_t half = 0x00000000FFFFFFFF;
    for (size_t step = 32; step > 0; step >>= 1, half ^= half << step)
        for (size_t row = 0; row < 64; row = ((row | step) + 1) & ~step) {
            const uint64_t changed = (rows[row] >> step ^ rows[row | step]) & half;
            rows[row] ^= changed << step;
            rows[row | step] ^= changed;
        }
    return rows;
}

} // namespace

int qrPenalty(const QrRows &rows, int size)
{
    const QrRows columns = turned(rows);
    const uint64_t pairs = (1ull << (size - 1)) - 1;
    int dark = 0, blocks = 0;
    for (size_t y = 0; y < size_t(size); ++y) {
        dark += std::popcount(rows[y]);
        if (y + 1 == size_t(size))
            break;
        const uint64_t down = ~(rows[y] ^ rows[y + 1]), across = ~(rows[y] ^ rows[y] >> 1);
        blocks += std::popcount(down & down >> 1 & across & pairs);
    }
    const int percent = 100 * dark / (size * size);
    return runsOf(rows, size) + runsOf(columns, size) + 3 * blocks +
           40 * (findersOf(rows, size) + findersOf(columns, size)) + 10 * (std::abs(percent - 50) / 5);
}
