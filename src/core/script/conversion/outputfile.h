#pragma once

#include "platform/result.h"

#include <QFile>

// The data file that a run writes, in large blocks. A write that fails makes every later call fail too, so that no
// gap is ever hidden.
class OutputFile
{
public:
    // Replaces an existing file. With NewOnly an existing file is an error and stays as it is.
    Result<> create(const QString &path, bool newOnly = false);
    bool isOpen() const { return file.isOpen(); }
    QString name() const { return file.fileName(); }

    // append adds to what waits for the next block.
    template <class Append> Result<> write(Append append)
    {
        append(pending);
        return pending.size() < BlockSize ? Result<>() : flush();
    }
    qint64 size() const { return written + pending.size(); } // what is still pending counts

    Result<> flush();
    Result<> close();
    Result<QByteArray> read(qint64 start, qint64 end); // what was written before

    // Another file, written completely, takes the place and the name of this one; writing goes on at its end.
    Result<> replaceBy(OutputFile &other);
    void discard(); // closes and removes it

private:
    static constexpr qsizetype BlockSize = 1 << 20;

    QFile file;
    QByteArray pending;
    qint64 written = 0;
    QString failure;
};
