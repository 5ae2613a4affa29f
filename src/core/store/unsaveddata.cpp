#include "store/unsaveddata.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/trust.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSysInfo>

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <optional>

namespace {

const QString Start = InTemp::TypedData, NoteEnd = QStringLiteral(".nota"), DataEnd = QStringLiteral(".txt"),
              OnDiskEnd = QStringLiteral(".disco");

QString noteOf(const QString &workFolder)
{
    const QFileInfo folder(workFolder);
    return folder.path() + u'/' + Start + folder.fileName() + NoteEnd;
}

QString dataOf(const QString &workFolder)
{
    return storedPath(workFolder, QStringLiteral("default.txt"));
}

QString onDiskOf(const QString &note)
{
    return note.chopped(NoteEnd.size()) + OnDiskEnd;
}

std::optional<UnsavedData> readNote(const QString &note)
{
    const auto content = readFile(note);
    const QJsonObject parts = content ? QJsonDocument::fromJson(*content).object() : QJsonObject();
    if (parts.isEmpty())
        return std::nullopt;
    const auto text = [&parts](const char *name) { return parts[QLatin1String(name)].toString(); };
    UnsavedData data;
    data.archive = text("archive");
    for (const QJsonValue &part : parts[QLatin1String("origin")].toArray())
        data.origin += part.toString();
    data.archiveSeen = text("archiveSeen").toLatin1();
    data.originSeen = text("originSeen").toLatin1();
    data.boot = text("boot").toLatin1();
    data.note = note;
    data.file = note.chopped(NoteEnd.size()) + DataEnd;
    data.typed = QFileInfo(data.file).lastModified();
    return data;
}

} // namespace

Result<> UnsavedData::announce(const QString &workFolder, const UnsavedData &data)
{
    const QJsonObject parts{{QStringLiteral("archive"), data.archive},
                            {QStringLiteral("origin"), QJsonArray::fromStringList(data.origin)},
                            {QStringLiteral("archiveSeen"), QString::fromLatin1(data.archiveSeen)},
                            {QStringLiteral("originSeen"), QString::fromLatin1(data.originSeen)},
                            {QStringLiteral("boot"), QString::fromLatin1(QSysInfo::bootUniqueId())}};
    return replaceFile(noteOf(workFolder), QJsonDocument(parts).toJson(), Readable::ByOwner, Disk::Later);
}

void UnsavedData::forget(const QString &workFolder)
{
    QFile::remove(noteOf(workFolder));
}

std::jthread UnsavedData::keepOnDisk(const QString &workFolder)
{
    return std::jthread([note = noteOf(workFolder), data = dataOf(workFolder)](const std::stop_token &stop) {
        const QString onDisk = onDiskOf(note);
        std::mutex mutex;
        std::unique_lock lock(mutex);
        std::condition_variable_any pause;
        QDateTime kept;
        while (!pause.wait_for(lock, stop, std::chrono::seconds(1), [&stop] { return stop.stop_requested(); })) {
            const QDateTime written = QFileInfo(data).lastModified();
            if (written == kept)
                continue;
            const auto content = readFile(data);
            if (content && replaceFile(onDisk, *content, Readable::ByOwner))
                kept = written;
            else
                QFile::remove(onDisk); // an old one is worse than what the system has saved by itself
            for (const QString &name : {onDisk, note})
                if (!stop.stop_requested()) // who closes the window waits
                    (void)appendToDisk(name, {});
        }
    });
}

Result<> UnsavedData::putAside(const QString &workFolder)
{
    const QString note = noteOf(workFolder), onDisk = onDiskOf(note);
    const auto left = readNote(note);
    const bool wentDown = left && left->boot != QSysInfo::bootUniqueId() && QFileInfo::exists(onDisk);
    const QString data = wentDown ? onDisk : dataOf(workFolder);
    if (!QFileInfo::exists(note) || !QFileInfo::exists(data)) {
        QFile::remove(note);
        QFile::remove(onDisk);
        return {};
    }
    QFile::setPermissions(data, QFile::ReadOwner | QFile::WriteOwner);
    // The same names when a program is killed in here and the next one begins anew. The note goes last: until then the
    // folder keeps its data.
    const QString aside =
        note.chopped(NoteEnd.size()) + QFileInfo(note).lastModified().toString(QStringLiteral("_yyyyMMdd_HHmmsszzz"));
    if (auto kept = keepAs(data, aside + DataEnd); !kept)
        return kept;
    if (auto kept = appendToDisk(aside + DataEnd, {}); !kept)
        return kept;
    if (auto moved = moveOver(note, aside + NoteEnd); !moved)
        return moved;
    QFile::remove(onDisk);
    return {};
}

QList<UnsavedData> UnsavedData::of(const QString &archive)
{
    QList<UnsavedData> found;
    for (const QString &note : leftInTemp({Start + u'*' + NoteEnd}))
        if (const auto data = readNote(note); data && QFileInfo::exists(data->file) && sameFile(data->archive, archive))
            found += *data;
    std::ranges::sort(found, std::greater(), &UnsavedData::typed);
    return found;
}

void UnsavedData::remove() const
{
    QFile::remove(note);
    QFile::remove(file);
}

QByteArray fingerprintOf(const QString &name)
{
    QFile file(name);
    QCryptographicHash hash(QCryptographicHash::Sha1);
    return file.open(QIODevice::ReadOnly) && hash.addData(&file) ? hash.result().toHex() : QByteArray();
}

bool sameContent(const QString &a, const QString &b)
{
    return QFileInfo(a).size() == QFileInfo(b).size() && fingerprintOf(a) == fingerprintOf(b);
}
