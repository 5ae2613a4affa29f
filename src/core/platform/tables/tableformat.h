#pragma once

#include "tables/tablestorage.h"

#include <QtEndian>

#include <optional>

// What the writer and the reader of table files share. Numbers of headers and blocks are little-endian.
namespace tablefiles {

// The code of a column type in the file. What has no type here is left out when a table is read.
struct TypeCode
{
    uchar code;
    ColumnType type;
    int width; // in the row; 0 = as the size byte says
};
inline constexpr TypeCode TypeCodes[] = {
    {0x01, ColumnType::Text, 0},
    {0x02, ColumnType::Date, 4},
    {0x03, ColumnType::Short, 2},
    {0x04, ColumnType::Long, 4},
    {0x06, ColumnType::Number, 8},
    {0x09, ColumnType::Logical, 1},
    {0x0C, ColumnType::Memo, 0},
    {0x10, ColumnType::Graphic, 0},
    // Only read: currency, binary, formatted memo, OLE, time of day, counter.
    {0x05, ColumnType::Number, 8},
    {0x0D, ColumnType::Graphic, 0},
    {0x0E, ColumnType::Memo, 0},
    {0x0F, ColumnType::Graphic, 0},
    {0x14, ColumnType::Long, 4},
    {0x16, ColumnType::Long, 4},
};
inline constexpr uchar DecimalCode = 0x17; // 17 bytes in the row, whatever its size byte says
inline constexpr int DecimalWidth = 17;

inline constexpr int BlobField = 10;     // position, length and modification number, after the leading bytes
inline constexpr int BlobUnit = 0x1000;  // the file of memos and pictures is made of these
inline constexpr int SharedEntries = 64; // small ones share a unit
inline constexpr char PictureHead[] = "\x01\x00\x00\x01"; // and the length: stands before pictures

// A memo or picture field of a row: leading bytes, and the place of the whole in the .MB file.
struct BlobPlace
{
    quint32 position = 0, length = 0;
    quint16 modification = 0;
};

class BlobWriter
{
public:
    BlobWriter();
    quint32 add(const QByteArray &content); // answers its position
    bool isFull() const { return bytes.size() > (qint64(1) << 32) - BlobUnit; }
    QByteArray finish();

private:
    struct SharedUnit
    {
        qsizetype offset;
        int entry, chunk; // next free ones
    };
    QByteArray bytes;
    std::vector<SharedUnit> shared;
};

class BlobReader
{
public:
    explicit BlobReader(const QByteArray &file) : bytes(file), left(file.size()) {}
    std::optional<QByteArray> read(const BlobPlace &place); // nothing when it is damaged

private:
    const QByteArray &bytes;
    qint64 left; // no two values share their bytes, so all together are not longer than the file
};

// What the head of a .DB or .XGn file says.
struct FileColumn
{
    QString name;
    uchar code = 0;
    int width = 0;
};
struct FileHead
{
    std::vector<FileColumn> columns;
    int rowLength = 0, headerSize = 0, blockSize = 0, keyColumns = 0, firstBlock = 0, codePage = 1252;
    qint64 rowCount = 0;
    QString indexName;
};
Result<FileHead> readHead(QByteArrayView file, const QString &name);
Result<TablePointer> readRows(const QByteArray &file, const FileHead &head, const QByteArray &blobFile,
                              const QString &name, std::vector<IndexDefinition> indexes, QStringList *damaged);

} // namespace tablefiles
