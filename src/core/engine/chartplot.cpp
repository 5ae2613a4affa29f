#include "chartplot.h"

#include <algorithm>

namespace {

constexpr int GridColor = 0xB0B0B0;

int darker(int color) // three quarters of the light
{
    return color - ((color >> 2) & 0x3F3F3F);
}

// The values written beside points, columns and slices.
class ValueMarks
{
public:
    ValueMarks(ChartArea &onto, const ChartSeries &of) : area(onto), series(of) {}

    QSize size(const QString &text) const
    {
        return area.textSize(text, series.markFont) + QSize(2 * area.pixels(3), 0);
    }

    // At the first of the places where it covers no other.
    void add(std::vector<QRect> &taken, const std::vector<QPoint> &places, const QString &text)
    {
        const QSize own = size(text);
        const auto isFree = [&](QPoint place) {
            return std::ranges::none_of(taken, [&](const QRect &other) { return other.intersects({place, own}); });
        };
        const auto chosen = std::ranges::find_if(places, isFree);
        const QRect frame(chosen == places.end() ? *places.begin() : *chosen, own);
        taken.push_back(frame);
        area.box(frame, series.markColor, series.markBorder ? Black : -1);
        area.text(frame, text, series.markFont);
    }

private:
    ChartArea &area;
    const ChartSeries &series;
};

// One chart with axes: where its values and rows lie.
class Plot
{
public:
    Plot(ChartArea &onto, const ChartSettings &with, const QList<ChartRow> &of, const QRect &free)
        : area(onto), settings(with), rows(of), gap(area.pixels(3)),
          scale(with, of, qMax(1, free.height() / valueDistance())), rowFont(with.x.labelFont)
    {
        depth = settings.threeD ? free.height() * settings.depth / 400 : 0;
        layOut(free);
    }

    void draw()
    {
        walls();
        grid();
        if (scale.minimum < 0 && scale.maximum > 0)
            area.line({plot.x(), yOf(0)}, {right(), yOf(0)}, Black, 0, area.thin());
        for (int row = 0; row < rows.size(); ++row) // the depth of each lies behind the next one
            for (int i = 0; i < settings.seriesCount; ++i)
                if (settings.series[size_t(i)].type == ChartSeries::Bar)
                    drawBar(row, i);
        valueAxis(); // an axis in the middle of the chart would be lost behind its bars
        rowAxis();
        for (int i = 0; i < settings.seriesCount; ++i) {
            if (settings.series[size_t(i)].type == ChartSeries::Line)
                curve(i);
            helperLines(i);
        }
        const QRect whole(0, 0, area.width(), area.height()); // no mark leaves it or covers the labels of the rows
        std::vector<QRect> taken{whole.translated(0, -whole.height()), whole.translated(0, bottom())};
        for (int i = 0; i < settings.seriesCount; ++i)
            if (settings.series[size_t(i)].marksVisible)
                marks(i, taken);
        if (settings.chartBorder)
            area.border(plot, {.visible = true});
    }

private:
    int labelHeight(const ChartAxis &axis) const { return area.textSize(QStringLiteral("0"), axis.labelFont).height(); }

    // From one value of the scale to the next. Ten percent, what new charts have, leave a line free between labels.
    int valueDistance() const
    {
        const int percent = qBound(0, settings.y.labelMinimumSpace, 100);
        int label = labelHeight(settings.y);
        if (settings.y.labelAngle % 180 != 0)
            for (const ChartRow &row : rows)
                for (const ChartPoint &point : row.points)
                    label = qMax(
                        label,
                        area.textSize(chartNumber(point.value, settings.y.valuesFormat), settings.y.labelFont).width());
        return qMax(1, label * (10 + percent) / 10 + area.pixels(settings.y.labelSpace));
    }

    // Stretched labels have one size of letters, the largest with which each row has its label. It fills the height
    // that labels are given, or else grows to twice its own.
    void stretchRowLabels(int room)
    {
        constexpr int Smallest = 4, Largest = 200;
        const ChartAxis &axis = settings.x;
        const int height = axis.labelSize > 0 ? area.pixels(axis.labelSize) : 2 * rowLabels().height();
        const auto share = [&] { // of the place that the labels would take
            const QSize size = rowLabels();
            const int along = size.width() * (100 + axis.labelMinimumSpace) / 100 + gap;
            return qMax(double(along) / qMax(1, room), double(size.height()) / qMax(1, height));
        };
        rowFont.size = qBound(Smallest, int(rowFont.size / qMax(share(), 0.01)), Largest);
        while (rowFont.size > Smallest && share() > 1)
            --rowFont.size;
    }

    QSize rowLabels() const // the largest
    {
        QSize most(1, 1);
        for (int row = 0; row < rows.size(); ++row)
            most = most.expandedTo(rowLabelSize(row, rowFont));
        return most;
    }

    void layOut(QRect free)
    {
        const auto titleHeight = [this](const ChartAxis &axis) {
            return axis.title.isEmpty() ? 0 : area.textSize(axis.title, axis.titleFont).height() + gap;
        };
        int left = 0, bottom = 0;
        if (settings.y.visible) {
            left = titleHeight(settings.y) + area.pixels(settings.y.tickLength) + gap;
            int widest = 0;
            for (int i = 0; settings.y.labelsVisible && i <= scale.steps(); ++i) {
                const QSize text = area.textSize(valueLabel(i), settings.y.labelFont);
                widest = qMax(widest, settings.y.labelAngle % 180 == 0 ? text.width() : text.height());
            }
            left += widest;
        }
        if (settings.x.visible) {
            bottom = titleHeight(settings.x) + area.pixels(settings.x.tickLength) + gap +
                     area.pixels(settings.x.labelSpace) + area.thin();
            if (settings.x.labelsVisible) {
                if (settings.x.labelStretch)
                    stretchRowLabels((free.width() - left - depth) / int(rows.size()));
                xLabels = settings.x.labelSize > 0 ? area.pixels(settings.x.labelSize) : rowLabels().height();
                bottom += xLabels;
            }
        }
        int top = labelHeight(settings.y) / 2;
        for (int i = 0; i < settings.seriesCount; ++i)
            if (settings.series[size_t(i)].marksVisible)
                top = qMax(top, area.textSize(QStringLiteral("0"), settings.series[size_t(i)].markFont).height());
        plot = free.adjusted(left, depth + top, -depth, -bottom);
        if (plot.width() < 1 || plot.height() < 1)
            plot = free;
        // An axis may take a part of the room only.
        const auto part = [](int start, int length, int percent) { return start + length * percent / 100; };
        const QRect whole = plot;
        if (settings.y.end > settings.y.start)
            plot.setRect(plot.x(), part(whole.y(), whole.height(), settings.y.start), plot.width(),
                         whole.height() * (settings.y.end - settings.y.start) / 100);
        if (settings.x.end > settings.x.start)
            plot.setRect(part(whole.x(), whole.width(), settings.x.start), plot.y(),
                         whole.width() * (settings.x.end - settings.x.start) / 100, plot.height());
        const int margin = settings.sideMargin ? plot.width() / qMax(1, int(rows.size()) * 8) : 0;
        firstX = plot.x() + margin;
        rowsWidth = plot.width() - 2 * margin;
    }

    QString valueLabel(int step) const
    {
        return chartNumber(scale.minimum + step * scale.step, settings.y.valuesFormat);
    }
    int right() const { return plot.x() + plot.width(); }
    int bottom() const { return plot.y() + plot.height(); }
    int yOf(double value) const { return bottom() - int(qBound(0.0, scale.share(value), 1.0) * plot.height() + 0.5); }
    int rowStart(int row) const { return firstX + int(qint64(rowsWidth) * row / rows.size()); }
    int rowCentre(int row) const { return (rowStart(row) + rowStart(row + 1)) / 2; }

    void walls()
    {
        const QPoint back(depth, -depth);
        if (settings.backWall.visible)
            area.box(plot.translated(back), settings.backWall.color, Black);
        if (settings.leftWall.visible && depth > 0)
            area.polygon(
                {plot.topLeft(), plot.topLeft() + back, QPoint(plot.x(), bottom()) + back, {plot.x(), bottom()}},
                settings.leftWall.color, Black);
        if (settings.bottomWall.visible && depth > 0)
            area.polygon({{plot.x(), bottom()},
                          QPoint(plot.x(), bottom()) + back,
                          QPoint(right(), bottom()) + back,
                          {right(), bottom()}},
                         settings.bottomWall.color, Black);
    }

    void grid()
    {
        for (int i = 0; settings.y.grid && i <= scale.steps(); ++i) {
            const int y = yOf(scale.minimum + i * scale.step), next = yOf(scale.minimum + (i + 1) * scale.step);
            const int at = settings.y.gridCentred ? (y + next) / 2 : y;
            area.line({plot.x(), at}, {plot.x() + depth, at - depth}, GridColor);
            area.line({plot.x() + depth, at - depth}, {right() + depth, at - depth}, GridColor, depth > 0 ? 0 : 2);
        }
        for (int row = 0; settings.x.grid && row < rows.size(); ++row) {
            const int at = (settings.x.gridCentred ? rowStart(row + 1) : rowCentre(row)) + depth;
            area.line({at, plot.y() - depth}, {at, bottom() - depth}, GridColor, 2);
        }
    }

    void valueAxis()
    {
        const ChartAxis &axis = settings.y;
        if (!axis.visible)
            return;
        const int x = plot.x() + plot.width() * axis.position / 100;
        const int tick = area.pixels(axis.tickLength);
        for (int i = 0; i <= scale.steps(); ++i) {
            const int y = yOf(scale.minimum + i * scale.step);
            area.line({x - tick, y}, {x, y}, Black, 0, area.thin());
            for (int minor = 1; minor <= axis.minorTicks && i < scale.steps(); ++minor) {
                const int at = yOf(scale.minimum + (i + double(minor) / (axis.minorTicks + 1)) * scale.step);
                area.line({x - area.pixels(axis.minorTickLength), at}, {x, at}, Black, 0, area.thin());
            }
            if (!axis.labelsVisible)
                continue;
            const QString label = valueLabel(i);
            QSize size = area.textSize(label, axis.labelFont);
            if (axis.labelAngle % 180 != 0)
                size.transpose();
            area.text({x - tick - gap - size.width(), y - size.height() / 2, size.width(), size.height()}, label,
                      axis.labelFont, 2, axis.labelAngle);
        }
        area.line({x, plot.y()}, {x, bottom()}, Black, 0, area.thin());
        if (!axis.title.isEmpty()) {
            const int height = area.textSize(axis.title, axis.titleFont).height();
            int labels = 0;
            for (int i = 0; axis.labelsVisible && i <= scale.steps(); ++i)
                labels = qMax(labels, area.textSize(valueLabel(i), axis.labelFont).width());
            area.text({x - tick - 2 * gap - labels - height, plot.y(), height, plot.height()}, axis.title,
                      axis.titleFont, 1, 90);
        }
    }

    QSize rowLabelSize(int row, const ChartFont &font) const
    {
        const QSize size = area.textSize(chartLabel(settings, rows[row]), font);
        return settings.x.labelAngle % 180 == 0 ? size : size.transposed();
    }

    // Every row has its label, or every second, third ... where they would run into each other. The widths of small
    // letters differ on a screen and on paper, those of letters twelve times as large hardly do.
    int labelledRows() const
    {
        const int times = settings.x.labelStretch ? 1 : 12; // stretched ones have their room
        ChartFont large = rowFont;
        large.size *= times;
        std::vector<int> widths;
        for (int row = 0; row < rows.size(); ++row)
            widths.push_back(rowLabelSize(row, large).width() * (100 + settings.x.labelMinimumSpace) / 100 +
                             times * gap / 3);
        for (int step = 1; step < rows.size(); ++step) {
            const qint64 room = qint64(2) * times * rowsWidth * step / rows.size();
            bool fits = true;
            for (int row = step; row < rows.size() && fits; row += step)
                fits = widths[size_t(row)] + widths[size_t(row - step)] <= room;
            if (fits)
                return step;
        }
        return int(rows.size());
    }

    void rowAxis()
    {
        const ChartAxis &axis = settings.x;
        if (!axis.visible)
            return;
        const int y = bottom() - plot.height() * axis.position / 100;
        const int tick = area.pixels(axis.tickLength);
        const int labelStep = axis.labelsVisible ? labelledRows() : 1;
        for (int row = 0; row < rows.size(); ++row) {
            const int x = rowCentre(row);
            area.line({x, y}, {x, y + tick}, Black, 0, area.thin());
            for (int minor = 1; minor <= axis.minorTicks && row + 1 < rows.size(); ++minor) {
                const int at = x + (rowCentre(row + 1) - x) * minor / (axis.minorTicks + 1);
                area.line({at, y}, {at, y + area.pixels(axis.minorTickLength)}, Black, 0, area.thin());
            }
            if (!axis.labelsVisible || row % labelStep != 0)
                continue;
            const QString label = chartLabel(settings, rows[row]);
            const QSize size = rowLabelSize(row, rowFont);
            area.text(
                {x - size.width() / 2, y + tick + gap + area.pixels(axis.labelSpace), size.width(), size.height()},
                label, rowFont, 1, axis.labelAngle);
        }
        area.line({plot.x(), y}, {right(), y}, Black, 0, area.thin());
        if (!axis.title.isEmpty()) {
            const QSize size = area.textSize(axis.title, axis.titleFont);
            area.text(
                {plot.x(), y + tick + 2 * gap + area.pixels(axis.labelSpace) + xLabels, plot.width(), size.height()},
                axis.title, axis.titleFont);
        }
    }

    // The column of a series in a row.
    QRect bar(int row, int series) const
    {
        int columns = 0, place = 0;
        double from = 0;
        for (int i = 0; i < settings.seriesCount; ++i) {
            if (settings.series[size_t(i)].type != ChartSeries::Bar)
                continue;
            if (i < series && settings.stacked &&
                (rows[row].points[i].value < 0) == (rows[row].points[series].value < 0))
                from += rows[row].points[i].value;
            place += i < series;
            ++columns;
        }
        if (settings.stacked) {
            columns = 1;
            place = 0;
        }
        const int room = rowStart(row + 1) - rowStart(row), width = room * settings.barWidth / 100;
        const int x = rowStart(row) + (room - width) / 2 + room * settings.barOffset / 100;
        const int left = x + width * place / columns;
        const int base = yOf(qMax(scale.minimum, from)), end = yOf(from + rows[row].points[series].value);
        return {left, qMin(base, end), qMax(1, x + width * (place + 1) / columns - left), std::abs(base - end)};
    }

    void drawBar(int row, int index)
    {
        const ChartSeries &series = settings.series[size_t(index)];
        const int outline = series.barBorder ? Black : -1;
        const QRect column = bar(row, index);
        const int color = pointColor(settings, rows[row], index);
        if (depth > 0 && column.height() > 0) {
            const int side = qMax(1, depth / qMax(1, settings.seriesCount)), x = column.x() + column.width();
            const QPoint back(side, -side);
            area.polygon({column.topLeft(), column.topLeft() + back, QPoint(x, column.y()) + back, {x, column.y()}},
                         color, outline);
            area.polygon({{x, column.y()},
                          QPoint(x, column.y()) + back,
                          QPoint(x, column.y() + column.height()) + back,
                          {x, column.y() + column.height()}},
                         darker(color), outline);
        }
        if (series.patternStyle != ClearPattern)
            area.box(column, color, -1);
        area.hatch(column, series.patternColor, series.patternStyle);
        area.box(column, -1, outline);
    }

    // Between the points of a series; a band where the chart has depth.
    void curve(int index)
    {
        const QPoint back(depth / 2, -depth / 2);
        const ChartSeries &series = settings.series[size_t(index)];
        const auto at = [&](int row) { return QPoint(rowCentre(row), yOf(rows[row].points[index].value)); };
        for (int row = 1; row < rows.size(); ++row) {
            const QPoint from = at(row - 1), to = at(row);
            const int color = pointColor(settings, rows[row], index);
            if (depth > 0)
                area.polygon({from, from + back, to + back, to}, from.y() < to.y() ? darker(color) : color,
                             darker(darker(color)));
            else
                area.line(from, to, color, 0, area.pixels(2));
        }
        const int radius = area.pixels(3);
        for (int row = 0; row < rows.size() && (series.marksVisible || rows.size() == 1) && depth == 0; ++row)
            area.slice({at(row) - QPoint(radius, radius), QSize(2 * radius, 2 * radius)}, 0, 360,
                       pointColor(settings, rows[row], index), -1);
    }

    void helperLines(int index)
    {
        const ChartSeries &series = settings.series[size_t(index)];
        double least = rows[0].points[index].value, most = least, sum = 0;
        for (const ChartRow &row : rows) {
            least = qMin(least, row.points[index].value);
            most = qMax(most, row.points[index].value);
            sum += row.points[index].value;
        }
        const auto across = [&](bool wanted, double value) {
            if (wanted)
                area.line({plot.x(), yOf(value)}, {right(), yOf(value)}, series.color, 1);
        };
        across(series.minimumLine, least);
        across(series.averageLine, sum / double(rows.size()));
        across(series.maximumLine, most);
    }

    void marks(int index, std::vector<QRect> &taken)
    {
        const ChartSeries &series = settings.series[size_t(index)];
        ValueMarks marks(area, series);
        for (int row = 0; row < rows.size(); ++row) {
            const double value = rows[row].points[index].value;
            const QString label = chartNumber(value, settings.y.valuesFormat);
            const QSize size = marks.size(label);
            const bool isBar = series.type == ChartSeries::Bar, isDown = isBar && value < 0;
            const QRect of = isBar ? bar(row, index) : QRect(rowCentre(row), yOf(value) - gap, 0, 2 * gap);
            const int x = qMax(0, qMin(of.x() + (of.width() - size.width()) / 2, area.width() - size.width()));
            const int y = isBar && settings.stacked ? of.y() + (of.height() - size.height()) / 2 // the next one follows
                          : isDown                  ? of.y() + of.height() + gap
                                                    : of.y() - gap - size.height();
            // By half lines away from its point, or on the other side of it; there, a stack has its other layers.
            const int step = (isDown ? size.height() : -size.height()) / 2;
            std::vector<QPoint> places;
            for (int away = 0; away < 12; ++away) {
                places.emplace_back(x, y + away * step);
                if (!settings.stacked)
                    places.emplace_back(x, y - (4 + away) * step);
            }
            // Those that would cover the title come last.
            std::ranges::stable_partition(
                places, [&](QPoint place) { return place.y() >= plot.y() - depth - gap - size.height(); });
            marks.add(taken, places, label);
        }
    }

    ChartArea &area;
    const ChartSettings &settings;
    const QList<ChartRow> &rows;
    const int gap;
    const ChartScale scale;
    ChartFont rowFont;
    QRect plot;
    int depth = 0, xLabels = 0, firstX = 0, rowsWidth = 0;
};

} // namespace

int pointColor(const ChartSettings &settings, const ChartRow &row, int series)
{
    const int own = series < row.points.size() ? row.points[series].color : -1;
    return own >= 0 ? own : settings.series[size_t(series)].color;
}

// The slices of a pie take the colours of the series in turn when they have none of their own.
int sliceColor(const ChartSettings &settings, const QList<ChartRow> &rows, int row)
{
    const int own = rows[row].points.isEmpty() ? -1 : rows[row].points[0].color;
    return own >= 0 ? own : settings.series[size_t(row) % settings.series.size()].color;
}

void drawPlot(ChartArea &area, const ChartSettings &settings, const QList<ChartRow> &rows, QRect free)
{
    Plot(area, settings, rows, free).draw();
}

void drawPie(ChartArea &area, const ChartSettings &settings, const QList<ChartRow> &rows, QRect free)
{
    const ChartSeries &series = settings.series[0];
    double total = 0;
    for (const ChartRow &row : rows)
        total += qMax(0.0, row.points[0].value);
    if (total <= 0)
        return;
    ValueMarks marks(area, series);
    QSize rim; // for the values around the pie
    for (const ChartRow &row : rows)
        if (series.marksVisible)
            rim = rim.expandedTo(marks.size(chartNumber(row.points[0].value, settings.y.valuesFormat)));
    const int depth = settings.threeD ? free.height() * settings.depth / 200 : 0;
    const int diameter = qMin(free.width() - 2 * rim.width(), free.height() - 4 * rim.height() - depth);
    if (diameter < 2)
        return;
    // Seen from the side, a pie is a flat disc with an edge.
    const QSize size(diameter, settings.threeD ? diameter * 2 / 3 : diameter);
    const QRect circle(free.x() + (free.width() - size.width()) / 2,
                       free.y() + (free.height() - size.height() - depth) / 2, size.width(), size.height());
    const int outline = series.barBorder ? Black : -1;
    const auto slices = [&](const QRect &where, bool edge) {
        double from = 90;
        for (int row = 0; row < rows.size(); ++row) {
            const double angle = qMax(0.0, rows[row].points[0].value) / total * 360;
            const int color = sliceColor(settings, rows, row);
            if (angle > 0)
                area.slice(where, from, from + angle, edge ? darker(color) : color, edge ? -1 : outline);
            from += angle;
        }
    };
    for (int below = depth; below > 0; below -= area.pixels(1))
        slices(circle.translated(0, below), true);
    slices(circle, false);
    if (!series.marksVisible)
        return;
    std::vector<QRect> taken;
    double from = 90;
    for (const ChartRow &row : rows) {
        const double angle = qMax(0.0, row.points[0].value) / total * 360;
        const double middle = (from + angle / 2) * 3.14159265358979 / 180;
        from += angle;
        const QString label = chartNumber(row.points[0].value, settings.y.valuesFormat);
        const QSize size = marks.size(label);
        // Slices that are too thin for their values have them a line further out, or further along the rim.
        std::vector<QPoint> places;
        for (int i = 0; i < 24; ++i) {
            const double angle = middle + i / 2 * 0.09, distance = area.pixels(2) + i % 2 * size.height();
            const double x = (circle.width() + size.width()) / 2.0 + distance;
            const double y = (circle.height() + size.height()) / 2.0 + distance;
            places.push_back(circle.topLeft() +
                             QPoint((circle.width() - size.width()) / 2 + int(std::cos(angle) * x),
                                    (circle.height() - size.height()) / 2 - int(std::sin(angle) * y)));
        }
        marks.add(taken, places, label);
    }
}
