#pragma once

#include <QString>

#include <array>
#include <memory>

// One typeface in one style, resolved once: Arial, Courier New and Times New Roman give fonts with the same widths.
// Faces live as long as the program and are shared by all threads.
class FontFace
{
public:
    static const FontFace &get(const QString &name, bool bold, bool italic);

    struct Data;
    const Data &data() const { return *d; }

private:
    friend struct FontRegistry;
    FontFace();
    ~FontFace();
    std::unique_ptr<Data> d;
};

// A face at a size for one resolution. All widths of text come from here: an em of round(dpi * points / 72) dots,
// each of the 256 unhinted advances rounded to whole dots, no kerning; a width is a sum, a height is ascent plus
// descent. Drawing uses the same advances. Sized fonts are shared and live as long as the program.
class SizedFont
{
public:
    static const SizedFont &get(const FontFace &face, int points, int dpi);
    static const SizedFont &get(const QString &name, int points, int dpi, bool bold = false, bool italic = false)
    {
        return get(FontFace::get(name, bold, italic), points, dpi);
    }

    int width(QStringView text) const;
    int width(QChar character) const;
    int height() const { return ascent + descent; }

    const FontFace *face = nullptr;
    int points = 0, dpi = 0, em = 0, ascent = 0, descent = 0;
    int underlineTop = 0, strikeOutRise = 0, ruleHeight = 1; // below and above the base line
    std::array<int, 256> advances{};                         // by Windows-1252 byte
};
