#pragma once

#include "formats/chartrows.h"
#include "formats/chartsettings.h"

// The scale of the value axis: round steps that hold every value, or the ends that the settings fix.
struct ChartScale
{
    double minimum = 0, maximum = 1, step = 1;

    ChartScale(const ChartSettings &settings, const QList<ChartRow> &rows, int mostSteps);
    double share(double value) const { return (value - minimum) / (maximum - minimum); } // 0 at the lower end
    int steps() const;
};

QString chartNumber(double value, const QString &picture); // "#,##0.00"
QString chartLabel(const ChartSettings &settings, const ChartRow &row);
