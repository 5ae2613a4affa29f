#include "imageexport.h"
#include "host/exportformats.h"

#include "output/jobstatistics.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/picture.h"
#include "platform/text.h"

#include <QDir>
#include <QThread>

#include <atomic>
#include <thread>

namespace {

// At 96 dpi times a fraction, rounded up.
int dots(int length, int dpi)
{
    return int((qint64(length) * dpi + 95) / 96);
}

// The page without the border that the printer can't reach.
SheetView viewOf(const PageGeometry &page, int dpi, QSize &size)
{
    SheetView sheet;
    sheet.view.dpiX = sheet.view.dpiY = dpi;
    sheet.view.margins = {dots(page.leftMin, dpi), dots(page.topMin, dpi)};
    size = QSize(dots(page.width, dpi) - dots(page.rightMin, dpi), dots(page.height, dpi) - dots(page.bottomMin, dpi)) -
           QSize(sheet.view.margins.x(), sheet.view.margins.y());
    return sheet;
}

struct Written
{
    QSize size;
    Result<> done = {};
    bool isThere = false;
};

} // namespace

std::vector<PictureFile> picturesByNumber(const std::vector<int> &pages, const QString &name, const QString &extension)
{
    const QFileInfo asked(name);
    const QString stem = asked.path() + u'/' + asked.completeBaseName() + u'_';
    std::vector<PictureFile> pictures;
    for (const int page : pages)
        pictures.push_back({page, stem + QString::number(page + 1) + u'.' + extension});
    return pictures;
}

Result<std::vector<PictureFile>> picturesByField(DocumentRun &document, const std::vector<int> &pages,
                                                 const NamedPages &names, const QString &folder,
                                                 const QString &extension)
{
    PagePainter painter = document.painter();
    std::vector<PictureFile> pictures;
    QHash<QString, size_t> places;
    for (const int page : pages) {
        if (!sameText(document.layout().pages[document.index()[page].Page].page.description, names.page))
            continue;
        const auto data = painter.ParsePage(page);
        if (!data)
            return data.error();
        const QString value = MakeFileNameSafe((*data)->captured(names.field));
        if (value.isEmpty())
            continue;
        const QString prefix = names.prefix.trimmed();
        const QString path = folder + u'/' + (prefix.isEmpty() ? QString() : prefix + u'_') + value + u'.' + extension;
        if (const auto known = places.constFind(path); known != places.constEnd()) {
            pictures[*known].page = page;
        } else {
            places.insert(path, pictures.size());
            pictures.push_back({page, path});
        }
    }
    return pictures;
}

static Result<QByteArray> pictureBytes(const QImage &picture, int dpi, ExportFormat format)
{
    switch (format) {
    case ExportFormat::Bmp:
        return bmpBytes(picture, dpi);
    case ExportFormat::Gif:
        return gifBytes(picture);
    case ExportFormat::None:
    case ExportFormat::Data:
    case ExportFormat::Pdf:
    case ExportFormat::Qdx:
    case ExportFormat::QdxData:
        break; // no pictures
    }
    Q_UNREACHABLE();
}

ExportedPictures exportImages(DocumentRun &document, ProjectSession &session, const std::vector<PictureFile> &pictures,
                              const QString &listFile)
{
    Host &host = session.host;
    const RunParameters &run = host.run;
    const QString caption = QStringLiteral("Exportando %1 ...").arg(QString::fromUtf16(rowOf(run.ExportType).choice));
    const int resolutions[] = {96, 144, 192, 288};
    const int dpi = resolutions[qBound(0, run.ExportResolution, 3)];
    if (pictures.empty())
        return {};

    PageOutput output(document, host);
    JobRecord job;
    job.JobKind = 1;
    job.JobExportType = int(run.ExportType);
    job.JobTarget = QFileInfo(listFile).fileName().section(QLatin1String("_exports.log"), 0, 0) + QStringLiteral("...");
    std::vector<Written> files(pictures.size());
    std::atomic<size_t> next = 0;
    std::atomic<bool> stopped = false;
    bool cancelled = false;

    const auto writePage = [&](size_t place) {
        const auto &[page, path] = pictures[place];
        Written &file = files[place];
        if (file.done = mayReplace(host, session.workFolder(), path); !file.done)
            return;
        const SheetView sheet = viewOf(document.layout().pages[document.index()[page].Page].page.x, dpi, file.size);
        QImage picture(file.size, QImage::Format_RGB32);
        if (picture.isNull()) {
            file.done = Error{QStringLiteral("A página é grande demais para uma imagem. Escolha uma resolução menor.")};
            return;
        }
        picture.fill(Qt::white);
        ImageCanvas canvas(picture, dpi);
        if (file.done = output.draw(page, sheet, canvas); !file.done)
            return;
        if (run.ExportPalette == 1)
            picture = picture.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither);
        const auto bytes = pictureBytes(picture, dpi, run.ExportType);
        file.done = bytes ? replaceFile(path, *bytes) : Result<>(bytes.error());
        file.isThere = bool(file.done);
    };
    const auto write = [&](bool isMainThread) {
        for (size_t place = next++; place < pictures.size() && !stopped; place = next++) {
            if (isMainThread) { // the only one that may speak to the host
                if (run.isInteractive())
                    host.showProgress({.caption = caption,
                                       .title = QStringLiteral("Página: %1 <%2>")
                                                    .arg(pictures[place].page + 1)
                                                    .arg(QFileInfo(pictures[place].path).fileName()),
                                       .folder = QStringLiteral("Diretório: ") + QFileInfo(listFile).path(),
                                       .minimum = pictures.front().page + 1,
                                       .maximum = pictures.back().page + 1,
                                       .position = pictures[place].page + 1,
                                       .cancellable = true});
                cancelled = host.cancelRequested();
                stopped = stopped || cancelled;
            }
            if (stopped)
                return;
            writePage(place);
            if (!files[place].done) // what one file can't be written for, the others can't either
                stopped = true;
        }
    };
    std::vector<std::thread> helpers;
    for (size_t i = 1; i < std::min(size_t(qMax(1, QThread::idealThreadCount())), pictures.size()); ++i)
        helpers.emplace_back(write, false);
    write(true);
    for (std::thread &helper : helpers)
        helper.join();

    ExportedPictures exported{.faults = output.faults(), .isCancelled = cancelled};
    exported.result = output.report();
    QString list;
    bool isTold = false;
    for (size_t place = 0; place < files.size(); ++place) {
        const auto &[size, done, isThere] = files[place];
        if (!done) {
            if (!std::exchange(isTold, true)) // those that were begun beside it say the same
                host.report(MessageKind::Error, done.error().text);
            exported.result = RunResult::Incomplete;
        } else if (isThere) {
            exported.files += pictures[place].path;
            list += QStringLiteral("%1,%2,%3\r\n").arg(pictures[place].path).arg(size.width()).arg(size.height());
            ++job.JobPagesDone;
        }
    }
    if (job.JobPagesDone < int(pictures.size()))
        exported.result = RunResult::Incomplete;
    if (!list.isEmpty()) {
        auto kept = mayReplace(host, session.workFolder(), listFile);
        if (kept)
            kept = replaceFile(listFile, toAnsi(list));
        if (!kept) {
            host.report(MessageKind::Error, kept.error().text);
            exported.result = RunResult::Incomplete;
        }
    }
    WriteJobStatistics(host, document.layout().project.description, job, cancelled);
    return exported;
}
