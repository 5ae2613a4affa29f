#include "platform/pdf.h"
#include "figure.h"
#include "platform/files.h"
#include "platform/processes.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QTemporaryDir>

#include <sys/resource.h>

// The reference page, beside which page.py draws the same with ReportLab.

namespace {

constexpr int Pages = 50000;

const QString Folder = QStringLiteral("bench/pdf"); // run.sh works in the project's folder

QImage shades()
{
    QImage image(200, 100, QImage::Format_RGB32);
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 200; ++x)
            image.setPixel(x, y, qRgb(x, 2 * y, (x + y) % 256));
    return image;
}

QList<QByteArray> patterns()
{
    return readFile(Folder + QStringLiteral("/code128.txt"))->simplified().split(' ');
}

// Code 128 B: the widths of bars and gaps, by turns.
std::vector<QRect> bars(const QList<QByteArray> &widths, const QByteArray &text)
{
    std::vector<int> codes{104};
    int check = 104;
    for (const char c : text) {
        check += int(codes.size()) * (c - 32);
        codes.push_back(c - 32);
    }
    codes.push_back(check % 103);
    codes.push_back(106);
    std::vector<QRect> bars;
    int x = 300;
    for (const int code : codes)
        for (qsizetype i = 0; i < widths[code].size(); ++i) {
            const int width = 6 * (widths[code][i] - '0');
            if (i % 2 == 0)
                bars.push_back({x, 6700, width, 150});
            x += width;
        }
    return bars;
}

int draw(int pages, int threads, const QString &path)
{
    const Picture picture(shades());
    const QList<QByteArray> widths = patterns();
    const SizedFont &caption = SizedFont::get(QStringLiteral("Arial"), 8, 600),
                    &sans = SizedFont::get(QStringLiteral("Arial"), 10, 600),
                    &mono = SizedFont::get(QStringLiteral("Courier New"), 9, 600);
    PdfSource source;
    source.sheet = [=](int page, PdfPage &) { return page < pages; };
    source.draw = [&](int page, Canvas &canvas) -> Result<> {
        if (canvas.beginRun({1})) {
            canvas.setPen({Black, 6});
            for (int i = 0; i < 20; ++i)
                canvas.rectangle({180, 400 + 300 * i, 4600, 190});
            for (int i = 0; i < 10; ++i)
                canvas.line({180, 6400 + 20 * i}, {4780, 6400 + 20 * i});
            canvas.picture({180, 80, 600, 300}, picture);
            canvas.setTextStyle({&caption});
            for (int k = 0; k < 30; ++k)
                canvas.text({200 + k % 3 * 1500, 480 + k / 3 * 600 - caption.ascent},
                            QStringLiteral("Legenda %1").arg(k));
            canvas.endRun();
        }
        for (int k = 0; k < 30; ++k) {
            const SizedFont &font = k % 2 ? mono : sans;
            canvas.setTextStyle({&font});
            canvas.text({700 + k % 3 * 1500, 480 + k / 3 * 600 - font.ascent},
                        QStringLiteral("Campo %1 valor %2").arg(k).arg(page * k));
        }
        canvas.fill(bars(widths, "Lumivarta" + QByteArray::number(page).rightJustified(8, '0')), Black);
        return {};
    };
    PdfOptions options;
    options.documentId = "reference";
    options.threads = threads;
    const auto done = writePdfFile(path, source, options);
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    std::printf("%ld", used.ru_maxrss);
    return done ? 0 : 1;
}

// A text and a barcode on a page, without what the file costs.
double perOutput(const std::function<void(Canvas &, int)> &output)
{
    constexpr int Times = 200;
    double seconds = 1;
    PdfSource source;
    source.sheet = [](int page, PdfPage &) { return page < 100; };
    source.draw = [&](int, Canvas &canvas) -> Result<> {
        seconds = std::min(seconds, shortestRun(1, [&] {
                               for (int i = 0; i < Times; ++i)
                                   output(canvas, i);
                           }));
        return {};
    };
    const QTemporaryDir folder;
    (void)writePdfFile(folder.filePath(QStringLiteral("text.pdf")), source, {});
    return seconds / Times * 1e6;
}

} // namespace

int main(int argc, char **argv)
{
    const QGuiApplication app(argc, argv);
    const QStringList arguments = app.arguments();
    if (arguments.size() == 4)
        return draw(arguments[1].toInt(), arguments[2].toInt(), arguments[3]);

    const QTemporaryDir folder;
    const QString one = folder.filePath(QStringLiteral("1.pdf")), four = folder.filePath(QStringLiteral("4.pdf")),
                  other = folder.filePath(QStringLiteral("other.pdf")), pages = QString::number(Pages);
    double memory = 0;
    bool ran = true;
    const auto run = [&](const QString &program, const QStringList &arguments) {
        const auto end = runProgram(program, arguments);
        ran = ran && end && end->exitCode == 0;
        return end ? end->output : QByteArray();
    };
    const auto ours = [&] {
        return shortestRun(2, [&] {
            memory = run(app.applicationFilePath(), {pages, "1", one}).split('\n').last().toDouble() / 1024;
        });
    };
    // In turn, so that other work on the machine slows both.
    double seconds = ours();
    const double theirs = shortestRun(1, [&] {
        run(QStringLiteral("/usr/bin/python3"), {Folder + QStringLiteral("/page.py"), pages, other});
    });
    seconds = std::min(seconds, ours());
    run(app.applicationFilePath(), {pages, "4", four});
    if (!ran) {
        std::puts("A program failed; is python3-reportlab there?");
        return 1;
    }
    figureAtLeast("50,000 pages on one thread, as fast as ReportLab", theirs / seconds, 12, "times");
    figureAtMost("size of the file, beside ReportLab's", 100.0 * QFileInfo(one).size() / QFileInfo(other).size(), 60,
                 "%");
    figureAtMost("memory at its highest", memory, 64, "MB");
    figureAtMost("files from 1 and 4 threads that differ", *readFile(one) != *readFile(four), 0, "files");

    const SizedFont &font = SizedFont::get(QStringLiteral("Arial"), 10, 600);
    const auto text = perOutput([&](Canvas &canvas, int i) {
        canvas.setTextStyle({&font});
        canvas.text({i, i * 30}, u"Campo 20 valor 12345");
    });
    figureAtMost("a text of 20 characters on a page", text, 2, "µs");
    const std::vector<QRect> code = bars(patterns(), "Lumivarta 1234567890");
    const auto barcode = perOutput([&](Canvas &canvas, int) { canvas.fill(code, Black); });
    figureAtMost("the bars of a code of 20 characters", barcode, 2, "µs");
}
