/*
 * Gathers a page's dots until they are sent as raster. Two one-bit images work together: drawn
 * marks each dot that was painted, ink those of them that are black, so painted white differs from
 * bare paper. draw and put add to both, and send prints the white dots that lie on earlier output,
 * then the black ones, and clears the images. The rectangles used and withWhite must enclose all
 * such dots, because sending and clearing look nowhere else.
 */
#include "pclgathered.h"

#include "platform/onebit.h"
#include "platform/rounding.h"

#include <cstring>
#include <numeric>

namespace {

// The bytes of a row that an area has bits in, and which bits. Those outside it are left out of the first and last.
template <class Work> void eachByte(const QRect &box, Work &&work)
{
    // Dots 3 to 12 give byte 0 with 0x1F and byte 1 with 0xF8. The area must not be empty.
    const int first = box.left() >> 3, last = box.right() >> 3;
    const uchar firstBits = uchar(0xFF >> (box.left() & 7)), lastBits = uchar(0xFF << (7 - (box.right() & 7)));
    if (first == last)
        return work(first, uchar(firstBits & lastBits));
    work(first, firstBits);
    for (int at = first + 1; at < last; ++at)
        work(at, uchar(0xFF));
    work(last, lastBits);
}

// Eight dots of a byte each become eight bits.
uchar packed(const uchar *dots)
{
    quint64 eight;
    std::memcpy(&eight, dots, 8);
    // The top bit of each dot counts, so 128 and above is ink. The multiplication collects these
    // bits in the highest byte, the first dot leftmost on a little-endian machine: 255 followed by
    // seven zeros gives 0x80.
    return uchar(((eight >> 7 & 0x0101010101010101) * 0x8040201008040201) >> 56);
}

} // namespace

PclCanvas::Gathered::Gathered(int dpi)
    : dpi(dpi), patternStep(std::lcm(8, qMax(2, int(scaleHalfEven(8, dpi, 96))))) // hatches have this distance
{
}

void PclCanvas::Gathered::startPage(QSize size)
{
    // Images of the same size are not wiped here, as send leaves them clear. A page must therefore
    // be sent before the next one starts.
    if (size != ink.size()) {
        ink = blankDots(size);
        drawn = blankDots(size);
        white = {};
    }
    used = withWhite = {};
}

bool PclCanvas::Gathered::covers(const QRect &box) const
{
    const QRect part = box & used;
    if (part.isEmpty())
        return false;
    uchar any = 0;
    // Looks at painted dots, white ones included, so rectangles that merely overlap do not force a
    // send.
    for (int y = part.top(); y <= part.bottom() && !any; ++y) {
        const uchar *row = drawn.constScanLine(y);
        eachByte(part, [&](int at, uchar bits) { any |= row[at] & bits; });
    }
    return any != 0;
}

bool PclCanvas::Gathered::isDark(const QRect &box) const
{
    return ::isDark(ink, box);
}

void PclCanvas::Gathered::draw(const QRect &box, int shade, const std::function<void(Shapes &, QPoint corner)> &work)
{
    const QRect part = box & ink.rect();
    if (part.isEmpty())
        return;
    // Starting at a multiple of the step keeps the hatches of separate shapes in line and the
    // corner on a whole byte. At 600 dpi the step is lcm(8, 50) = 200, so a left edge of 450
    // starts at 400.
    const QPoint corner(part.left() / patternStep * patternStep, part.top() / patternStep * patternStep);
    const int width = (part.right() - corner.x()) / 8 * 8 + 8, height = part.bottom() - corner.y() + 1;
    scratch.assign(size_t(width) * size_t(height), 0);
    QImage area(scratch.data(), width, height, width, QImage::Format_Alpha8);
    Shapes canvas(area, dpi);
    work(canvas, corner);
    const std::array<uchar, 8> &pattern = halftoneRows(shade);
    for (int y = part.top(); y <= part.bottom(); ++y) {
        // Shifted back by the corner, so that it can be indexed with the page's own columns.
        const uchar *source = &scratch[size_t(y - corner.y()) * size_t(width)] - corner.x();
        const uchar dots = pattern[size_t(y & 7)];
        uchar *inked = ink.scanLine(y), *covered = drawn.scanLine(y);
        eachByte(part, [&](int at, uchar bits) {
            bits &= packed(source + at * 8);
            covered[at] |= bits;
            // Painted dots take the pattern's bit, be it black or white, and the others keep
            // theirs. The pattern follows the page's rows, not the shape's, so areas that touch
            // join without a seam.
            inked[at] = uchar((inked[at] & ~bits) | (bits & dots));
        });
    }
    used |= part;
    if (shade != BlackShade)
        withWhite |= part;
}

void PclCanvas::Gathered::put(QPoint at, const QImage &dots, const QRect &part, Over over)
{
    const QRect box = part.translated(at) & ink.rect();
    for (int y = box.top(); y <= box.bottom(); ++y) {
        const uchar *row = dots.constScanLine(y - at.y());
        uchar *inked = ink.scanLine(y), *covered = drawn.scanLine(y);
        const int last = int(dots.bytesPerLine()) - 1;
        eachByte(box, [&](int column, uchar bits) {
            const int from =
                column * 8 - at.x(); // the byte's first dot; outside the picture only where no bit is asked
            // Two neighbouring bytes are shifted together, as a picture may start at any dot. With
            // a left edge of 5, column 1 starts at dot 3 and takes five bits of byte 0 and three
            // of byte 1.
            const int byte = from >> 3, rest = from & 7;
            const uchar left = byte >= 0 && byte <= last ? row[byte] : uchar(0);
            const uchar right = byte + 1 >= 0 && byte + 1 <= last ? row[byte + 1] : uchar(0);
            const uchar taken = uchar((left << rest | right >> (8 - rest)) & bits);
            // All replaces every dot of the area, white ones too. Ink and White change only the
            // picture's black dots.
            const uchar changed = over == All ? bits : taken;
            covered[column] |= changed;
            inked[column] = uchar((inked[column] & ~changed) | (over == White ? 0 : taken));
        });
    }
    used |= box;
    if (over != Ink)
        withWhite |= box;
}

// White dots that lie on something, printed white.
void PclCanvas::Gathered::sendWhite(PclStream &to, const QImage *ground, std::span<const QRect> sent)
{
    const auto take = [&](const QRect &box, const QImage *under) {
        if (box.isEmpty())
            return;
        if (white.isNull())
            white = blankDots(ink.size());
        for (int y = box.top(); y <= box.bottom(); ++y) {
            const uchar *inked = ink.constScanLine(y), *covered = drawn.constScanLine(y),
                        *below = under ? under->constScanLine(y) : nullptr;
            uchar *row = white.scanLine(y);
            eachByte(box, [&](int at, uchar bits) {
                // Over the mask only its black dots need white. What was sent is known only as
                // rectangles, so there each painted white dot is taken.
                row[at] |= uchar(covered[at] & ~inked[at] & bits & (below ? below[at] : 0xFF));
            });
        }
    };
    if (ground)
        take(withWhite & ground->rect(), ground);
    for (const QRect &box : sent)
        take(withWhite & box, nullptr);
    if (white.isNull())
        return;
    // A stream of its own shows whether there is anything to print. If not, the commands that
    // switch to white and back are left out.
    PclStream over;
    over.isFine = to.isFine;
    over.raster(white, withWhite);
    if (!over.bytes.isEmpty())
        to.put("\033*v1o1T").put(over.bytes).put("\033*v0o0T");
    clear(white, withWhite);
}

void PclCanvas::Gathered::clear(QImage &image, const QRect &place)
{
    const int first = place.left() >> 3, last = place.right() >> 3;
    // Whole bytes are cleared, up to seven dots beyond the area on either side. Nothing is lost,
    // since no set dots lie outside it.
    for (int y = place.top(); y <= place.bottom(); ++y)
        std::memset(image.scanLine(y) + first, 0, size_t(last - first + 1));
}

void PclCanvas::Gathered::send(PclStream &to, const QImage *ground, std::span<const QRect> sent)
{
    if (used.isEmpty())
        return;
    // White has to go before the clearing below, because it is worked out from ink and drawn.
    if (!withWhite.isEmpty())
        sendWhite(to, ground, sent);
    to.raster(ink, used);
    clear(ink, used);
    clear(drawn, used);
    used = withWhite = {};
}
