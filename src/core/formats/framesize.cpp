#include "formats/framesize.h"

#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/typednumber.h"

#include <QStringBuilder>

namespace {

constexpr double InchPixels = 96, Largest = 3600, Smallest = 1, LargestInches = 8, SmallestInches = 0.01;
constexpr double Larger = 1.05, Smaller = 0.952381;

} // namespace

FrameSize FrameSize::of(QSize picture)
{
    FrameSize frame(picture);
    const double larger = qMax(frame.sides[Width], frame.sides[Height]);
    for (double &side : frame.sides)
        if (larger > Largest)
            side = qMax(Smallest, side * Largest / larger);
    return frame;
}

QSize FrameSize::pixels() const
{
    return {int(roundHalfEven(sides[Width])), int(roundHalfEven(sides[Height]))};
}

QString FrameSize::text(Side side, Unit unit) const
{
    if (unit == Pixels)
        return QString::number(roundHalfEven(sides[side]));
    return fixedNumber(sides[side] / InchPixels, 3).rightJustified(7);
}

QString FrameSize::caption(Unit unit) const
{
    return u"( " % text(Width, unit).trimmed() % u" x " % text(Height, unit).trimmed() %
           (unit == Pixels ? u" ) pel" : u" ) inc");
}

Result<> FrameSize::type(Side side, Unit unit, QStringView typed)
{
    const auto number = typedNumber(typed.toString(), unit == Pixels ? 0 : 3);
    if (!number)
        return Error{QStringLiteral("\"%1\" não é um número").arg(typed.trimmed())};
    const double value = number->toDouble();
    // The size is the one that the box then shows.
    if (unit == Pixels)
        sides[side] = double(roundHalfEven(qBound(Smallest, value, Largest)));
    else
        sides[side] = double(roundHalfAway(qBound(SmallestInches, value, LargestInches) * 1000)) / 1000 * InchPixels;
    return {};
}

bool FrameSize::accepts(QStringView text, QChar key)
{
    const bool isSeparator = key == u',' || key == u'.';
    return (key >= u'0' && key <= u'9') || (isSeparator && !text.contains(u',') && !text.contains(u'.'));
}

Result<> FrameSize::enlarge()
{
    for (double &side : sides)
        side = qMax(side, Smallest); // nothing times anything stays nothing
    const Side larger = sides[Width] > sides[Height] ? Width : Height;
    for (const double before = sides[larger]; sides[larger] - before < 1;) {
        if (sides[larger] * Larger > Largest)
            return Error{QStringLiteral("Tamanho máximo")};
        for (double &side : sides)
            side *= Larger;
    }
    return {};
}

Result<> FrameSize::reduce()
{
    const Side smaller = sides[Width] < sides[Height] ? Width : Height;
    for (const double before = sides[smaller]; before - sides[smaller] < 1;) {
        if (sides[smaller] * Smaller < Smallest)
            return Error{QStringLiteral("Tamanho mínimo")};
        for (double &side : sides)
            side *= Smaller;
    }
    return {};
}
