#include "output/deliveryhistory.h"

#include "documentdigests.h"

#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <tuple>

namespace {

constexpr int MostDrawn = 200; // to see whether they are mended: most faults are those of all

bool hasTheirs(Fate fate)
{
    return fate == Fate::Sent || fate == Fate::UnderWay;
}

quint64 numberOf(const QStringList &words)
{
    return digestOf(words.join(QChar(0)).toUtf8());
}

// What a nightly command would have asked for on another day, when it writes the date of its start, or of some days
// before it. Every other number stays: a second reminder is another letter.
QStringList askedOn(const QDate &other, const DeliveryRequest &now, const QList<int> &daysBefore)
{
    static const QRegularExpression number(QStringLiteral("\\d+([/.:-]\\d+)*")), separator(QStringLiteral("[.-]"));
    QHash<QString, QString> dates;
    for (const int days : daysBefore)
        for (const char *form : {"dd/MM/yyyy", "dd/MM/yy", "dd/MM", "MM/yyyy", "yyyy", "yyyy/MM/dd", "yyyyMMdd"}) {
            const auto written = [&](const QDate &day) { return day.addDays(-days).toString(QLatin1String(form)); };
            dates.insert(written(now.time.date()), written(other));
        }
    QStringList words = now.words;
    for (QString &text : words) {
        QList<QRegularExpressionMatch> numbers; // the last one first, so that the places of the others hold
        for (const QRegularExpressionMatch &found : number.globalMatch(text))
            numbers.prepend(found);
        for (const QRegularExpressionMatch &found : std::as_const(numbers)) {
            const QString mark = separator.match(found.captured()).captured();
            QString date = dates.value(found.captured().replace(separator, QStringLiteral("/")));
            if (!date.isEmpty())
                text.replace(found.capturedStart(), found.capturedLength(),
                             mark.isEmpty() ? date : date.replace(u'/', mark));
        }
    }
    return words;
}

} // namespace

void DeliveryRequest::ask(const QStringList &texts)
{
    words = texts;
    asked = numberOf(texts);
}

// ---- The rule

// It is the same letter to the same people. From a data file that was left for them it goes on whenever it comes, else
// only while it isn't too late. Where the date in it is new, or only the data file that lay there each night has kept
// it from being too late, it goes on for somebody who had nothing yet. Else this is today's letter, and everybody gets
// it.
std::optional<DeliveryHistory::Memories> DeliveryHistory::goOn(const DeliveryRequest &now,
                                                               const IsMended &isMended) const
{
    if (latest.pages != now.pages)
        return {};
    if (isLeftFile(now))
        return recallSameLetter(now, isMended);
    if (isDone(now.time))
        return {};
    auto memories = recallSameLetter(now, isMended);
    const bool isAsBefore = isUnfinished || (latest.asked == now.asked && !isLate(now.time));
    if (memories && !isAsBefore && !reachesAnother(now, *memories, isMended))
        return {};
    return memories;
}

std::optional<DeliveryHistory::Memories> DeliveryHistory::recallSameLetter(const DeliveryRequest &now,
                                                                           const IsMended &isMended) const
{
    // Data that lie there for somebody else's run have been sent, though chosen pages are sent each time.
    const bool isOver = reachedAll && !(now.pages.isEmpty() && isLeftFile(now));
    if (!isValid() || isOver || latest.road != now.road || !isAskedBy(now))
        return {};
    auto memories = recallLot(now);
    if (memories && latest.project != now.project && !isLeftFile(now) && !wasMended(now, isMended))
        return {};
    return memories;
}

std::optional<DeliveryHistory::Memories> DeliveryHistory::recallLot(const DeliveryRequest &now) const
{
    if (!isOfProject(now))
        return {};
    Memories memories = recall(now.documents, By::Data);
    if (!isSameLot(memories) && (latest.project == now.project || isLeftFile(now)) && isMadeFromTheSame(now))
        memories = recall(now.documents, By::Page); // a script takes new numbers each time
    return isSameLot(memories) ? std::optional(std::move(memories)) : std::nullopt;
}

// ---- What it asks of the delivery

// In the same words, but for the date of the start, that of the day before, or both.
bool DeliveryHistory::isAskedBy(const DeliveryRequest &now) const
{
    const auto isSame = [&](const QList<int> &daysBefore) {
        return latest.asked == numberOf(askedOn(latest.time.date(), now, daysBefore));
    };
    return latest.asked == now.asked || isSame({0}) || isSame({1}) || isSame({1, 0});
}

// By a command that deletes its data file, and that nobody has written anew: it would send everything each night.
bool DeliveryHistory::isLeftFile(const DeliveryRequest &now) const
{
    return !now.dataFile.isEmpty() && latest.dataFile == now.dataFile && latest.projectFile == now.projectFile;
}

bool DeliveryHistory::isOfProject(const DeliveryRequest &now) const
{
    return latest.projectFile == now.projectFile || latest.project == now.project;
}

bool DeliveryHistory::isMadeFromTheSame(const DeliveryRequest &now) const
{
    return latest.input == now.input && (latest.asked == now.asked || latest.parameters == now.parameters);
}

// Most of those who have theirs from it stand in it again. Where nobody has, those count who were tried.
bool DeliveryHistory::isSameLot(const Memories &memories) const
{
    const auto wasTried = [](const auto &known) { return known.line > 0; };
    const auto wasSent = [](const auto &known) { return known.line > 0 && hasTheirs(known.fate); };
    const auto sent = std::ranges::count_if(entries, wasSent);
    return sent > 0 ? std::ranges::count_if(memories, wasSent) * 2 > sent
                    : std::ranges::count_if(memories, wasTried) * 2 > std::ranges::count_if(entries, wasTried);
}

// Somebody who has nothing gets his now. Else it is today's letter, and not what was missing yesterday.
bool DeliveryHistory::reachesAnother(const DeliveryRequest &now, const Memories &memories,
                                     const IsMended &isMended) const
{
    QSet<quint64> reached{0};
    for (const Entry &entry : entries) // what an earlier start left in doubt still waits for its turn
        if (entry.fate == Fate::Sent || (entry.fate == Fate::UnderWay && entry.start == int(folders.size())))
            reached.insert(entry.document.recipient);
    int drawn = 0;
    for (size_t i = 0; i < memories.size(); ++i) {
        const Fate fate = memories[i].fate;
        const DocumentMark &document = now.documents[i];
        if (!reached.contains(document.recipient) && fate != Fate::Failed &&
            (fate != Fate::HeldBack || (drawn++ < MostDrawn && isMended(document))))
            return true;
    }
    return false;
}

// A changed project is another delivery, unless it was changed for those whose documents were held back.
bool DeliveryHistory::wasMended(const DeliveryRequest &now, const IsMended &isMended) const
{
    QSet<quint64> held, heldPages;
    for (const Entry &entry : entries) {
        if (!entry.wasHeldBack)
            continue;
        held.insert(entry.document.data);
        if (latest.input == now.input) // where the script was mended the data are others now
            heldPages.insert(keyOf(entry.document, By::Page));
    }
    int drawn = 0;
    for (const DocumentMark &document : now.documents) {
        if (!held.contains(document.data) && !heldPages.contains(keyOf(document, By::Page)))
            continue;
        if (isMended(document))
            return true;
        if (++drawn == MostDrawn)
            break;
    }
    return false;
}

// ---- How long it lasts

// Until everybody has had a turn its days begin anew with each start: the server may take only some a day.
bool DeliveryHistory::isLate(const QDateTime &now) const
{
    return lastTurn.isValid() ? lastTurn.daysTo(now) >= DaysAfterLastTurn : latest.time.daysTo(now) >= DaysKept;
}

// Where a command has found its data file each night as it was left, it goes on once somebody has corrected the file.
// Chosen pages are sent each time, once they have had a turn.
bool DeliveryHistory::isDone(const QDateTime &now) const
{
    const bool wasLeft = lastLeft.isValid() && lastLeft.daysTo(now) < DaysAfterLastTurn;
    return (isLate(now) && !wasLeft) || (!latest.pages.isEmpty() && !isUnfinished && lastTurn.isValid());
}

bool DeliveryHistory::isForgotten(const QDateTime &now) const
{
    return !isValid() || latest.time.daysTo(now) >= DaysKept;
}

// ---- What others ask

bool DeliveryHistory::isLike(const DeliveryRequest &now) const
{
    return isValid() && first.road == now.road && (first.asked == now.asked || first.projectFile == now.projectFile);
}

bool DeliveryHistory::isRepeatedBy(const DeliveryRequest &now) const
{
    return isValid() && latest.road == now.road && latest.pages == now.pages && isOfProject(now) && isAskedBy(now) &&
           (isMadeFromTheSame(now) || isSameLot(recall(now.documents, By::Data)));
}

bool DeliveryHistory::mayLack(const DeliveryRequest &now) const
{
    const auto sent = std::ranges::count_if(entries, &hasTheirs, &Entry::fate);
    return isValid() && !reachedAll && !isDone(now.time) && latest.road == now.road && latest.pages == now.pages &&
           latest.project == now.project && isAskedBy(now) && sent > 0 &&
           (!lastTurn.isValid() || std::ssize(now.documents) <= std::ssize(entries) - sent);
}

bool DeliveryHistory::isSameCommand(const DeliveryRequest &now) const
{
    return isValid() && latest.road == now.road && latest.asked == now.asked && latest.project == now.project;
}

bool DeliveryHistory::lacksSome(const DeliveryRequest &whole) const
{
    const int from = pages().section(u'-', 0, 0).toInt(), to = pages().section(u'-', -1).toInt(); // 0 to the end
    const Memories known = recall(whole.documents, By::Data);
    for (size_t i = 0; i < known.size(); ++i)
        if (const int page = whole.documents[i].page;
            page >= from && (to == 0 || page <= to) && known[i].fate != Fate::Sent)
            return true;
    return false;
}

bool DeliveryHistory::isLeftBehindBy(const DeliveryHistory &other) const
{
    const auto lacks = [last = int(folders.size())](const Entry &entry) { // what was corrected has an older start
        return entry.start == last && entry.fate != Fate::Sent;
    };
    return !latest.dataFile.isEmpty() && latest.projectFile != other.latest.projectFile &&
           other.dataFiles.contains(latest.dataFile) && (isUnfinished || std::ranges::any_of(entries, lacks));
}

DeliveryHistory::Memories DeliveryHistory::recall(const DeliveryRequest &now) const
{
    const bool tells = isSameCommand(now) ||
                       (isValid() && !reachedAll && latest.road == now.road && latest.projectFile == now.projectFile);
    return tells ? recall(now.documents, By::Data) : Memories(now.documents.size());
}

// ---- What is known of documents

std::vector<DeliveryHistory::Unanswered> DeliveryHistory::unanswered() const
{
    std::vector<const Entry *> last(folders.size() + 1);
    for (const Entry &entry : entries)
        if (const Entry *&known = last[size_t(entry.start)]; !known || known->line < entry.line)
            known = &entry;
    std::vector<Unanswered> found;
    for (const Entry *entry : last)
        if (entry && entry->start > 0 && entry->fate == Fate::UnderWay)
            found.push_back({entry->document, folders[size_t(entry->start) - 1]});
    return found;
}

quint64 DeliveryHistory::keyOf(const DocumentMark &document, By by)
{
    return document.recipient * 0x9E3779B97F4A7C15 + (by == By::Data ? document.data : quint64(document.page));
}

// Of equal documents those count first that have arrived.
DeliveryHistory::Memories DeliveryHistory::recall(const std::vector<DocumentMark> &documents, By by) const
{
    std::vector<std::pair<quint64, const Entry *>> known;
    known.reserve(entries.size());
    for (const Entry &entry : entries)
        known.emplace_back(keyOf(entry.document, by), &entry);
    const auto rank = [](Fate fate) { return fate == Fate::Sent ? 0 : fate == Fate::UnderWay ? 1 : 2; };
    std::ranges::sort(known, [&rank](const auto &a, const auto &b) {
        return std::tuple(a.first, rank(a.second->fate), -a.second->line) <
               std::tuple(b.first, rank(b.second->fate), -b.second->line);
    });
    QHash<quint64, size_t> next;
    next.reserve(qsizetype(known.size()));
    for (size_t place = known.size(); place-- > 0;)
        next[known[place].first] = place;
    Memories memories(documents.size());
    for (size_t i = 0; i < documents.size(); ++i) {
        const quint64 key = keyOf(documents[i], by);
        const auto place = next.find(key);
        if (place == next.end() || *place >= known.size() || known[*place].first != key)
            continue;
        const Entry &entry = *known[(*place)++].second;
        memories[i] = {entry.fate, entry.line};
    }
    return memories;
}
