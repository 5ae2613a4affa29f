#include "engine/pagedata.h"

#include "datafilereader.h"
#include "formats/datafile.h"
#include "formats/fieldvalues.h"
#include "platform/text.h"

#include <algorithm>
#include <array>

using DataFile::cleaned;

namespace {

constexpr int LongestValue = 255;
constexpr qsizetype ReadAhead = 1 << 19;
constexpr QLatin1String Bold("{/B}"); // makes a text bold where it is drawn

bool startsWith(QByteArrayView line, const char *word)
{
    const size_t length = qstrlen(word);
    return size_t(line.size()) >= length && qstrnicmp(line.data(), word, length) == 0;
}

// "A VISTA" stands where a date would, and a mask would cut it into "A /VI/STA". A sign that fills the field, such as
// "--------", keeps the form of a date.
bool isSaidInWords(const FieldLayout &field, QStringView value)
{
    if (field.type != FieldType::Date && field.type != FieldType::Time && field.type != FieldType::DateTime)
        return false;
    return std::ranges::none_of(value, [](QChar c) { return c >= u'0' && c <= u'9'; }) &&
           (value.size() < field.record.size || std::ranges::count(value, value[0]) < value.size());
}

} // namespace

QString ConvertSymbolSet(const QString &text)
{
    // Frames, shades and blocks become blanks, and some letters their plain form, as the printed forms expect.
    static const std::array<QChar, 256> table = [] {
        std::array<QChar, 256> signs;
        for (int byte = 0; byte < 256; ++byte) {
            const char raw = char(byte);
            signs[size_t(byte)] = byte < 32 ? QChar(byte) : fromPc850(QByteArrayView(&raw, 1))[0];
        }
        const auto blank = [&signs](int from, int to) {
            std::fill(&signs[size_t(from)], &signs[size_t(to)] + 1, u' ');
        };
        blank(127, 127);
        blank(176, 180);
        blank(185, 188);
        blank(191, 197);
        blank(200, 206);
        blank(217, 220);
        blank(223, 223);
        blank(255, 255);
        signs[134] = u'a';
        signs[137] = u'ú';
        signs[143] = u'A';
        signs[213] = u'i';
        signs[242] = signs[254] = u'_';
        return signs;
    }();
    QString converted = text;
    for (QChar &c : converted)
        c = table[ansiByte(c)];
    return converted;
}

Result<QByteArrayView> PageBlocks::read(const TFileIndex &entry)
{
    if (entry.Length > Longest)
        return Error{QStringLiteral("Estouro do tamanho de dados da página")};
    if (entry.Offset < start || entry.Offset + entry.Length > start + buffer.size()) {
        start = entry.Offset;
        buffer.truncate(0);
        if (!file->hasChanged()) { // else all pages that follow fail, and none is worth a block
            buffer.resize(ReadAhead);
            buffer.truncate(qMax<qint64>(0, file->read(start, buffer.data(), ReadAhead)));
        }
        const bool hasChanged = file->hasChanged(); // its pages may lie elsewhere now
        if (buffer.size() < qsizetype(entry.Length) || hasChanged) {
            buffer.clear();
            return Error{hasChanged ? QStringLiteral("O Arquivo de Dados foi alterado durante a execução")
                                    : QStringLiteral("Erro de leitura do Arquivo de Dados")};
        }
    }
    return QByteArrayView(buffer).sliced(entry.Offset - start, entry.Length);
}

Error PageData::inconsistent(const QString &reason) const
{
    const QString line = firstLine > 0 ? QStringLiteral(", linha %1").arg(firstLine + linesRead) : QString();
    return {QStringLiteral("Arquivo de Dados Inconsistente - página: %1").arg(pageNumber) + line + QLatin1String(": ") +
            reason};
}

Result<> PageData::parse(const ProjectLayout &layout, const PageIndex &index, int number, QByteArrayView block,
                         int onlySlot)
{
    const TFileIndex &entry = index[number];
    wanted = onlySlot;
    project = &layout;
    page = &layout.pages[entry.Page];
    pageNumber = number + 1;
    empty = block.isEmpty();
    anyMisread = false;
    misread = index.misread.get();
    firstLine = misread ? 0 : int(entry.Line);
    linesRead = 0;
    misreadLines = misread ? misread->between(entry.Offset, entry.Offset + entry.Length) : misreadLines.first(0);
    pageEnd = entry.Offset + block.size();
    record = 1;
    const size_t cells = size_t(page->page.cells());
    values.assign(cells * page->fields.size(), {});
    records.assign(cells, false);
    converts.clear();
    commandLines.clear();
    if (empty)
        return {};
    return layout.isFormatted() ? formattedLines(block) : plainLines(block);
}

// The rest of a line "@BEGIN_RECORD 2 7": the record, and the number it stands for.
Result<> PageData::beginRecord(QStringView rest)
{
    const QString text = rest.trimmed().toString();
    record = intOr(text.section(u' ', 0, 0), 1);
    if (record < 1 || record > page->page.cells())
        return inconsistent(QStringLiteral("Código de RECORD incorreto"));
    std::erase_if(converts, [this](const auto &pair) { return pair.first == record; });
    converts.emplace_back(record, intOr(text.section(u' ', 1), 0));
    if (records[size_t(record - 1)])
        return inconsistent(QStringLiteral("Registro %1 repetido").arg(record));
    records[size_t(record - 1)] = true;
    return {};
}

void PageData::takeReading(FieldValue &value)
{
    while (!misreadLines.empty() && misreadLines.front().place < place)
        misreadLines = misreadLines.subspan(1);
    if (misreadLines.empty() || misreadLines.front().place != place)
        return;
    value.reading = misreadLines.front().reading;
    value.source = misread->textOf(misreadLines.front());
    anyMisread = true;
}

Result<> PageData::take(size_t slot, QByteArrayView raw, bool formatted)
{
    if (wanted >= 0 && slot != size_t(wanted))
        return {};
    const FieldLayout &field = page->fields[slot];
    FieldValue &value = valueAt(record, slot);
    value.isThere = true;
    if (!misreadLines.empty())
        takeReading(value);
    bool isBold = false;
    const QString line = DataFile::valueText(raw, formatted, &isBold);
    const auto converted = [this](const QString &text) { return project->oldSymbols ? ConvertSymbolSet(text) : text; };
    if (field.type == FieldType::Memo || field.type == FieldType::Graphic) {
        value.value = field.record.value;
        value.lines += (isBold && field.type == FieldType::Memo ? Bold : QLatin1String()) + converted(line) +
                       QLatin1String("\r\n");
        return {};
    }
    value.text = converted(line);
    if (field.type == FieldType::Image) {
        const QString name = upper(line.trimmed());
        if (field.images && !name.isEmpty())
            for (const ImageItemRecord &item : field.images->items)
                if (item.description == name) {
                    value.imageItem = item.code;
                    break;
                }
        return {};
    }
    const bool isWhole = field.wholeLine && (field.type == FieldType::BarCode || !formatted);
    const int size = field.record.size;
    if (isWhole)
        value.lines = value.text;
    if (field.type == FieldType::Numeric || field.type == FieldType::Float) {
        std::optional<QString> number = field.numberOf(line);
        value.reading = std::max(value.reading, number ? field.readingOf(line, *number) : Reading::NoNumber);
        value.value = number ? std::move(*number) : line.trimmed();
        if (!number)
            return {};
    } else if (isWhole && field.type == FieldType::BarCode && !sameText(field.record.barcodeType, u"Pdf417"))
        value.value = value.lines.left(LongestValue);
    else if (field.type == FieldType::Date || field.type == FieldType::Time || field.type == FieldType::DateTime)
        value.value = CutTextUnlessTagged(field.momentOf(value.text), size);
    else {
        const bool isUncut = isBold && field.type == FieldType::String;
        if (!isUncut)
            value.reading = std::max(value.reading, field.readingOf(line, line));
        value.value = isUncut ? Bold + value.text : CutTextUnlessTagged(value.text, size);
    }
    anyMisread = anyMisread || value.reading != Reading::AsWritten;
    value.formatted = isSaidInWords(field, value.value) ? value.text : field.mask.format(value.value);
    return {};
}

Result<> PageData::formattedLines(QByteArrayView block)
{
    // The lines that mark the page's begin and end stand first and last.
    QByteArray spare;
    size_t slot = 0;
    int gathered = 0; // lines of the field at the slot
    const auto skipLineless = [&] {
        while (slot < page->fields.size() && page->fields[slot].lines == 0)
            ++slot;
    };
    const auto restart = [&] {
        slot = 0;
        gathered = 0;
        skipLineless();
    };
    restart();
    bool isFirst = true;
    while (!block.isEmpty()) {
        place = pageEnd - block.size();
        linesRead += !isFirst;
        const qsizetype end = block.indexOf('\n');
        QByteArrayView raw = block.first(end < 0 ? block.size() : end);
        block = block.sliced(end < 0 ? block.size() : end + 1);
        raw = cleaned(raw, spare);
        if (raw.startsWith("@@")) {
            commandLines.push_back(
                {record, QStringLiteral("%1").arg(record, 2, 10, QChar(u'0')) + fromAnsi(raw.sliced(2))});
            continue;
        }
        if (std::exchange(isFirst, false))
            continue;
        const QByteArrayView trimmed = raw.trimmed();
        if (trimmed.startsWith('@')) {
            if (startsWith(trimmed, DataFile::EndPage))
                break;
            if (startsWith(trimmed, DataFile::BeginRecord)) {
                if (auto begun = beginRecord(fromAnsi(trimmed.sliced(qsizetype(qstrlen(DataFile::BeginRecord)))));
                    !begun)
                    return begun;
                restart();
                continue;
            }
            if (startsWith(trimmed, DataFile::EndRecord)) {
                restart();
                continue;
            }
        }
        records[size_t(record - 1)] = true;
        if (page->fields.empty())
            continue;
        if (slot == page->fields.size())
            return inconsistent(QStringLiteral("Quantidade de Linhas maior que o esperado"));
        if (auto taken = take(slot, raw, true); !taken)
            return taken;
        if (++gathered == page->fields[slot].lines) {
            ++slot;
            gathered = 0;
            skipLineless();
        }
    }
    if (std::none_of(records.begin(), records.end(), [](bool there) { return there; }))
        records[0] = true;
    return {};
}

Result<> PageData::plainLines(QByteArrayView block)
{
    QByteArray spare;
    QByteArrayView line;
    const auto nextLine = [&] {
        place = pageEnd - block.size();
        const qsizetype end = block.indexOf('\n');
        line = block.first(end < 0 ? block.size() : end);
        block = block.sliced(end < 0 ? block.size() : end + 1);
        return end >= 0 || !cleaned(line, spare).isEmpty();
    };
    for (record = 1; record <= page->page.cells(); ++record) {
        for (size_t slot = 0; slot < page->fields.size(); ++slot) {
            for (int i = 0; i < page->fields[slot].lines; ++i) {
                if (!nextLine())
                    return {};
                records[size_t(record - 1)] = true;
                if (auto taken = take(slot, line, false); !taken)
                    return taken;
            }
        }
    }
    return {};
}

bool PageData::hasRecord(int number) const
{
    return number >= 1 && size_t(number) <= records.size() && records[size_t(number - 1)];
}

const FieldValue *PageData::field(int number, int slot) const
{
    if (slot < 0 || number < 1 || number > page->page.cells())
        return nullptr;
    const FieldValue &value = values[size_t(number - 1) * page->fields.size() + size_t(slot)];
    return value.isThere ? &value : nullptr;
}

int PageData::recordConvert(int number) const
{
    for (const auto &[from, to] : converts)
        if (from == number)
            return to;
    return 0;
}

QString PageData::captured(QStringView fieldName) const
{
    const int slot = page->slotOf(fieldName);
    for (int number = 1; number <= page->page.cells(); ++number)
        if (const FieldValue *value = field(number, slot); value && !value->formatted.trimmed().isEmpty())
            return value->formatted.trimmed();
    return {};
}
