#include "exporting.h"
#include "imageexport.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "store/projectvalues.h"
#include "store/runlog.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>
#include <QThread>

#include <algorithm>
#include <thread>

static const QString NoPlace = QStringLiteral("Arquivo de exportacao invalido/nao informado");

Export::Export(DocumentRun &document, ProjectSession &session, const ExportTarget &target,
               const QString &attachmentName)
    : document(document), session(session), host(session.host), run(host.run), target(target),
      attachmentName(attachmentName), output(document, host)
{
}

RunResult Export::fail(const QString &text, const QString &logText) const
{
    host.report(MessageKind::Error, text, logText);
    return RunResult::Incomplete;
}

RunResult Export::failedToWrite(const QString &why) const
{
    const QString kind = QString::fromUtf16(rowOf(run.ExportType).kind.failed);
    return fail(kind + why, QString(kind).replace(QStringLiteral("ção"), QStringLiteral("cao")) + why);
}

bool Export::choosePages()
{
    const int count = document.pageCount();
    range = {1, count};
    if (host.job.JobPages == 2) {
        range.last = host.job.JobLastPage == -1 ? count : qMin(host.job.JobLastPage, count);
        range.first = host.job.JobFirstPage == -1 ? 1 : host.job.JobFirstPage;
    } else if (host.job.JobPages == 1) {
        range = {host.job.DocCurrentPage, host.job.DocCurrentPage};
    }
    even = run.PrintEven.value_or(true);
    odd = run.PrintOdd.value_or(true);
    const bool excluded = range.first == range.last && !(range.first % 2 == 0 ? even : odd);
    if (range.first > 0 && range.last > 0 && (even || odd) && !excluded) {
        if (range.first <= range.last)
            return true;
        // Another page in place of those that were asked for might go to somebody who has it already.
        fail(QStringLiteral("Intervalo de páginas incorreto: o documento tem %1").arg(count),
             QStringLiteral("Intervalo de paginas incorreto: o documento tem %1").arg(count));
        return false;
    }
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
            return Error{QStringLiteral("Página %1 sem senha no campo %2").arg(firstPage).arg(field)};
    } else if (!std::all_of(password.begin(), password.end(), [](QChar c) {
                   return (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z') ||
                          c == u'[' || c == u']';
               })) {
        return Error{QStringLiteral("A senha só pode ter letras sem acento e algarismos")};
    }
    options.encrypt = true;
    options.ownerPassword = options.userPassword = password.toUtf8().left(127); // more is not read
    return options;
}

// Who opens a file with his own password would read what belongs to somebody else. Pages without one go with those
// before them.
Result<> Export::hasOnePassword(const std::vector<int> &pages) const
{
    const QString field = fieldReference(run.ExportPdfPassword);
    if (field.isEmpty())
        return {};
    PagePainter painter = document.painter();
    QString first;
    for (const int page : pages) {
        const auto data = painter.ParsePage(page);
        if (!data)
            continue; // which is told when it is drawn
        const QString password = (*data)->captured(field);
        if (first.isEmpty())
            first = password;
        else if (!password.isEmpty() && password != first)
            return Error{QStringLiteral("as páginas %1 a %2, de um só arquivo, têm senhas diferentes no campo %3")
                             .arg(pages.front() + 1)
                             .arg(pages.back() + 1)
                             .arg(field)};
    }
    return {};
}

QString Export::progressCaption(const QString &file) const
{
    if (isBatch)
        return std::holds_alternative<MailCommand>(target) ? QStringLiteral("Gerando Documentos e enviando por e-mail.")
                                                           : QStringLiteral("Gerando Documentos para exportação.");
    return QString::fromUtf16(rowOf(run.ExportType).kind.writing) +
           (run.ExportType == ExportFormat::Pdf ? upper(file) : file);
}

bool Export::showProgress(const QString &file, int page)
{
    if (run.isInteractive())
        host.showProgress({.caption = progressCaption(file),
                           .title = QStringLiteral("Página: %1").arg(page),
                           .minimum = range.first,
                           .maximum = range.last,
                           .position = page,
                           .cancellable = true});
    cancelled = host.cancelRequested();
    return !cancelled;
}

std::vector<SheetView> Export::sheetsOf() const
{
    const ProjectRecord &project = document.layout().project;
    std::vector<SheetView> sheets;
    for (const PageLayout &layout : document.layout().pages) {
        const QSize tenths = sheetTenths(project, layout.page);
        SheetView sheet;
        sheet.sheet.widthTenths = tenths.width();
        sheet.sheet.heightTenths = tenths.height();
        sheet.sheet.dpiX = sheet.sheet.dpiY = project.measureDpi();
        sheet.view.dpiX = sheet.view.dpiY = sheet.sheet.dpiX;
        sheet.view.runStart = document.runStart;
        sheets.push_back(sheet);
    }
    return sheets;
}

Result<> Export::writePdf(OutputFile &file, int threads, const PageOutput::Progress &progress)
{
    auto options = pdfOptions(file.range.first);
    const std::vector<int> pages = pagesOf(file.range);
    const auto owned = options && host.job.JobSplitPages > 0 ? hasOnePassword(pages) : Result<>();
    file.lacksPassword = !options || !owned;
    if (file.lacksPassword)
        return options ? owned.error() : options.error();
    options->threads = qMin(threads, int(pages.size())); // a thread costs more than a page
    return writePdfFile(file.path, output.source(pages, sheets, progress), *options);
}

// The blocks of the pages as they stand in the data file, so that the export is a data file itself.
Result<> Export::WriteDataExport(const OutputFile &file, const PageOutput::Progress &progress) const
{
    const std::vector<int> pages = pagesOf(file.range);
    const bool isWhole = isWholeDocument(pages);
    return replaceFile(file.path, [&](QIODevice &target) -> Result<> {
        const SourceFile &source = *document.index().data;
        QByteArray block(1 << 20, Qt::Uninitialized);
        const auto copy = [&](qint64 from, qint64 length) -> Result<> {
            for (const qint64 end = from + length; from < end;) {
                const qint64 got = source.read(from, block.data(), qMin<qint64>(end - from, block.size()));
                if (got <= 0 || source.hasChanged())
                    return Error{QStringLiteral("Erro de leitura do Arquivo de Dados")};
                if (target.write(block.constData(), got) != got)
                    return Error{target.errorString()};
                from += got;
            }
            return {};
        };
        if (isWhole) { // with what stands between the pages
            size_t told = 0;
            for (qint64 from = 0; from < source.size(); from += block.size()) {
                const qint64 end = qMin(source.size(), from + block.size());
                if (auto copied = copy(from, end - from); !copied)
                    return copied;
                size_t now = told;
                while (now < pages.size() && (end == source.size() || document.index()[int(now)].Offset < end))
                    ++now;
                if (!progress(std::span(pages).subspan(std::exchange(told, now), now - told)))
                    return Error::givenUp();
            }
            return {};
        }
        const TFileIndex *last = nullptr;
        for (const int &page : pages) {
            if (!progress({&page, 1}))
                return Error::givenUp();
            const TFileIndex &entry = document.index()[page];
            // The copies of a page share its data.
            if (last && entry.Offset == last->Offset && entry.Length == last->Length)
                continue;
            last = &entry;
            if (auto copied = copy(entry.Offset, entry.Length); !copied)
                return copied;
        }
        return {};
    });
}

// One file, on any thread. Only the program's own one may speak to the host.
void Export::write(OutputFile &file, int threads, bool isMainThread)
{
    JobRecord job;
    job.JobKind = 1;
    job.JobExportType = int(isArchive() ? ExportFormat::Qdx : run.ExportType);
    job.JobTarget = QFileInfo(file.path).fileName();
    const auto progress = [&](std::span<const int> finished) {
        job.JobPagesDone += int(finished.size());
        if (isMainThread && finished.empty()) // a long work on the whole
            cancelled = cancelled || host.cancelRequested();
        return isMainThread && !finished.empty() ? showProgress(job.JobTarget, finished.back() + 1) : !cancelled;
    };
    switch (run.ExportType) {
    case ExportFormat::Pdf:
        file.written = writePdf(file, threads, progress);
        break;
    case ExportFormat::Qdx:
    case ExportFormat::QdxData:
        file.written = WriteQdxDocument(file, progress);
        if (file.written)
            output.copied(pagesOf(file.range), CopiedAs::Pages);
        break;
    case ExportFormat::None:
    case ExportFormat::Data:
        file.written = WriteDataExport(file, progress);
        if (file.written)
            output.copied(pagesOf(file.range), CopiedAs::Data);
        break;
    case ExportFormat::Bmp:
    case ExportFormat::Gif:
        Q_UNREACHABLE(); // pictures have a road of their own
    }
    if (!file.written && !cancelled) // nothing came of it that could be accounted for
        return;
    if (!file.written)
        job.JobPagesDone = 0;
    const QMutexLocker lock(&statistics);
    WriteJobStatistics(host, document.layout().project.description, job, !file.written);
}

Result<> Export::prepare()
{
    if (run.ExportType == ExportFormat::Pdf)
        sheets = sheetsOf();
    if (!isArchive())
        return {};
    auto project = projectEntries();
    if (!project)
        return project.error();
    entries = std::move(*project);
    return {};
}

// Many small files are written side by side, a large PDF by all threads. What went wrong is told in order.
RunResult Export::writeAll(std::vector<OutputFile> files)
{
    if (auto ready = prepare(); !ready)
        return failedToWrite(ready.error().text);
    const size_t threads = size_t(qMax(1, QThread::idealThreadCount())), most = 8 * threads;
    RunResult result = RunResult::Complete;
    // What one file can't be written for, such as a full disk, the next ones can't either.
    std::atomic<bool> failed = false;
    bool isTold = false, isShown = false;
    for (size_t start = 0; start < files.size() && !cancelled && !failed; start += most) {
        const auto some = std::span(files).subspan(start, std::min(most, files.size() - start));
        const size_t writers = std::min(threads, some.size());
        std::atomic<size_t> next = 0;
        const auto writeNext = [&](bool isMainThread) {
            for (size_t i = next++; i < some.size() && !cancelled && !failed; i = next++) {
                write(some[i], int(threads / writers), isMainThread);
                failed = failed || (!some[i].written && !some[i].lacksPassword);
            }
        };
        std::vector<std::thread> helpers;
        for (size_t i = 1; i < writers; ++i)
            helpers.emplace_back(writeNext, false);
        writeNext(true);
        for (std::thread &helper : helpers)
            helper.join();
        result = worse(result, output.report());
        for (const OutputFile &file : some) {
            host.job.HasOutput = host.job.HasOutput || file.written;
            if (!file.written && !file.written.error().silent && !isTold) {
                const QString &why = file.written.error().text;
                result = RunResult::Incomplete;
                if (std::exchange(isShown, true) && run.isInteractive()) // a box for each would hold the run
                    WriteErrorLog(run.ProjectFile, why);
                else
                    failedToWrite(why);
                isTold = !file.lacksPassword;
            }
            if (run.ExportType == ExportFormat::Pdf)
                logEnd(host.steps);
        }
    }
    if (!cancelled)
        return result;
    host.hideProgress();
    if (run.isInteractivePreview())
        host.report(MessageKind::Information, QString::fromUtf16(rowOf(run.ExportType).kind.cancelled));
    return RunResult::Incomplete;
}

RunResult Export::all()
{
    if (run.ExportType == ExportFormat::None)
        return fail(QStringLiteral("Tipo de exportacao nao foi informado"));
    if (!findTarget())
        return fail(!isPicture() ? NoPlace
                    : run.ExportLocation.isEmpty()
                        ? QStringLiteral("Diretorio de exportacao invalido/nao informado")
                        : QStringLiteral("Prefixo do Arquivo de exportacao invalido/nao informado"));
    host.job.DocPageCount = document.pageCount();
    if (!choosePages())
        return RunResult::Incomplete;
    const auto hidden = qScopeGuard([this] { host.hideProgress(); });
    const bool toFiles = std::holds_alternative<std::monostate>(target) || std::holds_alternative<NamedPages>(target);
    if (!toFiles)
        return deliver();
    const RunResult result = isPicture() ? writePictures() : writeFiles();
    host.job.HasOutput = host.job.HasOutput || result != RunResult::Incomplete;
    return result;
}

RunResult Export::writePictures()
{
    const QFileInfo asked(run.ExportLocation);
    if (asked.fileName().isEmpty() || !asked.dir().exists())
        return fail(QStringLiteral("Prefixo do Arquivo de Exportacao invalido/nao informado"));
    const QString extension = exportExtension(run.ExportType);
    const auto *names = std::get_if<NamedPages>(&target);
    if (!names)
        return exportImages(document, session, picturesByNumber(pagesOf(range), run.ExportLocation, extension),
                            asked.path() + u'/' + asked.completeBaseName() + QLatin1String("_exports.log"))
            .result;
    const auto pictures = picturesByField(document, pagesOf(range), *names, asked.path(), extension);
    if (!pictures)
        return fail(pictures.error().text);
    const ExportedPictures exported =
        exportImages(document, session, *pictures,
                     QStringLiteral("%1/%2_%3_exports.log").arg(asked.path(), names->page, names->field));
    if (exported.result != RunResult::Incomplete)
        host.report(MessageKind::Information,
                    QStringLiteral("%1 Página(s) exportada(s) com sucesso!").arg(exported.files.size()));
    return exported.result;
}

RunResult Export::writeFiles()
{
    std::vector<PageRange> parts{range};
    if (host.job.JobSplitPages > 0)
        parts = splitPages(range, host.job.JobSplitPages, even, odd);
    // All names are checked before the first file is written.
    std::vector<OutputFile> files;
    const QFileInfo base(run.ExportLocation);
    for (size_t part = 0; part < parts.size(); ++part) {
        QString name = run.ExportLocation;
        if (host.job.JobSplitPages > 0) {
            name =
                base.path() + u'/' + base.completeBaseName() + QStringLiteral("_%1").arg(part + 1, 4, 10, QChar(u'0'));
            if (!base.suffix().isEmpty())
                name += u'.' + base.suffix();
        }
        auto checked = exportFile(host, session.workFolder(), name);
        if (!checked)
            return fail(checked.error().text);
        files.push_back({*checked, parts[part]});
    }
    return writeAll(std::move(files));
}

QString exportExtension(ExportFormat format)
{
    return QLatin1String(rowOf(format).extension);
}

Result<QString> exportFile(const Host &host, const QString &workFolder, const QString &name)
{
    if (name.isEmpty() || isDeliveryAddress(name))
        return Error{NoPlace};
    const QString path = withExtension(name, exportExtension(host.run.ExportType));
    if (auto free = mayReplace(host, workFolder, path); !free)
        return free.error();
    return path;
}

QString MakeFileNameSafe(const QString &text)
{
    QString safe = text;
    for (QChar &letter : safe)
        if (NotInFileNames.contains(letter))
            letter = u'_';
    return safe;
}

RunResult exportDocument(DocumentRun &document, ProjectSession &session, const ExportTarget &target,
                         const QString &attachmentName)
{
    return Export(document, session, target, attachmentName).all();
}
