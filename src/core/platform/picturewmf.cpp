/*
 * Draws a Windows metafile into a QImage. metafileImage() asks windowOf() for the origin, extent
 * and size of the picture, makes a white image of fitting size and lets a Player run through the
 * records. Player::play() looks up the function number of a record in a sorted table and hands a
 * Values reader to the handler, which changes the state in the canvas, changes the table of tools
 * or draws. A handler that returns false, or a record shorter than its handler needs, refuses the
 * whole picture. The canvas also keeps an account through spend(), which ends files that ask for
 * too much work.
 */
#include "picturewmf.h"

#include "picturewmfcanvas.h"

#include "platform/text.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include <algorithm>
#include <cmath>
#include <optional>
#include <variant>
#include <vector>

namespace {

constexpr int Zoom = 12, LongestSide = 3600;
constexpr double UsualSide = 105; // of a file that doesn't say how large it is
// Compared with the first four bytes read as a little-endian number; isMetafile() looks for the
// same key as the bytes D7 CD C6 9A.
constexpr quint32 PlaceableKey = 0x9AC6CDD7;
// Both in bytes. The placeable head, where there is one, stands before the ordinary header, and
// the records follow that.
constexpr qsizetype PlaceableSize = 22, HeaderSize = 18;

// The values of a record in their order. One that it lacks reads as 0, and the record is refused.
class Values
{
public:
    explicit Values(QByteArrayView bytes) : bytes(bytes) {}

    // Signed, for coordinates and sizes; count() reads the same two bytes unsigned. FF FF is -1
    // here and 65535 there.
    int next() { return qFromLittleEndian<qint16>(take(2).data()); }
    int count() { return qFromLittleEndian<quint16>(take(2).data()); }
    quint32 number() { return qFromLittleEndian<quint32>(take(4).data()); }
    bool flag()
    {
        const QByteArrayView byte = take(1);
        return !byte.isEmpty() && byte[0] != 0;
    }
    // Four bytes are read but the highest is dropped, which leaves one byte for each colour, with
    // red lowest as Windows stores it.
    int color() { return int(number() & 0xFFFFFF); }
    QPointF point() // written x first, as the points of a line are
    {
        // Read into a variable first, because C++ leaves open in which order the arguments of a
        // call are evaluated. With two next() calls in one argument list, x and y could be
        // swapped.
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
        // The far corner comes first in the record. The corners aren't put in order, so width and
        // height can be negative, which drawBitmap() uses to tell mirrored pictures.
        const QPointF end = place();
        return QRectF(place(), end);
    }
    // Cuts the next bytes off the front. If there are too few, the rest is thrown away too, so
    // that later reads fail as well and don't pick up values from the wrong place. Sizes 2 and 4
    // then get zeros, which lets next(), count() and number() decode without a check; other sizes
    // get an empty view.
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
    // What hasn't been read yet. It is a view, so the bytes of the file must outlive the reader.
    QByteArrayView bytes;
};

// The bitmaps of a metafile lack the head that a file of their own begins with.
QImage bitmap(QByteArrayView dib)
{
    Values head(dib);
    const quint32 size = head.number();
    // The old head of 12 bytes has 16-bit sides and no fields after the depth; the newer ones have
    // 32-bit sides.
    const bool isOld = size == 12;
    const qint64 width = isOld ? head.count() : qint32(head.number());
    // A negative height means that the rows run from the top. It is widened before abs() because
    // the lowest 32-bit number has no positive counterpart in 32 bits.
    const qint64 height = std::abs(qint64(isOld ? head.count() : qint32(head.number())));
    head.take(2);
    const int depth = head.count();
    const quint32 packing = isOld ? 0 : head.number();
    head.take(isOld ? 0 : 12);
    const quint32 used = isOld ? 0 : head.number();
    // A table that doesn't give a usable number of colours is taken as full: depth 4 with 0 used
    // means 16 entries.
    const qint64 colors = depth > 8 ? 0 : used > 0 && used <= 256 ? used : 1 << depth;
    // The pixels follow the head, the colours and, for packing 3 with a head of 40 bytes, three
    // masks of 4 bytes. With 40 bytes, depth 8 and a full table that is 40 + 256 * 4 = 1064.
    const qint64 start = qint64(size) + colors * (isOld ? 3 : 4) + (packing == 3 && size == 40 ? 12 : 0);
    // Checks the sizes before anything is decoded. Rows are filled up to 4 bytes, so 5 pixels of
    // 24 bits need 16 bytes and not 15. Packings 1 and 2 are run-length coded and have no fixed
    // row length, so the comparison with the bytes at hand is left out for them.
    if (head.missing || size > 1000 || start > dib.size() || width < 1 || height < 1 || width > 32767 ||
        height > 32767 || width * height > 1 << 26 ||
        (packing != 1 && packing != 2 && (width * depth + 31) / 32 * 4 * height > dib.size() - start))
        return {};
    // The file head is 14 bytes: the mark, the size of the file at 2 and the place of the pixels
    // at 10. The length is given because the text would otherwise end at its first zero.
    QByteArray file("BM\0\0\0\0\0\0\0\0\0\0\0\0", 14);
    qToLittleEndian(quint32(14 + dib.size()), file.data() + 2);
    qToLittleEndian(quint32(14 + start), file.data() + 10);
    file += dib;
    QBuffer buffer(&file);
    buffer.open(QIODevice::ReadOnly);
    // A bitmap that can't be read comes back as a null image, as the refused ones above do;
    // callers check isNull().
    return QImageReader(&buffer, "bmp").read();
}

struct Other // takes a place in the table, and does nothing here
{
};
using Tool = std::variant<std::monostate, Other, MetafilePen, MetafileBrush, MetafileFont, QRegion>;

// Plays the records of one file onto one image. The current state is kept in the canvas, while the
// numbered tools and the saved states are kept here.
class Player
{
public:
    Player(QImage &target, double zoom) : canvas(target, zoom) {}

    bool play(QByteArrayView records);
    MetafileCanvas canvas;

private:
    struct Command
    {
        int function;
        bool (Player::*play)(Values &values); // none: it changes nothing that is drawn here
    };
    static const Command Commands[];

    MetafileState &state() { return canvas.state; }

    bool setBackColor(Values &values);
    bool setBackMode(Values &values);
    bool setOperation(Values &values);
    bool setFillRule(Values &values);
    bool setCharacterExtra(Values &values);
    bool setJustification(Values &values);
    bool setTextColor(Values &values);
    bool setTextAlignment(Values &values);
    bool setOrigin(Values &values);
    bool moveOrigin(Values &values);
    bool setExtent(Values &values);
    bool scaleExtent(Values &values);
    bool save(Values &values);
    bool restore(Values &values);

    bool clipTo(Values &values);
    bool clipOut(Values &values);
    bool clipToRegion(Values &values);
    bool moveClip(Values &values);

    bool createOther(Values &values);
    bool createPen(Values &values);
    bool createBrush(Values &values);
    bool createPatternBrush(Values &values);
    bool createFont(Values &values);
    bool createRegion(Values &values);
    bool select(Values &values);
    bool remove(Values &values);

    bool moveTo(Values &values);
    bool lineTo(Values &values);
    bool pixel(Values &values);
    bool rectangle(Values &values);
    bool roundedRectangle(Values &values);
    bool ellipse(Values &values);
    bool arc(Values &values) { return curve(values, Arc); }
    bool pie(Values &values) { return curve(values, Pie); }
    bool chord(Values &values) { return curve(values, Chord); }
    bool polyline(Values &values);
    bool polygon(Values &values);
    bool polygons(Values &values);
    bool paintRegion(Values &values);
    bool fillRegion(Values &values);
    bool invertRegion(Values &values);
    bool pattern(Values &values);
    bool shortText(Values &values);
    bool longText(Values &values);
    bool copyPicture(Values &values);
    bool stretchPicture(Values &values);
    bool stretchBitmap(Values &values);
    bool bitmapToDevice(Values &values);

    enum Curve { Arc, Pie, Chord };
    bool curve(Values &values, Curve kind);
    bool addTool(Tool tool);
    template <class Kind> const Kind *tool(int index) const
    {
        // Null both for an index beyond the table and for a place that holds another kind of tool.
        // Indices come from count() and so can't be negative. The pointer leads into the vector
        // and must not be kept across addTool().
        return index < int(tools.size()) ? std::get_if<Kind>(&tools[size_t(index)]) : nullptr;
    }
    bool addPolygon(QPainterPath &path, Values &values, int count, bool closed);
    bool region(int index, const MetafileBrush &brush, RasterOperation operation);
    bool patternFill(quint32 code, QPointF at, QSizeF size);
    bool drawBitmap(quint32 code, QRectF box, QRect source, bool fromBottom, QByteArrayView dib);

    std::vector<Tool> tools;
    size_t firstFree = 0; // no earlier place is
    std::vector<MetafileState> saved;
};

// Must stay in ascending order, as play() searches it by halves. A record with nullptr is skipped;
// one that isn't listed refuses the file.
const Player::Command Player::Commands[] = {
    {0x001E, &Player::save},
    {0x0035, nullptr}, // palettes: colours are true here
    {0x0037, nullptr},
    {0x00F7, &Player::createOther},
    {0x0102, &Player::setBackMode},
    {0x0103, nullptr}, // the window's size says more than the unit
    {0x0104, &Player::setOperation},
    {0x0105, nullptr},
    {0x0106, &Player::setFillRule},
    {0x0107, nullptr},
    {0x0108, &Player::setCharacterExtra},
    {0x0127, &Player::restore},
    {0x012A, &Player::invertRegion},
    {0x012B, &Player::paintRegion},
    {0x012C, &Player::clipToRegion},
    {0x012D, &Player::select},
    {0x012E, &Player::setTextAlignment},
    {0x0139, nullptr},
    {0x0142, &Player::createPatternBrush},
    {0x0149, nullptr},
    {0x01F0, &Player::remove},
    {0x0201, &Player::setBackColor},
    {0x0209, &Player::setTextColor},
    {0x020A, &Player::setJustification},
    {0x020B, &Player::setOrigin},
    {0x020C, &Player::setExtent},
    {0x020D, nullptr}, // the picture always fills its place
    {0x020E, nullptr},
    {0x020F, &Player::moveOrigin},
    {0x0211, nullptr},
    {0x0213, &Player::lineTo},
    {0x0214, &Player::moveTo},
    {0x0220, &Player::moveClip},
    {0x0228, &Player::fillRegion},
    {0x0231, nullptr},
    {0x0234, nullptr},
    {0x02FA, &Player::createPen},
    {0x02FB, &Player::createFont},
    {0x02FC, &Player::createBrush},
    {0x0324, &Player::polygon},
    {0x0325, &Player::polyline},
    {0x0410, &Player::scaleExtent},
    {0x0412, nullptr},
    {0x0415, &Player::clipOut},
    {0x0416, &Player::clipTo},
    {0x0418, &Player::ellipse},
    {0x041B, &Player::rectangle},
    {0x041F, &Player::pixel},
    {0x0436, nullptr},
    {0x0521, &Player::shortText},
    {0x0538, &Player::polygons},
    {0x061C, &Player::roundedRectangle},
    {0x061D, &Player::pattern},
    {0x0626, nullptr}, // orders for printers
    {0x06FF, &Player::createRegion},
    {0x0817, &Player::arc},
    {0x081A, &Player::pie},
    {0x0830, &Player::chord},
    {0x0940, &Player::copyPicture},
    {0x0A32, &Player::longText},
    {0x0B41, &Player::stretchPicture},
    {0x0D33, &Player::bitmapToDevice},
    {0x0F43, &Player::stretchBitmap},
};

// Returns true when it reaches the record with function 0, which ends a metafile. Running out of
// bytes before that counts as a failure.
bool Player::play(QByteArrayView records)
{
    while (records.size() >= 6) {
        Values head(records);
        // The length counts 16-bit words and includes the 6 bytes of length and function: 5 means
        // 10 bytes, 4 of them values.
        const qsizetype size = 2 * qsizetype(head.number());
        const int function = head.count();
        if (function == 0)
            return true;
        // lower_bound() gives the first entry not below the function, so the entry still has to be
        // compared. A length under 6 is refused as well, since the walk might otherwise stand
        // still. Records that do nothing are charged too.
        const auto command = std::ranges::lower_bound(Commands, function, {}, &Command::function);
        if (size < 6 || size > records.size() || command == std::end(Commands) || command->function != function ||
            !canvas.spend(100))
            return false;
        Values values(records.sliced(6, size - 6));
        // A missing value is noticed only after the handler has run with zeros. What it drew by
        // then doesn't matter, because the image is given up.
        if (command->play && (!(this->*command->play)(values) || values.missing))
            return false;
        records = records.sliced(size);
    }
    return false; // its end is missing
}

bool Player::setBackColor(Values &values)
{
    state().backColor = values.color();
    return true;
}

bool Player::setBackMode(Values &values)
{
    state().isOpaque = values.next() != 1;
    return true;
}

bool Player::setOperation(Values &values)
{
    // Gives the numbering that patternFill() also arrives at: 13 in the file becomes 12, just as a
    // table of 0xF0 does there.
    state().operation = (values.next() - 1) & 15;
    return true;
}

bool Player::setFillRule(Values &values)
{
    state().fillRule = values.next() == 2 ? Qt::WindingFill : Qt::OddEvenFill;
    return true;
}

bool Player::setCharacterExtra(Values &values)
{
    state().characterExtra = values.next();
    return true;
}

bool Player::setJustification(Values &values)
{
    const int extra = values.next(), blanks = values.next();
    // Divided as double so that the remainder isn't lost: 10 over 4 blanks gives 2.5.
    state().blankExtra = blanks > 0 ? double(extra) / blanks : 0;
    return true;
}

bool Player::setTextColor(Values &values)
{
    state().textColor = values.color();
    return true;
}

bool Player::setTextAlignment(Values &values)
{
    state().alignment = values.next();
    return true;
}

bool Player::setOrigin(Values &values)
{
    state().origin = values.place();
    return true;
}

bool Player::moveOrigin(Values &values)
{
    state().origin += values.place();
    return true;
}

bool Player::setExtent(Values &values)
{
    const QPointF size = values.place();
    state().extent = {size.x(), size.y()};
    // The sign of a side is kept, since it tells the direction of the axis; drawBitmap() compares
    // it with the sign of a picture's box.
    return size.x() != 0 && size.y() != 0;
}

bool Player::scaleExtent(Values &values)
{
    const QPointF divisor = values.place(), factor = values.place();
    if (divisor.x() == 0 || divisor.y() == 0 || factor.x() == 0 || factor.y() == 0)
        return false;
    QSizeF &size = state().extent;
    size = {size.width() * factor.x() / divisor.x(), size.height() * factor.y() / divisor.y()};
    // Scaling can be repeated by record after record, so the result is checked here and not just
    // the factors. abs() lets a negative side pass the lower limit.
    return std::abs(size.width()) >= 1e-3 && std::abs(size.height()) >= 1e-3 && size.width() < 1e9 &&
           size.height() < 1e9;
}

bool Player::save(Values &)
{
    saved.push_back(state());
    return saved.size() <= 1000;
}

bool Player::restore(Values &values)
{
    const int given = values.next(); // below 0 counted from the last one
    // Counts back from the end for negative values and from 1 otherwise. 0 gives -1 and so changes
    // nothing.
    const int index = given < 0 ? int(saved.size()) + given : given - 1;
    if (index < 0 || index >= int(saved.size()))
        return true; // nothing was saved, so nothing changes
    state() = saved[size_t(index)];
    saved.resize(size_t(index));
    // The clip of the restored state is set again through the canvas, as the other handlers do
    // when they change it.
    return canvas.clip(state().clip);
}

bool Player::clipTo(Values &values)
{
    // toAlignedRect() rounds outwards, so dots that the box covers partly still belong to it.
    return canvas.clip(state().clip & canvas.map(values.box()).toAlignedRect());
}

bool Player::clipOut(Values &values)
{
    return canvas.clip(state().clip - canvas.map(values.box()).toAlignedRect());
}

bool Player::clipToRegion(Values &values)
{
    const QRegion *region = tool<QRegion>(values.count());
    return canvas.clip(region ? canvas.map(*region) : canvas.whole());
}

bool Player::moveClip(Values &values)
{
    // map() takes places, not distances, so the offset is added to the origin before it is mapped.
    return canvas.clip(state().clip.translated(canvas.map(state().origin + values.place()).toPoint()));
}

bool Player::addTool(Tool tool)
{
    // remove() leaves std::monostate, index 0 of the variant, in a place it frees. The search
    // starts at firstFree because the places before it are known to be taken.
    while (firstFree < tools.size() && tools[firstFree].index() != 0)
        ++firstFree;
    if (firstFree == tools.size())
        tools.emplace_back();
    tools[firstFree] = std::move(tool);
    // Records name tools with 16-bit numbers, which is why the table may not grow past them.
    return tools.size() < 65536;
}

bool Player::createOther(Values &)
{
    // Palettes and the like aren't drawn with, yet later records count them when they name a tool,
    // so the place must be filled.
    return addTool(Other());
}

bool Player::createPen(Values &values)
{
    const int style = values.count();
    MetafilePen pen;
    pen.style = PenStyle(std::min(style & 15, int(PenStyle::InsideFrame)));
    pen.ends = style & 0x0100 ? Qt::SquareCap : style & 0x0200 ? Qt::FlatCap : Qt::RoundCap;
    pen.corners = style & 0x1000 ? Qt::BevelJoin : style & 0x2000 ? Qt::MiterJoin : Qt::RoundJoin;
    // The width is written as a point of which x alone counts, but both values must be read to get
    // to the colour.
    pen.width = std::abs(values.point().x());
    pen.color = values.color();
    return addTool(pen);
}

bool Player::createBrush(Values &values)
{
    static constexpr BrushStyle Hatches[] = {BrushStyle::Horizontal,      BrushStyle::Vertical,
                                             BrushStyle::ForwardDiagonal, BrushStyle::BackwardDiagonal,
                                             BrushStyle::Cross,           BrushStyle::DiagonalCross};
    const int style = values.count();
    MetafileBrush brush{.color = values.color()};
    const int hatch = values.count();
    if (style == 1)
        brush.style = BrushStyle::Clear;
    else if (style == 2 && hatch < int(std::size(Hatches)))
        brush.style = Hatches[hatch];
    return style < 3 && addTool(brush);
}

bool Player::createPatternBrush(Values &values)
{
    values.take(4);
    MetafileBrush brush;
    // The first four bytes are skipped and the rest is the bitmap. A null image stays null when
    // converted, so the check below covers both steps.
    brush.pattern = bitmap(values.take(values.left())).convertToFormat(QImage::Format_RGB32);
    return !brush.pattern.isNull() && addTool(brush);
}

bool Player::createFont(Values &values)
{
    MetafileFont font;
    font.height = values.next();
    font.width = values.next();
    font.degrees = values.next() / 10.0;
    values.next();
    const bool isBold = values.next() >= 600, isItalic = values.flag();
    font.underline = values.flag();
    font.strikeOut = values.flag();
    values.take(5);
    const QByteArrayView name = values.take(std::min<qsizetype>(values.left(), 32));
    const qsizetype end = name.indexOf('\0');
    // The font keeps a pointer to the face that get() refers to and doesn't own it.
    font.face = &FontFace::get(fromAnsi(end < 0 ? name : name.first(end)), isBold, isItalic);
    return addTool(font);
}

bool Player::createRegion(Values &values)
{
    values.take(10);
    const int scans = values.count();
    values.take(10);
    QRegion region;
    for (int scan = 0; scan < scans && !values.missing; ++scan) {
        // A scan has a top and a bottom and then pairs of left and right: 4 ends make two
        // rectangles. The count after the pairs is read just to get past it.
        const int ends = values.count(), top = values.next(), bottom = values.next();
        for (int i = 0; i + 1 < ends && !values.missing; i += 2) {
            const int left = values.next(), right = values.next();
            if (left < right && top < bottom)
                region += QRect(left, top, right - left, bottom - top);
            if (!canvas.spend(100.0 * region.rectCount()))
                return false;
        }
        values.count();
    }
    return addTool(region);
}

bool Player::select(Values &values)
{
    const int index = values.count();
    // The kinds are tried in turn, as a record gives a number but not what it stands for. At most
    // one of them can match.
    if (const auto *pen = tool<MetafilePen>(index))
        state().pen = *pen;
    else if (const auto *brush = tool<MetafileBrush>(index))
        state().brush = *brush;
    else if (const auto *font = tool<MetafileFont>(index))
        state().font = *font;
    else if (const auto *region = tool<QRegion>(index))
        return canvas.clip(canvas.map(*region));
    return true;
}

bool Player::remove(Values &values)
{
    const size_t index = size_t(values.count());
    if (index < tools.size()) {
        tools[index] = {};
        firstFree = std::min(firstFree, index);
    }
    // Charging by the size of the table keeps a long run of removals and creations from searching
    // it for free.
    return canvas.spend(double(tools.size())); // the place will be looked for
}

bool Player::moveTo(Values &values)
{
    // Kept in the file's units and mapped when a line is drawn, so a change of origin or extent in
    // between still counts.
    state().position = values.place();
    return true;
}

bool Player::lineTo(Values &values)
{
    QPainterPath path(canvas.map(state().position));
    state().position = values.place();
    path.lineTo(canvas.map(state().position));
    return canvas.outline(path);
}

bool Player::pixel(Values &values)
{
    const int color = values.color();
    QPainterPath path;
    // A pixel is a square of one unit in the file, so it grows with the zoom. It is filled with
    // its own colour, whatever brush and operation are set.
    path.addRect(canvas.map(QRectF(values.place(), QSizeF(1, 1))));
    return canvas.fill(path, {BrushStyle::Solid, color}, CopySource);
}

bool Player::rectangle(Values &values)
{
    QPainterPath path;
    path.addRect(canvas.map(values.box()));
    return canvas.shape(path);
}

bool Player::roundedRectangle(Values &values)
{
    const QPointF corner = values.place();
    // The record gives the full width and height of the corner's ellipse, hence the half. Mapping
    // them as a box gives their size on the canvas.
    const QSizeF radius = canvas.map(QRectF(state().origin, QSizeF(corner.x(), corner.y()))).size() / 2;
    QPainterPath path;
    path.addRoundedRect(canvas.map(values.box()), radius.width(), radius.height());
    return canvas.shape(path);
}

bool Player::ellipse(Values &values)
{
    QPainterPath path;
    path.addEllipse(canvas.map(values.box()));
    return canvas.shape(path);
}

// Counter-clockwise from the ray through one point to the ray through another.
bool Player::curve(Values &values, Curve kind)
{
    // The end of the curve comes before its start in the record. Both only give directions from
    // the centre and needn't lie on the ellipse.
    const QPointF end = canvas.map(values.place()), start = canvas.map(values.place());
    const QRectF box = canvas.map(values.box());
    if (box.isEmpty())
        return true;
    // Dividing by the sides turns the ellipse into a circle, which is how Qt measures the angles
    // of an arc; y is negated because it grows downwards. In a box of 200 by 100, a point 100
    // right of the centre and 50 above it gives 45 degrees.
    const auto angle = [&](QPointF point) {
        const QPointF ray = point - box.center();
        return std::atan2(-ray.y() / box.height(), ray.x() / box.width()) * 180 / M_PI;
    };
    // Adding 720 keeps the dividend positive: from 170 to -170 is -340, then 380, and leaves 20
    // degrees. Equal angles leave 0, which means the whole ellipse.
    const double from = angle(start), length = std::fmod(angle(end) - from + 720, 360);
    QPainterPath path;
    // arcTo() joins the current point to the start of the arc. From the centre this gives the
    // first side of the pie; for the others the path is moved onto the arc so that no extra line
    // appears.
    if (kind == Pie)
        path.moveTo(box.center());
    else
        path.arcMoveTo(box, from);
    path.arcTo(box, from, length == 0 ? 360 : length);
    if (kind == Arc)
        return canvas.outline(path);
    path.closeSubpath();
    return canvas.shape(path);
}

bool Player::addPolygon(QPainterPath &path, Values &values, int count, bool closed)
{
    // Paid before the loop, so a huge count is turned down before its points are read. When points
    // are missing the result is still true, and callers must look at values.missing before they
    // draw.
    if (!canvas.spend(100.0 * count))
        return false;
    for (int i = 0; i < count && !values.missing; ++i) {
        const QPointF point = canvas.map(values.point());
        if (i == 0)
            path.moveTo(point);
        else
            path.lineTo(point);
    }
    if (closed && count > 0)
        path.closeSubpath();
    return true;
}

bool Player::polyline(Values &values)
{
    QPainterPath path;
    return addPolygon(path, values, values.count(), false) && !values.missing && canvas.outline(path);
}

bool Player::polygon(Values &values)
{
    QPainterPath path;
    return addPolygon(path, values, values.count(), true) && !values.missing && canvas.shape(path);
}

bool Player::polygons(Values &values)
{
    // The counts of all polygons come first, then all their points. The polygons go into one path,
    // so the fill rule decides about the places where they overlap.
    std::vector<int> counts(size_t(values.count()));
    for (int &count : counts)
        count = values.count();
    QPainterPath path;
    for (const int count : counts)
        if (values.missing || !addPolygon(path, values, count, true))
            return false;
    return !values.missing && canvas.shape(path);
}

bool Player::region(int index, const MetafileBrush &brush, RasterOperation operation)
{
    // Regions are kept in the file's units and mapped with the state at the time of drawing. A
    // number without a region draws nothing and isn't an error.
    const QRegion *region = tool<QRegion>(index);
    if (!region)
        return true;
    for (const QRect &rect : *region) {
        QPainterPath path;
        path.addRect(canvas.map(QRectF(rect)));
        if (!canvas.fill(path, brush, operation))
            return false;
    }
    return true;
}

bool Player::paintRegion(Values &values)
{
    return region(values.count(), state().brush, CopySource);
}

bool Player::fillRegion(Values &values)
{
    const int index = values.count();
    const auto *brush = tool<MetafileBrush>(values.count());
    // Uses the brush named in the record and leaves the selected one as it is. Without such a
    // brush nothing is filled.
    return !brush || region(index, *brush, CopySource);
}

bool Player::invertRegion(Values &values)
{
    // Operation 5 inverts the target whatever the source is, so an empty brush will do.
    return region(values.count(), {}, 5);
}

// The operations of bitmaps have a table for brush, source and target; here two of them count at a time.
bool Player::patternFill(quint32 code, QPointF at, QSizeF size)
{
    // The table has a bit for each mix of brush, source and target. The mask 0x33 picks the bits
    // without the source, and shifting by 2 brings those with it to the same places. If they
    // differ, the source matters and there is none: 0xF0 passes, 0xCC is refused.
    const int table = code >> 16 & 255;
    if ((table & 0x33) != (table >> 2 & 0x33))
        return false;
    QPainterPath path;
    path.addRect(canvas.map(QRectF(at, size)));
    // Puts the two bits without the brush and the two with it next to each other: 0x5A gives 2 and
    // 4, so operation 6, which is exclusive or.
    const RasterOperation operation = (table & 3) | (table >> 2 & 12);
    // If both halves are equal, as in operation 5, the brush has no effect. A default one is then
    // passed so that the selected brush has no say.
    const bool needsBrush = (operation & 3) != operation >> 2;
    return canvas.fill(path, needsBrush ? state().brush : MetafileBrush(), operation);
}

bool Player::pattern(Values &values)
{
    const quint32 code = values.number();
    const QPointF size = values.place();
    return patternFill(code, values.place(), {size.x(), size.y()});
}

bool Player::shortText(Values &values)
{
    const int count = values.count();
    const QByteArrayView text = values.take(count);
    // Text of odd length is followed by a byte that fills it up to a whole word; the position
    // comes after that.
    values.take(count % 2);
    const QPointF at = values.place();
    return !values.missing && canvas.text(at, text, {});
}

bool Player::longText(Values &values)
{
    const QPointF at = values.place();
    const int count = values.count(), options = values.count();
    const bool hasGround = options & 2, isClipped = options & 4;
    QRectF box;
    // The box is in the record only when one of the two options asks for it. Unlike most boxes it
    // begins with left and top, hence point().
    if (hasGround || isClipped) {
        const QPointF start = values.point();
        box = QRectF(start, values.point());
    }
    const QByteArrayView text = values.take(count);
    if (values.missing)
        return false;
    // The filling byte and the advances may be absent at the end of a record, so they are read
    // only as far as bytes are left and never count as missing.
    values.take(std::min<qsizetype>(count % 2, values.left()));
    QList<int> advances;
    while (advances.size() < count && values.left() >= 2)
        advances += values.next();

    QPainterPath ground;
    ground.addRect(canvas.map(box));
    if (hasGround && !canvas.fill(ground, {BrushStyle::Solid, state().backColor}, CopySource))
        return false;
    if (!isClipped)
        return canvas.text(at, text, advances);
    // A copy, because the clip is narrowed to the box for this text and has to be put back
    // afterwards.
    const QRegion clip = state().clip;
    return canvas.clip(clip & canvas.map(box).toAlignedRect()) && canvas.text(at, text, advances) && canvas.clip(clip);
}

bool Player::drawBitmap(quint32 code, QRectF box, QRect source, bool fromBottom, QByteArrayView dib)
{
    // The upper half of the table is for a set brush bit, the lower for a clear one. Equal halves
    // mean that the brush doesn't matter, and one half is the operation: 0xCC gives 12. Others are
    // refused.
    const int table = code >> 16 & 255;
    if ((table & 15) != table >> 4)
        return false;
    const QImage image = bitmap(dib);
    if (image.isNull())
        return false;
    if (source.isEmpty())
        source = image.rect();
    // The source is counted from the bottom row here, while QImage counts from the top: in an
    // image 100 high, y 10 with height 30 begins at row 60.
    if (fromBottom)
        source.moveTop(image.height() - source.y() - source.height());
    // A negative box mirrors the picture only if the axis itself doesn't run that way too; two
    // negative signs cancel out. This is worked out before the box is mapped.
    const bool mirrored = (box.width() < 0) != (state().extent.width() < 0);
    const bool flipped = (box.height() < 0) != (state().extent.height() < 0);
    return canvas.picture(canvas.map(box), mirrored, flipped, image, source & image.rect(), table & 15);
}

// Without a bitmap these two only use the brush, and have a value of no meaning in its place.
bool Player::copyPicture(Values &values)
{
    // Without a bitmap the record is 4 + 4 + 2 + 4 + 4 = 18 bytes, so more than that means a
    // bitmap follows. It has to be asked before the first value is read.
    const bool hasBitmap = values.left() > 18;
    const quint32 code = values.number();
    const QPoint from = values.place().toPoint();
    values.take(hasBitmap ? 0 : 2);
    const QPointF size = values.place(), at = values.place();
    const QSizeF area(size.x(), size.y());
    if (!hasBitmap)
        return patternFill(code, at, area);
    // The size serves for target and source alike, as this record doesn't stretch.
    return drawBitmap(code, {at, area}, QRect(from, area.toSize()), false, values.take(values.left()));
}

bool Player::stretchPicture(Values &values)
{
    // Four bytes more than in copyPicture(), because the source has a size of its own here.
    const bool hasBitmap = values.left() > 22;
    const quint32 code = values.number();
    const QPoint part = values.place().toPoint(), from = values.place().toPoint();
    values.take(hasBitmap ? 0 : 2);
    const QPointF size = values.place(), at = values.place();
    const QSizeF area(size.x(), size.y());
    if (!hasBitmap)
        return patternFill(code, at, area);
    return drawBitmap(code, {at, area}, {from, QSize(part.x(), part.y())}, false, values.take(values.left()));
}

bool Player::stretchBitmap(Values &values)
{
    const quint32 code = values.number();
    // 0 says that the colour table holds colours; otherwise it holds places in a palette, and as
    // palettes aren't kept here the record is refused.
    const bool hasTrueColors = values.count() == 0;
    const QPoint part = values.place().toPoint(), from = values.place().toPoint();
    const QPointF size = values.place(), at = values.place();
    return hasTrueColors && drawBitmap(code, {at, QSizeF(size.x(), size.y())}, {from, QSize(part.x(), part.y())}, true,
                                       values.take(values.left()));
}

bool Player::bitmapToDevice(Values &values)
{
    const bool hasTrueColors = values.count() == 0;
    values.take(4); // which rows are there: all
    const QPoint from = values.place().toPoint();
    const QPointF size = values.place(), at = values.place();
    const QSizeF area(size.x(), size.y());
    // This record has no operation of its own, so the code for a plain copy is passed, which
    // drawBitmap() turns into 12.
    return hasTrueColors && drawBitmap(0xCC0020, {at, area}, {from, area.toSize()}, true, values.take(values.left()));
}

// Origin and extent are in the file's units, and the extent may be negative. The pixels are worked
// out from its absolute size.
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
        // Skips the key and two more bytes. Two corners follow and then the number of units to an
        // inch.
        Values head(bytes.sliced(6, PlaceableSize - 6));
        window.origin = head.point();
        const QPointF size = head.point() - window.origin;
        window.extent = {size.x(), size.y()};
        const int perInch = head.count();
        // 2880 units at 1440 to the inch are 2 inches, so 192 pixels. 1440 is also assumed when
        // the head gives 0.
        window.pixels = QSizeF(std::abs(size.x()), std::abs(size.y())) * 96 / (perInch > 0 ? perInch : 1440);
        bytes = bytes.sliced(PlaceableSize);
    }
    if (bytes.size() < HeaderSize)
        return {};
    records = bytes.sliced(HeaderSize);
    // A QSizeF starts out as -1 by -1, so this fails both without a placeable head and with one
    // whose box is empty. The records are searched in either case.
    if (window.pixels.width() > 0 && window.pixels.height() > 0)
        return window;
    // Looks for the first extent and takes the last origin set before it. 10 bytes are the least
    // such a record can have: 6 for length and function and 4 for the place.
    for (QByteArrayView rest = records; rest.size() >= 10;) {
        Values values(rest);
        const qsizetype size = 2 * qsizetype(values.number());
        const int function = values.count();
        if (size < 6 || size > rest.size())
            break;
        if (function == 0x020B)
            window.origin = values.place();
        if (function == 0x020C) {
            const QPointF extent = values.place();
            window.extent = {extent.x(), extent.y()};
            window.pixels = QSizeF(std::abs(extent.x()), std::abs(extent.y()));
            if (window.pixels.isEmpty())
                break;
            // The units have no known size, so just the proportions count: 2000 by 1000 becomes
            // 105 by 52.5.
            window.pixels.scale(UsualSide, UsualSide, Qt::KeepAspectRatio);
            return window;
        }
        rest = rest.sliced(size);
    }
    return {};
}

} // namespace

// Looks at the beginning only, so metafileImage() can still refuse what passes here. Without the
// key, the header must start with type 1 or 2 and its own length of 9 words, which are the 18
// bytes of HeaderSize.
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
    // Small pictures get 12 dots for a pixel, larger ones as many as fit: 105 pixels become 1260
    // dots, while 600 are drawn at 6 and reach 3600.
    const double zoom = std::min<double>(Zoom, LongestSide / longest);
    // At least one dot, because a very thin picture would otherwise round to 0 and give a null
    // image.
    const auto dots = [zoom](double pixels) { return std::max(1, int(std::lround(pixels * zoom))); };
    QImage image(dots(window->pixels.width()), dots(window->pixels.height()), QImage::Format_RGB32);
    // A new QImage holds undefined dots, and the records needn't paint all of it.
    image.fill(Qt::white);
    Player player(image, zoom);
    // Set before playing, as a placeable file may draw without setting a window in its records.
    // Records that do set one replace these values.
    player.canvas.state.origin = window->origin;
    player.canvas.state.extent = window->extent;
    // A picture that fails halfway is dropped as a whole and not shown in part.
    if (!player.play(records))
        return refused;
    return image;
}
