#include "palette.h"

#include <QHash>

#include <gif_lib.h>

#include <array>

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

IndexedDots reducedColors(const QImage &source)
{
    if (auto indexed = withFewColors(source))
        return *std::move(indexed);
    const QImage image = source.convertToFormat(QImage::Format_RGB888);
    const qsizetype count = qsizetype(image.width()) * image.height();
    std::array<QByteArray, 3> planes;
    for (QByteArray &plane : planes)
        plane.resize(count);
    qsizetype at = 0;
    for (int y = 0; y < image.height(); ++y) {
        const uchar *row = image.constScanLine(y);
        for (int x = 0; x < image.width(); ++x, ++at)
            for (size_t c = 0; c < 3; ++c)
                planes[c].data()[at] = char(row[3 * x + int(c)]);
    }
    const auto bytes = [](QByteArray &array) { return reinterpret_cast<GifByteType *>(array.data()); };
    std::array<GifColorType, 256> colors{};
    int size = 256;
    IndexedDots indexed;
    indexed.dots.resize(count);
    GifQuantizeBuffer(unsigned(image.width()), unsigned(image.height()), &size, bytes(planes[0]), bytes(planes[1]),
                      bytes(planes[2]), bytes(indexed.dots), colors.data());
    for (const GifColorType &color : colors)
        indexed.palette.push_back(qRgb(color.Red, color.Green, color.Blue));
    return indexed;
}
