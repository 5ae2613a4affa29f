#pragma once

#include "platform/sourcefile.h"

#include <QByteArrayView>

// The lines of a data file, read in large blocks. A line stays readable until the next one is asked for.
class DataFileReader
{
public:
    enum class Lines { Formatted, Plain }; // a form feed ends a plain line too

    explicit DataFileReader(const SourceFile &source) : file(source) {}
    bool failed() const { return hasFailed; }

    // The bytes before the line end; false at the end of the file.
    bool next(Lines kind, QByteArrayView &line);
    bool atEnd() { return from == buffer.size() && !fill(); }
    // A first line may hold a command line for the runtime instead of data.
    void skipCommandLine(Lines kind);
    bool formFeed() const { return atFormFeed; } // ended the line
    qint64 position() const { return consumed; } // behind the line end
    int line() const { return number; }          // of the line answered last, from 1
    qint64 lineStart() const { return started; }

private:
    bool fill();

    static constexpr qsizetype BlockSize = 1 << 20;
    const SourceFile &file;
    QByteArray buffer;
    qsizetype from = 0;
    qint64 loaded = 0; // of the file
    qint64 started = 0, consumed = 0;
    int number = 0;
    bool atFormFeed = false;
    bool ended = false, hasFailed = false;
};
