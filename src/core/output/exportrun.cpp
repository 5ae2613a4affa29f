#include "output/exportrun.h"

#include "output/jobstatistics.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/services.h"
#include "platform/text.h"
#include "runsteps.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>
#include <QThread>

#include <algorithm>

namespace {

constexpr int PdfExport = 3; // the other type here is the data file

const QString NoPlace = QStringLiteral("Arquivo de exportacao invalido/nao informado");

class Export
{
public:
    Export(DocumentRun &run, ProjectSession &open) : document(run), session(open), host(open.host), run(host.run) {}

    RunResult all();

private:
    RunResult fail(const QString &text, const QString &logText = {}) const
    {
        host.report(MessageKind::Error, text, logText);
        return RunResult::Incomplete;
    }
    bool choosePages();
    Result<PdfOptions> pdfOptions(int firstPage) const;
    RunResult writePdf(const QString &path, PageRange part);
    RunResult writeDataExport(const QString &path, PageRange part);
    bool showProgress(const QString &caption, int page);

    DocumentRun &document;
    ProjectSession &session;
    Host &host;
    RunParameters &run;
    PageRange range;
    bool even = true, odd = true;
    bool cancelled = false;
};

bool Export::choosePages()
{
    const int count = document.pageCount();
    range = {1, count};
    if (run.JobPages == 2) {
        range.last = run.JobLastPage == -1 ? count : qMin(run.JobLastPage, count);
        range.first = qMin(run.JobFirstPage == -1 ? 1 : run.JobFirstPage, range.last);
    } else if (run.JobPages == 1) {
        range = {run.DocCurrentPage, run.DocCurrentPage};
    }
    even = run.PrintEven != 1;
    odd = run.PrintOdd != 1;
    const bool excluded = range.first == range.last && !(range.first % 2 == 0 ? even : odd);
    if (range.first > 0 && range.last > 0 && (even || odd) && !excluded)
        return true;
    fail(QStringLiteral("Nenhuma página foi selecionada para Exportação"),
         QStringLiteral("Nenhuma pagina foi selecionada para Exportação"));
    return false;
}

// A document that was to be protected is never written without its password.
Result<PdfOptions> Export::pdfOptions(int firstPage) const
{
    const ProjectRecord &project = document.layout().project;
    const tpdfconv stored = ParsePdfOptions(project.pdfOptions);
    PdfOptions options;
    options.title = project.description;
    options.allowPrint = stored.AllowPrint;
    options.allowCopy = stored.AllowSelect;
    options.compression = stored.Compression == 0 ? 0 : stored.Compression == 1 ? 1 : 6;
    options.threads = QThread::idealThreadCount();
    QString password = run.ExportPdfPassword;
    if (password.isEmpty())
        return options;
    if (password.startsWith(u'[') && password.endsWith(u']')) {
        PagePainter painter = document.painter();
        const auto page = painter.ParsePage(firstPage - 1);
        if (!page)
            return page.error();
        const QString field = password.sliced(1).chopped(1);
        password = (*page)->captured(field);
        if (password.isEmpty())
            return Error{
                QStringLiteral("O campo %1 não informa a senha do arquivo PDF (página %2)").arg(field).arg(firstPage)};
    } else if (!std::all_of(password.begin(), password.end(), [](QChar c) {
                   return (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z');
               })) {
        return Error{QStringLiteral("A senha do arquivo PDF só pode ter letras e algarismos")};
    }
    options.encrypt = true;
    options.ownerPassword = options.userPassword = toAnsi(password);
    return options;
}

bool Export::showProgress(const QString &caption, int page)
{
    if (run.isInteractive())
        host.showProgress({.caption = caption,
                           .title = QStringLiteral("Página: %1").arg(page),
                           .minimum = range.first,
                           .maximum = range.last,
                           .position = page,
                           .cancellable = true});
    cancelled = host.cancelRequested();
    return !cancelled;
}

RunResult Export::writePdf(const QString &path, PageRange part)
{
    const ProjectRecord &project = document.layout().project;
    std::vector<SheetView> sheets;
    for (const PageLayout &layout : document.layout().pages) {
        const QSize tenths = sheetTenths(project, layout.page);
        SheetView sheet;
        sheet.sheet.widthTenths = tenths.width();
        sheet.sheet.heightTenths = tenths.height();
        sheet.sheet.dpiX = sheet.sheet.dpiY = project.resolution > 0 ? project.resolution : 600;
        sheet.view.dpiX = sheet.view.dpiY = sheet.sheet.dpiX;
        sheet.view.runStart = document.runStart;
        sheets.push_back(sheet);
    }
    const std::vector<int> pages = chosenPages(part.first, part.last, even, odd);
    JobRecord job;
    job.JobKind = 1;
    job.JobExportType = PdfExport;
    job.JobTarget = QFileInfo(path).fileName();
    PageOutput output(document, host);
    output.progress = [&](std::span<const int> finished) {
        return finished.empty() ||
               showProgress(QStringLiteral("Gerando Arquivo %1").arg(upper(job.JobTarget)), finished.back() + 1);
    };
    const auto options = pdfOptions(part.first);
    const Result<> written =
        options ? writePdfFile(path, output.source(pages, sheets), *options) : Result<>(options.error());
    job.JobPagesDone = output.pagesDone();
    WriteJobStatistics(run, project.description, job, cancelled);
    const RunResult drawn = output.report();
    logEnd(run);
    if (written)
        return drawn;
    if (written.error().silent)
        return RunResult::Incomplete;
    return fail(QStringLiteral("Erro na exportação do Arquivo PDF: %1").arg(written.error().text),
                QStringLiteral("Erro na exportacao do Arquivo PDF: %1").arg(written.error().text));
}

// The blocks of the pages as they stand in the data file, so that the export is a data file itself.
RunResult Export::writeDataExport(const QString &path, PageRange part)
{
    JobRecord job;
    job.JobKind = 1;
    job.JobTarget = QFileInfo(path).fileName();
    const bool isWhole = document.pageCount() > 1 && part == PageRange{1, document.pageCount()} && even && odd;
    const Result<> written = replaceFile(path, [&](QIODevice &target) -> Result<> {
        QFile source(document.dataFile());
        if (!source.open(QIODevice::ReadOnly))
            return Error{source.errorString()};
        const auto copy = [&](qint64 length) -> Result<> {
            while (length > 0) {
                const QByteArray block = source.read(qMin<qint64>(length, 1 << 20));
                if (block.isEmpty() || target.write(block) != block.size())
                    return Error{block.isEmpty() ? source.errorString() : target.errorString()};
                length -= block.size();
            }
            return {};
        };
        if (isWhole) {
            job.JobPagesDone = document.pageCount();
            return copy(source.size());
        }
        for (const int page : chosenPages(part.first, part.last, even, odd)) {
            if (!showProgress(QStringLiteral("Exportando Arquivo de Dados %1").arg(job.JobTarget), page + 1))
                return Error::givenUp();
            ++job.JobPagesDone;
            const TFileIndex &entry = document.index()[page];
            if (entry.Via != 1)
                continue;
            source.seek(entry.Offset);
            if (auto copied = copy(entry.Length); !copied)
                return copied;
        }
        return {};
    });
    WriteJobStatistics(run, document.layout().project.description, job, cancelled);
    if (written)
        return RunResult::Complete;
    return written.error().silent
               ? RunResult::Incomplete
               : fail(QStringLiteral("Erro na gravação do arquivo de dados: %1").arg(written.error().text),
                      QStringLiteral("Erro na gravacao do arquivo de dados: %1").arg(written.error().text));
}

RunResult Export::all()
{
    if (run.ExportType == -1)
        return fail(QStringLiteral("Tipo de exportacao nao foi informado"));
    if (run.ExportLocation.isEmpty())
        return fail(NoPlace);
    run.DocPageCount = document.pageCount();
    if (!choosePages())
        return RunResult::Incomplete;

    std::vector<PageRange> parts{range};
    if (run.JobSplitPages > 0)
        parts = splitPages(range, run.JobSplitPages, even, odd);
    // All names are checked before the first file is written.
    QStringList names;
    const QFileInfo base(run.ExportLocation);
    for (size_t part = 0; part < parts.size(); ++part) {
        QString name = run.ExportLocation;
        if (run.JobSplitPages > 0) {
            name =
                base.path() + u'/' + base.completeBaseName() + QStringLiteral("_%1").arg(part + 1, 4, 10, QChar(u'0'));
            if (!base.suffix().isEmpty())
                name += u'.' + base.suffix();
        }
        const auto checked = exportFile(run, session.workFolder(), name);
        if (!checked)
            return fail(checked.error().text);
        names += *checked;
    }

    const auto hidden = qScopeGuard([this] { host.hideProgress(); });
    RunResult result = RunResult::Complete;
    for (size_t part = 0; part < parts.size() && !cancelled; ++part)
        result = worse(result, run.ExportType == PdfExport ? writePdf(names[qsizetype(part)], parts[part])
                                                           : writeDataExport(names[qsizetype(part)], parts[part]));
    return result;
}

} // namespace

std::vector<PageRange> documentsByKey(const PageIndex &index, PageRange range)
{
    std::vector<PageRange> documents;
    QString key;
    for (int page = range.first; page <= range.last; ++page) {
        const QString own = index.key(page - 1);
        if (!documents.empty() && !key.isEmpty() && (own.isEmpty() || own == key)) {
            documents.back().last = page;
        } else {
            documents.push_back({page, page});
            key = own;
        }
    }
    return documents;
}

std::vector<PageRange> splitPages(PageRange range, int pagesEach, bool even, bool odd)
{
    std::vector<PageRange> parts;
    int count = 0;
    for (const int page : chosenPages(range.first, range.last, even, odd)) {
        if (count++ % pagesEach == 0)
            parts.push_back({page + 1, page + 1});
        parts.back().last = page + 1;
    }
    return parts;
}

Result<QString> exportFile(const RunParameters &run, const QString &workFolder, const QString &name)
{
    if (name.isEmpty())
        return Error{NoPlace};
    const QString path = withExtension(name, run.ExportType == PdfExport ? u"pdf" : u"txt");
    if (auto free = mayReplace(run, workFolder, path); !free)
        return free.error();
    return path;
}

RunResult exportDocument(DocumentRun &document, ProjectSession &session)
{
    return Export(document, session).all();
}
