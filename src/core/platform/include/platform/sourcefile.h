#pragma once

#include <QByteArray>
#include <QString>

#include <memory>

// A file that is read for a while, by any number of threads. It stays the one that was opened, whatever becomes of its
// name.
class SourceFile
{
public:
    using Pointer = std::shared_ptr<const SourceFile>;
    static Pointer open(const QString &path, const Pointer &original = {}); // null when it can't be read
    ~SourceFile();

    qint64 size() const;                                     // when it was opened
    qint64 read(qint64 from, char *to, qint64 length) const; // the bytes that there were; -1 is an error
    bool hasChanged() const;                                 // it, or its original, was written to since
    quint32 checksum() const;                                // of the bytes that there were, as they are now
    bool isAt(const QString &path) const;                    // the name leads to this file still

private:
    struct Private;
    explicit SourceFile(std::unique_ptr<Private> opened);
    const std::unique_ptr<Private> d;
};
