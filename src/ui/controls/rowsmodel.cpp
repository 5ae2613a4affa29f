#include "controls/rowsmodel.h"

#include "controls/styles.h"
#include "platform/messages.h"

#include <QHeaderView>

static bool isPending(const Dataset &rows)
{
    return rows.state() == Dataset::State::Edit || rows.state() == Dataset::State::Insert;
}

static QVariant markedLook(int role)
{
    QFont bold;
    bold.setBold(true);
    return role == Qt::FontRole            ? QVariant(bold)
           : role == Qt::ForegroundRole    ? QVariant(QColor(Qt::red))
           : role == Qt::TextAlignmentRole ? QVariant(Qt::AlignCenter)
                                           : QVariant();
}

RowsModel::RowsModel(Dataset &rows, const QList<RowsColumn> &columns, QObject *owner)
    : QAbstractTableModel(owner), rows(rows), columns(columns), lines(read())
{
    connect(&rows, &Dataset::rowChanged, this, &RowsModel::renew);
    connect(&rows, &Dataset::rowsChanged, this, &RowsModel::renew);
}

std::vector<RowsModel::Line> RowsModel::read() const
{
    std::vector<Line> now;
    for (int place = 1, count = rows.count(); place <= count; ++place) {
        Line line{rows.bookmarkAt(place), {}};
        for (const RowsColumn &column : columns)
            line.cells += rows.row(line.bookmark).value(column.column);
        now.push_back(std::move(line));
    }
    return now;
}

void RowsModel::renew()
{
    std::vector<Line> now = read();
    if (now == lines)
        return;
    const bool same = std::ranges::equal(now, lines, {}, &Line::bookmark, &Line::bookmark);
    if (same) {
        lines = std::move(now);
        emit dataChanged(index(0, 0), index(int(lines.size()) - 1, int(columns.size()) - 1));
        return;
    }
    beginResetModel();
    lines = std::move(now);
    endResetModel();
}

int RowsModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(lines.size());
}

int RowsModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(columns.size());
}

QVariant RowsModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid() || index.row() >= int(lines.size()))
        return {};
    const QVariant &cell = lines[size_t(index.row())].cells[index.column()];
    if (role == Qt::DisplayRole || role == Qt::EditRole)
        return cell;
    if (role == Qt::DecorationRole && columns[index.column()].typePicture)
        return fieldTypeIcon(cell.toString());
    if (columns[index.column()].marked)
        return markedLook(role);
    return {};
}

QVariant RowsModel::headerData(int section, Qt::Orientation direction, int role) const
{
    if (direction == Qt::Horizontal && role == Qt::DisplayRole)
        return columns.value(section).caption;
    return QAbstractTableModel::headerData(section, direction, role);
}

int RowsModel::currentRow() const
{
    const auto line = std::ranges::find(lines, rows.bookmark(), &Line::bookmark);
    return line == lines.end() ? -1 : int(line - lines.begin());
}

RowsView::RowsView(Dataset &rows, const QList<RowsColumn> &columns, QWidget *owner)
    : QTableView(owner), rows(rows), lines(new RowsModel(rows, columns, this))
{
    setModel(lines);
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setShowGrid(false);
    setTabKeyNavigation(false);
    setWordWrap(false);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() * 3 / 2);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setStretchLastSection(true);
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    if (std::ranges::all_of(columns, [](const RowsColumn &column) { return column.caption.isEmpty(); }))
        horizontalHeader()->hide();
    resizeColumnsToContents();
    connect(&rows, &Dataset::rowChanged, this, &RowsView::followRow);
    connect(lines, &QAbstractItemModel::modelReset, this, &RowsView::followRow);
    followRow();
}

// The lines is told before, since it was connected first.
void RowsView::followRow()
{
    const int row = lines->currentRow();
    if (row < 0 || row == currentIndex().row())
        return;
    following = true;
    updateGeometries(); // else a new last row scrolls into view only in part
    setCurrentIndex(lines->index(row, 0));
    following = false;
}

void RowsView::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    if (following || !current.isValid() || current.row() == lines->currentRow())
        return;
    const qint64 wanted = lines->bookmark(current.row());
    if (isPending(rows) && !(leaveRow && leaveRow())) {
        // The selection is still on its way to the other line.
        QMetaObject::invokeMethod(
            this,
            [this, asked = bool(leaveRow)] {
                followRow();
                if (!asked)
                    messages().warn(this, "Alterações Pendentes");
            },
            Qt::QueuedConnection);
        return;
    }
    if (!rows.goTo(wanted))
        followRow();
}

// Home and End lead to the first and the last row, as in any list.
QModelIndex RowsView::moveCursor(CursorAction action, Qt::KeyboardModifiers keys)
{
    const bool isFar = action == MoveHome || action == MoveEnd;
    return QTableView::moveCursor(action, isFar ? keys | Qt::ControlModifier : keys);
}

QList<qint64> RowsView::chosen() const
{
    QList<int> places;
    for (const QModelIndex &index : selectionModel()->selectedRows())
        places += index.row();
    std::ranges::sort(places);
    QList<qint64> marks;
    for (const int place : places)
        marks += lines->bookmark(place);
    return marks;
}
