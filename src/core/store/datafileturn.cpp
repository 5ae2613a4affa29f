#include "store/datafileturn.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <climits>
#include <filesystem>
#include <map>

namespace {

using PageFate = DataFileTurn::PageFate;

constexpr int DaysKept = 20, End = INT_MAX;
constexpr char Repeatable = ':'; // at the end of a work's mark
constexpr char Renamed = '=';    // the same in the version before, by whose names nobody tells anything more
constexpr char Unfinished = '~'; // at the end of a name: some of the run's own work is still to come

// Everybody can read the list, and nobody has to know what others print.
QByteArray markOf(const QString &text)
{
    return QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha1).toHex();
}

// It lies where it outlives a restart, which locks don't: offices switch their computers off at night.
QString listOf(const QString &written)
{
    const QFileInfo lock(commonLock(QStringLiteral("data"), written.toUtf8())), lasting(QStringLiteral("/var/tmp"));
    return lasting.permission(QFile::WriteOther) ? lasting.filePath() + u'/' + lock.fileName() : lock.filePath();
}

// By which a file is deleted: a link has its own, and so has a file that lies aside.
QByteArray nameOf(const QString &dataFile)
{
    const QFileInfo file(dataFile);
    return markOf(QFileInfo(file.path()).canonicalFilePath() + u'/' + file.fileName());
}

// ---- The list. A line tells of the odd or the even pages of a work, up to one that isn't among them. Or it is a name
// by which a run with -KS has wanted the file deleted. Once that run has finished, whoever brings the rest does so.

constexpr char Odd = '1', Even = '2';

struct State
{
    PageFate fate = PageFate::Unwanted;
    QByteArray version;

    bool isOut() const { return fate == PageFate::Out || fate == PageFate::Doubtful; }
    // What is told last holds, but who asks once more changes nothing of what has come out.
    bool isReplacedBy(const State &now) const { return !isOut() || now.isOut() || now.fate == PageFate::Missing; }
};
using States = std::map<int, State>; // each by its first page, up to the next one

struct WorkOnList
{
    std::map<char, States> sides;
    QDateTime lastThrough; // when something came out that hadn't, or when it was first asked for
    QDateTime first, last; // when something was told
};

int endOf(const DataFileTurn::Pages &pages)
{
    return pages.last > 0 ? pages.last + 1 : End;
}

QByteArray linesOf(const QByteArray &work, const DataFileTurn::Pages &pages, PageFate fate, const QByteArray &version,
                   qint64 time)
{
    QByteArray lines;
    for (const char side : {Odd, Even})
        if (side == Odd ? pages.odd : pages.even)
            lines +=
                QByteArrayList{
                    side + work, QByteArray::number(pages.first), QByteArray::number(endOf(pages)), QByteArray(1, fate),
                    version,     QByteArray::number(time)}
                    .join(' ') +
                '\n';
    return lines;
}

using Works = std::map<QByteArray, WorkOnList>; // by their marks

Works worksIn(const QByteArray &list)
{
    Works works;
    for (const QByteArray &line : list.split('\n')) {
        const QByteArrayList words = line.split(' ');
        if (words.size() != 6 || words[0].isEmpty() || words[3].isEmpty())
            continue;
        WorkOnList &work = works[words[0].sliced(1)];
        States &states = work.sides[words[0][0]];
        states.try_emplace(0);
        const auto from = [&states](int page) {
            return states.emplace(page, std::prev(states.upper_bound(page))->second).first;
        };
        const bool isOther = words[3][0] == PageFate::Others;
        const State now{isOther ? PageFate::ToCome : PageFate(words[3][0]), words[4]};
        const auto first = from(words[1].toInt()), end = from(words[2].toInt());
        bool isThrough = !work.lastThrough.isValid();
        for (auto state = first; state != end; ++state)
            if (isOther ? state->second.version.isEmpty() : state->second.isReplacedBy(now)) {
                isThrough = isThrough || (now.isOut() && !state->second.isOut());
                state->second = now;
            }
        work.last = QDateTime::fromSecsSinceEpoch(words[5].toLongLong());
        if (!work.first.isValid())
            work.first = work.last;
        if (isThrough)
            work.lastThrough = work.last;
    }
    return works;
}

// ---- The rule

// A letter that hasn't come before another one begins a day later has another name by then, such as "Lote 1438" after
// "Lote 1437".
bool isReplaced(const WorkOnList &letter, const Works &works)
{
    constexpr int Day = 20 * 3600; // but for the time that it has taken
    return std::ranges::any_of(works, [&letter](const auto &other) {
        return other.first.endsWith(Repeatable) && letter.last.secsTo(other.second.first) > Day;
    });
}

struct Summary
{
    QByteArray fates; // of all pages that somebody asked for
    bool lacksRun = false;
    bool isPartial = false; // of some pages nobody has told yet
    int unsent = 0;

    explicit Summary(const Works &works)
    {
        const QDateTime now = QDateTime::currentDateTime();
        for (const auto &[mark, work] : works)
            for (const auto &[side, states] : work.sides)
                for (auto state = states.begin(); state != states.end(); ++state) {
                    const int upTo = std::next(state) == states.end() ? End : std::next(state)->first;
                    isPartial = isPartial || (state->second.version.isEmpty() && state->first < End && upTo > 1);
                    const bool isGivenUp = state->second.fate == PageFate::ToCome &&
                                           (DataFileTurn::isOverdue(work.lastThrough, now) || mark.endsWith(Renamed) ||
                                            (mark.endsWith(Repeatable) && isReplaced(work, works)));
                    const PageFate fate = isGivenUp ? PageFate::Missing : state->second.fate;
                    fates += fate;
                    if (fate != PageFate::Missing)
                        continue;
                    if (const int isEven = side == Even; mark.endsWith(Repeatable) && upTo != End)
                        unsent += (upTo - isEven) / 2 - (state->first - isEven) / 2;
                    else
                        lacksRun = true;
                }
    }

    enum Settled { Stays, Goes, Aside };
    bool has(PageFate fate) const { return fates.contains(fate); }
    bool isOver() const // nobody has to know of it any more
    {
        return !isPartial && std::ranges::all_of(
                                 fates, [](char fate) { return fate == PageFate::Out || fate == PageFate::Unwanted; });
    }
    Settled settled() const
    {
        if (has(PageFate::ToCome))
            return Stays;
        if (has(PageFate::Doubtful) || has(PageFate::Missing) || (has(PageFate::Asked) && has(PageFate::Out)))
            return Aside;
        return has(PageFate::Out) ? Goes : Stays;
    }
    QString lack() const
    {
        QStringList lacks;
        if (has(PageFate::Doubtful))
            lacks += QStringLiteral("ha valores a conferir");
        if (lacksRun || has(PageFate::Asked))
            lacks += QStringLiteral("falta outra execucao");
        if (unsent > 0)
            lacks += QStringLiteral("paginas nao enviadas: %1").arg(unsent);
        return lacks.join(QStringLiteral(", "));
    }
};

// A table has companions, and a link leads elsewhere from there. In a colleague's folder the file may have to stay.
bool isMovable(const QFileInfo &data)
{
    return !data.isSymLink() && !sameText(data.suffix(), u"db") && QFileInfo(data.path()).isWritable();
}

bool putAside(const QString &dataFile, const QString &aside)
{
    const QFileInfo data(dataFile), folder(QFileInfo(aside).path());
    if (!isMovable(data) || QFileInfo::exists(aside))
        return false;
    (void)makeFolder(folder.filePath());
    std::error_code failure = std::make_error_code(std::errc::permission_denied);
    if (!folder.isSymLink())
        std::filesystem::rename(data.filesystemFilePath(), QFileInfo(aside).filesystemFilePath(), failure);
    return !failure;
}

// Nothing that a run is at work on.
void removeOld(const QString &folder, const QString &names, QString (*listFor)(const QString &path))
{
    for (const QFileInfo &file : QDir(folder).entryInfoList({names}, QDir::Files)) // renamed or written since
        if (file.metadataChangeTime().daysTo(QDateTime::currentDateTime()) > DaysKept &&
            !LockFile::isHeld(listFor(file.filePath()), LockFile::SharedFolder))
            QFile::remove(file.filePath());
}

} // namespace

bool DataFileTurn::isOverdue(const QDateTime &lastThrough, const QDateTime &now)
{
    constexpr int DaysToWait = 5;
    return qAbs(lastThrough.daysTo(now)) >= DaysToWait;
}

bool DataFileTurn::isLeft(const QString &dataFile, bool deletes)
{
    const auto list = readFile(listOf(writtenFile(dataFile)));
    if (!list || !('\n' + *list).contains('\n' + nameOf(dataFile)) || !isMovable(QFileInfo(dataFile)))
        return false;
    return deletes || std::ranges::any_of(worksIn(*list), [](const auto &work) {
               return !isOverdue(work.second.lastThrough, QDateTime::currentDateTime());
           });
}

void DataFileTurn::takeOver(const QString &dataFile)
{
    constexpr int Most = 20;
    for (int number = 0; number < Most; ++number) {
        const QFileInfo old(dataFile + (number > 0 ? u'.' + QString::number(number) : QString()) +
                            QLatin1String(".ant"));
        const QString aside = asidePlace(QFileInfo(dataFile).absoluteFilePath() + u'|' +
                                         QString::number(old.lastModified().toMSecsSinceEpoch()));
        if (old.isFile() && putAside(old.filePath(), aside))
            WriteErrorLog(aside, QStringLiteral("Dados de uma versao anterior. Confira se falta algo"));
    }
}

QString DataFileTurn::givenName(const QString &dataFile)
{
    return isAside(dataFile) ? writtenFile(dataFile).section(u'|', 0, -2) : dataFile;
}

QString DataFileTurn::placeToLook(const QString &dataFile)
{
    return isMovable(QFileInfo(dataFile)) ? asidePlace(writtenFile(dataFile)) : dataFile;
}

Result<> DataFileTurn::take(const QString &name, const Work &asked)
{
    constexpr int PatienceMs = 5000;
    end(); // the step before
    for (bool isSame = false; !isSame;) {
        written = writtenFile(name);
        if (written.isEmpty()) // whoever reads it says why
            return {};
        list = listOf(written);
        if (auto taken = LockFile::take(list, PatienceMs, LockFile::SharedFolder, LockFile::Together))
            lock = std::move(*taken);
        isSame = writtenFile(name) == written; // else it went meanwhile, or other data came
    }
    dataFile = name;
    work = asked;
    mark = markOf(work.what);
    if (work.kind == Work::Repeatable)
        mark += Repeatable;
    version = QByteArray::number(QFileInfo(name).lastModified().toMSecsSinceEpoch() ^ work.formWritten);
    if (work.kind == Work::Paper && work.deletes) {
        const QString shown = QDir::toNativeSeparators(name);
        paperFile = commonLock(QStringLiteral("paper"), written.toUtf8() + linesOf(mark, work.pages, Asked, {}, 0));
        if (auto taken = LockFile::take(paperFile, 0, LockFile::SharedFolder))
            paper = std::move(*taken);
        Result<> refused;
        if (!paper.held() && LockFile::isHeld(paperFile, LockFile::SharedFolder))
            refused =
                Error{QStringLiteral("O Arquivo de Dados %1 já está sendo impresso por outra execução").arg(shown)};
        else if (isOut())
            refused = Error{QStringLiteral("O Arquivo de Dados %1 já foi impresso. Sem -KS sai de novo").arg(shown)};
        if (!refused) {
            end(); // the others may have ended meanwhile
            return refused;
        }
    }
    if (work.deletes) // also when it is killed
        add(nameOf(dataFile) + Unfinished + '\n');
    // The rest of a stopped print stays awaited, also when it is tried in vain.
    const bool isAwaited = work.kind == Work::Repeatable || Summary({{mark, worksIn(lines())[mark]}}).has(ToCome);
    if (!work.isByHand)
        tell({{work.pages, isAwaited ? ToCome : Asked}});
    if (work.pages.last > 0)
        waitForAll();
    return {};
}

void DataFileTurn::waitForAll()
{
    if (!work.deletes)
        return;
    Pages all = work.pages;
    if (std::exchange(all.last, 0) > 0)
        all.first = 1;
    tell({{work.pages, ToCome}, {all, Others}});
}

void DataFileTurn::tell(const std::vector<Told> &pages)
{
    QByteArray lines;
    for (const Told &part : pages)
        lines += linesOf(mark, part.pages, part.fate, version, QDateTime::currentSecsSinceEpoch());
    if (!dataFile.isEmpty())
        add(lines);
}

void DataFileTurn::add(const QByteArray &lines)
{
    unwritten += lines;
    // Programs start thousands of short runs that keep their data: these don't wait.
    if (appendToDisk(list, unwritten, work.deletes || work.kind == Work::Repeatable))
        unwritten.clear();
}

QByteArray DataFileTurn::lines() const
{
    const auto shared = readFile(list);
    return shared ? *shared + unwritten : unwritten;
}

// What was doubtful is, until somebody has mended it.
bool DataFileTurn::isOut() const
{
    WorkOnList known = worksIn(lines())[mark];
    for (const char side : {Odd, Even}) {
        const auto states = known.sides.find(side);
        if (!(side == Odd ? work.pages.odd : work.pages.even))
            continue;
        if (states == known.sides.end())
            return false;
        for (auto state = std::prev(states->second.upper_bound(work.pages.first));
             state != states->second.end() && state->first < endOf(work.pages); ++state)
            if (state->second.fate != Out && (state->second.fate != Doubtful || state->second.version != version))
                return false;
    }
    return true;
}

void DataFileTurn::end()
{
    if (!dataFile.isEmpty() && work.deletes) {
        const Summary own({{mark, worksIn(lines())[mark]}});
        add(nameOf(dataFile) + (own.settled() == Summary::Stays ? QByteArray(1, Unfinished) : QByteArray()) + '\n');
    }
    if (paper.held())
        QFile::remove(paperFile);
    paper.release();
    lock.release();
    if (!dataFile.isEmpty()) {
        if (const auto alone = LockFile::take(list, 0, LockFile::SharedFolder);
            alone || !LockFile::isHeld(list, LockFile::SharedFolder)) {
            const QString digit = QStringLiteral("[0-9]");
            removeOld(
                QFileInfo(asidePlace(written)).path(),
                QStringList{digit.repeated(8), digit.repeated(6), digit.repeated(3), QStringLiteral("*")}.join(u'-'),
                [](const QString &path) { return listOf(writtenFile(path)); });
            removeOld(QFileInfo(list).path(), QStringLiteral("lumivarta-data-*.lock"),
                      [](const QString &path) { return path; });
            settle();
        } else if (work.deletes && !unwritten.isEmpty()) {
            tellNoSpace();
        }
    }
    dataFile.clear();
    unwritten.clear();
}

void DataFileTurn::tellNoSpace() const
{
    WriteErrorLog(dataFile, QStringLiteral("Dados mantidos: sem espaco em ") + QFileInfo(list).path());
}

void DataFileTurn::settle()
{
    const QByteArray known = lines();
    QByteArrayList names = known.split('\n');
    names.removeIf([](const QByteArray &line) { return line.isEmpty() || line.contains(' '); });
    const bool isToGo = !names.isEmpty(); // sooner or later
    names.removeIf([this](const QByteArray &name) {
        return name.endsWith(Unfinished) || (isAside(dataFile) && name != nameOf(dataFile));
    });
    const bool isThere = writtenFile(dataFile) == written;                   // else it went, or other data came
    const bool isComplete = unwritten.isEmpty() || !QFileInfo::exists(list); // others may lack lines of theirs, too
    const Summary summary(worksIn(known));
    const Summary::Settled settled = !isThere || !isComplete || names.isEmpty() ? Summary::Stays : summary.settled();
    const bool hasOtherName = names.count(nameOf(dataFile)) < names.size();
    const QString aside = asidePlace(written);
    if (settled == Summary::Goes) {
        if (!QFile::remove(dataFile))
            WriteErrorLog(dataFile, QStringLiteral("Dados nao apagados: a proxima execucao os repete"));
        else if (hasOtherName)
            WriteErrorLog(dataFile,
                          QStringLiteral("Os dados tem outro nome, e ficam nele: a proxima execucao os repete"));
        (void)QDir().rmdir(QFileInfo(aside).path()); // when it is empty
    } else if (settled == Summary::Aside && !isAside(dataFile)) {
        // In one line, or the log would break the name.
        if (putAside(dataFile, aside))
            WriteErrorLog(aside, summary.lack() + QStringLiteral(". Use -D com este nome"));
        else
            WriteErrorLog(dataFile, summary.lack());
    } else if (isThere && isToGo && !isComplete) {
        tellNoSpace();
    } else if (isThere && isToGo && summary.has(ToCome)) {
        WriteErrorLog(dataFile, QStringLiteral("Dados mantidos: outras paginas ou envios ainda faltam"));
    }
    // A run with -KS that comes back for the file has to find that nothing is left for it to do.
    const bool isExpected = isToGo && settled == Summary::Stays;
    if ((!isThere || (summary.isOver() && !isExpected)) && !QFile::remove(list)) // a colleague's
        (void)QFile(list).resize(0);
}
