#pragma once

#include "formats/readings.h"
#include "script/value.h"

#include <QMetaType>
#include <QVariant>

// How the columns of a query are named in scripts, and how their values get there.

// The letters, digits, "_" and "$" of the name, upper case, from its first letter on, at most 23. A name without any
// becomes FIELD1, FIELD2, ... by the counter.
QString ColumnToVarName(const QString &columnName, int &FieldNameCounter);

// "String", "Integer", "Float", "Date", "Time", "DateTime"; "Filler" for columns that scripts don't read.
QString FieldTypeName(QMetaType type);

// Databases give numbers as text, so that none loses digits. Up to 15 a double holds them exactly.
QVariant numberFromText(const QString &text, bool approximate);

// What a script declares a column as.
enum class SqlType { String, Integer, Float, Date, Time, DateTime, None };
SqlType sqlTypeNamed(QStringView name); // None for an unknown one
ScriptValue emptySqlValue(SqlType type);

// The value as the declared type, whatever the type of the column; what can't be converted is empty. An integer that
// scripts can't hold becomes a float. isCut: set when letters outside the code page became "?".
ScriptValue sqlValue(const QVariant &value, SqlType type, bool *isCut = nullptr);
Reading readingOfColumn(const QVariant &value, SqlType type, double number); // that is no text
