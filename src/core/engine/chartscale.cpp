#include "chartscale.h"

#include "formats/printmask.h"
#include "platform/numberformat.h"

#include <cmath>
#include <utility>

namespace {

// 1, 2 or 5 times a power of ten.
double roundStep(double least)
{
    const double power = std::pow(10, std::floor(std::log10(least)));
    for (const double factor : {1.0, 2.0, 5.0})
        if (factor * power >= least * 0.999999)
            return factor * power;
    return 10 * power;
}

int decimalsOf(const QString &picture)
{
    const qsizetype point = picture.indexOf(u'.');
    return point < 0 ? 0 : int(picture.size() - point - 1);
}

} // namespace

ChartScale::ChartScale(const ChartSettings &settings, const QList<ChartRow> &rows, int mostSteps)
{
    double least = 0, most = 0; // columns start at zero, lines anywhere
    bool isOpen = true;
    for (int i = 0; i < settings.seriesCount; ++i)
        isOpen = isOpen && settings.series[size_t(i)].type != ChartSeries::Bar;
    for (const ChartRow &row : rows) {
        double up = 0, down = 0; // the ends of its stacked columns
        for (int i = 0; i < row.points.size(); ++i) {
            double end = row.points[i].value;
            if (settings.stacked && settings.series[size_t(i)].type == ChartSeries::Bar) {
                double &stack = end < 0 ? down : up;
                stack += end;
                end = stack;
            }
            if (std::exchange(isOpen, false))
                least = most = end;
            least = qMin(least, end);
            most = qMax(most, end);
        }
    }
    const ChartAxis &axis = settings.y;
    const auto fixed = [&axis](const QString &text, bool automatic, double &end) {
        double value = 0;
        if (!axis.automatic && !automatic && parseNumber(text, value))
            end = value;
        return !axis.automatic && !automatic;
    };
    const bool fixedLeast = fixed(axis.minimum, axis.automaticMinimum, least);
    const bool fixedMost = fixed(axis.maximum, axis.automaticMaximum, most);
    if (!(most > least))
        most = least + 1;
    // Finer steps would have the same label twice.
    step = roundStep(qMax((most - least) / qMax(1, mostSteps), std::pow(10, -decimalsOf(axis.valuesFormat))));
    double asked = 0;
    // New charts have a step of 1, which asks for nothing where the scale is automatic.
    if (parseNumber(axis.increment, asked) && asked > (axis.automatic ? 1 : 0) && (most - least) / asked <= mostSteps)
        step = asked;
    minimum = fixedLeast ? least : std::floor(least / step + 1e-9) * step;
    maximum = fixedMost ? most : std::ceil(most / step - 1e-9) * step;
}

int ChartScale::steps() const
{
    return int(std::floor((maximum - minimum) / step + 1e-9));
}

QString chartNumber(double value, const QString &picture)
{
    return fixedNumber(value, decimalsOf(picture), NumberFormat::brazilian(), picture.contains(u','));
}

QString chartLabel(const ChartSettings &settings, const ChartRow &row)
{
    const QString &x = row.x;
    if (row.isUnread)
        return x;
    if (settings.valueTypes.startsWith(QLatin1String("Date")))
        return FormatDateMask(settings.x.dateFormat, x);
    return settings.valueTypes.startsWith(QLatin1String("Float")) ? QString(x).replace(u'.', u',') : x;
}
