#pragma once

#include "formats/readings.h"

#include <span>
#include <vector>

// The lines of a converted data file whose values the customer's own data don't say. They are kept beside the file, by
// the places where the lines begin in it: whatever is copied from it, compared or given away holds nothing but data.
class MisreadLines
{
public:
    struct Line
    {
        qint64 place = 0;
        Reading reading = Reading::AsWritten;
        quint8 length = 0;
        quint32 start = 0; // of what was read, among the texts
    };

    bool isEmpty() const { return lines.empty(); }
    void add(qint64 place, Reading reading, QByteArrayView text); // in the order of the file
    // Those between two places of another file, which stand from this place on.
    void addFrom(const MisreadLines &other, qint64 from, qint64 end, qint64 place);
    std::span<const Line> between(qint64 from, qint64 end) const;
    QString textOf(const Line &line) const; // that was read

private:
    std::vector<Line> lines;
    QByteArray texts;
};
