#include "store/records.h"

#include "platform/dataset.h"
#include "platform/rounding.h"
#include "recordcolumns.h"
#include "store/projectvalues.h"

#include <algorithm>
#include <map>

namespace {

void limit(const Member &member, const ColumnLimits &limits)
{
    if (int *const *number = std::get_if<int *>(&member))
        **number = std::clamp(**number, limits.least, limits.most);
}

template <class Record> void read(Record &record, const RecordColumn<Record> &column, const QVariant &cell)
{
    const Member member = column.member(record);
    assign(member, cell);
    limit(member, column.limits);
}

// Old projects may hold a zero, which is no resolution.
void mend(ProjectRecord &record)
{
    if (record.gridSpacing == 0)
        record.gridSpacing = 12; // never set
    if (record.resolution == 0)
        record.resolution = ProjectRecord().resolution;
}
template <class Record> void mend(Record &) {}

template <class Record> Record recordFrom(const Row &row)
{
    Record record;
    for (const auto &column : columnsOf<Record>())
        read(record, column, row.value(column.column));
    mend(record);
    return record;
}

template <class Record> std::vector<Record> recordsOf(const TablePointer &table)
{
    std::vector<std::pair<int, RecordColumn<Record>>> present;
    for (const auto &column : columnsOf<Record>())
        if (const int position = table->schema().position(QString::fromLatin1(column.column.name)); position >= 0)
            present.emplace_back(position, column);

    std::vector<Record> records(size_t(table->rowCount()));
    for (size_t row = 0; row < records.size(); ++row) {
        for (const auto &[position, column] : present)
            read(records[row], column, table->cell(int(row), position));
        mend(records[row]);
    }
    return records;
}

} // namespace

ProjectRecord projectFrom(const Row &row)
{
    return recordFrom<ProjectRecord>(row);
}
FieldRecord fieldFrom(const Row &row)
{
    return recordFrom<FieldRecord>(row);
}
ObjectRecord objectFrom(const Row &row)
{
    return recordFrom<ObjectRecord>(row);
}
ImageItemRecord imageItemFrom(const Row &row)
{
    return recordFrom<ImageItemRecord>(row);
}
PageRecord pageFrom(const Row &row)
{
    return recordFrom<PageRecord>(row);
}
PageRecord pageFrom(const Row &row, const ProjectRecord &project)
{
    PageRecord page = pageFrom(row);
    page.x = pageGeometry(page, project);
    return page;
}

template <class Record> void setRow(Dataset &to, const Record &record)
{
    const bool isNew = to.state() == Dataset::State::Insert;
    Record wanted = record, stored;
    for (const auto &entry : columnsOf<Record>()) {
        const QVariant cell = cellOf(entry.member(wanted));
        assign(entry.member(stored), to.value(entry.column));
        if (isNew || cell != cellOf(entry.member(stored)))
            to.set(entry.column, cell);
    }
}

template <class Record> QVariantList cellsOf(const Record &record)
{
    Record stored = record;
    QVariantList cells;
    for (const auto &entry : columnsOf<Record>())
        cells.append(cellOf(entry.member(stored)));
    return cells;
}

template <class Record> void limit(Record &record)
{
    for (const auto &column : columnsOf<Record>())
        limit(column.member(record), column.limits);
}

#define WRITABLE(Record)                                                                                               \
    template void setRow(Dataset &, const Record &);                                                                   \
    template QVariantList cellsOf(const Record &);                                                                     \
    template void limit(Record &);
WRITABLE(ProjectRecord)
WRITABLE(PageRecord)
WRITABLE(FieldRecord)
WRITABLE(ObjectRecord)
WRITABLE(ImageListRecord)
WRITABLE(ImageItemRecord)

PageGeometry pageGeometry(const PageRecord &page, const ProjectRecord &project)
{
    PageGeometry x;
    const bool hasPaper = page.rotation > 1000;
    x.paperSize = hasPaper ? page.rotation / 1000 : project.paperSize;
    x.rotation = hasPaper ? page.rotation % 1000 : page.rotation;

    // Upright first; a page in the other orientation is turned below.
    x.width = project.width;
    x.height = project.height;
    x.widthUtil = project.widthUtil;
    x.heightUtil = project.heightUtil;
    x.formWidth = page.formWidth;
    x.formHeight = page.formHeight;
    if (x.paperSize != project.paperSize) {
        if (QSize paper = PaperPixels(x.paperSize); !paper.isEmpty()) {
            if (project.orientation == 2)
                paper.transpose();
            x.width = paper.width();
            x.height = paper.height();
        }
        x.widthUtil = x.width - project.leftMin - project.rightMin;
        x.heightUtil = x.height - project.topMin - project.bottomMin;
    }
    x.topMin = project.topMin;
    x.bottomMin = project.bottomMin;
    x.leftMin = project.leftMin;
    x.rightMin = project.rightMin;
    x.topMax = project.topMax;
    x.bottomMax = project.bottomMax;
    x.leftMax = project.leftMax;
    x.rightMax = project.rightMax;
    x.topMargin = page.topMargin;
    x.bottomMargin = page.bottomMargin;
    x.leftMargin = page.leftMargin;
    x.rightMargin = page.rightMargin;
    x.formTop = page.formTop;
    x.formLeft = page.formLeft;

    const bool turned = x.rotation == 90;
    if (turned) {
        x.orientation = project.orientation == 1 ? 2 : 1;
        std::swap(x.width, x.height);
        std::swap(x.widthUtil, x.heightUtil);
        std::swap(x.topMin, x.leftMin);
        std::swap(x.bottomMin, x.rightMin);
        std::swap(x.topMax, x.leftMax);
        std::swap(x.bottomMax, x.rightMax);
        std::swap(x.topMargin, x.leftMargin);
        std::swap(x.bottomMargin, x.rightMargin);
        std::swap(x.formTop, x.formLeft);
        std::swap(x.formWidth, x.formHeight);
    } else if (x.rotation == 1) {
        x.orientation = project.orientation == 1 ? 3 : 4;
    } else {
        x.orientation = project.orientation;
    }

    if (x.paperSize != project.paperSize) {
        // The cells of a page with its own paper share what its margins leave; a turned page has its rows across.
        const int across = turned ? page.labelLines : page.labelColumns;
        const int down = turned ? page.labelColumns : page.labelLines;
        x.formWidth = int(scaleHalfEven(x.width - x.leftMargin - x.rightMargin, 1, across));
        x.formHeight = int(scaleHalfEven(x.height - x.topMargin - x.bottomMargin, 1, down));
    }
    return x;
}

void fitCells(PageRecord &page, const ProjectRecord &project)
{
    page.formTop = page.topMargin;
    page.formLeft = page.leftMargin;
    page.formWidth = int(scaleHalfEven(project.width - page.leftMargin - page.rightMargin, 1, page.labelColumns));
    page.formHeight = int(scaleHalfEven(project.height - page.topMargin - page.bottomMargin, 1, page.labelLines));
}

ProjectContent readProject(const ProjectTables &tables)
{
    ProjectContent content;
    if (const auto projects = recordsOf<ProjectRecord>(tables[ProjectTable::Project]); !projects.empty())
        content.project = projects.front();

    std::map<int, ImageListRecord> lists;
    for (auto &list : recordsOf<ImageListRecord>(tables[ProjectTable::ImageList]))
        lists[list.code] = std::move(list);
    for (auto &item : recordsOf<ImageItemRecord>(tables[ProjectTable::ImageItem]))
        if (const auto list = lists.find(item.list); list != lists.end())
            list->second.items.push_back(std::move(item));
    for (auto &[code, list] : lists) {
        std::ranges::stable_sort(list.items, {}, &ImageItemRecord::order);
        content.imageLists.push_back(std::move(list));
    }

    for (auto &page : recordsOf<PageRecord>(tables[ProjectTable::Page])) {
        page.x = pageGeometry(page, content.project);
        content.pages.push_back({std::move(page), {}, {}});
    }
    std::ranges::stable_sort(content.pages, {}, [](const PageContent &page) { return page.page.order; });
    std::map<int, PageContent *> byCode;
    for (PageContent &page : content.pages)
        byCode[page.page.code] = &page;

    for (auto &field : recordsOf<FieldRecord>(tables[ProjectTable::Fields])) {
        const auto page = byCode.find(field.page);
        if (page == byCode.end())
            continue;
        const auto list = std::ranges::find(content.imageLists, field.imageList, &ImageListRecord::code);
        if (field.imageList && list != content.imageLists.end()) {
            field.imageListName = list->description;
            const auto item = std::ranges::find(list->items, field.imageItem, &ImageItemRecord::code);
            if (field.imageItem && item != list->items.end())
                field.imageItemName = item->description;
        }
        page->second->fields.push_back(std::move(field));
    }
    for (auto &object : recordsOf<ObjectRecord>(tables[ProjectTable::Objects]))
        if (const auto page = byCode.find(object.page); page != byCode.end())
            page->second->objects.push_back(std::move(object));
    for (PageContent &page : content.pages) {
        std::ranges::stable_sort(page.fields, {}, &FieldRecord::order);
        std::ranges::stable_sort(page.objects, {}, &ObjectRecord::order);
    }
    return content;
}

Result<> fillTables(const ProjectTables &tables, const ProjectContent &project)
{
    Result<> outcome;
    const auto add = [&](ProjectTable table, const auto &record) {
        if (outcome)
            outcome = tables[table]->appendRow(cellsOf(record));
    };
    add(ProjectTable::Project, project.project);
    for (const ImageListRecord &list : project.imageLists) {
        add(ProjectTable::ImageList, list);
        for (const ImageItemRecord &item : list.items)
            add(ProjectTable::ImageItem, item);
    }
    for (const PageContent &page : project.pages) {
        add(ProjectTable::Page, page.page);
        for (const FieldRecord &field : page.fields)
            add(ProjectTable::Fields, field);
        for (const ObjectRecord &object : page.objects)
            add(ProjectTable::Objects, object);
    }
    return outcome;
}
