#include "engine/pagepainter.h"

#include "objectpainter.h"
#include "objecttext.h"
#include "pagedecoration.h"
#include "platform/text.h"

#include <algorithm>

namespace {

void tellMisreadValue(const PageData &data, int record, int slot, ValueUse use, PageOutcome &outcome)
{
    const FieldValue &value = *data.field(record, slot);
    const FieldLayout &field = data.layout().fields[size_t(slot)];
    // An account has "12,50C" as well as "12,50D", and its script looks at the letter.
    const bool isEntry = value.reading == Reading::Credit && value.source.trimmed().endsWith(u'C', Qt::CaseInsensitive);
    if (use == ValueUse::Shown && !value.source.isNull() &&
        (isEntry || isShownAsWritten(value.source, value.formatted)))
        return;
    if (const auto fault = faultOf(value.reading, use))
        outcome.tell(*fault,
                     field.misreading(value.reading, value.source.isNull() ? value.text.trimmed() : value.source,
                                      value.lines.isEmpty() ? value.value : value.lines),
                     field.record.description);
}

// What the objects of a record show or work with, and the data don't say.
void tellMisreadValues(const PageData &data, int record, const RenderState &render, PageOutcome &outcome)
{
    for (const ObjectLayout &object : data.layout().objects)
        for (const int slot : object.usedSlots) {
            const FieldValue *value = data.field(record, slot);
            if (!value || value->reading == Reading::AsWritten || render.IsObjectHidden(object.record.visible) ||
                (object.isSlip() && value->isRefusedBySlips()))
                continue;
            tellMisreadValue(data, record, slot,
                             object.isSlip()                         ? ValueUse::Paid
                             : object.calculatedSlots.contains(slot) ? ValueUse::Calculated
                                                                     : ValueUse::Shown,
                             outcome);
        }
}

// Of several records on a page each has a customer of its own.
void nameFaults(const PageData &data, int record, std::span<PageFault> faults)
{
    const PageLayout &layout = data.layout();
    if (const FieldValue *key = layout.page.cells() > 1 ? data.field(record, layout.keySlot) : nullptr)
        for (PageFault &fault : faults)
            fault.name = key->text.trimmed();
}

} // namespace

struct PagePainter::Private
{
    const ProjectLayout &layout;
    const PageIndex &index;
    PictureFiles &pictures;
    PageBlocks blocks;
    PageData data;
    int parsed = -1; // the page whose values the data are

    void drawRecord(const TFileIndex &entry, int record, QPoint cell, ObjectPainter &painter) const;
    void drawObjects(int runs, size_t from, size_t to, int record, QPoint cell, ObjectPainter &painter) const;
};

QStringList PageOutcome::faultTexts() const
{
    QStringList texts;
    for (const PageFault &fault : faults)
        texts += fault.text;
    texts.removeDuplicates();
    return texts;
}

PagePainter::PagePainter(const ProjectLayout &layout, const PageIndex &index, PictureFiles &pictures)
    : d(new Private{layout, index, pictures, PageBlocks(index.data), {}})
{
}

PagePainter::PagePainter(PagePainter &&) noexcept = default;
PagePainter::~PagePainter() = default;

Result<const PageData *> PagePainter::ParsePage(int page)
{
    const TFileIndex &entry = d->index[page];
    const int before = std::exchange(d->parsed, -1);
    const bool isCopy = before >= 0 && d->index[before].Offset == entry.Offset && d->index[before].Page == entry.Page;
    if (!isCopy) {
        const auto block = d->blocks.read(entry);
        if (!block)
            return block.error();
        if (auto parsed = d->data.parse(d->layout, d->index, page, *block); !parsed)
            return parsed.error();
    }
    d->parsed = page;
    return &d->data;
}

Result<PageOutcome> PagePainter::misreadValues(int page, CopiedAs as)
{
    if (auto parsed = ParsePage(page); !parsed)
        return parsed.error();
    PageOutcome outcome;
    for (int record = 1; record <= d->data.layout().page.cells(); ++record) {
        const size_t told = outcome.faults.size();
        if (as == CopiedAs::Pages)
            tellMisreadValues(d->data, record, render, outcome);
        else
            for (int slot = 0; slot < int(d->data.layout().fields.size()); ++slot)
                if (d->data.field(record, slot))
                    tellMisreadValue(d->data, record, slot, ValueUse::Shown, outcome);
        nameFaults(d->data, record, std::span(outcome.faults).subspan(told));
    }
    return outcome;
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

// What looks the same on all copies of a page is handed over in runs, which a PDF keeps.
void PagePainter::Private::drawRecord(const TFileIndex &entry, int record, QPoint cell, ObjectPainter &painter) const
{
    constexpr size_t ShortestRun = 8; // objects, since the copies are few
    const std::vector<ObjectLayout> &objects = data.layout().objects;
    const bool canRun = objects.size() < 0x10000 && record < 0x400 && entry.Page < 0x20;
    const int runs = canRun ? entry.Page << 26 | record << 16 : -1;
    if (!canRun || data.layout().page.copies < 2)
        return drawObjects(runs, 0, objects.size(), record, cell, painter);
    const auto told = [&painter] {
        const PageOutcome &outcome = painter.outcome;
        return outcome.faults.size() + painter.render.Problems.size();
    };
    for (size_t i = 0; i < objects.size();) {
        size_t end = i;
        while (end < objects.size() && !objects[end].differsByCopy)
            ++end;
        if (end - i < ShortestRun) {
            end = std::max(end, i + 1);
            drawObjects(runs, i, end, record, cell, painter);
        } else if (painter.canvas.beginRun({runs | int(i), entry.Offset})) {
            const size_t before = told();
            drawObjects(runs, i, end, record, cell, painter);
            painter.canvas.endRun(told() == before); // what is wrong is told of each copy
        }
        i = end;
    }
}

// The same for what looks the same on every page.
void PagePainter::Private::drawObjects(int runs, size_t from, size_t to, int record, QPoint cell,
                                       ObjectPainter &painter) const
{
    const std::vector<ObjectLayout> &objects = data.layout().objects;
    const PageView::Pass pass = painter.scale.view.pass;
    const bool canRun = runs >= 0 && pass != PageView::OnlyData && pass != PageView::OverMask;
    Canvas &canvas = painter.canvas;
    for (size_t i = from; i < to;) {
        size_t end = i;
        while (end < to && objects[end].isFixed)
            ++end;
        const bool isRun = canRun && end - i >= size_t(canvas.shortestRun());
        if (end == i)
            ++end;
        if (!isRun || canvas.beginRun({runs | int(i)})) {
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
    render.Paper = QRect(-view.margins, QSize(scale.width, scale.height));
    render.SearchHits.clear();
    render.Problems.clear();

    PageOutcome outcome;
    RecordValues values(d->data, view.runStart, page + 1, d->index.count(), entry.Via);
    ObjectPainter painter{d->layout, d->data, values, scale, d->pictures, render, canvas, outcome};
    DrawCommandState commands = d->index.commandsBefore(page);

    const bool showsData = view.pass != PageView::OnlyFixed && view.pass != PageView::Form;
    // Cells are numbered in the order of drawing, also those without data.
    const bool byLine = design.labelOrder == 'S';
    const auto moved = [&design](char each, int index, int by) {
        return each == '1' ? by * index : index > 0 ? by : 0;
    };
    const auto flag = [&design](int i) { return i < design.adjustEach.size() ? design.adjustEach[i].toLatin1() : '0'; };
    for (int record = 1; record <= (view.oneCell ? 1 : design.cells()); ++record) {
        if (!d->data.isEmpty() && !d->data.hasRecord(record))
            continue;
        const int column = byLine ? (record - 1) % design.labelColumns : (record - 1) / design.labelLines;
        const int line = byLine ? (record - 1) / design.labelColumns : (record - 1) % design.labelLines;
        QPoint cell(column * scale.cell.width() + scale.x(moved(flag(0), column, design.adjustLeftBy)),
                    line * scale.cell.height() + scale.y(moved(flag(1), line, design.adjustTopBy)));
        cell += scale.offset();
        values.record = record;
        const size_t drawn = render.Problems.size(), told = outcome.faults.size();
        d->drawRecord(entry, record, cell, painter);
        if (showsData && d->data.hasMisreadValues())
            tellMisreadValues(d->data, record, render, outcome);
        nameFaults(d->data, record, std::span(outcome.faults).subspan(told));
        nameFaults(d->data, record, std::span(render.Problems).subspan(drawn));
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

    // Not where they are drawn: a PDF draws once what many pages or the copies of one share.
    for (const ObjectLayout &object : layout.objects) {
        if (render.IsObjectHidden(object.record.visible))
            continue;
        if (object.record.type == ObjectKind::Image && object.picture.isDamaged() && !object.record.picture.isEmpty())
            outcome.tell(FaultKind::Picture, damagedPicture(object.record.description));
        if (showsData && !object.missingFields.isEmpty())
            outcome.tell(FaultKind::MissingField,
                         QStringLiteral("\"%1\" calcula com %2, que a página não tem")
                             .arg(object.record.description, object.missingFields.join(QLatin1String(", "))));
    }
    outcome.faults.insert(outcome.faults.end(), render.Problems.begin(), render.Problems.end());
    outcome.searchHits = render.SearchHits;
    const auto place = [](const QRect &box) { return std::tuple(box.y(), box.x(), box.width(), box.height()); };
    std::ranges::sort(outcome.markedRegions, {}, place);
    std::ranges::sort(outcome.searchHits, {}, place);
    return outcome;
}
