#include "stepmode.h"

#include "platform/files.h"
#include "platform/lockfile.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/stop.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QElapsedTimer>
#include <QFileInfo>

#include <filesystem>

namespace {

constexpr int LookEvery = 5, LauncherEvery = 1000, Patience = 500; // ms
constexpr qint64 LargestStep = 1 << 16;

// A file as it is at one look.
struct Look
{
    QString path;
    qint64 size = 0;
    QDateTime time;
    bool operator==(const Look &) const = default;
};

// In folders like /tmp strangers' orders would be carried out. Elsewhere who may write may change the project, too.
bool mayOrder(const QFileInfo &file)
{
    std::error_code why;
    const auto folder = std::filesystem::status(QFileInfo(file.path()).filesystemFilePath(), why).permissions();
    return (folder & std::filesystem::perms::sticky_bit) == std::filesystem::perms::none ||
           isOwn(file.filePath(), file.path());
}

Look lookAt(const QString &path)
{
    const QFileInfo file(path);
    const bool isOrder = file.isFile() && !file.isSymLink() && mayOrder(file);
    return isOrder ? Look{path, file.size(), file.lastModified()} : Look();
}

// The older form has no offsets: its last line stands where the newer one has the first of them.
constexpr qsizetype OlderSize = 19, NewerSize = 21;

bool isStepSize(qsizetype lines)
{
    return lines == OlderSize || lines == NewerSize;
}

bool isNumber(const QString &line)
{
    bool isOne = false;
    (void)line.trimmed().toInt(&isOne);
    return isOne;
}

// What is no step ends this program, and half a step would be done, and then the whole one again. So a file that may
// lack its rest gets some time.
bool mayLackLines(const QStringList &lines)
{
    return lines.value(0) == QLatin1String("step") && lines.size() != NewerSize &&
           (lines.size() != OlderSize || isNumber(lines.last()));
}

class StepFiles
{
public:
    explicit StepFiles(const QString &project)
    {
        const QString name = u'/' + QString::number(QCoreApplication::applicationPid()) + QLatin1String(".res");
        for (const QString &folder :
             {QFileInfo(project).path(), QCoreApplication::applicationDirPath(), programFolder()})
            if (!paths.contains(folder + name))
                paths += folder + name;
    }

    // The lines of the next file; nothing while there is none.
    std::optional<QStringList> next()
    {
        Look now;
        for (qsizetype i = 0; i < paths.size() && now.path.isEmpty(); ++i)
            now = lookAt(paths[i]);
        if (now.path.isEmpty() || now != seen) {
            seen = now;
            unchanged.start();
            return {};
        }
        // Left by another process that had this number.
        if (now.time < started.addSecs(-3600)) {
            QFile::remove(now.path);
            return {};
        }
        if (now.size > LargestStep)
            return QStringList();
        const auto text = readFile(now.path);
        if (!text) // whoever writes it holds it still
            return {};
        const QByteArray mark("\xEF\xBB\xBF");
        const QStringList lines =
            linesOf(text->startsWith(mark) ? QString::fromUtf8(text->sliced(mark.size())) : fromAnsi(*text));
        if ((!text->endsWith('\n') || mayLackLines(lines)) && !unchanged.hasExpired(Patience))
            return {};
        return lines;
    }

    // The file that was read. The other program may have put its next one there. False when it can't be deleted.
    bool finish()
    {
        const Look read = std::exchange(seen, {});
        return lookAt(read.path) != read || QFile::remove(read.path);
    }

private:
    QStringList paths;
    Look seen;
    QElapsedTimer unchanged;
    const QDateTime started = QDateTime::currentDateTime();
};

} // namespace

static constexpr char StatusVariable[] = "LUMIVARTA_STATUS";

StatusFile::StatusFile() : path(qEnvironmentVariable(StatusVariable))
{
    qunsetenv(StatusVariable);
}

void StatusFile::tell(RunResult result) const
{
    if (QFileInfo::exists(path)) // else whoever wanted to know has gone
        (void)replaceFile(path, QByteArray::number(int(result)));
}

Result<> readStep(RunRequest &request, QStringList lines, bool isFirst)
{
    if (lines.size() == OlderSize)
        lines.removeLast();
    for (const int number : {6, 9, 10, 11, 14, 19, 20})
        if (number <= lines.size() && !isNumber(lines[number - 1]))
            return Error{QStringLiteral("Passo recusado, linha %1: %2").arg(number).arg(lines[number - 1])};
    const auto line = [&lines](int number) { return lines.value(number - 1); };
    const auto flag = [&line](int number) { return QLatin1String(line(number) == QLatin1String("TRUE") ? "S" : "N"); };

    // The same rules as on a command line.
    QStringList arguments{line(2) == QLatin1String("preview") ? QStringLiteral("PREVIEW")
                          : line(2) == QLatin1String("print") ? QStringLiteral("PRINT")
                                                              : QStringLiteral("EXPORT"),
                          QLatin1String("-D") + line(3),
                          QLatin1String("-W") + line(4),
                          QLatin1String("-F") + line(5),
                          QLatin1String("-E") + flag(7),
                          QLatin1String("-O") + flag(8),
                          QLatin1String("-X") + line(11).trimmed(),
                          QLatin1String("-T") + line(12),
                          QLatin1String("-R") + line(13),
                          QLatin1String("-L") + line(14)};
    const struct
    {
        const char *option;
        int number;
    } kept[] = {{"-N", 6}, {"-I", 9}, {"-J", 10}, {"-ZX", 19}, {"-ZY", 20}};
    for (const auto &each : kept) // 0 leaves what the steps before it asked for
        if (line(each.number).toInt() != 0)
            arguments += QLatin1String(each.option) + line(each.number);
    request.readArguments(arguments);
    if (isFirst) { // these hold for all steps
        request.run.AllowDataFileChoice = line(17) == QLatin1String("TRUE");
        request.run.ValidateData = line(18) == QLatin1String("TRUE");
    }
    request.run.ExportResolution = qMax(0, request.run.ExportResolution);
    request.run.SplitPages = 0;
    request.run.KeepDataFile = true;
    return {};
}

RunResult serveSteps(RunRequest &request, const StatusFile &status, const std::function<RunResult()> &run)
{
    StepFiles files(request.run.ProjectFile);
    // TLvR holds a lock beside its command file for as long as it lives.
    const QString launcher = request.ParamFile + QLatin1String(".launcher");
    const bool isWatched = request.ParamFileMode == 3 && QFileInfo::exists(launcher);
    QElapsedTimer watch;
    watch.start();

    RunResult result = RunResult::Complete;
    for (bool isFirst = true; !stopRequested();) {
        const auto lines = files.next();
        if (!lines) {
            if (isWatched && watch.hasExpired(LauncherEvery)) {
                if (!LockFile::isHeld(launcher))
                    break;
                watch.start();
            }
            (void)waitFor(LookEvery, stopRequested);
            continue;
        }
        const bool isStep = lines->value(0) == QLatin1String("step");
        if (!isStep || !isStepSize(lines->size())) {
            if (isStep) { // it was work, and nobody does it now
                WriteErrorLog(request.run.ProjectFile,
                              QStringLiteral("Passo recusado: tem %1 linhas").arg(lines->size()));
                result = RunResult::Incomplete;
            }
            (void)files.finish();
            break;
        }
        RunResult step = RunResult::Incomplete;
        if (const auto read = readStep(request, *lines, isFirst); read) {
            step = run();
            isFirst = false;
        } else {
            WriteErrorLog(request.run.ProjectFile, read.error().text);
        }
        result = worse(result, step);
        status.tell(step);
        if (!request.run.DoneFile.isEmpty())
            QFile::remove(request.run.DoneFile);
        if (!files.finish()) { // it would be done again and again
            WriteErrorLog(request.run.ProjectFile, QStringLiteral("O arquivo do passo nao pode ser apagado"));
            return RunResult::Incomplete;
        }
    }
    return result;
}
