#include "platform/processes.h"

#include "platform/paths.h"
#include "platform/stop.h"
#include "platform/trust.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QEventLoop>
#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>
#include <QThread>

#ifdef Q_OS_WIN
#include <qt_windows.h>
#else
#include <cerrno>
#include <csignal>
#include <dlfcn.h>
#include <unistd.h>
#endif

QString fileOfCode(const void *code)
{
#ifdef Q_OS_WIN
    HMODULE module = nullptr;
    wchar_t name[32768];
    GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                       static_cast<const wchar_t *>(code), &module);
    const DWORD length = GetModuleFileNameW(module, name, DWORD(std::size(name)));
    return QDir::fromNativeSeparators(QString::fromWCharArray(name, length));
#else
    Dl_info found;
    const bool known = dladdr(code, &found) != 0 && found.dli_fname;
    return known ? QFileInfo(QFile::decodeName(found.dli_fname)).canonicalFilePath() : QString();
#endif
}

QString findProgram(const QString &name)
{
    const QString bare = name.endsWith(QLatin1String(".exe"), Qt::CaseInsensitive) ? name.chopped(4) : name;
    // People keep senders of their own in the first one. Whoever may write into the other has put this program there.
    for (const QString &folder : {programFolder(), installedFolder()})
        for (const QString &candidate : {name, bare})
            if (const QFileInfo file(storedPath(folder, candidate));
                file.isFile() && file.isExecutable() && (folder == installedFolder() || isOwn(file.filePath(), folder)))
                return file.filePath();
    return QStandardPaths::findExecutable(bare);
}

Result<ProcessEnd> runProgram(const QString &program, const QStringList &arguments, const QString &folder,
                              int patienceMs, const std::function<bool()> &givenUp)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.setWorkingDirectory(folder);
    process.start(program, arguments, QIODevice::ReadOnly);
    if (!process.waitForStarted())
        return Error{QStringLiteral("Não foi possível iniciar o programa %1").arg(program)};
    const QDeadlineTimer end(patienceMs < 0 ? QDeadlineTimer(QDeadlineTimer::Forever) : QDeadlineTimer(patienceMs));
    const auto hasEnded = [&process] { return process.state() == QProcess::NotRunning; };
    while (!(givenUp ? waitFor(200, hasEnded) : process.waitForFinished(200)) && !hasEnded()) {
        if (givenUp && givenUp()) {
            process.kill();
            process.waitForFinished();
            return Error::givenUp();
        }
        if (!end.hasExpired() && (givenUp || !stopRequested()))
            continue;
        process.kill();
        process.waitForFinished();
        return Error{(stopRequested() ? QStringLiteral("O programa %1 foi interrompido")
                                      : QStringLiteral("O programa %1 não terminou no tempo previsto"))
                         .arg(program)};
    }
    if (process.exitStatus() == QProcess::CrashExit)
        return Error{QStringLiteral("O programa %1 terminou de forma anormal").arg(program)};
    return ProcessEnd{process.exitCode(), process.readAll()};
}

Result<qint64> startProgram(const QString &program, const QStringList &arguments, const QString &folder,
                            const QStringList &variables)
{
    QProcess process;
    process.setProgram(program);
    process.setArguments(arguments);
    process.setWorkingDirectory(folder);
    if (!variables.isEmpty()) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        for (const QString &variable : variables)
            environment.insert(variable.section(u'=', 0, 0), variable.section(u'=', 1));
        process.setProcessEnvironment(environment);
    }
    qint64 id = 0;
    if (program.isEmpty() || !process.startDetached(&id))
        return Error{QStringLiteral("Não foi possível iniciar o programa %1").arg(program)};
    return id;
}

bool isRunning(qint64 processId)
{
    if (processId <= 0)
        return false;
#ifdef Q_OS_WIN
    const HANDLE process = OpenProcess(SYNCHRONIZE, FALSE, DWORD(processId));
    const bool running = process && WaitForSingleObject(process, 0) == WAIT_TIMEOUT;
    if (process)
        CloseHandle(process);
    return running;
#else
    if (::kill(pid_t(processId), 0) != 0 && errno != EPERM)
        return false;
    // One that has ended is known until its parent has asked for its status, which some parents never do.
    QFile state(QStringLiteral("/proc/%1/stat").arg(processId));
    if (!state.open(QIODevice::ReadOnly))
        return true;
    const QByteArray line = state.readAll();
    return !line.sliced(line.lastIndexOf(')') + 1).startsWith(" Z");
#endif
}

Result<> openWithItsProgram(const QString &path)
{
#ifdef Q_OS_WIN
    const auto opened = ShellExecuteW(nullptr, nullptr, reinterpret_cast<const wchar_t *>(path.utf16()), nullptr,
                                      nullptr, SW_SHOWNORMAL);
    if (reinterpret_cast<qintptr>(opened) > 32)
        return {};
    return Error{QStringLiteral("Nenhum programa abre o arquivo %1").arg(path)};
#else
    const QString opener = QStandardPaths::findExecutable(QStringLiteral("xdg-open"));
    if (const auto started = startProgram(opener, {path}); !started)
        return Error{QStringLiteral("Nenhum programa abre o arquivo %1").arg(path)};
    return {};
#endif
}

bool waitFor(int milliseconds, const std::function<bool()> &condition)
{
    const QDeadlineTimer end(milliseconds);
    for (;;) {
        if (condition && condition())
            return true;
        if (end.hasExpired())
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        QThread::msleep(qMin<qint64>(5, qMax<qint64>(0, end.remainingTime())));
    }
}
