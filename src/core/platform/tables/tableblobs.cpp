#include "tables/tableformat.h"

#include <cstring>

namespace tablefiles {

namespace {

constexpr int LargestShared = 2048;
constexpr int EntryTable = 0x0C, EntrySize = 5, Chunk = 16, FirstChunk = 0x15, ChunksInUnit = 0x100;
constexpr int SingleHead = 9;
constexpr int FreeList = 0x38, FreeListEntries = 673;

char *at(QByteArray &bytes, qsizetype offset)
{
    return bytes.data() + offset;
}

} // namespace

BlobWriter::BlobWriter() : bytes(BlobUnit, '\0')
{
    static constexpr char start[] = "\x00\x01\x00\x01\x00\x82\x73\x02\x00\x29\x00"
                                    "\x00\x10\x00\x10\x00\x10\x40\x00\x00\x08";
    std::memcpy(at(bytes, 0), start, sizeof start - 1);
    qToLittleEndian<quint16>(FreeListEntries, at(bytes, 0x29));
}

quint32 BlobWriter::add(const QByteArray &content)
{
    const qsizetype length = content.size();
    if (length > LargestShared) {
        const qsizetype offset = bytes.size(), units = (length + SingleHead + BlobUnit - 1) / BlobUnit;
        bytes.append(units * BlobUnit, '\0'); // grows ahead, resize doesn't
        *at(bytes, offset) = 2;
        qToLittleEndian<quint16>(quint16(units), at(bytes, offset + 1));
        qToLittleEndian<quint32>(quint32(length), at(bytes, offset + 3));
        qToLittleEndian<quint16>(1, at(bytes, offset + 7));
        std::memcpy(at(bytes, offset + SingleHead), content.constData(), size_t(length));
        return quint32(offset) | 0xFF;
    }
    const int chunks = int((length + Chunk - 1) / Chunk);
    if (shared.empty() || shared.back().entry < 0 || shared.back().chunk + chunks > ChunksInUnit) {
        shared.push_back({bytes.size(), SharedEntries - 1, FirstChunk});
        bytes.append(BlobUnit, '\0');
        *at(bytes, shared.back().offset) = 3;
        *at(bytes, shared.back().offset + 1) = 1;
    }
    SharedUnit &unit = shared.back();
    char *entry = at(bytes, unit.offset + EntryTable + EntrySize * unit.entry);
    entry[0] = char(unit.chunk);
    entry[1] = char(chunks);
    entry[2] = 1;
    entry[4] = char(length - (chunks - 1) * Chunk);
    std::memcpy(at(bytes, unit.offset + unit.chunk * Chunk), content.constData(), size_t(length));
    unit.chunk += chunks;
    return quint32(unit.offset) | quint32(unit.entry--);
}

QByteArray BlobWriter::finish()
{
    int entries = 0;
    for (const SharedUnit &unit : shared) {
        if (unit.chunk == ChunksInUnit || entries == FreeListEntries)
            continue;
        char *entry = at(bytes, FreeList + 6 * entries++);
        qToLittleEndian<quint32>(quint32(unit.offset / 0x100) << 8 | 2, entry);
        qToLittleEndian<quint16>(quint16(ChunksInUnit - unit.chunk), entry + 4);
    }
    return bytes;
}

std::optional<QByteArray> BlobReader::read(const BlobPlace &place)
{
    const qint64 offset = place.position & ~quint32(0xFF), length = place.length;
    const int index = place.position & 0xFF;
    if (offset + SingleHead > bytes.size() || length > left)
        return {};
    const char *unit = bytes.constData() + offset;
    qint64 start = 0;
    if (*unit == 2 && qFromLittleEndian<quint32>(unit + 3) == place.length) {
        start = offset + SingleHead;
    } else if (*unit == 3 && index < SharedEntries && offset + EntryTable + EntrySize * (index + 1) <= bytes.size()) {
        const char *entry = unit + EntryTable + EntrySize * index;
        if (entry[0] == 0 || (uchar(entry[1]) - 1) * Chunk + uchar(entry[4]) != length)
            return {};
        start = offset + uchar(entry[0]) * Chunk;
    } else {
        return {};
    }
    if (start + length > bytes.size())
        return {};
    left -= length;
    return bytes.mid(start, length);
}

} // namespace tablefiles
