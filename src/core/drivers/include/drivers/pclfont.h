#pragma once

#include "platform/font.h"

#include <QByteArray>
#include <QRect>

#include <array>
#include <map>
#include <mutex>

// A typeface at one size as a printer gets it: the dots of its characters. Upside-down texts have a font of their own,
// whose texts are sent from their end.
struct PclFont
{
    PclFont(const SizedFont &font, bool upsideDown);

    // Both belong to the font whose number was named last.
    QByteArray header() const;
    QByteArray character(uchar byte) const { return characters[byte]; }

    const SizedFont &font;
    const bool upsideDown;
    std::array<QRect, 256> ink; // of each character, from its place on the base line; empty for blanks

private:
    std::array<QByteArray, 256> characters;
};

// The fonts of a job, each made once and shared by all threads.
class PclFonts
{
public:
    const PclFont &get(const SizedFont &font, bool upsideDown);

private:
    std::mutex guard;
    std::map<std::pair<const SizedFont *, bool>, PclFont> fonts;
};
