#pragma once

#include "render/drawingrecords.h"

#include <QSize>

// What one barcode object looks like. Its symbology is named by the stored type, in any letter case.
struct TobCodBar
{
    char Visible = 'S'; // 'T' paints no white background
    int Rotation = 0;   // clockwise
    // Dots of the canvas; QR Code and DataMatrix take their size in 1/96 inch, as it is stored.
    int Left = 0, Top = 0, Width = 0, Height = 0;
    QString TypeName;
    QString Data;
    // PDF417: see Pdf417Options. QR Code: "1" appends a check value.
    QString Options;
    // The page is printed turned by 180 degrees: a PDF417 symbol begins at the opposite corner of its object, and the
    // letters of bubbles turn with the page.
    bool UpsideDown = false;

    // Bubble codes only: the other symbologies are black.
    int BarColor = Black;  // of the outlines
    int Outline = 1;       // 1 draws outlines and letters
    QString Caption;       // the letters inside the bubbles
    int TextColor = Black; // of the letters
    int FillSize = 0;      // of a marked bubble: 0 large, 1 medium, 2 small
};

// The size that a symbol takes at the resolution of the canvas. A linear symbol's length follows its datum, its
// thickness is a usual value in 1/96 inch that the object may change. QR Code and DataMatrix answer 1/96 inch: the
// requested size, in steps of 10 from 40 to 200.
QSize BarcodeSymbolSize(const RenderState &state, const QString &typeName, const QString &data, int rotation,
                        const QString &options, int requestedSize);

// How far the bars of an object go on behind the size that it is stored with, in 1/96 inch.
int BarcodeOverhang(QStringView typeName);

// Draws the symbol and answers the box's size; what could not be drawn is told in
// RenderState::Problems.
QSize DrawBarcode(RenderState &state, const TobCodBar &bar, Canvas &canvas);

// The grid of a PDF417 symbol. Two of its columns hold row indicators, the others data.
struct Pdf417Grid
{
    int rows = 24;
    int columns = 12;
    bool operator==(const Pdf417Grid &) const = default;
};
Pdf417Grid ValidatePdf417(Pdf417Grid grid, int level);                // the nearest grid that exists
QSize SizePdf417(Pdf417Grid grid, int moduleWidth, int moduleHeight); // in 1/96 inch
Pdf417Grid ShrinkPdf417Grid(Pdf417Grid grid, int codewords);          // in steps of 5 %, as far as they fit

// What a PDF417 field keeps of its symbol: rows, columns, error-correction level, module width and height, two digits
// each, and 1 to shrink the grid to the datum. A text that lacks one of them counts as the usual symbol.
struct Pdf417Options
{
    Pdf417Grid grid;
    int level = 1;
    int moduleWidth = 1, moduleHeight = 3; // in 1/96 inch
    bool shrink = false;

    static Pdf417Options parse(QStringView text);
    QString text() const;
    bool hold(const QString &data) const; // the grid has the room for it
};
