#include "store/datafileturn.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/sourcefile.h"
#include "platform/text.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QUuid>

#include <algorithm>
#include <climits>

namespace {

constexpr int PatienceMs = 5000;
const QString LockEnd = QStringLiteral(".lock"), Done = QStringLiteral("done"),
              NeededAgain = QStringLiteral("needed again"), DoneAgain = QStringLiteral("done again");
enum Line { What, FirstPage, LastPage, DataTime, Outcome, Name };

// Everybody can read these files, and nobody has to know what others print.
QString markOf(const QString &text)
{
    return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha1).toHex());
}

QString timeOf(const QString &dataFile)
{
    return QString::number(QFileInfo(dataFile).lastModified().toMSecsSinceEpoch());
}

// By which a file is deleted: a link has its own.
QString nameOf(const QString &dataFile)
{
    const QFileInfo file(dataFile);
    return markOf(QFileInfo(file.path()).canonicalFilePath() + u'/' + file.fileName());
}

// What runs have left that failed, and whose data are gone, too.
void removeOldRuns(const QFileInfo &common)
{
    constexpr int Days = 20;
    const QString start = common.fileName().section(u'-', 0, 1);
    for (const QString &name : filesIn(common.path(), start + QStringLiteral("-*-*") + LockEnd))
        if (const QFileInfo run(common.path() + u'/' + name);
            run.lastModified().daysTo(QDateTime::currentDateTime()) > Days &&
            !LockFile::isHeld(run.filePath(), LockFile::SharedFolder))
            QFile::remove(run.filePath());
}

int endOf(int lastPage)
{
    return lastPage > 0 ? lastPage : INT_MAX;
}

// The same pages, or the rest of them: whoever asks for it knows which sheets lie there.
bool goesOnWith(const DataFileTurn::Work &work, const QStringList &failed)
{
    const int end = endOf(failed.value(LastPage).toInt());
    return markOf(work.what) == failed.value(What) && work.firstPage <= end && endOf(work.lastPage) >= end;
}

} // namespace

std::vector<DataFileTurn::Run> DataFileTurn::others() const
{
    std::vector<Run> runs;
    if (gateFile.isEmpty())
        return runs;
    const QFileInfo common(gateFile);
    for (const QString &name : filesIn(common.path(), common.completeBaseName() + QStringLiteral("-*")))
        if (const QString path = common.path() + u'/' + name; path != file) {
            const auto text = readFile(path);
            runs.push_back({path, LockFile::isHeld(path, LockFile::SharedFolder),
                            linesOf(QString::fromLatin1(text ? *text : QByteArray()))});
        }
    return runs;
}

bool DataFileTurn::enter()
{
    if (auto taken = LockFile::take(gateFile, PatienceMs, LockFile::SharedFolder))
        gate = std::move(*taken);
    return gate.held();
}

void DataFileTurn::leave()
{
    if (gate.held())
        QFile::remove(gateFile);
    gate.release();
}

Result<> DataFileTurn::take(const QString &dataFile, const Work &work)
{
    const QString name = QDir::toNativeSeparators(dataFile);
    const Error underWay{QStringLiteral("O Arquivo de Dados %1 já está sendo impresso por outra execução").arg(name)};
    for (;;) {
        const auto data = SourceFile::open(dataFile);
        if (!data) // whoever reads it says why
            return {};
        gateFile = commonLock(QStringLiteral("data"), data->identity());
        if (!enter()) // pages that come out twice are better than none
            return LockFile::isHeld(gateFile, LockFile::SharedFolder) ? Result<>(underWay) : Result<>();
        if (data->isAt(dataFile) || !QFileInfo::exists(dataFile))
            break;
        leave(); // another file has taken its name meanwhile
    }
    const QStringList own{markOf(work.what), QString::number(work.firstPage), QString::number(work.lastPage),
                          timeOf(dataFile)};
    const std::vector<Run> runs = others();
    for (const Run &run : runs)
        if (work.isOnce && run.lines.first(qMin<qsizetype>(run.lines.size(), DataTime)) == own.first(DataTime) &&
            (run.isUnderWay || (run.lines.value(DataTime) == own[DataTime] && run.lines.value(Outcome) == Done))) {
            leave();
            return run.isUnderWay ? underWay
                                  : Error{QStringLiteral("O Arquivo de Dados %1 já foi impresso, e só fica para outra "
                                                         "execução. Sem -KS sai de novo")
                                              .arg(name)};
        }
    for (const Run &run : runs) {
        const bool isOld = run.lines.value(DataTime) != own[DataTime];
        const bool isDoneAgain = run.lines.value(Outcome) != Done && goesOnWith(work, run.lines);
        if (!run.isUnderWay && (isOld || isDoneAgain) && !QFile::remove(run.file)) // a colleague's file stays
            (void)appendToDisk(run.file, DoneAgain.toLatin1() + '\n');
    }
    removeOldRuns(QFileInfo(gateFile));
    file = gateFile.chopped(LockEnd.size()) + u'-' + QUuid::createUuid().toString(QUuid::WithoutBraces) + LockEnd;
    if (auto taken = LockFile::take(file, 0, LockFile::SharedFolder)) {
        lock = std::move(*taken);
        (void)appendToDisk(file, own.join(u'\n').toLatin1() + '\n');
    }
    leave();
    return {};
}

void DataFileTurn::finish(const QString &dataFile, bool isNeededAgain)
{
    bool isLast = !lock.held() || enter(), lacksSome = false, hasOtherName = false;
    for (const Run &run : others()) {
        isLast = isLast && !run.isUnderWay;
        if (run.isUnderWay || run.lines.value(DataTime) != timeOf(dataFile) || run.lines.contains(DoneAgain))
            continue;
        const bool isDone = run.lines.value(Outcome) == Done;
        lacksSome = lacksSome || !isDone;
        isNeededAgain = isNeededAgain || run.lines.contains(NeededAgain);
        hasOtherName = hasOtherName || (isDone && run.lines.value(Name) != nameOf(dataFile));
    }
    done = Done + u'\n' + nameOf(dataFile) + u'\n' + (isNeededAgain ? NeededAgain + u'\n' : QString());
    isKept = lacksSome;
    if (!isLast)
        return;
    if (lacksSome)
        WriteErrorLog(dataFile, QStringLiteral("Dados mantidos: outra execucao que os usava falhou ou foi "
                                               "interrompida. Repita-a, ou apague-os"));
    else if (const QString aside = dataFile + QLatin1String(".ant"); isNeededAgain && moveOver(dataFile, aside))
        WriteErrorLog(dataFile, QStringLiteral("Ha valores por conferir nas paginas: os dados ficam em %1")
                                    .arg(QFileInfo(aside).fileName()));
    else if (isNeededAgain || !QFile::remove(dataFile))
        WriteErrorLog(dataFile, QStringLiteral("Dados nao apagados: a proxima execucao os repete"));
    else if (hasOtherName)
        WriteErrorLog(dataFile, QStringLiteral("Os dados tem outro nome, e ficam nele: a proxima execucao os repete"));
}

void DataFileTurn::withdraw()
{
    if (lock.held())
        QFile::remove(file);
    lock.release();
}

void DataFileTurn::end()
{
    if (lock.held() && (gate.held() || enter())) {
        (void)appendToDisk(file, done.toLatin1());
        // Where the data stay for those who lack theirs, all runs are remembered.
        const std::vector<Run> runs = others();
        if (!done.isEmpty() && !isKept && std::ranges::none_of(runs, &Run::isUnderWay)) {
            for (const Run &run : runs)
                QFile::remove(run.file);
            QFile::remove(file);
        }
    }
    lock.release();
    leave();
}
