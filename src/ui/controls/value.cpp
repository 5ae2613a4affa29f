#include "controls/value.h"

template <>
Value<int>::Value(Dataset &rows, Column column)
    : read([&rows, column] { return rows.integer(column); }),
      write([&rows, column](int value) { rows.set(column, value); }), dataset(&rows)
{
}

template <>
Value<double>::Value(Dataset &rows, Column column)
    : read([&rows, column] { return rows.number(column); }),
      write([&rows, column](double value) { rows.set(column, value); }), dataset(&rows)
{
}

template <>
Value<QString>::Value(Dataset &rows, Column column)
    : read([&rows, column] { return rows.text(column); }),
      write([&rows, column](const QString &value) { rows.set(column, value); }), dataset(&rows)
{
}

// Most flags of the tables are letters.
template <>
Value<bool>::Value(Dataset &rows, Column column)
    : read([&rows, column] { return rows.logical(column); }), write([&rows, column](bool value) {
          const Schema &schema = rows.table()->schema();
          const int place = schema.position(QString::fromLatin1(column.name));
          const bool letter = place >= 0 && schema.columns[size_t(place)].type == ColumnType::Text;
          rows.set(column, letter ? QVariant(value ? QStringLiteral("S") : QStringLiteral("N")) : QVariant(value));
      }),
      dataset(&rows)
{
}

template <>
Value<std::optional<double>>::Value(Dataset &rows, Column column)
    : read([&rows, column] { return rows.isNull(column) ? std::optional<double>() : rows.number(column); }),
      write([&rows, column](const std::optional<double> &value) {
          rows.set(column, value ? QVariant(*value) : QVariant());
      }),
      dataset(&rows)
{
}
