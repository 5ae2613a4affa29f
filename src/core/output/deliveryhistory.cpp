#include "output/deliveryhistory.h"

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
    return text.size() == 1 && QByteArrayView(".>+-!").contains(text[0]);
}

bool mayHaveArrived(Fate fate)
{
    return fate == Fate::Sent || fate == Fate::UnderWay;
}

} // namespace

// ---- Lines. What comes after a line that was cut begins one of its own.

QByteArray DeliveryHistory::startLine(const DeliveryRequest &request, const QString &answerFolder)
{
    QByteArrayList parts{Start, request.time.toString(Qt::ISODate).toLatin1()};
    for (const quint64 number : {request.road, request.asked, request.projectFile, request.project, request.input})
        parts += numberText(number);
    for (const QString &text : {request.pages, answerFolder, request.dataFile})
        parts += QUrl::toPercentEncoding(text);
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
        else if (line.startsWith(LastTurn) && line.endsWith(" .") && !history.lastTurn.isValid())
            history.lastTurn = QDateTime::fromString(QString::fromLatin1(line.split(' ')[1]), Qt::ISODate);
        else if (line == End)
            history.readEnd();
        else
            history.readDocument(line, ++number);
    }
    return history;
}

void DeliveryHistory::readStart(const QByteArray &line)
{
    const QByteArrayList parts = line.split(';');
    if (parts.size() != 11)
        return;
    const auto text = [&parts](int part) { return QUrl::fromPercentEncoding(parts[part]); };
    latest = {.time = QDateTime::fromString(QString::fromLatin1(parts[1]), Qt::ISODate),
              .road = numberFrom(parts[2]),
              .asked = numberFrom(parts[3]),
              .projectFile = numberFrom(parts[4]),
              .project = numberFrom(parts[5]),
              .input = numberFrom(parts[6]),
              .pages = text(7),
              .dataFile = text(9),
              .documents = {}};
    if (!isValid())
        first = latest;
    folders.push_back(text(8));
    placeOfPage.clear();
    left.clear();
    for (size_t place = 0; place < entries.size(); ++place)
        if (entries[place].fate != Fate::Sent)
            left.insert(keyOf(entries[place].document, By::Data), int(place));
}

void DeliveryHistory::readEnd()
{
    hasEnded = true;
    reachedAll = reachedAll || (folders.size() == 1 && size_t(reached()) == entries.size());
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
    entries[size_t(place)] = {document, fate, int(folders.size()), line};
    latestPlace.insert(key, place);
}

// What has become clear since, or went out by another delivery.
void DeliveryHistory::learn(const DocumentMark &document, Fate fate)
{
    const quint64 key = keyOf(document, By::Data);
    if (const auto place = latestPlace.constFind(key); place == latestPlace.constEnd()) {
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

// ---- The rule

bool DeliveryHistory::isLike(const DeliveryRequest &now) const
{
    return isValid() && first.road == now.road &&
           (first.asked == now.asked || (!now.dataFile.isEmpty() && first.dataFile == now.dataFile));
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

int DeliveryHistory::reachedIn(const Memories &memories)
{
    return int(std::ranges::count_if(memories, &mayHaveArrived, &Memory::fate));
}

int DeliveryHistory::reached() const
{
    return int(std::ranges::count_if(entries, &mayHaveArrived, &Entry::fate));
}

DeliveryHistory::Memories DeliveryHistory::recall(const DeliveryRequest &now) const
{
    const bool isSame =
        isValid() && latest.road == now.road && latest.asked == now.asked && latest.project == now.project;
    return isSame ? recall(now.documents, By::Data) : Memories(now.documents.size());
}

bool DeliveryHistory::isRepeatedBy(const DeliveryRequest &now) const
{
    if (!isValid() || latest.road != now.road || latest.asked != now.asked || latest.pages != now.pages)
        return false;
    return latest.input == now.input || reachedIn(recall(now.documents, By::Data)) * 2 > reached();
}

// Another project is another delivery, unless it was changed for those whose documents were held back.
bool DeliveryHistory::wasMended(const DeliveryRequest &now, const IsMended &isMended) const
{
    constexpr int MostTried = 200; // each is drawn, and most faults are those of all
    if (latest.projectFile != now.projectFile)
        return false;
    QSet<quint64> held, heldPages;
    for (const Entry &entry : entries) {
        if (entry.fate != Fate::HeldBack)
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

std::optional<DeliveryHistory::Memories> DeliveryHistory::goOn(const DeliveryRequest &now,
                                                               const IsMended &isMended) const
{
    if (!isValid() || latest.road != now.road || latest.pages != now.pages)
        return {};
    // A data file that lies there still, and that nobody has written anew, is the same delivery however old it is:
    // a command that starts every night would send everything again and again.
    const bool isLeftFile =
        !now.dataFile.isEmpty() && latest.dataFile == now.dataFile && latest.projectFile == now.projectFile;
    const bool isSameProject = latest.project == now.project;
    if (reachedAll || (!isLeftFile && (latest.asked != now.asked || isOver(now.time))))
        return {};
    if (!isLeftFile && lastTurn.isValid() &&
        ((!now.pages.isEmpty() && hasEnded) || lastTurn.daysTo(now.time) >= DaysAfterLastTurn))
        return {};
    Memories memories = recall(now.documents, By::Data);
    int same = reachedIn(memories);
    if (same == 0 && latest.input == now.input &&
        (isSameProject || isLeftFile)) { // a script takes new numbers each time
        memories = recall(now.documents, By::Page);
        same = reachedIn(memories);
    }
    if (!isLeftFile && (same * 2 <= reached() || (!isSameProject && !wasMended(now, isMended))))
        return {};
    return memories;
}
