#include "pictures/picturepart.h"

#include "pictures/picturecheck.h"

#include <QBuffer>
#include <QImageReader>

#include <algorithm>
#include <cstring>

namespace {

QImage readOver(const QByteArray &bytes, const char *format, int before)
{
    constexpr qint64 MostDots = 50'000'000; // a large sheet at 600 dpi; a damaged header may claim any size
    QBuffer buffer;
    buffer.setData(bytes);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer, format);
    const QSize size = reader.size();
    if (qint64(size.width()) * size.height() > MostDots)
        return {};
    QImage image(size, reader.imageFormat()); // null for a GIF that was cut off
    if (!image.isNull())
        std::memset(image.bits(), before, size_t(image.sizeInBytes()));
    (void)reader.read(&image); // the lines before an error are there
    return image;
}

} // namespace

// It is read twice, with other bytes behind its end and in the memory: what differs came from there. Of a GIF, for
// which the library has its own memory, the lines are counted.
QImage readablePart(const QByteArray &bytes, const char *format)
{
    constexpr int MostRows = 16;                // of a JPEG, that are stored together
    const bool isBmp = !qstrcmp(format, "bmp"); // whose lines stand alone, from bottom to top
    const bool isGif = !qstrcmp(format, "gif");
    const qsizetype behind = isBmp || isGif ? 0 : 20000;
    const QImage one = readOver(bytes + QByteArray(behind, '\0'), format, 0);
    const QImage other = isGif ? one : readOver(bytes + QByteArray(behind, '\x55'), format, 1);
    const int lines = isGif ? qMin(linesOfGif(bytes), one.height()) : one.height();
    if (one.isNull() || one.size() != other.size() || one.format() != other.format())
        return {};
    QImage part(one.size(), QImage::Format_RGB32);
    part.fill(Qt::white);
    const QImage dots = one.convertToFormat(QImage::Format_RGB32);
    const qsizetype used = (qsizetype(one.width()) * one.depth() + 7) / 8;
    qsizetype whole = one.width();
    int damaged = one.height(); // the first line that is
    for (int y = 0; y < lines && y < damaged + MostRows; ++y) {
        const uchar *const line = one.constScanLine(y);
        const qsizetype same = std::mismatch(line, line + used, other.constScanLine(y)).first - line;
        const qsizetype there = same == used ? one.width() : same * 8 / one.depth();
        whole = isBmp ? there : qMin(whole, there);
        if (whole < one.width() && !isBmp)
            damaged = qMin(damaged, y);
        std::memcpy(part.scanLine(y), dots.constScanLine(y), size_t(whole) * sizeof(QRgb));
    }
    return part;
}
