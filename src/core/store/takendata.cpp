#include "store/takendata.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/trust.h"
#include "store/undonework.h"
#include "store/unsaveddata.h"

#include <QDir>
#include <QFileInfo>

namespace {

constexpr int DaysToWait = 5; // for a server

QString folderFor(const QString &dataFile)
{
    return QFileInfo(asidePlace(dataFile + QLatin1String("|0"))).path();
}

// A table has companions, and a link leads elsewhere from there.
bool isMovable(const QFileInfo &data)
{
    return data.isFile() && !data.isSymLink() && !sameText(data.suffix(), u"db") && !sameText(data.suffix(), u"dbf");
}

QString freePlace(const QString &version)
{
    qint64 time = version.section(u'|', -1).toLongLong();
    QString place;
    do
        place = asidePlace(version.section(u'|', 0, -2) + u'|' + QString::number(time++));
    while (QFileInfo::exists(place) || QFileInfo::exists(TakenData::journalOf(place)));
    return place;
}

// With a word about what is to do, which nobody else says.
void leave(const QString &takenFile, const QString &end)
{
    const QString path = TakenData::journalOf(takenFile);
    const Journal::Content journal = Journal::read(path);
    const int lacking = journal.lacking();
    const bool isGivenUp =
        end == Journal::Stopped && journal.lastSuccess.daysTo(QDateTime::currentDateTime()) >= DaysToWait;
    (void)Journal::add(path, isGivenUp ? QString(Journal::ToCorrect) : end);
    if (isGivenUp)
        WriteErrorLog(takenFile,
                      QStringLiteral("O servidor nada aceitou em 5 dias. Quando aceitar, use -D com este nome"));
    else if (end == Journal::Stopped)
        WriteErrorLog(takenFile,
                      QStringLiteral("Em espera%1: o comando com -D e este nome leva o resto agora, ou o seu "
                                     "primeiro envio desta pasta depois de 20 horas")
                          .arg(lacking > 0 ? QStringLiteral(", %1 documentos").arg(lacking) : QString()));
    else if (end == Journal::ToCorrect)
        WriteErrorLog(takenFile, QStringLiteral("Corrija este arquivo, e repita o comando com -D e este nome") +
                                     (journal.command.isDelivery ? QString() : QStringLiteral(", -I e -J")));
    else if (isAside(journal.command.dataFile)) // somebody has chosen pages there, where others may have waited, too
        WriteErrorLog(takenFile,
                      QStringLiteral("Saiu so esta parte. Se faltam outras, repita o comando com -D e este nome"));
}

struct Taken
{
    QString file;
    Journal::Content journal;
    bool isAtWork;

    bool isWaiting() const { return !isAtWork && journal.isOpen() && journal.command.isDelivery; }
    // Whoever was told that some haven't gone has the same data written again, and repeats the command.
    bool isRepeatedBy(const RunCommand &other) const
    {
        return journal.isUnfinishedDelivery() && !journal.isOlder(Journal::HoursToGoOn) &&
               journal.command.work == other.work && sameFile(nameBefore(file), other.dataFile) &&
               sameContent(file, other.dataFile);
    }
};

// Beside this data file. Those that others have put there, or an older version, have no journal here.
std::vector<Taken> takenBeside(const QString &dataFile)
{
    std::vector<Taken> all;
    for (const QFileInfo &file : QDir(folderFor(dataFile)).entryInfoList(QDir::Files, QDir::Name)) {
        const QString path = TakenData::journalOf(file.filePath());
        all.push_back({file.filePath(), Journal::read(path), Journal::isAtWork(path)});
    }
    return all;
}

// When new data have come. Nobody has corrected old ones in time, and nobody knows how far a killed print came. What
// these data may replace, and what this user can't finish, is told.
void clearUp(const RunCommand &command)
{
    UndoneWork::forgetOldJournals();
    const QDateTime oldest = QDateTime::currentDateTime().addDays(-Journal::DaysToCorrect);
    int left = 0;
    for (const Taken &taken : takenBeside(command.dataFile))
        if (taken.isWaiting() || !taken.journal.since.isValid())
            left += !taken.journal.isOlder(Journal::HoursToGoOn) && sameFile(nameBefore(taken.file), command.dataFile);
        else if (!taken.isAtWork && QFileInfo(TakenData::journalOf(taken.file)).lastModified() < oldest) {
            if (QFile::remove(taken.file) && taken.journal.end() != Journal::Out)
                WriteErrorLog(taken.file, QStringLiteral("Apagado: em 20 dias ninguém o corrigiu"));
        } else if (!taken.isAtWork && taken.journal.isKilled())
            leave(taken.file, Journal::ToCorrect);
    if (left > 0 && command.isDelivery)
        WriteErrorLog(command.dataFile,
                      QStringLiteral("Em ANT ficam %1 deste nome. Apague só os que estes dados substituem").arg(left));
}

} // namespace

QString TakenData::journalOf(const QString &takenFile)
{
    return UndoneWork::journalFor(realPath(takenFile), {});
}

QStringList TakenData::waiting(const QString &dataFile)
{
    QStringList files;
    // Where several users share their folder, this one would start the commands of others.
    for (const Taken &taken : takenBeside(dataFile))
        if (taken.isWaiting() && isOwn(journalOf(taken.file), programFolder()))
            files += taken.file;
    return files;
}

// ---- The start

Result<QString> TakenData::take(const QString &dataFile, const QStringList &words)
{
    *this = TakenData();
    command = RunCommand(words);
    command.dataFile = place = dataFile;
    version = writtenFile(dataFile);
    if (isAside(dataFile))
        return takeUp();
    if (command.isDelivery && command.deletes && isMovable(QFileInfo(dataFile)))
        for (const Taken &taken : takenBeside(dataFile))
            if (taken.isRepeatedBy(command) && writtenFile(dataFile) == version && QFile::remove(dataFile)) {
                place = taken.file;
                return takeUp();
            }
    if (const QFileInfo data(dataFile); command.deletes && data.isFile()) {
        const bool goesLater = !isMovable(data) && QFileInfo(data.path()).isWritable();
        if (auto moved = moveAway(); !moved)
            return moved.error();
        if (command.isDelivery && !hasMoved && !goesLater && QFileInfo::exists(place)) // all get it each night
            return Error{QStringLiteral("Nada foi enviado: não foi possível gravar em %1 ou %2")
                             .arg(folderFor(dataFile), programFolder())};
    }
    if (!dataFile.isEmpty() && !QFileInfo::exists(place))
        return joinOthers();
    if (command.isDelivery && !journal.isOpen())
        if (auto opened = UndoneWork::open(journal, dataFile, command); !opened)
            return opened.error();
    return place;
}

// From ANT. A delivery is for those who lack theirs, and a print deletes nothing that they still need.
Result<QString> TakenData::takeUp()
{
    const QString path = journalOf(place);
    const Journal::Content earlier = Journal::read(path);
    if (command.isDelivery && !QFileInfo::exists(path))
        return Journal::ofOthers();
    command.deletes =
        command.isDelivery || (command.deletes && earlier.since.isValid() && !earlier.isUnfinishedDelivery());
    if (!command.deletes)
        return place;
    const bool isOther = earlier.command.work != command.work;
    command.isPart = command.isPart && command.isDelivery && isOther && earlier.isOpen(); // the others wait on
    if (const auto noted = readFile(path))
        before = *noted; // a command that is refused changes nothing
    if (auto opened = journal.take(path, command, isOther && !command.isPart, earlier.lines.filter(u"\t")); !opened)
        return opened.error();
    if (!QFileInfo::exists(place)) { // whoever was at it has just finished
        journal.remove();
        return Error::givenUp();
    }
    (void)Journal::goOn(path);
    return place;
}

// Where they can be moved. The journal is there first, so that a killed run leaves no data without one; it goes on with
// an earlier one of this command. Other commands that have left something undone get a file of their own.
Result<> TakenData::moveAway()
{
    const QString folder = folderFor(place), earlier = UndoneWork::journalFor(version, command);
    if (!isMovable(QFileInfo(place)) || !makeFolder(folder) || QFileInfo(folder).isSymLink())
        return {};
    const QString taken = freePlace(version);
    if (Journal::isAtWork(earlier))
        return Journal::atWork();
    if (!Journal::read(earlier).isOpen())
        QFile::remove(earlier);
    else if (!QFile::rename(earlier, journalOf(taken)))
        return {};
    const bool isNoted = bool(journal.take(journalOf(taken), command));
    // Others that end now delete the folder while it is empty.
    for (int i = 0; isNoted && !hasMoved && i < 3 && QFileInfo::exists(place); ++i)
        hasMoved = makeFolder(folder) && QFile::rename(place, taken);
    if (!hasMoved) { // another run is just moving them
        QFileInfo::exists(taken) ? journal.release() : journal.remove();
        return {};
    }
    place = taken;
    for (const QString &path : UndoneWork::journalsOf(version)) {
        const Journal::Content other = Journal::read(path);
        const QString own = freePlace(version);
        if (other.end() == Journal::Out) // it would be taken for one of the next data
            QFile::remove(path);
        else if (keepAs(taken, own) && QFile::rename(path, journalOf(own)))
            leave(own, other.isOpen() && other.command.isDelivery ? Journal::Stopped : Journal::ToCorrect);
    }
    clearUp(command);
    return {};
}

// Another run has taken the data. One that was started beside it reads the same.
Result<QString> TakenData::joinOthers()
{
    const QString taken = latestAside(place);
    const Journal::Content other = Journal::read(journalOf(taken));
    const bool isAtWork = Journal::isAtWork(journalOf(taken));
    if (!other.isKilled() || other.isOlder(Journal::HoursToGoOn)) // it has ended
        return place;
    if (other.command.work == command.work) {
        if (isAtWork)
            return Journal::atWork();
        if (command.isDelivery)
            return place;
        place = taken; // a print begins anew
        command.deletes = true;
        return takeUp();
    }
    if (!isAtWork || other.isGoingOn) // it wasn't started beside this one
        return place;
    const QString own = freePlace(writtenFile(taken));
    if (auto opened = journal.take(journalOf(own), command); !opened)
        return opened.error();
    if (keepAs(taken, own))
        place = own;
    else
        journal.remove();
    return place;
}

// ---- The end

void TakenData::end(Left left)
{
    if (journal.path() == journalOf(place)) {
        endAside(left);
    } else if (!place.isEmpty() || journal.isOpen()) {
        const QString path = journal.isOpen() ? journal.path() : UndoneWork::journalFor(version, command);
        if (left == Left::Nothing || left == Left::OtherPages)
            QFile::remove(path);
        else if (journal.isOpen() || (!version.isEmpty() && journal.take(path, command)))
            (void)Journal::add(path, left == Left::Deliveries ? Journal::Stopped : Journal::ToCorrect);
        const bool isInPlace = !version.isEmpty() && writtenFile(place) == version; // and no other data
        if (command.deletes && left == Left::Nothing && isInPlace && !QFile::remove(place))
            WriteErrorLog(place, QStringLiteral("Dados nao apagados: a proxima execucao os repete"));
        // A table that was corrected in its place would be a new one, for everybody. The texts of a .db lie beside it.
        const bool goesAside = command.deletes && command.isDelivery && isInPlace && left == Left::ToCorrect &&
                               sameText(QFileInfo(place).suffix(), u"dbf") && !QFileInfo(place).isSymLink();
        if (const QString taken = freePlace(version); goesAside && makeFolder(folderFor(place)) &&
                                                      QFile::rename(path, journalOf(taken)) &&
                                                      QFile::rename(place, taken)) {
            place = taken;
            endAside(left);
        }
    }
    journal.release();
}

void TakenData::endAside(Left left)
{
    if (command.isPart && !before.isEmpty() && left != Left::Nothing)
        left = Left::Deliveries;
    if (left == Left::Nothing || (left == Left::OtherPages && !command.deletes)) { // without -KS it is a copy
        if (!QFile::remove(place))
            WriteErrorLog(place, QStringLiteral("Dados nao apagados"));
        journal.remove();
    } else if (left == Left::Everything && hasMoved && QFile::rename(place, command.dataFile)) { // unless others came
        journal.remove();
    } else {
        if (left == Left::Everything && !before.isEmpty() && replaceFile(journal.path(), before, Readable::ByOwner))
            left = command.isDelivery && Journal::read(journal.path()).isOpen() ? Left::Deliveries : Left::ToCorrect;
        leave(place, left == Left::OtherPages   ? Journal::Out
                     : left == Left::Deliveries ? Journal::Stopped
                                                : Journal::ToCorrect);
    }
    (void)QDir().rmdir(QFileInfo(place).path()); // when it is empty
}
