#include "engine/pagepainter.h"
#include "figure.h"
#include "platform/files.h"
#include "platform/pdf.h"
#include "platform/processes.h"
#include "referencepage.h"
#include "store/projecttext.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QTemporaryDir>

#include <sys/resource.h>

namespace {

PageIndex indexOf(const QString &data, const ProjectLayout &layout)
{
    Host host;
    auto index = indexDataFile(SourceFile::open(data), layout, host, false);
    return index ? std::move(*index) : PageIndex();
}

// Draws the first pages into a PDF and answers the seconds that one takes, without what the file costs.
double secondsPerPage(const QString &data, const ProjectLayout &layout, const PageIndex &index, int pages)
{
    PictureFiles pictures;
    PagePainter painter(layout, index, pictures);
    const PageView view;
    double seconds = 0;
    PdfSource source;
    source.sheet = [pages](int page, PdfPage &) { return page < pages; };
    source.draw = [&](int page, Canvas &canvas) -> Result<> {
        Result<> drawn;
        seconds += shortestRun(1, [&] {
            if (const auto outcome = painter.DrawPage(page, view, canvas); !outcome)
                drawn = outcome.error();
        });
        return drawn;
    };
    PdfOptions options;
    options.threads = 1;
    const auto written = writePdfFile(data + QStringLiteral(".pdf"), source, options);
    return written ? seconds / pages : 1;
}

} // namespace

int main(int argc, char **argv)
{
    const QGuiApplication app(argc, argv);
    auto content = readProjectText(ReferencePage);
    if (!content) {
        std::puts(qPrintable(content.error().text));
        return 1;
    }
    const ProjectLayout layout(std::move(*content));

    // A process of its own tells what the most pages of a run need.
    if (argc == 2) {
        const QString data = app.arguments()[1];
        const PageIndex index = indexOf(data, layout);
        secondsPerPage(data, layout, index, 2000);
        rusage used{};
        getrusage(RUSAGE_SELF, &used);
        std::printf("%ld", index.count() == PageIndex::MaximumPages ? used.ru_maxrss : -1);
        return 0;
    }

    const QTemporaryDir folder;
    const QString data = folder.filePath(QStringLiteral("data.txt"));
    writeReferencePages(data, 50000);
    PageIndex index;
    const double seconds = shortestRun(5, [&] { index = indexOf(data, layout); });
    figureAtLeast("indexing a data file", double(QFileInfo(data).size()) / 1e6 / seconds, 200, "MB/s");
    figureAtMost("a page in the index", double(index.entries.capacity() * sizeof(TFileIndex)) / index.count(), 64,
                 "bytes");
    double page = 1;
    for (int run = 0; run < 5; ++run)
        page = std::min(page, secondsPerPage(data, layout, index, 2000));
    figureAtMost("a reference page, from its data to the PDF canvas", page * 1e6, 60, "µs");

    writeReferencePages(data, PageIndex::MaximumPages, 1);
    const auto end = runProgram(app.applicationFilePath(), {data});
    const double memory = end ? end->output.split('\n').last().toDouble() / 1024 : -1;
    if (memory <= 0) {
        std::puts("500,000 pages could not be indexed");
        return 1;
    }
    figureAtMost("memory for 500,000 pages", memory, 200, "MB");
}
