#include "dotline.h"

#include <QPainterPath>
#include <QTransform>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

QPoint dotAt(QPointF place)
{
    const auto whole = [](double value) { return int(std::clamp(std::floor(value), -1e8, 1e8)); };
    return {whole(place.x()), whole(place.y())};
}

bool hasCurves(const QPainterPath &path)
{
    for (int i = 0; i < path.elementCount(); ++i)
        if (path.elementAt(i).isCurveTo())
            return true;
    return false;
}

} // namespace

DotLine::DotLine(const QRect &page, std::vector<int> dashLengths)
    : page(page), dashes(std::move(dashLengths)), period(std::accumulate(dashes.begin(), dashes.end(), 0))
{
}

void DotLine::follow(const QPainterPath &path)
{
    constexpr double Finer = 8; // curves are cut into pieces that are small beside a dot
    const bool curved = hasCurves(path);
    for (const QPolygonF &polygon : path.toSubpathPolygons(QTransform::fromScale(Finer, Finer))) {
        const QPolygonF points = QTransform::fromScale(1 / Finer, 1 / Finer).map(polygon);
        travelled = 0;
        if (curved)
            curve(points);
        else
            for (qsizetype i = 1; i < points.size(); ++i)
                line(dotAt(points[i - 1]), dotAt(points[i]));
    }
}

// In runs along its longer side.
void DotLine::line(QPoint from, QPoint to)
{
    const QPoint way = to - from;
    const bool flat = std::abs(way.x()) >= std::abs(way.y());
    const int count = flat ? std::abs(way.x()) : std::abs(way.y());
    if (count == 0)
        return;
    const double unit = std::hypot(way.x(), way.y()) / count;
    const int forward = (flat ? way.x() : way.y()) > 0 ? 1 : -1;
    const qint64 rise = flat ? way.y() : way.x();
    // Only what lies on the page is walked, however far the line goes.
    const int start = flat ? from.x() : from.y(), low = flat ? page.left() : page.top(),
              high = flat ? page.right() : page.bottom();
    const int first = std::max(0, forward > 0 ? low - start : start - high),
              last = std::min(count, forward > 0 ? high - start + 1 : start - low + 1);
    for (int i = first; i < last;) {
        // The run ends where the line changes its row or the dash its state.
        const auto across = [&](int n) {
            return int((2 * rise * n + (rise >= 0 ? count : -count)) / (2 * qint64(count)));
        };
        const int row = across(i);
        const bool inked = inkedAt(travelled + i * unit);
        int next = rise == 0 && dashes.empty() ? last : i + 1;
        while (next < last && across(next) == row && inkedAt(travelled + next * unit) == inked)
            ++next;
        if (inked) {
            const QRect run(forward > 0 ? i : 1 - next, row, next - i, 1);
            const QRect turned = flat ? run : QRect(run.y(), run.x(), run.height(), run.width());
            runs.push_back(turned.translated(from));
        }
        i = next;
    }
    travelled += std::hypot(way.x(), way.y());
}

// Every dot that the curve passes, without the corners of its steps: so a small circle is even on all sides.
void DotLine::curve(const QPolygonF &points)
{
    struct Dot
    {
        QPoint place;
        double distance;
    };
    std::vector<Dot> dots;
    for (qsizetype i = 1; i < points.size(); ++i) {
        const QPointF way = points[i] - points[i - 1];
        const double length = std::hypot(way.x(), way.y());
        if (QRectF(points[i - 1], points[i]).normalized().adjusted(-1, -1, 1, 1).intersects(page)) {
            const int steps = std::max(1, int(std::ceil(length * 4)));
            for (int step = 0; step <= steps; ++step) {
                const Dot dot{dotAt(points[i - 1] + way * step / steps), travelled + length * step / steps};
                if (!dots.empty() && dots.back().place == dot.place)
                    continue;
                if (dots.size() > 1) {
                    const QPoint jump = dot.place - dots[dots.size() - 2].place;
                    if (std::max(std::abs(jump.x()), std::abs(jump.y())) <= 1)
                        dots.pop_back();
                }
                dots.push_back(dot);
            }
        }
        travelled += length;
    }
    for (const Dot &dot : dots)
        if (inkedAt(dot.distance))
            runs.emplace_back(dot.place, QSize(1, 1));
}

bool DotLine::inkedAt(double distance) const
{
    if (dashes.empty())
        return true;
    double rest = std::fmod(distance, period);
    bool inked = true;
    for (const int length : dashes) {
        if (rest < length)
            return inked;
        rest -= length;
        inked = !inked;
    }
    return inked;
}
