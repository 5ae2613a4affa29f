#include "tables/datasetprivate.h"

#include "platform/text.h"

#include <algorithm>

void Dataset::Private::openTable(TablePointer next)
{
    if (rows)
        std::erase(rows->observers, this);
    table = std::move(next);
    rows = table ? &table->storage() : nullptr;
    state = rows ? State::Browse : State::Closed;
    standing = false;
    order = nullptr;
    nameColumns();
    changedRows.clear();
    tellState = tellRow = true;
    if (!rows) {
        moved();
        return;
    }
    rows->look();
    rows->observers.push_back(this); // not before: it has no order yet for what others have changed
    // What was set for another table and doesn't fit this one shows the rows by their key, or none of them.
    searched = rows->primary().positions;
    if (const auto resolved = resolveOrder(); !resolved)
        qWarning("%s", qUtf8Printable(resolved.error().text));
    sortRows();
    showFirst();
}

Result<> Dataset::Private::resolveOrder()
{
    const Schema &schema = rows->schema;
    QStringList names = orderText.split(u';', Qt::SkipEmptyParts);
    if (names.size() == 1 && schema.position(names.first().trimmed()) < 0) {
        if (sameText(orderText, schema.name))
            names.clear(); // the key's index is called like the table
        for (const IndexDefinition &index : schema.indexes)
            if (sameText(index.name, orderText))
                names = index.columns;
    }
    std::vector<int> positions;
    for (const QString &name : names) {
        const int position = schema.position(name.trimmed());
        if (position < 0 || rows->places[size_t(position)].isBlob())
            return Error{QStringLiteral("A tabela %1 não tem a ordem %2").arg(schema.name, orderText)};
        positions.push_back(position);
    }
    searched = positions.empty() ? rows->primary().positions : positions;
    return {};
}

// Rows that belong to a master's row have equal link columns, so these may lead the order: the rows lie together then.
void Dataset::Private::sortRows()
{
    if (!rows)
        return;
    links.clear();
    for (const QString &name : linkColumns)
        links.push_back(std::max(0, rows->schema.position(name.trimmed())));
    link = rows->emptyRow();
    linked = false;
    std::vector<int> sorted = links;
    const bool byKey = searched == rows->primary().positions;
    for (const int position : searched)
        if (std::find(sorted.begin(), sorted.end(), position) == sorted.end())
            sorted.push_back(position);
    order = &rows->order(byKey && links.empty() ? std::vector<int>() : sorted);
    rangeVersion = placeVersion = 0;
    if (master)
        follow();
}

void Dataset::Private::updateRange()
{
    if (rangeVersion == order->version)
        return;
    rangeVersion = order->version;
    if (!master)
        std::tie(firstPlace, lastPlace) = std::pair(0, int(order->rows.size()));
    else if (linked)
        std::tie(firstPlace, lastPlace) = rows->range(*order, link.view(), int(links.size()));
    else
        firstPlace = lastPlace = 0;
}

bool Dataset::Private::inRange(int place)
{
    updateRange();
    return place >= firstPlace && place < lastPlace;
}

int Dataset::Private::nextShown(int from)
{
    updateRange();
    for (int i = std::max(from, firstPlace); i < lastPlace; ++i)
        if (shown(order->rows[size_t(i)]))
            return i;
    return -1;
}

int Dataset::Private::previousShown(int from)
{
    updateRange();
    for (int i = std::min(from, lastPlace - 1); i >= firstPlace; --i)
        if (shown(order->rows[size_t(i)]))
            return i;
    return -1;
}

void Dataset::Private::showFirst()
{
    stand(nextShown(0));
    otherRows = true;
    moved();
}

int Dataset::Private::place()
{
    if (placeVersion != order->version) {
        currentPlace = rows->placeOf(*order, current);
        placeVersion = order->version;
    }
    return currentPlace;
}

void Dataset::Private::stand(int place)
{
    const quint32 slot = place < 0 ? 0 : order->rows[size_t(place)];
    const bool same = standing == (place >= 0) && (!standing || slot == current);
    standing = place >= 0;
    current = slot;
    currentPlace = place;
    placeVersion = order->version;
    if (!same)
        moved();
}

void Dataset::Private::standNear(int place)
{
    const int next = nextShown(place);
    stand(next >= 0 ? next : previousShown(place - 1));
    moved();
}

bool Dataset::Private::standOn(quint32 slot)
{
    const int found = rows->placeOf(*order, slot);
    if (!inRange(found) || !shown(slot))
        return false;
    stand(found);
    return true;
}

void Dataset::Private::addFollowers(std::vector<std::pair<QPointer<Dataset>, qint64>> &places) const
{
    for (Dataset *detail : details) {
        places.emplace_back(detail, detail->bookmark());
        detail->d->addFollowers(places);
    }
}

void Dataset::Private::moved()
{
    tellRow = true;
    for (Dataset *detail : details)
        detail->d->follow();
}

void Dataset::Private::follow()
{
    if (!rows)
        return;
    RowContent wanted = rows->emptyRow();
    bool complete = master->d->hasRow() && masterColumns.size() == linkColumns.size();
    for (size_t i = 0; complete && i < links.size(); ++i) {
        const QVariant value = master->row().value(masterColumns[qsizetype(i)].trimmed());
        complete = value.isValid() && putValue(rows->places[size_t(links[i])], value, wanted, Fit::Exact);
    }
    if (!complete)
        wanted = rows->emptyRow();
    if (complete == linked && (!complete || wanted.fixed == link.fixed))
        return;
    linked = complete;
    link = std::move(wanted);
    rangeVersion = 0;
    showFirst();
}

void Dataset::Private::noteChange(quint32 slot)
{
    if (const qint64 mark = rows->bookmark(slot); changedRows.isEmpty() || changedRows.last() != mark)
        changedRows.append(mark);
}

void Dataset::Private::rowChanging(quint32 slot)
{
    noteChange(slot); // while a row that goes has its name
    if (standing && slot == current)
        place();
}

void Dataset::Private::rowChanged(quint32 slot)
{
    if (rows->exists(slot))
        noteChange(slot);
    if (!standing) {
        if (rows->exists(slot))
            showFirst();
        return;
    }
    if (slot != current)
        return;
    if (!rows->exists(slot)) {
        standNear(currentPlace);
        return;
    }
    const int before = currentPlace, now = place();
    if (inRange(now) && shown(slot))
        moved();
    else
        standNear(now <= before ? before + 1 : before);
}

bool Dataset::Private::isHeld() const
{
    return holds > 0 || (master && master->d->isHeld());
}

void Dataset::Private::tell()
{
    if (isHeld())
        return;
    const QPointer<Dataset> alive(q);
    otherRows = false;
    if (std::exchange(tellState, false))
        emit q->stateChanged();
    if (alive && std::exchange(tellRow, false))
        emit q->rowChanged();
    if (alive && !changedRows.isEmpty())
        emit q->rowsChanged(std::exchange(changedRows, {}));
    if (!alive)
        return;
    std::vector<QPointer<Dataset>> followers(details.begin(), details.end());
    for (const auto &detail : followers)
        if (detail)
            detail->d->tell();
}

void Dataset::Private::tellSoon()
{
    QMetaObject::invokeMethod(
        q, [this] { tell(); }, Qt::QueuedConnection);
}

bool Dataset::Private::leaveEdit()
{
    for (Dataset *detail : std::vector(details))
        if (!detail->d->leaveEdit())
            return false;
    if (!isEditing())
        return true;
    if (modified)
        return bool(q->post());
    q->cancel();
    return true;
}

bool Dataset::Private::put(int position, const QVariant &value)
{
    if (position < 0 || size_t(position) >= rows->places.size())
        return false;
    q->edit();
    if (!isEditing())
        return true; // whoever was told closed the table
    const bool fits = putValue(rows->places[size_t(position)], value, pending);
    modified = true;
    for (Dataset *detail : details)
        detail->d->follow();
    if (!isHeld())
        emit q->cellChanged(rows->schema.columns[size_t(position)].name);
    for (Dataset *detail : std::vector(details))
        detail->d->tell();
    return fits;
}

Result<> Dataset::Private::save(quint32 &slot)
{
    if (state == State::Insert) {
        const auto inserted = rows->insert(pending);
        if (!inserted)
            return inserted.error();
        slot = *inserted;
        return {};
    }
    if (!rows->find(edited, slot))
        return Error{QStringLiteral("O registro foi excluído enquanto era alterado")};
    // Only what was changed here: the row may have other new values meanwhile.
    RowContent row = rows->content(slot);
    bool changed = false;
    for (const CellPlace &column : rows->places) {
        if (sameCell(column, pending.view(), original.view(), false))
            continue;
        changed = true;
        if (column.isBlob())
            row.blobs[size_t(column.blob)] = pending.blobs[size_t(column.blob)];
        else
            std::copy_n(pending.bytes() + column.offset, column.width, row.bytes() + column.offset);
    }
    return changed ? rows->update(slot, row) : Result<>();
}

void Dataset::Private::endEdit()
{
    state = State::Browse;
    modified = false;
    tellState = true;
    moved();
}
