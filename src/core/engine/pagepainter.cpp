#include "engine/pagepainter.h"

#include "objectpainter.h"
#include "objecttext.h"
#include "pagedecoration.h"
#include "platform/text.h"

#include <algorithm>

struct PagePainter::Private
{
    const ProjectLayout &layout;
    const PageIndex &index;
    PictureFiles &pictures;
    PageBlocks blocks;
    PageData data;

    void drawObjects(int layoutPage, int record, QPoint cell, ObjectPainter &painter, Canvas &canvas) const;
};

PagePainter::PagePainter(const ProjectLayout &layout, const PageIndex &index, PictureFiles &pictures)
    : d(new Private{layout, index, pictures, PageBlocks(index.data), {}})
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
    const PageView::Pass pass = painter.scale.view.pass;
    const bool onlyData = pass == PageView::OnlyData || pass == PageView::OverMask;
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
    render.MeasureDpi = d->layout.project.measureDpi();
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
    for (int record = 1; record <= (view.oneCell ? 1 : design.cells()); ++record) {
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
            DrawCancelledStamp(scale, cell, render, canvas);
        for (const PageCommand &command : d->data.commands())
            if (command.record == record)
                DrawCommandLine(
                    render, commands,
                    {cell.x(), cell.y(), view.margins.x(), view.margins.y(), scale.isTurned, scale.width, scale.height},
                    command.line, canvas);
    }
    const bool hasBorders = !view.oneCell && view.pass != PageView::OverMask;
    if (hasBorders && design.printLines == 'S')
        DrawLabelGrid(scale, canvas);
    if (hasBorders && design.frame == 'S')
        DrawPageFrame(scale, canvas);
    ClearMargins(scale, canvas);

    // Not where they are drawn: a PDF draws what is fixed once for many pages.
    for (const ObjectLayout &object : layout.objects)
        if (object.record.type == ObjectKind::Image && object.picture.isNull() && !object.record.picture.isEmpty() &&
            object.record.visible != 'N')
            outcome.problems += damagedPicture(object.record.description);
    outcome.problems += render.Problems;
    outcome.searchHits = render.SearchHits;
    const auto place = [](const QRect &box) { return std::tuple(box.y(), box.x(), box.width(), box.height()); };
    std::ranges::sort(outcome.markedRegions, {}, place);
    std::ranges::sort(outcome.searchHits, {}, place);
    return outcome;
}
