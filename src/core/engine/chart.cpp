#include "engine/chart.h"

#include "chartarea.h"
#include "chartplot.h"

#include <algorithm>
#include <numeric>

namespace {

// A caption at the upper or lower edge takes its height from what is left for the chart.
void drawCaption(ChartArea &area, const ChartCaption &caption, QRect &free, bool above)
{
    if (!caption.visible || caption.text.isEmpty())
        return;
    const int gap = area.pixels(3);
    const bool isFramed = caption.border.visible || caption.backColor != White || caption.brushStyle > ClearPattern;
    const int inset = isFramed ? gap : 0;
    const QSize text = area.textSize(caption.text, caption.font) + QSize(2 * inset, 2 * gap);
    const int height = qMin(text.height(), free.height());
    const int width = qMin(text.width(), free.width());
    const int room = free.width() - width;
    const int x = free.x() + (caption.alignment == 0 ? 0 : caption.alignment == 1 ? room / 2 : room);
    // A caption that doesn't float stretches over the whole width.
    const int y = above ? free.y() : free.y() + free.height() - height;
    const QRect frame = caption.floating ? QRect(x, y, width, height) : QRect(free.x(), y, free.width(), height);
    if (caption.backColor != White)
        area.box(frame, caption.backColor, -1);
    area.hatch(frame, caption.brushColor, caption.brushStyle);
    area.text(frame.adjusted(inset, 0, -inset, 0), caption.text, caption.font, caption.alignment);
    area.border(frame, caption.border);
    free.setHeight(free.height() - height - gap);
    if (above)
        free.translate(0, height + gap);
}

void drawPanel(ChartArea &area, const ChartSettings &settings)
{
    const QRect whole(0, 0, area.width(), area.height());
    if (!settings.gradient) {
        if (settings.panelColor != White)
            area.box(whole, settings.panelColor, -1);
    } else {
        constexpr int Bands = 48;
        const auto mixed = [&settings](int band) {
            int color = 0;
            for (int shift = 0; shift < 24; shift += 8) {
                const int from = settings.gradientStart >> shift & 255, to = settings.gradientEnd >> shift & 255;
                color |= (from + (to - from) * band / (Bands - 1)) << shift;
            }
            return color;
        };
        for (int band = 0; band < Bands; ++band) {
            const int top = area.height() * band / Bands, bottom = area.height() * (band + 1) / Bands;
            area.box({0, top, area.width(), bottom - top}, mixed(band), -1);
        }
    }
    if (settings.panelBorder)
        area.border(whole.adjusted(0, 0, -1, -1), {.visible = true});
}

struct LegendEntry
{
    QString text;
    int color;
    int patternColor = White, pattern = 0; // as on the bars
};

QList<LegendEntry> legendEntries(const ChartSettings &settings, const QList<ChartRow> &rows)
{
    QList<LegendEntry> entries;
    const ChartSeries &first = settings.series[0];
    const auto number = [&settings](double value) { return chartNumber(value, settings.y.valuesFormat); };
    // A pie lists its slices, and so does the list of the first series' values. A legend that chooses by itself does
    // where the bars of a single series have their own colours, which would mean nothing without.
    const bool ownColors = std::ranges::any_of(
        rows, [](const ChartRow &row) { return !row.points.isEmpty() && row.points[0].color >= 0; });
    const bool isAutomatic = settings.legendKind == 0 && settings.seriesCount == 1 && ownColors;
    if (first.type == ChartSeries::Pie || settings.legendKind == 2 || isAutomatic) {
        for (int row = 0; row < rows.size(); ++row) {
            const QString label = chartLabel(settings, rows[row]);
            const double value = rows[row].points.isEmpty() ? 0 : rows[row].points[0].value;
            entries +=
                {settings.legendKind == 2 ? number(value) + u' ' + label : label,
                 first.type == ChartSeries::Pie ? sliceColor(settings, rows, row) : pointColor(settings, rows[row], 0)};
        }
        return entries;
    }
    bool anyNamed = false;
    for (int i = 0; i < settings.seriesCount; ++i)
        anyNamed = anyNamed || settings.series[size_t(i)].inLegend;
    for (int i = 0; i < settings.seriesCount; ++i) {
        const ChartSeries &series = settings.series[size_t(i)];
        if (anyNamed && !series.inLegend)
            continue;
        const bool lastValue = settings.legendKind == 3 && !rows.isEmpty() && i < rows.last().points.size();
        LegendEntry entry{lastValue ? number(rows.last().points[i].value) + u' ' + series.description
                                    : series.description,
                          series.color};
        if (series.type == ChartSeries::Bar) {
            entry.pattern = series.patternStyle;
            entry.patternColor = series.patternColor;
        }
        entries += entry;
    }
    return entries;
}

void drawLegend(ChartArea &area, const ChartSettings &settings, const QList<ChartRow> &rows, QRect &free)
{
    const QList<LegendEntry> entries = legendEntries(settings, rows);
    if (!settings.legendVisible || entries.isEmpty())
        return;
    const int gap = area.pixels(4), line = area.textSize(QStringLiteral("X"), settings.legendFont).height();
    const int mark = qMax(line / 2, line * settings.legendColorWidth / 10);
    const bool beside = settings.legendPosition < 2;
    // One below the other beside the chart; else in a line, or in columns where that is too long.
    std::vector<int> widths;
    for (const LegendEntry &entry : entries)
        widths.push_back(mark + gap + area.textSize(entry.text, settings.legendFont).width());
    const int widest = *std::ranges::max_element(widths);
    const int together = std::accumulate(widths.begin(), widths.end(), int(2 * gap * widths.size()));
    const bool isLine = !beside && together <= free.width();
    const int columns = beside ? 1 : qMax(1, free.width() / (widest + 2 * gap));
    std::vector<QRect> places;
    QPoint next(gap, gap);
    QSize size;
    for (const int width : widths) {
        if (!isLine && !places.empty() && places.size() % size_t(columns) == 0)
            next = {gap, next.y() + line};
        places.emplace_back(next, QSize(width, line));
        size = size.expandedTo({next.x() + width + gap, next.y() + line + gap});
        next.rx() += (isLine ? width : widest) + 2 * gap;
    }
    size = size.boundedTo({beside ? free.width() / 2 : free.width(), free.height()});
    const int distance = gap + area.pixels(settings.legendDistance);
    QRect frame(free.topLeft(), size);
    if (beside) {
        frame.moveTop(free.y() + free.height() * settings.legendMargin / 100);
        frame.moveTop(qMax(free.y(), qMin(frame.y(), free.y() + free.height() - frame.height())));
        if (settings.legendPosition == 1)
            frame.moveLeft(free.x() + free.width() - size.width());
        free.setWidth(free.width() - size.width() - distance);
        if (settings.legendPosition == 0)
            free.translate(size.width() + distance, 0);
    } else {
        frame.moveLeft(free.x() + (free.width() - size.width()) / 2);
        if (settings.legendPosition == 3)
            frame.moveTop(free.y() + free.height() - size.height());
        free.setHeight(free.height() - size.height() - distance);
        if (settings.legendPosition == 2)
            free.translate(0, size.height() + distance);
    }
    if (settings.legendBorder.visible && settings.legendShadow > 0)
        area.box(frame.translated(area.pixels(settings.legendShadow), area.pixels(settings.legendShadow)), 0x808080,
                 -1);
    area.box(frame, settings.legendBackColor, -1);
    area.border(frame, settings.legendBorder);
    for (size_t i = 0; i < places.size(); ++i) {
        const QRect place = places[i].translated(frame.topLeft());
        if (place.y() + line > frame.y() + frame.height())
            break;
        const LegendEntry &entry = entries[qsizetype(i)];
        const int height = entry.pattern > ClearPattern ? line * 3 / 4 : line / 2; // a pattern needs room to be known
        const QRect sample(place.x(), place.y() + (line - height) / 2, mark, height);
        if (entry.pattern != ClearPattern)
            area.box(sample, entry.color, -1);
        area.hatch(sample, entry.patternColor, entry.pattern);
        area.box(sample, -1, Black);
        area.text(place.adjusted(mark + gap, 0, 0, 0), entry.text, settings.legendFont, 0);
    }
}

} // namespace

void DrawChart(RenderState &state, const TobGraphic &graphic, Canvas &canvas)
{
    if (!state.DesignMode && state.IsObjectHidden(graphic.Visible))
        return;
    const QRect place(graphic.Left, graphic.Top, graphic.Width, graphic.Height);
    if (place.isEmpty())
        return;
    const ChartSettings &settings = graphic.Settings;
    const QString &source = graphic.Values == QLatin1String("DESIGN") ? settings.sampleRows : graphic.Values;
    QStringList wrong;
    QList<ChartRow> rows =
        chartRows(source, settings.valueTypes, settings.seriesCount, settings.rows, graphic.Today, &wrong);
    const QString whose = QStringLiteral("Gráfico do campo %1: ").arg(graphic.Field);
    if (!wrong.isEmpty())
        state.Problems.push_back(
            {FaultKind::ChartValue,
             whose + QStringLiteral("\"%1\" não é um número").arg(wrong.join(QStringLiteral("\", \""))),
             graphic.Field});
    const bool hasDates = settings.valueTypes.startsWith(QLatin1String("Date"));
    for (const ChartRow &row : std::as_const(rows))
        if (row.isUnread)
            state.Problems.push_back({FaultKind::ChartValue,
                                      whose + QStringLiteral("\"%1\" não é %2 e sai como está escrito")
                                                  .arg(row.x, hasDates ? u"uma data" : u"um número"),
                                      graphic.Field});
    if (settings.pointsPerPage > 0 && rows.size() > settings.pointsPerPage)
        rows.resize(settings.pointsPerPage);

    canvas.pushClip(place);
    ChartArea area(canvas, place, graphic.Rotation);
    drawPanel(area, settings);
    QRect free(area.width() * settings.left / 100, area.height() * settings.top / 100, 0, 0);
    free.setSize({area.width() * (100 - settings.left - settings.right) / 100,
                  area.height() * (100 - settings.top - settings.bottom) / 100});
    drawCaption(area, settings.title, free, true);
    drawCaption(area, settings.footer, free, false);
    drawLegend(area, settings, rows, free);
    if (settings.threeD && settings.zoom > 0 && settings.zoom < 100) {
        const QSize kept(free.width() * settings.zoom / 100, free.height() * settings.zoom / 100);
        free.translate((free.width() - kept.width()) / 2, (free.height() - kept.height()) / 2);
        free.setSize(kept);
    }
    if (!rows.isEmpty() && free.width() > 0 && free.height() > 0) {
        if (settings.series[0].type == ChartSeries::Pie)
            drawPie(area, settings, rows, free);
        else
            drawPlot(area, settings, rows, free);
    }
    canvas.popClip();
}
