#include "script/origin.h"

#include <utility>

Origin Origin::as(Reading reading) const
{
    Origin other;
    other.mark = quint32(reading);
    other.text = reading == Reading::AsWritten ? 0 : text;
    other.hasOthers = other.text != 0 && hasOthers;
    return other;
}

void Origin::divide(int zeros)
{
    const int left = int(lostDecimals) - zeros;
    if (zeros == 0 || lostDecimals == 0)
        return;
    if (left == 0)
        *this = mended();
    else
        lostDecimals = quint32(std::max(left, 0));
}

void Origin::join(Origin other)
{
    if (other.mark > mark || (other.mark == mark && text == 0))
        std::swap(*this, other);
    if (other.mark != 0 && other.lostDecimals != lostDecimals) // no division mends both
        lostDecimals = 0;
    hasOthers |= other.hasOthers | quint32(other.mark != 0 && other.text != 0 && other.text != text);
}
