#pragma once

#include "platform/dataset.h"
#include "tables/tablestorage.h"

#include <QPointer>

#include <array>

// Finds a column by its constant. Constants are literals, so their address leads straight to the place; the name is
// compared once, to be sure.
class ColumnPlaces
{
public:
    void reset(const std::vector<QByteArray> &columnNames);
    int position(const char *name);

private:
    struct Entry
    {
        const char *name = nullptr;
        int position = 0;
    };
    std::array<Entry, 256> known;
    int count = 0;
    std::vector<QByteArray> names;
};

struct CalculatedColumn
{
    QString name;
    std::function<QVariant(const Row &)> rule;
};

struct Dataset::Private final : TableObserver
{
    explicit Private(Dataset *owner) : q(owner) {}

    // What is shown
    void openTable(TablePointer next);
    Result<> resolveOrder();
    void sortRows();
    void updateRange(); // of the order's places that hold the master's rows
    bool inRange(int place);
    void noteChange(quint32 slot);
    bool shown(quint32 slot) const { return !filter || filter(q->row(rows->bookmark(slot))); }
    int nextShown(int from);
    int previousShown(int from);
    void showFirst(); // after another table, order or filter

    // Where the cursor stands
    int place(); // in the order
    void stand(int place);
    void standNear(int place);
    void follow(); // the master's row
    void moved();  // another row or other values: the details follow
    bool standOn(quint32 slot);
    void addFollowers(std::vector<std::pair<QPointer<Dataset>, qint64>> &places) const; // and where they stand

    // Editing
    bool isEditing() const { return state == State::Edit || state == State::Insert; }
    bool leaveEdit(); // posts what was changed here and below; false when a row stays pending
    bool put(int position, const QVariant &value); // false when the column can't hold it
    Result<> save(quint32 &slot);
    void endEdit();

    void rowChanging(quint32 slot) override;
    void rowChanged(quint32 slot) override;
    void tell() override;
    void tellSoon() override;
    bool isHeld() const;

    // Reading
    bool hasRow() const { return rows && (isEditing() || standing); }
    RowView view() const { return isEditing() ? pending.view() : rows->row(current); }
    int position(QStringView column) const;
    void nameColumns();

    Dataset *const q;
    TablePointer table;
    Table::Storage *rows = nullptr;
    State state = State::Closed;

    QString orderText;
    std::function<bool(const Row &)> filter;
    std::vector<int> searched; // columns of the order asked for
    const TableOrder *order = nullptr;
    int firstPlace = 0, lastPlace = 0; // the range, its end excluded
    quint64 rangeVersion = 0;

    Dataset *master = nullptr;
    QStringList masterColumns, linkColumns;
    std::vector<int> links; // positions of linkColumns
    RowContent link;        // the master's values in the columns of this table
    bool linked = false;    // the master has a row with values
    std::vector<Dataset *> details;

    bool standing = false;
    quint32 current = 0;
    int currentPlace = 0;
    quint64 placeVersion = 0;

    RowContent pending, original;
    qint64 edited = -1; // bookmark
    bool modified = false;

    int holds = 0;
    bool tellState = false, tellRow = false;
    QList<qint64> changedRows; // nobody was told of yet
    bool otherRows = false;    // another table, order, filter or master's row
    // When the controls were held: a walk that comes back to its row and changed nothing is no news.
    struct
    {
        qint64 row = -1;
        quint64 changes = 0;
        bool tellRow = false;
    } held;

    ColumnPlaces columns;
    std::vector<CalculatedColumn> calculated; // their positions follow those of the table
};
