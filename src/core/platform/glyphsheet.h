#pragma once

#include <QImage>
#include <QRect>

#include <array>
#include <atomic>
#include <vector>

struct GlyphOutline;

// The dots of a font's characters at one size and quarter turn, each worked out once: texts stand on whole dots, so
// a character always looks the same. Shared by all threads.
class GlyphSheet
{
public:
    struct Glyph
    {
        QRect box; // from the character's place on the base line
        std::vector<uchar> coverage;
    };

    GlyphSheet(const std::array<GlyphOutline, 256> &outlines, double scale, int degrees, bool shades)
        : outlines(outlines), scale(scale), degrees(degrees), shades(shades)
    {
    }
    ~GlyphSheet();

    const Glyph &glyph(uchar byte) const;

private:
    const std::array<GlyphOutline, 256> &outlines;
    double scale;
    int degrees;
    bool shades; // else a dot is either inked or not
    mutable std::array<std::atomic<const Glyph *>, 256> glyphs{};
};

// Puts a character onto a picture of 32 bits or one bit.
void stamp(QImage &target, const GlyphSheet::Glyph &glyph, QPoint at, const QRect &clip, QRgb color);
