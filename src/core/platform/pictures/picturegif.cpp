/*
 * Writes a picture as a GIF into memory with giflib. The dots are first brought to at most 256
 * numbered colours; then the screen with its colour table, the picture's frame and its lines go
 * out in that order, through a callback that appends to the result. After a failure no further
 * line is written, but the table and the file are still released.
 */
#include "platform/picture.h"

#include "pictures/palette.h"

#include <gif_lib.h>

#include <bit>

Result<QByteArray> gifBytes(const QImage &image)
{
    const auto failed = [](int code) {
        const char *why = GifErrorString(code);
        return Error{QStringLiteral("A imagem GIF não pode ser gravada: %1").arg(QLatin1String(why ? why : "?"))};
    };
    if (image.isNull() || image.width() > 0xFFFF || image.height() > 0xFFFF)
        return Error{QStringLiteral("A imagem é grande demais para o formato GIF")};
    IndexedDots indexed = reducedColors(image);
    // The format's colour tables hold a power of two: 5 colours become 8, a single one becomes 2,
    // and no dot uses the added entries.
    const int colors = int(std::bit_ceil(std::max<size_t>(indexed.palette.size(), 2)));
    indexed.palette.resize(size_t(colors));
    std::vector<GifColorType> entries;
    for (const QRgb color : indexed.palette)
        entries.push_back({GifByteType(qRed(color)), GifByteType(qGreen(color)), GifByteType(qBlue(color))});

    QByteArray result;
    int error = 0;
    const auto append = [](GifFileType *file, const GifByteType *bytes, int count) {
        static_cast<QByteArray *>(file->UserData)->append(reinterpret_cast<const char *>(bytes), count);
        return count;
    };
    GifFileType *file = EGifOpen(&result, append, &error);
    if (!file)
        return failed(error);
    ColorMapObject *map = GifMakeMapObject(colors, entries.data());
    const int width = image.width(), height = image.height();
    bool written = map && EGifPutScreenDesc(file, width, height, map->BitsPerPixel, 0, map) == GIF_OK &&
                   EGifPutImageDesc(file, 0, 0, width, height, false, nullptr) == GIF_OK;
    for (int y = 0; written && y < height; ++y)
        written = EGifPutLine(file, reinterpret_cast<GifPixelType *>(indexed.dots.data()) + qsizetype(y) * width,
                              width) == GIF_OK;
    // Taken now, since closing frees file.
    error = file->Error;
    GifFreeMapObject(map);
    int closing = 0;
    // Closing writes the end of the GIF, so result is complete only after it. An error from before
    // takes precedence over one from closing.
    if (EGifCloseFile(file, &closing) != GIF_OK && written)
        return failed(closing);
    return written ? Result<QByteArray>(result) : failed(error);
}
