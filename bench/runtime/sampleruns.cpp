#include "sampleruns.h"

#include "engine/pagepainter.h"
#include "figure.h"
#include "platform/files.h"
#include "platform/processes.h"
#include "store/projecttext.h"

#include <QDir>
#include <QTemporaryDir>

namespace {

// Takes whatever is drawn and does nothing with it.
class NoOutput : public Canvas
{
public:
    NoOutput() : Canvas(600, 600) {}
    QSize size() const override { return {4961, 7016}; }
    void line(QPoint, QPoint) override {}
    void rectangle(const QRect &) override {}
    void fill(std::span<const QRect>, Color) override {}
    void text(QPoint, QStringView, int, int, const QRect &) override {}
    void picture(const QRect &, const Picture &, const QRect &) override {}
    void pushClip(const QRect &) override {}
    void popClip() override {}

protected:
    void shape(const QPainterPath &, bool) override {}
};

struct SampleRun
{
    explicit SampleRun(const QString &project, const QString &dataFile, int times)
        : data(folder.filePath(QStringLiteral("data.txt"))), archive(folder.filePath(QStringLiteral("sample.lvr")))
    {
        const auto once = readFile(dataFile);
        isReady = once && packProjectText(project, archive) && replaceFile(data, once->repeated(times));
    }

    double seconds(const QString &lvrun)
    {
        const QString pdf = folder.filePath(QStringLiteral("pages.pdf"));
        return shortestRun(1, [&] {
            const auto end = runProgram(lvrun, {QStringLiteral("EXPORT"), QStringLiteral("-P") + archive,
                                                QStringLiteral("-D") + data, QStringLiteral("-X3"),
                                                QStringLiteral("-T") + pdf, QStringLiteral("-YS")});
            isReady = isReady && end && end->exitCode == 0;
        });
    }

    const QTemporaryDir folder;
    const QString data, archive;
    bool isReady = false;
};

} // namespace

bool invoiceFigure(const QString &lvrun)
{
    const QString project = QStringLiteral("samples/invoice");
    SampleRun run(project, project + QStringLiteral("/data.txt"), 4000);
    auto content = readProjectText(project);
    if (!content || !run.isReady)
        return false;
    const ProjectLayout layout(std::move(*content));
    Host host;
    const auto index = indexDataFile(SourceFile::open(run.data), layout, host, false);
    if (!index)
        return false;
    PictureFiles pictures;
    PagePainter painter(layout, *index, pictures);
    NoOutput canvas;
    const int pages = qMin(3000, index->count());
    const auto compose = [&] {
        for (int page = 0; page < pages; ++page)
            run.isReady = painter.DrawPage(page, PageView(), canvas) && run.isReady;
    };
    const double times =
        medianOf(7, [&] { return shortestRun(1, compose) * index->count() / pages / run.seconds(lvrun); });
    figureAtLeast("sample invoices into a PDF, beside composing them on one thread", times, 3, "times as fast");
    return run.isReady;
}

bool labelFigure(const QString &lvrun)
{
    const QString project = QStringLiteral("samples/labels"), data = project + QStringLiteral("/data.txt");
    const auto text = readFile(project + QStringLiteral("/project.txt"));
    const QTemporaryDir plain;
    if (!text)
        return false;
    QByteArray without = *text;
    without.truncate(without.indexOf("\nBarCode ") + 1); // the last object
    if (without.isEmpty() || !replaceFile(plain.filePath(QStringLiteral("project.txt")), without))
        return false;
    constexpr int Times = 500;
    SampleRun with(project, data, Times), simple(plain.path(), data, Times);
    const double times = medianOf(15, [&] { return with.seconds(lvrun) / simple.seconds(lvrun); });
    figureAtMost("address labels with their postal barcode, beside the same without", times, 1.6, "times as long");
    return with.isReady && simple.isReady;
}
