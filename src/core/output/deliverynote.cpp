#include "output/deliverynote.h"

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
#include <ranges>
#include <set>

namespace {

const QString Notes = QStringLiteral("TEMP/") + InTemp::Journals;

QString notesFolder()
{
    return folderNamed(Notes);
}

void removeUnused(const QString &note)
{
    if (const auto unused = LockFile::take(note))
        QFile::remove(note);
}

constexpr qint64 Beginning = 4096;

// The beginning of a note says what it is of, and its end how that went. What lies between may be long.
DeliveryHistory outlineOf(const QString &note)
{
    constexpr qint64 End = 100;
    QFile file(note);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QByteArray lines = file.read(Beginning);
    if (file.size() > Beginning && file.seek(qMax(Beginning, file.size() - End)))
        lines += '\n' + file.readAll();
    return DeliveryHistory::of(lines);
}

DeliveryHistory wholeNote(const QString &note, const DeliveryHistory &outline)
{
    const auto text = QFileInfo(note).size() > Beginning ? readFile(note) : Error{};
    return text ? DeliveryHistory::of(*text) : outline;
}

using NotesOfLetters = std::vector<std::pair<QString, DeliveryHistory>>; // the latest one first

// A killed start has told nobody who lacks his. When its data are gone, and nobody goes on with it, the log says so
// once.
void tellLost(const NotesOfLetters &notes, const DeliveryRequest &now)
{
    for (auto note = notes.begin(); note != notes.end(); ++note) {
        const auto &[path, outline] = *note;
        const DeliveryRequest &start = outline.start();
        if (outline.hasToldEnd() || start.dataFile.isEmpty() || !placeOf(start.dataFile).isEmpty() ||
            LockFile::isHeld(path))
            continue;
        const DeliveryHistory killed = wholeNote(path, outline);
        if (!killed.isLost(now))
            continue;
        bool isRepeated = false;
        QSet<int> tried; // by hand
        for (const auto &[laterPath, later] : std::ranges::subrange(notes.begin(), note))
            if (later.start().isSameLetter(start) &&
                (later.start().since == start.since || later.start().dataFile == start.dataFile)) {
                isRepeated = isRepeated || later.start().pages.isEmpty() || later.start().pages == start.pages;
                tried += wholeNote(laterPath, later).pagesTried();
            }
        if (const int lost = killed.lacking(tried); lost > 0 && !isRepeated)
            WriteErrorLog(start.dataFile.section(u'|', 0, -2),
                          QStringLiteral("Envio de %1 interrompido. Documentos que nao sairam: %2")
                              .arg(start.time.toString(QStringLiteral("dd/MM HH:mm")))
                              .arg(lost));
        (void)appendToDisk(path, DeliveryHistory::endLine(DeliveryHistory::SomeLack));
    }
}

// A number that counts up, or a date that isn't known here, is another one each night. Where data that wait for their
// rest have met that twice, the next new letter goes on with the last one, or a server with a limit would never come to
// an end with them. "Lembrete 2" on the day after "Lembrete 1" is for everybody.
quint64 letterThatCountsUp(const NotesOfLetters &notes, const DeliveryRequest &now)
{
    constexpr int Night = 12 * 3600;
    QSet<quint64> tonight;
    const DeliveryRequest *last = nullptr;
    for (const auto &[path, outline] : notes) {
        const DeliveryRequest &start = outline.start();
        if (start.dataFile != now.dataFile || start.wordsAlone != now.wordsAlone || tonight.contains(start.undated))
            continue;
        if (start.time.secsTo(now.time) < Night)
            tonight.insert(start.undated);
        else if (!last)
            last = &start;
        else if (start.undated != last->undated)
            return start.time.secsTo(last->time) > Night ? last->undated : 0;
    }
    return 0;
}

// By their first starts, the latest one first. An error when one is under way that this start would repeat.
Result<QList<QDateTime>> deliveriesToGoOnWith(NotesOfLetters &notes, const DeliveryRequest &now)
{
    QList<QDateTime> deliveries;
    std::set<QDateTime> seen;
    for (auto &[path, history] : notes) {
        const bool isUnderWay = !history.hasToldEnd() && LockFile::isHeld(path);
        if (isUnderWay && history.isRepeatedBy(now))
            return Error{QStringLiteral("Este envio já está em andamento em outro programa")};
        const QDateTime first = history.start().since;
        const bool isLatest = !isUnderWay && !seen.contains(first);
        if (isLatest && !history.hasEnded())
            history = wholeNote(path, history);
        const bool isWhole = history.start().pages.isEmpty();
        if (history.goesOn(now, isLatest)) {
            deliveries += first;
            if (now.isLeftover && isWhole && history.start().time == first) // what came before was another letter
                break;
        }
        if (isWhole)
            seen.insert(first);
    }
    return deliveries;
}

} // namespace

DeliveryNote::~DeliveryNote()
{
    if (isOpen() && isEmpty)
        QFile::remove(file);
}

Result<DeliveryNote::Earlier> DeliveryNote::open(Host &host, const DeliveryRequest &asked, const QString &answerFolder)
{
    constexpr int PatienceMs = 60000;
    request = asked;
    answers = answerFolder;
    const QString folder = notesFolder();
    // Of two starts at the same moment each would find no note of the other.
    auto turn = LockFile::take(folder + QStringLiteral("/vez"), PatienceMs, LockFile::SharedFolder);
    if (!turn)
        return turn.error();
    NotesOfLetters notes; // of letters for the same people
    const QFileInfoList all = QDir(folder).entryInfoList({QStringLiteral("*.txt")}, QDir::Files, QDir::Name);
    for (const QFileInfo &note : all | std::views::reverse) {
        const DeliveryHistory outline = outlineOf(note.filePath());
        const DeliveryRequest &start = outline.start();
        // Data that wait for a person need their notes however old they are.
        if (outline.isForgotten(request.time) && !isAside(placeOf(start.dataFile)))
            removeUnused(note.filePath());
        else if (request.isForSamePeople(start))
            notes.emplace_back(note.filePath(), outline);
    }
    const auto sinceWhen = [](const auto &note) { return note.second.start().since; };
    Earlier found;
    const bool isAlone = request.documents.size() == 1; // programs that send single mails send thousands
    if (!isAlone) {
        tellLost(notes, request);
        constexpr int MostStarts = 5; // or whoever comes last would never get a turn again where a server has a limit
        // Where the server took no more of the last letter, whoever has waited longest comes first in this one.
        const bool hasLeftSome = !notes.empty() && notes.front().second.hasLeftSome();
        int start = 0;
        for (const auto &[path, outline] : notes | std::views::take(MostStarts) | std::views::reverse)
            wholeNote(path, outline).countTurns(found.turns, hasLeftSome ? ++start : 0);
    }
    const auto isOfTheseData = [this](const auto &note) {
        return note.second.start().dataFile == request.dataFile && request.isSameLetter(note.second.start());
    };
    if (request.isLeftover && std::ranges::none_of(notes, isOfTheseData))
        if (const quint64 letter = letterThatCountsUp(notes, request))
            request.undated = letter;
    std::erase_if(notes, [this](const auto &note) { return !request.isSameLetter(note.second.start()); });
    found.isSameCommand = !notes.empty() && notes.front().second.start().words == request.words;
    // Data that nobody has begun to send are as good as new.
    request.isLeftover = request.isLeftover && std::ranges::any_of(notes, isOfTheseData);
    auto deliveries = deliveriesToGoOnWith(notes, request);
    if (!deliveries)
        return deliveries.error();
    isKnown = !deliveries->empty();
    since = deliveries->value(0, request.time);
    if (const auto last = std::ranges::find(notes, since, sinceWhen); last != notes.end())
        lastThrough = last->second.lastThrough();
    found.goesOn = isKnown && (request.pages.isEmpty() || request.isLeftover);
    if (!found.goesOn) // people are told who has the same
        if (const auto last =
                std::ranges::find_if(notes, [this](const auto &note) { return note.second.knowsSomeOf(request); });
            last != notes.end())
            *deliveries += sinceWhen(*last);
    std::erase_if(notes, [&](const auto &note) { return !deliveries->contains(sinceWhen(note)); });
    std::vector<DeliveryHistory::Unanswered> unanswered;
    for (const auto &[path, outline] : notes)
        if (!LockFile::isHeld(path)) // else the answer is awaited there
            std::ranges::copy(outline.unanswered(), std::back_inserter(unanswered));
    if (auto created = create(); !created)
        return created.error();
    turn->release();
    if (const auto learned = findLastAnswers(host, unanswered); !learned)
        return learned.error();

    if (!notes.empty())
        found.firstMail = notes.back().second.start().time;
    notes.emplace(notes.begin(), file, DeliveryHistory()); // with what was learned
    QByteArray lines;
    for (const auto &[path, outline] : notes | std::views::reverse)
        if (const auto text = readFile(path))
            lines += *text;
    found.known = DeliveryHistory::of(lines).recall(request);
    return found;
}

// Others have to see from now on what is under way.
Result<> DeliveryNote::create()
{
    const QString name = QDateTime::currentDateTime().toString(QStringLiteral("yyyyMMdd_HHmmss_zzz_")) +
                         QString::number(QCoreApplication::applicationPid(), 16);
    const QString path = notesFolder() + u'/' + name + QLatin1String(".txt");
    auto taken = LockFile::take(path);
    if (!taken)
        return taken.error();
    lock = std::move(*taken);
    file = path;
    return begin(int(request.documents.size()), isKnown);
}

Result<> DeliveryNote::begin(int due, bool leavesOut)
{
    // Whoever has chosen pages needs no other mail.
    const bool goesOn = leavesOut || (isKnown && !request.pages.isEmpty());
    request.since = goesOn ? since : request.time;
    request.lastThrough = goesOn ? lastThrough : request.time;
    request.due = due;
    return appendToDisk(file, DeliveryHistory::startLine(request, answers));
}

// The companion that was started for the last document has ended its work without the program that waited for it, or is
// at it still.
Result<> DeliveryNote::findLastAnswers(Host &host, const std::vector<DeliveryHistory::Unanswered> &unanswered)
{
    constexpr int MostSeconds = 120; // that a server can take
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
        if (!mayHaveArrived(answer))
            if (auto written =
                    write(document, answer == QLatin1String("OK") ? DocumentFate::Sent : DocumentFate::Untried);
                !written)
                return written;
        TempFolder::forgetAnswer(folder);
    }
    return {};
}

Result<> DeliveryNote::write(const DocumentMark &document, DocumentFate fate)
{
    const bool isResult = std::exchange(underWay, fate == DocumentFate::UnderWay ? document.page : 0) == document.page;
    isEmpty = false;
    return appendToDisk(file, isResult ? DeliveryHistory::resultLine(document.page, fate)
                                       : DeliveryHistory::documentLine(document, fate));
}

void DeliveryNote::tellEnd(DeliveryHistory::End end)
{
    // The next start is a new letter, also when nobody was left for this one.
    isEmpty = isEmpty && end == DeliveryHistory::SomeUntried;
    (void)appendToDisk(file, DeliveryHistory::endLine(end)); // else it counts as killed
}
