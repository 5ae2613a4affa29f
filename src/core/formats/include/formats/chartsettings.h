#pragma once

#include <QStringList>

#include <array>

// The settings of a chart object: a text of 131 keys, followed by sample rows. Colours are 0x00BBGGRR.
// The defaults below are those of a new chart, and stand in for what a text lacks.

struct ChartFont
{
    int color = 0;
    QString name{QStringLiteral("Arial")};
    int size = 10;
    bool bold = false, italic = false, underline = false, strikeOut = false;

    static ChartFont parse(QStringView text); // "0,Arial,14,B"
    QString text() const;
    bool operator==(const ChartFont &) const = default;
};

enum ChartPattern { // not the order of the fill patterns of boxes
    SolidPattern,
    ClearPattern,
    HorizontalPattern,
    VerticalPattern,
    ForwardDiagonalPattern,
    BackDiagonalPattern,
    CrossPattern,
    DiagonalCrossPattern
};

struct ChartBorder
{
    bool visible = false;
    int width = 1;
    int color = 0;
    int style = 0; // 0 solid, 1 dash, 2 dot, 3 dash-dot, 4 dash-dot-dot
};

struct ChartSeries
{
    enum Type { Bar = 1, Line = 2, Pie = 3 };

    QString description;
    int type = Bar;
    int color = 0;
    bool inLegend = false;
    bool marksVisible = false;
    int markColor = 65535;
    bool markBorder = true;
    ChartFont markFont{.size = 8};
    int patternColor = 16777215;
    int patternStyle = SolidPattern;
    bool minimumLine = false, averageLine = false, maximumLine = false;
    bool barBorder = true;

    static ChartSeries parse(QStringView text); // nineteen fields separated by ","
    QString text() const;
};

struct ChartCaption // title and footer
{
    QString text; // lines separated by "\n"
    bool visible = true;
    bool floating = true;
    int alignment = 1; // 0 left, 1 centre, 2 right
    ChartFont font;
    ChartBorder border;
    int backColor = 16777215;
    int brushColor = 0;
    int brushStyle = SolidPattern;
};

struct ChartWall
{
    bool visible = false;
    int color = 16777215;
};

struct ChartAxis
{
    bool visible = true;
    QString valuesFormat;
    QString dateFormat;        // a Date print mask
    int labelSize = 0;         // x only
    bool labelStretch = false; // x only
    bool automatic = true, automaticMinimum = true, automaticMaximum = true;
    // Numbers with ".", or the name of a field in brackets whose value takes their place before drawing.
    QString minimum{QStringLiteral("0.00")}, maximum{QStringLiteral("0.00")}, increment{QStringLiteral("1.00")};
    QString title;
    ChartFont titleFont;
    bool labelsVisible = true;
    ChartFont labelFont{.size = 7};
    int labelSpace = 0;
    int labelAngle = 0;        // degrees, steps of 90
    int labelMinimumSpace = 0; // percent
    bool grid = false, gridCentred = false;
    int tickLength = 6, minorTickLength = 2, minorTicks = 0;
    int position = 0, start = 0, end = 100; // percent
};

struct ChartSettings
{
    QString valueTypes{QStringLiteral("Numeric,Float")}; // of x and y
    int rows = 0;
    int seriesCount = 1;
    int barWidth = 80, barOffset = 0; // percent
    bool stacked = false;             // several series stand on each other, not side by side
    bool sideMargin = true;
    std::array<ChartSeries, 10> series;
    int left = 5, right = 5, top = 5, bottom = 5; // margins in percent
    ChartCaption title, footer;

    bool chartBorder = false, panelBorder = false;
    int panelColor = 16777215;
    bool gradient = false;
    int gradientStart = 16777215, gradientEnd = 16777215;
    ChartWall leftWall, bottomWall, backWall;
    bool threeD = false;
    int depth = 15; // percent
    bool orthogonal = true, zoomText = true;
    int zoom = 100, rotation = 360, elevation = 315, horizontal = 0, vertical = 0;
    int legendShadow = 2;

    bool legendVisible = true;
    int legendBackColor = 16777215;
    ChartFont legendFont;
    ChartBorder legendBorder{.visible = true};
    int legendPosition = 1; // 0 left, 1 right, 2 top, 3 bottom
    int legendDistance = 0;
    int legendKind = 1; // 0 automatic, 1 series names, 2 values of the first series, 3 last values
    int legendMargin = 10, legendColorWidth = 10; // percent
    int pointsPerPage = 0;
    bool adjustLastPage = false;

    ChartAxis x, y;
    QString sampleRows; // chart rows, see chartrows.h

    ChartSettings(); // of a new chart

    static ChartSettings parse(QStringView text) { return parse(text, ChartSettings()); }
    static ChartSettings parse(QStringView text, const ChartSettings &standIn); // for what the text lacks
    QString text() const;                                                       // complete, in the order of the format

    // What the boxes of a dialog show for keys that are missing or hold no number.
    static const ChartSettings &dialogStandIn();
};

// The stored text after a dialog changed its settings. Only the lines of changed values are written anew. Keys that an
// older text lacks are added in their places, with the defaults that the chart was drawn with.
QString withChartChanges(QStringView text, const ChartSettings &before, const ChartSettings &after);

// The ends and the step of a scale are stored by FloatToStrPoint(), and shown as "1.234,50"; a field is shown as it is.
QString shownChartValue(QStringView stored);
double chartValue(QStringView stored); // 0 for a field

// The name in "[NAME]", and an empty text for a number.
QStringView chartField(QStringView value);
