#include "figure.h"
#include "figures.h"
#include "folders.h"
#include "output/exportrun.h"
#include "platform/files.h"
#include "platform/processes.h"
#include "store/projecttext.h"

#include <QDir>

// Pages as GIF files, beside a program that makes pictures of the same pages as a PDF.
bool pictureFigures(const QString &home)
{
    constexpr int Copies = 50, TheirPages = 50;
    const QString folder = QStringLiteral(SOURCE_FOLDER "/samples/invoice"), pictures = home + QStringLiteral("/gif");
    Host host;
    host.run.ShowMessages = 0;
    host.run.ExportResolution = 1; // 144 dpi
    host.job.DataFileName = home + QStringLiteral("/pictures.txt");
    const auto sample = readFile(folder + QStringLiteral("/data.txt"));
    ProjectSession session(host);
    if (!sample || !replaceFile(host.job.DataFileName, sample->repeated(Copies)) || !QDir().mkpath(pictures) ||
        !openProjectText(session, folder))
        return false;
    DocumentRun document(session);
    if (!document.StartRun())
        return false;

    bool ran = true;
    const auto exported = [&](ExportFormat type, const QString &file) {
        host.run.ExportType = type;
        host.run.ExportLocation = file;
        ran = ran && exportDocument(document, session) == RunResult::Complete;
    };
    const QString pdf = home + QStringLiteral("/pictures.pdf");
    exported(ExportFormat::Pdf, pdf);
    const auto ours = [&] {
        return shortestRun(2, [&] { exported(ExportFormat::Gif, pictures + QStringLiteral("/p")); }) /
               document.pageCount();
    };
    // In turn, so that other work on the machine slows both.
    double seconds = ours();
    const double theirs = shortestRun(1, [&] {
        const auto end =
            runProgram(QStringLiteral("pdftoppm"),
                       {QStringLiteral("-r"), QStringLiteral("144"), QStringLiteral("-png"), QStringLiteral("-l"),
                        QString::number(TheirPages), pdf, pictures + QStringLiteral("/q")});
        ran = ran && end && end->exitCode == 0;
    });
    seconds = std::min(seconds, ours());
    figureAtLeast("a page of the invoice as GIF at 144 dpi, beside pdftoppm", theirs / TheirPages / seconds, 30,
                  "times as fast");
    return ran;
}
