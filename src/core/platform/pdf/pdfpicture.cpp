#include "pdf/pdfcontent.h"

#include "pdf/pdftext.h"
#include "pictures/jpegheader.h"
#include "pictures/palette.h"

#include <array>

namespace {

std::string sizeEntries(QSize size)
{
    PdfText text;
    text << "/Type/XObject/Subtype/Image/Width " << size.width() << "/Height " << size.height();
    text.bytes.pop_back();
    return text.bytes;
}

// A range of values, given for each colour component, that leaves what lies below.
std::string clearRange(int components, std::string_view range)
{
    std::string text = "/Mask[";
    for (int i = 0; i < components; ++i)
        text.append(range);
    return text + "]";
}

// Photographs pack far better as differences from their neighbours: each row takes the kind that leaves least.
std::string differences(const QImage &image)
{
    constexpr size_t Components = 3;
    const size_t rowBytes = size_t(image.width()) * Components;
    std::vector<uchar> above(rowBytes), row(rowBytes);
    std::array<std::string, 2> tries{std::string(rowBytes, 0), std::string(rowBytes, 0)};
    std::string result;
    result.reserve((rowBytes + 1) * size_t(image.height()));
    for (int y = 0; y < image.height(); ++y) {
        const auto *dots = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (size_t x = 0; x < size_t(image.width()); ++x) {
            row[x * Components] = uchar(qRed(dots[x]));
            row[x * Components + 1] = uchar(qGreen(dots[x]));
            row[x * Components + 2] = uchar(qBlue(dots[x]));
        }
        std::array<qint64, 2> sums{};
        for (size_t i = 0; i < rowBytes; ++i) {
            const int left = i < Components ? 0 : row[i - Components];
            tries[0][i] = char(row[i] - left);
            tries[1][i] = char(row[i] - above[i]);
            for (size_t kind = 0; kind < 2; ++kind)
                sums[kind] += std::abs(int(static_cast<signed char>(tries[kind][i])));
        }
        const size_t best = sums[1] < sums[0] ? 1 : 0;
        result.push_back(char(best + 1));
        result += tries[best];
        std::swap(above, row);
    }
    return result;
}

std::string plainBytes(const QImage &image)
{
    std::string bytes;
    bytes.reserve(size_t(image.width()) * size_t(image.height()) * 3);
    for (int y = 0; y < image.height(); ++y) {
        const auto *dots = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (int x = 0; x < image.width(); ++x)
            for (const int part : {qRed(dots[x]), qGreen(dots[x]), qBlue(dots[x])})
                bytes.push_back(char(part));
    }
    return bytes;
}

} // namespace

void PdfPicture::pack(const PdfPacker &packer)
{
    std::call_once(packed, [&] {
        const Picture source = std::exchange(this->source, {}); // its pixels go as soon as they are packed
        if (source.isNull())
            return;
        const QByteArray jpeg = source.jpeg();
        const auto header = JpegHeader::read(jpeg);
        entries = sizeEntries(header ? (*header).size : source.size());
        if (!jpeg.isEmpty()) {
            const int components = header ? (*header).components : 3;
            const bool isInk = components == 4, inverted = header && (*header).inverted;
            entries += isInk             ? "/ColorSpace/DeviceCMYK"
                       : components == 1 ? "/ColorSpace/DeviceGray"
                                         : "/ColorSpace/DeviceRGB";
            entries += "/BitsPerComponent 8/Filter/DCTDecode";
            if (inverted)
                entries += "/Decode[1 0 1 0 1 0 1 0]";
            // What was white is only nearly so after such packing.
            if (whiteIsClear)
                entries += clearRange(components, isInk && !inverted ? "0 5 " : "250 255 ");
            data = jpeg.toStdString();
            return;
        }
        const QImage &image = source.image();
        std::string bytes;
        if (source.isMonochrome()) {
            for (int y = 0; y < image.height(); ++y)
                bytes.append(reinterpret_cast<const char *>(image.constScanLine(y)), size_t(image.width() + 7) / 8);
            entries += whiteIsClear ? "/ImageMask true" : "/ColorSpace/DeviceGray";
            entries += "/BitsPerComponent 1";
        } else if (const auto indexed = withFewColors(image)) {
            QByteArray colors;
            for (const QRgb color : indexed->palette)
                for (const int part : {qRed(color), qGreen(color), qBlue(color)})
                    colors.append(char(part));
            PdfText space, text;
            space << "[/Indexed/DeviceRGB " << int(indexed->palette.size()) - 1 << '<' << colors.toHex().toStdString()
                  << ">]";
            palette = std::move(space.bytes);
            text << "/BitsPerComponent 8";
            const auto white = std::ranges::find(indexed->palette, qRgb(255, 255, 255));
            if (whiteIsClear && white != indexed->palette.end()) {
                const int number = int(white - indexed->palette.begin());
                text << "/Mask[" << number << number << ']';
            }
            entries += text.bytes;
            bytes = indexed->dots.toStdString();
        } else {
            entries += "/ColorSpace/DeviceRGB/BitsPerComponent 8";
            if (whiteIsClear)
                entries += clearRange(3, "255 255 ");
            if (packer.filter().empty()) {
                bytes = plainBytes(image);
            } else {
                PdfText text;
                text << "/DecodeParms<</Predictor 15/Colors 3/Columns " << image.width() << ">>";
                entries += text.bytes;
                bytes = differences(image);
            }
        }
        entries += packer.filter();
        data = packer.pack(bytes);
    });
}

void PdfPicture::release()
{
    entries = {};
    palette = {};
    data = {};
}
