#pragma once

#include "platform/result.h"
#include "platform/stop.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <functional>
#include <memory>
#include <vector>

// A zip file with names without folders, deflate level 6 and traditional encryption, which every zip program opens.
struct ArchiveEntry
{
    QString name{};
    QByteArray content{};
    bool encrypted = true; // one archive may hold open and protected entries
    QString file{};        // holds the content instead; it is read while the archive is written
};

class Archive
{
public:
    // The entries are checked here: a name that would leave the folder refuses the whole archive.
    static Result<Archive> open(const QString &path, const QByteArray &password);

    Archive(Archive &&) noexcept;
    Archive &operator=(Archive &&) noexcept;
    ~Archive();

    // At most a gigabyte and a hundred times the archive comes out of it: no project or document is as large, and an
    // archive that was made to fill memory and disks is refused.
    QStringList names() const;
    bool hasRightPassword() const;
    Result<QByteArray> read(const QString &name) const; // letter case ignored
    Result<> extractAll(const QString &folder) const;

    // In memory, for whoever writes the file himself.
    static Result<QByteArray> pack(const std::vector<ArchiveEntry> &entries, const QByteArray &password);
    // Replaces the archive whole, as replaceFile does. One with entries from files is not held in memory; its progress
    // gets how much is packed, from 0 to 1, and answers false to give up.
    using Progress = std::function<bool(double done)>;
    static Result<> write(
        const QString &path, const std::vector<ArchiveEntry> &entries, const QByteArray &password,
        const Progress &progress = [](double) { return !stopRequested(); });

private:
    Result<> unpack(qsizetype entry, qint64 &room, const std::function<Result<>(QByteArrayView)> &take) const;
    qint64 room() const;

    struct Content;
    explicit Archive(std::unique_ptr<Content> opened);
    std::unique_ptr<Content> content;
};
