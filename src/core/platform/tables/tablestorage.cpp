/*
 * Holds the rows of a table in flat arrays indexed by slot, and beside them sorted lists of slots,
 * one per order. The first order is by the key, or by age without one, and also serves as the list
 * of existing rows. Places in an order are found by binary search over the stored bytes, so a row
 * must leave an order before its compared bytes or its age change, and enter it again afterwards.
 * Observers hear of each change row by row, and are told once the outermost change is done.
 */
#include "tables/tablestorage.h"

#include <algorithm>
#include <cstring>
#include <numeric>

Error repeatedKey()
{
    return {QStringLiteral("Já existe um registro com esta chave")};
}

namespace {

// Memos and pictures take 0 bytes of the row. Text sizes are forced into 1 to 255, so 0 becomes 1
// and 300 becomes 255.
int widthOf(const ColumnDefinition &column)
{
    switch (column.type) {
    case ColumnType::Text:
        return std::clamp(column.size, 1, 255);
    case ColumnType::Date:
    case ColumnType::Long:
        return 4;
    case ColumnType::Short:
        return 2;
    case ColumnType::Number:
        return 8;
    case ColumnType::Logical:
        return 1;
    case ColumnType::Memo:
    case ColumnType::Graphic:
        break;
    }
    return 0;
}

// A table of memos alone has rows without bytes, and those have no address.
int compareBytes(const uchar *a, const uchar *b, int count)
{
    return count == 0 ? 0 : std::memcmp(a, b, size_t(count));
}

// Ages have 64 bits; cutting their difference down to int could lose its sign, or turn 2^32 into
// 0.
int sign(qint64 difference)
{
    return difference < 0 ? -1 : difference > 0;
}

} // namespace

// Looks at the first columnCount columns only, which lets a probe with just those filled find all
// rows that begin alike. columnCount must not exceed the columns of the order.
int TableOrder::compare(RowView a, RowView b, int columnCount) const
{
    for (int i = 0; i < columnCount; ++i) {
        const CellPlace &column = columns[size_t(i)];
        const uchar *x = a.fixed + column.offset, *y = b.fixed + column.offset;
        if (!ignoreCase || column.type != ColumnType::Text) {
            if (const int difference = std::memcmp(x, y, size_t(column.width)))
                return difference;
            continue;
        }
        // Folded byte by byte over the full width; the zeros behind a short text take part, so it
        // sorts before a longer one that begins the same.
        for (int k = 0; k < column.width; ++k)
            if (const int difference = x[k] == y[k] ? 0 : int(upperByte(x[k])) - int(upperByte(y[k])))
                return difference;
    }
    return 0;
}

Table::Storage::Storage(Schema given) : schema(std::move(given))
{
    auto first = std::make_unique<TableOrder>();
    for (size_t i = 0; i < schema.columns.size(); ++i) {
        const ColumnDefinition &column = schema.columns[i];
        // Each column starts where the one before ended: a text of 10, a memo and a long lie at 0,
        // 10 and 10, and the row has 14 bytes.
        CellPlace place{column.type, rowBytes, widthOf(column)};
        if (column.type == ColumnType::Memo || column.type == ColumnType::Graphic)
            place.blob = blobCount++;
        rowBytes += place.width;
        places.push_back(place);
        if (int(i) < schema.keyColumns) {
            first->columns.push_back(place);
            first->positions.push_back(int(i));
            // Ends up as the end of the last key column. The key is thus the front of the row and
            // can be compared in one piece.
            keyBytes = rowBytes;
        }
    }
    orders.push_back(std::move(first));
}

RowContent Table::Storage::emptyRow() const
{
    return {QByteArray(rowBytes, '\0'), std::vector<QByteArray>(size_t(blobCount))};
}

// A copy, unlike row(), whose pointers fail when the arrays grow and show other bytes when the
// slot is reused.
RowContent Table::Storage::content(quint32 slot) const
{
    const RowView view = row(slot);
    return {QByteArray(reinterpret_cast<const char *>(view.fixed), rowBytes), {view.blobs, view.blobs + blobCount}};
}

bool Table::Storage::find(qint64 bookmark, quint32 &slot) const
{
    // The low 28 bits are the slot, those above the age: slot 5 with age 3 has the bookmark 3 *
    // 2^28 + 5 = 805306373. A reused slot has a new age, so an old bookmark no longer fits. The
    // slot is set even when the answer is false.
    slot = quint32(bookmark & ((qint64(1) << SlotBits) - 1));
    return bookmark > 0 && exists(slot) && ages[slot] == bookmark >> SlotBits;
}

// Key and age settle ties, and ages don't repeat, so two different rows never compare equal.
// Binary search can therefore find one exact row among many with the same values.
int Table::Storage::compareFully(const TableOrder &order, quint32 a, quint32 b) const
{
    const RowView x = row(a), y = row(b);
    if (const int difference = order.compare(x, y, int(order.columns.size())))
        return difference;
    if (const int difference = compareBytes(x.fixed, y.fixed, keyBytes))
        return difference;
    return sign(ages[a] - ages[b]);
}

int Table::Storage::insertionPlace(const TableOrder &order, quint32 slot) const
{
    const auto &sorted = order.rows;
    // Rows that arrive in ascending order go to the end without a search.
    if (sorted.empty() || compareFully(order, sorted.back(), slot) < 0)
        return int(sorted.size());
    return int(std::lower_bound(sorted.begin(), sorted.end(), slot,
                                [&](quint32 a, quint32 b) { return compareFully(order, a, b) < 0; }) -
               sorted.begin());
}

// For a row that is in the order; its bytes and age must still be those it was entered with.
int Table::Storage::placeOf(const TableOrder &order, quint32 slot) const
{
    return !order.rows.empty() && order.rows.back() == slot ? int(order.rows.size()) - 1 : insertionPlace(order, slot);
}

void Table::Storage::enter(TableOrder &order, quint32 slot)
{
    order.rows.insert(order.rows.begin() + insertionPlace(order, slot), slot);
    ++order.version;
}

void Table::Storage::leave(TableOrder &order, quint32 slot)
{
    order.rows.erase(order.rows.begin() + placeOf(order, slot));
    ++order.version;
}

std::pair<int, int> Table::Storage::range(const TableOrder &order, RowView probe, int columnCount) const
{
    const auto &sorted = order.rows;
    const auto first = std::lower_bound(sorted.begin(), sorted.end(), probe, [&](quint32 slot, const RowView &wanted) {
        return order.compare(row(slot), wanted, columnCount) < 0;
    });
    // The arguments come the other way round than in lower_bound. With values 1, 2, 2, 5 a probe
    // of 2 gives [1, 3), and a probe of 3 gives the empty [3, 3).
    const auto last = std::upper_bound(first, sorted.end(), probe, [&](const RowView &wanted, quint32 slot) {
        return order.compare(wanted, row(slot), columnCount) < 0;
    });
    return {int(first - sorted.begin()), int(last - sorted.begin())};
}

int Table::Storage::findKey(RowView probe) const
{
    const auto [first, last] = range(primary(), probe, schema.keyColumns);
    // Without key columns every row equals the probe, so the range alone would report a match.
    return schema.keyColumns > 0 && first < last ? first : -1;
}

const TableOrder &Table::Storage::order(const std::vector<int> &columns)
{
    // The leading columns of the key need no order of their own: with the key 0, 1, 2 the first
    // order also serves 0, 1, but not 1 or 0, 2.
    std::vector<int> key(primary().positions);
    key.resize(std::min(key.size(), columns.size()));
    if (key == columns)
        return primary();
    // The test of ignoreCase passes over the first order, which tells upper from lower case.
    for (const auto &known : orders)
        if (known->ignoreCase && known->positions == columns)
            return *known;

    auto made = std::make_unique<TableOrder>();
    made->ignoreCase = true;
    made->positions = columns;
    for (const int column : columns)
        made->columns.push_back(places[size_t(column)]);
    // The first order lists every existing row and no free slot.
    made->rows = primary().rows;
    std::sort(made->rows.begin(), made->rows.end(),
              [&](quint32 a, quint32 b) { return compareFully(*made, a, b) < 0; });
    // From here on each insert, update and removal keeps it sorted. The vector holds pointers, so
    // references given out earlier survive its growth.
    orders.push_back(std::move(made));
    return *orders.back();
}

Result<quint32> Table::Storage::insert(const RowContent &content)
{
    // Checked before anything is touched: a refused row leaves no trace.
    if (findKey(content.view()) >= 0)
        return repeatedKey();
    quint32 slot = quint32(ages.size());
    if (!free.empty()) {
        slot = free.back();
        free.pop_back();
    } else {
        // A slot of 2^28 or more would run into the bits of the age in a bookmark.
        if (slot >> SlotBits)
            return Error{QStringLiteral("A tabela %1 está cheia").arg(schema.name)};
        ages.push_back(0);
        cells.resize(cells.size() + size_t(rowBytes));
        blobs.resize(blobs.size() + size_t(blobCount));
    }
    // Age and bytes must be in place before the row enters the orders, because entering compares
    // them.
    ages[slot] = ++lastAge;
    std::copy_n(content.view().fixed, rowBytes, cells.data() + size_t(slot) * size_t(rowBytes));
    std::copy_n(content.blobs.data(), blobCount, blobs.data() + size_t(slot) * size_t(blobCount));
    for (const auto &order : orders)
        enter(*order, slot);
    announceChanged(slot);
    return slot;
}

Result<> Table::Storage::update(quint32 slot, const RowContent &content)
{
    const RowView before = row(slot), after = content.view();
    // This must be known before the copy below, since before points into the stored cells and
    // shows the new bytes afterwards.
    const bool newKey = compareBytes(before.fixed, after.fixed, keyBytes) != 0;
    // The key differs from the old one, so a row found here is another row.
    if (newKey && findKey(after) >= 0)
        return repeatedKey();
    announceChanging(slot);
    std::vector<TableOrder *> moved;
    // A new key moves the row in all orders, as it settles ties in each. An order left out here
    // keeps its version too.
    for (const auto &order : orders)
        if (newKey || order->compare(before, after, int(order->columns.size())) != 0)
            moved.push_back(order.get());
    // All leave before the bytes change; otherwise the search would look for the row in the wrong
    // place.
    for (TableOrder *order : moved)
        leave(*order, slot);
    std::copy_n(after.fixed, rowBytes, cells.data() + size_t(slot) * size_t(rowBytes));
    std::copy_n(content.blobs.data(), blobCount, blobs.data() + size_t(slot) * size_t(blobCount));
    for (TableOrder *order : moved)
        enter(*order, slot);
    announceChanged(slot);
    return {};
}

void Table::Storage::remove(quint32 slot)
{
    // Observers get this call while the row still exists, and the one at the end when it is gone.
    announceChanging(slot);
    for (const auto &order : orders)
        leave(*order, slot);
    ages[slot] = 0;
    // Emptied at once so that large memos are not held until the slot is used again.
    std::fill_n(blobs.begin() + std::ptrdiff_t(slot) * blobCount, blobCount, QByteArray());
    free.push_back(slot);
    announceChanged(slot);
}

void Table::Storage::clear()
{
    // From the back, where the place is known without a search and erasing shifts nothing in the
    // first order.
    while (rowCount() > 0)
        remove(primary().rows.back());
}

// The new row is zeroed and in no order until finishLoading. The pointers hold until the next row
// is added.
uchar *Table::Storage::addLoaded(QByteArray *&rowBlobs)
{
    const size_t slot = ages.size();
    ages.push_back(++lastAge);
    cells.resize(cells.size() + size_t(rowBytes));
    blobs.resize(blobs.size() + size_t(blobCount));
    rowBlobs = blobs.data() + slot * size_t(blobCount);
    return cells.data() + slot * size_t(rowBytes);
}

Result<> Table::Storage::finishLoading()
{
    TableOrder &order = *orders.front();
    // Takes every slot as a row, so nothing may have been removed before.
    order.rows.resize(ages.size());
    std::iota(order.rows.begin(), order.rows.end(), 0u);
    const auto before = [&](quint32 a, quint32 b) { return compareFully(order, a, b) < 0; };
    // A file already in key order is spared the sort.
    if (!std::is_sorted(order.rows.begin(), order.rows.end(), before))
        std::sort(order.rows.begin(), order.rows.end(), before);
    // After sorting, equal keys are neighbours, and one pass finds them.
    const auto sameKey = [&](quint32 a, quint32 b) { return order.compare(row(a), row(b), schema.keyColumns) == 0; };
    if (schema.keyColumns > 0 && std::adjacent_find(order.rows.begin(), order.rows.end(), sameKey) != order.rows.end())
        return repeatedKey();
    return {};
}

Result<> Table::Storage::takeRows(const Storage &newer)
{
    const auto same = [](const CellPlace &a, const CellPlace &b) { return a.type == b.type && a.width == b.width; };
    // Types and widths must match in sequence, as rows of both tables are compared and copied byte
    // by byte; names are not looked at.
    if (schema.keyColumns != newer.schema.keyColumns ||
        !std::equal(places.begin(), places.end(), newer.places.begin(), newer.places.end(), same))
        return Error{QStringLiteral("A tabela %1 foi trocada por outra").arg(schema.name)};
    // Keeps the inserts, updates and removals below from telling observers one by one.
    ++changesRunning;
    const bool keyed = schema.keyColumns > 0;
    // A copy, because removing changes the first order during the loop.
    const std::vector<quint32> mine = primary().rows, &theirs = newer.primary().rows;
    for (size_t i = mine.size(); i-- > 0;)
        if (keyed ? newer.findKey(row(mine[i])) < 0 : i >= theirs.size())
            remove(mine[i]);
    for (size_t i = 0; i < theirs.size(); ++i) {
        const RowContent content = newer.content(theirs[i]);
        // Without a key the order is by age, so updated rows keep their places and new ones come
        // last; place i still means the same row.
        const int place = keyed ? findKey(content.view()) : i < mine.size() ? int(i) : -1;
        if (place < 0) {
            (void)insert(content);
            continue;
        }
        const quint32 slot = primary().rows[size_t(place)];
        const bool changed = std::any_of(places.begin(), places.end(), [&](const CellPlace &column) {
            return !sameCell(column, row(slot), content.view(), false);
        });
        // Equal rows are left alone, so observers hear nothing about them.
        if (changed)
            (void)update(slot, content);
    }
    --changesRunning;
    return {};
}

// Runs over the list itself, so observers must not join or leave it during this call.
void Table::Storage::announceChanging(quint32 slot)
{
    for (TableObserver *observer : observers)
        observer->rowChanging(slot);
}

void Table::Storage::announceChanged(quint32 slot)
{
    ++changes;
    for (TableObserver *observer : observers)
        observer->rowChanged(slot);
    if (changesRunning == 0)
        tell();
}

// Walks a copy of the list, and looks each observer up again because an earlier one may have
// removed it in the meantime.
void Table::Storage::tell()
{
    // Whoever is told may open and close datasets of this table.
    for (TableObserver *observer : std::vector(observers))
        if (std::find(observers.begin(), observers.end(), observer) != observers.end())
            observer->tell();
}

Result<> Table::Storage::change(const std::function<Result<>()> &work)
{
    ++changesRunning;
    // Only the outermost change takes the lock and writes. A change made inside another finds the
    // counter at 2 and just runs, so that its work is written along with the outer one.
    const Result<> done = writeThrough && changesRunning == 1 ? writeThrough(work) : work();
    // Told after a failure as well, since the rows may have been replaced by those on disk.
    if (--changesRunning == 0)
        tell();
    return done;
}
