#pragma once

#include "platform/table.h"

#include <QObject>

#include <functional>

// One row of a dataset, for reading. Integers read 0 and texts read empty where the cell is null.
class Row
{
public:
    QVariant value(Column column) const;
    QVariant value(QStringView column) const;
    bool isNull(Column column) const;
    int integer(Column column) const;
    double number(Column column) const;
    bool logical(Column column) const;     // also of a text column that holds "S" or "N"
    QString text(Column column) const;     // also of a memo
    QByteArray bytes(Column column) const; // of a graphic; of a memo its Windows-1252 bytes

private:
    friend class Dataset;
    const class Dataset *owner = nullptr;
    qint64 mark = 0; // a posted row; 0 = the one under the cursor, with what is being edited
};

// A cursor on a table, for the engines that walk and the dialogs that browse, edit and insert.
class Dataset : public QObject
{
    Q_OBJECT
public:
    enum class State { Closed, Browse, Edit, Insert };

    explicit Dataset(TablePointer table = {}, QObject *parent = nullptr);
    ~Dataset() override;
    void setTable(TablePointer table); // an empty pointer closes; order, filter and master stay
    TablePointer table() const;
    State state() const;

    // Order by columns ("CODPAGE;FIELDSORDER"), letter case ignored, or by an index's name; empty = by the primary key.
    // A new order or filter shows its first row, as a table that is opened does.
    Result<> setOrder(const QString &columnsOrIndex);
    QString order() const;
    Result<> setFilter(std::function<bool(const Row &)> filter); // the rows to show; without a function all
    // The rows whose columns equal the master's current row; they follow it at once, and new rows take its values.
    void setMaster(Dataset *master, const QString &masterColumns, const QString &columns);

    // Each answers whether there is such a row. Whatever moves the cursor posts a changed row first; when that is
    // refused, the cursor stays and the row is pending still.
    bool first();
    bool last();
    bool next();     // on the last row it stays there
    bool previous(); // on the first row it stays there
    bool isEmpty() const;
    int count() const;
    int position() const; // from 1, in the current order; 0 when empty

    // Both leave the cursor where it was when nothing is found. find compares the columns of the current order.
    [[nodiscard]] bool find(const QVariantList &key);
    [[nodiscard]] bool locate(const QString &columns, const QVariantList &values, bool ignoreCase = false);
    qint64 bookmark() const; // stays valid whatever changes in the row; -1 when empty
    [[nodiscard]] bool goTo(qint64 bookmark);

    // Rows as they were posted, without moving the cursor. A row that is gone reads as empty.
    qint64 bookmarkAt(int position) const; // from 1, in the current order; -1 outside
    bool exists(qint64 bookmark) const;
    Row row(qint64 bookmark) const;

    Row row() const; // the row under the cursor, with what is being edited
    QVariant value(Column column) const { return row().value(column); }
    QVariant value(QStringView column) const { return row().value(column); }
    bool isNull(Column column) const { return row().isNull(column); }
    int integer(Column column) const { return row().integer(column); }
    double number(Column column) const { return row().number(column); }
    bool logical(Column column) const { return row().logical(column); }
    QString text(Column column) const { return row().text(column); }
    QByteArray bytes(Column column) const { return row().bytes(column); }

    void edit();   // no effect while editing or inserting
    bool append(); // false when a changed row could not be posted first and is pending still
    void set(Column column, const QVariant &value); // starts editing when browsing; texts are cut to the column's width
    void set(QStringView column, const QVariant &value);
    Result<> post(); // a repeated key is refused and leaves the row pending
    void cancel();   // an appended row goes
    bool remove();   // the cursor stands on the next row; on the one before when the last was removed
    int removeAll(); // what the dataset shows: with a master, the master's rows only

    // Runs over every row shown once, whatever the work does to the row under it, and comes back to the place before;
    // so do the details. Controls are held. Stops at a row that can't be posted and leaves it pending.
    void forEach(const std::function<void(Dataset &)> &work);

    // A calculated column is read like any other; it is worked out from the row when asked.
    void calculate(const QString &column, std::function<QVariant(const Row &)> rule);

    // Holds the signals back, for a walk that no window should follow; nested calls count.
    void holdControls();
    void releaseControls();

signals:
    void stateChanged();
    void rowChanged(); // another row, or other values after a post or cancel
    // Rows of the table that were added, changed or removed, by whatever view; also those that this one doesn't show.
    void rowsChanged(const QList<qint64> &bookmarks);
    void cellChanged(const QString &column); // while editing
    void inserting();                        // a new row was started: the place for default values
    void aboutToPost();

private:
    friend class Row;
    struct Private;
    std::unique_ptr<Private> d;
};
