#include "store/printerturn.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QDir>
#include <QFile>
#include <QUuid>

#include <algorithm>

namespace {

const QString LockEnd = QStringLiteral(".lock");

QString turnFile(const QString &server, const QString &printer)
{
    return commonLock(QStringLiteral("printer"), (server + u' ' + upper(printer)).toUtf8());
}

// Each run keeps its mark and its printer in a file, for who must cancel its jobs, and what it has let go. Called by
// the one who holds its lock.
bool cancelRun(PrintSystem &system, const QString &file, bool onlyHeld = true, std::vector<int> *cancelled = nullptr)
{
    const auto content = readFile(file);
    const QString line = content ? linesOf(QString::fromUtf8(*content)).value(0) : QString();
    const QString printer = line.section(u' ', 1);
    if (printer.isEmpty())
        return true;
    const auto jobs = system.cancelRun(printer, line.section(u' ', 0, 0), onlyHeld);
    if (jobs && cancelled)
        *cancelled = *jobs;
    return bool(jobs);
}

// Jobs go one behind the other: what came out ends before the first one that was on hold still.
void tellWhatCameOut(const QString &file, const std::vector<int> &held)
{
    const auto content = readFile(file);
    QStringList last;
    for (const QString &line : linesOf(QString::fromUtf8(content ? *content : QByteArray())).mid(1)) {
        const QStringList job = line.split(u'\t');
        if (job.size() != 5 || std::ranges::find(held, job[0].toInt()) != held.end())
            break;
        last = job;
    }
    if (last.isEmpty())
        return;
    WriteErrorLog(
        last[1],
        QStringLiteral("Uma impressao foi interrompida. ") + last[3] +
            (placeOf(last[2]).isEmpty() ? QString() : QStringLiteral(". %1, senao todas saem outra vez").arg(last[4])));
}

} // namespace

void PrinterTurn::clearUp(PrintSystem &system)
{
    for (const QString &file : leftInTemp({QStringLiteral("PRINTER_*") + LockEnd})) {
        std::vector<int> held;
        const auto lock = LockFile::take(file);
        if (!lock || !cancelRun(system, file, true, &held))
            continue;
        tellWhatCameOut(file, held);
        QFile::remove(file);
    }
}

PrinterTurn::PrinterTurn(PatientPrintSystem &system) : system(system) {}

PrinterTurn::~PrinterTurn()
{
    if (lock.held() && cancelRun(system, file))
        QFile::remove(file);
    end();
}

void PrinterTurn::end()
{
    if (turn.held())
        QFile::remove(turnFile(system.server(), printer)); // where it is this user's
    turn.release();
}

Result<> PrinterTurn::take(const QString &name, const std::function<bool()> &givenUp)
{
    const QString temp = folderNamed(QStringLiteral("TEMP"));
    if (!QFileInfo(temp).isWritable())
        return Error{QStringLiteral("A pasta %1 não pode ser gravada").arg(QDir::toNativeSeparators(temp))};
    printer = name;
    const QString place = turnFile(system.server(), printer);
    // Where "lvnolock.inc" lies beside the programs, runs don't wait for each other. Nor do they where somebody has
    // closed the file to the others: pages that come out mixed are better than none.
    bool waits = filesNamed(QStringLiteral("lvnolock.inc")).isEmpty();
    for (int failures = 0; waits && !turn.held();) {
        if (auto taken = LockFile::take(place, 0, LockFile::SharedFolder)) {
            turn = std::move(*taken);
        } else {
            failures = LockFile::isHeld(place, LockFile::SharedFolder) ? 0 : failures + 1; // it may be free by now
            waits = failures <= 10;
            if (!waits)
                WriteErrorLog(programName(), taken.error().text);
            else if (waitFor(200, givenUp))
                return Error::givenUp();
            if (waits)
                system.wait.lasts(printer + QStringLiteral(": outra execução está imprimindo"));
        }
    }
    system.wait.end();
    clearUp(system);
    mark = QUuid::createUuid().toString(QUuid::WithoutBraces);
    file = temp + QStringLiteral("/PRINTER_") + mark + LockEnd;
    auto own = LockFile::take(file, 2000); // one who clears up may be looking at it
    if (!own)
        return own.error();
    lock = std::move(*own);
    QFile list(file);
    list.setPermissions(QFile::ReadOwner | QFile::WriteOwner); // nobody else can cancel these jobs
    const QByteArray line = (mark + u' ' + printer + u'\n').toUtf8();
    if (!list.open(QIODevice::Append) || list.write(line) != line.size() || !list.flush())
        return Error{QStringLiteral("O arquivo %1 não pode ser gravado").arg(QDir::toNativeSeparators(file))};
    return {};
}

std::vector<int> PrinterTurn::takeBack()
{
    std::vector<int> jobs;
    if (lock.held())
        (void)cancelRun(system, file, false, &jobs);
    return jobs;
}

void PrinterTurn::note(const QString &project, const QString &dataFile, const std::vector<Leaving> &jobs)
{
    QString lines;
    const QString data = writtenFile(dataFile);
    for (const Leaving &job : jobs)
        lines += QStringList{QString::number(job.job), project, data, job.printed, job.rest}.join(u'\t') + u'\n';
    if (lock.held() && !jobs.empty())
        (void)appendToDisk(file, lines.toUtf8());
}

JobDocument::JobDocument(const QString &extension)
    : path(folder.isValid() ? folder.file(u'1' + extension) : MakeTempFileName(extension)) // where writing says why
{
}
