#include "output/pageoutput.h"

#include "platform/log.h"
#include "platform/printers.h"
#include "platform/rounding.h"

RunResult worse(RunResult a, RunResult b)
{
    if (a == RunResult::Incomplete || b == RunResult::Incomplete)
        return RunResult::Incomplete;
    return a == RunResult::Complete ? b : a;
}

PageOutput::PageOutput(DocumentRun &run, Host &program) : document(run), host(program) {}
PageOutput::~PageOutput() = default;

std::unique_ptr<PagePainter> PageOutput::takePainter()
{
    const QMutexLocker lock(&guard);
    if (idle.empty())
        return std::make_unique<PagePainter>(document.painter());
    std::unique_ptr<PagePainter> painter = std::move(idle.back());
    idle.pop_back();
    return painter;
}

void PageOutput::draw(int page, const SheetView &sheet, Canvas &canvas)
{
    std::unique_ptr<PagePainter> painter = takePainter();
    const auto drawn = painter->DrawPage(page, sheet.view, canvas);
    const QMutexLocker lock(&guard);
    idle.push_back(std::move(painter));
    if (!drawn)
        troubles[page] = {drawn.error().text, true};
    else if (!drawn->expressionErrors.isEmpty())
        troubles[page] = {drawn->expressionErrors.last()};
    else if (!drawn->problems.isEmpty())
        troubles[page] = {drawn->problems.last(), true};
}

PdfSource PageOutput::source(const std::vector<int> &pages, const std::vector<SheetView> &sheets)
{
    PdfSource source;
    source.parallel = true;
    source.sheet = [this, &pages, &sheets](int number, PdfPage &sheet) {
        if (size_t(number) >= pages.size())
            return false;
        sheet = sheets[document.index()[pages[size_t(number)]].Page].sheet;
        return true;
    };
    source.draw = [this, &pages, &sheets](int number, Canvas &canvas) -> Result<> {
        const int page = pages[size_t(number)];
        draw(page, sheets[document.index()[page].Page], canvas);
        return {};
    };
    source.progress = [this, &pages, told = 0](int finished) mutable {
        done += finished - told;
        for (; told < finished; ++told)
            if (progress && !progress(pages[size_t(told)]))
                return false;
        return true;
    };
    return source;
}

RunResult PageOutput::report()
{
    RunResult result = RunResult::Complete;
    for (const auto &[page, trouble] : troubles) {
        WriteErrorLog(host.run.ProjectFile, QStringLiteral("Página %1: %2").arg(page + 1).arg(trouble.text));
        result = worse(result, trouble.isMissing ? RunResult::Incomplete : RunResult::Expressions);
    }
    troubles.clear();
    return result;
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
