#include "output/pageoutput.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/printers.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "render/renderers.h"
#include "store/takendata.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

RunResult worse(RunResult a, RunResult b)
{
    for (const RunResult result : {RunResult::Incomplete, RunResult::Faulty})
        if (a == result || b == result)
            return result;
    return RunResult::Complete;
}

RunResult resultOf(FaultKind kind)
{
    return RunResult(rowOf(kind).status);
}

bool isHeldBack(const FaultsByPage &faults)
{
    return std::ranges::any_of(faults, [](const auto &page) {
        return std::ranges::any_of(page.second, [](const PageFault &fault) { return rowOf(fault.kind).isHeldBack; });
    });
}

void drawReason(const QStringList &lines, const PdfPage &sheet, Canvas &canvas)
{
    RenderState render;
    render.RenderDpiX = render.RenderDpiY = render.MeasureDpi = canvas.dpiX();
    int top = 20, height = 20;
    for (const QString &line : lines) {
        TobLabel label;
        label.FontName = QStringLiteral("Arial");
        label.Left = int(scaleCeil(20, canvas.dpiX(), 96));
        label.Top = int(scaleCeil(top, canvas.dpiY(), 96));
        label.Width = int(scaleCeil(sheet.widthTenths, canvas.dpiX(), 254)) - 2 * label.Left;
        label.Height = int(scaleCeil(height, canvas.dpiY(), 96));
        label.WordWrap = 'S';
        label.Text = line;
        DrawLabel(render, label, canvas);
        top += 20;
        height = 70; // a reason may take some lines
    }
}

PageOutput::PageOutput(DocumentRun &run, Host &program) : PageOutput(run, run.index(), program) {}
PageOutput::PageOutput(DocumentRun &run, const PageIndex &pages, Host &program)
    : document(run), index(pages), host(program)
{
}
PageOutput::~PageOutput() = default;

// The painter that drew the nearest page: it has the data around it at hand.
std::unique_ptr<PagePainter> PageOutput::takePainter(int page)
{
    const QMutexLocker lock(&guard);
    if (idle.empty())
        return std::make_unique<PagePainter>(document.painter(index));
    const auto nearest =
        std::ranges::min_element(idle, {}, [page](const Idle &each) { return qAbs(each.page - page); });
    std::unique_ptr<PagePainter> painter = std::move(nearest->painter);
    idle.erase(nearest);
    return painter;
}

Result<> PageOutput::draw(int page, const SheetView &sheet, Canvas &canvas)
{
    std::unique_ptr<PagePainter> painter = takePainter(page);
    const auto drawn = painter->DrawPage(page, sheet.view, canvas);
    const bool isOver = !drawn && index.data && index.data->hasChanged();
    PageFault fault{FaultKind::Undrawable, {}};
    if (!drawn && !isOver) {
        // The entry in the log names the page already, perhaps with its neighbours.
        const QString place = QStringLiteral(" - página: %1").arg(page + 1);
        fault.text = QString(drawn.error().text).remove(place);
        fault.about = drawn.error().text.section(place, 0, 0);
        drawReason({QStringLiteral("Página %1").arg(page + 1), fault.text}, sheet.sheet, canvas);
    }
    const QMutexLocker lock(&guard);
    idle.push_back({page, std::move(painter)});
    if (isOver)
        return drawn.error();
    keep(page, drawn ? drawn->faults : std::vector{fault});
    return {};
}

void PageOutput::keep(int page, const std::vector<PageFault> &faults)
{
    QList<PageFault> told;
    for (const PageFault &fault : faults)
        if (!told.contains(fault)) // of several records
            told += fault;
    if (!told.isEmpty())
        found[page] = *known.insert(told);
}

void PageOutput::copied(const std::vector<int> &pages, CopiedAs as)
{
    if (!index.misread || index.misread->isEmpty())
        return;
    for (const int page : pages) {
        const TFileIndex &entry = index[page];
        if (index.misread->between(entry.Offset, entry.Offset + entry.Length).empty())
            continue;
        std::unique_ptr<PagePainter> painter = takePainter(page);
        const auto outcome = painter->misreadValues(page, as);
        const QMutexLocker lock(&guard);
        idle.push_back({page, std::move(painter)});
        if (outcome)
            keep(page, outcome->faults);
    }
}

bool PageOutput::fillsSheet(int page)
{
    const int cells = document.layout().pages[document.index()[page].Page].page.cells();
    if (cells == 1)
        return true;
    std::unique_ptr<PagePainter> painter = takePainter(page);
    const auto data = painter->ParsePage(page);
    bool all = bool(data);
    for (int record = 1; all && record <= cells; ++record)
        all = (*data)->isEmpty() || (*data)->hasRecord(record);
    const QMutexLocker lock(&guard);
    idle.push_back({page, std::move(painter)});
    return all;
}

PdfSource PageOutput::source(const std::vector<int> &pages, const std::vector<SheetView> &sheets, Progress progress)
{
    PdfSource source;
    source.parallel = true;
    source.sheet = [this, &pages, &sheets](int number, PdfPage &sheet) {
        if (size_t(number) >= pages.size())
            return false;
        sheet = sheets[index[pages[size_t(number)]].Page].sheet;
        return true;
    };
    source.draw = [this, &pages, &sheets](int number, Canvas &canvas) {
        const int page = pages[size_t(number)];
        return draw(page, sheets[index[page].Page], canvas);
    };
    source.progress = [&pages, progress = std::move(progress), told = 0](int finished) mutable {
        const auto news = std::span(pages).subspan(size_t(told), size_t(finished - told));
        told = finished;
        return progress(news);
    };
    return source;
}

bool PageOutput::isMissing(int page)
{
    const QMutexLocker lock(&guard);
    const auto faults = found.find(page);
    return faults != found.end() && std::ranges::any_of(faults->second, [](const PageFault &fault) {
               return resultOf(fault.kind) == RunResult::Incomplete;
           });
}

FaultsByPage PageOutput::faults()
{
    const QMutexLocker lock(&guard);
    return found;
}

QStringList PageOutput::linesOf(const FaultsByPage &faults) const
{
    PageFaults entries;
    for (const auto &[page, told] : faults)
        for (const PageFault &fault : told)
            entries.add(page, fault.text, fault.about, fault.name);
    return entries.lines([this](int page) { return index.key(page).section(u'@', 0, 0).trimmed(); });
}

QString PageOutput::firstOf(const QStringList &lines)
{
    constexpr qsizetype MostTold = 10;
    const QString more = QStringLiteral("\nMais %1 em lvrun.log").arg(lines.size() - MostTold);
    return lines.mid(0, MostTold).join(u'\n') + (lines.size() > MostTold ? more : QString());
}

RunResult PageOutput::report()
{
    RunResult result = RunResult::Complete;
    for (const auto &[page, told] : found)
        for (const PageFault &fault : told) {
            result = worse(result, resultOf(fault.kind));
            host.job.HasDoubtfulPages = host.job.HasDoubtfulPages || rowOf(fault.kind).isHeldBack ||
                                        fault.kind == FaultKind::CutDigits; // the page comes again from a wider box
        }
    const QStringList lines = linesOf(found);
    for (const QString &line : lines)
        WriteErrorLog(host.run.ProjectFile, line);
    found.clear();
    if (host.run.isInteractive() && !lines.isEmpty())
        host.report(MessageKind::Error, firstOf(lines));
    return result;
}

Result<> mayReplace(const Host &host, const QString &workFolder, const QString &path)
{
    const QFileInfo target(path);
    const QString folder = QDir::toNativeSeparators(target.absolutePath()), file = QDir::toNativeSeparators(path);
    if (sameText(target.absolutePath(), QFileInfo(workFolder).absoluteFilePath()))
        return Error{QStringLiteral("Diretório %1 está protegido para gravação - Exportação cancelada").arg(folder)};
    for (const QString &used : {host.run.DataFile, nameBefore(host.run.DataFile), host.job.DataFileName,
                                host.run.ProjectFile, host.run.LogFileName, host.run.DoneFile})
        if (sameFile(path, used))
            return Error{
                (host.run.isInteractive()
                     ? QStringLiteral("Arquivo %1 está sendo utilizado por este programa - Exportação cancelada")
                     : QStringLiteral("Arquivo %1 esta sendo utilizado por este programa - Exportacao cancelada"))
                    .arg(file)};
    return target.dir().exists() ? Result<>() : Error{QStringLiteral("Diretório %1 não foi localizado").arg(folder)};
}

std::vector<int> chosenPages(int first, int last, bool even, bool odd)
{
    std::vector<int> pages;
    for (int page = first; page <= last; ++page)
        if (page % 2 == 0 ? even : odd)
            pages.push_back(page - 1);
    return pages;
}

QSize sheetTenths(const ProjectRecord &project, const PageRecord &page)
{
    const PageGeometry &x = page.x;
    QSize tenths(project.widthMm, project.heightMm);
    if (x.paperSize != project.paperSize || tenths.isEmpty()) {
        tenths = QSize(int(scaleHalfEven(x.width, 2540, 960)), int(scaleHalfEven(x.height, 2540, 960)));
        for (const PaperDescription &paper : standardPapers())
            if (paper.code == x.paperSize)
                tenths = paper.tenths;
    }
    return (tenths.width() > tenths.height()) == (x.width > x.height) ? tenths : tenths.transposed();
}
