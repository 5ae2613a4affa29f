#pragma once

#include "tablestorage.h"

// A condition on the rows of a table: =, <>, <, >, and, or, parentheses; a column on the left, a number or a 'text' on
// the right. Names and words are read in any letter case; texts are compared exactly. A null number is different from
// every number, and neither less nor greater.
class Filter
{
public:
    static Result<Filter> parse(const QString &text);

    // Finds the columns. A column that the table doesn't have is an error, and then null in every row.
    Result<> resolve(const Table::Storage &table);
    bool isEmpty() const { return top.parts.empty() && top.column.isEmpty(); }
    bool accepts(RowView row) const { return isEmpty() || holds(top, row); }

private:
    enum class Kind { All, Any, Comparison };
    struct Condition
    {
        Kind kind = Kind::All;
        std::vector<Condition> parts;
        QString column;
        bool less = false, equal = false, greater = false; // outcomes that the sign accepts
        QVariant literal;
        double number = 0;
        QByteArray text;
        CellPlace place;
        bool known = false;
    };
    class Parser;

    static Result<> resolve(Condition &condition, const Table::Storage &table);
    static bool holds(const Condition &condition, RowView row);

    Condition top;
};
