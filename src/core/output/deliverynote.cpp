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

// Those in this user's own folder are of a time when the common one was closed to him. Where it is, he can read it.
QFileInfoList notesIn(const QString &folder)
{
    QStringList folders{folder, inProgramFolder(Notes), inUserFolder(Notes)};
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
    WriteErrorLog(
        closed.filePath(),
        QStringLiteral("Quem continuar o envio de um colega pode repeti-lo para todos: ") +
            (temp.isWritable() || programs.isWritable()
                 ? QStringLiteral("a pasta é só de %1. Ela se abre quando %2 usar o lvrun").arg(owner, openers)
                 : QStringLiteral("os dois precisam poder gravar em %1").arg(temp.filePath())));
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

// A data file that lies there as it was left needs its note however old it is.
bool isNeeded(const QFileInfo &note, const DeliveryHistory &beginning, const QDateTime &now)
{
    if (!beginning.isValid())
        return note.lastModified().daysTo(now) < DeliveryHistory::DaysKept;
    if (!beginning.isForgotten(now))
        return true;
    const DeliveryHistory history = historyIn(note.filePath());
    const QString &data = history.dataFile();
    return !history.isForgotten(now) || (!data.isEmpty() && data == writtenFile(data.section(u'|', 0, -2)));
}

// Those that can have to do with a request, in the order in which they were begun. What nobody needs any more goes.
QStringList notesLike(const DeliveryRequest &request, const QString &folder)
{
    QStringList notes;
    for (const QFileInfo &note : notesIn(folder)) {
        const DeliveryHistory beginning = historyIn(note.filePath(), 4096);
        if (!isNeeded(note, beginning, request.time))
            removeUnused(note.filePath());
        else if (beginning.isLike(request))
            notes += note.filePath();
    }
    return notes;
}

// Whoever has the very same data from any of several deliveries, and since when.
void addWhoHasTheirs(DeliveryNote::Earlier &earlier, const DeliveryHistory &history, const DeliveryRequest &request)
{
    const DeliveryHistory::Memories known = history.recall(request);
    earlier.known.resize(known.size());
    for (size_t i = 0; i < known.size(); ++i) {
        if (known[i].fate != Fate::Sent)
            continue;
        earlier.known[i] = known[i];
        if (!earlier.firstMail.isValid() || history.firstMail() < earlier.firstMail)
            earlier.firstMail = history.firstMail();
        earlier.isSameCommand = earlier.isSameCommand || history.isSameCommand(request);
    }
}

// A list and a part of it can both be unfinished: whoever has his from either has it. Answers what the note has to
// learn.
QByteArray addWhoElseHasTheirs(DeliveryHistory::Memories &known, const DeliveryHistory::Memories &before,
                               const DeliveryRequest &request)
{
    QByteArray lines;
    for (size_t i = 0; i < known.size(); ++i) {
        const Fate fate = before[i].fate;
        if (known[i].fate == Fate::Sent || (fate != Fate::Sent && fate != Fate::UnderWay))
            continue;
        known[i] = before[i];
        if (fate == Fate::Sent)
            lines += DeliveryHistory::documentLine(request.documents[i], fate);
    }
    return lines;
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

Error DeliveryNote::alreadyUnderWay()
{
    isElsewhere = true;
    return {QStringLiteral("Este envio já está em andamento em outro programa")};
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
    allDocuments = all;
    auto found = find(request, isMended);
    if (!found || !found->goesOn)
        return found;
    if (const auto learned = findLastAnswers(host); !learned)
        return learned.error();
    else if (*learned)
        found->known = historyIn(file).goOn(request, isMended).value_or(std::move(found->known));
    return found;
}

const DeliveryRequest &DeliveryNote::forAllPages(const DeliveryRequest &request)
{
    if (!whole) {
        whole = request;
        if (!request.pages.isEmpty())
            whole->documents = allDocuments();
    }
    return *whole;
}

Result<DeliveryNote::Earlier> DeliveryNote::find(const DeliveryRequest &request,
                                                 const DeliveryHistory::IsMended &isMended)
{
    constexpr int PatienceMs = 60000;
    const QString folder = notesFolder();
    // Of two starts at the same moment each would find no note of the other.
    const auto turn = LockFile::take(folder + QStringLiteral("/vez"), PatienceMs, LockFile::SharedFolder);
    if (!turn)
        return turn.error();
    Earlier found, elsewhere; // by those that this one doesn't go on with
    QString latest;
    QByteArray learned; // by the latest one
    for (const QString &path : notesLike(request, folder)) {
        const DeliveryHistory history = historyIn(path);
        const bool isUnderWay = LockFile::isHeld(path);
        if (isUnderWay && history.isRepeatedBy(request))
            return alreadyUnderWay();
        const bool hasOtherPages = history.pages() != request.pages,
                   isSameLetter = hasOtherPages && (!history.isDone(request.time) || !history.dataFile().isEmpty()) &&
                                  history.recallSameLetter(forAllPages(request), isMended);
        if (isSameLetter)
            others += path;
        if (hasOtherPages && !request.pages.isEmpty() && !request.dataFile.isEmpty()) {
            const DeliveryRequest &ofAll = forAllPages(request);
            if (history.pages().isEmpty() && history.recallLot(ofAll))
                ofAllPages = path;
            if (!history.dataFile().isEmpty() && (isSameLetter || history.dataFile() == request.dataFile))
                ofOtherPages += path;
        }
        if (auto known = isUnderWay ? std::nullopt : history.goOn(request, isMended)) {
            if (found.goesOn) // the latest one counts
                others += latest;
            if (found.goesOn && found.isSameCommand && history.isSameCommand(request))
                learned += addWhoElseHasTheirs(*known, found.known, request);
            latest = path;
            found = {history.firstMail(), true, history.isSameCommand(request), *std::move(known)};
        } else {
            if (history.mayLack(request))
                others += path;
            addWhoHasTheirs(elsewhere, history, request);
        }
    }
    if (!found.goesOn) {
        found = std::move(elsewhere);
    } else if (elsewhere.firstMail.isValid()) {
        found.firstOfOthers = elsewhere.firstMail;
        for (size_t i = 0; i < found.known.size(); ++i)
            found.again += found.known[i].fate != Fate::Sent && elsewhere.known[i].fate == Fate::Sent;
    }
    if (auto ready = found.goesOn ? take(latest) : create(start); !ready)
        return ready.error();
    if (!learned.isEmpty())
        if (auto written = appendToDisk(file, learned); !written)
            return written.error();
    if (request.documents.size() > 1) // programs that send single mails send thousands
        tellClosed(folder);
    return found;
}

Result<> DeliveryNote::take(const QString &path)
{
    auto taken = LockFile::take(path);
    if (!taken && LockFile::isHeld(path))
        return alreadyUnderWay();
    if (taken && QFileInfo(path).isWritable()) {
        lock = std::move(*taken);
        file = path;
        return {};
    }
    // A colleague's, which is closed to this user: he goes on in one of his own.
    const auto before = readFile(path);
    if (!before)
        return before.error();
    auto copied = create(*before);
    isNew = false;
    return copied;
}

// Others have to see from now on what is under way.
Result<> DeliveryNote::create(const QByteArray &beginning)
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
    return appendToDisk(file, beginning);
}

Result<> DeliveryNote::goOn()
{
    return appendToDisk(file, start);
}

Result<> DeliveryNote::beginAnew(const std::vector<DocumentMark> &leftOut)
{
    if (!isNew) {
        others += file; // nobody has to go on with that one for those who get theirs now
        if (auto created = create(start); !created)
            return created;
    }
    QByteArray lines;
    for (const DocumentMark &document : leftOut)
        lines += DeliveryHistory::documentLine(document, Fate::UnderWay) +
                 DeliveryHistory::resultLine(document.page, Fate::Sent);
    return lines.isEmpty() ? Result<>() : appendToDisk(file, lines);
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
    if (fate == Fate::Sent || fate == Fate::PutOff)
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
    if (wasLastTurn && tellLastTurn())                        // the last one may have been put off
        (void)appendToDisk(file, DeliveryHistory::endLine()); // else the next start goes on, and finds nothing to send
}

bool DeliveryNote::othersLackTheirs() const
{
    const auto known = ofAllPages.isEmpty() ? std::nullopt : historyIn(ofAllPages).recallLot(*whole);
    return (known && std::ranges::any_of(*known, [](const auto &memory) { return memory.fate != Fate::Sent; })) ||
           std::ranges::any_of(ofOtherPages, [this](const QString &path) { return historyIn(path).lacksSome(*whole); });
}

bool DeliveryNote::leavesOneBehind() const
{
    const DeliveryHistory own = historyIn(file);
    return std::ranges::any_of(notesIn(notesFolder()), [&own](const QFileInfo &other) {
        return historyIn(other.filePath()).isLeftBehindBy(own);
    });
}

bool DeliveryNote::isLeft(const QString &writtenFile)
{
    return std::ranges::any_of(notesIn(notesFolder()), [&writtenFile](const QFileInfo &note) {
        return historyIn(note.filePath()).dataFile() == writtenFile;
    });
}
