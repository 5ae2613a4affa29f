/*
 * Brings a picture to at most 256 colours, as a palette and one number a dot. The exact way gives
 * up at the 257th colour; the other tries it first and, where it fails, goes over the picture
 * twice. The first pass gathers the dots by shade, the shades are then parted into groups, and the
 * second pass writes for each dot the number of its shade's group. Both passes must see the same
 * picture and the same shade numbers.
 */
#include "pictures/palette.h"

#include <QHash>

#include <algorithm>
#include <array>
#include <ranges>
#include <span>

std::optional<IndexedDots> withFewColors(const QImage &source)
{
    const QImage image = source.convertToFormat(QImage::Format_RGB32);
    IndexedDots indexed;
    indexed.dots.resize(qsizetype(image.width()) * image.height());
    QHash<QRgb, char> numbers;
    QRgb last = 0; // no opaque colour
    char number = 0;
    char *to = indexed.dots.data();
    for (int y = 0; y < image.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const QRgb color = row[x] | 0xFF000000;
            if (color != last) {
                last = color;
                const auto known = numbers.constFind(color);
                if (known == numbers.cend()) {
                    if (indexed.palette.size() == 256)
                        return {};
                    // Numbers above 127 may be negative in a char; they have to be read back as
                    // unsigned bytes.
                    number = char(indexed.palette.size());
                    indexed.palette.push_back(color);
                    numbers.insert(color, number);
                } else {
                    number = *known;
                }
            }
            *to++ = number;
        }
    }
    return indexed;
}

namespace {

// Colours that differ in the last three bits of a channel alone are one here.
struct Shade
{
    qint64 dots = 0;
    std::array<qint64, 3> sums{}; // of red, green and blue

    // Rounded to the nearest: a sum of 10 over 4 dots is (10 + 2) / 4 = 3. Needs at least one dot.
    int mean(size_t channel) const { return int((sums[channel] + dots / 2) / dots); }
};
using Shades = std::span<const Shade *>;

int shadeOf(QRgb color)
{
    // Five bits of each channel make a number from 0 to 32767, the index into the table of shades.
    return (qRed(color) >> 3) << 10 | (qGreen(color) >> 3) << 5 | qBlue(color) >> 3;
}

// Pages are mostly paper: what repeats is taken at once.
template <class Take> void forEachRun(const QImage &image, const Take &take)
{
    for (int y = 0; y < image.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(image.constScanLine(y)), *end = row + image.width();
        while (row < end) {
            const auto *from = row;
            while (++row < end && *row == *from)
                ;
            take(*from, row - from);
        }
    }
}

// The channel in which the shades lie furthest apart, and how far.
std::pair<int, size_t> widest(Shades shades)
{
    std::pair<int, size_t> answer{-1, 0};
    for (size_t channel = 0; channel < 3; ++channel) {
        const auto [least, most] = std::ranges::minmax(
            shades | std::views::transform([channel](const Shade *shade) { return shade->mean(channel); }));
        // Pairs compare the spread first, so on equal spreads the later channel wins.
        answer = std::max(answer, {most - least, channel});
    }
    return answer;
}

} // namespace

// Median cut: the group that is spread widest is divided where half of its dots lie on each side.
IndexedDots reducedColors(const QImage &source)
{
    if (auto indexed = withFewColors(source))
        return *std::move(indexed);
    const QImage image = source.convertToFormat(QImage::Format_RGB32);
    std::vector<Shade> all(1 << 15);
    forEachRun(image, [&all](QRgb color, qint64 length) {
        Shade &shade = all[size_t(shadeOf(color))];
        shade.dots += length;
        shade.sums[0] += length * qRed(color);
        shade.sums[1] += length * qGreen(color);
        shade.sums[2] += length * qBlue(color);
    });
    std::vector<const Shade *> used;
    for (const Shade &shade : all)
        if (shade.dots > 0)
            used.push_back(&shade);

    // The groups are neighbouring pieces of used and are sorted in place there, so used must
    // neither grow nor move while they live.
    std::vector<std::pair<std::pair<int, size_t>, Shades>> groups{{widest(used), used}};
    while (groups.size() < 256) {
        // A group of a single shade counts as -1. When such a group comes out on top, none can be
        // divided and the palette stays below 256.
        const auto group = std::ranges::max_element(
            groups, {}, [](const auto &each) { return each.second.size() > 1 ? each.first.first : -1; });
        const Shades shades = group->second;
        if (shades.size() < 2)
            break;
        // Equal means are ordered by their place in the table, so that the same picture gives the
        // same palette.
        std::ranges::sort(shades, {}, [channel = group->first.second](const Shade *shade) {
            return std::pair(shade->mean(channel), shade);
        });
        qint64 dots = 0, half = 0;
        for (const Shade *shade : shades)
            dots += shade->dots;
        size_t cut = 0;
        // Each side gets at least one shade. With 5, 3 and 2 dots the cut falls after the first,
        // since 2 * (5 + 3) is more than 10.
        while (cut + 1 < shades.size() && (cut == 0 || 2 * (half + shades[cut]->dots) <= dots))
            half += shades[cut++]->dots;
        *group = {widest(shades.first(cut)), shades.first(cut)};
        // This comes last, because growing the list may leave group pointing nowhere.
        groups.emplace_back(widest(shades.subspan(cut)), shades.subspan(cut));
    }

    IndexedDots indexed;
    std::vector<char> numbers(all.size());
    for (const auto &[spread, shades] : groups) {
        Shade together;
        for (const Shade *shade : shades) {
            // The place of a shade in the table is its shade number, by which the second pass
            // looks up the colour.
            numbers[size_t(shade - all.data())] = char(indexed.palette.size());
            together.dots += shade->dots;
            for (size_t channel = 0; channel < 3; ++channel)
                together.sums[channel] += shade->sums[channel];
        }
        indexed.palette.push_back(qRgb(together.mean(0), together.mean(1), together.mean(2)));
    }
    indexed.dots.resize(qsizetype(image.width()) * image.height());
    char *to = indexed.dots.data();
    forEachRun(image,
               [&](QRgb color, qsizetype length) { to = std::fill_n(to, length, numbers[size_t(shadeOf(color))]); });
    return indexed;
}
