#include "platform/table.h"

#include "platform/text.h"
#include "tables/tablestorage.h"

int Schema::position(QStringView column) const
{
    for (size_t i = 0; i < columns.size(); ++i)
        if (sameText(columns[i].name, column))
            return int(i);
    return -1;
}

Table::Table(Schema schema) : rows(std::make_unique<Storage>(std::move(schema))) {}

Table::~Table() = default;

const Schema &Table::schema() const
{
    return rows->schema;
}

int Table::rowCount() const
{
    rows->look();
    return rows->rowCount();
}

quint64 Table::changes() const
{
    return rows->changes;
}

QVariant Table::cell(int row, int column) const
{
    if (row < 0 || row >= rows->rowCount() || column < 0 || size_t(column) >= rows->places.size())
        return {};
    return valueAt(rows->places[size_t(column)], rows->row(rows->primary().rows[size_t(row)]));
}

Result<> Table::appendRow(const QVariantList &cells)
{
    const Schema &schema = rows->schema;
    if (size_t(cells.size()) != schema.columns.size())
        return Error{QStringLiteral("A tabela %1 tem %2 colunas, e não %3")
                         .arg(schema.name)
                         .arg(schema.columns.size())
                         .arg(cells.size())};
    RowContent row = rows->emptyRow();
    for (size_t i = 0; i < schema.columns.size(); ++i)
        if (!putValue(rows->places[i], cells[qsizetype(i)], row))
            return Error{QStringLiteral("A coluna %1 da tabela %2 não aceita o valor %3")
                             .arg(schema.columns[i].name, schema.name, cells[qsizetype(i)].toString())};
    return rows->change([&]() -> Result<> {
        if (const auto inserted = rows->insert(row); !inserted)
            return inserted.error();
        return {};
    });
}

void Table::clear()
{
    (void)rows->change([&]() -> Result<> {
        rows->clear();
        return {};
    });
}
