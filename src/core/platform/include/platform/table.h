#pragma once

#include "platform/result.h"
#include "platform/schema.h"

#include <QVariant>

#include <memory>

// A table of an open project, in memory. Cells are null, int, double, bool, QDate, QString or QByteArray (Graphic).
// Several datasets look at one table, each with its own order, filter and place; all see what was posted.
class Table
{
public:
    explicit Table(Schema schema);
    ~Table();

    const Schema &schema() const;
    int rowCount() const;

    // Bulk access for files and for readers that copy a table into structs. Rows count from 0 in the order of the key,
    // or as they came in; outside the table all is null. A row must fit the schema.
    QVariant cell(int row, int column) const;
    Result<> appendRow(const QVariantList &cells); // refuses a repeated key
    void clear();

    // The change count grows with every change; a saved table remembers its count.
    quint64 changes() const;

    struct Storage;
    Storage &storage() const { return *rows; }

private:
    std::unique_ptr<Storage> rows;
};
using TablePointer = std::shared_ptr<Table>;
