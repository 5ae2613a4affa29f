#pragma once

#include <QPolygonF>
#include <QRect>

#include <vector>

class QPainterPath;

// The dots that a pen of one dot touches. A line leaves out its last one; dashes go on from line to line.
class DotLine
{
public:
    DotLine(const QRect &page, std::vector<int> dashes);

    void follow(const QPainterPath &path);
    std::vector<QRect> takeRuns() { return std::move(runs); }

private:
    void line(QPoint from, QPoint to);
    void curve(const QPolygonF &points);
    bool inkedAt(double distance) const;

    QRect page;
    std::vector<int> dashes; // lengths drawn and left out by turns
    int period = 0;
    double travelled = 0;
    std::vector<QRect> runs;
};
