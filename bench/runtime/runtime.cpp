#include "figure.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "referencepage.h"
#include "sampleruns.h"
#include "store/projecttext.h"

#include <QGuiApplication>
#include <QTemporaryDir>

#include <sys/resource.h>

// The whole program from its start to its exit, beside a ReportLab script that reads the same data file and draws the
// same page.
int main(int argc, char **argv)
{
    const QGuiApplication app(argc, argv);
    const QTemporaryDir home;
    setProgramFolder(home.path());
    qputenv("LUMIVARTA_HOME", QFile::encodeName(home.path()));
    const QString archive = home.filePath(QStringLiteral("reference.lvr")),
                  data = home.filePath(QStringLiteral("data.txt")), pdf = home.filePath(QStringLiteral("pages.pdf")),
                  runtime = app.applicationDirPath() + QStringLiteral("/../bin/lvrun");
    bool ran = bool(packProjectText(ReferencePage, archive));
    const auto run = [&ran](const QString &program, const QStringList &arguments) {
        const auto end = runProgram(program, arguments);
        ran = ran && end && end->exitCode == 0;
    };
    const QStringList request{QStringLiteral("EXPORT"), QStringLiteral("-P") + archive, QStringLiteral("-D") + data,
                              QStringLiteral("-X3"),    QStringLiteral("-T") + pdf,     QStringLiteral("-YS")};
    const auto ours = [&] { return shortestRun(3, [&] { run(runtime, request); }); };

    writeReferencePages(data, 1);
    figureAtMost("lvrun, from its start to the end of one page", ours(), 0.3, "s");

    writeReferencePages(data, 500000);
    run(runtime, request);
    rusage used{};
    getrusage(RUSAGE_CHILDREN, &used);
    figureAtMost("lvrun, memory for 500,000 pages", double(used.ru_maxrss) / 1024, 250, "MB");

    // In turn, so that other work on the machine slows both.
    writeReferencePages(data, 50000);
    double seconds = ours();
    const double theirs = shortestRun(1, [&] {
        run(QStringLiteral("/usr/bin/python3"), {QStringLiteral("bench/pdf/page.py"), data, pdf});
    });
    seconds = std::min(seconds, ours());
    ran = invoiceFigure(runtime) && labelFigure(runtime) && ran;
    if (!ran) {
        std::puts("A program failed; is python3-reportlab there?");
        return 1;
    }
    figureAtLeast("lvrun, 50,000 pages beside ReportLab", theirs / seconds, 8, "times as fast");
}
