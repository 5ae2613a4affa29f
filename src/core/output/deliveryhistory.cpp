#include "output/deliveryhistory.h"

#include "documentdigests.h"
#include "platform/files.h"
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

// What could be a number stays: "1/2" is the first of two, and "01/02" a day.
constexpr char16_t Dates[] = uR"((?(DEFINE) (?<year>20\d\d)
        (?<month>(?:jan(?:eiro)?|fev(?:ereiro)?|mar(?:ço)?|abr(?:il)?|maio?|junh?o?|julh?o?|ago(?:sto)?|set(?:embro)?
            |out(?:ubro)?|nov(?:embro)?|dez(?:embro)?)\b))
    (?<![\d/])(?<!\d\.)(?:
        [0-3]?\d([/._-])[01]?\d\g{-1}(?&year)                           # 5/12/2026
        | [0-3]?\d/[01]?\d/\d\d | [0-3]\d([._-])[01]\d\g{-1}\d\d        # 5/12/26, 05.12.26
        | (?&year)([/._-])[01]?\d\g{-1}[0-3]?\d                         # 2026-12-05
        | [0-3]\d/[01]\d | [01]\d/(?&year)                              # 05/12, 12/2026
        | [0-3]\d[01]\d(?&year)                                         # 05122026
        | (?&year)[01]\d[0-3]\d(?:[-_]?[0-2]\d[0-5]\d(?:[0-5]\d)?)?     # 20261205, 20261205-0230
    )(?![\d/])
    | (?<!\d)\d\d?º?(?:
        :\d\d(?::\d\d)?(?!\d) | h(?:\d\d)?\b                            # 2:30, 14h
        | (?=(?:\ de\ |[/.\ -])(?&month)))                              # 5 de dezembro
)";

QString withoutDates(QString text)
{
    static const QRegularExpression dates(QString::fromUtf16(Dates),
                                          QRegularExpression::CaseInsensitiveOption |
                                              QRegularExpression::UseUnicodePropertiesOption |
                                              QRegularExpression::ExtendedPatternSyntaxOption);
    return text.remove(dates);
}

void DeliveryRequest::ask(const QStringList &texts)
{
    static const QRegularExpression digits(QStringLiteral("\\d"));
    QString text = texts.join(QChar(0));
    words = digestOf(text.toUtf8());
    undated = digestOf(withoutDates(text).toUtf8());
    wordsAlone = digestOf(text.remove(digits).toUtf8());
}

QString DeliveryRequest::letter() const
{
    return QStringLiteral("%1 %2 %3 %4").arg(projectFile).arg(road).arg(recipient).arg(undated);
}

bool DeliveryRequest::isForSamePeople(const DeliveryRequest &other) const
{
    return road == other.road && projectFile == other.projectFile &&
           (recipient == other.recipient || other.wordsAlone == 0); // earlier versions noted neither
}

bool DeliveryRequest::isSameLetter(const DeliveryRequest &other) const
{
    return other.undated != 0 ? undated == other.undated : other.wordsAlone == 0 || wordsAlone == other.wordsAlone;
}

// ---- The rule

// Other data are for everybody, also when they are the same: this is today's letter.
bool DeliveryHistory::goesOn(const DeliveryRequest &now, bool isLatest) const
{
    constexpr int HoursToCorrect = 20, MostAlone = 1; // who hold up nobody's next letter
    const bool hasSameWords = latest.words == now.words;
    // What was left is for whoever lacks his of it.
    if (now.isLeftover)
        return latest.dataFile == now.dataFile;
    // Somebody lacked his, and the data may have been corrected since.
    if (hasSameWords && end != AllSent && qAbs(latest.since.secsTo(now.time)) < HoursToCorrect * 3600)
        return true;
    // Everybody had his turn, or these data are new to all, or the rest waits for a person.
    if (!isLatest || !latest.pages.isEmpty() || hasEnded() || (now.pages.isEmpty() && !knowsSomeOf(now)) ||
        isAside(placeOf(latest.dataFile)))
        return false;
    // Others added to the data, and not only wrote them anew: what is new goes out.
    if (end == HasNewData)
        return hasSameWords && std::ranges::count(recall(now), 0, &Memory::line) > 0;
    // Several had no turn.
    return haveSameName(latest, now) && latest.due - pagesTried().size() > MostAlone &&
           !DataFileTurn::isOverdue(lastThrough(), now.time);
}

// Another letter's own next start may still come.
bool DeliveryHistory::isLost(const DeliveryRequest &now) const
{
    return now.isSameLetter(latest) ? !goesOn(now, true) : DataFileTurn::isOverdue(latest.time, now.time);
}

bool DeliveryHistory::isRepeatedBy(const DeliveryRequest &now) const
{
    return latest.pages == now.pages && ((latest.words == now.words && haveSameName(latest, now)) ||
                                         (now.isLeftover && latest.dataFile == now.dataFile));
}

int DeliveryHistory::lacking(const QSet<int> &triedSince) const
{
    const int first = latest.pages.section(u'-', 0, 0).toInt(), last = latest.pages.section(u'-', 1).toInt();
    QSet<int> tried = pagesTried();
    for (const int page : triedSince)
        if (first <= page && (last == 0 || page <= last))
            tried += page;
    return latest.due - int(tried.size());
}

QSet<int> DeliveryHistory::pagesTried() const
{
    QSet<int> pages;
    for (const auto &[page, place] : placeOfPage.asKeyValueRange())
        if (const DocumentFate fate = entries[size_t(place)].fate;
            fate != DocumentFate::Untried && fate != DocumentFate::UnderWay)
            pages += page;
    return pages;
}

QDateTime DeliveryHistory::lastThrough() const
{
    const bool hasSent = std::ranges::any_of(
        placeOfPage, [this](int place) { return entries[size_t(place)].fate == DocumentFate::Sent; });
    return hasSent ? latest.time : latest.lastThrough;
}

bool DeliveryHistory::knowsSomeOf(const DeliveryRequest &now) const
{
    return std::ranges::any_of(recall(now), [](const Memory &memory) { return memory.line > 0; });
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

void DeliveryHistory::countTurns(QHash<quint64, Turn> &turns, int start) const
{
    for (int place = 0; place < int(entries.size()); ++place)
        if (const auto &[document, fate, entryStart, line] = entries[size_t(place)]; fate == DocumentFate::Sent)
            turns[document.recipient] = {start, 0};
        else if (fate != DocumentFate::Untried &&
                 placeOfPage.value(document.page, -1) == place) // else it was taken back
            turns[document.recipient].refusals += fate == DocumentFate::Failed ? 2 : 1;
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
