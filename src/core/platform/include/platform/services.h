#pragma once

#include <QString>

// Small routines that renderers, dialogs and engines share.

QString StripStyleTags(const QString &text);
QString CutTextUnlessTagged(const QString &text, int maxLength);
QString ExpandTabs(const QString &text);
int ColorGroupOf(int color); // 0 to 4
QString CalcCrc16Hex(const QString &text);
QString Mod10CheckDigit(const QString &digits); // empty when a character is no digit
QString FloatToStrPoint(double value);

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
