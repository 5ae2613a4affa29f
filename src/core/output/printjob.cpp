#include "output/printjob.h"

#include "blankforms.h"
#include "jobqueue.h"
#include "overlayjob.h"
#include "platform/log.h"
#include "platform/stop.h"
#include "platform/text.h"
#include "store/patientprinting.h"
#include "store/runlog.h"

#include <QFileInfo>
#include <QScopeGuard>

namespace {

// Pages in a row that one job can hold.
struct Part
{
    PrinterMode mode;
    std::vector<int> pages;
};

// The filter that print services put in front of a printer takes a document apart in a time that grows with the square
// of its pages: 100,000 in one job would keep the first sheet waiting for a quarter of an hour. The number is even, so
// that sheets with two sides stay whole. Sets of copies need all their pages in one job.
constexpr size_t LongestJob = 10000;

std::vector<Part> partsOf(const std::vector<int> &pages, const PageIndex &index, const ProjectLayout &project,
                          const PrintSettings &settings, bool asOne)
{
    std::vector<Part> parts;
    PrinterMode mode = settings.mode;
    int printed = 0;
    for (const int page : pages) {
        const TFileIndex &entry = index[page];
        const PageRecord &layout = project.pages[entry.Page].page;
        if (settings.masks) {
            mode.tray = settings.mode.tray; // those of the copies hold forms that are finished
        } else if (!settings.trays.Interleave) {
            mode.tray = settings.trayOf(layout.code, entry.Via);
        } else if (printed > 0 && printed % settings.trays.Every == 0) {
            mode.tray = mode.tray == settings.trays.Bin ? settings.trays.AuxBin : settings.trays.Bin;
        }
        mode.paper = layout.x.paperSize;
        ++printed;
        const bool isFull = !parts.empty() && mode.copies == 1 && parts.back().pages.size() == LongestJob;
        if (parts.empty() || (!asOne && (isFull || !(parts.back().mode == mode))))
            parts.push_back({mode, {}});
        parts.back().pages.push_back(page);
    }
    return parts;
}

// The same page on the whole sheet: what the printer can't reach is taken off every position and comes back once, as
// the origin of the sheet.
std::vector<SheetView> sheetsFor(const DocumentRun &document, const PrintSettings &settings, bool intoFile)
{
    std::vector<SheetView> sheets;
    for (const PageLayout &layout : document.layout().pages) {
        const PageGeometry &x = layout.page.x;
        PrinterMode mode = settings.mode;
        mode.paper = x.paperSize;
        mode.landscape = x.orientation == 2 || x.orientation == 4;
        const PrinterGeometry geometry = printerGeometry(settings.printer, mode);
        SheetView sheet;
        sheet.sheet = geometry.sheet;
        // A printer takes all sheets upright, so that one job, and one sheet with two sides, carries both orientations.
        sheet.sheet.turned = mode.landscape && !intoFile;
        sheet.view.dpiX = geometry.sheet.dpiX;
        sheet.view.dpiY = geometry.sheet.dpiY;
        sheet.view.margins = geometry.printable.topLeft();
        sheet.view.offset = settings.offset;
        sheet.view.toPrinter = true;
        sheet.view.upsideDown = x.orientation > 2;
        sheet.view.runStart = document.runStart;
        // A printer that keeps no overlays prints pages whole.
        sheet.view.pass = settings.masks          ? PageView::OnlyFixed
                          : settings.objects == 1 ? PageView::OnlyData
                                                  : PageView::Everything;
        sheets.push_back(sheet);
    }
    return sheets;
}

// Settles how the document is printed, and on what. Nothing when that fails, which has been reported.
std::optional<PrintSettings> openPrinter(DocumentRun &document, ProjectSession &session, TPrinter &printer,
                                         PrintSystem &system, const AskPrintSettings &ask)
{
    Host &host = session.host;
    RunParameters &run = host.run;
    const auto step = [&host](const char16_t *text, const char16_t *creationText = u"") {
        logStep(host.steps, text, creationText);
    };
    const auto failed = [&host](const QString &text, const QString &logText) {
        host.report(MessageKind::Error, text, logText);
        return std::nullopt;
    };

    step(u"P14 INICIO VALIDA DRIVERS", u"P14  - INICIO VALIDAÇÃO DE DRIVERS - OK");
    step(u"P14 FIM VALIDA DRIVERS OK", u"P14  - FIM VALIDAÇÃO DE DRIVERS - OK");
    step(u"P15 INICIO MONTAR DADOS TELA PRINTER", u"P15  - INICIO DA MONTAGEM DOS PARÂMETROS DE IMPRESSÃO - OK");
    host.job.DocPageCount = document.pageCount();
    auto settings =
        ask ? ask(host, document.layout(), system) : confirmedPrintSettings(host, document.layout().project, system);
    if (!settings) {
        step(u"P15A DADOS PRINTER ERRO", u"P15A - DADOS PRINTER - ERRO");
        logEnd(host.steps);
        return settings;
    }
    step(u"P15A DADOS PRINTER OK", u"P15A - FIM DA MONTAGEM DOS PARÂMETROS DE IMPRESSÃO - OK");
    for (const char16_t *text : {u"P15B", u"P15C", u"P15D"})
        step(text);

    if (!printer.SetPrinter(settings->printer.name, settings->mode)) {
        step(u"P15E ERRO", u"P15E - ERRO DE CAPTURA DA IMPRESSORA - ERRO");
        return failed(QStringLiteral("Não foi possível alocar a Impressora Selecionada"),
                      QStringLiteral("Nao foi possivel alocar a Impressora Selecionada"));
    }
    step(u"P15E OK", u"P15E - INICIO CAPTURA DA IMPRESSORA - OK");
    step(u"P15F OK", u"P15F - ABERTURA DA IMPRESSORA - OK");
    step(u"P15G OK", u"P15G - ALOCAÇÃO DA IMPRESSORA - OK");
    if (settings->printFile.isEmpty()) {
        step(u"P15H NOT VWFILE OK", u"P15H - SET PRINTER OUTPUT - OK");
    } else if (auto free = mayReplace(host, session.workFolder(), settings->printFile); free) {
        step(u"P15H VWFILE OK", u"P15H - SET FILE PRINTER OUTPUT - OK");
    } else {
        step(u"P15H VWFILE ERROR", u"P15H - SET FILE PRINTER OUTPUT - ERRO");
        failed(QStringLiteral("Erro de Abertura do Arquivo de Saida de Impressão: ") + free.error().text,
               QStringLiteral("Erro de Abertura do Arquivo de Saida de Impressao"));
        if (!run.isInteractive()) // a line of the log has no room for both
            WriteErrorLog(run.ProjectFile, free.error().text);
        return std::nullopt;
    }
    step(u"P15I OK", u"P15I - SET TECHNOLOGY PRINTER - OK");
    return settings;
}

// A printer cuts what it can't print without saying so. Who sees the question can still choose otherwise; an unattended
// run goes on.
bool acceptsCuts(Host &host, const QString &question, const QString &logText)
{
    if (host.run.isInteractive())
        return host.ask({.text = question + QStringLiteral(" Confirma impressão?")}) == Answer::Yes;
    host.report(MessageKind::Warning, {}, logText);
    return true;
}

// What a test finds of the layout pages that are printed, each answer once.
QStringList amongPrinted(const std::vector<int> &pages, const PageIndex &index, const ProjectLayout &project,
                         const std::function<QString(const PageLayout &)> &find)
{
    std::vector<bool> isUsed(project.pages.size());
    for (const int page : pages)
        isUsed[size_t(index[page].Page)] = true;
    QStringList found;
    for (size_t i = 0; i < isUsed.size(); ++i)
        if (const QString text = isUsed[i] ? find(project.pages[i]) : QString(); !text.isEmpty())
            found += text;
    found.removeDuplicates();
    return found;
}

bool acceptsPapers(Host &host, const std::vector<int> &pages, const PageIndex &index, const ProjectLayout &project,
                   const PrintSettings &settings)
{
    const QStringList missing = amongPrinted(pages, index, project, [&settings](const PageLayout &layout) {
        PrinterMode mode = settings.mode;
        mode.paper = layout.page.x.paperSize;
        return missingPaper(settings.printer, mode);
    });
    const QString &printer = settings.printer.name, papers = missing.join(QStringLiteral(", "));
    return missing.isEmpty() ||
           acceptsCuts(host,
                       QStringLiteral("A impressora %1 não tem o papel %2. As páginas podem sair cortadas.")
                           .arg(printer, papers),
                       QStringLiteral("Papel %1 nao existe na impressora %2: as paginas podem sair cortadas")
                           .arg(papers, printer));
}

bool acceptsEdges(Host &host, const std::vector<int> &pages, const PageIndex &index, const ProjectLayout &project,
                  const PrintSettings &settings)
{
    const QStringList cut = amongPrinted(pages, index, project, [&settings](const PageLayout &layout) {
        return isCutInOverlays(layout, settings) ? layout.page.description.trimmed() : QString();
    });
    const QString names = cut.join(QStringLiteral(", "));
    return cut.isEmpty() ||
           acceptsCuts(host,
                       QStringLiteral("PCL5 Overlay não imprime os 6 mm junto às bordas esquerda e direita do papel. "
                                      "O que está ali será cortado nestas páginas: %1.")
                           .arg(names),
                       QStringLiteral("PCL5 Overlay corta 6 mm das bordas laterais: ") + names);
}

// Whoever sees the dialog has chosen among the trays that there are.
void tellMissingTrays(Host &host, const PrintSettings &settings)
{
    if (settings.missingTrays.isEmpty() || host.run.isInteractive())
        return;
    QStringList missing, known;
    for (const int code : settings.missingTrays)
        missing += QString::number(code);
    for (const TrayDescription &tray : settings.printer.trays)
        known += QStringLiteral("%1 (%2)").arg(tray.code).arg(tray.name);
    const QString separator = QStringLiteral(", ");
    if (settings.printer.isRaw)
        return host.report(MessageKind::Warning, {},
                           QStringLiteral("Bandeja %1 sem efeito: na fila sem driver %2, so PCL5 Overlay a escolhe")
                               .arg(missing.join(separator), settings.printer.name));
    host.report(MessageKind::Warning, {},
                QStringLiteral("Bandeja %1 nao existe na impressora %2; ha %3")
                    .arg(missing.join(separator), settings.printer.name,
                         known.isEmpty() ? QStringLiteral("uma so") : known.join(separator)));
}

Result<> beginJob(TPrinter &printer)
{
    auto begun = printer.BeginDoc();
    if (begun && printer.JobStatus == QLatin1String("erro"))
        return printer.refusal;
    return begun;
}

// The data file while it is printed. Once it has changed, its pages can't be read any more.
class PrintedData
{
public:
    explicit PrintedData(std::shared_ptr<const SourceFile> read)
        : file(std::move(read)), content(checksum()), lost(file && file->hasChanged()) // before it was looked at
    {
    }
    // More data stand behind the old ones, so that all can be printed later.
    bool hasGrown() { return file && file->hasChanged() && !isLost(); }
    // Others stand in their place: nobody can print the old ones again.
    bool isLost() { return lost = lost || (file && file->hasChanged() && checksum() != content); }

private:
    quint32 checksum() const { return file ? file->checksum() : 0; }
    const std::shared_ptr<const SourceFile> file;
    const quint32 content;
    bool lost;
};

// For whoever prints the rest: the number of its first page among all.
PrinterTurn::Leaving whatCameOut(const std::vector<int> &pages, size_t count, int job = 0)
{
    const int next = count < pages.size() ? pages[count] + 1 : pages.back() + 2;
    return {job, QStringLiteral("Impressas as paginas %1 a %2").arg(pages.front() + 1).arg(pages[count - 1] + 1),
            QStringLiteral("Para imprimir o resto: -I%1").arg(next)};
}

// A printer that was stopped in the middle of a job has perhaps printed some of it.
void tellWhatCameOut(const Host &host, const std::vector<int> &pages, int count, bool wasStopped, PrintedData &data)
{
    if (count <= 0 || (size_t(count) >= pages.size() && !data.hasGrown()))
        return;
    const auto [job, printed, rest] = whatCameOut(pages, size_t(count));
    WriteErrorLog(
        host.run.ProjectFile,
        printed + QStringLiteral(". ") +
            (data.isLost() ? QStringLiteral("Os dados das outras foram substituidos") : rest) +
            (wasStopped ? QStringLiteral(". Confira a ultima folha: ela pode ser de uma pagina seguinte") : QString()));
}

// A print service that broke down can't say what became of them.
void tellDoubtful(const Host &host, const std::vector<int> &pages, int from, int end, bool isRepeatable)
{
    const int first = pages[size_t(from)] + 1;
    WriteErrorLog(host.run.ProjectFile,
                  QStringLiteral("Confira as folhas: as paginas %1 a %2 talvez faltem, ou estao retidas na fila")
                          .arg(first)
                          .arg(pages[size_t(end) - 1] + 1) +
                      (isRepeatable ? QStringLiteral(". Para imprimir a partir delas: -I%1").arg(first) : QString()));
}

// The same for whoever has cancelled in a window, or saw it fail.
void tellOperator(Host &host, const std::vector<int> &pages, int count, bool wasStopped, bool wasCancelled)
{
    if (!host.run.isInteractive() || stopRequested() || (count == 0 && !wasCancelled))
        return;
    host.hideProgress();
    const QString end = wasCancelled ? QStringLiteral("Impressão cancelada.") : QStringLiteral("A impressão parou.");
    QString told = end + QStringLiteral(" Nada foi impresso.");
    if (count > 0 && size_t(count) < pages.size())
        told = end + QStringLiteral(" Foram impressas as páginas %1 a %2; o resto começa na página %3.")
                         .arg(pages.front() + 1)
                         .arg(pages[size_t(count) - 1] + 1)
                         .arg(pages[size_t(count)] + 1);
    else if (count > 0)
        told = QStringLiteral("Todas as páginas já tinham sido impressas.");
    if (count > 0 && wasStopped)
        told += QStringLiteral("\n\nConfira a última folha: ela pode ser de uma página seguinte.");
    host.report(MessageKind::Information, told);
}

void logPages(const RunSteps &steps, PageOutput &output, std::span<const int> pages)
{
    if (steps.StepLogLevel < 0)
        return;
    QStringList texts, creationTexts;
    for (const int page : pages) {
        const QString number = QString::number(page + 1);
        const bool isMissing = output.isMissing(page);
        texts +=
            {QStringLiteral("P15I INICIANDO PAGINA %1 OK").arg(number),
             QStringLiteral("P15J DESENHANDO PAGINA INT %1 ").arg(number) + QLatin1String(isMissing ? "ERROR" : "OK"),
             QStringLiteral("P15J DESENHANDO PAGINA %1 OK").arg(number)};
        const QString drawn = QStringLiteral("P15J - DESENHANDO PAGINA %1 - ").arg(number);
        creationTexts += {QStringLiteral("P15I - INICIANDO PAGINA %1 - OK").arg(number),
                          drawn + QLatin1String(isMissing ? "ERRO" : "OK"), drawn + QLatin1String("OK")};
    }
    WriteRunLog(steps.StepLogLevel, texts, steps.JobNumber, creationTexts);
}

PdfSource errorPage(const QStringList &lines)
{
    PdfSource source;
    source.sheet = [](int page, PdfPage &) { return page == 0; };
    source.draw = [lines](int, Canvas &canvas) -> Result<> {
        drawReason(lines, {}, canvas);
        return {};
    };
    return source;
}

} // namespace

RunResult printDocument(DocumentRun &document, ProjectSession &session, PrintSystem &on, const AskPrintSettings &ask,
                        PrintAccount *account)
{
    Host &host = session.host;
    RunParameters &run = host.run;
    const ProjectRecord &project = document.layout().project;
    const auto givenUp = [&host] { return host.cancelRequested(); };
    PatientPrintSystem system(on, givenUp);
    PrinterTurn turn(system); // outlives the printer, which cancels its open job
    const auto failed = [&host, &turn](const QString &why) {
        turn.end();
        host.hideProgress();
        host.report(MessageKind::Error, QStringLiteral("Erro de Impressão: ") + why,
                    QStringLiteral("Erro de Impressao: ") + why);
        return RunResult::Incomplete;
    };
    TPrinter printer(system);
    const auto settings = openPrinter(document, session, printer, system, ask);
    if (!settings)
        return RunResult::Incomplete;

    const PageIndex forms = blankForms(document.layout(), *settings);
    const PageIndex &index = settings->masks ? forms : document.index();
    const std::vector<int> pages =
        settings->masks ? chosenPages(1, forms.count(), true, true)
                        : chosenPages(settings->firstPage, settings->lastPage, settings->even, settings->odd);
    const bool asOne = settings->printer.isPdf || !settings->printFile.isEmpty();
    if (asOne && run.OnlyOnPaper)
        return failed(QStringLiteral("o comando em um arquivo de dados só imprime outros dados em papel"));
    if (!asOne && !acceptsPapers(host, pages, index, document.layout(), *settings)) {
        logEnd(host.steps);
        return RunResult::Incomplete;
    }
    const bool hasOverlays = printsOverlays(*settings, document.layout());
    if (!asOne && !(hasOverlays && settings->printer.isRaw))
        tellMissingTrays(host, *settings);
    if (hasOverlays && !acceptsEdges(host, pages, index, document.layout(), *settings)) {
        logEnd(host.steps);
        return RunResult::Incomplete;
    }
    if (!hasOverlays && !asOne && settings->printer.isRaw && !settings->masks && !run.isInteractive())
        host.report(MessageKind::Warning, {},
                    QStringLiteral("Fila sem driver recebe PDF; se for PCL, use PCL5 Overlay"));
    const std::vector<SheetView> sheets = sheetsFor(document, *settings, asOne);

    JobRecord job;
    job.JobTarget =
        settings->printFile.isEmpty() ? upper(settings->printer.name) : QFileInfo(settings->printFile).fileName();
    printer.HoldJobs = true;
    printer.Title = host.job.PrintJobTitle.isEmpty() ? project.description
                                                     : host.job.PrintJobTitle + u'/' + project.description.trimmed();
    const auto hidden = qScopeGuard([&host] { host.hideProgress(); });
    PageOutput output(document, index, host);
    PrintedData data(asOne || settings->masks ? nullptr : document.source());
    JobQueue jobs(printer, job, account);
    const auto letGo = [&]() -> Result<> {
        if (data.hasGrown())
            return Error{QStringLiteral("O Arquivo de Dados foi alterado durante a execução")};
        std::vector<PrinterTurn::Leaving> leaving;
        if (!settings->masks && !account)
            for (const auto &[number, end] : jobs.leaving())
                leaving.push_back(whatCameOut(pages, end, system.numberOf(number)));
        const auto source = document.source();
        const bool isThere = source && source->isAt(document.givenFile()) && !source->hasChanged();
        turn.note(run.ProjectFile, isThere ? document.givenFile() : QString(), leaving);
        return jobs.letGo();
    };
    system.makeRoom = letGo;
    Progress shown{.caption = settings->masks ? QStringLiteral("Imprimindo Mascaras ...")
                                              : QStringLiteral("Imprimindo Arquivo de Dados ..."),
                   .title = QStringLiteral("Aguardando a impressora ..."),
                   .minimum = pages.front() + 1,
                   .maximum = pages.back() + 1,
                   .position = pages.front() + 1,
                   .cancellable = true};
    const auto showPage = [&](int page) {
        const TFileIndex &entry = index[page];
        const QString name = document.layout().pages[entry.Page].page.description;
        shown.title = settings->masks ? QStringLiteral("Página: %1 Via %2").arg(name).arg(entry.Via, 2, 10, QChar(u'0'))
                                      : QStringLiteral("Página: %1").arg(page + 1);
        shown.position = page + 1;
        host.showProgress(shown);
    };
    if (run.isInteractive())
        system.wait.show = [&](const QString &reason) {
            Progress waiting = shown;
            if (!reason.isEmpty())
                waiting.title = QStringLiteral("Aguardando: ") + reason;
            host.showProgress(waiting);
        };
    bool cancelled = false;
    const auto progress = [&](std::span<const int> finished) {
        job.JobPagesDone += int(finished.size());
        logPages(host.steps, output, finished);
        if (run.isInteractive() && !finished.empty())
            showPage(finished.back());
        cancelled = host.cancelRequested();
        return !cancelled;
    };

    logStep(host.steps, u"P15J INICIO PAGINAS", u"P15J - INICIO IMPRESSÃO DAS PAGINAS - OK");
    RunResult result = RunResult::Complete;
    std::vector<int> takenBack;
    Result<> ready;
    if (!asOne) {
        if (run.isInteractive())
            host.showProgress(shown);
        ready = turn.take(settings->printer.name, givenUp);
        printer.Run = turn.run();
    }
    std::vector<Part> parts = partsOf(pages, index, document.layout(), *settings, asOne && !hasOverlays);
    std::vector<OverlayPage> overlaid;
    if (hasOverlays) { // trays and copies are part of the job itself
        for (const Part &part : parts)
            for (const int page : part.pages)
                overlaid.push_back({page, part.mode});
        PrinterMode mode = settings->mode;
        mode.copies = 1;
        parts = {{mode, pages}};
    }
    for (const Part &part : parts) {
        if (auto chosen = printer.SetPrinter(settings->printer.name, part.mode); !chosen)
            return failed(chosen.error().text);
        printer.OutputFileName = settings->printFile;
        Result<> printed = ready ? beginJob(printer) : ready;
        if (printed && hasOverlays)
            printed = printer.PrintRaw([&](const QString &path) {
                return writeOverlayJob(path, overlaid, document, output, *settings, host, progress);
            });
        else if (printed)
            printed = printer.PrintPages(output.source(part.pages, sheets, progress));
        if (printer.Printing) {
            const auto ended = printer.EndDoc();
            if (printed)
                printed = ended;
        }
        if (printed) {
            jobs.add(printer.JobStatus.toInt(), part.pages);
            if (&part == &parts.back())
                printed = letGo();
        }
        if (!printed) {
            cancelled = printed.error().silent;
            if (!cancelled && data.isLost())
                (void)letGo(); // what was made before
            printer.CancelJobs();
            if (cancelled && !account) // what was noted as printed is printed
                takenBack = turn.takeBack();
            result = cancelled ? RunResult::Incomplete : failed(printed.error().text);
            break;
        }
    }
    const int gone = jobs.pagesGone(takenBack);
    std::ranges::copy(system.lostJobs(turn.run()), std::back_inserter(takenBack));
    job.JobPagesDone = jobs.pagesGone(takenBack);
    turn.end();
    host.job.HasOutput = !settings->masks && job.JobPagesDone > 0;
    if (gone > job.JobPagesDone && !settings->masks)
        tellDoubtful(host, pages, job.JobPagesDone, gone, !account && !data.isLost());
    else if (!settings->masks && !account)
        tellWhatCameOut(host, pages, job.JobPagesDone, !takenBack.empty(), data);
    const bool isWhole = result == RunResult::Complete;
    if (!settings->masks && !account && !isWhole && !data.isLost())
        tellOperator(host, pages, job.JobPagesDone, !takenBack.empty(), cancelled);
    if (!settings->masks && (isWhole || cancelled || job.JobPagesDone > 0)) // else there is nothing to account for
        WriteJobStatistics(host, project.description, job, !isWhole);
    result = worse(result, output.report());
    logEnd(host.steps);
    return result;
}

Result<> printPages(const PdfSource &pages, const QString &title, const PrinterDescription &chosen, const QString &file,
                    PrintSystem &on, const std::function<bool()> &givenUp)
{
    PatientPrintSystem system(on, givenUp);
    PrinterTurn turn(system); // outlives the printer, which cancels its open job
    TPrinter printer(system);
    if (!chosen.isPdf && file.isEmpty())
        if (auto taken = turn.take(chosen.name, givenUp); !taken)
            return taken;
    printer.OutputFileName = file;
    printer.Run = turn.run();
    printer.Title = title;
    if (auto ready = printer.SetPrinter(chosen.name, defaultMode(chosen)); !ready)
        return ready;
    if (auto begun = beginJob(printer); !begun)
        return begun;
    const auto printed = printer.PrintPages(pages);
    const auto ended = printer.EndDoc();
    return printed ? ended : printed;
}

Result<> WriteErrorPdf(const QString &path, const QStringList &reason)
{
    PdfOptions options;
    options.title = QStringLiteral("Erro");
    return writePdfFile(path, errorPage(reason), options);
}

void PrintErrorPage(ProjectSession &session, const QStringList &reason, PrintSystem &system)
{
    const RunParameters &run = session.host.run;
    const std::vector<PrinterDescription> printers = system.printers();
    const PrinterDescription *chosen =
        chosenPrinter(printers, run.PrinterName, session.content().project.printerDriver);
    if (!chosen)
        return;
    const QString file = printFileFor(*chosen, run);
    if (file.isEmpty() || mayReplace(session.host, session.workFolder(), file))
        (void)printPages(errorPage(reason), QFileInfo(run.ProjectFile).fileName(), *chosen, file, system,
                         stopRequested);
}
