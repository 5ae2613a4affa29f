#include "conversion/run.h"

#include "platform/text.h"
#include "script/texts.h"

#include <QCollator>
#include <QScopeGuard>

#include <algorithm>

// Convert rewrites the data file: its documents, told apart by the marks, are sorted by their keys, and several of
// them can share a page as its records.

namespace {

using Marks = std::vector<ConversionRun::Mark>;

constexpr int MaxDocuments = 32; // on one page

struct Options
{
    int count = 0; // documents on a page
    bool interleave = false, mirrorEven = false, sort = false;
    int blockSize = 0; // documents that are merged among themselves; 0 = all
    bool restartNumbers = false;
};

// Portuguese rules whatever the computer's own language, letter case ignored. Equal keys stay in their order.
void sortMarks(Marks &marks)
{
    QCollator rules(QLocale(QLocale::Portuguese, QLocale::Brazil));
    rules.setCaseSensitivity(Qt::CaseInsensitive);
    std::vector<std::pair<QCollatorSortKey, size_t>> order;
    order.reserve(marks.size());
    for (const auto &mark : marks)
        order.emplace_back(rules.sortKey(fromAnsi(mark.key)), order.size());
    std::stable_sort(order.begin(), order.end(),
                     [](const auto &a, const auto &b) { return a.first.compare(b.first) < 0; });
    Marks sorted;
    sorted.reserve(marks.size());
    for (const auto &place : order)
        sorted.push_back(std::move(marks[place.second]));
    marks = std::move(sorted);
}

// A document that goes onto a page, with the number that it bears there.
struct Document
{
    Document(QByteArray block, qint64 start, qint64 number) : text(std::move(block)), start(start), number(number)
    {
        for (qsizetype begin = 0; begin < text.size();) {
            qsizetype end = begin;
            while (end < text.size() && text[end] != '\r' && text[end] != '\n')
                ++end;
            lines.push_back(QByteArrayView(text).sliced(begin, end - begin));
            begin = end + (text[end] == '\r' && end + 1 < text.size() && text[end + 1] == '\n' ? 2 : 1);
        }
    }

    QByteArray text;
    std::vector<QByteArrayView> lines;
    qint64 start; // in the output that is rewritten
    qint64 number;
};

bool begins(QByteArrayView line, QByteArrayView marker)
{
    return line.size() >= marker.size() && upperBytes(line.first(marker.size()).toByteArray()) == marker;
}

class Merger
{
public:
    Merger(ConversionRun &run, const Options &options, const OutputFile &target)
        : run(run), options(options), target(target)
    {
    }

    // The documents of one page. The first one is the template, the others lend it the lines of their records.
    void addPage(QByteArray &result, const std::vector<Document> &together)
    {
        using namespace DataFile;
        bool inPage = false, inRecord = false;
        int pages = 0;
        size_t pageStart = 0, recordStart = 0, recordEnd = 0, pageEnd = 0;
        const std::vector<QByteArrayView> &lines = together[0].lines;
        for (size_t i = 0; i < lines.size(); ++i) {
            const QByteArrayView line = lines[i];
            const bool mirrored = options.mirrorEven && pages % 2 == 0;
            if (begins(line, BeginPage)) {
                ++pages;
                inPage = true;
                pageStart = i;
                recordStart = recordEnd = 0;
                appendBeginPage(result, upperBytes(line.sliced(strlen(BeginPage)).trimmed().toByteArray()));
            } else if (!inPage) {
                continue;
            } else if (begins(line, BeginRecord)) {
                inRecord = true;
                recordStart = i + 1;
                beginRecord(result, mirrored ? options.count : 1, together[0]);
            } else if (begins(line.trimmed(), EndRecord)) {
                inRecord = false;
                recordEnd = i;
                appendEndRecord(result);
            } else if (begins(line.trimmed(), EndPage)) {
                for (size_t k = 1; k < together.size(); ++k)
                    if (together[k].lines.size() > i && together[k].lines[pageStart].trimmed().compare(
                                                            lines[pageStart].trimmed(), Qt::CaseInsensitive) != 0)
                        ++leftOut; // another page
                    else
                        addRecord(result, together[k], mirrored ? options.count - int(k) : int(k) + 1, recordStart,
                                  recordEnd);
                appendEndPage(result);
                inPage = false;
                pageEnd = i;
            } else if (inRecord) {
                addLine(result, together[0], line);
            }
        }
        for (const Document &document : together)
            for (size_t i = pageEnd; i < document.lines.size(); ++i)
                leftOut += begins(document.lines[i], BeginPage); // a page that the template lacks
    }

    int leftOut = 0; // records that did not match those of the template
    MisreadLines misread;

private:
    void beginRecord(QByteArray &result, int position, const Document &document)
    {
        DataFile::appendLine(result, QByteArray(DataFile::BeginRecord) + ' ' + QByteArray::number(position) + ' ' +
                                         QByteArray::number(document.number));
    }

    void addRecord(QByteArray &result, const Document &document, int position, size_t start, size_t end)
    {
        if (start == 0 || end < start || document.lines.size() <= end ||
            !begins(document.lines[start - 1], DataFile::BeginRecord) ||
            !begins(document.lines[end].trimmed(), DataFile::EndRecord)) {
            ++leftOut;
            return;
        }
        beginRecord(result, position, document);
        for (size_t i = start; i < end; ++i)
            addLine(result, document, document.lines[i]);
        DataFile::appendEndRecord(result);
    }

    void addLine(QByteArray &result, const Document &document, QByteArrayView line)
    {
        const qint64 place = document.start + (line.data() - document.text.data());
        misread.addFrom(run.misreadLines, place, place + 1, target.size());
        DataFile::appendLine(result, line);
    }

    ConversionRun &run;
    const Options &options;
    const OutputFile &target;
};

QByteArray blockOf(ConversionRun &run, const ConversionRun::Mark &mark)
{
    auto block = run.output.read(mark.start, mark.end);
    run.need(block);
    return *std::move(block);
}

void sortOutputFile(ConversionRun &run, OutputFile &target)
{
    run.showTitle(QStringLiteral("Aguarde, Ordenando Arquivo de Saída ..."), qint64(run.MarkUpList.size()));
    MisreadLines misread;
    for (size_t i = 0; i < run.MarkUpList.size(); ++i) {
        run.progressTo(qint64(i));
        const ConversionRun::Mark &mark = run.MarkUpList[i];
        misread.addFrom(run.misreadLines, mark.start, mark.end, target.size());
        run.need(target.write([&](QByteArray &lines) { lines += blockOf(run, mark); }));
    }
    run.misreadLines = std::move(misread);
}

void mergeOutputFile(ConversionRun &run, OutputFile &target, const Options &options)
{
    const size_t total = run.MarkUpList.size(), size = options.blockSize > 0 ? size_t(options.blockSize) : total;
    Merger merger(run, options, target);
    run.showTitle(QStringLiteral("Aguarde, Convertendo Arquivo de Saída ..."), qint64(total));
    for (size_t first = 0; first < total; first += size) {
        const size_t documents = std::min(size, total - first), count = size_t(options.count);
        const size_t pages = (documents + count - 1) / count;
        for (size_t page = 0; page < pages; ++page) {
            run.progressTo(qint64(first + page * count));
            std::vector<Document> together;
            for (size_t k = 0; k < count; ++k) {
                const size_t place = options.interleave ? page + k * pages : page * count + k;
                if (place < documents)
                    together.emplace_back(blockOf(run, run.MarkUpList[first + place]),
                                          run.MarkUpList[first + place].start,
                                          qint64(place + 1 + (options.restartNumbers ? 0 : first)));
            }
            run.need(target.write([&](QByteArray &lines) { merger.addPage(lines, together); }));
        }
    }
    run.misreadLines = std::move(merger.misread);
    if (merger.leftOut > 0)
        run.tellLoss(QStringLiteral("Convert: %1 registros não foram gravados, porque têm outra página ou outras "
                                    "linhas que o primeiro documento da folha")
                         .arg(merger.leftOut));
}

// A name beside the output that nobody uses.
void createTemporary(ConversionRun &run, OutputFile &file)
{
    const QString name = run.output.name().chopped(qMin<qsizetype>(3, run.output.name().size())) + "xxx";
    bool created = bool(file.create(name, true));
    for (int i = 1; !created && i < 100 && QFile::exists(file.name()); ++i)
        created = bool(file.create(name + QString::number(i), true));
    if (!created)
        run.fail(QStringLiteral("Erro de criação do arquivo saida1"));
}

ScriptValue convert(ConversionRun &run, TArgList &args)
{
    const auto flag = [&args](int index) { return index < args.Count() && args.truth(index); };
    const Options options{args.integer(0), flag(1), flag(2), flag(3), args.Count() > 4 ? args.integer(4) : 0, flag(5)};
    const bool merges = options.count >= 2;
    if (run.MarkUpList.empty() || (!merges && !options.sort))
        return true;
    if (options.count > MaxDocuments)
        run.fail(QStringLiteral("Convert: Quantidade máxima = 32"));

    if (const qint64 rest = run.output.size() - run.MarkUpCounter; rest > 0)
        run.tellLoss(QStringLiteral("Convert: %1 bytes escritos depois do último MarkUp não foram gravados").arg(rest));
    if (options.sort) {
        run.showTitle(QStringLiteral("Aguarde, Ordenando Arquivo ..."), 1);
        sortMarks(run.MarkUpList);
    }
    OutputFile temporary;
    createTemporary(run, temporary);
    const auto cleaning = qScopeGuard([&temporary] { temporary.discard(); });
    if (merges)
        mergeOutputFile(run, temporary, options);
    else
        sortOutputFile(run, temporary);
    run.need(run.output.replaceBy(temporary));
    return true;
}

} // namespace

void addConvertFunction(TFuncs &functions, ConversionRun &run)
{
    static constexpr HostFunction<ConversionRun> table[] = {
        {"Convert (integer,boolean,boolean), (integer,boolean,boolean,boolean), "
         "(integer,boolean,boolean,boolean,integer), "
         "(integer,boolean,boolean,boolean,integer,boolean) : boolean",
         &convert, Unasked | SetsNothing},
    };
    functions.Add(table, run);
}
