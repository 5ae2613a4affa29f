#include "output/deliveryhistory.h"

#include "documentdigests.h"
#include "store/datafileturn.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

// The next data have the same name. Those that have a file of their own each day are another letter each day.
bool haveSameName(const DeliveryRequest &one, const DeliveryRequest &other)
{
    const auto name = [](const DeliveryRequest &request) { return request.dataFile.section(u'|', 0, -2); };
    return name(one) == name(other);
}

} // namespace

void DeliveryRequest::ask(const QStringList &texts)
{
    static const QRegularExpression digits(QStringLiteral("\\d"));
    QString text = texts.join(QChar(0));
    words = digestOf(text.toUtf8());
    wordsAlone = digestOf(text.remove(digits).toUtf8());
}

QString DeliveryRequest::letter() const
{
    return QStringLiteral("%1 %2 %3 %4").arg(projectFile).arg(road).arg(recipient).arg(wordsAlone);
}

bool DeliveryRequest::isSameLetter(const DeliveryRequest &other) const
{
    return road == other.road && projectFile == other.projectFile &&
           ((recipient == other.recipient && wordsAlone == other.wordsAlone) ||
            other.wordsAlone == 0); // which earlier versions didn't note
}

// ---- The rule

// Data that lie there as they were left hold nothing new.
bool DeliveryHistory::hasLeft(const DeliveryRequest &now) const
{
    return now.isLeftover && latest.dataFile == now.dataFile;
}

// Others are for everybody, also when they are the same: this is today's letter. But somebody may have corrected them
// for whom it lacked, or had no turn yet.
bool DeliveryHistory::goesOn(const DeliveryRequest &now, bool isLatest) const
{
    constexpr int HoursToCorrect = 20, MostAlone = 1; // who hold up nobody's next letter
    if (end != AllSent && latest.words == now.words && qAbs(latest.since.secsTo(now.time)) < HoursToCorrect * 3600)
        return true;
    if (!isLatest || !latest.pages.isEmpty() || hasEnded() ||
        (latest.words != now.words && (end == HasNewData || !haveSameName(latest, now))))
        return false;
    const int waiting = latest.due - countLatest({DocumentFate::Sent, DocumentFate::Failed, DocumentFate::HeldBack,
                                                  DocumentFate::PutOff});
    if (end == HasNewData ? !std::ranges::count(recall(now), 0, &Memory::line) // which were written anew, but the same
                          : waiting <= MostAlone || DataFileTurn::isOverdue(lastThrough(), now.time))
        return false;
    return !now.pages.isEmpty() || knowsSomeOf(now); // or another one of such letters, with another number
}

int DeliveryHistory::countLatest(std::initializer_list<DocumentFate> fates) const
{
    return int(std::ranges::count_if(
        placeOfPage, [&](int place) { return std::ranges::find(fates, entries[size_t(place)].fate) != fates.end(); }));
}

QDateTime DeliveryHistory::lastThrough() const
{
    return countLatest({DocumentFate::Sent}) > 0 ? latest.time : latest.lastThrough;
}

bool DeliveryHistory::knowsSomeOf(const DeliveryRequest &now) const
{
    return std::ranges::any_of(recall(now), [](const Memory &memory) { return memory.line > 0; });
}

bool DeliveryHistory::isRepeatedBy(const DeliveryRequest &now) const
{
    return latest.pages == now.pages && ((latest.words == now.words && haveSameName(latest, now)) ||
                                         (now.isLeftover && latest.dataFile == now.dataFile));
}

bool DeliveryHistory::isForgotten(const QDateTime &now) const
{
    return !isValid() || qAbs(latest.time.daysTo(now)) >= DaysKept;
}

// ---- What is known of documents

std::vector<DeliveryHistory::Unanswered> DeliveryHistory::unanswered() const
{
    std::vector<Unanswered> found;
    for (size_t i = 0; i < entries.size(); ++i) {
        const bool isLast = i + 1 == entries.size() || entries[i + 1].start != entries[i].start;
        if (isLast && entries[i].fate == DocumentFate::UnderWay)
            found.push_back({entries[i].document, folders[entries[i].start - 1]});
    }
    return found;
}

DeliveryHistory::Memories DeliveryHistory::recall(const DeliveryRequest &now) const
{
    Memories known = recall(now, By::Data);
    if (now.dataFile.isEmpty() || !dataFiles.contains(now.dataFile))
        return known;
    // A spreadsheet may have saved these data in another form, or a script takes new numbers each time.
    const auto sent = [](const Memories &some) { return std::ranges::count(some, DocumentFate::Sent, &Memory::fate); };
    Memories byPage = recall(now, By::Page);
    return sent(known) * 2 < sent(byPage) ? byPage : known;
}

// Of equal documents those count first that have arrived.
DeliveryHistory::Memories DeliveryHistory::recall(const DeliveryRequest &now, By by) const
{
    const auto keyOf = [by](const DocumentMark &document) {
        return document.recipient * 0x9E3779B97F4A7C15 + (by == By::Data ? document.data : quint64(document.page));
    };
    QHash<quint64, int> sent;
    QHash<quint64, Memory> others;
    for (const Entry &entry : entries)
        if (by == By::Page && dataFiles[entry.start - 1] != now.dataFile) // whose pages are others
            continue;
        else if (entry.fate == DocumentFate::Sent)
            ++sent[keyOf(entry.document)];
        else
            others.insert(keyOf(entry.document), {entry.fate, entry.line});
    Memories known;
    known.reserve(now.documents.size());
    for (const DocumentMark &document : now.documents) {
        const quint64 key = keyOf(document);
        const auto place = sent.find(key);
        known.push_back(place != sent.end() && (*place)-- > 0 ? Memory{DocumentFate::Sent, 1} : others.value(key));
    }
    return known;
}
