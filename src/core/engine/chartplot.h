#pragma once

#include "chartarea.h"
#include "chartscale.h"

// The chart itself, within the rectangle that captions and legend have left.
void drawPlot(ChartArea &area, const ChartSettings &settings, const QList<ChartRow> &rows, QRect free);
void drawPie(ChartArea &area, const ChartSettings &settings, const QList<ChartRow> &rows, QRect free);

int pointColor(const ChartSettings &settings, const ChartRow &row, int series);
int sliceColor(const ChartSettings &settings, const QList<ChartRow> &rows, int row);
