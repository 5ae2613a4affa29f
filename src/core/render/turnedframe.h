#pragma once

#include <QPoint>
#include <QRect>

// An object's rectangle as its own text sees it: "along" runs in reading direction from the start of the text, "across"
// from its first line to its last. So every renderer is written once, for text that reads from left to right.
class TurnedFrame
{
public:
    TurnedFrame(const QRect &page, int rotation) : page(page), turn(((rotation % 360) + 360) % 360 / 90)
    {
        length = turn % 2 ? page.height() : page.width();
        depth = turn % 2 ? page.width() : page.height();
    }
    template <class Record>
    explicit TurnedFrame(const Record &record)
        : TurnedFrame(QRect(record.Left, record.Top, record.Width, record.Height), record.Rotation)
    {
    }

    int degrees() const { return turn * 90; }

    QPoint point(int along, int across) const
    {
        switch (turn) {
        case 1:
            return {page.x() + page.width() - across, page.y() + along};
        case 2:
            return {page.x() + page.width() - along, page.y() + page.height() - across};
        case 3:
            return {page.x() + across, page.y() + page.height() - along};
        default:
            return {page.x() + along, page.y() + across};
        }
    }

    QRect box(int along, int across, int boxLength, int boxDepth) const
    {
        const QPoint a = point(along, across), b = point(along + boxLength, across + boxDepth);
        return {qMin(a.x(), b.x()), qMin(a.y(), b.y()), qAbs(a.x() - b.x()), qAbs(a.y() - b.y())};
    }

    // The same frame without a margin at the start and end of the text.
    TurnedFrame inset(int margin) const
    {
        return margin ? TurnedFrame(box(margin, 0, qMax(0, length - 2 * margin), depth), degrees()) : *this;
    }

    QRect page;
    int length, depth;

private:
    int turn;
};
