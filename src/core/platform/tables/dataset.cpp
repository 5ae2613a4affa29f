#include "platform/dataset.h"

#include "platform/text.h"
#include "tables/datasetprivate.h"

Dataset::Dataset(TablePointer table, QObject *parent) : QObject(parent), d(std::make_unique<Private>(this))
{
    if (table)
        d->openTable(std::move(table));
}

Dataset::~Dataset()
{
    if (d->rows)
        std::erase(d->rows->observers, d.get());
    if (d->master)
        std::erase(d->master->d->details, this);
    for (Dataset *detail : d->details)
        detail->d->master = nullptr;
}

void Dataset::setTable(TablePointer table)
{
    if (!table && !d->table)
        return;
    d->openTable(std::move(table));
    d->tell();
}

TablePointer Dataset::table() const
{
    return d->table;
}

Dataset::State Dataset::state() const
{
    return d->state;
}

Result<> Dataset::setOrder(const QString &columnsOrIndex)
{
    if (!d->leaveEdit())
        return Error{QStringLiteral("O registro alterado não pôde ser gravado")};
    const QString before = std::exchange(d->orderText, columnsOrIndex);
    if (!d->rows)
        return {};
    if (auto resolved = d->resolveOrder(); !resolved) {
        d->orderText = before;
        return resolved;
    }
    d->rows->look();
    d->sortRows();
    d->showFirst();
    d->tell();
    return {};
}

QString Dataset::order() const
{
    return d->orderText;
}

Result<> Dataset::setFilter(std::function<bool(const Row &)> filter)
{
    if (!d->leaveEdit())
        return Error{QStringLiteral("O registro alterado não pôde ser gravado")};
    d->filter = std::move(filter);
    if (d->rows) {
        d->rows->look();
        d->showFirst();
        d->tell();
    }
    return {};
}

void Dataset::setMaster(Dataset *master, const QString &masterColumns, const QString &columns)
{
    if (d->master)
        std::erase(d->master->d->details, this);
    d->master = master;
    d->masterColumns = master ? masterColumns.split(u';') : QStringList();
    d->linkColumns = master ? columns.split(u';') : QStringList();
    if (master)
        master->d->details.push_back(this);
    if (d->rows) {
        d->sortRows();
        d->showFirst();
        d->tell();
    }
}

bool Dataset::first()
{
    if (!d->rows || !d->leaveEdit())
        return false;
    d->rows->look();
    d->stand(d->nextShown(0));
    d->tell();
    return d->standing;
}

bool Dataset::last()
{
    if (!d->rows || !d->leaveEdit())
        return false;
    d->rows->look();
    d->updateRange();
    d->stand(d->previousShown(d->lastPlace - 1));
    d->tell();
    return d->standing;
}

bool Dataset::next()
{
    if (!d->rows || !d->leaveEdit())
        return false;
    const int place = d->standing ? d->nextShown(d->place() + 1) : -1;
    if (place < 0)
        return false;
    d->stand(place);
    d->tell();
    return true;
}

bool Dataset::previous()
{
    if (!d->rows || !d->leaveEdit())
        return false;
    const int place = d->standing ? d->previousShown(d->place() - 1) : -1;
    if (place < 0)
        return false;
    d->stand(place);
    d->tell();
    return true;
}

bool Dataset::isEmpty() const
{
    return !d->hasRow();
}

int Dataset::count() const
{
    if (!d->rows)
        return 0;
    d->rows->look();
    d->updateRange();
    if (!d->filter)
        return d->lastPlace - d->firstPlace;
    const auto from = d->order->rows.begin();
    return int(std::count_if(from + d->firstPlace, from + d->lastPlace, [&](quint32 slot) { return d->shown(slot); }));
}

int Dataset::position() const
{
    if (d->state == State::Insert)
        return count() + 1;
    if (!d->standing)
        return 0;
    const int place = d->place();
    d->updateRange();
    if (!d->filter)
        return place - d->firstPlace + 1;
    const auto from = d->order->rows.begin();
    return int(std::count_if(from + d->firstPlace, from + place + 1, [&](quint32 slot) { return d->shown(slot); }));
}

bool Dataset::find(const QVariantList &key)
{
    if (!d->rows || key.isEmpty() || size_t(key.size()) > d->searched.size() || !d->leaveEdit())
        return false;
    d->rows->look();
    RowContent wanted = d->link;
    int columnCount = int(d->links.size());
    for (qsizetype i = 0; i < key.size(); ++i) {
        const int column = d->searched[size_t(i)];
        const CellPlace &place = d->rows->places[size_t(column)];
        if (!putValue(place, key[i], wanted, Fit::Exact))
            return false;
        if (std::find(d->links.begin(), d->links.end(), column) == d->links.end())
            ++columnCount;
        else if (!sameCell(place, wanted.view(), d->link.view(), false))
            return false; // a row of another master
    }
    const auto [from, to] = d->rows->range(*d->order, wanted.view(), columnCount);
    const int found = d->nextShown(from);
    if (found < 0 || found >= to)
        return false;
    d->stand(found);
    d->tell();
    return true;
}

bool Dataset::locate(const QString &columns, const QVariantList &values, bool ignoreCase)
{
    const QStringList names = columns.split(u';', Qt::SkipEmptyParts);
    if (!d->rows || names.isEmpty() || names.size() != values.size() || !d->leaveEdit())
        return false;
    d->rows->look();
    RowContent wanted = d->rows->emptyRow();
    std::vector<int> positions;
    for (qsizetype i = 0; i < names.size(); ++i) {
        const int position = d->rows->schema.position(names[i].trimmed());
        if (position < 0 || !putValue(d->rows->places[size_t(position)], values[i], wanted, Fit::Exact))
            return false;
        positions.push_back(position);
    }
    const auto matches = [&](quint32 slot) {
        const RowView row = d->rows->row(slot);
        return std::all_of(positions.begin(), positions.end(), [&](int position) {
            return sameCell(d->rows->places[size_t(position)], row, wanted.view(), ignoreCase);
        });
    };
    // The columns of the key name one row: no need to look at the others.
    int place = -1;
    if (!ignoreCase && std::is_permutation(positions.begin(), positions.end(), d->rows->primary().positions.begin(),
                                           d->rows->primary().positions.end())) {
        if (const int found = d->rows->findKey(wanted.view()); found >= 0)
            place = d->rows->placeOf(*d->order, d->rows->primary().rows[size_t(found)]);
        if (place >= 0 && !(d->inRange(place) && d->shown(d->order->rows[size_t(place)])))
            place = -1;
    } else {
        place = d->nextShown(0);
        while (place >= 0 && !matches(d->order->rows[size_t(place)]))
            place = d->nextShown(place + 1);
    }
    if (place < 0)
        return false;
    d->stand(place);
    d->tell();
    return true;
}

qint64 Dataset::bookmark() const
{
    return d->standing && d->state != State::Insert ? d->rows->bookmark(d->current) : -1;
}

bool Dataset::goTo(qint64 bookmark)
{
    quint32 slot = 0;
    if (!d->rows || !d->leaveEdit() || !d->rows->find(bookmark, slot) || !d->standOn(slot))
        return false;
    d->tell();
    return true;
}

qint64 Dataset::bookmarkAt(int position) const
{
    if (!d->rows || position < 1)
        return -1;
    d->rows->look();
    d->updateRange();
    int place = d->firstPlace + position - 1;
    if (d->filter)
        for (place = d->nextShown(0); place >= 0 && --position > 0;)
            place = d->nextShown(place + 1);
    return place < 0 || place >= d->lastPlace ? -1 : d->rows->bookmark(d->order->rows[size_t(place)]);
}

bool Dataset::exists(qint64 bookmark) const
{
    quint32 slot = 0;
    return d->rows && d->rows->find(bookmark, slot);
}

Row Dataset::row(qint64 bookmark) const
{
    Row row;
    row.owner = this;
    row.mark = bookmark > 0 ? bookmark : -1;
    return row;
}

Row Dataset::row() const
{
    Row row;
    row.owner = this;
    return row;
}

void Dataset::edit()
{
    if (d->state != State::Browse)
        return;
    d->rows->look();
    if (!d->standing) {
        append();
        return;
    }
    d->pending = d->original = d->rows->content(d->current);
    d->edited = d->rows->bookmark(d->current);
    d->modified = false;
    d->state = State::Edit;
    d->tellState = true;
    d->tell();
}

bool Dataset::append()
{
    if (!d->rows || !d->leaveEdit())
        return false;
    d->pending = d->link; // all null, but for the master's values
    d->state = State::Insert;
    d->tellState = true;
    d->moved();
    d->tell();
    emit inserting();
    d->modified = false; // a row that holds defaults only is not kept when the cursor moves on
    return true;
}

void Dataset::set(Column column, const QVariant &value)
{
    if (!d->put(d->columns.position(column.name), value))
        qWarning("No place for \"%s\" in column %s", qUtf8Printable(value.toString()), column.name);
}

void Dataset::set(QStringView column, const QVariant &value)
{
    if (!d->put(d->position(column), value))
        qWarning("No place for \"%s\" in column %s", qUtf8Printable(value.toString()),
                 qUtf8Printable(column.toString()));
}

Result<> Dataset::post()
{
    if (!d->isEditing())
        return {};
    emit aboutToPost();
    if (!d->isEditing())
        return Error::givenUp();
    if (d->state == State::Edit && !d->modified) {
        cancel(); // nothing to keep: the table stays as it was, also in the eyes of whoever saves it
        return {};
    }
    const TablePointer kept = d->table; // whoever is told may close this dataset
    quint32 slot = 0;
    ++d->holds;
    const auto saved = d->rows->change([&] { return d->save(slot); });
    if (saved && d->rows) {
        d->endEdit();
        if (!d->standOn(slot))
            d->standNear(d->rows->placeOf(*d->order, slot));
    }
    --d->holds;
    d->tell();
    return saved;
}

void Dataset::cancel()
{
    if (!d->isEditing())
        return;
    d->endEdit();
    d->tell();
}

bool Dataset::remove()
{
    if (d->state == State::Insert) {
        cancel();
        return true;
    }
    if (!d->standing)
        return false;
    if (d->state == State::Edit)
        d->endEdit();
    const TablePointer kept = d->table;
    const qint64 mark = d->rows->bookmark(d->current);
    const auto removed = d->rows->change([&]() -> Result<> {
        if (quint32 slot = 0; d->rows->find(mark, slot))
            d->rows->remove(slot);
        return {};
    });
    return bool(removed);
}

int Dataset::removeAll()
{
    if (!d->rows)
        return 0;
    if (d->isEditing())
        cancel();
    d->rows->look();
    std::vector<qint64> marks;
    for (int i = d->nextShown(0); i >= 0; i = d->nextShown(i + 1))
        marks.push_back(d->rows->bookmark(d->order->rows[size_t(i)]));
    const TablePointer kept = d->table;
    const auto removed = d->rows->change([&]() -> Result<> {
        for (auto mark = marks.rbegin(); mark != marks.rend(); ++mark)
            if (quint32 slot = 0; kept->storage().find(*mark, slot))
                kept->storage().remove(slot);
        return {};
    });
    return removed ? int(marks.size()) : 0;
}

void Dataset::forEach(const std::function<void(Dataset &)> &work)
{
    if (!d->rows || !d->leaveEdit())
        return;
    d->rows->look();
    std::vector<qint64> marks;
    for (int i = d->nextShown(0); i >= 0; i = d->nextShown(i + 1))
        marks.push_back(d->rows->bookmark(d->order->rows[size_t(i)]));
    const qint64 before = bookmark();
    std::vector<std::pair<QPointer<Dataset>, qint64>> followers;
    d->addFollowers(followers);
    holdControls();
    for (const auto &[follower, place] : followers)
        follower->holdControls();
    bool posted = true;
    for (const qint64 mark : marks) {
        if (!goTo(mark)) {
            if (d->isEditing())
                break;
            continue; // the work removed it
        }
        work(*this);
        if (posted = d->leaveEdit(); !posted)
            break;
    }
    if (posted)
        (void)goTo(before);
    for (const auto &[follower, place] : followers) {
        if (!follower)
            continue;
        if (posted && (place < 0 ? follower->isEmpty() : follower->goTo(place)))
            follower->d->otherRows = false;
        follower->releaseControls();
    }
    releaseControls();
}

void Dataset::calculate(const QString &column, std::function<QVariant(const Row &)> rule)
{
    std::erase_if(d->calculated, [&](const CalculatedColumn &known) { return sameText(known.name, column); });
    d->calculated.push_back({column, std::move(rule)});
    d->nameColumns();
}

void Dataset::holdControls()
{
    if (d->holds++ == 0)
        d->held = {bookmark(), d->rows ? d->rows->changes : 0, d->tellRow};
}

void Dataset::releaseControls()
{
    if (d->holds == 0 || --d->holds > 0)
        return;
    if (d->rows && !d->otherRows && d->held.changes == d->rows->changes && d->held.row == bookmark())
        d->tellRow = d->held.tellRow;
    d->tell();
}
