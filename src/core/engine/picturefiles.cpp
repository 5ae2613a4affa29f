#include "engine/pagepainter.h"
#include "platform/paths.h"

#include <QCache>
#include <QFileInfo>
#include <QMutex>

// A project rarely shows more than a few dozen files again and again; a photo of its own on each page only passes by.
struct PictureFiles::Store
{
    QMutex guard;
    QCache<QString, Picture> recent{64};
};

PictureFiles::PictureFiles() : store(std::make_unique<Store>()) {}
PictureFiles::~PictureFiles() = default;

Picture PictureFiles::get(const QString &path)
{
    const QMutexLocker lock(&store->guard);
    if (const Picture *known = store->recent.object(path))
        return *known;
    auto loaded = LoadImage(path, false);
    auto *picture = new Picture(loaded ? std::move(*loaded) : Picture());
    const Picture answer = *picture;
    store->recent.insert(path, picture);
    return answer;
}

Result<Picture> LoadImage(const QString &path, bool useFallback)
{
    auto picture = QFileInfo(path).isFile()
                       ? Picture::fromFile(path)
                       : Result<Picture>(Error{QStringLiteral("A imagem %1 não existe").arg(path)});
    if (picture || !useFallback)
        return picture;
    return Picture::fromFile(inProgramFolder(QStringLiteral("TABLES/none.bmp")));
}
