/*
 * Makes PCL bitmap fonts out of sized fonts. The constructor draws the codes 32 to 255 one by one,
 * finds the ink of each and keeps the finished download command. From the ink boxes header() then
 * derives the cell that holds every character. PclFonts builds each pair of font and direction on
 * first use and hands out the same one afterwards.
 */
#include "drivers/pclfont.h"

#include "drivers/pclstream.h"
#include "platform/imagecanvas.h"
#include "platform/text.h"

#include <QtEndian>

#include <algorithm>
#include <bit>

namespace {

constexpr int MostBytes = 32767; // of one command

// PCL wants the high byte first. Negative values go as two's complement: -3 is stored as FF FD.
void store16(QByteArray &bytes, int at, int value)
{
    qToBigEndian(quint16(value), bytes.data() + at);
}

QRect inkOf(const QImage &dots)
{
    int left = dots.width(), right = -1, top = -1, bottom = -1;
    const int bytes = (dots.width() + 7) / 8;
    for (int y = 0; y < dots.height(); ++y) {
        const uchar *row = dots.constScanLine(y);
        int first = 0, last = bytes - 1;
        while (first < bytes && row[first] == 0)
            ++first;
        if (first == bytes)
            continue;
        while (row[last] == 0)
            --last;
        // A first byte 2 with the value 0x10 gives 16 + 3 = 19, and as the last byte 16 + 7 - 4 =
        // 19 as well. An image without ink yields a rectangle that is not valid.
        left = std::min(left, first * 8 + std::countl_zero(row[first]));
        right = std::max(right, last * 8 + 7 - std::countr_zero(row[last]));
        top = top < 0 ? y : top;
        bottom = y;
    }
    return {QPoint(left, top), QPoint(right, bottom)};
}

// A character that takes more than one command goes on in the next.
QByteArray characterData(const QImage &dots, const QRect &box, int advance)
{
    QByteArray data(16, '\0');
    data[0] = 4;
    data[2] = 14;
    data[3] = 1;
    store16(data, 6, box.left());
    // PCL counts upwards from the base line, so a top of -20 is stored as 20. The advance below is
    // in quarter dots.
    store16(data, 8, -box.top());
    store16(data, 10, box.width());
    store16(data, 12, box.height());
    store16(data, 14, 4 * advance);
    for (int y = 0; y < dots.height(); ++y)
        data.append(reinterpret_cast<const char *>(dots.constScanLine(y)), (dots.width() + 7) / 8);
    QByteArray commands;
    for (qsizetype done = 0; done < data.size();) {
        // Of 40000 bytes the first command takes 32767. The second has the remaining 7233 behind
        // two bytes of its own, which done must not count.
        const QByteArray part = done == 0 ? data.first(qMin<qsizetype>(data.size(), MostBytes))
                                          : QByteArray("\4\1", 2) + data.mid(done, MostBytes - 2);
        commands += "\033(s" + QByteArray::number(part.size()) + 'W' + part;
        done += done == 0 ? part.size() : part.size() - 2;
    }
    return commands;
}

} // namespace

PclFont::PclFont(const SizedFont &of, bool turned) : font(of), upsideDown(turned)
{
    const int room = font.em; // characters reach beyond their cells
    for (int byte = 32; byte < 256; ++byte) {
        const int advance = font.advances[size_t(byte)];
        QImage dots = blankDots({advance + 2 * room, font.height() + 2 * room});
        ImageCanvas canvas(dots, font.dpi);
        canvas.setTextStyle({.font = &font});
        const QPoint corner = turned ? QPoint(room + advance, room + font.height()) : QPoint(room, room);
        // The left end of the base line in both directions. PclCanvas relies on this when it adds
        // the advance for upside-down text.
        const QPoint base(room, turned ? corner.y() - font.ascent : corner.y() + font.ascent);
        canvas.text(corner, QString(ansiCharacter(uchar(byte))), turned ? 180 : 0);
        const QRect place = inkOf(dots); // not valid for a blank, which gets a white dot
        const QRect box = place.isValid() ? place.translated(-base) : QRect(0, 0, 1, 1);
        // For a blank the entry stays empty, by which PclCanvas knows blanks, although one white
        // dot is downloaded.
        if (place.isValid())
            ink[size_t(byte)] = box;
        characters[size_t(byte)] = "\033*c" + QByteArray::number(byte) + 'E' +
                                   characterData(cutDots(dots, box.translated(base)), box, advance);
    }
}

QByteArray PclFont::header() const
{
    const bool isCoarse = font.dpi == 300; // all printers know this kind; the other one names its resolution
    const int size = isCoarse ? 64 : 68;
    QRect cell;
    for (const QRect &box : ink)
        cell |= box;
    QByteArray data(size, '\0');
    store16(data, 0, size);
    data[2] = char(isCoarse ? 0 : 20);
    data[3] = 2; // all codes but the control characters
    store16(data, 6, std::max(0, -cell.top()));
    store16(data, 8, cell.width());
    store16(data, 10, cell.height());
    data[13] = 1; // each character has its own width
    // The symbol set 19U in PCL's coding: 19 * 32 + 21 = 629.
    store16(data, 14, 19 * 32 + 'U' - 64);
    store16(data, 16, 4 * font.advances[' ']);
    store16(data, 18, 4 * font.em);
    store16(data, 20, 2 * font.em);
    data[28] = 2;
    store16(data, 32, 4 * font.height());
    store16(data, 34, 4 * font.advances['x']);
    store16(data, 36, 32);
    store16(data, 38, 255);
    if (!isCoarse) {
        store16(data, 64, font.dpi);
        store16(data, 66, font.dpi);
    }
    return "\033)s" + QByteArray::number(size) + 'W' + data;
}

// The key is the font's address, not its content, so that address must keep standing for the same
// font. The lock is held while a font is built, so two threads never build the same one.
const PclFont &PclFonts::get(const SizedFont &font, bool upsideDown)
{
    const std::scoped_lock lock(guard);
    return fonts.try_emplace({&font, upsideDown}, font, upsideDown).first->second;
}
