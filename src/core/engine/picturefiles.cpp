#include "engine/pagepainter.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/trust.h"

#include <QCache>
#include <QFileInfo>
#include <QMutex>

constexpr int MostKb = 32 * 1024; // of pictures kept

// A project shows a few files again and again; a photo of its own on each page only passes by.
struct PictureFiles::Store
{
    struct File
    {
        Picture picture;
        QString fault;
    };
    QMutex guard;
    QCache<QString, File> recent{MostKb};
};

namespace {

int sizeInKb(const Picture &picture)
{
    const QSize size = picture.size();
    const qint64 bytes =
        picture.jpeg().isEmpty() ? qint64(size.width()) * size.height() * 4 : qint64(picture.jpeg().size());
    return int(qMin<qint64>(bytes / 1024 + 1, MostKb)); // a large one is kept alone, or each page would read it again
}

} // namespace

PictureFiles::PictureFiles() : store(std::make_unique<Store>()) {}
PictureFiles::~PictureFiles() = default;

Picture PictureFiles::get(const QString &path, QString *fault)
{
    const auto answer = [fault](const Store::File &file) {
        if (fault)
            *fault = file.fault;
        return file.picture;
    };
    {
        const QMutexLocker lock(&store->guard);
        if (const Store::File *known = store->recent.object(path))
            return answer(*known);
    }
    const auto loaded = LoadImage(path, false); // while other threads go on
    Store::File file;
    if (loaded) {
        file.picture = *loaded;
    } else if (QFileInfo(path).isFile()) {
        file.fault = loaded.error().text;
        if (const auto bytes = readFile(path))
            file.picture = Picture::fromDamaged(*bytes);
    }
    const int size = sizeInKb(file.picture);
    const QMutexLocker lock(&store->guard);
    store->recent.insert(path, new Store::File(file), size);
    return answer(file);
}

Picture PictureFiles::named(const QString &name, const QString &workFolder, QString *fault)
{
    if (name.startsWith(u'@'))
        return isPlainFileName(QStringView(name).sliced(1)) ? get(storedPath(workFolder, name.mid(1)), fault)
                                                            : Picture();
    const QString path = name.trimmed();
    return path.isEmpty() ? Picture() : get(absoluteName(path), fault);
}

void PictureFiles::forget()
{
    const QMutexLocker lock(&store->guard);
    store->recent.clear();
}

Result<Picture> LoadImage(const QString &path, bool useFallback)
{
    auto picture = QFileInfo(path).isFile()
                       ? Picture::fromFile(path)
                       : Result<Picture>(Error{QStringLiteral("A imagem %1 não existe").arg(path)});
    if (picture || !useFallback)
        return picture;
    return Picture::fromFile(fileNamed(QStringLiteral("TABLES/none.bmp")));
}
