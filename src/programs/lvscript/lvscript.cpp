#include "lvscript.h"

#include "controls/progress.h"
#include "controls/windowmessages.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text.h"
#include "script/conversion.h"
#include "scripted/scripteditor.h"
#include "window/look.h"
#include "window/windowhost.h"

#include <QApplication>
#include <QDir>
#include <QThread>

#include <atomic>
#include <clocale>
#include <cstdio>
#include <cstring>
#include <future>
#include <thread>

namespace {

// One call at a time, also when a window of the call lets the caller's own events run.
class Turn
{
public:
    Turn() : mine(!taken.exchange(true)) {}
    ~Turn()
    {
        if (mine)
            taken = false;
    }
    const bool mine;

private:
    static inline std::atomic_bool taken = false;
};

// Remarks about a missing display don't belong into the caller's output.
void onlyFatal(QtMsgType kind, const QMessageLogContext &, const QString &text)
{
    if (kind == QtFatalMsg)
        std::fprintf(stderr, "%s\n", qPrintable(text));
}

// The toolkit's windows answer only on the thread that made the first one, whoever calls. This one waits for the next
// call as long as the program runs, and so do the things that it waits with.
QString onWindowThread(std::function<QString()> work)
{
    struct Errands
    {
        std::mutex guard;
        std::condition_variable changed;
        std::packaged_task<QString()> next;
    };
    static Errands &errands = *new Errands;
    static std::once_flag started;
    std::call_once(started, [] {
        std::thread([] {
            for (;;) {
                std::unique_lock lock(errands.guard);
                errands.changed.wait(lock, [] { return errands.next.valid(); });
                std::packaged_task<QString()> task = std::move(errands.next);
                lock.unlock();
                task();
            }
        }).detach();
    });
    std::packaged_task<QString()> task(std::move(work));
    std::future<QString> answer = task.get_future();
    {
        const std::lock_guard lock(errands.guard);
        errands.next = std::move(task);
    }
    errands.changed.notify_one();
    return answer.get();
}

// What windows need, for the time of a call: the caller's application, or one of our own. A kept one would be in the
// way of one that the caller makes later.
class Windows
{
public:
    Windows()
    {
        if (QCoreApplication *const callers = QCoreApplication::instance()) {
            if (!qobject_cast<QApplication *>(callers) || callers->thread() != QThread::currentThread())
                return;
            former = installMessages(std::make_unique<WindowMessages>());
        } else {
            const QByteArray locale = std::setlocale(LC_ALL, nullptr);
            const QtMessageHandler handler = qInstallMessageHandler(&onlyFatal);
            own = std::make_unique<QApplication>(count, arguments);
            qInstallMessageHandler(handler);
            std::setlocale(LC_ALL, locale.constData()); // the caller's numbers keep their decimal point
            prepareWindows(*own);
        }
        available = QGuiApplication::platformName() != u"offscreen";
    }
    ~Windows()
    {
        delete FrmProgress;
        QCoreApplication::sendPostedEvents(nullptr,
                                           QEvent::DeferredDelete); // closed windows, while their thread is here
        installMessages(std::move(former));
    }

    bool available = false;

private:
    // Without the second platform a display that nobody answers would end the caller's program.
    char name[9] = "lvscript", option[10] = "-platform", platforms[14] = "xcb;offscreen";
    char *arguments[4] = {name, option, platforms, nullptr};
#ifdef Q_OS_WIN
    int count = 1;
#else
    int count = 3;
#endif
    std::unique_ptr<QApplication> own;
    std::unique_ptr<Messages> former;
};

QString textOf(const unsigned char *text)
{
    return text ? fromAnsi(QByteArrayView(text + 1, text[0])) : QString();
}

QString unattended(ConversionRequest request)
{
    request.ShowProgress = request.AskParameters = false;
    Host host;
    return TDataModule1(host).RunScript(request);
}

void begin()
{
    setProgramName(QStringLiteral("lvscript.exe"));
    setProgramFile(fileOfCode(reinterpret_cast<const void *>(&fscript)));
    setStartFolder(QDir::currentPath());
}

QString convert(const ConversionRequest &request)
{
    begin();
    if (!request.ShowProgress && !request.AskParameters) {
        if (QCoreApplication::instance())
            return unattended(request);
        // The toolkit takes the first thread that it meets for the main one, and windows of any other are dead. This
        // one is gone before windows are wanted, by a later call or by an application of the caller's own.
        return std::async(std::launch::async, [&request] { return unattended(request); }).get();
    }
    const auto attended = [&request] {
        const Windows windows;
        if (!windows.available)
            return unattended(request);
        WindowHost host;
        return TDataModule1(host).RunScript(request);
    };
    return QCoreApplication::instance() ? attended() : onWindowThread(attended);
}

// False without a display, and while another call lasts.
bool edit(Result<bool> (*opened)(const ScriptEditing &, QWidget *), const unsigned char *DescFile,
          const unsigned char *ScriptFile, const unsigned char *ProjectFile)
{
    const Turn turn;
    if (!turn.mine)
        return false;
    try {
        begin();
        const ScriptEditing editing{.DescFile = absoluteName(textOf(DescFile)),
                                    .ScriptFile = absoluteName(textOf(ScriptFile)),
                                    .WorkDir = textOf(ProjectFile),
                                    .fromLibrary = true};
        const auto attended = [&]() -> QString {
            const Windows windows;
            bool done = false;
            if (windows.available)
                Form::attempt(nullptr, [&]() -> Result<> {
                    const auto answer = opened(editing, nullptr);
                    if (!answer)
                        return answer.error();
                    done = *answer;
                    return {};
                });
            return done ? QStringLiteral("done") : QString();
        };
        return !(QCoreApplication::instance() ? attended() : onWindowThread(attended)).isEmpty();
    } catch (const std::exception &) {
        return false;
    }
}

QString failure(const QString &why)
{
    return "<error4>\n\r<0>\n\r" + why;
}

} // namespace

unsigned char fcreate(const unsigned char *DescFile, const unsigned char *ScriptFile, const unsigned char *ProjectFile)
{
    return edit(&CreateScript, DescFile, ScriptFile, ProjectFile);
}

unsigned char fedit(const unsigned char *DescFile, const unsigned char *ScriptFile, const unsigned char *ProjectFile)
{
    return edit(&EditScript, DescFile, ScriptFile, ProjectFile);
}

void fscript(const unsigned char *DescFile, const unsigned char *ScriptFile, const unsigned char *InputFile,
             const unsigned char *OutputFile, unsigned char ShowProgress, unsigned char AskParameters,
             const unsigned char *ExtParValues, const unsigned char *User, const unsigned char *Password,
             const unsigned char *Database, unsigned char *Result)
{
    QString result;
    if (const Turn turn; turn.mine) {
        try {
            result = convert({.DescFile = textOf(DescFile),
                              .ScriptFile = textOf(ScriptFile),
                              .InputFile = textOf(InputFile),
                              .OutputFile = textOf(OutputFile),
                              .ShowProgress = ShowProgress != 0,
                              .AskParameters = AskParameters != 0,
                              .ExtParValues = textOf(ExtParValues),
                              .User = textOf(User),
                              .Password = textOf(Password),
                              .Database = textOf(Database),
                              .fromLibrary = true});
        } catch (const std::exception &error) {
            result = failure(QString::fromLocal8Bit(error.what()));
        }
    } else {
        result = failure(QStringLiteral("Outra chamada de lvscript ainda não terminou."));
    }
    const QByteArray bytes = toAnsi(result.left(255));
    Result[0] = static_cast<unsigned char>(bytes.size());
    std::memcpy(Result + 1, bytes.constData(), size_t(bytes.size()));
}
