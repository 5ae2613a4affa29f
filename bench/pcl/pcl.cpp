#include "figure.h"
#include "platform/files.h"
#include "platform/processes.h"
#include "store/projecttext.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

// The sample invoice for a PCL printer that keeps its fixed parts. A short job is taken off a long one: what is left is
// the price of pages, without the start of the program, masks and fonts.
int main(int argc, char **argv)
{
    const QCoreApplication app(argc, argv);
    const QTemporaryDir home;
    qputenv("LUMIVARTA_HOME", QFile::encodeName(home.path()));
    const QString archive = home.filePath(QStringLiteral("invoice.lvr")),
                  data = home.filePath(QStringLiteral("data.txt")), job = home.filePath(QStringLiteral("job.prn"));
    const auto documents = readFile(QStringLiteral("samples/invoice/data.txt"));
    bool ran = documents && packProjectText(QStringLiteral("samples/invoice"), archive) &&
               QDir(home.path()).mkpath(QStringLiteral("DRIVERS")) &&
               replaceFile(home.filePath(QStringLiteral("DRIVERS/Laser.printer")), "resolutions = 600\npcl = sim\n");

    const QStringList request{QStringLiteral("PRINT"),   QStringLiteral("-P") + archive, QStringLiteral("-D") + data,
                              QStringLiteral("-WLaser"), QStringLiteral("-F") + job,     QStringLiteral("-B2"),
                              QStringLiteral("-YS")};
    constexpr int PagesOfSample = 9;
    const auto print = [&](int samples) {
        ran = ran && replaceFile(data, documents->repeated(samples));
        return shortestRun(2, [&] {
            const auto end = runProgram(app.applicationDirPath() + QStringLiteral("/../bin/lvrun"), request);
            ran = ran && end && end->exitCode == 0;
        });
    };
    const double before = print(20);
    const qint64 size = QFileInfo(job).size();
    const double seconds = print(520) - before;
    constexpr double Pages = 500 * PagesOfSample;
    if (!ran) {
        std::puts("lvrun failed.");
        return 1;
    }
    figureAtLeast("invoices over what the printer keeps, 600 dpi, eight cores", Pages / seconds, 500, "pages/s");
    figureAtMost("size of a page", double(QFileInfo(job).size() - size) / Pages / 1000, 20, "kB");
}
