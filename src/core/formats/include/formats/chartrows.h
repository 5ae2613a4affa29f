#pragma once

#include <QDate>
#include <QList>
#include <QStringList>

// The rows of a chart: "X;V1;C1;V2;C2" with a value and a colour for each series.

struct ChartPoint
{
    double value = 0;
    int color = -1; // -1: the colour of its series
};

struct ChartRow
{
    QString x;                // a text without its quotes, a number with ".", or "ddmmyyyy"
    QList<ChartPoint> points; // one for each series
    bool isUnread = false;    // x is the text as it was written, since its type can't be
};

// At most so many rows, to be drawn: both values are read as fields of their types are. A value that a row lacks, or
// that is wrong as a number, counts as 0; a missing date is today's. Types are "x type,y type", as the field keeps
// them.
QList<ChartRow> chartRows(QStringView rows, QStringView types, int series, int count, QDate today,
                          QStringList *wrong = nullptr);

// The canonical rows: types, count of values and number forms as the field wants them. With padRows missing rows are
// added up to the count.
QString NormaliseGraphRows(QStringView rows, QStringView types, int series, int count, bool padRows, QDate today);

// One stored row for a dialog that edits it, with a point for each series; and back. What would part the values of a
// row (";" and double quotes) is no part of a text.
ChartRow editedChartRow(QStringView row, QStringView types, int series, QDate today);
QString storedChartRow(const ChartRow &row, QStringView types);
bool fitsChartRow(QStringView text); // whether it may be typed or pasted as the text of x
