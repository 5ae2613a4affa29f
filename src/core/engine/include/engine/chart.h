#pragma once

#include "formats/chartrows.h"
#include "formats/chartsettings.h"
#include "render/drawingrecords.h"

// One chart on a page.
struct TobGraphic
{
    char Visible = 'S';
    int Rotation = 0;
    int Left = 0, Top = 0, Width = 0, Height = 0; // in dots of the canvas
    ChartSettings Settings;
    QString Values; // the chart's rows; "DESIGN" shows the sample rows of the settings
    QString Field;  // that they come from
    QDate Today;
};

void DrawChart(RenderState &state, const TobGraphic &graphic, Canvas &canvas);
