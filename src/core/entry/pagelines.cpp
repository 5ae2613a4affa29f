#include "pagelines.h"

#include "formats/datafile.h"
#include "platform/text.h"

#include <algorithm>

namespace {

constexpr char LineEnd[] = "\r\n";

bool isMarker(QByteArrayView line, const char *marker)
{
    line = line.trimmed();
    return size_t(line.size()) >= qstrlen(marker) && qstrnicmp(line.data(), marker, qstrlen(marker)) == 0;
}

QByteArrayView withoutEnd(QByteArrayView line)
{
    if (line.endsWith('\n'))
        line.chop(1);
    return line;
}

} // namespace

PageLines::PageLines(const PageLayout &page, bool isFormatted, const QByteArray &block)
    : layout(page), formatted(isFormatted)
{
    QByteArrayView rest = block;
    if (!formatted && rest.endsWith('\f')) {
        formFeed = true;
        rest.chop(1);
    }
    while (!rest.isEmpty()) {
        const qsizetype end = rest.indexOf('\n');
        const qsizetype length = end < 0 ? rest.size() : end + 1;
        lines += rest.first(length).toByteArray();
        rest = rest.sliced(length);
    }
    read();
}

void PageLines::read()
{
    records.clear();
    if (formatted)
        readFormatted();
    else
        readPlain();
}

void PageLines::readFormatted()
{
    QByteArray spare;
    bool isFirst = true;
    pageEnd = lines.size();
    Record record;
    const auto store = [&](qsizetype end) {
        record.end = end;
        if (!record.values.isEmpty() || record.begin > 0)
            records.push_back(record);
        record = {};
    };
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QByteArrayView line = DataFile::cleaned(withoutEnd(lines[i]), spare);
        if (line.startsWith("@@"))
            continue;
        if (std::exchange(isFirst, false))
            continue;
        if (isMarker(line, DataFile::EndPage)) {
            pageEnd = i;
            break;
        }
        if (isMarker(line, DataFile::BeginRecord)) {
            const QString number = fromAnsi(line.trimmed().sliced(qsizetype(qstrlen(DataFile::BeginRecord))))
                                       .trimmed()
                                       .section(u' ', 0, 0);
            record.number = intOr(number, 1);
            record.begin = i;
        } else if (isMarker(line, DataFile::EndRecord)) {
            store(i);
        } else {
            record.values += i;
        }
    }
    store(pageEnd);
}

void PageLines::readPlain()
{
    for (qsizetype i = 0; layout.recordLines > 0 && i < lines.size(); i += layout.recordLines) {
        Record record;
        record.number = int(records.size()) + 1;
        record.end = qMin(lines.size(), i + layout.recordLines);
        for (qsizetype line = i; line < record.end; ++line)
            record.values += line;
        records.push_back(record);
    }
    pageEnd = lines.size();
}

const PageLines::Record *PageLines::find(int record) const
{
    const auto found = std::ranges::find(records, record, &Record::number);
    return found == records.end() ? nullptr : &*found;
}

bool PageLines::hasRecord(int record) const
{
    return find(record) != nullptr;
}

int PageLines::lineOf(int slot) const
{
    int line = 0;
    for (int i = 0; i < slot; ++i)
        line += layout.fields[size_t(i)].lines;
    return line;
}

QString PageLines::value(int number, int slot) const
{
    const Record *record = find(number);
    QStringList texts;
    const int first = lineOf(slot), count = layout.fields[size_t(slot)].lines;
    for (int line = first; record && line < first + count && line < record->values.size(); ++line)
        texts += DataFile::valueText(withoutEnd(lines[record->values[line]]), formatted);
    while (texts.size() > 1 && texts.last().isEmpty())
        texts.removeLast();
    return texts.join(QLatin1String(LineEnd));
}

void PageLines::insertLines(qsizetype at, const QByteArrayList &added)
{
    if (at > 0 && !lines[at - 1].endsWith('\n'))
        lines[at - 1] += LineEnd;
    for (qsizetype i = 0; i < added.size(); ++i)
        lines.insert(at + i, added[i] + LineEnd);
    read();
}

// A plain page has nothing but whole labels, one after the other.
void PageLines::makeRoom(int number, int line)
{
    const auto blank = [](qsizetype count) { return QByteArrayList(count); };
    if (!formatted) {
        const qsizetype missing = number * qsizetype(layout.recordLines) - lines.size();
        if (missing > 0) {
            insertLines(lines.size(), blank(missing));
            // The form feed stands behind the last line, as its end.
            if (formFeed && number == layout.page.cells())
                lines.last().chop(2);
        }
        return;
    }
    if (!find(number)) {
        const auto next = std::ranges::find_if(records, [number](const Record &each) { return each.number > number; });
        QByteArrayList label = blank(layout.recordLines);
        if (layout.page.cells() > 1) {
            label.prepend(QByteArray(DataFile::BeginRecord) + ' ' + QByteArray::number(number));
            label += DataFile::EndRecord;
        }
        insertLines(next == records.end() ? pageEnd : next->begin, label);
    }
    const Record &record = *find(number);
    if (record.values.size() <= line)
        insertLines(record.end, blank(line + 1 - record.values.size()));
}

void PageLines::setValue(int number, int slot, const QByteArrayList &value)
{
    const int first = lineOf(slot), count = layout.fields[size_t(slot)].lines;
    if (count == 0)
        return;
    makeRoom(number, first + count - 1);
    const Record &record = *find(number);
    for (int i = 0; i < count; ++i) {
        QByteArray &line = lines[record.values[first + i]];
        const QByteArray end = line.endsWith(LineEnd) ? QByteArray(LineEnd) : line.endsWith('\n') ? "\n" : "";
        line = value.value(i) + end;
    }
}

void PageLines::dropRecordsBehind(int number)
{
    for (auto record = records.rbegin(); record != records.rend(); ++record)
        if (record->number > number) {
            const qsizetype begin = formatted ? record->begin : record->values.value(0);
            const bool hasEnd = record->end < lines.size() && isMarker(lines[record->end], DataFile::EndRecord);
            lines.remove(begin, record->end + (formatted && hasEnd) - begin);
            formFeed = formFeed || !formatted;
        }
    read();
}

QByteArray PageLines::block() const
{
    const QByteArray text = lines.join();
    // A form feed alone stands for a page that isn't there.
    if (formFeed && text.isEmpty())
        return layout.recordLines * layout.page.cells() > 1 ? "\r\n\f" : LineEnd;
    return text + (formFeed ? "\f" : "");
}
