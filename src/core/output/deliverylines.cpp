#include "output/deliveryhistory.h"

#include <QUrl>
#include <QVarLengthArray>

#include <charconv>
#include <climits>
#include <ranges>
#include <string_view>

namespace {

constexpr char Start[] = "ENVIO", EndOfStart[] = "FIM ";
constexpr char OldEnd[] = "FIM", OldLastTurn[] = "TODOS "; // of earlier versions, when everybody had his turn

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
    QByteArrayList parts{Start, request.time.toString(Qt::ISODateWithMs).toLatin1()};
    for (const quint64 number :
         {request.road, request.words, request.projectFile, request.recipient, request.wordsAlone})
        parts += numberText(number);
    for (const QString &text : {request.pages, answerFolder, request.dataFile})
        parts += QUrl::toPercentEncoding(text);
    parts += {request.since.toString(Qt::ISODateWithMs).toLatin1(),
              request.lastThrough.toString(Qt::ISODateWithMs).toLatin1(), QByteArray::number(request.due),
              numberText(request.undated)};
    return '\n' + parts.join(';') + '\n';
}

QByteArray DeliveryHistory::documentLine(const DocumentMark &document, DocumentFate fate)
{
    return '\n' + QByteArray::number(document.page) + ' ' + numberText(document.recipient) + ' ' +
           numberText(document.data) + ' ' + char(fate) + '\n';
}

QByteArray DeliveryHistory::resultLine(int page, DocumentFate fate)
{
    return QByteArray::number(page) + ' ' + char(fate) + '\n';
}

QByteArray DeliveryHistory::endLine(End end)
{
    return QByteArray("\n") + EndOfStart + char(end) + '\n';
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
        else if (line.startsWith(EndOfStart))
            history.end = End(line.back());
        else if (line == OldEnd || line.startsWith(OldLastTurn))
            history.end = SomeLack;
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
    const bool isOld = parts.size() < 13; // of an earlier version
    const auto text = [&parts](int part) { return QUrl::fromPercentEncoding(parts[part]); };
    const auto time = [&parts](int part) {
        return QDateTime::fromString(QString::fromLatin1(parts[part]), Qt::ISODate);
    };
    latest = {.time = time(1),
              .since = time(isOld ? 1 : 10),
              .lastThrough = time(isOld ? 1 : 11),
              .due = isOld ? INT_MAX : parts[12].toInt(),
              .road = numberFrom(parts[2]),
              .projectFile = numberFrom(parts[4]),
              .recipient = isOld ? 0 : numberFrom(parts[5]),
              .undated = parts.size() < 14 ? 0 : numberFrom(parts[13]),
              .wordsAlone = isOld ? 0 : numberFrom(parts[6]),
              .words = numberFrom(parts[3]),
              .pages = text(7),
              .dataFile = text(9)};
    end = latest.undated == 0 ? SomeUntried : Killed; // earlier versions told no such end
    folders += text(8);
    dataFiles += latest.dataFile;
    placeOfPage.clear();
}

void DeliveryHistory::readDocument(const QByteArray &line, int number)
{
    QVarLengthArray<QByteArrayView, 4> parts; // as copies they would take half the time of a long note
    for (const auto part : std::views::split(std::string_view(line.data(), size_t(line.size())), ' '))
        parts.emplace_back(std::string_view(part.begin(), part.end()));
    const int page = int(numberFrom(parts[0], 10));
    if (page < 1 || !isFate(parts.last()))
        return;
    const DocumentFate fate = DocumentFate(parts.last()[0]);
    if (parts.size() == 4) {
        placeOfPage.insert(page, int(entries.size()));
        entries.push_back({{page, numberFrom(parts[1]), numberFrom(parts[2])}, fate, int(folders.size()), number});
    } else if (const auto place = placeOfPage.constFind(page); parts.size() == 2 && place != placeOfPage.constEnd()) {
        entries[size_t(*place)].fate = fate;
        entries[size_t(*place)].line = number;
    }
}
