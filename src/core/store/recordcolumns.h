#pragma once

#include "store/records.h"

#include <limits>
#include <span>
#include <variant>

// Which column holds which member of a record. The schemas, reading and writing all follow these lists.

using Member = std::variant<int *, char *, QString *, QByteArray *, std::optional<double> *, ObjectKind *>;

// What a column takes. Files may hold other numbers, damaged or made by others: whoever reads them gets the nearest
// one in here, so nobody behind the records meets a page of 40,000 labels or a length that overflows.
struct ColumnLimits
{
    int characters = 0;
    bool memo = false; // the characters are those kept in the row
    int least = std::numeric_limits<int>::min(), most = std::numeric_limits<int>::max();
};
inline constexpr ColumnLimits PlaceLimits{.least = -32767, .most = 32767}; // dots: nine metres

template <class Record> struct RecordColumn
{
    Column column;
    Member (*member)(Record &);
    ColumnLimits limits = {};
};

template <class Record> std::span<const RecordColumn<Record>> columnsOf();
template <> std::span<const RecordColumn<ProjectRecord>> columnsOf();
template <> std::span<const RecordColumn<PageRecord>> columnsOf();
template <> std::span<const RecordColumn<FieldRecord>> columnsOf();
template <> std::span<const RecordColumn<ObjectRecord>> columnsOf();
template <> std::span<const RecordColumn<ImageListRecord>> columnsOf();
template <> std::span<const RecordColumn<ImageItemRecord>> columnsOf();

struct GeometryColumn
{
    Column column;
    int PageGeometry::*member;
};
std::span<const GeometryColumn> geometryColumns();

void assign(Member member, const QVariant &cell);
QVariant cellOf(Member member);
