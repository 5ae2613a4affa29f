#pragma once

#include "formats/readings.h"

#include <bit>

// What is known of a script's value beside itself. All that is made of the value has it too, until a script mends it.
struct Origin
{
    // What became of the text that the value was read from. The host keeps that text by its number. Of a text without a
    // mark the script has taken the decimal sign: whoever reads it as an amount marks that.
    quint32 mark : 3 = 0;         // a Reading
    quint32 lostDecimals : 3 = 0; // "1234,50" became 123450, and is right again when it is divided by 100
    quint32 hasOthers : 1 = 0;    // further texts were misread for it
    quint32 text : 25 = 0;        // 0: none

    static constexpr quint32 Texts = 1 << 25;

    bool isKnown() const { return std::bit_cast<quint32>(*this) != 0; }
    Reading reading() const { return Reading(mark); }
    Origin as(Reading reading) const; // nothing mends it any more
    Origin mended() const { return as(Reading::AsWritten); }
    void divide(int zeros); // by 1 and so many zeros

    // Of two texts the one that was misread worse.
    void operator|=(Origin other)
    {
        if (other.isKnown())
            join(other);
    }
    Origin operator|(Origin other) const
    {
        other |= *this;
        return other;
    }

private:
    void join(Origin other);
};
static_assert(sizeof(Origin) == 4);
