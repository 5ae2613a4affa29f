#include "output/deliveryhistory.h"

#include "documentdigests.h"

#include <QRegularExpression>
#include <QSet>
#include <QUrl>

#include <algorithm>
#include <tuple>

namespace {

constexpr char Start[] = "ENVIO", LastTurn[] = "TODOS", End[] = "FIM";

QByteArray numberText(quint64 number)
{
    return QByteArray::number(number, 36);
}

quint64 numberFrom(const QByteArray &text)
{
    return text.toULongLong(nullptr, 36);
}

bool isFate(const QByteArray &text)
{
    return text.size() == 1 && QByteArrayView(".>+-!~").contains(text[0]);
}

bool hasTheirs(Fate fate)
{
    return fate == Fate::Sent || fate == Fate::UnderWay;
}

quint64 numberOf(const QStringList &texts)
{
    return digestOf(texts.join(QChar(0)).toUtf8());
}

// Nightly commands write the date of their start, or of the day before. They get those of another start, or only a sign
// in their place. Every other number counts: a second reminder is another letter.
QStringList redated(const QStringList &texts, const QDate &start, const QDate &other = {})
{
    static const QRegularExpression number(QStringLiteral("\\d+([/.:-]\\d+)*")), separator(QStringLiteral("[.-]"));
    QHash<QString, QString> dates;
    for (const int back : {1, 0})
        for (const char *form : {"dd/MM/yyyy", "dd/MM/yy", "dd/MM", "MM/yyyy", "yyyy", "yyyy/MM/dd", "yyyyMMdd"}) {
            const auto written = [&](const QDate &day) { return day.addDays(-back).toString(QLatin1String(form)); };
            dates.insert(written(start), other.isValid() ? written(other) : QStringLiteral("#"));
        }
    QStringList replaced;
    for (const QString &text : texts) {
        QString &result = replaced.emplace_back();
        qsizetype from = 0;
        for (auto numbers = number.globalMatch(text); numbers.hasNext();) {
            const auto found = numbers.next();
            const QString written = found.captured(), mark = separator.match(written).captured();
            QString date = dates.value(QString(written).replace(separator, QStringLiteral("/")));
            if (date.isEmpty())
                continue;
            result +=
                text.sliced(from, found.capturedStart() - from) + (mark.isEmpty() ? date : date.replace(u'/', mark));
            from = found.capturedEnd();
        }
        result += text.sliced(from);
    }
    return replaced;
}

} // namespace

void DeliveryRequest::ask(const QStringList &texts)
{
    words = texts;
    asked = numberOf(texts);
    undated = numberOf(redated(texts, time.date()));
}

// ---- Lines. What comes after a line that was cut begins one of its own.

QByteArray DeliveryHistory::startLine(const DeliveryRequest &request, const QString &answerFolder)
{
    QByteArrayList parts{Start, request.time.toString(Qt::ISODate).toLatin1()};
    for (const quint64 number : {request.road, request.asked, request.projectFile, request.project, request.input})
        parts += numberText(number);
    for (const QString &text : {request.pages, answerFolder, request.dataFile})
        parts += QUrl::toPercentEncoding(text);
    for (const quint64 number : {request.undated, request.parameters})
        parts += numberText(number);
    return '\n' + parts.join(';') + ";\n";
}

QByteArray DeliveryHistory::documentLine(const DocumentMark &document, Fate fate)
{
    return '\n' + QByteArray::number(document.page) + ' ' + numberText(document.recipient) + ' ' +
           numberText(document.data) + ' ' + char(fate) + '\n';
}

QByteArray DeliveryHistory::resultLine(int page, Fate fate)
{
    return QByteArray::number(page) + ' ' + char(fate) + '\n';
}

QByteArray DeliveryHistory::lastTurnLine(const QDateTime &time)
{
    return QByteArray("\n") + LastTurn + ' ' + time.toString(Qt::ISODate).toLatin1() + " .\n";
}

QByteArray DeliveryHistory::endLine()
{
    return QByteArray("\n") + End + '\n';
}

DeliveryHistory DeliveryHistory::of(const QByteArray &lines)
{
    DeliveryHistory history;
    int number = 0;
    for (qsizetype from = 0; from < lines.size();) {
        const qsizetype end = lines.indexOf('\n', from);
        const QByteArray line =
            QByteArray::fromRawData(lines.constData() + from, (end < 0 ? lines.size() : end) - from);
        from = end < 0 ? lines.size() : end + 1;
        if (line.isEmpty() || end < 0)
            continue;
        if (line.startsWith(Start))
            history.readStart(line);
        else if (!history.isValid())
            continue;
        else if (line.startsWith(LastTurn) && line.endsWith(" ."))
            history.readLastTurn(line);
        else if (line == End)
            history.readEnd();
        else
            history.readDocument(line, ++number);
    }
    return history;
}

void DeliveryHistory::readStart(const QByteArray &line)
{
    constexpr int Parts = 13, PartsBefore = 11; // which earlier versions wrote
    const QByteArrayList parts = line.split(';');
    if (parts.size() != Parts && parts.size() != PartsBefore)
        return;
    const bool isWhole = parts.size() == Parts;
    const auto text = [&parts](int part) { return QUrl::fromPercentEncoding(parts[part]); };
    const QString dataBefore = latest.dataFile;
    latest = {.time = QDateTime::fromString(QString::fromLatin1(parts[1]), Qt::ISODate),
              .road = numberFrom(parts[2]),
              .asked = numberFrom(parts[3]),
              .undated = isWhole ? numberFrom(parts[10]) : 0,
              .parameters = isWhole ? numberFrom(parts[11]) : 0,
              .projectFile = numberFrom(parts[4]),
              .project = numberFrom(parts[5]),
              .input = numberFrom(parts[6]),
              .pages = text(7),
              .dataFile = text(9)};
    if (!isValid())
        first = latest;
    else if (!dataBefore.isEmpty() && dataBefore == latest.dataFile)
        lastLeft = latest.time;
    folders.push_back(text(8));
    tried = putOff = 0;
    placeOfPage.clear();
    left.clear();
    for (size_t place = 0; place < entries.size(); ++place)
        if (entries[place].fate != Fate::Sent)
            left.insert(keyOf(entries[place].document, By::Data), int(place));
}

// Whom the server puts off has had no turn. One full mailbox keeps no delivery open.
void DeliveryHistory::readLastTurn(const QByteArray &line)
{
    if (tried > 0)
        isWaiting = putOff * 2 >= tried;
    if (!lastTurn.isValid() && !isWaiting)
        lastTurn = QDateTime::fromString(QString::fromLatin1(line.split(' ')[1]), Qt::ISODate);
}

void DeliveryHistory::readEnd()
{
    hasEnded = true;
    reachedAll = reachedAll ||
                 (folders.size() == 1 && std::ranges::count(entries, Fate::Sent, &Entry::fate) == std::ssize(entries));
}

void DeliveryHistory::readDocument(const QByteArray &line, int number)
{
    const QByteArrayList parts = line.split(' ');
    const int page = parts[0].toInt();
    if (page < 1 || !isFate(parts.last()))
        return;
    const Fate fate = Fate(parts.last()[0]);
    if (parts.size() == 4) {
        const DocumentMark document{page, numberFrom(parts[1]), numberFrom(parts[2])};
        if (fate == Fate::Sent || fate == Fate::Untried)
            learn(document, fate);
        else
            remember(document, fate, number);
    } else if (const auto place = placeOfPage.constFind(page); parts.size() == 2 && place != placeOfPage.constEnd()) {
        entries[size_t(*place)].fate = fate;
        entries[size_t(*place)].line = number;
        putOff += fate == Fate::PutOff;
    }
}

// What an earlier start couldn't send, this one has tried again; the second of two equal documents is another one.
void DeliveryHistory::remember(const DocumentMark &document, Fate fate, int line)
{
    const quint64 key = keyOf(document, By::Data);
    int place = placeOfPage.value(document.page, -1);
    if (place < 0 || keyOf(entries[size_t(place)].document, By::Data) != key) {
        const auto before = left.find(key);
        place = before == left.end() ? int(entries.size()) : *before;
        if (before == left.end())
            entries.emplace_back();
        else
            left.erase(before);
        placeOfPage.insert(document.page, place);
    }
    entries[size_t(place)] = {document, fate, int(folders.size()), line, fate == Fate::HeldBack};
    ++tried;
    latestPlace.insert(key, place);
}

// What has become clear since, or went out by another delivery.
void DeliveryHistory::learn(const DocumentMark &document, Fate fate)
{
    const quint64 key = keyOf(document, By::Data);
    if (const auto place = latestPlace.constFind(key); place == latestPlace.constEnd()) {
        if (fate != Fate::Sent) // nor tried
            return;
        latestPlace.insert(key, int(entries.size()));
        entries.push_back({document, fate, 0, 0});
    } else if (Fate &known = entries[size_t(*place)].fate; known != Fate::Sent) {
        known = fate;
    }
}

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

// ---- What is known of documents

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

int DeliveryHistory::reached() const
{
    return int(std::ranges::count_if(entries, &hasTheirs, &Entry::fate));
}

// ---- What the rule asks

// Earlier versions noted the words with their date alone.
bool DeliveryHistory::isAskedBy(const DeliveryRequest &now) const
{
    if (latest.asked == now.asked)
        return true;
    return latest.undated != 0 ? latest.undated == now.undated
                               : latest.asked == numberOf(redated(now.words, now.time.date(), latest.time.date()));
}

// By a command that deletes its data file, and that nobody has written anew: it would send everything each night.
bool DeliveryHistory::isLeftFile(const DeliveryRequest &now) const
{
    return !now.dataFile.isEmpty() && latest.dataFile == now.dataFile && latest.projectFile == now.projectFile;
}

bool DeliveryHistory::isMadeFromTheSame(const DeliveryRequest &now) const
{
    return latest.input == now.input && (latest.asked == now.asked || latest.parameters == now.parameters);
}

bool DeliveryHistory::isLate(const QDateTime &now) const
{
    return lastTurn.isValid() ? lastTurn.daysTo(now) >= DaysAfterLastTurn
                              : !isWaiting && first.time.daysTo(now) >= DaysKept;
}

// A command that has found its data file as it was left every night goes on once somebody has corrected it.
bool DeliveryHistory::hasRunOut(const QDateTime &now) const
{
    return isLate(now) && !(lastLeft.isValid() && lastLeft.daysTo(now) < DaysAfterLastTurn);
}

// Most of those who have theirs stand in it again. Where nobody has, those count who were tried.
bool DeliveryHistory::isSameLot(const Memories &memories) const
{
    const int sent = reached();
    const auto same = std::ranges::count_if(
        memories, [sent](const Memory &memory) { return sent > 0 ? hasTheirs(memory.fate) : memory.line > 0; });
    return same * 2 > (sent > 0 ? sent : std::ssize(entries));
}

// Somebody who has nothing gets his now. Else it is today's letter, and not what was missing yesterday.
bool DeliveryHistory::reachesAnother(const DeliveryRequest &now, const Memories &memories) const
{
    QSet<quint64> reached{0};
    for (const Entry &entry : entries)
        if (hasTheirs(entry.fate))
            reached.insert(entry.document.recipient);
    for (size_t i = 0; i < memories.size(); ++i)
        if ((memories[i].fate == Fate::Untried || memories[i].fate == Fate::PutOff) &&
            !reached.contains(now.documents[i].recipient))
            return true;
    return false;
}

// Another project is another delivery, unless it was changed for those whose documents were held back.
bool DeliveryHistory::wasMended(const DeliveryRequest &now, const IsMended &isMended) const
{
    constexpr int MostTried = 200; // each is drawn, and most faults are those of all
    if (latest.projectFile != now.projectFile)
        return false;
    QSet<quint64> held, heldPages;
    for (const Entry &entry : entries) {
        if (!entry.wasHeldBack)
            continue;
        held.insert(entry.document.data);
        if (latest.input == now.input) // where the script was mended the data are others now
            heldPages.insert(keyOf(entry.document, By::Page));
    }
    int tried = 0;
    for (const DocumentMark &document : now.documents) {
        if (!held.contains(document.data) && !heldPages.contains(keyOf(document, By::Page)))
            continue;
        if (isMended(document))
            return true;
        if (++tried == MostTried)
            break;
    }
    return false;
}

// ---- The rule

bool DeliveryHistory::isLike(const DeliveryRequest &now) const
{
    return isValid() && first.road == now.road && (first.asked == now.asked || first.projectFile == now.projectFile);
}

// Chosen pages are sent each time, once they have had a turn.
bool DeliveryHistory::isDone(const QDateTime &now) const
{
    return hasRunOut(now) || (!latest.pages.isEmpty() && hasEnded && lastTurn.isValid());
}

bool DeliveryHistory::isForgotten(const QDateTime &now) const
{
    return !isValid() || (first.time.daysTo(now) >= DaysKept && hasRunOut(now));
}

std::optional<DeliveryHistory::Memories> DeliveryHistory::recallLot(const DeliveryRequest &now) const
{
    Memories memories = recall(now.documents, By::Data);
    if (!isSameLot(memories) && (latest.project == now.project || isLeftFile(now)) && isMadeFromTheSame(now))
        memories = recall(now.documents, By::Page); // a script takes new numbers each time
    return isSameLot(memories) ? std::optional(std::move(memories)) : std::nullopt;
}

std::optional<DeliveryHistory::Memories> DeliveryHistory::recallSameLetter(const DeliveryRequest &now,
                                                                           const IsMended &isMended) const
{
    if (!isValid() || reachedAll || latest.road != now.road || !isAskedBy(now))
        return {};
    auto memories = recallLot(now);
    if (memories && latest.project != now.project && !isLeftFile(now) && !wasMended(now, isMended))
        return {};
    return memories;
}

std::optional<DeliveryHistory::Memories> DeliveryHistory::goOn(const DeliveryRequest &now,
                                                               const IsMended &isMended) const
{
    if (latest.pages != now.pages || (isDone(now.time) && !isLeftFile(now)))
        return {};
    auto memories = recallSameLetter(now, isMended);
    const bool isAsBefore = isLeftFile(now) || (latest.asked == now.asked && !isLate(now.time));
    if (memories && !isAsBefore && !reachesAnother(now, *memories))
        return {};
    return memories;
}

bool DeliveryHistory::isRepeatedBy(const DeliveryRequest &now) const
{
    return isValid() && latest.road == now.road && latest.pages == now.pages && isAskedBy(now) &&
           (isMadeFromTheSame(now) || isSameLot(recall(now.documents, By::Data)));
}

bool DeliveryHistory::isSameCommand(const DeliveryRequest &now) const
{
    return isValid() && latest.road == now.road && latest.asked == now.asked && latest.project == now.project;
}

DeliveryHistory::Memories DeliveryHistory::recall(const DeliveryRequest &now) const
{
    const bool tells = isSameCommand(now) ||
                       (isValid() && !reachedAll && latest.road == now.road && latest.projectFile == now.projectFile);
    return tells ? recall(now.documents, By::Data) : Memories(now.documents.size());
}
