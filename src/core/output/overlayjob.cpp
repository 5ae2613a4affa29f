#include "overlayjob.h"

#include "drivers/pcljob.h"
#include "platform/imagecanvas.h"

#include <QThread>

#include <algorithm>
#include <map>

namespace {

struct Overlay
{
    PclSheet sheet;
    SheetView data, whole;
    PclMask mask;
};

SheetView viewOf(const PageGeometry &x, const PclSheet &sheet, int dpi, const PrintSettings &settings,
                 const DocumentRun &document, PageView::Pass pass)
{
    SheetView on;
    on.view.dpiX = on.view.dpiY = dpi;
    on.view.margins = sheet.area(dpi).topLeft();
    on.view.offset = settings.offset;
    on.view.toPrinter = true;
    on.view.upsideDown = x.orientation > 2;
    on.view.runStart = document.runStart;
    on.view.pass = pass;
    return on;
}

PclSheet sheetOf(const PageGeometry &x, PrinterMode mode, const PrinterDescription &printer)
{
    mode.paper = x.paperSize;
    mode.landscape = x.orientation == 2 || x.orientation == 4;
    const PdfPage sheet = printerGeometry(printer, mode).sheet;
    const QSize lies(sheet.widthTenths, sheet.heightTenths);
    return {.paper = mode.paper,
            .tenths = mode.landscape ? lies.transposed() : lies,
            .landscape = mode.landscape,
            .tray = mode.tray,
            .duplex = mode.duplex};
}

bool isText(const ObjectRecord &object)
{
    return rowOf(object).shape == ObjectShape::Text && object.type != ObjectKind::CheckBox && object.border != 'S' &&
           object.fontTransparent == 'S';
}

// The part of a page's width that has ink, in dots of 96 dpi. A plain text needs no more than the side it stands at.
// The frame stays where it is when the rest is moved.
std::pair<double, double> inkedWidth(const PageRecord &page, const std::vector<ObjectLayout> &objects, double moved)
{
    double left = page.x.width, right = 0;
    if (page.frame == 'S') {
        left = page.x.leftMargin;
        right = page.x.width - page.x.rightMargin;
    }
    const int cell = (page.x.width - page.x.leftMargin - page.x.rightMargin) / page.labelColumns;
    for (const ObjectLayout &each : objects) {
        const ObjectRecord &object = each.record;
        if (object.visible == 'N' || object.visible == 'P')
            continue;
        const bool isPlain = isText(object) && object.rotation % 180 == 0;
        if (!isPlain || object.alignment != 2)
            left = qMin(left, object.left + moved);
        if (!isPlain || object.alignment == 2)
            right = qMax(right, object.left + object.width + cell * (page.labelColumns - 1) + moved);
    }
    return {left, right};
}

} // namespace

bool isCutInOverlays(const PageLayout &page, const PrintSettings &settings)
{
    constexpr int Dpi = 960;
    const bool isTurned = page.isTurned != (page.page.x.orientation > 2);
    const double moved = settings.offset.x() * 96 / 254.0;
    const auto [left, right] = inkedWidth(page.page, page.objects, isTurned ? -moved : moved);
    const QRect area = sheetOf(page.page.x, settings.mode, settings.printer).area(Dpi);
    return left < right && (left * 10 < area.left() || right * 10 > area.right() + 1);
}

bool printsOverlays(const PrintSettings &settings, const ProjectLayout &project)
{
    if (settings.masks || settings.objects != 2 || !settings.printer.takesPcl)
        return false;
    if (!settings.printFile.isEmpty() || settings.printer.isRaw)
        return true; // nobody would make anything else of them
    return std::ranges::none_of(project.pages,
                                [&settings](const PageLayout &each) { return isCutInOverlays(each, settings); });
}

Result<> writeOverlayJob(const QString &path, const std::vector<OverlayPage> &pages, DocumentRun &document,
                         PageOutput &output, const PrintSettings &settings, Host &host,
                         const PageOutput::Progress &progress)
{
    const int dpi = settings.mode.resolution < 600 ? 300 : 600;
    const ProjectLayout &project = document.layout();

    // Pages without data show what all of a kind have in common.
    PageIndex blank;
    PictureFiles pictures;
    std::map<int, Overlay> overlays; // by the place of the layout page
    std::vector<PclMask> masks;
    for (const OverlayPage &each : pages)
        if (const int place = document.index()[each.page].Page; !overlays.contains(place)) {
            const PageRecord &page = project.pages[size_t(place)].page;
            if (host.run.isInteractive())
                host.showProgress({.caption = QStringLiteral("Criando Overlays"),
                                   .title = QStringLiteral("Criando Overlays ... Página: ") + page.description});
            Overlay &overlay = overlays[place];
            overlay.sheet = sheetOf(page.x, settings.mode, settings.printer);
            overlay.data = viewOf(page.x, overlay.sheet, dpi, settings, document, PageView::OverMask);
            overlay.whole = viewOf(page.x, overlay.sheet, dpi, settings, document, PageView::Everything);
            overlay.mask = {page.order, blankDots(overlay.sheet.area(dpi).size())};
            blank.entries.assign(1, {});
            blank.entries[0].Page = quint16(place);
            ImageCanvas canvas(overlay.mask.dots, dpi);
            const auto view = viewOf(page.x, overlay.sheet, dpi, settings, document, PageView::OnlyFixed).view;
            if (auto drawn = PagePainter(project, blank, pictures).DrawPage(0, view, canvas); !drawn)
                return drawn.error();
            masks.push_back(overlay.mask);
        }

    PclSource source;
    source.sheet = [&](int number, PclSheet &sheet) {
        if (size_t(number) >= pages.size())
            return false;
        const OverlayPage &each = pages[size_t(number)];
        sheet = overlays.at(document.index()[each.page].Page).sheet;
        sheet.tray = each.mode.tray;
        return true;
    };
    source.draw = [&](int number, PclCanvas &canvas) -> Result<> {
        const int page = pages[size_t(number)].page;
        const Overlay &overlay = overlays.at(document.index()[page].Page);
        // The empty labels of a sheet stay empty: what the printer keeps shows all of them.
        const bool isFull = output.fillsSheet(page);
        if (isFull)
            canvas.lay(overlay.mask);
        return output.draw(page, isFull ? overlay.data : overlay.whole, canvas);
    };
    source.progress = [&, told = 0](int finished) mutable {
        std::vector<int> news;
        for (; told < finished; ++told)
            news.push_back(pages[size_t(told)].page);
        return progress(news);
    };
    return writePclFile(
        path, source, masks,
        {.dpi = dpi, .copies = settings.mode.copies, .threads = qBound(1, QThread::idealThreadCount(), 16)});
}
