#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <memory>
#include <vector>

// A zip file with names without folders, deflate level 6 and traditional encryption, which every zip program opens.
struct ArchiveEntry
{
    QString name;
    QByteArray content;
    bool encrypted = true; // one archive may hold open and protected entries
};

class Archive
{
public:
    // The entries are checked here: a name that would leave the folder refuses the whole archive.
    static Result<Archive> open(const QString &path, const QByteArray &password);

    Archive(Archive &&) noexcept;
    Archive &operator=(Archive &&) noexcept;
    ~Archive();

    QStringList names() const;
    Result<QByteArray> read(const QString &name) const; // letter case ignored
    Result<> extractAll(const QString &folder) const;

    // Replaces the archive whole; a failure leaves the old one byte for byte.
    static Result<> write(const QString &path, const std::vector<ArchiveEntry> &entries, const QByteArray &password);

private:
    struct Content;
    explicit Archive(std::unique_ptr<Content> opened);
    std::unique_ptr<Content> content;
};
