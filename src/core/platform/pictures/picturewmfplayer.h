#pragma once

#include "pictures/picturewmfcanvas.h"

#include <QtEndian>

#include <span>
#include <variant>
#include <vector>

// The values of a record in their order. One that it lacks reads as 0, and the record is refused.
class MetafileValues
{
public:
    explicit MetafileValues(QByteArrayView bytes) : bytes(bytes) {}

    int next() { return qFromLittleEndian<qint16>(take(2).data()); }
    int count() { return qFromLittleEndian<quint16>(take(2).data()); }
    quint32 number() { return qFromLittleEndian<quint32>(take(4).data()); }
    bool flag()
    {
        const QByteArrayView byte = take(1);
        return !byte.isEmpty() && byte[0] != 0;
    }
    int color() { return int(number() & 0xFFFFFF); }
    QPointF point() // written x first, as the points of a line are
    {
        const int x = next();
        return QPointF(x, next());
    }
    QPointF place() // written y first, as everything else is
    {
        const int y = next();
        return QPointF(next(), y);
    }
    QRectF box() // bottom, right, top, left
    {
        const QPointF end = place();
        return QRectF(place(), end);
    }
    QByteArrayView take(qsizetype size)
    {
        static constexpr char none[4] = {};
        if (size < 0 || size > bytes.size()) {
            missing = true;
            bytes = {};
            return {none, size == 2 || size == 4 ? size : 0};
        }
        const QByteArrayView taken = bytes.first(size);
        bytes = bytes.sliced(size);
        return taken;
    }
    qsizetype left() const { return bytes.size(); }

    bool missing = false;

private:
    QByteArrayView bytes;
};

QImage metafileBitmap(QByteArrayView dib); // null when it can't be read

struct MetafileOther // takes a place among the tools, and does nothing here
{
};
using MetafileTool = std::variant<std::monostate, MetafileOther, MetafilePen, MetafileBrush, MetafileFont, QRegion>;

// What the records of a file work on.
struct MetafilePlayer : MetafileCanvas
{
    using MetafileCanvas::MetafileCanvas;

    bool addTool(MetafileTool tool); // at the first free place
    template <class Kind> const Kind *tool(int index) const
    {
        return index < int(tools.size()) ? std::get_if<Kind>(&tools[size_t(index)]) : nullptr;
    }

    std::vector<MetafileTool> tools;
    size_t firstFree = 0; // no earlier place is
    std::vector<MetafileState> saved;
};

// One kind of record; false refuses the file. Without a function it changes nothing that is drawn here.
struct MetafileCommand
{
    int function;
    bool (*play)(MetafilePlayer &player, MetafileValues &values);
};
std::span<const MetafileCommand> metafileStateCommands(); // each in the order of the numbers
std::span<const MetafileCommand> metafileDrawingCommands();
