#pragma once

#include "platform/result.h"

#include <QPoint>
#include <QSize>
#include <QString>

// Values that a project keeps in coded form, and the versions of the system.

inline constexpr int FamilyVersion = 140, ProjectVersion = 21, DesignBuild = 120, FormsBuild = 120, RuntimeBuild = 120;
inline constexpr int MaximumPages = 32;

// Letter (1), Legal (5), Executive (7), A3 (8), A4 (9) and A5 (11) in dots of the 96-dpi page; empty for others.
QSize PaperPixels(int paperCode);

// The print offset "x@y" in 1/10 mm, each from -500 to 500.
QPoint ParseOffset(const QString &text);
QString FormatOffset(QPoint offset);

// The trays of a project: one, or two by turns.
struct TBinSource
{
    int Bin = 0;
    int AuxBin = 0;
    bool Interleave = false;
    int Every = 1; // pages from each

    bool operator==(const TBinSource &) const = default;
};
TBinSource DecodeBinSource(int value);
int EncodeBinSource(const TBinSource &bins);

// A tray list ("PPCC=tray", a line for each page and copy) for another driver: trays that it doesn't have become its
// first one.
QString RemapBinCodes(const QString &driverName, const QString &binList);

// PDF export options, stored as text in the project.
struct tpdfconv
{
    int Version = 1;
    bool Encrypt = false;
    bool AllowPrint = true;
    bool AllowSelect = true;
    int Compression = 3;
    bool EmbedFonts = false;
    QString OwnerPassword; // at most 6 characters
    QString UserPassword;  // at most 6 characters
    bool Trailer = true;

    bool operator==(const tpdfconv &) const = default;
};
tpdfconv ParsePdfOptions(const QString &text);
QString FormatPdfOptions(const tpdfconv &options);
