#include "store/printerturn.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QUuid>

namespace {

const QString LockEnd = QStringLiteral(".lock");

QString turnFile(const QString &printer)
{
    static const QRegularExpression unusual(QStringLiteral("[^A-Za-z0-9_-]"));
    // Where "lvnolock.inc" lies beside the programs, runs don't wait for each other.
    const bool isShared = !QFileInfo::exists(inProgramFolder(QStringLiteral("lvnolock.inc")));
    return inProgramFolder(QStringLiteral("TEMP")) + QStringLiteral("/PRINTER_") +
           upper(printer).replace(unusual, QStringLiteral("_")).left(100) +
           (isShared ? QString() : u'_' + QString::number(QCoreApplication::applicationPid())) + LockEnd;
}

// The file of a turn holds a line for each run: its mark and its printer. Called by the one who holds its lock.
bool cancelRuns(PrintSystem &system, const QString &file, bool onlyHeld = true, std::vector<int> *cancelled = nullptr)
{
    const auto content = readFile(file);
    if (!content)
        return true;
    bool done = true;
    for (const QString &line : linesOf(QString::fromUtf8(*content)))
        if (const QString printer = line.section(u' ', 1); !printer.isEmpty()) {
            const auto jobs = system.cancelRun(printer, line.section(u' ', 0, 0), onlyHeld);
            if (jobs && cancelled)
                cancelled->insert(cancelled->end(), jobs->begin(), jobs->end());
            done = jobs && done;
        }
    return done;
}

} // namespace

PrinterTurn::PrinterTurn(PrintSystem &system) : system(system) {}

PrinterTurn::~PrinterTurn()
{
    if (lock.held() && cancelRuns(system, file))
        QFile::remove(file);
}

Result<> PrinterTurn::take(const QString &printer, const std::function<bool()> &givenUp)
{
    file = turnFile(printer);
    const QString temp = QFileInfo(file).path();
    if (!QDir().mkpath(temp) || !QFileInfo(temp).isWritable())
        return Error{QStringLiteral("A pasta %1 não pode ser gravada").arg(QDir::toNativeSeparators(temp))};
    for (int failures = 0; !lock.held();) {
        if (auto taken = LockFile::take(file)) {
            lock = std::move(*taken);
        } else {
            failures += !LockFile::isHeld(file);
            if (failures > 10)
                return taken.error();
            if (waitFor(200, givenUp))
                return Error::givenUp();
        }
    }
    const auto everybody = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::WriteGroup |
                           QFile::ReadOther | QFile::WriteOther;
    QFile::setPermissions(file, everybody); // other users wait too
    if (cancelRuns(system, file))
        QFile::resize(file, 0);
    mark = QUuid::createUuid().toString(QUuid::WithoutBraces);
    QFile list(file);
    const QByteArray line = (mark + u' ' + printer + u'\n').toUtf8();
    if (!list.open(QIODevice::Append) || list.write(line) != line.size() || !list.flush())
        return Error{QStringLiteral("O arquivo %1 não pode ser gravado").arg(QDir::toNativeSeparators(file))};
    return {};
}

std::vector<int> PrinterTurn::takeBack()
{
    std::vector<int> jobs;
    if (lock.held())
        (void)cancelRuns(system, file, false, &jobs);
    return jobs;
}

void PrinterTurn::clearUp(PrintSystem &system)
{
    const QString temp = inProgramFolder(QStringLiteral("TEMP")) + u'/';
    for (const QString &name : filesIn(temp, QStringLiteral("PRINTER_*") + LockEnd))
        if (const auto lock = LockFile::take(temp + name); lock && cancelRuns(system, temp + name))
            QFile::remove(temp + name);
    const QString documents = GetTempWorkFolder() + u'/';
    for (const QString &name : filesIn(documents, QStringLiteral("LV_*") + LockEnd)) {
        if (const auto lock = LockFile::take(documents + name)) {
            QFile::remove(documents + name.chopped(LockEnd.size()));
            QFile::remove(documents + name);
        }
    }
}

JobDocument::JobDocument() : path(MakeTempFileName(QStringLiteral(".pdf")))
{
    if (auto taken = LockFile::take(path + LockEnd))
        lock = std::move(*taken);
}

JobDocument::~JobDocument()
{
    QFile::remove(path);
    QFile::remove(path + LockEnd);
}
