#include "pages.h"
#include "engine/pagepainter.h"
#include "figure.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "store/projecttext.h"

#include <QTemporaryDir>

// The invoice as a window shows it, at 100 % and as wide as a large screen.
bool measurePages()
{
    const QString folder = QStringLiteral("samples/invoice");
    auto content = readProjectText(folder);
    const auto data = readFile(folder + QStringLiteral("/data.txt"));
    if (!content || !data)
        return false;
    const ProjectLayout layout(std::move(*content), folder);
    const QTemporaryDir home;
    const QString path = home.filePath(QStringLiteral("data.txt"));
    if (!replaceFile(path, data->repeated(1000)))
        return false;
    Host host;
    const auto index = indexDataFile(SourceFile::open(path), layout, host, false);
    if (!index)
        return false;

    PictureFiles pictures;
    PagePainter painter(layout, *index, pictures);
    const struct
    {
        const char *name;
        int width, most;
    } zooms[] = {{"the next page at 100 %", 794, 30}, {"the next page, 1,900 dots wide", 1900, 60}};
    for (const auto &zoom : zooms) {
        PageView view;
        view.dpiX = view.dpiY = 96 * zoom.width / 794;
        constexpr int Pages = 9; // of three customers
        const double seconds = shortestRun(5, [&] {
            for (int page = index->count() - Pages; page < index->count(); ++page) {
                const PageGeometry &size = layout.pages[(*index)[page].Page].page.x;
                QImage image(size.width * view.dpiX / 96, size.height * view.dpiX / 96, QImage::Format_RGB32);
                image.fill(Qt::white);
                ImageCanvas canvas(image, view.dpiX);
                (void)painter.DrawPage(page, view, canvas);
            }
        });
        figureAtMost(zoom.name, seconds * 1000 / Pages, zoom.most, "ms");
    }
    return true;
}
