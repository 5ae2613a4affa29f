#pragma once

#include <QString>

#include <vector>

struct ObjectRecord;

// What a project becomes for printers that keep it: a file for each page mask, soft font and picture, each with the
// number under which the printer holds it. The names of the files have eight characters at most.

struct ExtractedMask
{
    int macro = 0;     // 1 to 32
    int pageOrder = 0; // PageRecord::order of its page
    QString title;     // the page's description
    QString file;      // "MASC1.prn"

    QString listed() const { return title + QLatin1String(" (") + file + u')'; } // as people see it
};

struct ExtractedFont
{
    QString name;
    int charset = 0, color = 0, size = 0; // as objects store them
    char bold = 'N', italic = 'N';

    bool operator==(const ExtractedFont &) const = default;
};

ExtractedFont extractedFontOf(const ObjectRecord &object); // that its data are printed in

// A soft font, or a picture of an image list; fonts come first. Their numbers follow each other.
struct ExtractedItem
{
    enum Kind { SoftFont, ListPicture } kind = SoftFont;
    int id = 64;                        // of the font or macro
    QString title{};                    // "Arial_0_0_10_n_s"; "Logos_Top" for the picture Top of the list Logos
    QString file{};                     // "FONT64.prn", "ILIST65.prn"
    ExtractedFont font{};               // of a soft font
    int imageList = -1, itemOrder = -1; // of a picture: its list's code and its place there

    QString listed() const { return title + QLatin1String(" (") + file + u')'; }
};

struct PclExtraction
{
    std::vector<ExtractedMask> masks; // in the order of pages
    std::vector<ExtractedItem> items;
    bool softFonts = true; // fonts were extracted, too; else the items name fonts that have no file
    QString folder;        // that holds the files
    QString port;          // of the printer, "LPT1"; empty when it has none
};
