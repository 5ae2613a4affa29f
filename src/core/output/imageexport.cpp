#include "imageexport.h"

#include "output/jobstatistics.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/picture.h"
#include "platform/text.h"

#include <QDir>
#include <QScopeGuard>
#include <QThread>

#include <atomic>
#include <thread>

namespace {

constexpr int GifExport = 2;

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
    QString path;
    QSize size;
    Result<> done = {};
};

} // namespace

RunResult exportImages(DocumentRun &document, ProjectSession &session, const std::vector<int> &pages)
{
    Host &host = session.host;
    const RunParameters &run = host.run;
    const bool isGif = run.ExportType == GifExport;
    const int resolutions[] = {96, 144, 192, 288};
    const int dpi = resolutions[qBound(0, run.ExportResolution, 3)];
    const QFileInfo asked(run.ExportLocation);
    if (asked.fileName().isEmpty() || !asked.dir().exists()) {
        host.report(MessageKind::Error, QStringLiteral("Prefixo do Arquivo de Exportacao invalido/nao informado"));
        return RunResult::Incomplete;
    }
    const QString stem = asked.path() + u'/' + asked.completeBaseName();
    const QString extension = isGif ? QStringLiteral(".gif") : QStringLiteral(".bmp");

    PageOutput output(document, host);
    JobRecord job;
    job.JobKind = 1;
    job.JobExportType = run.ExportType;
    job.JobTarget = QFileInfo(stem).fileName() + QStringLiteral("...");
    std::vector<Written> files(pages.size());
    std::atomic<size_t> next = 0;
    std::atomic<bool> stopped = false;
    bool cancelled = false;

    const auto writePage = [&](size_t place) {
        const int page = pages[place];
        Written &file = files[place];
        file.path = stem + u'_' + QString::number(page + 1) + extension;
        if (file.done = mayReplace(host, session.workFolder(), file.path); !file.done)
            return;
        const SheetView sheet = viewOf(document.layout().pages[document.index()[page].Page].page.x, dpi, file.size);
        QImage picture(file.size, QImage::Format_RGB32);
        if (picture.isNull()) {
            file.done = Error{QStringLiteral("A página é grande demais para uma imagem")};
            return;
        }
        picture.fill(Qt::white);
        ImageCanvas canvas(picture, dpi);
        output.draw(page, sheet, canvas);
        if (run.ExportPalette == 1)
            picture = picture.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither);
        const auto bytes = isGif ? gifBytes(picture) : bmpBytes(picture, dpi);
        file.done = bytes ? replaceFile(file.path, *bytes) : Result<>(bytes.error());
    };
    const auto write = [&](bool isMainThread) {
        for (size_t place = next++; place < pages.size() && !stopped; place = next++) {
            if (isMainThread) { // the only one that may speak to the host
                if (run.isInteractive())
                    host.showProgress({.caption = isGif ? QStringLiteral("Exportando Páginas no Formato GIF ...")
                                                        : QStringLiteral("Exportando Páginas no Formato BitMap ..."),
                                       .title = QStringLiteral("Página: %1").arg(pages[place] + 1),
                                       .folder = QStringLiteral("Diretório: ") + asked.path(),
                                       .minimum = pages.front() + 1,
                                       .maximum = pages.back() + 1,
                                       .position = pages[place] + 1,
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
    {
        const auto hidden = qScopeGuard([&host] { host.hideProgress(); });
        std::vector<std::thread> helpers;
        for (size_t i = 1; i < std::min(size_t(qMax(1, QThread::idealThreadCount())), pages.size()); ++i)
            helpers.emplace_back(write, false);
        write(true);
        for (std::thread &helper : helpers)
            helper.join();
    }

    RunResult result = output.report();
    QString list;
    for (const Written &file : files) {
        if (!file.done) {
            host.report(MessageKind::Error, file.done.error().text);
            result = RunResult::Incomplete;
        } else if (!file.path.isEmpty()) {
            list += QStringLiteral("%1,%2,%3\r\n").arg(file.path).arg(file.size.width()).arg(file.size.height());
            ++job.JobPagesDone;
        }
    }
    if (job.JobPagesDone < int(pages.size()))
        result = RunResult::Incomplete;
    if (!list.isEmpty()) {
        const QString path = stem + QStringLiteral("_exports.log");
        auto kept = mayReplace(host, session.workFolder(), path);
        if (kept)
            kept = replaceFile(path, toAnsi(list));
        if (!kept) {
            host.report(MessageKind::Error, kept.error().text);
            result = RunResult::Incomplete;
        }
    }
    WriteJobStatistics(host, document.layout().project.description, job, cancelled);
    return result;
}
