#include "output/pagemarks.h"

#include "platform/rounding.h"

#include <algorithm>

namespace {

int bottomOf(const QRect &box)
{
    return box.y() + box.height();
}

// A text has one line of its region's height, more or less.
bool isIn(const QRect &hit, const QRect &region)
{
    if (hit.x() < region.x() || hit.x() > region.x() + region.width())
        return false;
    const int height = std::max(bottomOf(hit), bottomOf(region)) - std::min(hit.y(), region.y());
    return scaleHalfEven(region.height(), 3, 4) <= height && height <= scaleHalfEven(region.height(), 5, 4);
}

} // namespace

void PageMarks::setPage(QList<QRect> pageRegions, QList<QRect> pageHits)
{
    regions = std::move(pageRegions);
    hits = std::move(pageHits);
    clear();
}

void PageMarks::clear()
{
    markedRegion = markedHit = -1;
}

QRect PageMarks::region() const
{
    return regions.value(markedRegion);
}

QRect PageMarks::hit() const
{
    return hits.value(markedHit);
}

void PageMarks::markRegionAt(QPoint at)
{
    clear();
    const auto holds = [at](const QRect &box) {
        return box.x() <= at.x() && at.x() <= box.x() + box.width() && box.y() <= at.y() && at.y() <= bottomOf(box);
    };
    if (const auto found = std::ranges::find_if(regions, holds); found != regions.end() && !found->isEmpty())
        markedRegion = found - regions.begin();
}

bool PageMarks::markNextRegion()
{
    markedHit = -1;
    if (markedRegion + 1 >= regions.size())
        return false;
    ++markedRegion;
    return true;
}

bool PageMarks::markPreviousRegion()
{
    markedHit = -1;
    if (regions.isEmpty() || markedRegion == 0)
        return false;
    markedRegion = (markedRegion < 0 ? regions.size() : markedRegion) - 1;
    return true;
}

bool PageMarks::markHit(qsizetype index)
{
    if (index >= hits.size())
        return false;
    markedHit = index;
    const auto found = std::ranges::find_if(regions, [this](const QRect &region) { return isIn(hit(), region); });
    markedRegion = found == regions.end() ? -1 : found - regions.begin();
    return true;
}

bool PageMarks::markFirstHit()
{
    return markHit(0);
}

bool PageMarks::markNextHit()
{
    if (markedHit >= 0 || markedRegion < 0)
        return markHit(markedHit + 1);
    const int top = region().y();
    const auto found =
        std::ranges::find_if(hits, [top](const QRect &box) { return bottomOf(box) - box.height() / 2 >= top; });
    return markHit(found - hits.begin());
}
