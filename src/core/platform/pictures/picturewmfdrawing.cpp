/*
 * Plays the records that draw. A function reads its values in the order in which the record holds
 * them, maps them to dots and hands a path, text or picture to the player, which charges and
 * paints it; false refuses the file. Reading moves on through the record, so the order of the
 * reads matters. A value that is lacking reads as 0 and sets missing, which the caller checks
 * afterwards; functions that depend on a count check it themselves before they draw. Commands ties
 * the record numbers to the functions.
 */
#include "pictures/picturewmfplayer.h"

#include <QBuffer>
#include <QImageReader>

#include <cmath>

namespace {

bool moveTo(MetafilePlayer &player, MetafileValues &values)
{
    player.state.position = values.place();
    return true;
}

bool lineTo(MetafilePlayer &player, MetafileValues &values)
{
    // The line starts at the current position and leaves its end there, so a row of these records
    // draws a connected line.
    QPainterPath path(player.map(player.state.position));
    player.state.position = values.place();
    path.lineTo(player.map(player.state.position));
    return player.outline(path);
}

bool pixel(MetafilePlayer &player, MetafileValues &values)
{
    const int color = values.color();
    QPainterPath path;
    // A pixel is one unit of the file, not one dot: at 3 dots a unit it is a square of 9 dots.
    path.addRect(player.map(QRectF(values.place(), QSizeF(1, 1))));
    return player.fill(path, {BrushStyle::Solid, color}, CopySource);
}

bool rectangle(MetafilePlayer &player, MetafileValues &values)
{
    QPainterPath path;
    path.addRect(player.map(values.box()));
    return player.shape(path);
}

bool roundedRectangle(MetafilePlayer &player, MetafileValues &values)
{
    const QPointF corner = values.place();
    // The record gives the full width and height of the corner's ellipse, so 40 by 20 units at 3
    // dots a unit make radii of 60 and 30.
    const QSizeF radius = player.map(QRectF(player.state.origin, QSizeF(corner.x(), corner.y()))).size() / 2;
    QPainterPath path;
    path.addRoundedRect(player.map(values.box()), radius.width(), radius.height());
    return player.shape(path);
}

bool ellipse(MetafilePlayer &player, MetafileValues &values)
{
    QPainterPath path;
    path.addEllipse(player.map(values.box()));
    return player.shape(path);
}

enum Curve { Arc, Pie, Chord };

// Counter-clockwise from the ray through one point to the ray through another.
bool curve(MetafilePlayer &player, MetafileValues &values, Curve kind)
{
    // The end comes first in the record. Declarators are evaluated from left to right, so this
    // order must stay.
    const QPointF end = player.map(values.place()), start = player.map(values.place());
    const QRectF box = player.map(values.box());
    // The angles below divide by both sides.
    if (box.isEmpty())
        return true;
    // Dividing by the sides turns the ellipse into a circle, which is how Qt counts the angles of
    // an arc. Dots grow downwards, hence the minus: a point straight above the centre gives 90.
    const auto angle = [&](QPointF point) {
        const QPointF ray = point - box.center();
        return std::atan2(-ray.y() / box.height(), ray.x() / box.width()) * 180 / M_PI;
    };
    // Adding 720 keeps the remainder from being negative: from 90 to -90 is -180 + 720 = 540, so
    // 180. Two points on the same ray mean the whole ellipse.
    const double from = angle(start), length = std::fmod(angle(end) - from + 720, 360);
    QPainterPath path;
    // From the centre, arcTo adds the first straight side of the pie and closing the path adds the
    // second. From the start of the arc, closing it draws the chord.
    if (kind == Pie)
        path.moveTo(box.center());
    else
        path.arcMoveTo(box, from);
    path.arcTo(box, from, length == 0 ? 360 : length);
    if (kind == Arc)
        return player.outline(path);
    path.closeSubpath();
    return player.shape(path);
}

bool addPolygon(MetafilePlayer &player, QPainterPath &path, MetafileValues &values, int count, bool closed)
{
    // Charged before the points are read, so that a large count is paid for first. Running out of
    // values still returns true; callers must look at missing before they draw.
    if (!player.spend(100.0 * count))
        return false;
    for (int i = 0; i < count && !values.missing; ++i) {
        const QPointF point = player.map(values.point());
        if (i == 0)
            path.moveTo(point);
        else
            path.lineTo(point);
    }
    if (closed && count > 0)
        path.closeSubpath();
    return true;
}

bool polyline(MetafilePlayer &player, MetafileValues &values)
{
    QPainterPath path;
    return addPolygon(player, path, values, values.count(), false) && !values.missing && player.outline(path);
}

bool polygon(MetafilePlayer &player, MetafileValues &values)
{
    QPainterPath path;
    return addPolygon(player, path, values, values.count(), true) && !values.missing && player.shape(path);
}

bool polygons(MetafilePlayer &player, MetafileValues &values)
{
    // The counts of all polygons come before the first point: 2, 4, 3 is followed by seven points.
    // They share one path, so the fill rule works across them and one polygon can cut a hole in
    // another.
    std::vector<int> counts(size_t(values.count()));
    for (int &count : counts)
        count = values.count();
    QPainterPath path;
    for (const int count : counts)
        if (values.missing || !addPolygon(player, path, values, count, true))
            return false;
    return !values.missing && player.shape(path);
}

bool region(MetafilePlayer &player, int index, const MetafileBrush &brush, RasterOperation operation)
{
    const QRegion *shape = player.tool<QRegion>(index);
    // An index without a region behind it draws nothing, but doesn't refuse the file.
    if (!shape)
        return true;
    for (const QRect &rect : *shape) {
        QPainterPath path;
        path.addRect(player.map(QRectF(rect)));
        if (!player.fill(path, brush, operation))
            return false;
    }
    return true;
}

bool paintRegion(MetafilePlayer &player, MetafileValues &values)
{
    return region(player, values.count(), player.state.brush, CopySource);
}

bool fillRegion(MetafilePlayer &player, MetafileValues &values)
{
    const int index = values.count();
    const auto *brush = player.tool<MetafileBrush>(values.count());
    return !brush || region(player, index, *brush, CopySource);
}

bool invertRegion(MetafilePlayer &player, MetafileValues &values)
{
    // 5 inverts the target whatever the source is. The default brush is solid, as fill() would
    // skip a clear one.
    return region(player, values.count(), {}, 5);
}

// The operations of bitmaps have a table for brush, source and target; here two of them count at a time.
bool patternFill(MetafilePlayer &player, quint32 code, QPointF at, QSizeF size)
{
    const int table = code >> 16 & 255;
    // The table has one bit for each mix of brush (4), source (2) and target (1). Its bits with
    // and without the source must agree, as there is no source here: 0xF0 passes, 0xCC doesn't.
    if ((table & 0x33) != (table >> 2 & 0x33))
        return false;
    QPainterPath path;
    path.addRect(player.map(QRectF(at, size)));
    // Bits 0 and 1 hold the results without the brush, bits 4 and 5 those with it; together they
    // make a RasterOperation. 0xF0 becomes 12, a plain copy of the brush, and 0x5A becomes 6,
    // exclusive or.
    const RasterOperation operation = (table & 3) | (table >> 2 & 12);
    // When both halves are equal the brush has no effect, as with 0x55, which becomes 5. A solid
    // one then stands in, since a clear brush in state would make fill() do nothing.
    const bool needsBrush = (operation & 3) != operation >> 2;
    return player.fill(path, needsBrush ? player.state.brush : MetafileBrush(), operation);
}

bool pattern(MetafilePlayer &player, MetafileValues &values)
{
    const quint32 code = values.number();
    // Read on its own line: two reads among the arguments of one call would have no fixed order.
    const QPointF size = values.place();
    return patternFill(player, code, values.place(), {size.x(), size.y()});
}

bool shortText(MetafilePlayer &player, MetafileValues &values)
{
    const int count = values.count();
    const QByteArrayView text = values.take(count);
    // Texts are padded to whole 16-bit words: 5 characters take 6 bytes, and the place follows
    // after them.
    values.take(count % 2);
    const QPointF at = values.place();
    return !values.missing && player.text(at, text, {});
}

bool longText(MetafilePlayer &player, MetafileValues &values)
{
    const QPointF at = values.place();
    const int count = values.count(), options = values.count();
    const bool hasGround = options & 2, isClipped = options & 4;
    QRectF box;
    // The box is in the record only with one of these options; reading it otherwise would take the
    // text for coordinates.
    if (hasGround || isClipped) {
        const QPointF start = values.point();
        box = QRectF(start, values.point());
    }
    const QByteArrayView text = values.take(count);
    if (values.missing)
        return false;
    // The padding may be left out at the end of a record, so no more is taken than there is; a
    // plain take would set missing and refuse the file.
    values.take(std::min<qsizetype>(count % 2, values.left()));
    QList<int> advances;
    // The advances are optional and may be fewer than the characters. Asking what is left first
    // keeps missing unset.
    while (advances.size() < count && values.left() >= 2)
        advances += values.next();

    QPainterPath ground;
    ground.addRect(player.map(box));
    if (hasGround && !player.fill(ground, {BrushStyle::Solid, player.state.backColor}, CopySource))
        return false;
    if (!isClipped)
        return player.text(at, text, advances);
    // A copy, because clip() overwrites state.clip. After a failure the old clip isn't put back,
    // but then the file is refused anyway.
    const QRegion clip = player.state.clip;
    return player.clip(clip & player.map(box).toAlignedRect()) && player.text(at, text, advances) && player.clip(clip);
}

bool drawBitmap(MetafilePlayer &player, quint32 code, QRectF box, QRect source, bool fromBottom, QByteArrayView dib)
{
    const int table = code >> 16 & 255;
    // Both halves of the table must agree, so that the brush has no effect: 0xCC gives 12, a plain
    // copy, while 0xF0 is refused.
    if ((table & 15) != table >> 4)
        return false;
    const QImage image = metafileBitmap(dib);
    if (image.isNull())
        return false;
    if (source.isEmpty())
        source = image.rect();
    // The rows are counted from the bottom here: 30 rows from 10 in an image 100 high begin at 100
    // - 10 - 30 = 60 from the top.
    if (fromBottom)
        source.moveTop(image.height() - source.y() - source.height());
    // map() drops the signs of the box, so they are compared with those of the extent first. Two
    // negative widths cancel out; just one mirrors the picture.
    const bool mirrored = (box.width() < 0) != (player.state.extent.width() < 0);
    const bool flipped = (box.height() < 0) != (player.state.extent.height() < 0);
    return player.picture(player.map(box), mirrored, flipped, image, source & image.rect(), table & 15);
}

// Without a bitmap these two only use the brush, and have a value of no meaning in its place.
bool copyPicture(MetafilePlayer &player, MetafileValues &values)
{
    // The fixed values take 4 + 4 + 2 + 4 + 4 = 18 bytes without a bitmap; whatever goes beyond
    // that must be one.
    const bool hasBitmap = values.left() > 18;
    const quint32 code = values.number();
    const QPoint from = values.place().toPoint();
    values.take(hasBitmap ? 0 : 2);
    const QPointF size = values.place(), at = values.place();
    const QSizeF area(size.x(), size.y());
    if (!hasBitmap)
        return patternFill(player, code, at, area);
    return drawBitmap(player, code, {at, area}, QRect(from, area.toSize()), false, values.take(values.left()));
}

bool stretchPicture(MetafilePlayer &player, MetafileValues &values)
{
    // As in copyPicture, with 4 bytes more for the size of the part that is stretched.
    const bool hasBitmap = values.left() > 22;
    const quint32 code = values.number();
    const QPoint part = values.place().toPoint(), from = values.place().toPoint();
    values.take(hasBitmap ? 0 : 2);
    const QPointF size = values.place(), at = values.place();
    const QSizeF area(size.x(), size.y());
    if (!hasBitmap)
        return patternFill(player, code, at, area);
    return drawBitmap(player, code, {at, area}, {from, QSize(part.x(), part.y())}, false, values.take(values.left()));
}

bool stretchBitmap(MetafilePlayer &player, MetafileValues &values)
{
    const quint32 code = values.number();
    const bool hasTrueColors = values.count() == 0;
    const QPoint part = values.place().toPoint(), from = values.place().toPoint();
    const QPointF size = values.place(), at = values.place();
    // Bitmaps whose colors aren't given directly refuse the file, before anything is decoded.
    return hasTrueColors && drawBitmap(player, code, {at, QSizeF(size.x(), size.y())},
                                       {from, QSize(part.x(), part.y())}, true, values.take(values.left()));
}

bool bitmapToDevice(MetafilePlayer &player, MetafileValues &values)
{
    const bool hasTrueColors = values.count() == 0;
    values.take(4); // which rows are there: all
    const QPoint from = values.place().toPoint();
    const QPointF size = values.place(), at = values.place();
    const QSizeF area(size.x(), size.y());
    return hasTrueColors &&
           drawBitmap(player, 0xCC0020, {at, area}, {from, area.toSize()}, true, values.take(values.left()));
}

// Must stay sorted by number, since commandOf searches it by halves.
constexpr MetafileCommand Commands[] = {
    {0x012A, invertRegion},
    {0x012B, paintRegion},
    {0x0213, lineTo},
    {0x0214, moveTo},
    {0x0228, fillRegion},
    {0x0324, polygon},
    {0x0325, polyline},
    {0x0418, ellipse},
    {0x041B, rectangle},
    {0x041F, pixel},
    {0x0521, shortText},
    {0x0538, polygons},
    {0x061C, roundedRectangle},
    {0x061D, pattern},
    {0x0817, [](MetafilePlayer &player, MetafileValues &values) { return curve(player, values, Arc); }},
    {0x081A, [](MetafilePlayer &player, MetafileValues &values) { return curve(player, values, Pie); }},
    {0x0830, [](MetafilePlayer &player, MetafileValues &values) { return curve(player, values, Chord); }},
    {0x0940, copyPicture},
    {0x0A32, longText},
    {0x0B41, stretchPicture},
    {0x0D33, bitmapToDevice},
    {0x0F43, stretchBitmap},
};

} // namespace

// The bitmaps of a metafile lack the head that a file of their own begins with.
QImage metafileBitmap(QByteArrayView dib)
{
    MetafileValues head(dib);
    const quint32 size = head.number();
    const bool isOld = size == 12;
    const qint64 width = isOld ? head.count() : qint32(head.number());
    // A negative height means rows stored from the top. It is widened before abs, as the lowest
    // 32-bit number has no positive counterpart.
    const qint64 height = std::abs(qint64(isOld ? head.count() : qint32(head.number())));
    head.take(2);
    const int depth = head.count();
    const quint32 packing = isOld ? 0 : head.number();
    head.take(isOld ? 0 : 12);
    const quint32 used = isOld ? 0 : head.number();
    // Up to 8 bits a dot there is a color table, with 1 << depth entries unless the head gives a
    // count from 1 to 256.
    const qint64 colors = depth > 8 ? 0 : used > 0 && used <= 256 ? used : 1 << depth;
    // A head of 40 bytes with 16 colors puts the dots at 40 + 16 * 4 = 104; an old one of 12 bytes
    // at 12 + 16 * 3 = 60.
    const qint64 start = qint64(size) + colors * (isOld ? 3 : 4) + (packing == 3 && size == 40 ? 12 : 0);
    // Checked before decoding, so a few bytes can't demand a huge image. Rows fill up to 4 bytes:
    // 5 dots of 24 bits take 16. The length of packed rows can't be told from the size, so
    // packings 1 and 2 skip that test.
    if (head.missing || size > 1000 || start > dib.size() || width < 1 || height < 1 || width > 32767 ||
        height > 32767 || width * height > 1 << 26 ||
        (packing != 1 && packing != 2 && (width * depth + 31) / 32 * 4 * height > dib.size() - start))
        return {};
    QByteArray file("BM\0\0\0\0\0\0\0\0\0\0\0\0", 14);
    // The file's size stands at byte 2 and the start of the dots at byte 10, both counting these
    // 14 bytes: 14 + 104 = 118 in the example above.
    qToLittleEndian(quint32(14 + dib.size()), file.data() + 2);
    qToLittleEndian(quint32(14 + start), file.data() + 10);
    file += dib;
    QBuffer buffer(&file);
    buffer.open(QIODevice::ReadOnly);
    return QImageReader(&buffer, "bmp").read();
}

std::span<const MetafileCommand> metafileDrawingCommands()
{
    return Commands;
}
