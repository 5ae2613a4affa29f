/*
 * Turns colours into black dot patterns for pictures of one bit a dot, and counts the black dots
 * of such a picture. A colour becomes a shade number, and the number picks a brush or the eight
 * rows of its pattern. The two questions about ink share one counter, which reads whole bytes and
 * stops after the row that settles the answer.
 */
#include "platform/onebit.h"

#include <QPainter>

#include <bit>

int shadeOf(QRgb color)
{
    // Only pure white gives WhiteShade. A near white such as grey 250 would reach (250 + 16) / 32
    // = 8 and is held one below, so that it still leaves some dots.
    return (color & RGB_MASK) == RGB_MASK ? WhiteShade : qMin((qGray(color) + 16) / 32, WhiteShade - 1);
}

int lineShadeOf(Color color, int width)
{
    const int shade = shadeOf(toRgb(color));
    return width >= 8 || shade == WhiteShade ? shade : BlackShade;
}

QBrush halftone(QRgb color)
{
    static constexpr Qt::BrushStyle Shades[] = {Qt::SolidPattern,  Qt::Dense1Pattern, Qt::Dense2Pattern,
                                                Qt::Dense3Pattern, Qt::Dense4Pattern, Qt::Dense5Pattern,
                                                Qt::Dense6Pattern, Qt::Dense7Pattern, Qt::NoBrush};
    return {Qt::black, Shades[shadeOf(color)]};
}

const std::array<uchar, 8> &halftoneRows(int shade)
{
    static const auto patterns = [] {
        std::array<std::array<uchar, 8>, 9> all{};
        for (size_t each = 0; each < all.size(); ++each) {
            QImage tile(8, 8, QImage::Format_Mono);
            tile.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
            tile.fill(0);
            // The last step would be 8 * 32 = 256; capped at 255 it is pure white.
            const int gray = qMin(255, int(each) * 32);
            QPainter(&tile).fillRect(tile.rect(), halftone(qRgb(gray, gray, gray)));
            for (int y = 0; y < 8; ++y)
                all[each][size_t(y)] = tile.constScanLine(y)[0];
        }
        return all;
    }();
    return patterns[size_t(shade)];
}

// The black dots of a part, up to a number that is enough.
static qint64 inkIn(const QImage &picture, const QRect &box, qint64 enough)
{
    if (box.isEmpty() || picture.format() != QImage::Format_Mono)
        return 0;
    const uchar white = qGray(picture.color(1)) > qGray(picture.color(0)) ? 0xFF : 0;
    const int firstByte = box.left() >> 3, lastByte = box.right() >> 3;
    // A box from 3 to 12 keeps 0x1F of its first byte and 0xF8 of its last; where both are the
    // same byte, both masks apply.
    const uchar firstBits = uchar(0xFF >> (box.left() & 7)), lastBits = uchar(0xFF << (7 - (box.right() & 7)));
    qint64 dots = 0;
    for (int y = box.top(); y <= box.bottom() && dots < enough; ++y) {
        const uchar *row = picture.constScanLine(y);
        for (int at = firstByte; at <= lastByte; ++at) {
            uchar bits = row[at] ^ white;
            if (at == firstByte)
                bits &= firstBits;
            if (at == lastByte)
                bits &= lastBits;
            dots += std::popcount(bits);
        }
    }
    return dots;
}

bool isDark(const QImage &picture, const QRect &part)
{
    const QRect box = part & picture.rect();
    // One more than half: 33 of 64 dots. An empty part needs 1, has 0 and is not dark.
    const qint64 most = qint64(box.width()) * box.height() / 2 + 1;
    return inkIn(picture, box, most) >= most;
}

bool hasInk(const QImage &picture, const QRect &part)
{
    return inkIn(picture, part & picture.rect(), 1) > 0;
}
