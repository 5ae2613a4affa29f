#include "datafilereader.h"

#include "formats/datafile.h"

#include <cstring>

bool DataFileReader::fill()
{
    if (ended)
        return false;
    buffer.remove(0, from);
    from = 0;
    const qsizetype kept = buffer.size();
    buffer.resize(kept + BlockSize);
    const qint64 got = file.read(loaded, buffer.data() + kept, BlockSize);
    buffer.resize(kept + qMax<qint64>(0, got));
    loaded += qMax<qint64>(0, got);
    hasFailed = got < 0;
    ended = got <= 0;
    return got > 0;
}

bool DataFileReader::next(Lines kind, QByteArrayView &line)
{
    qsizetype searched = 0; // of the line gathered so far
    for (;;) {
        const char *start = buffer.constData() + from;
        const qsizetype there = buffer.size() - from;
        const void *found = there > searched ? std::memchr(start + searched, '\n', size_t(there - searched)) : nullptr;
        qsizetype length = found ? static_cast<const char *>(found) - start : there;
        atFormFeed = false;
        if (kind == Lines::Plain && length > 0) {
            if (const void *feed = std::memchr(start, '\f', size_t(length))) {
                found = feed;
                length = static_cast<const char *>(feed) - start;
                atFormFeed = true;
            }
        }
        if (!found) {
            searched = there;
            if (fill())
                continue;
            if (there == 0)
                return false;
        }
        line = QByteArrayView(buffer.constData() + from, length);
        const qsizetype taken = length + (found ? 1 : 0);
        from += taken;
        started = consumed;
        consumed += taken;
        ++number;
        return true;
    }
}

void DataFileReader::skipCommandLine(Lines kind)
{
    QByteArrayView line;
    if (!next(kind, line) || line.toByteArray().toUpper().contains(DataFile::Command))
        return;
    from = 0;
    consumed = 0;
    number = 0;
}
