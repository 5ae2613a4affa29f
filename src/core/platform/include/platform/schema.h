#pragma once

#include <QString>
#include <QStringList>

#include <vector>

// A column's name, written once: namespace OBJECTS { constexpr Column LEFT{"OBJECTLEFT"}; }
struct Column
{
    const char *name;
};

enum class ColumnType { Text, Date, Short, Long, Number, Logical, Memo, Graphic };

struct ColumnDefinition
{
    QString name;
    ColumnType type = ColumnType::Text;
    int size = 0; // characters of a text; leading bytes of a memo kept in the row
};

struct IndexDefinition
{
    QString name;
    QStringList columns;
};

struct Schema
{
    QString name; // "Objects"
    std::vector<ColumnDefinition> columns;
    int keyColumns = 0;                   // the first ones, unique together; 0 = no key
    std::vector<IndexDefinition> indexes; // letter case ignored

    int position(QStringView column) const; // -1 when there is none; letter case ignored
};
