#include "editor/pageeditor.h"

#include "store/columns.h"

#include <algorithm>
#include <unordered_set>

static std::pair<int, int> drawingPlace(const ObjectRecord &object)
{
    return {object.order, object.code};
}

PageEditor::PageEditor(ProjectSession &project, DesignerSettings &settings) : project(project), settings(settings)
{
    (void)rows.setOrder(project.Objects.order());
    connect(&rows, &Dataset::rowsChanged, this, &PageEditor::objectsChanged);
    connect(&project.Page, &Dataset::rowChanged, this, &PageEditor::followPage);
    connect(&project.Page, &Dataset::rowsChanged, this, [this] {
        // The next page may get the number of one that was deleted, and must not get its objects back.
        Dataset &pages = this->project.Page;
        std::vector<int> known;
        for (int i = 1; i <= pages.count(); ++i)
            known.push_back(pages.row(pages.bookmarkAt(i)).integer(PAGE::CODPAGE));
        const auto isGone = [&](int page) { return std::ranges::find(known, page) == known.end(); };
        this->project.Journal.keepPages(known);
        std::erase_if(selections, [&](const auto &entry) { return isGone(entry.first); });
        followPage();
    });
    connect(&project.Project, &Dataset::rowChanged, this, [this] {
        projectNow.reset();
        pageNow.reset(); // its geometry follows the paper
        tell(PageChange::Project | PageChange::Page);
    });
    for (Dataset *dataset : {&project.Fields, &project.ImageList, &project.ImageItem})
        connect(dataset, &Dataset::rowsChanged, this, [this] {
            fieldsNow.reset(); // they name pictures
            tell(PageChange::Project);
        });
    followPage();
}

void PageEditor::followPage()
{
    if (project.Page.state() == Dataset::State::Insert)
        return; // the page shown stays until the new one is posted
    pageNow.reset();
    PageChanges what = PageChange::Page;
    const TablePointer table = project.tables()[ProjectTable::Objects];
    const bool otherProject = table != rows.table();
    if (otherProject) {
        rows.setTable(table);
        selections.clear();
        projectNow.reset();
        what |= PageChange::Project;
    }
    if (otherProject || page().code != pageShown) {
        pageShown = page().code;
        fieldsNow.reset();
        readObjects();
        selections[pageShown].removeIf([this](int code) { return !object(code); });
        allObjects = true;
        what |= PageChange::Selection | PageChange::Objects | PageChange::Journal;
    }
    tell(what);
}

const ProjectRecord &PageEditor::projectRecord() const
{
    if (!projectNow)
        projectNow = projectFrom(project.Project.row(project.Project.bookmark()));
    return *projectNow;
}

const PageRecord &PageEditor::page() const
{
    if (!pageNow)
        pageNow = pageFrom(project.Page.row(project.Page.bookmark()), projectRecord());
    return *pageNow;
}

void PageEditor::readObjects()
{
    objectsNow.clear();
    orders.clear();
    codeOfRow.clear();
    const int code = pageShown;
    for (bool more = code && rows.find({code}); more && rows.integer(OBJECTS::CODPAGE) == code; more = rows.next()) {
        const ObjectRecord &object = objectsNow.emplace_back(objectFrom(rows.row()));
        orders[object.code] = object.order;
        codeOfRow[rows.bookmark()] = object.code;
    }
    std::ranges::sort(objectsNow, {}, drawingPlace);
}

size_t PageEditor::placeOf(int code) const
{
    const auto order = orders.find(code);
    if (order == orders.end())
        return objectsNow.size();
    return size_t(std::ranges::lower_bound(objectsNow, std::pair(order->second, code), {}, drawingPlace) -
                  objectsNow.begin());
}

const ObjectRecord *PageEditor::object(int code) const
{
    const size_t place = placeOf(code);
    return place == objectsNow.size() ? nullptr : &objectsNow[place];
}

const std::vector<FieldRecord> &PageEditor::fields() const
{
    if (!fieldsNow) {
        fieldsNow.emplace();
        Dataset all(project.tables()[ProjectTable::Fields]);
        (void)all.setOrder(project.Fields.order());
        const int code = page().code;
        for (bool more = code && all.find({code}); more && all.integer(FIELDS::CODPAGE) == code; more = all.next())
            fieldsNow->push_back(fieldFrom(all.row()));
    }
    return *fieldsNow;
}

const FieldRecord *PageEditor::field(int code) const
{
    const auto found = std::ranges::find(fields(), code, &FieldRecord::code);
    return found == fieldsNow->end() ? nullptr : &*found;
}

QSize PageEditor::listPictureSize(int list, int item) const
{
    Dataset items(project.tables()[ProjectTable::ImageItem]);
    if (!list || !item || !items.locate(QStringLiteral("CODIMAGELIST;CODIMAGEITEM"), {list, item}))
        return {0, 0};
    return {items.integer(IMAGEITEM::WIDTH), items.integer(IMAGEITEM::HEIGHT)};
}

QSize PageEditor::cell() const
{
    const PageGeometry &x = page().x;
    return {x.leftMargin + x.formWidth, x.topMargin + x.formHeight};
}

void PageEditor::objectsChanged(const QList<qint64> &changedRows)
{
    QList<int> codes;
    PageChanges what = PageChange::Objects;
    const auto isHere = [this](qint64 mark, const Row &row) {
        return rows.exists(mark) && row.integer(OBJECTS::CODPAGE) == pageShown;
    };
    // Thousands of objects may be deleted or pasted one by one: each is put in its place alone. Those that leave theirs
    // go first, since another one may get their number.
    for (const qint64 mark : changedRows) {
        const auto known = codeOfRow.find(mark);
        if (known == codeOfRow.end())
            continue;
        const int code = known->second;
        const auto object = objectsNow.begin() + qsizetype(placeOf(code));
        const Row row = rows.row(mark);
        codes.append(code);
        if (isHere(mark, row) && row.integer(OBJECTS::ORDER) == object->order &&
            row.integer(OBJECTS::CODOBJECT) == code) {
            *object = objectFrom(row);
            continue;
        }
        if (!isHere(mark, row) && selections[pageShown].removeOne(code))
            what |= PageChange::Selection;
        objectsNow.erase(object);
        orders.erase(code);
        codeOfRow.erase(known);
    }
    for (const qint64 mark : changedRows) {
        const Row row = rows.row(mark);
        if (!isHere(mark, row) || codeOfRow.contains(mark))
            continue;
        ObjectRecord object = objectFrom(row);
        codes.append(object.code);
        orders[object.code] = object.order;
        codeOfRow[mark] = object.code;
        const auto place = std::ranges::upper_bound(objectsNow, drawingPlace(object), {}, drawingPlace);
        objectsNow.insert(place, std::move(object));
    }
    if (!measuring && !codes.isEmpty())
        tell(what, codes);
}

void PageEditor::tell(PageChanges what, const QList<int> &objects)
{
    untoldObjects += objects;
    if (!std::exchange(untold, untold | what))
        QMetaObject::invokeMethod(
            this,
            [this] {
                const PageChanges told = std::exchange(untold, {});
                QList<int> codes = std::exchange(untoldObjects, {});
                std::ranges::sort(codes);
                codes.erase(std::unique(codes.begin(), codes.end()), codes.end());
                emit changed(told, std::exchange(allObjects, false) ? QList<int>() : codes);
            },
            Qt::QueuedConnection);
}

const QList<int> &PageEditor::selection() const
{
    return selections[pageShown];
}

std::vector<const ObjectRecord *> PageEditor::selectedObjects() const
{
    std::vector<const ObjectRecord *> found;
    for (const int code : selection())
        if (const ObjectRecord *selected = object(code))
            found.push_back(selected);
    return found;
}

const ObjectRecord *PageEditor::reference() const
{
    return selection().isEmpty() ? nullptr : object(selection().first());
}

bool PageEditor::SelectionRotatable() const
{
    return std::ranges::all_of(selectedObjects(), [](const ObjectRecord *selected) { return canTurn(selected->type); });
}

void PageEditor::select(const QList<int> &codes)
{
    QList<int> fresh;
    std::unordered_set<int> taken;
    for (const int code : codes)
        if (object(code) && taken.insert(code).second)
            fresh.append(code);
    QList<int> &selected = selections[pageShown];
    if (std::ranges::equal(selected, fresh))
        return;
    selected = fresh;
    tell(PageChange::Selection);
}

void PageEditor::toggle(int code)
{
    QList<int> codes = selection();
    if (!codes.removeOne(code))
        codes.append(code);
    select(codes);
}

Result<> PageEditor::mayChange() const
{
    if (project.Saving || !page().code)
        return Error::givenUp();
    return {};
}

void PageEditor::beginUndo(char kind)
{
    if (!kind || begunKinds.contains(kind))
        return;
    if (steps > 0)
        begunKinds.append(kind);
    forgetUndo(kind);
}

void PageEditor::forgetUndo(char kind)
{
    project.Journal.clear(page().code, kind);
    if (kind == UndoJournal::Moved)
        project.Journal.clear(page().code, UndoJournal::ResizedByMove);
    tell(PageChange::Journal);
}

void PageEditor::keep(char kind, const ObjectRecord &object)
{
    if (!kind)
        return;
    project.Journal.save(kind, object);
    tell(PageChange::Journal);
}

Result<> PageEditor::store(const ObjectRecord &object)
{
    if (!rows.locate(QStringLiteral("CODPAGE;CODOBJECT"), {object.page, object.code}))
        return Error{QStringLiteral("O objeto %1 não existe mais").arg(object.description)};
    setRow(rows, object);
    auto posted = rows.post();
    if (!posted)
        rows.cancel();
    return posted;
}

Result<> PageEditor::append(const ObjectRecord &object)
{
    return project.tables()[ProjectTable::Objects]->appendRow(cellsOf(object));
}

Result<> PageEditor::change(const QList<int> &codes, char kind, const std::function<void(ObjectRecord &)> &work)
{
    if (auto may = mayChange(); !may)
        return may;
    std::vector<std::pair<ObjectRecord, ObjectRecord>> edits;
    for (const int code : codes) {
        const ObjectRecord *before = object(code);
        if (!before)
            continue;
        edits.emplace_back(*before, *before);
        ObjectRecord &after = edits.back().second;
        work(after);
        after.page = before->page;
        after.code = before->code;
    }
    for (size_t i = 0; i < edits.size(); ++i) {
        auto stored = store(edits[i].second);
        if (stored)
            continue;
        while (i-- > 0)
            (void)store(edits[i].first);
        return stored;
    }
    beginUndo(kind);
    for (const auto &[before, after] : edits) {
        keep(kind, before);
        if (kind == UndoJournal::Moved && (before.width != after.width || before.height != after.height))
            keep(UndoJournal::ResizedByMove, before);
    }
    project.Modified = true;
    return {};
}

Result<int> PageEditor::insert(ObjectRecord object, const std::function<void(ObjectRecord &)> &named)
{
    if (auto may = mayChange(); !may)
        return may.error();
    const auto numbers = project.PageCounters.NextObjectNumbers(page().code, object.type);
    if (!numbers)
        return numbers.error();
    object.page = page().code;
    object.code = numbers->code;
    object.order = numbers->order;
    object.description = kindName(object.type) + QString::number(numbers->name);
    object.left = std::max(object.left, page().x.leftMargin);
    object.top = std::max(object.top, page().x.topMargin);
    if (named)
        named(object);
    if (auto added = append(object); !added)
        return added.error();
    project.Modified = true;
    return object.code;
}

Result<> PageEditor::remove(const QList<int> &codes)
{
    if (auto may = mayChange(); !may)
        return may;
    beginUndo(UndoJournal::Deleted);
    for (const int code : codes) {
        const ObjectRecord *known = object(code);
        if (!known)
            continue;
        const ObjectRecord gone = *known;
        if (!rows.locate(QStringLiteral("CODPAGE;CODOBJECT"), {gone.page, gone.code}) || !rows.remove())
            return Error{QStringLiteral("O objeto %1 não pôde ser excluído").arg(gone.description)};
        keep(UndoJournal::Deleted, gone);
        // A new object may get its number.
        for (const char kind : {UndoJournal::Moved, UndoJournal::Resized, UndoJournal::ResizedByMove})
            project.Journal.forget(gone.page, gone.code, kind);
    }
    recount();
    project.Modified = true;
    return {};
}

void PageEditor::recount()
{
    project.PageCounters.addPage(page().code);
    for (const ObjectRecord &known : objects())
        project.PageCounters.countObject(known);
}

Result<> PageEditor::undo(char kind)
{
    if (auto may = mayChange(); !may)
        return may;
    const std::vector<ObjectRecord> saved = project.Journal.rows(page().code, kind);
    QList<int> back;
    if (kind == UndoJournal::Deleted) {
        for (const ObjectRecord &row : saved) {
            const auto inserted = insert(row);
            if (!inserted)
                return inserted.error();
            back.append(*inserted);
        }
    } else {
        std::map<int, const ObjectRecord *> before;
        for (const ObjectRecord &row : saved) {
            before[row.code] = &row;
            back.append(row.code);
        }
        std::map<int, QSize> sizes;
        for (const ObjectRecord &row : project.Journal.rows(
                 page().code, kind == UndoJournal::Moved ? UndoJournal::ResizedByMove : UndoJournal::Resized))
            sizes[row.code] = {row.width, row.height};
        const PageGeometry x = page().x;
        auto restored = change(back, 0, [&](ObjectRecord &object) {
            const ObjectRecord &row = *before[object.code];
            if (const auto size = sizes.find(object.code); size != sizes.end()) {
                object.width = size->second.width();
                object.height = size->second.height();
            }
            if (kind == UndoJournal::Moved) {
                object.left = std::max(row.left, x.leftMargin);
                object.top = std::max(row.top, x.topMargin);
            }
        });
        if (!restored)
            return restored;
    }
    forgetUndo(kind);
    select(back);
    project.Modified = true;
    return {};
}

void PageEditor::storeMeasuredSize(int code, QSize size)
{
    const ObjectRecord *known = object(code);
    if (!known || project.Saving || QSize(known->width, known->height) == size)
        return;
    ObjectRecord measured = *known;
    measured.width = size.width();
    measured.height = size.height();
    measuring = true;
    (void)store(measured); // of no consequence: the next drawing measures again
    measuring = false;
}
