#pragma once

#include <QList>
#include <QRect>

// What is marked on the page that a preview shows: one of its regions, chosen with mouse or keys, and one place of the
// text that was searched. All in dots of the picture shown, from top to bottom and from left to right.
class PageMarks
{
public:
    // What drawing a page gave (PageOutcome). Nothing is marked then.
    void setPage(QList<QRect> pageRegions, QList<QRect> pageHits);
    void clear(); // Del, and every click before it marks anything

    QRect region() const; // null when none is marked
    QRect hit() const;

    void markRegionAt(QPoint at);
    // Ctrl+Down and Ctrl+Up. False when the page has no further one: the neighbour page comes, with its first or last.
    bool markNextRegion();
    bool markPreviousRegion();

    // The next place of the text on this page, from the marked region on when none is marked yet; false when the
    // following pages have to be searched. The region that holds it is marked too.
    bool markNextHit();
    bool markFirstHit();

private:
    bool markHit(qsizetype index);

    QList<QRect> regions, hits;
    qsizetype markedRegion = -1, markedHit = -1;
};
