#include "figure.h"
#include "figures.h"
#include "platform/files.h"
#include "preview/previewwindow.h"
#include "previewsample.h"

#include <QCoreApplication>
#include <QFile>

namespace {

constexpr int Pages = 500000, InSample = 9;

// The sample's documents over and over.
bool writeData(const QString &path)
{
    const auto sample = readFile(QStringLiteral(SOURCE_FOLDER "/samples/invoice/data.txt"));
    QFile file(path);
    if (!sample || !file.open(QIODevice::WriteOnly))
        return false;
    for (int page = 0; page + InSample <= Pages; page += InSample)
        if (file.write(*sample) != sample->size())
            return false;
    return true;
}

// Each time another page, with its window painted.
double nextPage(TFrmPreview &preview, int from)
{
    int page = from;
    return 1000 * shortestRun(8, [&] {
               preview.showPage(++page);
               preview.repaint();
               QCoreApplication::processEvents();
           });
}

} // namespace

void turnPages(const QString &folder)
{
    const QString data = folder + QStringLiteral("/invoices.txt");
    if (!writeData(data))
        qFatal("The data file can't be written");
    const std::unique_ptr<TFrmPreview> preview(
        PreviewSample::preview(QStringLiteral(SOURCE_FOLDER "/samples/invoice"), data));
    preview->resize(1900, 1000);
    preview->show();
    QCoreApplication::processEvents();
    if (preview->pageCount() < Pages - InSample)
        qFatal("Pages are missing");
    preview->setZoom(100);
    figureAtMost("the next invoice on the screen, at 100 %", nextPage(*preview, 1), 30, "ms");
    figureAtMost("the same at page 400,000 of 500,000", nextPage(*preview, 400000), 30, "ms");
    preview->setZoom(TFrmPreview::Fitted);
    figureAtMost("the next invoice as wide as a window of 1,900 dots", nextPage(*preview, 1), 60, "ms");
    figureAtMost("the same at page 400,000 of 500,000", nextPage(*preview, 400000), 60, "ms");
}
