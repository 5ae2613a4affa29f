/*
 * Judges from the raw bytes whether a BMP, GIF or PNG can hold the dots its header claims, before
 * a library makes room for them. checkWhole picks the test by the format's name. Two things count:
 * whether the claimed size is possible for the length of the file, and whether the data reach the
 * last dot; a PNG meets only the first. For a GIF that breaks off, the codes are followed to count
 * the dots, and the number of full lines can also be asked for alone.
 */
#include "pictures/picturecheck.h"

#include <QSize>
#include <QtEndian>

#include <array>

namespace {

// Numbers of a file; those behind its end are 0.
class Bytes
{
public:
    explicit Bytes(const QByteArray &bytes) : bytes(bytes) {}

    qint64 size() const { return bytes.size(); }
    int byte(qint64 at) const { return at >= 0 && at < size() ? uchar(bytes[at]) : 0; }
    int word(qint64 at) const { return byte(at) | byte(at + 1) << 8; }
    qint64 number(qint64 at) const { return qint32(quint32(word(at)) | quint32(word(at + 2)) << 16); }

private:
    // Only a reference: the array must outlive this object.
    const QByteArray &bytes;
};

// Runs of dots, each line from its left end.
bool hasAllRuns(const Bytes &file, qint64 at, QSize size, int bits)
{
    qint64 x = 0, y = 0;
    while (at + 1 < file.size()) {
        const int count = file.byte(at), code = file.byte(at + 1);
        at += 2;
        if (count > 0) {
            x += count;
        } else if (code == 0) {
            x = 0;
            ++y;
        } else if (code == 1) {
            return true;
        } else if (code == 2) {
            x += file.byte(at);
            y += file.byte(at + 1);
            at += 2;
        } else {
            // Dots written out one by one: 5 of 4 bits take (20 + 7) / 8 = 3 bytes, and one more
            // makes the count even.
            const int length = (code * bits + 7) / 8;
            if (at + length > file.size())
                return false;
            x += code;
            at += length + length % 2;
        }
    }
    // Data that stop without an end code are whole only when the last line has been filled.
    return y >= size.height() || (y == size.height() - 1 && x >= size.width());
}

bool isWholeBmp(const Bytes &file)
{
    constexpr int FileHeader = 14, OldHeader = 12, MostDotsOfByte = 128; // a run of 255 dots takes two bytes
    const qint64 header = file.number(FileHeader);
    const bool isOld = header == OldHeader;
    const qint64 width = isOld ? file.word(18) : file.number(18);
    const qint64 height = isOld ? file.word(20) : qAbs(file.number(22));
    const int bits = file.word(isOld ? 24 : 28);
    const qint64 packing = isOld ? 0 : file.number(30);
    const qint64 start = qMax(file.number(10), FileHeader + header);
    if (packing == 1 || packing == 2)
        return width * height <= MostDotsOfByte * file.size() &&
               hasAllRuns(file, start, QSize(int(width), int(height)), packing == 1 ? 8 : 4);
    if (width <= 0 || height == 0 || bits == 0 || bits > 32)
        return true; // which the library refuses
    // 10 dots of 24 bits make a line of 32 bytes, of which 30 carry dots; the last line may lack
    // the other 2.
    const qint64 line = (width * bits + 31) / 32 * 4, lastLine = (width * bits + 7) / 8;
    const qint64 before = file.size() - start - lastLine; // room for the lines before the last
    // Dividing, where a product with a huge claimed height could overflow.
    return before >= 0 && height - 1 <= before / line;
}

// Each code stands for a string of dots, of which only the length counts here.
qint64 dotsOfCodes(const QByteArray &codes, int firstBits)
{
    constexpr int MostCodes = 4096;
    const int clear = 1 << firstBits, end = clear + 1;
    std::array<int, MostCodes> lengths{};
    // Codes below clear are single dots. With firstBits 2, clear is 4, end is 5 and the first new
    // string gets 6. The codes 4, 1, 6, 5 then count 1 + 2 = 3 dots.
    std::fill_n(lengths.begin(), clear, 1);
    qint64 dots = 0;
    int bits = firstBits + 1, next = end + 1, before = -1;
    quint32 pending = 0;
    int held = 0;
    for (const char byte : codes) {
        pending |= quint32(uchar(byte)) << held;
        held += 8;
        while (held >= bits) {
            const int code = int(pending & ((1u << bits) - 1));
            pending >>= bits;
            held -= bits;
            if (code == end)
                return dots;
            if (code == clear) {
                bits = firstBits + 1;
                next = end + 1;
                before = -1;
                continue;
            }
            // The new string is entered before the lookup, because a code may name the very string
            // it completes. Right after a clear there is no earlier code to build on, so none is
            // entered.
            if (before >= 0 && next < MostCodes) {
                lengths[size_t(next)] = lengths[size_t(before)] + 1;
                // Codes grow by a bit once next no longer fits, but not beyond 12 bits, which
                // keeps them inside lengths.
                if (++next == 1 << bits && bits < 12)
                    ++bits;
            }
            dots += lengths[size_t(code)];
            before = code;
        }
    }
    return dots;
}

// Of the first picture: how many lines there are of it, and how many there should be.
struct GifLines
{
    // These first values mean a picture that is not whole; linesOfGif returns them when it finds
    // none that it can count.
    int there = 0, all = 1;
    bool isInterlaced = false;
};

GifLines linesOfGif(const Bytes &file, const QByteArray &bytes)
{
    constexpr int MostDotsOfByte = 4096, Extension = 0x21, Image = 0x2C, Interlaced = 0x40;
    // Flags of 0x87 give 3 << 8 = 768 bytes of colours, 0x80 gives 6.
    const auto colorsOf = [](int flags) { return flags & 0x80 ? 3 << ((flags & 7) + 1) : 0; };
    if (qint64(file.word(6)) * file.word(8) > MostDotsOfByte * file.size())
        return {};
    qint64 at = 13 + colorsOf(file.byte(10));
    // Leaves at behind the empty block that ends a chain, and tells whether that block was there.
    const auto skipBlocks = [&] {
        while (at < file.size() && file.byte(at) != 0)
            at += file.byte(at) + 1;
        return at++ < file.size();
    };
    while (file.byte(at) == Extension) {
        at += 2;
        skipBlocks();
    }
    if (file.byte(at) != Image)
        return {};
    const int width = file.word(at + 5), height = file.word(at + 7);
    const bool isInterlaced = file.byte(at + 9) & Interlaced;
    at += 10 + colorsOf(file.byte(at + 9));
    const int firstBits = file.byte(at++);
    const qint64 start = at;
    // With the closing block present, the lines are taken as complete without following the codes.
    if (skipBlocks() || width == 0)
        return {height, height, isInterlaced};
    QByteArray codes;
    for (at = start; at < file.size(); at += file.byte(at) + 1)
        codes += bytes.mid(at + 1, file.byte(at));
    const qint64 dots = firstBits >= 1 && firstBits <= 8 ? dotsOfCodes(codes, firstBits) : 0;
    // Only full lines count: 57 dots at a width of 10 are 5 lines.
    return {int(qMin<qint64>(height, dots / width)), height, isInterlaced};
}

bool isWholeGif(const GifLines &lines)
{
    return lines.there >= lines.all;
}

// The library itself refuses one that was cut off, once it has made room for it.
bool mayBePng(const QByteArray &bytes)
{
    constexpr qint64 MostDotsOfByte = 8 * 1032; // as the packing allows
    if (bytes.size() < 24)
        return false;
    const qint64 width = qFromBigEndian<quint32>(bytes.constData() + 16);
    const qint64 height = qFromBigEndian<quint32>(bytes.constData() + 20);
    // 1000 bytes at a height of 4000 allow a width of 8256000 / 4000 = 2064. A height of 0 passes
    // here, ahead of the division.
    return height == 0 || width <= MostDotsOfByte * bytes.size() / height;
}

} // namespace

Error incompletePicture()
{
    return {QStringLiteral("A imagem está incompleta: falta o fim do arquivo")};
}

Result<> checkWhole(const QByteArray &bytes, const char *format)
{
    const Bytes file(bytes);
    const bool isWhole = !qstrcmp(format, "bmp")   ? isWholeBmp(file)
                         : !qstrcmp(format, "gif") ? isWholeGif(linesOfGif(file, bytes))
                                                   : mayBePng(bytes);
    return isWhole ? Result<>() : incompletePicture();
}

int linesOfGif(const QByteArray &bytes)
{
    const GifLines lines = linesOfGif(Bytes(bytes), bytes);
    return lines.isInterlaced ? 0 : lines.there;
}
