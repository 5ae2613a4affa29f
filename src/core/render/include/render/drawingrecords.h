#pragma once

#include "platform/canvas.h"
#include "render/faults.h"

#include <QString>
#include <QStringList>

// The drawing records: what one object of a page looks like, in dots of the canvas. Whoever draws reads the object's
// row and the field's value and fills one of them; a renderer never changes the record it was given.
//
// Flags are letters as they are stored: 'S' is yes, anything else is no.

// The font of a text, of a box's title and of the captions of a group box.
struct ObjectFont
{
    QString FontName;
    const FontFace *Face = nullptr; // resolved already by whoever draws many pages; else found by name at each drawing
    int FontCharset = 0;
    int FontColor = Black;
    int FontSize = 10;
    char Bold = 'N', Italic = 'N', Underline = 'N', StrikeOut = 'N';
    bool operator==(const ObjectFont &) const = default;
};

struct TobLine
{
    char Visible = 'S';
    int Left = 0, Top = 0, Width = 0, Height = 0;
    int Direction = 0; // 0 horizontal, 1 vertical, 2 falling diagonal, 3 rising diagonal
    int Color = Black;
    int Style = 0;
    int Thickness = 0; // 2.9 is one pixel at 96 dpi
};

struct TobArc
{
    char Visible = 'S';
    int Left = 0, Top = 0, Size = 0;
    int Corner = 0; // 0 top left, 1 top right, 2 bottom right, 3 bottom left
    int Color = Black;
    int Style = 0;
    int Thickness = 0;
};

struct TobLabel : ObjectFont
{
    char Visible = 'S';
    int Rotation = 0;
    int Left = 0, Top = 0, Width = 0, Height = 0;
    // The object's size in 1/96 inch, as it is stored. Lines are broken against it, never against dots of the output,
    // so that line breaks agree on every device. -1: worked out from Width and Height.
    int LayoutWidth = -1, LayoutHeight = -1;
    int Alignment = 1;      // 1 left, 2 right, 3 centre, else justified
    int VAlignment = 1;     // 1 top, 2 bottom, else centred
    char Transparent = 'S'; // 'N' fills the rectangle first
    char WordWrap = 'N';    // 'S' wraps; 'X' wraps and fills the rest with dots
    int FillColor = White;
    int BorderColor = Black;
    char Border = 'N';    // 'X' only when the text is not blank
    int FormatBorder = 0; // 0 frame, 1 to 3 comb cells, 4 and 5 bubble codes, 6 and 7 lines under the text
    QString Text;
    char Checked = 0;      // of a check box; 0 for every other object
    int LineSpacing = 0;   // distance between lines in 1/10 of a 96-dpi pixel; 0 = the font's own
    bool IsNumber = false; // which is another one without some of its digits
    bool IsData = false;   // numbers and texts that change from page to page
    int CharSpacing = 0;   // -n adds n 96-dpi pixels after each character; 1 to 99 cells of that many pixels, from 100
                           // cells of that many hundredths of a pixel
};

// What the style tags in a text ask for, and the text without them.
struct TobRetLabel
{
    char Bold = 'N', Italic = 'N', Underline = 'N', StrikeOut = 'N';
    QString Text;
};

struct BoxSide
{
    int Color = Black;
    int Style = 0;
    int Thickness = 0;
};

// A box or the frame of a group box; the font is the title's.
struct TobBox : ObjectFont
{
    char Visible = 'S';
    int Rotation = 0; // decides on which side the title sits
    int Left = 0, Top = 0, Width = 0, Height = 0;
    int Alignment = 1; // of the title
    char Transparent = 'S';
    char CornerSize = 'G'; // 'P' 6, 'M' 8, else 12 pixels at 96 dpi
    int FillColor = White;
    int BorderColor = Black;
    char Border = 'N';
    QString Title;
    char RoundLU = 'N', RoundRU = 'N', RoundRD = 'N', RoundLD = 'N';
    int BrushColor = White;
    int BrushStyle = 1;
    BoxSide Top1, Right2, Bottom3, Left4, Grid5; // the stored sides 1 to 4, and the inner grid
    int Columns = 1;
    int Lines = 1;
};

struct TobImage
{
    char Visible = 'S'; // 'T' draws with white transparent
    int Left = 0, Top = 0, Width = 0, Height = 0;
    ::Picture Picture;
    char Stretch = 'N'; // 'S' to the frame, 'N' as it is, 'A' automatic
};

// What renderers need to know beside the record. It is passed along, so pages can be drawn on several threads.
struct RenderState
{
    int RenderDpiX = 96;            // of the canvas
    int RenderDpiY = 96;            // also for font sizes, pen widths and most offsets
    int MeasureDpi = 600;           // at which text is fitted: the project's print resolution
    bool DesignMode = false;        // hidden objects are drawn too
    bool PrintingToPrinter = false; // objects marked 'P' stay away
    bool SearchActive = false;
    QString SearchText;
    bool SearchWholeWord = false;
    bool SearchCaseSensitive = false;
    QRect Paper; // in dots of the canvas; empty where nobody minds what lies beyond it
    // Who draws takes note of these two, tells the object and sets them back.
    QString CutText;                 // a number that has lost more than half of a digit, or an item with its price
    bool LeavesPaper = false;        // a barcode reaches over the edge
    QList<QRect> SearchHits;         // what was found, in dots of the canvas
    std::vector<PageFault> Problems; // what could not be drawn as it should

    bool IsObjectHidden(char visible) const { return visible == 'N' || (visible == 'P' && PrintingToPrinter); }
};
