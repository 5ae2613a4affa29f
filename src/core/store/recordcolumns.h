#pragma once

#include "store/records.h"

#include <span>
#include <variant>

// Which column holds which member of a record. The schemas, reading and writing all follow these lists.

using Member = std::variant<int *, char *, QString *, QByteArray *, std::optional<double> *>;

struct TextSize
{
    int characters = 0;
    bool memo = false; // the characters are those kept in the row
};

template <class Record> struct RecordColumn
{
    Column column;
    Member (*member)(Record &);
    TextSize size = {};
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
