#pragma once

#include "platform/dataset.h"

#include <QAbstractTableModel>
#include <QTableView>

struct RowsColumn
{
    Column column;
    QString caption{};
    bool typePicture = false; // the column holds a field type: its picture stands before the text
    bool marked = false;      // what few rows have, and must be found among many
};

// The rows that a dataset shows, as they were posted, for grids and lists. It never moves the dataset's cursor.
class RowsModel : public QAbstractTableModel
{
    Q_OBJECT
public:
    RowsModel(Dataset &rows, const QList<RowsColumn> &columns, QObject *owner = nullptr);

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation direction, int role) const override;

    qint64 bookmark(int row) const { return row >= 0 && row < int(lines.size()) ? lines[size_t(row)].bookmark : -1; }
    int currentRow() const; // the dataset's; -1 when it has none

private:
    struct Line
    {
        qint64 bookmark;
        QVariantList cells;
        bool operator==(const Line &) const = default;
    };
    std::vector<Line> read() const;
    void renew();

    Dataset &rows;
    QList<RowsColumn> columns;
    std::vector<Line> lines;
};

// A grid whose current line is the dataset's row. Another row is refused while one is pending.
class RowsView : public QTableView
{
    Q_OBJECT
public:
    RowsView(Dataset &rows, const QList<RowsColumn> &columns, QWidget *owner = nullptr);

    QList<qint64> chosen() const; // bookmarks of the selected rows, from the top

    // Asked before the cursor goes to another row while one is pending; true = it was stored. Without it, or when it
    // answers false, the cursor stays.
    std::function<bool()> leaveRow;

protected:
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers keys) override;

private:
    void followRow();

    Dataset &rows;
    RowsModel *const lines;
    bool following = false;
};
