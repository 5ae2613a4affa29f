/*
 * Reads pictures from bytes, brings their dots to one of two uniform formats, and writes them
 * again. Bytes are told apart by their start and checked for completeness; most are decoded at
 * once, but a JPEG is kept as bytes and decoded for good when its dots are first asked for.
 * Picture is a handle to shared contents; decoded dots, hash, turned copies and the last scaled
 * image are filled in later under a once flag or a lock. A null picture has no contents, so the
 * methods look for them first.
 */
#include "platform/picture.h"

#include "pictures/jpegheader.h"
#include "pictures/picturecheck.h"
#include "pictures/picturepart.h"
#include "pictures/picturewmf.h"

#include "platform/files.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QFileInfo>
#include <QHash>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>
#include <QTransform>

#include <array>
#include <mutex>

namespace {

constexpr QRgb WhiteDot = 0xFFFFFFFF, BlackDot = 0xFF000000;

bool isBlackAndWhite(const QImage &image)
{
    if (image.depth() != 1)
        return false;
    const QList<QRgb> colors = image.colorTable();
    return std::ranges::all_of(colors, [](QRgb color) { return color == WhiteDot || color == BlackDot; });
}

// Gives RGB32, or Mono with black as 0 and white as 1, so that two-toned pictures can be compared
// whichever way their source numbered the colours. Transparent parts show white paper.
QImage normalized(const QImage &image)
{
    if (image.isNull())
        return {};
    if (isBlackAndWhite(image)) {
        QImage bits = image.convertToFormat(QImage::Format_Mono);
        // Exchanging the colour table alone would make a negative, so the bits are turned with it.
        // Where both colours are the same, every bit is set to that colour's new number.
        if (bits.color(0) == WhiteDot && bits.color(1) == BlackDot)
            bits.invertPixels();
        else if (bits.color(0) == bits.color(1))
            bits.fill(bits.color(0) == WhiteDot ? 1 : 0);
        bits.setColorTable({BlackDot, WhiteDot});
        // What follows a row's last dot in its byte counts when pictures are compared and packed.
        if (const int rest = bits.width() % 8)
            for (int y = 0; y < bits.height(); ++y)
                bits.scanLine(y)[bits.width() / 8] |= uchar(0xFF >> rest);
        return bits;
    }
    if (!image.hasAlphaChannel())
        return image.convertToFormat(QImage::Format_RGB32);
    QImage opaque(image.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    QPainter(&opaque).drawImage(QRect(QPoint(), opaque.size()), image);
    return opaque;
}

// The same picture in one or eight bits a dot where its colours allow it.
QImage withFewestBits(const QImage &image)
{
    if (image.format() != QImage::Format_RGB32)
        return image;
    QHash<QRgb, uchar> places;
    QList<QRgb> colors;
    QImage small(image.size(), QImage::Format_Indexed8);
    for (int y = 0; y < image.height(); ++y) {
        const QRgb *const from = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        uchar *const to = small.scanLine(y);
        for (int x = 0; x < image.width(); ++x) {
            if (x > 0 && from[x] == from[x - 1]) {
                to[x] = to[x - 1];
                continue;
            }
            const QRgb color = from[x] | 0xFF000000;
            auto place = places.constFind(color);
            if (place == places.cend()) {
                // A 257th colour has no number left in a byte, so the picture stays as it is.
                if (colors.size() == 256)
                    return image;
                place = places.insert(color, uchar(colors.size()));
                colors += color;
            }
            to[x] = *place;
        }
    }
    small.setColorTable(colors);
    const bool isTwoToned =
        std::ranges::all_of(colors, [](QRgb color) { return color == WhiteDot || color == BlackDot; });
    return isTwoToned ? image.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither) : small;
}

struct Kind
{
    QByteArrayView start;
    const char *format;
};
constexpr Kind Kinds[] = {{"BM", "bmp"}, {"GIF8", "gif"}, {"\xFF\xD8", "jpeg"}, {"\x89PNG", "png"}};

Result<QImage> decode(const QByteArray &bytes, const char *format)
{
    // A page scanned at 1200 dpi is larger than what the library reads by default.
    static std::once_flag once;
    std::call_once(once, [] { QImageReader::setAllocationLimit(1024); });
    QBuffer buffer;
    buffer.setData(bytes);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer, format);
    // The dots come out upright, so width and height may be exchanged against the header; Content
    // allows for that in its size.
    reader.setAutoTransform(true);
    QImage image;
    if (!reader.read(&image))
        return Error{QStringLiteral("A imagem está danificada")};
    return normalized(image);
}

QImageIOHandler::Transformations turnOf(const QByteArray &jpeg)
{
    QBuffer buffer;
    buffer.setData(jpeg);
    return QImageReader(&buffer, "jpeg").transformation();
}

// With its end mark, which some programs leave out.
Result<QByteArray> wholeJpeg(const QByteArray &bytes, const JpegHeader &header)
{
    constexpr qint64 MostDotsOfByte = 8 * 64; // a block of 64 dots takes a bit
    const QByteArray endMark("\xFF\xD9");
    // 1000 bytes can hold at most 512000 dots; a larger claim is refused before decoding makes
    // room for it.
    if (qint64(header.size.width()) * header.size.height() > MostDotsOfByte * bytes.size())
        return incompletePicture();
    // An end mark ahead of header.end does not close the picture's own data, so only one from
    // there on counts.
    if (bytes.lastIndexOf(endMark) >= header.end)
        return bytes;
    // Where dots are missing, they come from whatever follows.
    const auto alone = decode(bytes + endMark, "jpeg");
    const auto followed = decode(bytes + QByteArray(1024, '\x55') + endMark, "jpeg");
    if (!alone || !followed || *alone != *followed)
        return incompletePicture();
    return bytes + endMark;
}

Error cannotWrite(const QImageWriter &writer)
{
    return Error{QStringLiteral("A imagem não pode ser gravada: %1").arg(writer.errorString())};
}

} // namespace

struct Picture::Content
{
    // size is declared before pixels, so it is read from the argument before that is moved away.
    explicit Content(QImage pixels, bool isPhoto = false)
        : size(pixels.size()), isPhoto(isPhoto), pixels(std::move(pixels))
    {
    }
    // turn is declared before size, which needs it: a header of 3000 by 2000 with a quarter turn
    // gives 2000 by 3000, as decode will.
    Content(const QByteArray &jpeg, QSize dots)
        : jpeg(jpeg), turn(turnOf(jpeg)),
          size(turn & QImageIOHandler::TransformationRotate90 ? dots.transposed() : dots), isPhoto(true)
    {
    }

    // Contents made from dots have them already. When several threads ask for those of a JPEG, one
    // decodes and the others wait. If decoding fails or gives another size than expected, a single
    // white dot stands in, so the image may differ from size.
    const QImage &image() const
    {
        std::call_once(decoded, [this] {
            if (jpeg.isEmpty())
                return;
            if (auto image = decode(jpeg, "jpeg"); image && (*image).size() == size) {
                pixels = *image;
                return;
            }
            pixels = QImage(1, 1, QImage::Format_RGB32); // its size may be a claim alone
            pixels.fill(Qt::white);
        });
        return pixels;
    }

    const QByteArray &fingerprint() const
    {
        std::call_once(hashed, [this] {
            QCryptographicHash hash(QCryptographicHash::Blake2b_160);
            if (!jpeg.isEmpty()) {
                hash.addData(jpeg);
            } else {
                // Without these numbers, 16 by 1 and 8 by 2 dots of one bit would hash alike when
                // their bytes are equal.
                const int header[] = {size.width(), size.height(), pixels.depth()};
                hash.addData({reinterpret_cast<const char *>(header), sizeof header});
                // Rows are padded in memory, and the padding is left out: 10 dots of one bit count
                // (10 + 7) / 8 = 2 bytes.
                const qsizetype used = (qsizetype(size.width()) * pixels.depth() + 7) / 8;
                for (int y = 0; y < size.height(); ++y)
                    hash.addData({reinterpret_cast<const char *>(pixels.constScanLine(y)), used});
            }
            print = hash.result();
        });
        return print;
    }

    // A page that is printed upside down asks for it again with every document.
    const std::shared_ptr<const Content> &turned(int quarters) const
    {
        // quarters must be 1 to 3, for the three places. Each turn is made once and keeps isPhoto,
        // by which stored chooses its format.
        Turn &turn = turns[size_t(quarters - 1)];
        std::call_once(turn.made, [&] {
            turn.content = std::make_shared<const Content>(
                normalized(image().transformed(QTransform().rotate(90 * quarters))), isPhoto);
        });
        return turn.content;
    }

    // A screen shows it again and again at one size.
    QImage scaled(QSize wanted) const
    {
        // An image of 1000 by 1000 is kept; one of 1200 by 1000 is made anew each time and leaves
        // the kept one in place.
        constexpr int MostKept = 1 << 20; // dots
        {
            const std::lock_guard lock(scaling);
            if (shown.size() == wanted)
                return shown;
        }
        // Made outside the lock, so that others need not wait for it. Two threads may then make
        // the same image, and the later one is kept.
        const QImage made = image()
                                .convertToFormat(QImage::Format_RGB32)
                                .scaled(wanted, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        if (qint64(wanted.width()) * wanted.height() <= MostKept) {
            const std::lock_guard lock(scaling);
            shown = made;
        }
        return made;
    }

    const QByteArray jpeg;
    const QImageIOHandler::Transformations turn;
    const QSize size;
    const bool isPhoto; // a JPEG, or one that was turned
    bool isDamaged = false;

private:
    struct Turn
    {
        std::once_flag made;
        std::shared_ptr<const Content> content;
    };
    // Const methods fill these: decoded guards pixels, hashed guards print, and scaling guards
    // shown.
    mutable std::once_flag decoded, hashed;
    mutable QImage pixels;
    mutable QByteArray print;
    mutable std::array<Turn, 3> turns;
    mutable std::mutex scaling;
    mutable QImage shown;
};

Picture::Picture(const QImage &image)
{
    if (!image.isNull())
        content = std::make_shared<const Content>(normalized(image));
}

Result<Picture> Picture::fromBytes(const QByteArray &bytes)
{
    if (isMetafile(bytes)) {
        const auto drawn = metafileImage(bytes);
        // Of the fewest bits only a one-bit result outlasts the constructor, where normalized
        // brings eight bits back to RGB32.
        return drawn ? Result<Picture>(Picture(withFewestBits(*drawn))) : drawn.error();
    }
    const auto kind = std::ranges::find_if(Kinds, [&](const Kind &kind) { return bytes.startsWith(kind.start); });
    if (kind == std::end(Kinds))
        return Error{QStringLiteral("O formato da imagem não é conhecido; use BMP, GIF, JPEG, PNG ou WMF")};
    Picture picture;
    // The header is read here, and the dots only where the end mark is missing. Other broken data
    // show up later, in image().
    if (!qstrcmp(kind->format, "jpeg")) {
        const auto header = JpegHeader::read(bytes);
        if (!header)
            return header.error();
        const auto whole = wholeJpeg(bytes, *header);
        if (!whole)
            return whole.error();
        picture.content = std::make_shared<const Content>(*whole, (*header).size);
        return picture;
    }
    if (auto whole = checkWhole(bytes, kind->format); !whole)
        return whole.error();
    // Without the filling bytes of a last line the library leaves it out.
    const QByteArray filling(qstrcmp(kind->format, "bmp") ? 0 : 3, '\0');
    // qstrcmp gives 0 for equal names, so only a BMP gets the 3 bytes. Its lines are rounded up to
    // four bytes, and checkWhole accepts a file whose last line lacks that rounding.
    auto image = decode(bytes + filling, kind->format);
    if (!image)
        return image.error();
    picture.content = std::make_shared<const Content>(*std::move(image));
    return picture;
}

// The part is kept as dots even when it came from a JPEG, so jpeg() is empty and stored writes a
// bitmap. With nothing readable the picture is null, which isDamaged reports as damaged too.
Picture Picture::fromDamaged(const QByteArray &bytes)
{
    Picture picture;
    const auto kind = std::ranges::find_if(Kinds, [&](const Kind &kind) { return bytes.startsWith(kind.start); });
    const QImage part = kind == std::end(Kinds) ? QImage() : readablePart(bytes, kind->format);
    if (part.isNull())
        return picture;
    const auto content = std::make_shared<Content>(normalized(withFewestBits(part)));
    content->isDamaged = true;
    picture.content = content;
    return picture;
}

Result<Picture> Picture::fromFile(const QString &path)
{
    const auto bytes = readFile(path);
    if (!bytes)
        return bytes.error();
    return fromBytes(*bytes);
}

Result<Picture> Picture::chosen(const QString &path, bool metafiles)
{
    static const QStringList accepted{QStringLiteral("BMP"), QStringLiteral("GIF"), QStringLiteral("JPG"),
                                      QStringLiteral("JPEG"), QStringLiteral("WMF")};
    const qsizetype kind = accepted.indexOf(QFileInfo(path).suffix().toUpper());
    // WMF stands last, at 4, so 4 + 1 < 5 fails and leaves it out unless metafiles are wanted.
    // Comparing the sizes forces the decoding and finds the white dot that stands in for a broken
    // JPEG.
    if (kind >= 0 && (metafiles || kind + 1 < accepted.size()))
        if (auto picture = fromFile(path); picture && picture->image().size() == picture->size())
            return picture;
    return Error{QStringLiteral("Arquivo de imagem não aceito")};
}

// A JPEG goes out as it is held, without another loss. A turned photo is written as a new JPEG,
// and other dots as a bitmap of the fewest bits.
Result<QByteArray> Picture::stored() const
{
    if (!jpeg().isEmpty())
        return jpeg();
    if (!content || !content->isPhoto)
        return bmpBytes(withFewestBits(image()));
    // As a bitmap a turned photo would take ten times the room, and so would every project with it.
    QBuffer buffer;
    QImageWriter writer(&buffer, "jpeg");
    writer.setQuality(95);
    if (!writer.write(image()))
        return cannotWrite(writer);
    return buffer.data();
}

bool Picture::isDamaged() const
{
    return !content || content->isDamaged;
}

QSize Picture::size() const
{
    return content ? content->size : QSize();
}

const QImage &Picture::image() const
{
    static const QImage none;
    return content ? content->image() : none;
}

QImage Picture::scaled(QSize size) const
{
    return content ? content->scaled(size) : QImage();
}

// The dots in these bytes are not turned yet: whoever passes them on needs jpegTurn as well, while
// size is already that of the turned picture.
QByteArray Picture::jpeg() const
{
    return content ? content->jpeg : QByteArray();
}

int Picture::jpegTurn() const
{
    return content ? content->turn.toInt() : 0;
}

bool Picture::isMonochrome() const
{
    return content && content->jpeg.isEmpty() && content->image().depth() == 1;
}

QByteArray Picture::fingerprint() const
{
    return content ? content->fingerprint() : QByteArray();
}

Picture Picture::turned(int degrees) const
{
    // -90 gives -1 and then 3 quarters; 450 gives 5 and then 1. What is short of a quarter is
    // dropped, so 135 counts as 90.
    const int quarters = ((degrees / 90 % 4) + 4) % 4;
    if (quarters == 0 || isNull())
        return *this;
    Picture picture;
    picture.content = content->turned(quarters);
    return picture;
}

Result<QByteArray> bmpBytes(const QImage &image, int dpi)
{
    QImage dots = image;
    // 300 dpi are 3000000 / 254 = 11811 dots a metre; the LL keeps the product from overflowing an
    // int.
    const int perMeter = int(dpi * 10000LL / 254);
    dots.setDotsPerMeterX(perMeter);
    dots.setDotsPerMeterY(perMeter);
    QBuffer buffer;
    QImageWriter writer(&buffer, "bmp");
    if (!writer.write(dots))
        return cannotWrite(writer);
    return buffer.data();
}
