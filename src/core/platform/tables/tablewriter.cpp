#include "platform/tablefile.h"

#include "platform/text.h"
#include "tables/tableformat.h"

#include <cstring>
#include <numeric>

// The writer makes whole sets of new files: rows in the order of the key, every block filled, no free places.
namespace tablefiles {

namespace {

constexpr int MemoryBase = 0x6BE00000; // older programs store pointers; no reader may rely on them
constexpr int BlockHead = 6;
constexpr int NameArea = 261;
constexpr uchar Version = 0x0C;
constexpr uchar SortOrder = 0x4C; // "DBWINUS0": plain comparison of bytes, for code page 1252
constexpr int TreeBlockSize = 2048;

struct WrittenColumn
{
    QByteArray name;
    uchar code, size;
    int width;
    int number; // in the list of columns that a header keeps
};

struct Counts // how the files of a set recognise each other
{
    uchar own = 0, change1 = 0, change2 = 0, index = 0;
};

uchar indexCount(uchar change)
{
    return uchar(change + SortOrder + 2);
}

class Head
{
public:
    Head(int rowLength, int type, int blockSize, qint64 rows, int blocks)
    {
        put16(0x00, rowLength);
        put8(0x04, type);
        put8(0x05, blockSize / 1024);
        put32(0x06, quint32(rows));
        for (const int offset : {0x0A, 0x0C, 0x10, 0x3A})
            put16(offset, blocks);
        put16(0x0E, blocks > 0);
        put16(0x12, 3);
        put8(0x29, SortOrder);
        put8(0x39, Version);
    }

    void put8(int offset, int value) { room(offset, 1)[0] = char(value); }
    void put16(int offset, int value) { qToLittleEndian<quint16>(quint16(value), room(offset, 2)); }
    void put32(int offset, quint32 value) { qToLittleEndian<quint32>(value, room(offset, 4)); }
    void put(const Counts &counts)
    {
        put8(0x2C, counts.own);
        put8(0x2D, counts.change1);
        put8(0x2E, counts.change2);
        put8(0x2F, counts.index);
    }

    // The columns from an offset on, the pointers to them, and the file's name; the end of it all is the answer.
    int putColumns(int start, const std::vector<WrittenColumn> &columns, const QByteArray &fileName, bool withNames)
    {
        const int names = start + 2 * int(columns.size());
        put32(0x30, quint32(MemoryBase + names));
        put32(0x34, quint32(MemoryBase + start));
        put16(0x21, int(columns.size()));
        int at = start;
        for (const WrittenColumn &column : columns) {
            put8(at++, column.code);
            put8(at++, column.size);
        }
        const int area = names + 4 + (withNames ? 4 * int(columns.size()) : 0);
        put32(names, quint32(MemoryBase + area));
        std::memcpy(room(area, NameArea), fileName.constData(),
                    size_t(std::min<qsizetype>(fileName.size(), NameArea - 1)));
        at = area + NameArea;
        if (withNames)
            for (size_t i = 0; i < columns.size(); ++i) {
                put32(names + 4 + 4 * int(i), quint32(MemoryBase + at));
                at = putText(at, columns[i].name);
            }
        return at;
    }

    int putText(int offset, const QByteArray &text)
    {
        std::memcpy(room(offset, int(text.size()) + 1), text.constData(), size_t(text.size()));
        return offset + int(text.size()) + 1;
    }

    QByteArray finish(int used)
    {
        put16(0x51, used);
        const int size = (used + 0x7FF) / 0x800 * 0x800;
        put16(0x02, size);
        room(size - 1, 1);
        return bytes;
    }

private:
    char *room(int offset, int size)
    {
        if (bytes.size() < offset + size)
            bytes.resize(offset + size, '\0');
        return bytes.data() + offset;
    }

    QByteArray bytes;
};

// Rows of one length, block by block. All blocks but the last of a list are full.
void appendBlocks(QByteArray &file, const std::vector<QByteArrayView> &blocks, int rowLength, int blockSize)
{
    file.reserve(file.size() + qsizetype(blocks.size()) * blockSize);
    for (size_t i = 0; i < blocks.size(); ++i) {
        const qsizetype start = file.size();
        file.append(blockSize, '\0');
        char *block = file.data() + start;
        qToLittleEndian<quint16>(quint16(i + 1 < blocks.size() ? i + 2 : 0), block);
        qToLittleEndian<quint16>(quint16(i), block + 2);
        qToLittleEndian<quint16>(quint16(blocks[i].size() - rowLength), block + 4);
        std::memcpy(block + BlockHead, blocks[i].data(), size_t(blocks[i].size()));
    }
}

std::vector<QByteArrayView> inBlocks(const QByteArray &rows, qsizetype blockBytes)
{
    std::vector<QByteArrayView> blocks;
    for (qsizetype at = 0; at < rows.size(); at += blockBytes)
        blocks.push_back(QByteArrayView(rows).sliced(at, std::min(blockBytes, rows.size() - at)));
    return blocks;
}

void appendShort(QByteArray &row, qsizetype value)
{
    char bytes[2];
    qToBigEndian<quint16>(quint16(value) ^ 0x8000u, bytes);
    row.append(bytes, 2);
}

// .PX and .YGn: the first key of every block, in one level or two.
Result<QByteArray> treeOver(const std::vector<QByteArrayView> &blocks, int rowLength, int keyLength, int type,
                            const std::vector<WrittenColumn> &keyColumns, const QByteArray &fileName, uchar count)
{
    const int treeRow = keyLength + 6;
    const qsizetype capacity = (TreeBlockSize - BlockHead) / treeRow;
    QByteArray leaves;
    for (size_t i = 0; i < blocks.size(); ++i) {
        leaves += blocks[i].first(keyLength);
        appendShort(leaves, qsizetype(i) + 1);
        appendShort(leaves, blocks[i].size() / rowLength);
        appendShort(leaves, 0);
    }
    QByteArray root;
    std::vector<QByteArrayView> tree = inBlocks(leaves, capacity * treeRow);
    if (tree.size() > 1) {
        tree = inBlocks(leaves, (capacity - 1) * treeRow);
        if (qsizetype(tree.size()) > capacity)
            return Error{QStringLiteral("A tabela %1 tem registros demais").arg(fromAnsi(fileName))};
        size_t block = 0;
        for (size_t leaf = 0; leaf < tree.size(); ++leaf) {
            qsizetype rows = 0;
            for (qsizetype i = 0; i < tree[leaf].size() / treeRow; ++i)
                rows += blocks[block++].size() / rowLength;
            root += tree[leaf].first(keyLength);
            appendShort(root, qsizetype(leaf) + 2);
            appendShort(root, rows);
            appendShort(root, 0);
        }
        tree.insert(tree.begin(), root);
    }
    const qint64 rows = (leaves.size() + root.size()) / treeRow;
    Head head(treeRow, type, TreeBlockSize, rows, int(tree.size()));
    head.put16(0x1E, 1);
    head.put8(0x20, tree.empty() ? 0 : tree.size() == 1 ? 1 : 2);
    head.put({count, 0, 0, 0});
    head.put32(0x49, 1);
    QByteArray file = head.finish(head.putColumns(0x58, keyColumns, fileName, false));
    appendBlocks(file, tree, treeRow, TreeBlockSize);
    return file;
}

// .DB and .XGn
QByteArray sheet(const std::vector<QByteArrayView> &blocks, int rowLength, int blockSize, int type,
                 const std::vector<WrittenColumn> &columns, int keyColumns, const QByteArray &fileName,
                 const QByteArray &indexName, const Counts &counts, quint32 created)
{
    qint64 rows = 0;
    for (const QByteArrayView &block : blocks)
        rows += block.size() / rowLength;
    Head head(rowLength, type, blockSize, rows, int(blocks.size()));
    head.put32(0x16, type == 2 ? 0 : quint32(MemoryBase + 0x8000));
    head.put16(0x23, keyColumns);
    head.put32(0x25, 0xFF00FF00);
    head.put(counts);
    head.put16(0x3E, 0x0F1F);
    head.put16(0x56, 0x20);
    head.put16(0x58, 0x100 + Version);
    head.put16(0x5A, 0x100 + Version);
    head.put32(0x60, created);
    head.put16(0x64, int(columns.size()) + 1);
    head.put16(0x6A, 1252);
    head.put16(0x6C, 0x0101);
    head.put16(0x70, indexName.isEmpty());
    int at = head.putColumns(0x78, columns, fileName, true);
    head.put16(0x66, at - 0x58);
    for (const WrittenColumn &column : columns) {
        head.put16(at, column.number);
        at += 2;
    }
    head.put16(0x6E, at - 0x58);
    at = head.putText(at, "DBWINUS0");
    if (!indexName.isEmpty()) {
        head.put8(0x15, columns.front().number);
        head.put8(0x55, 1);
        head.put16(0x68, at - 0x58);
        at = head.putText(at, indexName);
    }
    QByteArray file = head.finish(at);
    appendBlocks(file, blocks, rowLength, blockSize);
    return file;
}

// The smallest block that holds enough rows, larger when there would be more blocks than a file can number.
int blockSizeFor(int rowLength, bool keyed, qsizetype rows, int smallest)
{
    for (const int size : {2048, 4096, 16384, 32768}) {
        const int fitting = (size - BlockHead) / rowLength;
        if (size >= smallest && fitting >= (keyed ? 3 : 1) && rows / fitting < 0xFFFF)
            return size;
    }
    return 0;
}

} // namespace

class SetWriter
{
public:
    SetWriter(const Table &table, quint32 created, uchar changeCount)
        : rows(table.storage()), schema(table.schema()), fileName(toAnsi(upper(schema.name))), created(created),
          count(changeCount)
    {
    }

    Result<std::vector<TableFile>> write()
    {
        if (auto described = describeColumns(); !described)
            return described.error();
        const int fitting = (blockSize - BlockHead) / rowLength;
        const QByteArray data = encodeRows();
        const auto blocks = inBlocks(data, qsizetype(fitting) * rowLength);
        const bool keyed = schema.keyColumns > 0;
        add(".db", sheet(blocks, rowLength, blockSize, keyed ? 0 : 2, columns, schema.keyColumns, fileName + ".DB", {},
                         {0, count, count, 0}, created));
        if (rows.blobCount > 0) {
            if (blobs.isFull())
                return Error{QStringLiteral("Os textos e imagens da tabela %1 são grandes demais").arg(schema.name)};
            add(".MB", blobs.finish());
        }
        if (!keyed)
            return std::move(files);
        const std::vector<WrittenColumn> key(columns.begin(), columns.begin() + schema.keyColumns);
        auto tree = treeOver(blocks, rowLength, rows.keyBytes, 1, key, fileName + ".PX", indexCount(count));
        if (!tree)
            return tree.error();
        add(".PX", *std::move(tree));
        for (size_t i = 0; i < schema.indexes.size(); ++i)
            if (auto written = writeIndex(schema.indexes[i], int(i), key, fitting); !written)
                return written.error();
        return std::move(files);
    }

private:
    void add(const char *extension, QByteArray content)
    {
        files.push_back({schema.name + QLatin1String(extension), std::move(content)});
    }

    Result<> describeColumns()
    {
        for (size_t i = 0; i < schema.columns.size(); ++i) {
            const ColumnDefinition &column = schema.columns[i];
            const auto *type = std::find_if(std::begin(TypeCodes), std::end(TypeCodes),
                                            [&](const TypeCode &known) { return known.type == column.type; });
            int width = rows.places[i].width;
            if (rows.places[i].isBlob())
                width = std::clamp(column.size, 1, 240) + BlobField;
            columns.push_back({toAnsi(column.name), type->code, uchar(width), width, int(i) + 1});
            rowLength += width;
            if (column.name.isEmpty() || column.name.size() > 25)
                return Error{QStringLiteral("Nome de coluna inválido na tabela %1: %2").arg(schema.name, column.name)};
        }
        blockSize = rowLength > 0 && columns.size() <= 255
                        ? blockSizeFor(rowLength, schema.keyColumns > 0, rows.rowCount(), 0)
                        : 0;
        if (blockSize == 0)
            return Error{QStringLiteral("A tabela %1 não cabe em um arquivo").arg(schema.name)};
        return {};
    }

    QByteArray encodeRows()
    {
        QByteArray data;
        data.reserve(qsizetype(rowLength) * rows.rowCount());
        for (const quint32 slot : rows.primary().rows) {
            const RowView row = rows.row(slot);
            for (size_t i = 0; i < columns.size(); ++i) {
                const CellPlace &place = rows.places[i];
                if (place.isBlob())
                    appendBlob(data, row.blobs[place.blob], place.type, columns[i].width - BlobField);
                else
                    data.append(reinterpret_cast<const char *>(row.fixed) + place.offset, place.width);
            }
        }
        return data;
    }

    void appendBlob(QByteArray &row, const QByteArray &content, ColumnType type, int leading)
    {
        char field[BlobField] = {};
        QByteArray start = content.left(leading);
        start.append(leading - start.size(), '\0');
        row += start;
        if (type == ColumnType::Graphic && !content.isEmpty()) {
            QByteArray picture(PictureHead, 4);
            picture.resize(8);
            qToLittleEndian<quint32>(quint32(content.size()), picture.data() + 4);
            picture += content;
            qToLittleEndian<quint32>(blobs.add(picture), field);
            qToLittleEndian<quint32>(quint32(picture.size()), field + 4);
            field[8] = 1;
        } else {
            qToLittleEndian<quint32>(quint32(content.size()), field + 4);
            if (content.size() > leading) {
                qToLittleEndian<quint32>(blobs.add(content), field);
                field[8] = 1;
            }
        }
        row.append(field, BlobField);
    }

    Result<> writeIndex(const IndexDefinition &index, int number, const std::vector<WrittenColumn> &key, int fitting)
    {
        std::vector<WrittenColumn> indexColumns;
        std::vector<CellPlace> places;
        for (const QString &name : index.columns) {
            const int position = schema.position(name);
            if (position < 0 || rows.places[size_t(position)].isBlob())
                return Error{
                    QStringLiteral("O índice %1 da tabela %2 pede a coluna %3").arg(index.name, schema.name, name)};
            indexColumns.push_back(columns[size_t(position)]);
            places.push_back(rows.places[size_t(position)]);
        }
        for (WrittenColumn column : key) {
            column.number = int(indexColumns.size()) + 1;
            indexColumns.push_back(column);
        }
        indexColumns.push_back({"Blk Num", 0x03, 2, 2, int(indexColumns.size()) + 1});
        const int length = std::accumulate(indexColumns.begin(), indexColumns.end(), 0,
                                           [](int sum, const WrittenColumn &column) { return sum + column.width; });

        std::vector<QByteArray> entries;
        for (const quint32 slot : rows.primary().rows) {
            const uchar *row = rows.row(slot).fixed;
            QByteArray entry;
            entry.reserve(length);
            for (const CellPlace &place : places)
                for (int i = 0; i < place.width; ++i) {
                    const uchar byte = row[place.offset + i];
                    entry += char(place.type == ColumnType::Text ? upperByte(byte) : byte);
                }
            entry.append(reinterpret_cast<const char *>(row), rows.keyBytes);
            appendShort(entry, qsizetype(entries.size()) / fitting + 1);
            entries.push_back(std::move(entry));
        }
        std::sort(entries.begin(), entries.end());
        const int size = blockSizeFor(length, true, qsizetype(entries.size()), blockSize);
        if (size == 0)
            return Error{QStringLiteral("A tabela %1 não cabe em um arquivo").arg(schema.name)};
        QByteArray data;
        data.reserve(qsizetype(entries.size()) * length);
        for (const QByteArray &entry : entries)
            data += entry;

        const auto blocks = inBlocks(data, qsizetype((size - BlockHead) / length) * length);
        const QByteArray digit = QByteArray::number(number, 16).toUpper();
        add((".XG" + digit).constData(),
            sheet(blocks, length, size, 8, indexColumns, int(indexColumns.size()) - 1, fileName + ".XG" + digit,
                  toAnsi(index.name), {0xFF, count, count, indexCount(count)}, created));
        indexColumns.pop_back();
        auto tree = treeOver(blocks, length, length - 2, 7, indexColumns, fileName + ".YG" + digit, indexCount(count));
        if (!tree)
            return tree.error();
        add((".YG" + digit).constData(), *std::move(tree));
        return {};
    }

    const Table::Storage &rows;
    const Schema &schema;
    const QByteArray fileName;
    const quint32 created;
    const uchar count;
    std::vector<WrittenColumn> columns;
    int rowLength = 0, blockSize = 0;
    BlobWriter blobs;
    std::vector<TableFile> files;
};

} // namespace tablefiles

Result<std::vector<TableFile>> tableFiles(const Table &table, quint32 created, uchar changeCount)
{
    return tablefiles::SetWriter(table, created, changeCount).write();
}

TablePointer copyOf(const Table &table)
{
    auto copy = std::make_shared<Table>(table.schema());
    (void)copy->storage().takeRows(table.storage()); // fails only for another schema
    return copy;
}
