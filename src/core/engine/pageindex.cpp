#include "engine/pageindex.h"

#include "datafilereader.h"
#include "engine/pagefaults.h"
#include "formats/datafile.h"
#include "platform/log.h"
#include "platform/text.h"

#include <QScopeGuard>

#include <algorithm>

using DataFile::cleaned;

namespace {

// The numbers are those that users and support know; 0 stands for every other fault.
enum Fault {
    OtherCommand = 0,
    UnexpectedBeginPage = 1,
    UnexpectedBeginRecord = 2,
    UnexpectedEndRecord = 3,
    UnexpectedEndPage = 4,
    WrongPageName = 5,
    WrongRecordCode = 6,
    MissingBeginPage = 7,
    MissingBeginRecord = 8,
    WrongValue = 9,
    TooManyPages = 10
};

const char16_t *const faultTexts[] = {u"Comando incorreto",
                                      u"Comando @BEGIN_PAGE não esperado",
                                      u"Comando @BEGIN_RECORD não esperado",
                                      u"Comando @END_RECORD não esperado",
                                      u"Comando @END_PAGE não esperado",
                                      u"Nome de Página incorreto",
                                      u"Código de RECORD incorreto",
                                      u"Comando @BEGIN_PAGE não encontrado",
                                      u"Comando @BEGIN_RECORD não encontrado",
                                      u"Conteúdo de Dado incorreto",
                                      u"Excedido máximo de Paginas (500000)"};

bool isBlank(QByteArrayView line) // also with the mark that old systems put at the end of a text
{
    return std::ranges::all_of(line, [](char c) { return uchar(c) <= ' '; });
}

class Indexer
{
public:
    Indexer(const SourceFile &source, const ProjectLayout &project, Host &program, bool validating,
            const MisreadLines *lines)
        : file(source), reader(source), layout(project), host(program), validate(validating), misread(lines)
    {
    }

    Result<PageIndex> run();

private:
    Result<> formatted();
    Result<> plain();
    Result<> marker(QByteArrayView line, bool &isMarker);
    Result<> value(QByteArrayView line);
    Result<> checkField(QByteArrayView line);
    QString misreading(const FieldLayout &of, QByteArrayView line) const; // that nobody should get
    Result<> add(int page, qint64 offset);
    Result<> finish(qint64 end);
    Result<> checkRest();
    Result<> progress();
    void followCommands(TFileIndex &entry);
    void restartFields();
    void checkEnd();
    void appendKey(QByteArrayView text);
    Error fault(Fault code, const QString &extra = {}, int line = 0, const QString &key = {});
    Error wrongValue(const QString &wrong);
    const PageLayout &current() const { return layout.pages[size_t(page)]; }

    const SourceFile &file;
    DataFileReader reader;
    const ProjectLayout &layout;
    Host &host;
    const bool validate;
    const MisreadLines *const misread; // of a script's data file
    PageIndex index;
    QByteArray spare;

    int page = -1;
    qint64 blockStart = 0; // of the page, with the commands that stand before it
    bool inPage = false, inRecord = false;
    int valueLine = 0;  // since the page or the record began
    size_t field = 0;   // that the next value belongs to, when validating
    int fieldLines = 0; // of it that have come
    PageFaults faults;  // that stop nothing

    struct Command
    {
        int record;
        QByteArray line;
    };
    int record = 1;
    std::vector<int> records;      // of the page being read
    std::vector<Command> commands; // of it
    int shownPercent = -1;
};

Error Indexer::fault(Fault code, const QString &extra, int line, const QString &key)
{
    const QString text = QString::fromUtf16(faultTexts[code]);
    const QString place = !misread        ? QStringLiteral("Linha: %1").arg(line > 0 ? line : reader.line())
                          : key.isEmpty() ? QStringLiteral("Página: %1").arg(index.count() + !inPage)
                                          : QStringLiteral("Cliente: ") + key;
    const QString start = QStringLiteral("Arquivo de Dados inconsistente <%1>").arg(place);
    host.hideProgress();
    host.report(MessageKind::Error,
                start + QLatin1String("\n\r") + text + (extra.isEmpty() ? extra : QLatin1String("\n\r") + extra),
                start + u'<' + text + (extra.isEmpty() ? extra : QLatin1String(" - ") + extra) + u'>');
    return Error::givenUp();
}

Result<> Indexer::progress()
{
    const qint64 size = file.size();
    const int percent = size <= 0 ? 100 : int(qMin(reader.position(), size) * 100 / size);
    if (percent == shownPercent)
        return {};
    shownPercent = percent;
    if (host.run.RunMode != 0 && host.run.isInteractive())
        host.showProgress({.caption = QStringLiteral("Carregando Arquivo de Dados ..."),
                           .minimum = 1,
                           .maximum = size,
                           .position = reader.position(),
                           .cancellable = true});
    if (!host.cancelRequested())
        return {};
    host.hideProgress();
    host.report(MessageKind::Error, QStringLiteral("Cancelado pelo Operador"));
    return Error::givenUp();
}

Result<> Indexer::add(int position, qint64 offset)
{
    if (index.count() == PageIndex::MaximumPages)
        return fault(TooManyPages);
    TFileIndex entry;
    entry.Offset = offset;
    entry.Line = quint32(reader.line());
    entry.Page = quint16(position);
    entry.KeyOffset = index.keys.size();
    index.entries.push_back(entry);
    page = position;
    restartFields();
    return {};
}

void Indexer::restartFields()
{
    valueLine = 0;
    field = 0;
    fieldLines = 0;
}

// Ends the page's block, and adds its further copies.
Result<> Indexer::finish(qint64 end)
{
    TFileIndex entry = index.entries.back();
    entry.Length = quint32(qMin<qint64>(end - entry.Offset, 0xFFFFFFFF));
    followCommands(entry);
    index.entries.back() = entry;
    for (int copy = 2; copy <= current().page.copies; ++copy) {
        if (index.count() == PageIndex::MaximumPages)
            return fault(TooManyPages);
        entry.Via = quint16(copy);
        followCommands(entry);
        index.entries.push_back(entry);
    }
    blockStart = reader.position();
    commands.clear();
    records.clear();
    record = 1;
    return progress();
}

// Notes what the commands before this page left, and follows its own. They are drawn record after record, and a page
// without records is drawn as its first.
void Indexer::followCommands(TFileIndex &entry)
{
    entry.Commands = quint32(index.states.size() - 1);
    if (commands.empty())
        return;
    std::stable_sort(commands.begin(), commands.end(),
                     [](const Command &a, const Command &b) { return a.record < b.record; });
    if (records.empty())
        records.push_back(1);
    DrawCommandState state = index.states.back();
    for (const Command &command : commands)
        if (std::find(records.begin(), records.end(), command.record) != records.end())
            FollowCommandLine(state,
                              QStringLiteral("%1").arg(command.record, 2, 10, QChar(u'0')) + fromAnsi(command.line));
    if (!(state == index.states.back()))
        index.states.push_back(std::move(state));
}

void Indexer::appendKey(QByteArrayView text)
{
    index.keys += text.contains('\t') ? toAnsi(ExpandTabs(fromAnsi(text))) : text;
    index.keys += '@';
    index.entries.back().KeyLength = quint32(index.keys.size() - index.entries.back().KeyOffset);
}

Result<> Indexer::value(QByteArrayView line)
{
    ++valueLine;
    if (validate)
        return checkField(line);
    if (valueLine == current().keyLine)
        appendKey(line.trimmed());
    return {};
}

// Walks the fields of the record in step with the lines.
Result<> Indexer::checkField(QByteArrayView line)
{
    const PageLayout &of = current();
    while (field < of.fields.size() && of.fields[field].lines == 0)
        ++field;
    if (field == of.fields.size())
        return fault(OtherCommand, QStringLiteral("Quantidade de Linhas maior que o esperado"));
    const FieldLayout &expected = of.fields[field];
    if (++fieldLines == expected.lines) {
        ++field;
        fieldLines = 0;
    }
    const QString other = misread && !misread->isEmpty() ? misreading(expected, line) : QString();
    if (other.isEmpty() && (expected.type == FieldType::Memo || expected.type == FieldType::Graphic))
        return {};
    if (expected.isKey)
        appendKey(line.trimmed());
    if (!other.isEmpty())
        return wrongValue(other);
    if (line.isEmpty())
        return {};
    const QString wrong = expected.faultOf(fromAnsi(line));
    return wrong.isEmpty() ? Result<>() : wrongValue(wrong);
}

QString Indexer::misreading(const FieldLayout &of, QByteArrayView line) const
{
    const auto found = misread->between(reader.lineStart(), reader.lineStart() + 1);
    if (found.empty())
        return {};
    const bool isPaid = current().isPaid(int(&of - current().fields.data()));
    const auto fault = faultOf(found[0].reading, isPaid ? ValueUse::Paid : ValueUse::Shown);
    if (!fault || !rowOf(*fault).isHeldBack)
        return {};
    const QString text = fromAnsi(line);
    return of.misreading(found[0].reading, misread->textOf(found[0]),
                         of.type == FieldType::Float ? of.numberOf(text).value_or(text) : text);
}

// Nobody looks for line 48213 of a file: the value, its field and the key of its record find it. The key may stand
// below.
Error Indexer::wrongValue(const QString &wrong)
{
    const int line = reader.line(), keyLine = current().keyLine;
    QByteArrayView next;
    while (valueLine < keyLine &&
           reader.next(layout.isFormatted() ? DataFileReader::Lines::Formatted : DataFileReader::Lines::Plain, next) &&
           !DataFile::isCommand(next))
        if (++valueLine == keyLine)
            appendKey(cleaned(next, spare).trimmed());
    const QString key = valueLine < keyLine ? QString() : index.key(index.count() - 1).section(u'@', -2, -2).trimmed();
    return fault(WrongValue, key.isEmpty() || misread ? wrong : key + QLatin1String(": ") + wrong, line, key);
}

// Programs may leave out the last lines of a record; when they did so by mistake, its values stand in the wrong fields.
void Indexer::checkEnd()
{
    const std::vector<FieldLayout> &fields = current().fields;
    while (field < fields.size() && fields[field].lines == 0)
        ++field;
    if (!validate || field == fields.size())
        return;
    const QString of = current().page.cells() > 1 ? QStringLiteral(" do registro %1").arg(record) : QString();
    const bool hasKey = valueLine >= current().keyLine;
    faults.add(index.count() - 1,
               QStringLiteral("Faltam linhas de dados a partir do campo %1").arg(fields[field].record.description) + of,
               {}, hasKey ? index.key(index.count() - 1).section(u'@', -2, -2).trimmed() : QString());
}

Result<> Indexer::marker(QByteArrayView line, bool &isMarker)
{
    const auto is = [&line](const char *word) {
        const QByteArrayView expected(word);
        return line.size() >= expected.size() && qstrnicmp(line.data(), word, size_t(expected.size())) == 0;
    };
    isMarker = true;
    if (is(DataFile::BeginPage)) {
        if (inPage)
            return fault(UnexpectedBeginPage);
        const QString name = fromAnsi(line.sliced(qsizetype(qstrlen(DataFile::BeginPage))).trimmed());
        const int found = page >= 0 && sameText(current().page.description, name) ? page : layout.pageOf(name);
        if (found < 0)
            return fault(WrongPageName);
        inPage = true;
        return add(found, blockStart);
    }
    if (is(DataFile::BeginRecord)) {
        if (!inPage || inRecord)
            return fault(UnexpectedBeginRecord);
        const QByteArray rest = line.sliced(qsizetype(qstrlen(DataFile::BeginRecord))).trimmed().toByteArray();
        bool isNumber = false;
        record = rest.left(rest.indexOf(' ') < 0 ? rest.size() : rest.indexOf(' ')).toInt(&isNumber);
        if (!isNumber || record < 1 || record > current().page.cells())
            return fault(WrongRecordCode);
        inRecord = true;
        records.push_back(record);
        restartFields();
        return {};
    }
    if (is(DataFile::EndRecord)) {
        if (!inRecord)
            return fault(UnexpectedEndRecord);
        inRecord = false;
        checkEnd();
        return {};
    }
    if (is(DataFile::EndPage)) {
        if (!inPage || inRecord)
            return fault(UnexpectedEndPage);
        inPage = false;
        if (current().page.cells() == 1)
            checkEnd();
        return finish(reader.position());
    }
    isMarker = false;
    return {};
}

Result<> Indexer::formatted()
{
    blockStart = reader.position();
    QByteArrayView line;
    while (reader.next(DataFileReader::Lines::Formatted, line)) {
        // Nearly every line is a value of which only the place counts, and many are empty.
        const char first = line.isEmpty() || line == "\r" ? 'x' : line.front();
        if (uchar(first) > ' ' && first != '@' && inPage && !validate && (inRecord || current().page.cells() == 1) &&
            valueLine + 1 != current().keyLine) {
            ++valueLine;
            continue;
        }
        line = cleaned(line, spare);
        if (line.startsWith("@@")) {
            commands.push_back({record, line.sliced(2).toByteArray()});
            continue;
        }
        const QByteArrayView trimmed = line.trimmed();
        if (trimmed.startsWith('@')) {
            bool isMarker = false;
            if (auto done = marker(trimmed, isMarker); !done)
                return done;
            if (isMarker)
                continue;
        }
        if (!inPage)
            return index.count() > 0 && isBlank(line) ? checkRest() : fault(MissingBeginPage);
        if (current().page.cells() > 1 && !inRecord)
            return fault(MissingBeginRecord);
        if (auto done = value(line); !done)
            return done;
    }
    // A document that was cut must not be printed as a whole one.
    return inPage ? fault(OtherCommand, QStringLiteral("O arquivo termina dentro de uma página")) : Result<>();
}

// Programs may end a file with blank lines, a form feed or the end sign of old systems; nothing may follow these.
Result<> Indexer::checkRest()
{
    const int blank = reader.line();
    QByteArrayView line;
    while (reader.next(DataFileReader::Lines::Formatted, line))
        if (!isBlank(line))
            return fault(MissingBeginPage, {}, blank);
    return {};
}

// The layout says how many lines make a page, and a form feed may end one early.
Result<> Indexer::plain()
{
    const bool anyField = std::any_of(layout.pages.begin(), layout.pages.end(),
                                      [](const PageLayout &each) { return !each.fields.empty(); });
    inPage = true;
    for (int document = 0;; ++document) {
        // Pages without fields take no lines: behind the last document they would come once more.
        if ((anyField || document > 0) && reader.atEnd())
            return {};
        const qint64 documentStart = reader.position();
        for (size_t position = 0; position < layout.pages.size(); ++position) {
            const PageLayout &of = layout.pages[position];
            if (document > 0 && of.page.onlyFirst != 'N')
                continue;
            const qint64 start = reader.position();
            if (auto added = add(int(position), start); !added)
                return added;
            bool ended = false, formFeed = false, anyText = false; // text: of the record
            qint64 end = start, keysEnd = index.keys.size();       // of the last whole record
            for (int cell = 0; cell < of.page.cells() && !ended && !formFeed; ++cell) {
                restartFields();
                end = reader.position();
                keysEnd = index.keys.size();
                anyText = false;
                for (int i = 0; i < of.recordLines && !ended && !formFeed; ++i) {
                    QByteArrayView line;
                    if (!reader.next(DataFileReader::Lines::Plain, line)) {
                        ended = true;
                        break;
                    }
                    anyText = anyText || !isBlank(line);
                    formFeed = reader.formFeed();
                    if (formFeed && !validate)
                        break;
                    if (auto done = value(cleaned(DataFile::printedOnce(line), spare)); !done)
                        return done;
                }
            }
            // Blank lines may follow the last record, but a document that was cut must not be printed as a whole one.
            if (ended && anyText)
                return fault(OtherCommand, QStringLiteral("O arquivo termina dentro de um registro"));
            if (ended) {
                index.keys.truncate(keysEnd);
                index.entries.back().KeyLength = quint32(keysEnd - index.entries.back().KeyOffset);
            } else {
                end = reader.position();
            }
            const bool onlyFeed = formFeed && end - start == 1;
            if (onlyFeed || (ended && end == start)) {
                index.entries.pop_back();
                if (ended)
                    return {};
                continue;
            }
            if (auto done = finish(end); !done)
                return done;
            if (ended)
                return {};
        }
        if (reader.position() == documentStart)
            return {};
    }
}

Result<PageIndex> Indexer::run()
{
    const auto closed = qScopeGuard([this] { host.hideProgress(); });
    reader.skipCommandLine(layout.isFormatted() ? DataFileReader::Lines::Formatted : DataFileReader::Lines::Plain);
    const auto done = layout.isFormatted() ? formatted() : plain();
    if (!done)
        return done.error();
    if (reader.failed()) {
        host.report(MessageKind::Error, QStringLiteral("Erro de leitura do Arquivo de Dados"));
        return Error::givenUp();
    }
    for (const QString &line : faults.lines([this](int of) { return index.key(of).section(u'@', 0, 0).trimmed(); }))
        WriteErrorLog(host.run.ProjectFile, line);
    return std::move(index);
}

} // namespace

QString PageIndex::key(int page) const
{
    const TFileIndex &entry = entries[size_t(page)];
    return fromAnsi(QByteArrayView(keys).sliced(entry.KeyOffset, entry.KeyLength));
}

Result<PageIndex> indexDataFile(std::shared_ptr<const SourceFile> file, const ProjectLayout &layout, Host &host,
                                bool validate, std::shared_ptr<const MisreadLines> misread)
{
    if (!file) {
        host.report(MessageKind::Error, QStringLiteral("Arquivo de Dados não foi localizado"),
                    QStringLiteral("Arquivo de Dados nao foi localizado"));
        return Error::givenUp();
    }
    auto index = Indexer(*file, layout, host, validate, misread.get()).run();
    if (index) {
        index->data = std::move(file);
        index->misread = std::move(misread);
    }
    return index;
}

QByteArray indexLine(int codPage, int pageOrder, const TFileIndex &entry, QByteArrayView key)
{
    const auto number = [](qint64 value, int width) { return QByteArray::number(value).rightJustified(width, '0'); };
    QByteArray line = number(codPage, 5) + number(pageOrder, 5) + number(entry.Offset, 8) + number(entry.Length, 5) +
                      number(entry.Via, 5) + key.toByteArray();
    if (entry.Status == 1)
        line += "@STATUSPAGE1";
    return line + "\r\n";
}

Result<PageIndex> readIndexFile(const QString &path, std::shared_ptr<const SourceFile> data,
                                const ProjectLayout &layout, Host &host)
{
    const auto wrong = [&](int line) {
        host.report(MessageKind::Error,
                    QStringLiteral("Arquivo de Dados inconsistente <Linha: %1>\n\rComando incorreto").arg(line));
        return Error::givenUp();
    };
    const auto file = SourceFile::open(path);
    if (!file || !data)
        return wrong(0);
    DataFileReader reader(*file);
    PageIndex index;
    index.data = std::move(data);
    QByteArrayView line;
    QByteArray spare;
    while (reader.next(DataFileReader::Lines::Formatted, line)) {
        line = cleaned(line, spare);
        bool isNumber = true;
        const auto number = [&](qsizetype from, qsizetype width) {
            bool ok = false;
            const qint64 value = line.toByteArray().mid(from, width).toLongLong(&ok);
            isNumber = isNumber && ok;
            return value;
        };
        // Offsets of more than eight digits move everything behind them. The copy's number, which is small and never
        // 0, tells where it stands.
        qsizetype shift = 0;
        while (shift < 2 && (number(23 + shift, 5) == 0 || number(23 + shift, 5) > 999))
            ++shift;
        TFileIndex entry;
        const int code = int(number(0, 5));
        entry.Offset = number(10, 8 + shift);
        entry.Length = quint32(number(18 + shift, 5));
        entry.Via = quint16(number(23 + shift, 5));
        const auto found = std::find_if(layout.pages.begin(), layout.pages.end(),
                                        [code](const PageLayout &page) { return page.page.code == code; });
        if (!isNumber || line.size() < 28 + shift || found == layout.pages.end())
            return wrong(reader.line());
        entry.Page = quint16(found - layout.pages.begin());
        QByteArray key = line.toByteArray().mid(28 + shift);
        if (const qsizetype mark = key.indexOf("@STATUSPAGE"); mark >= 0) {
            entry.Status = quint8(key.mid(mark + 11).trimmed().toInt());
            key.truncate(mark);
        }
        entry.KeyOffset = index.keys.size();
        entry.KeyLength = quint32(key.size());
        index.keys += key;
        if (index.count() == PageIndex::MaximumPages) {
            host.report(MessageKind::Error, QString::fromUtf16(faultTexts[TooManyPages]));
            return Error::givenUp();
        }
        index.entries.push_back(entry);
    }
    return index;
}
