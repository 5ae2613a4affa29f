#pragma once

#include "platform/table.h"

#include <functional>

// Where a column lies in a row. Fixed columns are kept in the encoding of the table file: it sorts by plain comparison
// of bytes and is all zeros for null, so a file opens by copying and orders need no decoding. Memos and pictures, which
// have no bounds, lie apart.
struct CellPlace
{
    ColumnType type = ColumnType::Text;
    int offset = 0;
    int width = 0; // bytes in the row; 0 for memos and pictures
    int blob = -1; // number among the memos and pictures

    bool isBlob() const { return blob >= 0; }
};

struct RowView
{
    const uchar *fixed;
    const QByteArray *blobs;
};

struct RowContent
{
    QByteArray fixed;
    std::vector<QByteArray> blobs;

    uchar *bytes() { return reinterpret_cast<uchar *>(fixed.data()); }
    RowView view() const { return {reinterpret_cast<const uchar *>(fixed.constData()), blobs.data()}; }
};

// tablecells.cpp
qint64 integerAt(const CellPlace &place, RowView row); // 0 when null
double numberAt(const CellPlace &place, RowView row);
QString textAt(const CellPlace &place, RowView row);
bool isNullAt(const CellPlace &place, RowView row);
QVariant valueAt(const CellPlace &place, RowView row);
enum class Fit { Cut, Exact }; // Cut shortens texts and rounds numbers; Exact refuses what would not come back the same
// False, and null in the row, when the value can't be kept in such a column.
bool putValue(const CellPlace &place, const QVariant &value, RowContent &row, Fit fit = Fit::Cut);
uchar upperByte(uchar byte);
bool sameCell(const CellPlace &place, RowView a, RowView b, bool ignoreCase);

// The rows sorted by some columns, then by the key, then by age. Kept up to date by the storage, for all datasets.
struct TableOrder
{
    std::vector<CellPlace> columns;
    std::vector<int> positions;
    bool ignoreCase = false;
    std::vector<quint32> rows;
    quint64 version = 1; // another one when a row may have another place

    int compare(RowView a, RowView b, int columnCount) const;
};

// Whoever stands on a row. First all observers move, then all tell: nobody is told of half a change.
class TableObserver
{
public:
    virtual void rowChanging(quint32 slot) = 0;
    virtual void rowChanged(quint32 slot) = 0; // also after a removal, and for a new row
    virtual void tell() = 0;
    virtual void tellSoon() = 0; // when the work that is going on is done

protected:
    ~TableObserver() = default;
};

struct Table::Storage
{
    explicit Storage(Schema schema);

    Schema schema;
    std::vector<CellPlace> places;
    int rowBytes = 0, keyBytes = 0, blobCount = 0;
    quint64 changes = 0;

    RowView row(quint32 slot) const
    {
        return {cells.data() + size_t(slot) * size_t(rowBytes), blobs.data() + size_t(slot) * size_t(blobCount)};
    }
    RowContent content(quint32 slot) const;
    RowContent emptyRow() const;
    bool exists(quint32 slot) const { return slot < ages.size() && ages[slot] != 0; }
    int rowCount() const { return int(orders.front()->rows.size()); }

    // A bookmark names a row for as long as it exists, and no other row after it.
    qint64 bookmark(quint32 slot) const { return ages[slot] << SlotBits | slot; }
    bool find(qint64 bookmark, quint32 &slot) const;

    Result<quint32> insert(const RowContent &row);
    Result<> update(quint32 slot, const RowContent &row);
    void remove(quint32 slot);
    void clear();

    // For files, before anybody looks: rows in any order, then one check of the keys.
    uchar *addLoaded(QByteArray *&rowBlobs);
    Result<> finishLoading();

    // The first order is by the key, or as the rows came in.
    const TableOrder &primary() const { return *orders.front(); }
    const TableOrder &order(const std::vector<int> &columns);
    int placeOf(const TableOrder &order, quint32 slot) const;
    // The places [first, last) whose first columns equal the probe's.
    std::pair<int, int> range(const TableOrder &order, RowView probe, int columnCount) const;
    int findKey(RowView probe) const; // place in the first order, or -1

    // A table that running programs share sets these: the first reads a changed file again and answers whether it did,
    // the second makes a change under the lock and writes it.
    std::function<bool()> refresh;
    std::function<Result<>(const std::function<Result<>()> &)> writeThrough;
    void look() const
    {
        if (refresh && refresh())
            for (TableObserver *observer : observers)
                observer->tellSoon();
    }
    // The rows of a newer state of the same table. A row with the same key (without a key: at the same place) is the
    // same row, so bookmarks and cursors stay on it. Nobody is told yet.
    Result<> takeRows(const Storage &newer);
    // One or many changes as one: observers are told when all is done, on disk too.
    Result<> change(const std::function<Result<>()> &work);

    std::vector<TableObserver *> observers;

private:
    static constexpr int SlotBits = 28;

    int compareFully(const TableOrder &order, quint32 a, quint32 b) const;
    int insertionPlace(const TableOrder &order, quint32 slot) const;
    void enter(TableOrder &order, quint32 slot);
    void leave(TableOrder &order, quint32 slot);
    void announceChanging(quint32 slot);
    void announceChanged(quint32 slot);
    void tell();

    std::vector<uchar> cells;
    std::vector<QByteArray> blobs;
    std::vector<qint64> ages; // ascending numbers; 0 = free
    std::vector<quint32> free;
    qint64 lastAge = 0;
    int changesRunning = 0;
    std::vector<std::unique_ptr<TableOrder>> orders;
};

Error repeatedKey();
