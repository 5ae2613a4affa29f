#include "output/runrequest.h"
#include "output/runtime.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/stop.h"

#include <QGuiApplication>

#include <cstdio>

namespace {

// The toolkit's remarks about a missing display mean nothing to whoever reads the output of a batch.
void onlyFatal(QtMsgType kind, const QMessageLogContext &, const QString &text)
{
    if (kind == QtCriticalMsg || kind == QtFatalMsg)
        std::fprintf(stderr, "%s\n", qPrintable(text));
}

} // namespace

int main(int count, char **arguments)
{
    // Text is drawn without a display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qInstallMessageHandler(onlyFatal);
    QGuiApplication application(count, arguments);
    QCoreApplication::setApplicationName(QStringLiteral("Lumivarta RunTime"));
    setProgramName(QStringLiteral("lvrun.exe"));
    stopOnSignals();
    const QStringList words = QCoreApplication::arguments().mid(1);
    if (words.isEmpty() || words == QStringList{QStringLiteral("--help")}) {
        std::printf("%s", qPrintable(commandLineHelp()));
        return words.isEmpty() ? int(RunResult::Incomplete) : 0;
    }
    const RunResult result = runUnattended(words);
    // The log cuts its lines; here the reason, or a warning, stands whole, behind the file that it belongs to.
    if (result != RunResult::Complete || !LastErrorMessage().isEmpty())
        std::fprintf(stderr, "%s: %s\n", qPrintable(LastErrorHeader().section(QStringLiteral(": <"), 0, 0)),
                     qPrintable(LastErrorMessage()));
    return int(result);
}
