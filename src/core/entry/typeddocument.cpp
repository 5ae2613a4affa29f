#include "entry/typeddocument.h"

#include "formats/datafile.h"
#include "formats/placeholder.h"
#include "pagelines.h"
#include "platform/files.h"
#include "platform/text.h"
#include "store/layoutindex.h"

#include <QFileInfo>

#include <algorithm>

namespace {

// Indexes without progress: pending keys must not arrive while a value is being stored.
class QuietHost : public Host
{
public:
    explicit QuietHost(Host &host) : owner(host.window()) { run.ShowMessages = host.run.ShowMessages; }
    QWidget *window() override { return owner; }

private:
    QWidget *const owner;
};

// A value's line as it is written. What a reader would take for something else is refused.
Result<QByteArray> valueLine(const QString &text, bool formatted)
{
    if (const QString letter = outsideAnsi(text); !letter.isEmpty())
        return Error{QStringLiteral("O caractere %1 não pode ser gravado no Arquivo de Dados").arg(letter)};
    QByteArray line = toAnsi(text);
    line.replace('\0', "").replace('\f', "");
    if (formatted ? DataFile::isCommand(line) : line.toUpper().contains(DataFile::Command))
        return Error{
            QStringLiteral("\"%1\" é um comando do Arquivo de Dados e não pode ser o conteúdo de um campo").arg(text)};
    return line;
}

Error unreadable()
{
    return {QStringLiteral("Erro de leitura do Arquivo de Dados")};
}

Result<> copyRange(const SourceFile &data, QIODevice &to, qint64 at, qint64 end)
{
    QByteArray block(1 << 20, Qt::Uninitialized);
    while (at < end) {
        const qint64 got = data.read(at, block.data(), qMin<qint64>(block.size(), end - at));
        if (got <= 0)
            return unreadable();
        if (to.write(block.constData(), got) != got)
            return Error{to.errorString()};
        at += got;
    }
    return {};
}

// A plain page that others may follow: a form feed stands for the lines that it lacks.
QByteArray closed(QByteArray block, const PageLayout &page)
{
    if (block.endsWith('\f'))
        return block;
    if (!block.isEmpty() && !block.endsWith('\n'))
        block += "\r\n";
    if (block.count('\n') < qsizetype(page.recordLines) * page.page.cells())
        block += '\f';
    return block;
}

} // namespace

TypedDocument::TypedDocument(const ProjectContent &content, const QString &workFolder, Host &program)
    : host(program), samples(content), project(std::make_unique<ProjectLayout>(content, workFolder))
{
    samples.imageLists.clear();
    for (PageContent &page : samples.pages) {
        page.objects.clear();
        page.page.onlyFirst = 'N';
    }
}

TypedDocument::~TypedDocument() = default;

Result<> TypedDocument::open(const QString &dataFile)
{
    fileName = dataFile;
    pictures.forget();
    return load(host);
}

Result<> TypedDocument::load(Host &reader)
{
    lines.reset();
    auto found = indexDataFile(SourceFile::open(fileName), *project, reader, false);
    if (!found)
        return found.error();
    pages.clear();
    painter.reset();
    index = std::move(*found);
    for (int i = 0; i < index.count(); ++i)
        if (index[i].Via == 1)
            pages.push_back(i);
    painter.emplace(*project, index, pictures);
    return {};
}

int TypedDocument::firstPage(int codPage) const
{
    for (int page = 0; page < pageCount(); ++page)
        if (pageLayout(page).page.code == codPage)
            return page;
    return 0;
}

Result<QByteArray> TypedDocument::blockOf(int page) const
{
    if (!index.data)
        return unreadable();
    PageBlocks blocks(index.data);
    const auto block = blocks.read(index[pages[size_t(page)]]);
    return block ? Result<QByteArray>(block->toByteArray()) : Result<QByteArray>(block.error());
}

const PageLines *TypedDocument::pageLines(int page) const
{
    if (!lines || linesPage != page) {
        lines.reset();
        if (const auto block = blockOf(page))
            lines = std::make_unique<PageLines>(pageLayout(page), project->isFormatted(), *block);
        linesPage = page;
    }
    return lines.get();
}

QString TypedDocument::value(const FieldPosition &at) const
{
    const PageLines *page = pageLines(at.page);
    return page ? page->value(at.record, at.slot) : QString();
}

bool TypedDocument::hasRecord(int page, int record) const
{
    const PageLines *of = pageLines(page);
    return of && of->hasRecord(record);
}

QByteArray TypedDocument::samplePage(int kind) const
{
    return sampleDataFile({samples.project, {samples.pages[size_t(kind)]}, {}});
}

QString TypedDocument::defaultValue(const FieldPosition &at) const
{
    const int kind = layoutPage(at.page);
    defaults.resize(project->pages.size());
    std::unique_ptr<PageLines> &sample = defaults[size_t(kind)];
    if (!sample)
        sample = std::make_unique<PageLines>(pageLayout(at.page), project->isFormatted(), samplePage(kind));
    return sample->value(at.record, at.slot);
}

bool TypedDocument::holdsDefaults(int page, int record) const
{
    for (int slot = 0; slot < int(pageLayout(page).fields.size()); ++slot)
        if (const FieldPosition at{page, record, slot}; value(at) != defaultValue(at))
            return false;
    return true;
}

int TypedDocument::lastFilledLabel(int page) const
{
    const PageLayout &layout = pageLayout(page);
    const int cells = layout.page.cells();
    bool hasPlaceholder = false;
    for (int slot = 0; cells > 1 && slot < int(layout.fields.size()); ++slot)
        hasPlaceholder =
            hasPlaceholder || isPlaceholder(layout.fields[size_t(slot)].type, defaultValue({page, 1, slot}));
    int last = cells;
    while (hasPlaceholder && last > 0 && (!hasRecord(page, last) || holdsDefaults(page, last)))
        --last;
    return last == 0 ? cells : last;
}

Result<bool> TypedDocument::writeFilled(const QString &target) const
{
    std::vector<std::pair<int, int>> cut; // pages, and their last labels
    for (int page = 0; page < pageCount(); ++page)
        if (const int last = lastFilledLabel(page); last < pageLayout(page).page.cells())
            cut.emplace_back(page, last);
    if (cut.empty())
        return false;
    auto written = replaceFile(target, [&](QIODevice &file) -> Result<> {
        qint64 from = 0;
        for (const auto &[page, last] : cut) {
            const auto block = blockOf(page);
            if (!block)
                return block.error();
            PageLines filled(pageLayout(page), project->isFormatted(), *block);
            filled.dropRecordsBehind(last);
            if (auto copied = copyRange(*index.data, file, from, startOf(page)); !copied)
                return copied;
            if (const QByteArray text = filled.block(); file.write(text) != text.size())
                return Error{file.errorString()};
            from = endOf(page);
        }
        return copyRange(*index.data, file, from, index.data->size());
    });
    return written ? Result<bool>(true) : Result<bool>(written.error());
}

Result<> TypedDocument::setValues(int page, int record, const std::vector<TypedValue> &values)
{
    const auto before = blockOf(page);
    if (!before)
        return before.error();
    PageLines changed(pageLayout(page), project->isFormatted(), *before);
    for (const TypedValue &value : values) {
        if (changed.value(record, value.slot) == value.text)
            continue;
        const FieldLayout &field = pageLayout(page).fields[size_t(value.slot)];
        QByteArrayList bytes;
        for (const QString &text : linesOf(value.text)) {
            auto line = valueLine(text, project->isFormatted());
            if (!line)
                return line.error();
            bytes += *line;
        }
        if (bytes.size() > field.lines)
            return Error{
                QStringLiteral("O campo %1 aceita no máximo %2 linhas").arg(field.record.description).arg(field.lines)};
        changed.setValue(record, value.slot, bytes);
    }
    const QByteArray block = changed.block();
    if (block == *before)
        return {};
    if (block.size() > qsizetype(PageBlocks::Longest))
        return Error{
            QStringLiteral("Os textos desta página são longos demais para o arquivo de dados. Encurte um deles.")};
    const qint64 from = startOf(page), size = index.data->size() + block.size() - before->size();
    if (auto done = writeRange(from, before->size(), block); !done)
        return done;
    // The same pages stand there, the later ones elsewhere: a long file needs no reading for that.
    index.data = SourceFile::open(fileName);
    if (!index.data || index.data->size() != size)
        return reload();
    for (TFileIndex &entry : index.entries)
        if (entry.Offset == from && entry.Length == quint32(before->size()))
            entry.Length = quint32(block.size());
        else if (entry.Offset > from)
            entry.Offset += block.size() - before->size();
    lines.reset();
    painter.emplace(*project, index, pictures);
    return {};
}

Result<> TypedDocument::reload()
{
    QuietHost quiet(host);
    return load(quiet);
}

Result<> TypedDocument::replaceRange(qint64 from, qint64 length, QByteArray text)
{
    char last = '\n'; // of the line before, which may lack its end
    if (!text.isEmpty() && from > 0 && index.data->read(from - 1, &last, 1) == 1 && last != '\n' &&
        (last != '\f' || project->isFormatted()))
        text.prepend("\r\n");
    const auto written = writeRange(from, length, text);
    return written ? reload() : written;
}

// The file is written whole, and whoever reads it sees the old or the new one. After a success it is open no more.
// Nobody waits for the disk, since the next key may be there already: UnsavedData sees to that.
Result<> TypedDocument::writeRange(qint64 from, qint64 length, const QByteArray &text)
{
    auto data = index.data;
    if (!data)
        return unreadable();
    if (data->hasChanged() || (QFileInfo::exists(fileName) && !data->isAt(fileName)))
        return Error{QStringLiteral("O Arquivo de Dados foi alterado por outro programa")};
    const auto write = [&](QIODevice &file) -> Result<> {
        if (auto done = copyRange(*data, file, 0, from); !done)
            return done;
        if (file.write(text) != text.size())
            return Error{file.errorString()};
        if (auto done = copyRange(*data, file, from + length, data->size()); !done)
            return done;
        // Some systems replace no file that somebody reads.
        painter.reset();
        index.data.reset();
        data.reset();
        return {};
    };
    const auto written = replaceFile(fileName, write, Disk::Later);
    if (!written && !index.data)
        (void)reload(); // the old one
    return written;
}

TypedDocument::Document TypedDocument::documentOf(int page) const
{
    Document document{page, page};
    while (document.first > 0 && layoutPage(document.first - 1) < layoutPage(document.first))
        --document.first;
    while (document.last + 1 < pageCount() && layoutPage(document.last + 1) > layoutPage(document.last))
        ++document.last;
    return document;
}

Result<int> TypedDocument::insertPage(int before, int kind)
{
    if (!index.data)
        return unreadable();
    if (hasWholeDocuments())
        return insertDocument(before);
    const bool atEnd = before >= pageCount();
    const qint64 at = !atEnd ? startOf(before) : pages.empty() ? index.data->size() : endOf(pageCount() - 1);
    const int inserted = qMin(before, pageCount());
    if (auto done = replaceRange(at, 0, samplePage(kind)); !done)
        return done.error();
    return inserted;
}

Result<> TypedDocument::deletePage(int page)
{
    if (hasWholeDocuments())
        return deleteDocument(page);
    if (pageCount() == 1)
        return Error{QStringLiteral("A única página não pode ser excluída")};
    return replaceRange(startOf(page), endOf(page) - startOf(page), {});
}

int TypedDocument::pageOf(const Document &document, int kind) const
{
    for (int page = document.first; page <= document.last; ++page)
        if (layoutPage(page) == kind)
            return page;
    return -1;
}

// Pages in the order in which they will stand; each is one of the file, or a new one.
Result<QByteArray> TypedDocument::joined(const std::vector<PlainPage> &parts) const
{
    QByteArray text;
    for (const PlainPage &part : parts) {
        const auto block = part.page < 0 ? samplePage(part.kind) : blockOf(part.page);
        if (!block)
            return block.error();
        text += closed(*block, project->pages[size_t(part.kind)]);
    }
    return text;
}

Result<int> TypedDocument::insertDocument(int before)
{
    const int kinds = int(project->pages.size());
    int firstRepeated = 0;
    while (firstRepeated < kinds && isPrintedOnce(firstRepeated))
        ++firstRepeated;
    if (firstRepeated == kinds && !pages.empty())
        return Error{QStringLiteral(
            "Não é possível inserir outro documento: todas as páginas deste projeto são impressas uma única vez")};

    const bool atEnd = before >= pageCount();
    const Document beside = pages.empty() ? Document() : documentOf(qMin(before, pageCount() - 1));
    const bool isFirst = pages.empty() || (!atEnd && beside.first == 0);
    std::vector<PlainPage> parts;
    if (atEnd && !pages.empty())
        parts.push_back({layoutPage(beside.last), beside.last});
    QByteArray missing; // pages that the last document lacks
    for (int kind = 0; kind < kinds && atEnd && !pages.empty(); ++kind)
        if (kind > layoutPage(beside.last) && (beside.first == 0 || !isPrintedOnce(kind)) &&
            project->pages[size_t(kind)].recordLines > 0)
            missing += '\f';
    const auto head = joined(parts);
    if (!head)
        return head.error();

    parts.clear();
    for (int kind = 0; kind < kinds; ++kind)
        if (!isPrintedOnce(kind) || pages.empty())
            parts.push_back({kind, -1});
        else if (const int page = isFirst ? pageOf(beside, kind) : -1; page >= 0)
            parts.push_back({kind, page});
    if (isFirst && !pages.empty())
        for (int page = beside.first; page <= beside.last; ++page)
            if (!isPrintedOnce(layoutPage(page)))
                parts.push_back({layoutPage(page), page});
    const auto text = joined(parts);
    if (!text)
        return text.error();

    const int count = pageCount();
    qint64 from = index.data->size(), to = from;
    if (!pages.empty()) {
        from = startOf(atEnd ? beside.last : beside.first);
        to = atEnd || isFirst ? endOf(beside.last) : from;
    }
    if (auto done = replaceRange(from, to - from, *head + missing + *text); !done)
        return done.error();
    return atEnd ? count : isFirst ? firstRepeated : beside.first;
}

Result<> TypedDocument::deleteDocument(int page)
{
    const Document gone = documentOf(page);
    if (gone.first > 0)
        return replaceRange(startOf(gone.first), endOf(gone.last) - startOf(gone.first), {});
    if (gone.last + 1 == pageCount())
        return Error{QStringLiteral("O único documento não pode ser excluído")};
    const Document next = documentOf(gone.last + 1);
    std::vector<PlainPage> parts;
    for (int kind = 0; kind < int(project->pages.size()); ++kind)
        if (const int kept = pageOf(isPrintedOnce(kind) ? gone : next, kind); kept >= 0)
            parts.push_back({kind, kept});
    const auto text = joined(parts);
    if (!text)
        return text.error();
    return replaceRange(startOf(gone.first), endOf(next.last) - startOf(gone.first), *text);
}

Result<PageOutcome> TypedDocument::DrawPage(int page, const PageView &view, Canvas &canvas)
{
    if (!painter)
        return unreadable();
    return painter->DrawPage(pages[size_t(page)], view, canvas);
}

Result<const PageData *> TypedDocument::ParsePage(int page)
{
    if (!painter)
        return unreadable();
    return painter->ParsePage(pages[size_t(page)]);
}
