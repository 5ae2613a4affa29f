#include "deliverynote.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/tempfolder.h"
#include "platform/trust.h"
#include "transfer/session.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>

#include <algorithm>

namespace {

const QString Temp = QStringLiteral("TEMP"), Notes = Temp + u'/' + InTemp::Notes;

// Whoever may write beside the programs may go on with what a colleague has begun.
QString notesFolder()
{
    return commonFolder(Notes);
}

// Those in this user's own folder are of a time when the common one was closed to him.
QFileInfoList notesIn(const QString &common)
{
    QStringList folders{common, inUserFolder(Notes)};
    folders.removeDuplicates();
    QFileInfoList notes;
    for (const QDir folder : folders)
        notes += folder.entryInfoList({QStringLiteral("*.txt")}, QDir::Files | QDir::NoSymLinks);
    std::ranges::sort(notes, {}, &QFileInfo::fileName);
    return notes;
}

// Whoever has a folder of the programs to himself has the notes there.
void tellClosed(const QString &folder)
{
    const QFileInfo common(inProgramFolder(Notes)), temp(common.path()), programs(programFolder());
    if (folder == common.filePath())
        return;
    const QFileInfo &closed = common.exists() ? common : temp.exists() ? temp : programs;
    const QString owner = closed.owner(), openers = owner == QLatin1String("root") ? owner : owner + " ou root";
    WriteErrorLog(closed.filePath(),
                  QStringLiteral("Um colega que continuar este envio o repetirá para todos: a pasta é só de %1. %2")
                      .arg(owner, temp.isWritable() || programs.isWritable()
                                      ? QStringLiteral("Ela se abre quando %1 usar o lvrun").arg(openers)
                                      : QStringLiteral("O grupo precisa poder gravar em %1").arg(temp.filePath())));
}

// A data file that lies there as it was left needs its note however old it is.
bool isNeeded(const QFileInfo &note, const DeliveryHistory &history, const QDateTime &now)
{
    if (!history.isValid())
        return note.lastModified().daysTo(now) < DeliveryHistory::DaysKept;
    const QString &data = history.dataFile();
    return !history.isOver(now) || (!data.isEmpty() && data == writtenFile(data.section(u'|', 0, -2)));
}

void removeUnused(const QString &note)
{
    if (const auto unused = LockFile::take(note))
        QFile::remove(note);
}

// Of most notes the beginning says that they are of something else, and they are long.
DeliveryHistory historyIn(const QString &note, qint64 length = std::numeric_limits<qint64>::max())
{
    QFile file(note);
    return file.open(QIODevice::ReadOnly) ? DeliveryHistory::of(file.read(qMin(length, file.size())))
                                          : DeliveryHistory();
}

Error alreadyUnderWay()
{
    return {QStringLiteral("Este envio já está em andamento em outro programa")};
}

} // namespace

// Older versions made them for one user alone, and so does root who tries a mail before TEMP is anybody else's.
void DeliveryNote::openToColleagues()
{
    const QString notes = commonFile(Notes);
    (void)openAsFolderAbove(commonFile(Temp));
    if (openAsFolderAbove(notes))
        for (const QFileInfo &note : QDir(notes).entryInfoList(QDir::Files))
            (void)openAsFolderAbove(note.filePath());
}

DeliveryNote::~DeliveryNote()
{
    if (isOpen() && isNew && isEmpty)
        QFile::remove(file);
}

Result<DeliveryNote::Earlier> DeliveryNote::open(Host &host, const DeliveryRequest &request, const QString &answers,
                                                 const DeliveryHistory::IsMended &isMended, const AllDocuments &all)
{
    start = DeliveryHistory::startLine(request, answers);
    auto found = find(request, isMended, all);
    if (!found || !found->goesOn)
        return found;
    if (const auto learned = findLastAnswers(host); !learned)
        return learned.error();
    else if (*learned)
        found->known = historyIn(file).goOn(request, isMended).value_or(std::move(found->known));
    return found;
}

Result<DeliveryNote::Earlier> DeliveryNote::find(const DeliveryRequest &request,
                                                 const DeliveryHistory::IsMended &isMended, const AllDocuments &all)
{
    constexpr int PatienceMs = 60000;
    const QDir folder(notesFolder());
    // Of two starts at the same moment each would find no note of the other.
    const auto turn = LockFile::take(folder.filePath(QStringLiteral("vez")), PatienceMs, LockFile::SharedFolder);
    if (!turn)
        return turn.error();
    Earlier found;
    qsizetype mostSent = 0;
    std::optional<DeliveryRequest> whole; // the same for all pages
    for (const QFileInfo &note : notesIn(folder.path())) {
        const QString path = note.filePath();
        const DeliveryHistory beginning = historyIn(path, 4096);
        if (!isNeeded(note, beginning, request.time)) {
            removeUnused(path);
            continue;
        }
        if (!beginning.isLike(request))
            continue;
        const DeliveryHistory history = historyIn(path);
        const bool isHeld = LockFile::isHeld(path);
        if (isHeld && history.isRepeatedBy(request))
            return alreadyUnderWay();
        if (history.pages() != request.pages) {
            if (!whole) {
                whole = request;
                if (!request.pages.isEmpty())
                    whole->documents = all();
            }
            whole->pages = history.pages();
            if (history.goOn(*whole, isMended))
                others += path;
        }
        auto known = isHeld ? std::nullopt : history.goOn(request, isMended);
        const bool goesOn = known.has_value();
        if (!goesOn)
            known = history.recall(request);
        const auto sent = std::ranges::count(*known, Fate::Sent, &DeliveryHistory::Memory::fate);
        if (!goesOn && (found.goesOn || sent == 0 || sent < mostSent))
            continue;
        if (found.goesOn) // the latest one counts
            others += earlier;
        earlier = path;
        mostSent = sent;
        found = {history.firstMail(), goesOn, *std::move(known)};
    }
    if (auto ready = found.goesOn ? take(earlier) : create(); !ready)
        return ready.error();
    if (request.documents.size() > 1) // programs that send single mails send thousands
        tellClosed(folder.path());
    return found;
}

Result<> DeliveryNote::take(const QString &path)
{
    auto taken = LockFile::take(path);
    if (!taken)
        return LockFile::isHeld(path) ? alreadyUnderWay() : taken.error();
    if (isOpen() && isNew)
        QFile::remove(file);
    lock = std::move(*taken);
    file = path;
    isNew = false;
    return {};
}

// Others have to see from now on what is under way.
Result<> DeliveryNote::create()
{
    const QString folder = notesFolder(),
                  name = QDateTime::currentDateTime().toString(QStringLiteral("yyyyMMdd_HHmmss_zzz_")) +
                         QString::number(QCoreApplication::applicationPid(), 16);
    const QString path = folder + u'/' + name + QLatin1String(".txt");
    auto taken = LockFile::take(path);
    if (!taken)
        return taken.error();
    lock = std::move(*taken);
    file = path;
    isNew = isEmpty = true;
    return appendToDisk(file, start);
}

Result<> DeliveryNote::begin(bool goesOn)
{
    if (goesOn) {
        if (file != earlier)
            if (auto taken = take(earlier); !taken)
                return taken;
        return appendToDisk(file, start);
    }
    return isNew ? Result<>() : create();
}

// The companion that was started for the last document has ended its work without the program that waited for it, or is
// at it still. Answers whether anything is known now that the note didn't say.
Result<bool> DeliveryNote::findLastAnswers(Host &host)
{
    constexpr int MostSeconds = 120; // that a server can take
    auto unanswered = historyIn(file).unanswered();
    std::ranges::reverse(unanswered);
    bool hasLearned = false;
    for (const auto &[document, folder] : unanswered) {
        QElapsedTimer waiting;
        waiting.start();
        qint64 shown = -1;
        const auto givenUp = [&] {
            if (const qint64 seconds = waiting.elapsed() / 1000; seconds > std::exchange(shown, seconds))
                host.showProgress({.caption = QStringLiteral("Envio anterior"),
                                   .title = QStringLiteral("Aguardando a resposta do servidor ao último documento ..."),
                                   .maximum = MostSeconds,
                                   .position = seconds,
                                   .cancellable = true});
            return host.cancelRequested();
        };
        const QString answer = TempFolder::lastAnswer(folder, givenUp);
        const bool isCancelled = host.cancelRequested();
        host.hideProgress();
        if (isCancelled)
            return Error::givenUp();
        if (answer.isEmpty())
            continue;
        if (!mayHaveArrived(answer)) {
            if (auto written = write(document, answer == QLatin1String("OK") ? Fate::Sent : Fate::Untried); !written)
                return written.error();
            hasLearned = true;
        }
        TempFolder::forgetAnswer(folder);
    }
    return hasLearned;
}

Result<> DeliveryNote::write(const DocumentMark &document, Fate fate)
{
    const bool isResult = std::exchange(underWay, fate == Fate::UnderWay ? document.page : 0) == document.page;
    isEmpty = false;
    if (fate == Fate::Sent)
        for (const QString &other : std::as_const(others))
            (void)appendToDisk(other, DeliveryHistory::documentLine(document, fate)); // one that is gone needs nothing
    return appendToDisk(file, isResult ? DeliveryHistory::resultLine(document.page, fate)
                                       : DeliveryHistory::documentLine(document, fate));
}

Result<> DeliveryNote::tellLastTurn()
{
    wasLastTurn = true;
    return appendToDisk(file, DeliveryHistory::lastTurnLine(QDateTime::currentDateTime()));
}

void DeliveryNote::tellEnd()
{
    if (wasLastTurn)
        (void)appendToDisk(file, DeliveryHistory::endLine()); // else the next start goes on, and finds nothing to send
}
