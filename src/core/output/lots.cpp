#include "output/lots.h"

#include "platform/archive.h"
#include "platform/archivecopy.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>

#include <algorithm>

namespace {

const QString Member = QStringLiteral("lvprintprog.txt"), Open = QStringLiteral("EM ABERTO"),
              Finished = QStringLiteral("FINALIZADO");

// The seven fields of a line; empty when it is neither a lot nor a run.
QStringList fieldsOf(const QString &line, QChar kind)
{
    if (!line.startsWith(QString(kind) + u'|') || line.count(u'|') < 6)
        return {};
    QStringList fields = line.split(u'|');
    fields[6] = fields.mid(6).join(u'|');
    return fields;
}

QString lotLine(const QString &name, int first, int last)
{
    return QStringLiteral("0|%1|%2|%3|||%4").arg(name).arg(first).arg(last).arg(Open);
}

QString stamp(const QDateTime &time)
{
    return time.toString(QStringLiteral("dd/MM/yyyy hh:mm:ss"));
}

class LotAccount : public PrintAccount
{
public:
    LotAccount(DocumentLots &held, LotHistory read, QString name)
        : lots(held), before(std::move(read)), lot(std::move(name))
    {
    }
    Result<> prepare(const JobRecord &job, std::span<const int> pages) override
    {
        LotHistory history = before;
        history.add({lot, pages.front(), pages.back(), stamp(job.JobStart), stamp(QDateTime::currentDateTime()),
                     job.JobTarget});
        return lots.write(history);
    }
    Result<> commit() override { return lots.takePlace(); }

private:
    DocumentLots &lots;
    const LotHistory before;
    const QString lot;
};

} // namespace

LotHistory::LotHistory(const QString &text) : lines(linesOf(text)) {}

QString LotHistory::text() const
{
    return lines.isEmpty() ? QString() : lines.join(QLatin1String("\r\n")) + QLatin1String("\r\n");
}

std::vector<PrintLot> LotHistory::lots() const
{
    std::vector<PrintLot> found;
    for (const QString &line : lines) {
        const QStringList fields = fieldsOf(line, u'0');
        const int first = intOr(fields.value(2), 0), last = intOr(fields.value(3), 0);
        if (first >= 1 && last >= first)
            found.push_back({fields[1], first, last, fields[6].trimmed() == Finished});
    }
    return found;
}

std::vector<LotRun> LotHistory::runs(const QString &lot) const
{
    std::vector<LotRun> found;
    for (const QString &line : lines)
        if (const QStringList fields = fieldsOf(line, u'1'); !fields.isEmpty() && fields[1] == lot)
            found.push_back({lot, intOr(fields[2], 0), intOr(fields[3], 0), fields[4], fields[5], fields[6]});
    return found;
}

int LotHistory::nextPage(const PrintLot &lot) const
{
    std::vector<LotRun> printed = runs(lot.name);
    std::ranges::sort(printed, {}, &LotRun::first);
    int next = lot.first;
    for (const LotRun &run : printed) {
        if (run.first > next)
            break;
        if (run.last >= lot.last)
            return 0;
        next = qMax(next, run.last + 1);
    }
    return next;
}

int LotHistory::smallestLot(int pages)
{
    return qMax(1, pages / 999);
}

void LotHistory::divide(int pages, int pagesEach)
{
    lines.clear();
    int number = 0;
    pagesEach = qMax(1, pagesEach);
    for (int first = 1; first <= pages; first += pagesEach) {
        ++number; // a name has eight characters, so the blank gives way to a fourth digit
        const QString name = number < 1000 ? QStringLiteral("Lote %1").arg(number, 3, 10, QChar(u'0'))
                                           : QStringLiteral("Lote%1").arg(number);
        lines += lotLine(name, first, first + qMin(pagesEach, pages - first + 1) - 1);
    }
}

void LotHistory::add(const LotRun &run)
{
    QStringList fields{QStringLiteral("1"), run.lot,   QString::number(run.first), QString::number(run.last), run.begun,
                       run.ended,           run.target};
    lines += fields.join(u'|').remove(u'\r').remove(u'\n');
    for (const PrintLot &lot : lots()) {
        if (lot.name != run.lot)
            continue;
        const auto line =
            std::ranges::find_if(lines, [&](const QString &each) { return fieldsOf(each, u'0').value(1) == lot.name; });
        *line = line->section(u'|', 0, 5) + u'|' + (nextPage(lot) == 0 ? Finished : Open);
        break;
    }
}

DocumentLots::DocumentLots(QString path, QString data) : archive(std::move(path)), dataFile(std::move(data)) {}

DocumentLots::~DocumentLots()
{
    release();
}

Error DocumentLots::notUpdated(const QString &why) const
{
    return {QStringLiteral("Erro de atualização do arquivo \"%1\"\n%2").arg(QDir::toNativeSeparators(archive), why)};
}

Result<LotHistory> DocumentLots::read() const
{
    const auto opened = Archive::open(archive, {});
    if (!opened)
        return opened.error();
    if (!opened->names().contains(Member, Qt::CaseInsensitive))
        return LotHistory();
    const auto text = opened->read(Member);
    return text ? Result<LotHistory>(LotHistory(fromAnsi(*text))) : text.error();
}

Result<> DocumentLots::hold()
{
    auto taken = LockFile::take(beside(".lock"), 500);
    if (!taken)
        return notUpdated(QString(taken.error().text).remove(QStringLiteral(".lock")));
    lock = std::move(*taken);
    // What a program was writing when it was killed.
    const QFileInfo file(archive);
    for (const QString &name : filesIn(file.path(), QStringLiteral("*.*")))
        if (name.startsWith(file.fileName() + QStringLiteral(".salvando.")))
            QFile::remove(file.path() + u'/' + name);
    if (isSameEntry(archive, QStringLiteral("lvwdefault.txt"), dataFile))
        return {};
    release();
    return Error{
        QStringLiteral("O documento %1 foi substituído: abra-o outra vez").arg(QDir::toNativeSeparators(archive))};
}

void DocumentLots::release()
{
    if (!lock.held())
        return;
    QFile::remove(beside(".lock"));
    lock.release();
}

Result<> DocumentLots::write(const LotHistory &history)
{
    const auto written = copyArchiveWith(archive, beside(".salvando"), Member, toAnsi(history.text()));
    return written ? written : notUpdated(written.error().text);
}

Result<> DocumentLots::takePlace()
{
    const auto moved = moveOver(beside(".salvando"), archive);
    return moved ? moved : notUpdated(moved.error().text);
}

std::optional<LotRun> DocumentLots::interrupted() const
{
    const QString fresh = beside(".salvando");
    if (!QFileInfo::exists(fresh) || LockFile::isHeld(beside(".lock")) ||
        !isSameEntry(fresh, QStringLiteral("lvwdefault.txt"), dataFile))
        return {};
    const auto now = read(), next = DocumentLots(fresh, dataFile).read();
    if (now && next)
        for (const PrintLot &lot : next->lots())
            for (const LotRun &run : next->runs(lot.name))
                if (const auto known = now->runs(lot.name); std::ranges::find(known, run) == known.end())
                    return run;
    return {};
}

Result<> DocumentLots::settle(bool wasPrinted)
{
    if (wasPrinted)
        return takePlace();
    QFile::remove(beside(".salvando"));
    return {};
}

RunResult printLot(DocumentRun &document, ProjectSession &session, DocumentLots &lots, const PrintLot &lot, int from,
                   PrintSystem &system, const AskPrintSettings &ask)
{
    Host &host = session.host;
    const auto history = lots.read();
    if (!history) {
        host.report(MessageKind::Error, history.error().text);
        return RunResult::Incomplete;
    }
    // The next ordinary print proposes the same printer and trays, but its own pages.
    const auto restored = qScopeGuard([&host, before = host.job, even = host.run.PrintEven, odd = host.run.PrintOdd] {
        JobSettings &job = host.job;
        job.JobPages = before.JobPages;
        job.JobFirstPage = before.JobFirstPage;
        job.JobLastPage = before.JobLastPage;
        job.LotPrinting = false;
        job.LotFirstPage = job.LotLastPage = job.LotNextPage = 0;
        host.run.PrintEven = even;
        host.run.PrintOdd = odd;
    });
    host.job.LotPrinting = true;
    host.job.LotName = lot.name;
    host.job.LotFirstPage = lot.first;
    host.job.LotLastPage = qMin(lot.last, document.pageCount());
    host.job.LotNextPage = from;
    host.job.DocPageCount = document.pageCount();
    LotAccount account(lots, *history, lot.name);
    return printDocument(document, session, system, ask, &account);
}
