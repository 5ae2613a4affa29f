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
#include <filesystem>

namespace {

constexpr int PatienceMs = 5000;
const QString LockEnd = QStringLiteral(".lock"), Done = QStringLiteral("done"),
              NeededAgain = QStringLiteral("needed again"), DoneAgain = QStringLiteral("done again"),
              ToTheEnd = QStringLiteral("to the end"), AsideEnd = QStringLiteral(".ant");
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

// The same under all names of the file.
QString gateOf(const QString &dataFile)
{
    const auto data = SourceFile::open(dataFile);
    return data ? commonLock(QStringLiteral("data"), data->identity()) : QString();
}

// By which a file is deleted: a link has its own.
QString nameOf(const QString &dataFile)
{
    const QFileInfo file(dataFile);
    return markOf(QFileInfo(file.path()).canonicalFilePath() + u'/' + file.fileName());
}

// Where data wait: the last ones that somebody may need again, and by numbers those that lack pages.
QString asideName(const QString &dataFile, int number)
{
    return dataFile + (number > 0 ? u'.' + QString::number(number) : QString()) + AsideEnd;
}

// What runs have left whose data are gone, too. Other programs need room in that folder.
void removeOldRuns(const QFileInfo &common)
{
    constexpr int Days = 20, Most = 500;
    const QString start = common.fileName().section(u'-', 0, 1);
    const QFileInfoList runs =
        QDir(common.path()).entryInfoList({start + QStringLiteral("-*-*") + LockEnd}, QDir::Files, QDir::Time);
    for (qsizetype i = 0; i < runs.size(); ++i)
        if ((i >= Most || runs[i].lastModified().daysTo(QDateTime::currentDateTime()) > Days) &&
            !LockFile::isHeld(runs[i].filePath(), LockFile::SharedFolder))
            QFile::remove(runs[i].filePath());
}

int endOf(int lastPage)
{
    return lastPage > 0 ? lastPage : INT_MAX;
}

int endOf(const QStringList &run)
{
    return run.contains(ToTheEnd) ? INT_MAX : endOf(run.value(LastPage).toInt());
}

// The same pages, or the rest of them: whoever asks for it knows which sheets lie there.
bool goesOnWith(const DataFileTurn::Work &work, const QStringList &failed)
{
    const int end = endOf(failed);
    return markOf(work.what) == failed.value(What) && work.firstPage <= end && endOf(work.lastPage) >= end;
}

} // namespace

std::vector<DataFileTurn::Run> DataFileTurn::runsAt(const QString &gate, const QString &except)
{
    std::vector<Run> runs;
    if (gate.isEmpty())
        return runs;
    const QFileInfo common(gate);
    for (const QString &name : filesIn(common.path(), common.completeBaseName() + QStringLiteral("-*")))
        if (const QString path = common.path() + u'/' + name; path != except) {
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

Result<> DataFileTurn::take(const QString &name, const Work &work)
{
    lock.release(); // the step before
    dataFile = name;
    const QString shown = QDir::toNativeSeparators(dataFile);
    const Error underWay{QStringLiteral("O Arquivo de Dados %1 já está sendo impresso por outra execução").arg(shown)};
    for (;;) {
        const auto data = SourceFile::open(dataFile);
        if (!data) // whoever reads it says why
            return {};
        gateFile = commonLock(QStringLiteral("data"), data->identity());
        file = gateFile.chopped(LockEnd.size()) + u'-' + QUuid::createUuid().toString(QUuid::WithoutBraces) + LockEnd;
        own = {markOf(work.what), QString::number(work.firstPage), QString::number(work.lastPage), timeOf(dataFile)};
        if (!enter()) // pages that come out twice are better than none
            return LockFile::isHeld(gateFile, LockFile::SharedFolder) ? Result<>(underWay) : Result<>();
        if (data->isAt(dataFile) || !QFileInfo::exists(dataFile))
            break;
        leave(); // another file has taken its name meanwhile
    }
    const std::vector<Run> runs = runsAt(gateFile);
    // Who gives such data their name again has mended the form.
    const auto isPutBack = [name = nameOf(dataFile)](const QStringList &lines) {
        return lines.contains(NeededAgain) && lines.last() != NeededAgain && lines.last() != name;
    };
    for (const Run &run : runs)
        if (work.isOnce && run.lines.first(qMin<qsizetype>(run.lines.size(), DataTime)) == own.first(DataTime) &&
            (run.isUnderWay || (run.lines.value(DataTime) == own[DataTime] && run.lines.value(Outcome) == Done &&
                                !isPutBack(run.lines)))) {
            leave();
            return run.isUnderWay
                       ? underWay
                       : Error{QStringLiteral("O Arquivo de Dados %1 já foi impresso. Sem -KS sai de novo").arg(shown)};
        }
    for (const Run &run : runs) {
        const bool isOld = run.lines.value(DataTime) != own[DataTime];
        const bool isDoneAgain =
            (run.lines.value(Outcome) != Done || run.lines.contains(NeededAgain)) && goesOnWith(work, run.lines);
        if (run.isUnderWay || (!isOld && !isDoneAgain))
            continue;
        if (isDoneAgain) // with the pages that had come out
            own[FirstPage] = QString::number(qMin(own[FirstPage].toInt(), run.lines.value(FirstPage).toInt()));
        if (!QFile::remove(run.file)) // a colleague's file stays
            (void)appendToDisk(run.file, DoneAgain.toLatin1() + '\n');
    }
    removeOldRuns(QFileInfo(gateFile));
    if (auto taken = LockFile::take(file, 0, LockFile::SharedFolder)) {
        lock = std::move(*taken);
        (void)appendToDisk(file, own.join(u'\n').toLatin1() + '\n');
    }
    leave();
    return {};
}

void DataFileTurn::finish(bool isNeededAgain, bool isToTheEnd)
{
    outcome = {Done, nameOf(dataFile)};
    if (isToTheEnd)
        outcome += ToTheEnd;
    if (isNeededAgain)
        outcome += NeededAgain;
}

void DataFileTurn::withdraw()
{
    outcome = {DoneAgain};
}

void DataFileTurn::end()
{
    // Where it could have no lock, others don't know of this run, but it knows of them.
    if (lock.held() ? enter() : !outcome.isEmpty() && !gateFile.isEmpty()) {
        if (lock.held() && !outcome.isEmpty())
            (void)appendToDisk(file, outcome.join(u'\n').toLatin1() + '\n');
        lock.release();
        settle();
    }
    lock.release();
    leave();
    outcome.clear();
}

void DataFileTurn::settle()
{
    const QString time = timeOf(dataFile), name = nameOf(dataFile);
    std::vector<Run> runs = runsAt(gateFile, file);
    if (std::ranges::any_of(runs, &Run::isUnderWay) || gateOf(dataFile) != gateFile) // or other data have the name
        return;
    runs.push_back({file, false, own.first(DataTime) + QStringList{time} + outcome});
    bool isDone = false, isEndOut = false;
    bool lacksPages = false, areMails = true, isNeededAgain = false, hasOtherName = false;
    for (const auto &[run, isUnderWay, lines] : runs) {
        if (lines.value(DataTime) != time || lines.contains(DoneAgain))
            continue;
        if (lines.value(Outcome) == Done) {
            isDone = true;
            isEndOut = isEndOut || endOf(lines) == INT_MAX;
        } else {
            lacksPages = true;
        }
        areMails = areMails && lines.value(FirstPage).toInt() == 0;
        isNeededAgain = isNeededAgain || lines.contains(NeededAgain);
        hasOtherName = hasOtherName || (lines.value(Outcome) == Done && !lines.contains(name));
    }
    if (!isDone)
        return;
    // The other half of a lot may begin when the first one is over. Who begins behind a cover page wants no more.
    const bool isKept = lacksPages || !isEndOut || isNeededAgain;
    const QString aside = placeAside(lacksPages);
    bool isAside = isKept && !(lacksPages && areMails);
    if (isAside && aside != dataFile) { // in a colleague's folder it may have to stay, and no copy is left behind
        std::error_code failure;
        std::filesystem::rename(QFileInfo(dataFile).filesystemFilePath(), QFileInfo(aside).filesystemFilePath(),
                                failure);
        isAside = !failure;
    }
    const QString place = isAside ? aside : dataFile, shown = QFileInfo(place).fileName();
    if (lacksPages)
        WriteErrorLog(dataFile, QStringLiteral("Faltam paginas de uma execucao que falhou. Os dados ficam em %1: "
                                               "repita-a com -D e esse nome, ou apague-os")
                                    .arg(shown));
    else if (!isEndOut)
        WriteErrorLog(dataFile, QStringLiteral("As ultimas paginas nao sairam: os dados ficam em %1").arg(shown));
    else if (isAside)
        WriteErrorLog(dataFile, QStringLiteral("Ha valores por conferir nas paginas: os dados ficam em %1").arg(shown));
    else if (isKept || !QFile::remove(dataFile))
        WriteErrorLog(dataFile, QStringLiteral("Dados nao apagados: a proxima execucao os repete"));
    else if (hasOtherName)
        WriteErrorLog(dataFile, QStringLiteral("Os dados tem outro nome, e ficam nele: a proxima execucao os repete"));
    for (const Run &run : runs)
        if (!isAside && !lacksPages && isEndOut)
            QFile::remove(run.file);
        else if (run.lines.value(Outcome) == Done) // so that nobody takes the place for another name of the data
            (void)appendToDisk(run.file, nameOf(place).toLatin1() + '\n');
}

// Nothing but the notes of the runs tells whether somebody lacks his pages from older data, and a computer that is
// switched off forgets them.
QString DataFileTurn::placeAside(bool lacksPages) const
{
    if (dataFile.endsWith(AsideEnd))
        return dataFile;
    int number = lacksPages;
    while (lacksPages && QFileInfo::exists(asideName(dataFile, number)))
        ++number;
    return asideName(dataFile, number);
}

QStringList DataFileTurn::places(const QString &dataFile)
{
    QStringList names{dataFile};
    for (int number = 0; number < 100; ++number)
        names += asideName(dataFile, number);
    names.removeIf([](const QString &name) { return !QFileInfo(name).isFile(); });
    return names;
}

bool DataFileTurn::bringBack(const QString &dataFile, const Work &delivery)
{
    for (const QString &place : places(dataFile)) {
        const auto lacksMails = [time = timeOf(place), what = markOf(delivery.what)](const Run &run) {
            return run.lines.value(What) == what && run.lines.value(DataTime) == time && run.lines.size() <= Outcome;
        };
        if (std::ranges::any_of(runsAt(gateOf(place)), lacksMails) && QFile::rename(place, dataFile))
            return true;
    }
    return false;
}
