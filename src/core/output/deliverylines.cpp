#include "output/deliveryhistory.h"

#include <QUrl>
#include <QVarLengthArray>

#include <algorithm>
#include <charconv>
#include <ranges>
#include <string_view>

namespace {

constexpr char Start[] = "ENVIO", LastTurn[] = "TODOS", End[] = "FIM";

QByteArray numberText(quint64 number)
{
    return QByteArray::number(number, 36);
}

quint64 numberFrom(QByteArrayView text, int base = 36)
{
    quint64 number = 0;
    return std::from_chars(text.begin(), text.end(), number, base).ptr == text.end() ? number : 0;
}

bool isFate(QByteArrayView text)
{
    return text.size() == 1 && QByteArrayView(".>+-!~").contains(text[0]);
}

} // namespace

// ---- Written. What comes after a line that was cut begins one of its own.

QByteArray DeliveryHistory::startLine(const DeliveryRequest &request, const QString &answerFolder)
{
    QByteArrayList parts{Start, request.time.toString(Qt::ISODate).toLatin1()};
    for (const quint64 number : {request.road, request.asked, request.projectFile, request.project, request.input})
        parts += numberText(number);
    for (const QString &text : {request.pages, answerFolder, request.dataFile})
        parts += QUrl::toPercentEncoding(text);
    parts += numberText(request.parameters); // where earlier versions, which can go on with it, have nothing
    return '\n' + parts.join(';') + '\n';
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

// ---- Read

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
    const QByteArrayList parts = line.split(';');
    if (parts.size() < 11)
        return;
    const auto text = [&parts](int part) { return QUrl::fromPercentEncoding(parts[part]); };
    const QString dataBefore = latest.dataFile;
    latest = {.time = QDateTime::fromString(QString::fromLatin1(parts[1]), Qt::ISODate),
              .road = numberFrom(parts[2]),
              .asked = numberFrom(parts[3]),
              .parameters = numberFrom(parts[10]),
              .projectFile = numberFrom(parts[4]),
              .project = numberFrom(parts[5]),
              .input = numberFrom(parts[6]),
              .pages = text(7),
              .dataFile = text(9)};
    if (!isValid())
        first = latest;
    else if (!dataBefore.isEmpty() && dataBefore == latest.dataFile)
        lastLeft = latest.time;
    if (lastTurn > latest.time) // by a clock that was ahead
        lastTurn = latest.time;
    folders.push_back(text(8));
    dataFiles += latest.dataFile;
    tried = putOff = 0;
    isUnfinished = true;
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
    isUnfinished = false;
    if (folders.size() == 1)
        reachedAll = std::ranges::count(entries, Fate::Sent, &Entry::fate) == std::ssize(entries);
}

void DeliveryHistory::readDocument(const QByteArray &line, int number)
{
    QVarLengthArray<QByteArrayView, 4> parts; // as copies they would take half the time of a long note
    for (const auto part : std::views::split(std::string_view(line.data(), size_t(line.size())), ' '))
        parts.emplace_back(std::string_view(part.begin(), part.end()));
    const int page = int(numberFrom(parts[0], 10));
    if (page < 1 || !isFate(parts.last()))
        return;
    const Fate fate = Fate(parts.last()[0]);
    if (parts.size() == 4) {
        const DocumentMark document{page, numberFrom(parts[1]), numberFrom(parts[2])};
        if (fate == Fate::Sent || fate == Fate::Untried || fate == Fate::PutOff)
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
