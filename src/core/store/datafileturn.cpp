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

namespace {

constexpr int DaysKept = 20;
constexpr char Repeatable = '='; // at the end of a work's mark

// Everybody can read the list, and nobody has to know what others print.
QByteArray markOf(const QString &text)
{
    return QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha1).toHex();
}

// By which a file is deleted: a link has its own.
QByteArray nameOf(const QString &dataFile)
{
    const QFileInfo file(isAside(dataFile) ? writtenFile(dataFile).section(u'|', 0, -2) : dataFile);
    return markOf(QFileInfo(file.path()).canonicalFilePath() + u'/' + file.fileName());
}

struct Part
{
    QByteArray work;
    int first, last;
    DataFileTurn::Fate fate;
    QByteArray version;

    bool isOut() const { return fate == DataFileTurn::Out || fate == DataFileTurn::Doubtful; }
    bool isAsked() const { return fate == DataFileTurn::Asked || fate == DataFileTurn::ToCome; }
    bool isRepeatable() const { return work.endsWith(Repeatable); }
};

int endOf(int lastPage)
{
    return lastPage > 0 ? lastPage : INT_MAX;
}

QByteArray lineOf(const QByteArray &work, int first, int last, DataFileTurn::Fate fate)
{
    return work + ' ' + QByteArray::number(first) + ' ' + QByteArray::number(last) + ' ' + char(fate);
}

// What is told of a page last holds. Who asks for it again, or doesn't want it, changes nothing of what came out.
std::vector<Part> partsIn(const QByteArray &list)
{
    std::vector<Part> parts;
    for (const QByteArray &line : list.split('\n')) {
        const QByteArrayList words = line.split(' ');
        if (words.size() != 5)
            continue;
        const Part now{words[0], words[1].toInt(), words[2].toInt(), DataFileTurn::Fate(words[3][0]), words[4]};
        std::vector<Part> all;
        for (const Part &part : parts) {
            const bool isOther =
                part.work != now.work || now.isAsked() || (now.fate == DataFileTurn::Unwanted && !part.isAsked());
            if (isOther || part.first < now.first) {
                all.push_back(part);
                all.back().last = isOther ? part.last : qMin(part.last, now.first - 1);
            }
            if (!isOther && part.last > now.last) {
                all.push_back(part);
                all.back().first = qMax(part.first, now.last + 1);
            }
        }
        if (now.fate != DataFileTurn::Unwanted)
            all.push_back(now);
        parts = std::move(all);
    }
    return parts;
}

enum class Settled { Stays, Goes, Aside };

Settled settledBy(const std::vector<Part> &parts)
{
    bool isEndAsked = false, isToCome = false, isWhole = true, isMade = false, isToLookAt = false;
    for (const Part &part : parts) {
        isEndAsked = isEndAsked || part.last == INT_MAX;
        isToCome = isToCome || part.fate == DataFileTurn::ToCome;
        isWhole = isWhole && part.isOut();
        isMade = isMade || (part.isOut() && !part.isRepeatable());
        isToLookAt = isToLookAt || part.fate == DataFileTurn::Doubtful || part.fate == DataFileTurn::Missing;
    }
    if (!isEndAsked || isToCome)
        return Settled::Stays;
    if (isToLookAt || (isMade && !isWhole)) // whoever repeats all would have some of it twice
        return Settled::Aside;
    return isWhole ? Settled::Goes : Settled::Stays;
}

QString lackOf(const std::vector<Part> &parts, bool isMoved)
{
    bool isDoubtful = false, lacksPages = false;
    int unsent = 0;
    for (const Part &part : parts) {
        isDoubtful = isDoubtful || part.fate == DataFileTurn::Doubtful;
        lacksPages = lacksPages || (!part.isOut() && !part.isRepeatable());
        unsent += !part.isOut() && part.isRepeatable() ? part.last - part.first + 1 : 0;
    }
    QStringList lacks;
    if (isDoubtful)
        lacks += QStringLiteral("ha valores a conferir");
    if (lacksPages)
        lacks += QStringLiteral("falta uma impressao ou exportacao");
    if (unsent > 0)
        lacks += QStringLiteral("paginas nao enviadas: %1").arg(unsent);
    return lacks.join(QStringLiteral(", ")) + (isMoved ? QStringLiteral(". Use -D com este nome") : QString()) +
           (unsent > 0 ? QStringLiteral(". Uma nova exportacao vai a todos") : QString());
}

void removeOld(const QString &folder, const QString &names)
{
    for (const QFileInfo &file : QDir(folder).entryInfoList({names}, QDir::Files)) // renamed or written since
        if (file.metadataChangeTime().daysTo(QDateTime::currentDateTime()) > DaysKept &&
            !LockFile::isHeld(file.filePath(), LockFile::SharedFolder))
            QFile::remove(file.filePath());
}

} // namespace

Result<> DataFileTurn::take(const QString &name, const Work &work)
{
    constexpr int PatienceMs = 5000;
    end(); // the step before
    for (bool isSame = false; !isSame;) {
        written = writtenFile(name);
        if (written.isEmpty()) // whoever reads it says why
            return {};
        list = commonLock(QStringLiteral("data"), written.toUtf8());
        if (auto taken = LockFile::take(list, PatienceMs, LockFile::SharedFolder, LockFile::Together))
            lock = std::move(*taken);
        isSame = writtenFile(name) == written; // else it went meanwhile, or other data came
    }
    dataFile = name;
    deletes = work.deletes;
    mark = markOf(work.what);
    if (work.kind == Work::Repeatable)
        mark += Repeatable;
    version = QByteArray::number(QFileInfo(name).lastModified().toMSecsSinceEpoch() ^ work.formWritten);
    if (work.deletes) {
        const QString digit = QStringLiteral("[0-9]");
        removeOld(QFileInfo(asidePlace(written)).path(),
                  QStringList{digit.repeated(8), digit.repeated(6), digit.repeated(3), QStringLiteral("*")}.join(u'-'));
        removeOld(QFileInfo(list).path(), QStringLiteral("lumivarta-data-*.lock"));
    }
    const int last = endOf(work.lastPage);
    if (work.kind == Work::Paper) {
        const QString shown = QDir::toNativeSeparators(name);
        paperFile = commonLock(QStringLiteral("paper"), written.toUtf8() + lineOf(mark, work.firstPage, last, Asked));
        if (auto taken = LockFile::take(paperFile, 0, LockFile::SharedFolder))
            paper = std::move(*taken);
        Result<> refused;
        if (!paper.held() && LockFile::isHeld(paperFile, LockFile::SharedFolder))
            refused =
                Error{QStringLiteral("O Arquivo de Dados %1 já está sendo impresso por outra execução").arg(shown)};
        else if (isOut(work.firstPage, last))
            refused = Error{QStringLiteral("O Arquivo de Dados %1 já foi impresso. Sem -KS sai de novo").arg(shown)};
        if (!refused) {
            end(); // the others may have ended meanwhile
            return refused;
        }
    }
    tell(work.firstPage, work.lastPage, work.kind == Work::Repeatable || work.isByHand ? ToCome : Asked);
    return {};
}

void DataFileTurn::tell(int firstPage, int lastPage, Fate fate)
{
    if (dataFile.isEmpty())
        return;
    if (deletes && lastPage <= 0) // else somebody prints the pages behind
        add(nameOf(dataFile));
    add(lineOf(mark, firstPage, endOf(lastPage), fate) + ' ' + version);
}

bool DataFileTurn::isOut(int firstPage, int lastPage) const
{
    const auto known = readFile(list);
    std::vector<Part> parts = partsIn(known ? *known : told);
    std::ranges::sort(parts, {}, &Part::first);
    qint64 next = firstPage;
    for (const Part &part : parts)
        if (part.work == mark && part.first <= next && (part.fate == Out || (part.isOut() && part.version == version)))
            next = qMax(next, part.last + qint64(1));
    return next > lastPage;
}

void DataFileTurn::add(const QByteArray &line)
{
    told += line + '\n';
    (void)appendToDisk(list, line + '\n');
}

void DataFileTurn::end()
{
    if (paper.held())
        QFile::remove(paperFile);
    paper.release();
    lock.release();
    if (!dataFile.isEmpty())
        if (const auto alone = LockFile::take(list, 0, LockFile::SharedFolder);
            alone || !LockFile::isHeld(list, LockFile::SharedFolder))
            settle();
    dataFile.clear();
    told.clear();
}

void DataFileTurn::settle()
{
    const auto shared = readFile(list);
    const QByteArray lines = shared && !shared->isEmpty() ? *shared : told;
    QByteArrayList names = lines.split('\n');
    names.removeIf([](const QByteArray &line) { return line.isEmpty() || line.contains(' '); });
    const bool isThere = writtenFile(dataFile) == written; // else it went, or other data came
    const std::vector<Part> parts = partsIn(lines);
    const Settled settled = names.isEmpty() ? Settled::Stays : settledBy(parts);
    const QString aside = asidePlace(written), folder = QFileInfo(aside).path();
    const bool hasOtherName = names.count(nameOf(dataFile)) < names.size();
    if (isThere && settled == Settled::Goes) {
        if (!QFile::remove(dataFile))
            WriteErrorLog(dataFile, QStringLiteral("Dados nao apagados: a proxima execucao os repete"));
        else if (hasOtherName)
            WriteErrorLog(dataFile,
                          QStringLiteral("Os dados tem outro nome, e ficam nele: a proxima execucao os repete"));
        (void)QDir().rmdir(folder); // when it is empty
    } else if (isThere && settled == Settled::Aside && !isAside(dataFile)) {
        // A table has companions, and a link leads elsewhere from there. In a colleague's folder the file may have to
        // stay.
        std::error_code failure = std::make_error_code(std::errc::permission_denied);
        const QFileInfo data(dataFile);
        if (!data.isSymLink() && !sameText(data.suffix(), u"db") && !QFileInfo::exists(aside)) {
            if (QDir().mkdir(folder))
                (void)openAsFolderAbove(folder);
            if (!QFileInfo(folder).isSymLink())
                std::filesystem::rename(data.filesystemFilePath(), QFileInfo(aside).filesystemFilePath(), failure);
        }
        // In one line, or the log would break the name.
        WriteErrorLog(failure ? dataFile : aside, lackOf(parts, !failure));
    }
    if ((!isThere || settled == Settled::Goes) && !QFile::remove(list)) // a colleague's
        (void)QFile(list).resize(0);
}
