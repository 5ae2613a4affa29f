#include "lvrun/mainwindow.h"
#include "output/runrequest.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/programhelp.h"
#include "platform/stop.h"
#include "preview/previewwindow.h"
#include "preview/runtimeforms.h"
#include "window/look.h"

#include <QApplication>
#include <QEventLoop>
#include <QTimer>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <vector>

namespace {

// The toolkit's remarks about a missing display mean nothing to whoever reads the output of a batch.
void onlyFatal(QtMsgType kind, const QMessageLogContext &, const QString &text)
{
    if (kind == QtCriticalMsg || kind == QtFatalMsg)
        std::fprintf(stderr, "%s\n", qPrintable(text));
}

// Without a display, and when it was asked to be silent, a run is unattended.
bool mayShowWindows(int count, char **arguments)
{
#ifdef Q_OS_UNIX
    const bool hasDisplay = qEnvironmentVariableIsSet("DISPLAY") || qEnvironmentVariableIsSet("WAYLAND_DISPLAY");
#else
    const bool hasDisplay = true;
#endif
    return hasDisplay && std::none_of(arguments + 1, arguments + count,
                                      [](const char *argument) { return qstrnicmp(argument, "-YS", 3) == 0; });
}

// Everybody on the machine can read the command lines of running programs.
void hideSecrets(int count, char **arguments)
{
    for (int i = 1; i < count; ++i) {
        const QByteArray given = arguments[i],
                         shown = loggedArguments({QString::fromLocal8Bit(given)}).chopped(1).toLocal8Bit();
        if (shown != given)
            std::memcpy(arguments[i], shown.leftJustified(given.size(), ' ', true).constData(), size_t(given.size()));
    }
}

RunResult runSilently(const QStringList &words)
{
    const RunResult result = runUnattended(words);
    for (const QString &told : toldErrors())
        std::fprintf(stderr, "%s\n", qPrintable(told));
    return result;
}

// A desktop that ends stops the run, as a signal does.
class DesktopEnd : public QObject
{
protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Quit)
            requestStop();
        return false;
    }
};

RunResult runForPeople(QApplication &application, const QStringList &words)
{
    prepareWindows(application);
    QApplication::setQuitOnLastWindowClosed(false); // the run ends behind its last window
    lvrun::RunHost host;
    DesktopEnd end;
    application.installEventFilter(&end);
    QTimer signals_; // they have set a flag alone
    QObject::connect(&signals_, &QTimer::timeout, &application, [] {
        if (stopRequested())
            QApplication::closeAllWindows();
    });
    signals_.start(200);
    return runWithWindows(
        words,
        {.host = host,
         .preview = [&host](DocumentRun &document,
                            ProjectSession &session) { return showPreview(host, document, session); },
         .askPrintSettings = askPrintSettings,
         .chooseProject =
             [&] {
                 QStringList always;
                 std::ranges::copy_if(words, std::back_inserter(always), [](const QString &word) {
                     return word.startsWith(QLatin1String("-C"), Qt::CaseInsensitive);
                 });
                 lvrun::TFrmMain window(host, always);
                 host.setWindow(&window);
                 QEventLoop open;
                 QObject::connect(&window, &lvrun::TFrmMain::closed, &open, &QEventLoop::quit);
                 window.showMaximized();
                 open.exec();
                 host.setWindow(nullptr);
             },
         .passThrough =
             [&host](const PassThrough &what) { return TFrmByPass(what, host.window()).exec() == QDialog::Accepted; }});
}

} // namespace

int main(int count, char **given)
{
    if (const auto answered = answerHelp(count, given, commandLineHelp))
        return *answered;
    std::vector<QByteArray> copies(given, given + count); // for all that comes behind this
    std::vector<char *> arguments(size_t(count) + 1);
    std::ranges::transform(copies, arguments.begin(), [](QByteArray &copy) { return copy.data(); });
    hideSecrets(count, given);
    bool withWindows = mayShowWindows(count, arguments.data());
    std::unique_ptr<QGuiApplication> application;
    if (withWindows) {
        application = openApplication(count, arguments.data(), withWindows);
    } else {
        qputenv("QT_QPA_PLATFORM", "offscreen"); // text is drawn without a display
        qInstallMessageHandler(onlyFatal);
        application = std::make_unique<QGuiApplication>(count, arguments.data());
    }
    QCoreApplication::setApplicationName("Lumivarta RunTime");
    setProgramName("lvrun.exe");
    stopOnSignals();
    const QStringList words = QCoreApplication::arguments().mid(1);
    if (!withWindows && words.isEmpty()) {
        std::printf("%s", qPrintable(commandLineHelp()));
        return int(RunResult::Incomplete);
    }
    return int(withWindows ? runForPeople(static_cast<QApplication &>(*application), words) : runSilently(words));
}
