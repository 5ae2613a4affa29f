#pragma once

#include "platform/result.h"

#include <QFile>

#include <vector>

// The lines of a text of any size. In memory is only where each begins.
class TextLines
{
public:
    Result<> open(const QString &path);
    qint64 count() const { return qint64(starts.size()) - 1; }

    // From 1; without its end, and without the bytes that readers of data drop (0, 12 and 13). Empty when there is
    // none.
    Result<QString> line(qint64 number);

private:
    static constexpr qint64 MaxShown = 1 << 24; // of a file that has no lines

    QFile file;
    std::vector<qint64> starts{0}; // the last one is the end of the file
};
