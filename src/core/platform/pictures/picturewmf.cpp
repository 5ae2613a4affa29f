/*
 * Turns the bytes of a metafile into an image by playing its records in order. metafileImage asks
 * windowOf for the coordinates, the size and the start of the records, then hands a white image of
 * that size to a MetafilePlayer. play looks up each record's function in two tables and lets it
 * work on the player, whose state, tools and work budget carry over from record to record. A
 * failure at any of these steps refuses the whole file.
 */
#include "pictures/picturewmf.h"

#include "pictures/picturewmfplayer.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr int Zoom = 12, LongestSide = 3600;
constexpr double UsualSide = 105; // of a file that doesn't say how large it is
constexpr quint32 PlaceableKey = 0x9AC6CDD7;
constexpr qsizetype PlaceableSize = 22, HeaderSize = 18;

const MetafileCommand *commandOf(int function)
{
    for (const auto commands : {metafileStateCommands(), metafileDrawingCommands()}) {
        // A binary search, so a table out of order would hide some of its commands.
        const auto found = std::ranges::lower_bound(commands, function, {}, &MetafileCommand::function);
        if (found != commands.end() && found->function == function)
            return &*found;
    }
    return nullptr;
}

bool play(MetafilePlayer &player, QByteArrayView records)
{
    // A record is its size in 16-bit words (4 bytes), its function (2 bytes) and its values: size
    // 5 means 10 bytes, 4 of them values.
    while (records.size() >= 6) {
        MetafileValues head(records);
        const qsizetype size = 2 * qsizetype(head.number());
        const int function = head.count();
        if (function == 0)
            return true;
        const MetafileCommand *const command = commandOf(function);
        // A size below 6 would leave a negative length for the values. The charge bounds files
        // with masses of records that draw nothing.
        if (!command || size < 6 || size > records.size() || !player.spend(100))
            return false;
        MetafileValues values(records.sliced(6, size - 6));
        if (command->play && (!command->play(player, values) || values.missing))
            return false;
        records = records.sliced(size);
    }
    return false; // its end is missing
}

struct Window
{
    QPointF origin;
    QSizeF extent;
    QSizeF pixels; // at 96 dpi
};

// A file without a head for placing it says in its records what its coordinates are.
std::optional<Window> windowOf(QByteArrayView bytes, QByteArrayView &records)
{
    Window window;
    if (bytes.size() >= PlaceableSize && qFromLittleEndian<quint32>(bytes.data()) == PlaceableKey) {
        MetafileValues head(bytes.sliced(6, PlaceableSize - 6));
        window.origin = head.point();
        const QPointF size = head.point() - window.origin;
        window.extent = {size.x(), size.y()};
        const int perInch = head.count();
        // 1440 by 720 units at 1440 to the inch are 96 by 48 pixels. The extent keeps its signs,
        // which give the direction of the axes.
        window.pixels = QSizeF(std::abs(size.x()), std::abs(size.y())) * 96 / (perInch > 0 ? perInch : 1440);
        bytes = bytes.sliced(PlaceableSize);
    }
    if (bytes.size() < HeaderSize)
        return {};
    records = bytes.sliced(HeaderSize);
    if (window.pixels.width() > 0 && window.pixels.height() > 0)
        return window;
    for (QByteArrayView rest = records; rest.size() >= 10;) {
        MetafileValues values(rest);
        const qsizetype size = 2 * qsizetype(values.number());
        const int function = values.count();
        if (size < 6 || size > rest.size())
            break;
        if (function == 0x020B)
            window.origin = values.place();
        // The first extent ends the search, so an origin counts here if it comes earlier. An
        // extent of 200 by 100 becomes 105 by 52.5 pixels.
        if (function == 0x020C) {
            const QPointF extent = values.place();
            window.extent = {extent.x(), extent.y()};
            window.pixels = QSizeF(std::abs(extent.x()), std::abs(extent.y()));
            if (window.pixels.isEmpty())
                break;
            window.pixels.scale(UsualSide, UsualSide, Qt::KeepAspectRatio);
            return window;
        }
        rest = rest.sliced(size);
    }
    return {};
}

} // namespace

bool isMetafile(QByteArrayView bytes)
{
    if (bytes.startsWith("\xD7\xCD\xC6\x9A"))
        return true;
    return bytes.size() >= HeaderSize &&
           (bytes.startsWith(QByteArrayView("\1\0\t\0", 4)) || bytes.startsWith(QByteArrayView("\2\0\t\0", 4)));
}

Result<QImage> metafileImage(QByteArrayView bytes)
{
    const Error refused{QStringLiteral("Arquivo de imagem não aceito")};
    QByteArrayView records;
    const std::optional<Window> window = windowOf(bytes, records);
    if (!window)
        return refused;
    const double longest = std::max(window->pixels.width(), window->pixels.height());
    // A longest side of 105 pixels gets the full 12 and 1260 dots; one of 600 gets 6 and 3600
    // dots.
    const double zoom = std::min<double>(Zoom, LongestSide / longest);
    const auto dots = [zoom](double pixels) { return std::max(1, int(std::lround(pixels * zoom))); };
    QImage image(dots(window->pixels.width()), dots(window->pixels.height()), QImage::Format_RGB32);
    image.fill(Qt::white);
    MetafilePlayer player(image, zoom);
    player.state.origin = window->origin;
    player.state.extent = window->extent;
    if (!play(player, records))
        return refused;
    return image;
}
