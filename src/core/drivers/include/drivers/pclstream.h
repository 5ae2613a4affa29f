#pragma once

#include <QByteArray>
#include <QImage>
#include <QRect>

// A sheet as a PCL printer is told of it.
struct PclSheet
{
    int paper = 9; // the system's code, 256 custom
    QSize tenths;  // 1/10 mm, upright
    bool landscape = false;
    int tray = 0;     // the system's code; 0 the printer's own choice
    int duplex = 255; // 1 simplex, 2 along the long edge, 3 along the short edge, 255 the printer's own setting

    bool operator==(const PclSheet &) const = default;

    // A printer counts positions from the corner of this area, and prints nothing outside it: a strip at the left and
    // right edge of every sheet is lost. In dots, on the sheet as it lies.
    QRect area(int dpi) const;
};

// Black and white dots, all white; a set bit is ink.
QImage blankDots(QSize size);
QImage cutDots(const QImage &dots, const QRect &part); // no ink behind the last dot of a row, where bytes have room

// What stays the same on many pages. The printer keeps it under a number for as long as the job takes.
struct PclMask
{
    int number = 0;
    QImage dots; // of the sheet's area
};

// The commands of PCL 5, one behind the other. Positions are dots from the corner of the sheet's area.
class PclStream
{
public:
    QByteArray bytes;

    PclStream &put(QByteArrayView text)
    {
        bytes += text;
        return *this;
    }
    PclStream &put(int number);
    PclStream &put(QByteArrayView command, int number, QByteArrayView end) { return put(command).put(number).put(end); }

    void reset() { put("\033E"); }
    void unit(int dpi) { put("\033&u", dpi, "D"); }
    void rasterResolution(int dpi)
    {
        put("\033*t", dpi, "R");
        isFine = dpi > 300;
    }
    // Only what differs from the sheet before: a printer ejects a sheet with two sides when it is told of its paper,
    // tray or sides, also when they stay the same.
    void sheet(const PclSheet &sheet, const PclSheet *before = nullptr);
    void topMargin(double inches); // positions count from there
    void moveTo(QPoint at)         // also above the top margin: a number with a sign counts from where one is
    {
        put("\033*p", at.x(), at.y() < 0 ? "x0y" : "x").put(at.y()).put("Y");
    }
    void shades(int dpi);                        // gives the printer the patterns of halftone()
    void rectangle(const QRect &box, int shade); // white dots of a pattern leave what lies under them
    // The ink of a part of a picture, compressed; where there is none nothing is sent. The dots of the picture are
    // those of the sheet's area, moved by an offset.
    void raster(const QImage &dots, const QRect &part, QPoint offset = {});
    void raster(const QImage &dots) { raster(dots, dots.rect()); }

    // Rows with ink that lie near each other, and the bytes between which they have it.
    struct Band
    {
        int top, bottom, first, last;
    };

    bool isFine = false; // printers with more than 300 dpi know a better way to compress
private:
    void rows(const QImage &dots, const Band &band);
    void blocks(const QImage &dots, const Band &band);
};
