/*
 * Turns the bytes of a table file into a table in memory. The head is checked first and yields the
 * columns; then the blocks are followed from one to the next and each row is copied into the
 * storage, nearly byte for byte because both use the same encoding. The row code divides and
 * subtracts by numbers of the head without testing them again, so a head must have passed readHead
 * for the same file. Damage to the structure refuses the whole table, while a damaged memo or
 * picture costs that value alone if the caller passes a list for such losses.
 */
#include "tables/tableformat.h"

#include "platform/text.h"

#include <array>
#include <cmath>
#include <cstring>

namespace tablefiles {

namespace {

// Two bytes with the number of the next block, two that are not read here, and two with the offset
// of the last row; the rows follow.
constexpr int BlockHead = 6;

Error damaged(const QString &name)
{
    return {QStringLiteral("O arquivo %1 está danificado ou não é uma tabela").arg(name)};
}

// Numbers of a file that may end anywhere: what lies behind the end is 0.
class Numbers
{
public:
    explicit Numbers(QByteArrayView bytes) : bytes(bytes) {}
    // Just the end is checked, so offsets must not be negative.
    int at8(qsizetype offset) const { return offset < bytes.size() ? uchar(bytes[offset]) : 0; }
    int at16(qsizetype offset) const { return at8(offset) | at8(offset + 1) << 8; }
    // Joined as unsigned numbers, because a high half from 0x8000 on would not fit a signed int
    // after the shift.
    quint32 at32(qsizetype offset) const { return quint32(at16(offset)) | quint32(at16(offset + 2)) << 16; }
    QByteArrayView text(qsizetype offset) const
    {
        // An offset behind the end is pulled back to it and gives an empty text, as sliced() must
        // not start outside the view.
        const QByteArrayView rest = bytes.sliced(std::min(offset, bytes.size()));
        return rest.first(qsizetype(qstrnlen(rest.data(), size_t(rest.size()))));
    }

private:
    QByteArrayView bytes;
};

// Null for a code without a type here, DecimalCode among them; such a column is skipped but still
// takes up its width in the row.
const TypeCode *typeOf(uchar code)
{
    const auto *type = std::find_if(std::begin(TypeCodes), std::end(TypeCodes),
                                    [&](const TypeCode &known) { return known.code == code; });
    return type == std::end(TypeCodes) ? nullptr : type;
}

// Bytes of the file's code page as bytes of ours. PC-437 has the letters of our languages at the places of PC-850.
std::array<char, 256> translation(int codePage)
{
    std::array<char, 256> table{};
    for (int i = 0; i < 256; ++i) {
        const char byte = char(i);
        const bool pc = codePage == 850 || codePage == 437;
        // Other code pages keep their bytes as they are. The result is one byte for one byte, so
        // texts can be translated in place.
        table[size_t(i)] = pc ? char(ansiByte(fromPc850(QByteArrayView(&byte, 1))[0])) : byte;
    }
    return table;
}

// Copies one column from the rows of the file to the rows in memory.
struct Source
{
    // The offset counts in the row of the file, the place in the row in memory. They part when a
    // column is left out: behind a leading decimal column, offset is 17 while place.offset is 0.
    int offset = 0, width = 0;
    CellPlace place;
};

} // namespace

Result<FileHead> readHead(QByteArrayView file, const QString &name)
{
    const Numbers numbers(file);
    FileHead head;
    // These are read before the length of the file is checked; what a short file lacks comes out
    // as 0, and the check below refuses it.
    const int version = numbers.at8(0x39), type = numbers.at8(0x04), columnCount = numbers.at16(0x21);
    const bool extended = version >= 5;
    head.rowLength = numbers.at16(0x00);
    head.headerSize = numbers.at16(0x02);
    head.blockSize = numbers.at8(0x05) * 1024;
    head.rowCount = numbers.at32(0x06);
    head.firstBlock = numbers.at16(0x0E);
    // Type 2 is a table without a key, whatever stands in the field for the key columns.
    head.keyColumns = type == 2 ? 0 : numbers.at16(0x23);
    const int start = extended ? 0x78 : 0x58;
    if (file.size() < start || (type != 0 && type != 2 && type != 8) || version < 3 || version > 0x0C ||
        head.blockSize == 0 || head.blockSize > 32 * 1024 || head.headerSize < start || head.headerSize > file.size() ||
        columnCount == 0 || columnCount > 255 || head.keyColumns > columnCount)
        return damaged(name);
    if (extended ? numbers.at32(0x5C) != 0 : numbers.at32(0x25) != 0)
        return Error{QStringLiteral("A tabela %1 está protegida por senha").arg(name)};
    if (extended && numbers.at16(0x6A) != 0)
        head.codePage = numbers.at16(0x6A);

    const auto letters = translation(head.codePage);
    int sum = 0;
    // Six bytes per column and a fixed part lie before the names. With version 5 and 3 columns:
    // 0x78 + 18 + 4 + 79 = 221.
    qsizetype nameAt = start + 6 * columnCount + 4 + (version == 0x0C ? 261 : 79);
    for (int i = 0; i < columnCount; ++i) {
        FileColumn column;
        column.code = uchar(numbers.at8(start + 2 * i));
        column.width = column.code == DecimalCode ? DecimalWidth : numbers.at8(start + 2 * i + 1);
        QByteArray text = numbers.text(nameAt).toByteArray();
        nameAt += text.size() + 1;
        for (char &letter : text)
            letter = letters[uchar(letter)];
        column.name = fromAnsi(text);
        const TypeCode *known = typeOf(column.code);
        const bool blob = known && (known->type == ColumnType::Memo || known->type == ColumnType::Graphic);
        // An empty name also means that the names ran past the end of the file. A fixed type must
        // have its own width, since that many bytes are copied into a place of that size, and a
        // memo or picture needs room for BlobField, which readBlob subtracts.
        if (text.isEmpty() || nameAt > head.headerSize || column.width == 0 ||
            (known && known->width != 0 && known->width != column.width) || (blob && column.width < BlobField))
            return damaged(name);
        sum += column.width;
        head.columns.push_back(column);
    }
    // With the sum right, every column lies inside the row. As there is at least one column and
    // none has width 0, the row length is not 0 either, and readBlocks may divide by it.
    if (sum != head.rowLength || head.rowLength > head.blockSize - BlockHead)
        return damaged(name);
    if (type == 8)
        head.indexName = fromAnsi(numbers.text(0x58 + numbers.at16(0x68)));
    return head;
}

// Good for one read, as schema, sources and losses pile up in it. It keeps references to the file,
// the head, the name and the memo file, which must outlive it.
class RowReader
{
public:
    RowReader(const QByteArray &file, const FileHead &head, const QByteArray &blobFile, const QString &name)
        : file(file), head(head), name(name), blobs(blobFile), letters(translation(head.codePage)),
          translates(head.codePage == 850 || head.codePage == 437)
    {
    }

    Result<TablePointer> read(std::vector<IndexDefinition> indexes, QStringList *damagedValues)
    {
        schema.indexes = std::move(indexes);
        prepare();
        const TablePointer table = std::make_shared<Table>(schema);
        rows = &table->storage();
        // prepare() adds to the schema and to the sources in step, so the same index means the
        // same column in both.
        for (size_t i = 0; i < sources.size(); ++i)
            sources[i].place = rows->places[i];
        if (!readBlocks())
            return damaged(name);
        // Without a list the first lost value fails the whole read; with one, the table is
        // returned and those values stay empty.
        if (!lost.isEmpty() && !damagedValues)
            return Error{lost.first()};
        if (damagedValues)
            *damagedValues += lost;
        // Rows get sorted and their keys checked only here, so a repeated key in the file counts
        // as damage.
        if (!rows->finishLoading())
            return damaged(name);
        return table;
    }

private:
    void prepare()
    {
        schema.name = name;
        schema.keyColumns = head.keyColumns;
        int offset = 0;
        for (size_t i = 0; i < head.columns.size(); ++i) {
            const FileColumn &column = head.columns[i];
            if (const TypeCode *type = typeOf(column.code)) {
                int size = type->type == ColumnType::Text ? column.width : 0;
                // For memos and pictures the size is what remains for leading bytes: a width of 25
                // gives 15.
                if (type->type == ColumnType::Memo || type->type == ColumnType::Graphic)
                    size = column.width - BlobField;
                schema.columns.push_back({column.name, type->type, size});
                sources.push_back({offset, column.width, {}});
            } else if (int(i) < head.keyColumns) {
                schema.keyColumns = 0; // without one of its columns the key may repeat
            }
            // Also for a column that was left out, or all behind it would be read from the wrong
            // place.
            offset += column.width;
        }
    }

    bool readBlocks()
    {
        // Rounded up, so that a last block cut short still counts: 5000 bytes behind the head in
        // blocks of 4096 make 2.
        const qint64 blockCount = (file.size() - head.headerSize + head.blockSize - 1) / head.blockSize;
        std::vector<bool> seen(size_t(blockCount) + 1);
        for (int block = head.firstBlock; block != 0;) {
            // Blocks count from 1, and 0 ends the chain. Meeting a block twice means a ring, which
            // would never end.
            if (block > blockCount || seen[size_t(block)])
                return false;
            seen[size_t(block)] = true;
            const qint64 start = head.headerSize + qint64(block - 1) * head.blockSize;
            if (start + BlockHead > file.size())
                return false;
            const char *bytes = file.constData() + start;
            const int last = qFromLittleEndian<qint16>(bytes + 4); // negative in an emptied block
            // The number is the offset of the last row from the first: with rows of 20 bytes, 40
            // means 3 rows and 0 means one.
            const int count = last < 0 ? 0 : last / head.rowLength + 1;
            const int used = BlockHead + count * head.rowLength;
            // The block may be cut short in the file as long as its used rows are there.
            if (used > head.blockSize || start + used > file.size())
                return false;
            for (int i = 0; i < count; ++i)
                readRow(reinterpret_cast<const uchar *>(bytes) + BlockHead + i * head.rowLength);
            block = qFromLittleEndian<quint16>(bytes);
        }
        return true;
    }

    void readRow(const uchar *from)
    {
        ++rowNumber;
        QByteArray *rowBlobs = nullptr;
        // Both pointers hold only until the next addLoaded, which may move the arrays.
        uchar *to = rows->addLoaded(rowBlobs);
        for (size_t i = 0; i < sources.size(); ++i) {
            const Source &source = sources[i];
            const uchar *cell = from + source.offset;
            uchar *target = to + source.place.offset;
            if (source.place.isBlob()) {
                if (!readBlob(cell, source, rowBlobs[source.place.blob]))
                    lost += QStringLiteral("O valor de %1 no registro %2 da tabela %3 está danificado")
                                .arg(schema.columns[i].name)
                                .arg(rowNumber)
                                .arg(name);
                continue;
            }
            // What stands behind the end of a text is nothing, and must not count when texts are compared.
            const size_t length = source.place.type == ColumnType::Text
                                      ? qstrnlen(reinterpret_cast<const char *>(cell), size_t(source.width))
                                      : size_t(source.width);
            // The rest of a shorter text stays zero, as new rows come zeroed from the storage.
            std::memcpy(target, cell, length);
            if (translates && source.place.type == ColumnType::Text)
                translate(reinterpret_cast<char *>(target), length);
            // Infinity and not-a-number become null, which is all zeros.
            if (source.place.type == ColumnType::Number && !std::isfinite(numberAt(source.place, {to, rowBlobs})))
                std::memset(target, 0, length);
        }
    }

    void translate(char *text, size_t length) const
    {
        for (size_t i = 0; i < length; ++i)
            text[i] = letters[uchar(text[i])];
    }

    // True with untouched content for an empty value, false when the value can't be had.
    bool readBlob(const uchar *cell, const Source &source, QByteArray &content)
    {
        const int leading = source.width - BlobField;
        const BlobPlace place{qFromLittleEndian<quint32>(cell + leading),
                              qFromLittleEndian<quint32>(cell + leading + 4),
                              qFromLittleEndian<quint16>(cell + leading + 8)};
        if (place.length == 0)
            return true;
        // A short value stands whole in the leading bytes: with 15 of them, length 15 is taken
        // from the row and 16 from the memo file.
        if (place.length <= quint32(leading)) {
            content = QByteArray(reinterpret_cast<const char *>(cell), qsizetype(place.length));
        } else if (auto found = blobs.read(place)) {
            content = *std::move(found);
        } else {
            return false;
        }
        if (source.place.type == ColumnType::Graphic) {
            // Pictures of other programs come without the head.
            if (content.size() >= 8 && content.startsWith(QByteArrayView(PictureHead, 4)) &&
                qFromLittleEndian<quint32>(content.constData() + 4) == quint32(content.size() - 8))
                content.remove(0, 8);
        } else if (translates) {
            // Memos only; the bytes of pictures are not text.
            translate(content.data(), size_t(content.size()));
        }
        return true;
    }

    const QByteArray &file;
    const FileHead &head;
    const QString &name;
    BlobReader blobs;
    const std::array<char, 256> letters;
    const bool translates;
    Schema schema;
    std::vector<Source> sources;
    Table::Storage *rows = nullptr;
    QStringList lost;
    int rowNumber = 0;
};

Result<TablePointer> readRows(const QByteArray &file, const FileHead &head, const QByteArray &blobFile,
                              const QString &name, std::vector<IndexDefinition> indexes, QStringList *damagedValues)
{
    return RowReader(file, head, blobFile, name).read(std::move(indexes), damagedValues);
}

} // namespace tablefiles
