#include "drivers/pclstream.h"

#include "platform/onebit.h"
#include "platform/rounding.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <span>
#include <vector>

namespace {

struct PclPaper
{
    int code, pcl;
    bool metric; // its area begins 71/300 inch inside the sheet, else 75/300; across 59 and 60
};

constexpr int CustomPaper = 101;
constexpr PclPaper Papers[] = {{1, 2, false},   {5, 3, false},  {7, 1, false},  {8, 27, true},   {9, 26, true},
                               {11, 25, true},  {12, 46, true}, {13, 45, true}, {14, 10, false}, {17, 6, false},
                               {20, 81, false}, {27, 90, true}, {28, 91, true}, {70, 24, true}};

PclPaper paperOf(int code)
{
    const auto found = std::ranges::find(Papers, code, &PclPaper::code);
    return found == std::end(Papers) ? PclPaper{code, CustomPaper, false} : *found;
}

// The system counts trays as others do; 2 is the lower one here and feeding by hand there.
int pclTray(int code)
{
    static constexpr int Trays[] = {0, 1, 4, 5, 2, 6};
    return code < int(std::size(Trays)) ? Trays[code] : code;
}

using Bytes = std::span<const uchar>;

qsizetype firstDifference(Bytes a, Bytes b, qsizetype from)
{
    const qsizetype size = qsizetype(a.size());
    while (from + 8 <= size && std::memcmp(&a[size_t(from)], &b[size_t(from)], 8) == 0)
        from += 8;
    while (from < size && a[size_t(from)] == b[size_t(from)])
        ++from;
    return from;
}

// What differs from the row above: groups of up to eight bytes, and how far each lies from the last.
void packDifferences(Bytes row, Bytes above, QByteArray &to)
{
    to.resize(0);
    const qsizetype size = qsizetype(row.size());
    for (qsizetype done = 0, at = firstDifference(row, above, 0); at < size; at = firstDifference(row, above, done)) {
        qsizetype end = at + 1;
        while (end < size && end - at < 8 && row[size_t(end)] != above[size_t(end)])
            ++end;
        qsizetype gap = at - done;
        to += char((end - at - 1) << 5 | std::min<qsizetype>(gap, 31));
        for (gap -= 31; gap >= 0; gap -= 255)
            to += char(std::min<qsizetype>(gap, 255));
        to.append(reinterpret_cast<const char *>(&row[size_t(at)]), end - at);
        done = end;
    }
}

// Repeated bytes as one, others as they are. Blank ones at the end are left out where the row above has them too: not
// all printers clear the rest of a row.
void packRuns(Bytes row, Bytes above, QByteArray &to)
{
    to.resize(0);
    size_t size = row.size();
    while (size > 0 && row[size - 1] == 0 && above[size - 1] == 0)
        --size;
    const auto runAt = [&](size_t at) {
        size_t end = at + 1;
        while (end < size && end - at < 128 && row[end] == row[at])
            ++end;
        return end - at;
    };
    for (size_t at = 0; at < size;) {
        if (const size_t run = runAt(at); run > 2) {
            to += char(257 - run);
            to += char(row[at]);
            at += run;
            continue;
        }
        size_t end = at + 1;
        while (end < size && end - at < 128 && runAt(end) <= 2)
            ++end;
        to += char(end - at - 1);
        to.append(reinterpret_cast<const char *>(&row[at]), qsizetype(end - at));
        at = end;
    }
}

// Most of a page is blank, so it is passed over in steps of eight bytes.
size_t firstInk(Bytes row)
{
    static constexpr uchar Blank[8] = {};
    size_t at = 0;
    while (at + 8 <= row.size() && std::memcmp(&row[at], Blank, 8) == 0)
        at += 8;
    while (at < row.size() && row[at] == 0)
        ++at;
    return at;
}

bool isBlank(Bytes row)
{
    return firstInk(row) == row.size();
}

// What lies far apart in a band goes by itself: each row would tell of the gap.
std::vector<PclStream::Band> split(const QImage &dots, const PclStream::Band &band, int wideGap)
{
    if (band.last - band.first < wideGap)
        return {band};
    std::vector<uchar> ink(size_t(band.last - band.first + 1));
    for (int y = band.top; y <= band.bottom; ++y) {
        const uchar *row = dots.constScanLine(y) + band.first;
        for (size_t i = 0; i < ink.size(); ++i)
            ink[i] |= row[i];
    }
    std::vector<PclStream::Band> parts;
    for (int at = band.first; at <= band.last; ++at) {
        if (ink[size_t(at - band.first)] == 0)
            continue;
        if (parts.empty() || at - parts.back().last > wideGap)
            parts.push_back({band.top, band.bottom, at, at});
        parts.back().last = at;
    }
    for (PclStream::Band &part : parts) {
        const auto isBlankRow = [&](int y) {
            const uchar *row = dots.constScanLine(y);
            return isBlank({row + part.first, row + part.last + 1});
        };
        while (isBlankRow(part.top))
            ++part.top;
        while (isBlankRow(part.bottom))
            --part.bottom;
    }
    return parts;
}

// A row in the shorter of two ways.
struct PackedRow
{
    void take(Bytes row, std::vector<uchar> &above)
    {
        packDifferences(row, above, differences);
        mode = 3;
        if (differences.size() > 2) {
            packRuns(row, above, runs);
            mode = runs.size() < differences.size() ? 2 : 3;
        }
        std::ranges::copy(row, above.begin());
    }
    void takeWhole(Bytes row)
    {
        packRuns(row, std::vector<uchar>(row.size(), 0xFF), runs);
        mode = 2;
    }
    const QByteArray &bytes() const { return mode == 2 ? runs : differences; }

    int mode = 3;
    QByteArray runs, differences;
};

std::vector<PclStream::Band> bandsOf(const QImage &dots, const QRect &part)
{
    constexpr int FarAway = 24; // a band of its own costs as much as a few rows that are skipped
    std::vector<PclStream::Band> bands;
    const int first = part.left() >> 3, last = part.right() >> 3;
    for (int y = part.top(); y <= part.bottom(); ++y) {
        const uchar *row = dots.constScanLine(y);
        const int from = first + int(firstInk({row + first, row + last + 1}));
        if (from > last)
            continue;
        int to = last;
        while (row[to] == 0)
            --to;
        if (bands.empty() || y - bands.back().bottom > FarAway) {
            bands.push_back({y, y, from, to});
        } else {
            PclStream::Band &band = bands.back();
            band = {band.top, y, std::min(band.first, from), std::max(band.last, to)};
        }
    }
    return bands;
}

} // namespace

QImage blankDots(QSize size)
{
    QImage dots(size, QImage::Format_Mono);
    dots.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
    dots.fill(0);
    return dots;
}

QImage cutDots(const QImage &dots, const QRect &part)
{
    QImage cut = dots.copy(part);
    if (const int rest = part.width() & 7; rest > 0)
        for (int y = 0; y < cut.height(); ++y)
            cut.scanLine(y)[part.width() >> 3] &= uchar(0xFF << (8 - rest));
    return cut;
}

QRect PclSheet::area(int dpi) const
{
    const bool metric = paperOf(paper).metric;
    const int inset = landscape ? metric ? 59 : 60 : metric ? 71 : 75;
    const QSize lies = landscape ? tenths.transposed() : tenths;
    static constexpr int Shortest = 200, Longest = 10000; // 1/10 mm, whatever a project says
    const auto dots = [dpi](int length) { return int(scaleHalfEven(std::clamp(length, Shortest, Longest), dpi, 254)); };
    const int left = int(scaleHalfEven(inset, dpi, 300));
    return {left, 0, dots(lies.width()) - 2 * left, dots(lies.height())};
}

PclStream &PclStream::put(int number)
{
    char digits[12];
    const auto end = std::to_chars(digits, digits + sizeof digits, number).ptr;
    bytes.append(digits, end - digits);
    return *this;
}

void PclStream::sheet(const PclSheet &sheet, const PclSheet *before)
{
    const int code = paperOf(sheet.paper).pcl;
    const bool isOther = !before || sheet.paper != before->paper || sheet.tenths != before->tenths;
    if (isOther && code == CustomPaper) { // in 1/720 inch
        const auto decipoints = [](int tenths) { return int(scaleHalfEven(tenths, 720, 254)); };
        put("\033&f", decipoints(sheet.tenths.width()), "i").put(decipoints(sheet.tenths.height())).put("J");
    }
    put("\033&l");
    if (isOther)
        put(code).put("a");
    if (isOther || sheet.landscape != before->landscape)
        put(sheet.landscape ? 1 : 0).put("o");
    if (sheet.tray > 0 && (!before || sheet.tray != before->tray))
        put(pclTray(sheet.tray)).put("h");
    if (sheet.duplex >= 1 && sheet.duplex <= 3 && (!before || sheet.duplex != before->duplex))
        put(sheet.duplex - 1).put("s");
    put("0E"); // positions count from the sheet's upper edge, which a paper and an orientation forget
}

// It is told in lines, which can have any height.
void PclStream::topMargin(double inches)
{
    put("\033&l").put(QByteArray::number(inches * 48, 'f', 4)).put("c1e8C");
}

void PclStream::shades(int dpi)
{
    for (int shade = BlackShade + 1; shade < WhiteShade; ++shade) {
        QByteArray pattern("\0\0\1\0\0\10\0\10", 8); // eight dots by eight
        if (dpi != 300) {                            // the older kind, which all printers know, has that resolution
            pattern[0] = 20;
            for (int i = 0; i < 2; ++i) {
                pattern += char(dpi >> 8);
                pattern += char(dpi);
            }
        }
        for (const uchar row : halftoneRows(shade))
            pattern += char(row);
        put("\033*c", shade, "G").put("\033*c", int(pattern.size()), "W").put(pattern);
    }
}

void PclStream::rectangle(const QRect &box, int shade)
{
    moveTo(box.topLeft());
    put("\033*c", box.width(), "a").put(box.height());
    if (shade == BlackShade || shade == WhiteShade)
        put(shade == BlackShade ? "b0P" : "b1P");
    else
        put("b").put(shade).put("g4P");
}

// One after the other, each with its own command: all printers know this.
void PclStream::rows(const QImage &dots, const Band &band)
{
    std::vector<uchar> above(size_t(band.last - band.first + 1));
    PackedRow packed;
    int mode = 0, blank = 0;
    for (int y = band.top; y <= band.bottom; ++y) {
        const Bytes row(dots.constScanLine(y) + band.first, above.size());
        if (isBlank(row)) {
            ++blank;
            continue;
        }
        if (blank > 0) {
            put("\033*b", blank, "Y");
            std::ranges::fill(above, uchar(0));
            blank = 0;
        }
        packed.take(row, above);
        put("\033*b");
        if (packed.mode != mode) {
            mode = packed.mode;
            put(mode).put("m");
        }
        put(int(packed.bytes().size())).put("W").put(packed.bytes());
    }
}

// Many in one command, where the same row again and again costs nothing.
void PclStream::blocks(const QImage &dots, const Band &band)
{
    constexpr int Longest = 32767, MostRows = 65535;
    enum { Blank = 4, Again = 5 };
    std::vector<uchar> above(size_t(band.last - band.first + 1));
    PackedRow packed;
    QByteArray block;
    const auto add = [&block](int kind, qsizetype number) {
        for (const qsizetype byte : {qsizetype(kind), number >> 8, number & 0xFF})
            block += char(byte);
    };
    int same = 0, kind = 0; // rows that wait to be counted, and what they are
    const auto count = [&] {
        if (same > 0)
            add(kind, same);
        same = 0;
    };
    for (int y = band.top; y <= band.bottom; ++y) {
        const Bytes row(dots.constScanLine(y) + band.first, above.size());
        const bool blank = isBlank(row);
        if (blank || std::ranges::equal(row, above)) {
            const int now = blank ? Blank : Again;
            if (now != kind || same == MostRows)
                count();
            kind = now;
            ++same;
        } else {
            count();
            packed.take(row, above);
            if (block.size() + packed.bytes().size() + 6 > Longest) {
                put("\033*b5m", int(block.size()), "W").put(block);
                block.resize(0);
                packed.takeWhole(row); // whether a block remembers the last row of another is left to the printer
            }
            add(packed.mode, packed.bytes().size());
            block += packed.bytes();
        }
        std::ranges::copy(row, above.begin());
    }
    count();
    put("\033*b5m", int(block.size()), "W").put(block);
}

void PclStream::raster(const QImage &dots, const QRect &part, QPoint offset)
{
    const int wideGap = isFine ? 16 : 128; // bytes; a command for each row costs more
    for (const Band &band : bandsOf(dots, part & dots.rect()))
        for (const Band &each : split(dots, band, wideGap)) {
            moveTo(QPoint(each.first * 8, each.top) + offset);
            put("\033*r0f1A"); // as the page lies, from here on
            if (isFine)
                blocks(dots, each);
            else
                rows(dots, each);
            put("\033*rC");
        }
}
