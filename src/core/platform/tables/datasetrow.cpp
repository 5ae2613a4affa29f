#include "tables/datasetprivate.h"

#include "platform/rounding.h"
#include "platform/text.h"

#include <cstring>

void ColumnPlaces::reset(const std::vector<QByteArray> &columnNames)
{
    names = columnNames;
    known.fill({});
    count = 0;
}

int ColumnPlaces::position(const char *name)
{
    size_t at = size_t((quint64(quintptr(name)) * 0x9E3779B97F4A7C15u) >> 56);
    for (; known[at].name; at = (at + 1) % known.size()) {
        const Entry &entry = known[at];
        if (entry.name == name && qstricmp(names[size_t(entry.position)].constData(), name) == 0)
            return entry.position;
    }
    for (size_t i = 0; i < names.size(); ++i) {
        if (qstricmp(names[i].constData(), name) != 0)
            continue;
        if (count == int(known.size()) / 2) {
            known.fill({});
            count = 0;
            return int(i);
        }
        known[at] = {name, int(i)};
        ++count;
        return int(i);
    }
    return -1;
}

void Dataset::Private::nameColumns()
{
    std::vector<QByteArray> names;
    if (rows)
        for (const ColumnDefinition &column : rows->schema.columns)
            names.push_back(column.name.toLatin1());
    for (const CalculatedColumn &column : calculated)
        names.push_back(column.name.toLatin1());
    columns.reset(names);
}

int Dataset::Private::position(QStringView column) const
{
    const int stored = rows ? rows->schema.position(column) : -1;
    if (stored >= 0)
        return stored;
    for (size_t i = 0; i < calculated.size(); ++i)
        if (rows && sameText(calculated[i].name, column))
            return int(rows->places.size() + i);
    return -1;
}

namespace {

// Reads a cell: by its place when it is stored, by its rule when it is calculated.
template <class Data, class Stored, class Worked>
auto read(Data &data, int position, const Row &row, qint64 mark, Stored stored, Worked worked)
{
    quint32 slot = 0;
    if (position < 0 || !(mark ? data.rows && data.rows->find(mark, slot) : data.hasRow()))
        return worked(QVariant());
    if (size_t(position) < data.rows->places.size())
        return stored(data.rows->places[size_t(position)], mark ? data.rows->row(slot) : data.view());
    return worked(data.calculated[size_t(position) - data.rows->places.size()].rule(row));
}

QVariant asItIs(const QVariant &value)
{
    return value;
}

} // namespace

QVariant Row::value(Column column) const
{
    return read(*owner->d, owner->d->columns.position(column.name), *this, mark, valueAt, asItIs);
}

QVariant Row::value(QStringView column) const
{
    return read(*owner->d, owner->d->position(column), *this, mark, valueAt, asItIs);
}

bool Row::isNull(Column column) const
{
    return read(*owner->d, owner->d->columns.position(column.name), *this, mark, isNullAt,
                [](const QVariant &value) { return !value.isValid() || value.toString().isEmpty(); });
}

int Row::integer(Column column) const
{
    return read(
        *owner->d, owner->d->columns.position(column.name), *this, mark,
        [](const CellPlace &place, RowView row) { return int(integerAt(place, row)); },
        [](const QVariant &value) { return int(roundHalfEven(value.toDouble())); });
}

double Row::number(Column column) const
{
    return read(*owner->d, owner->d->columns.position(column.name), *this, mark, numberAt,
                [](const QVariant &value) { return value.toDouble(); });
}

bool Row::logical(Column column) const
{
    return read(
        *owner->d, owner->d->columns.position(column.name), *this, mark,
        [](const CellPlace &place, RowView row) {
            return place.type == ColumnType::Text ? row.fixed[place.offset] == 'S' : integerAt(place, row) != 0;
        },
        [](const QVariant &value) { return value.toBool(); });
}

QString Row::text(Column column) const
{
    return read(*owner->d, owner->d->columns.position(column.name), *this, mark, textAt,
                [](const QVariant &value) { return value.toString(); });
}

QByteArray Row::bytes(Column column) const
{
    return read(
        *owner->d, owner->d->columns.position(column.name), *this, mark,
        [](const CellPlace &place, RowView row) {
            return place.isBlob() ? row.blobs[place.blob] : toAnsi(textAt(place, row));
        },
        [](const QVariant &value) {
            return value.typeId() == QMetaType::QByteArray ? value.toByteArray() : toAnsi(value.toString());
        });
}
