#include "engine/pagepainter.h"

#include "objectpainter.h"
#include "objecttext.h"
#include "pagegeometry.h"
#include "platform/text.h"
#include "render/renderers.h"

#include <algorithm>

namespace {

// A line of thickness n is n / 2.9 dots wide at 100 dpi. Styled lines are one dot wide and drawn again beside
// themselves where that would be too thin to see.
Pen borderPen(int color, int style, int thickness, int dpi)
{
    Pen pen{color, qMax(1, int(roundHalfEven(thickness * 0.3448275862068965517 * dpi * 0.01)))};
    if (style >= 0 && style <= int(PenStyle::InsideFrame))
        pen.style = PenStyle(style);
    if (pen.style != PenStyle::Solid)
        pen.width = 1;
    return pen;
}

bool isDoubled(const Pen &pen, int dpi)
{
    return pen.style != PenStyle::Solid && dpi > 300;
}

struct Margins
{
    int left, right, top, bottom;
};

// On a page drawn upside down the margins change sides, and its edges lie inside the last dots.
Margins marginsOf(const PageScale &scale, int less)
{
    const PageGeometry &x = scale.layout.page.x;
    const Margins upright{scale.x(x.leftMargin), scale.x(x.rightMargin), scale.y(x.topMargin), scale.y(x.bottomMargin)};
    if (!scale.isTurned)
        return upright;
    return {upright.right - less, upright.left - less, upright.bottom - less, upright.top - less};
}

void DrawLabelGrid(const PageScale &scale, Canvas &canvas)
{
    const PageRecord &page = scale.layout.page;
    const Margins m = marginsOf(scale, 2);
    const int width = scale.x(page.x.width), height = scale.y(page.x.height);
    const int cellWidth = int(scaleHalfEven(width - m.left - m.right, 1, qMax(1, page.labelColumns)));
    const int cellHeight = int(scaleHalfEven(height - m.top - m.bottom, 1, qMax(1, page.labelLines)));
    const Pen pen = borderPen(page.lineColor, page.lineStyle, page.lineHeight, scale.view.dpiY);
    const QPoint printer = scale.view.margins;
    canvas.setPen(pen);
    for (int again = 0; again <= (isDoubled(pen, scale.view.dpiY) ? 1 : 0); ++again) {
        for (int k = 1; k < page.labelColumns; ++k) {
            const int x = k * cellWidth + m.left - printer.x() + again;
            canvas.line({x, m.top - printer.y()}, {x, height - m.bottom - printer.y()});
        }
        for (int k = 1; k < page.labelLines; ++k) {
            const int y = k * cellHeight + m.top - printer.y() + again;
            canvas.line({m.left - printer.x(), y}, {width - m.right - printer.x(), y});
        }
    }
}

void DrawPageFrame(const PageScale &scale, Canvas &canvas)
{
    const PageRecord &page = scale.layout.page;
    const Margins m = marginsOf(scale, 1);
    const Pen pen = borderPen(page.frameColor, page.frameStyle, page.frameHeight, scale.view.dpiY);
    const int half = pen.width / 2, near = qMax(1, half);
    const QPoint printer = scale.view.margins;
    const int left = m.left + half - printer.x(), top = m.top + half - printer.y();
    const int right = scale.x(page.x.width) - m.right - printer.x();
    const int bottom = scale.y(page.x.height) - m.bottom - printer.y();
    canvas.setPen(pen);
    for (int in = 0; in <= (isDoubled(pen, scale.view.dpiY) ? 1 : 0); ++in) {
        canvas.line({left, top + in}, {right - half, top + in});
        canvas.line({right - near - in, top}, {right - near - in, bottom - half});
        canvas.line({left, bottom - near - in}, {right - half, bottom - near - in});
        canvas.line({left + in, top}, {left + in, bottom - near});
    }
}

// A screen cuts what reaches into the right and bottom margins, as the printer will.
void ClearMargins(const PageScale &scale, Canvas &canvas)
{
    if (scale.view.dpiY != 96)
        return;
    const PageRecord &page = scale.layout.page;
    const int width = page.x.width, height = page.x.height;
    if (scale.isTurned) {
        canvas.fill(QRect(0, 0, page.leftMargin, height), White);
        canvas.fill(QRect(0, 0, width, page.topMargin), White);
    } else {
        canvas.fill(QRect(width - page.rightMargin, 0, page.rightMargin, height), White);
        canvas.fill(QRect(0, height - page.bottomMargin, width, page.bottomMargin), White);
    }
}

// The stamp of a cancelled page, as large as its form allows.
void drawStamp(const PageScale &scale, QPoint cell, RenderState &render, Canvas &canvas)
{
    const PageGeometry &x = scale.layout.page.x;
    int units = 4; // of 67.5 x 27.5
    if (x.formWidth < 135 || x.formHeight < 55)
        units = 1;
    else if (x.formWidth < 405 || x.formHeight < 165)
        units = 2;
    const QSize design = units == 1 ? QSize(68, 28) : QSize(135 * units / 2, 55 * units / 2);
    const QRect box = scale.place(x.leftMargin + (x.formWidth - design.width()) / 2,
                                  x.topMargin + (x.formHeight - design.height()) / 2,
                                  {scale.x(design.width()), scale.y(design.height())}, cell);
    TobLabel label;
    label.Left = box.x();
    label.Top = box.y();
    label.Width = box.width();
    label.Height = box.height();
    label.LayoutWidth = design.width();
    label.LayoutHeight = design.height();
    label.Rotation = scale.rotation(0);
    label.Alignment = label.VAlignment = 3;
    label.FontName = QStringLiteral("Arial");
    label.FontSize = 5 * units;
    label.Bold = label.Italic = 'S';
    label.Transparent = 'N';
    label.WordWrap = 'S';
    label.FillColor = 255;
    label.Border = 'S';
    label.Text = QStringLiteral("Documento CANCELADO");
    DrawLabel(render, Draw, label, canvas);
}

} // namespace

struct PagePainter::Private
{
    const ProjectLayout &layout;
    const PageIndex &index;
    PictureFiles &pictures;
    PageBlocks blocks;
    PageData data;

    void drawObjects(int layoutPage, int record, QPoint cell, ObjectPainter &painter, Canvas &canvas) const;
};

PagePainter::PagePainter(const ProjectLayout &layout, const PageIndex &index, const QString &dataFile,
                         PictureFiles &pictures)
    : d(new Private{layout, index, pictures, PageBlocks(dataFile), {}})
{
}

PagePainter::PagePainter(PagePainter &&) noexcept = default;
PagePainter::~PagePainter() = default;

Result<const PageData *> PagePainter::ParsePage(int page)
{
    const TFileIndex &entry = d->index[page];
    const auto block = d->blocks.read(entry);
    if (!block)
        return block.error();
    if (auto parsed = d->data.parse(d->layout, entry, page + 1, *block); !parsed)
        return parsed.error();
    return &d->data;
}

Result<bool> PagePainter::PageContainsText(int page, const QString &text, bool dataOnly, const QDateTime &runStart)
{
    const QString wanted = upper(text);
    if (dataOnly) {
        const auto block = d->blocks.read(d->index[page]);
        if (!block)
            return block.error();
        const QString data = fromAnsi(block->toByteArray().replace('\0', ""));
        return upper(d->layout.oldSymbols ? ConvertSymbolSet(data) : data).contains(wanted);
    }
    if (auto parsed = ParsePage(page); !parsed)
        return parsed.error();
    const PageLayout &layout = d->data.layout();
    bool found = !d->data.commands().empty();
    RecordValues values(d->data, runStart, page + 1, d->index.count(), d->index[page].Via);
    for (values.record = 1; values.record <= layout.page.cells() && !found; ++values.record)
        if (d->data.isEmpty() || d->data.hasRecord(values.record))
            for (const ObjectLayout &object : layout.objects)
                found =
                    found ||
                    upper(searchableText(object, d->data.field(values.record, object.slot), values)).contains(wanted);
    return found;
}

// Objects that look the same on every page are handed over in runs, which a PDF keeps. A short run costs more than it
// saves.
void PagePainter::Private::drawObjects(int layoutPage, int record, QPoint cell, ObjectPainter &painter,
                                       Canvas &canvas) const
{
    constexpr size_t ShortestRun = 3;
    const std::vector<ObjectLayout> &objects = data.layout().objects;
    const bool canRun = objects.size() < 0x10000 && record < 0x400 && layoutPage < 0x20;
    const bool onlyData = painter.scale.view.pass == PageView::OnlyData;
    for (size_t i = 0; i < objects.size();) {
        size_t end = i;
        while (end < objects.size() && objects[end].isFixed)
            ++end;
        const bool isRun = canRun && !onlyData && end - i >= ShortestRun;
        if (end == i)
            ++end;
        if (!isRun || canvas.beginRun(layoutPage << 26 | record << 16 | int(i))) {
            for (size_t object = i; object < end; ++object)
                painter.DrawObject(objects[object], record, cell);
            if (isRun)
                canvas.endRun();
        }
        i = end;
    }
}

Result<PageOutcome> PagePainter::DrawPage(int page, const PageView &view, Canvas &canvas)
{
    if (auto parsed = ParsePage(page); !parsed)
        return parsed.error();
    const TFileIndex &entry = d->index[page];
    const PageLayout &layout = d->data.layout();
    const PageRecord &design = layout.page;
    const PageScale scale(layout, view);

    render.RenderDpiX = view.dpiX;
    render.RenderDpiY = view.dpiY;
    render.MeasureDpi = d->layout.project.resolution > 0 ? d->layout.project.resolution : 600;
    render.PrintingToPrinter = view.toPrinter;
    render.SearchHits.clear();
    render.Problems.clear();

    PageOutcome outcome;
    RecordValues values(d->data, view.runStart, page + 1, d->index.count(), entry.Via);
    ObjectPainter painter{d->layout, d->data, values, scale, d->pictures, render, canvas, outcome};
    DrawCommandState commands = d->index.commandsBefore(page);

    // Cells are numbered in the order of drawing, also those without data.
    const bool byLine = design.labelOrder == 'S';
    const auto moved = [&design](char each, int index, int by) {
        return each == '1' ? by * index : index > 0 ? by : 0;
    };
    const auto flag = [&design](int i) { return i < design.summary.size() ? design.summary[i].toLatin1() : '0'; };
    for (int record = 1; record <= design.cells(); ++record) {
        if (!d->data.isEmpty() && !d->data.hasRecord(record))
            continue;
        const int column = byLine ? (record - 1) % design.labelColumns : (record - 1) / design.labelLines;
        const int line = byLine ? (record - 1) / design.labelColumns : (record - 1) % design.labelLines;
        QPoint cell(column * scale.cell.width() + scale.x(moved(flag(0), column, design.adjustLeftBy)),
                    line * scale.cell.height() + scale.y(moved(flag(1), line, design.adjustTopBy)));
        cell += scale.offset();
        values.record = record;
        d->drawObjects(entry.Page, record, cell, painter, canvas);
        if (entry.Status == 1)
            drawStamp(scale, cell, render, canvas);
        for (const PageCommand &command : d->data.commands())
            if (command.record == record)
                DrawCommandLine(
                    render, commands,
                    {cell.x(), cell.y(), view.margins.x(), view.margins.y(), scale.isTurned, scale.width, scale.height},
                    command.line, canvas);
    }
    if (design.printLines == 'S')
        DrawLabelGrid(scale, canvas);
    if (design.frame == 'S')
        DrawPageFrame(scale, canvas);
    ClearMargins(scale, canvas);

    // A preview steps through them from the top of the page.
    outcome.markedRegions.sort();
    std::ranges::sort(render.SearchHits, {}, [](const SearchHit &hit) { return std::pair(hit.box.y(), hit.box.x()); });
    outcome.problems += render.Problems;
    outcome.searchHits = render.SearchHits;
    return outcome;
}
