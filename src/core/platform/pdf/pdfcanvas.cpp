#include "pdf/pdfcanvas.h"

#include <QPainterPath>

#include <cmath>
#include <numeric>

PdfCanvas::PdfCanvas(PdfKnown &known, const PdfPacker &packer, PackPicture packPicture, int shortestRun)
    : Canvas(600, 600), known(known), packer(packer), packPicture(std::move(packPicture)), shortest(shortestRun)
{
}

void PdfCanvas::startPage(const PdfFormat &pageFormat)
{
    format = &pageFormat;
    horizontalDpi = pageFormat.sheet.dpiX;
    verticalDpi = pageFormat.sheet.dpiY;
    pen = {};
    brush = {};
    textStyle = {};
    mode = DrawMode::Copy;
    layer.state = {};
    layer.out << pageFormat.toPoints;
}

std::string PdfCanvas::finishPage()
{
    while (!layer.outside.empty())
        popClip();
    close();
    std::string page = layer.out.bytes; // as long as needed; the room stays for the next page
    layer.out.bytes.clear();
    return page;
}

QSize PdfCanvas::size() const
{
    const PdfPage &sheet = format->sheet;
    return {int(scaleHalfEven(sheet.widthTenths, sheet.dpiX, 254)),
            int(scaleHalfEven(sheet.heightTenths, sheet.dpiY, 254))};
}

// On a page that is no bitmap, AND leaves out what is white, and nothing can be inverted.
bool PdfCanvas::inks(Color color) const
{
    return mode == DrawMode::Copy || (mode == DrawMode::And && toRgb(color) != toRgb(White));
}

void PdfCanvas::close()
{
    switch (opened) {
    case Open::Text:
        layer.out << "ET\n";
        break;
    case Open::Fill:
        layer.out << "f\n";
        break;
    case Open::Stroke:
        layer.out << "S\n";
        break;
    case Open::Nothing:
        break;
    }
    opened = Open::Nothing;
}

void PdfCanvas::open(Open kind)
{
    if (opened == kind)
        return;
    close();
    opened = kind;
    if (kind == Open::Text) {
        layer.out << "BT\n";
        textStart = {};
    }
}

namespace {

void writeColor(PdfText &out, QRgb color, std::string_view grey, std::string_view mixed)
{
    const auto part = [](int value) { return scaleHalfEven(value, 1000, 255); };
    if (qRed(color) == qGreen(color) && qGreen(color) == qBlue(color))
        out.decimal(part(qRed(color)), 3) << grey;
    else
        out.decimal(part(qRed(color)), 3).decimal(part(qGreen(color)), 3).decimal(part(qBlue(color)), 3) << mixed;
}

} // namespace

void PdfCanvas::setInk(QRgb color)
{
    if (layer.state.ink == color)
        return;
    if (opened != Open::Text)
        close();
    layer.state.ink = color;
    writeColor(layer.out, color, "g\n", "rg\n");
}

// Sets what the pen needs and opens a path of that kind; a path in the making can't change its pen.
void PdfCanvas::setPen(Open kind)
{
    State &state = layer.state;
    const QRgb color = toRgb(pen.color);
    const int width = widthOf(pen), caps = hasRoundEnds(pen) ? 1 : 0;
    const PenStyle dashes = isStyled(pen) ? pen.style : PenStyle::Solid;
    if (state.stroke != color || state.penWidth != width || state.caps != caps || state.dashes != dashes) {
        close();
        if (state.stroke != color)
            writeColor(layer.out, color, "G\n", "RG\n");
        if (state.penWidth != width)
            layer.out << width << "w\n";
        if (state.caps == -1)
            layer.out << "1 j\n";
        if (state.caps != caps)
            layer.out << caps << "J\n";
        if (state.dashes != dashes) {
            layer.out << '[';
            for (const int length : dashesOf(dashes, dpiX()))
                layer.out << length;
            layer.out << "]0 d\n";
        }
        state.stroke = color;
        state.penWidth = width;
        state.caps = caps;
        state.dashes = dashes;
    }
    open(kind);
}

void PdfCanvas::box(const QRect &box)
{
    layer.out.operation("re\n", box.x(), format->foot - box.y() - box.height(), box.width(), box.height());
}

void PdfCanvas::line(QPoint from, QPoint to)
{
    if (from == to || !draws(pen) || !inks(pen.color))
        return;
    setPen(Open::Stroke);
    const int foot = format->foot;
    if (shiftOf(pen) == 0) {
        layer.out << from.x() << foot - from.y() << "m " << to.x() << foot - to.y() << "l\n";
        return;
    }
    // An odd pen runs through the middle of its dots; flat ends reach from the first dot's outer edge to the last one's
    // inner edge.
    QPointF shift(0.5, 0.5);
    if (!hasRoundEnds(pen)) {
        const QPointF way = to - from;
        shift -= way / (2 * std::max(std::abs(way.x()), std::abs(way.y())));
    }
    layer.out << from.x() + shift.x() << foot - from.y() - shift.y() << "m " << to.x() + shift.x()
              << foot - to.y() - shift.y() << "l\n";
}

void PdfCanvas::rectangle(const QRect &box)
{
    const QRect whole = box.normalized();
    if (whole.isEmpty())
        return;
    const bool outlined = draws(pen) && inks(pen.color);
    if (outlined && brush.style == BrushStyle::Clear) {
        setPen(Open::Stroke);
        const QRectF outline = outlineOf(whole, pen);
        if (shiftOf(pen) == 0 && pen.style != PenStyle::InsideFrame)
            this->box({whole.x(), whole.y(), whole.width() - 1, whole.height() - 1});
        else
            layer.out << outline.x() << format->foot - outline.bottom() << outline.width() << outline.height()
                      << "re\n";
        return;
    }
    if (!outlined && brush.style == BrushStyle::Solid) {
        fill(whole, brush.color);
        return;
    }
    QPainterPath path;
    path.addRect(outlineOf(whole, pen));
    shape(path, true);
}

void PdfCanvas::path(const QPainterPath &path)
{
    const int foot = format->foot;
    const auto point = [&](const QPainterPath::Element &at) { layer.out << at.x << foot - at.y; };
    int start = 0;
    const auto closeAt = [&](int end) {
        if (end - start > 2 && QPointF(path.elementAt(start)) == QPointF(path.elementAt(end - 1)))
            layer.out << "h\n";
    };
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element &element = path.elementAt(i);
        if (element.isMoveTo()) {
            closeAt(i);
            start = i;
            point(element);
            layer.out << "m\n";
        } else if (element.isLineTo()) {
            point(element);
            layer.out << "l\n";
        } else {
            point(element);
            point(path.elementAt(i + 1));
            point(path.elementAt(i + 2));
            layer.out << "c\n";
            i += 2;
        }
    }
    closeAt(path.elementCount());
}

void PdfCanvas::shape(const QPainterPath &outline, bool closed)
{
    if (outline.isEmpty())
        return;
    if (closed && brush.style != BrushStyle::Clear && inks(brush.color)) {
        if (brush.style == BrushStyle::Solid) {
            setInk(toRgb(brush.color));
            close();
            path(outline);
            layer.out << "f*\n";
        } else {
            const Hatch hatch = hatchOf(brush.style, outline.boundingRect(), dpiY());
            close();
            layer.out << "q ";
            path(outline);
            layer.out << "W* n\n";
            writeColor(layer.out, toRgb(brush.color), "G ", "RG ");
            layer.out << hatch.width << "w []0 d\n";
            for (const QLineF &line : hatch.lines)
                layer.out << line.x1() << format->foot - line.y1() << "m " << line.x2() << format->foot - line.y2()
                          << "l\n";
            layer.out << "S Q\n";
        }
    }
    if (draws(pen) && inks(pen.color)) {
        setPen(Open::Stroke);
        path(outline);
    }
}

// The bars and modules of a code. Printers blacken every dot that a filled shape so much as touches, so bars that lie
// between their dots grow by one. The dots of a picture are as many wherever it lies.
void PdfCanvas::stencil(std::span<const QRect> boxes)
{
    QRect whole;
    for (const QRect &box : boxes)
        whole |= box;
    // Bars of two heights, one after the other: a picture of a single row for each says the same in fewer dots. Both
    // are as long as the code, so that they meet the printer's dots in the same places.
    for (const bool upright : {true, false}) {
        const auto band = [&](const QRect &box) {
            return upright ? QRect(whole.x(), box.y(), whole.width(), box.height())
                           : QRect(box.x(), whole.y(), box.width(), whole.height());
        };
        const auto second = std::ranges::find_if(boxes, [&](const QRect &b) { return band(b) != band(boxes.front()); });
        if (second == boxes.end())
            break;
        if (std::all_of(second, boxes.end(), [&](const QRect &box) { return band(box) == band(*second); })) {
            const auto first = boxes.first(size_t(second - boxes.begin()));
            stencil(first, band(first.front()));
            stencil(boxes.subspan(first.size()), band(*second));
            return;
        }
    }
    stencil(boxes, whole);
}

void PdfCanvas::stencil(std::span<const QRect> boxes, const QRect &whole)
{
    constexpr int MostBytes = 4000; // of a picture within a page
    if (whole.isEmpty())
        return;
    int unitX = whole.width(), unitY = whole.height();
    for (const QRect &box : boxes) {
        if (box.isEmpty())
            continue;
        unitX = std::gcd(unitX, std::gcd(box.x() - whole.x(), box.width()));
        unitY = std::gcd(unitY, std::gcd(box.y() - whole.y(), box.height()));
    }
    const int columns = whole.width() / unitX, rows = whole.height() / unitY, bytes = (columns + 7) / 8;
    if (qint64(bytes) * rows > MostBytes && boxes.size() > 1) {
        stencil(boxes.first(boxes.size() / 2));
        stencil(boxes.subspan(boxes.size() / 2));
        return;
    }
    std::string bits(size_t(bytes) * size_t(rows), '\xFF'); // 0 is ink, or LibreOffice shows no barcode
    for (const QRect &box : boxes) {
        const int left = (box.x() - whole.x()) / unitX, right = left + box.width() / unitX;
        const int top = (box.y() - whole.y()) / unitY, bottom = top + box.height() / unitY;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x)
                bits[size_t(y) * size_t(bytes) + size_t(x / 8)] &= char(~(0x80 >> x % 8));
    }
    close();
    layer.out << "q " << whole.width() << "0 0 " << whole.height() << whole.x()
              << format->foot - whole.y() - whole.height() << "cm BI/IM true/W " << columns << "/H " << rows
              << "/F/AHx ID ";
    static constexpr char digits[] = "0123456789ABCDEF";
    for (const char byte : bits)
        layer.out << digits[uchar(byte) >> 4] << digits[byte & 15];
    layer.out << ">\nEI Q\n";
}

void PdfCanvas::fill(std::span<const QRect> boxes, Color color)
{
    if (boxes.empty() || !inks(color))
        return;
    setInk(toRgb(color));
    if (boxes.size() > 1)
        return stencil(boxes);
    open(Open::Fill);
    for (const QRect &box : boxes)
        if (!box.isEmpty())
            this->box(box);
}

void PdfCanvas::setFont(const SizedFont &font)
{
    State &state = layer.state;
    auto &fonts = layer.uses.fonts;
    size_t number = 0;
    if (state.font >= 0 && fonts[size_t(state.font)].face == font.face) {
        if (state.em == font.em)
            return;
        number = size_t(state.font);
    } else {
        while (number < fonts.size() && fonts[number].face != font.face)
            ++number;
        if (number == fonts.size())
            fonts.push_back({font.face, {}});
    }
    state.font = int(number);
    state.em = font.em;
    layer.out << "/F" << int(number) << font.em << "Tf\n";
}

// Characters are as wide here as the font has them. What is missing to the width in whole dots is spread between them;
// as few digits as keep the end within a quarter of a dot.
void PdfCanvas::setSpacing(const PlacedText &text, qint64 units)
{
    if (text.gaps == 0)
        return;
    const qint64 perEm = text.font.face->data().unitsPerEm;
    const qint64 missing = (text.width * perEm - units * text.font.em) * 1000 / perEm;
    const auto fits = [&](qint64 spacing) { return std::abs(missing - spacing * text.gaps) <= 250; };
    if (const auto &set = layer.state.spacing; set && fits(*set))
        return;
    int spacing = 0;
    for (const int step : {1000, 100, 10, 1}) {
        spacing = int(scaleHalfEven(missing, 1, qint64(text.gaps) * step)) * step;
        if (fits(spacing))
            break;
    }
    layer.state.spacing = spacing;
    layer.out.decimal(spacing, 3) << "Tc\n";
}

void PdfCanvas::text(QPoint at, QStringView text, int degrees, int width, const QRect &clip)
{
    if (!textStyle.font || text.isEmpty() || !inks(textStyle.color))
        return;
    const PlacedText placed(*textStyle.font, at, text, degrees, width);
    const SizedFont &font = placed.font;
    const FontFace::Data &face = font.face->data();
    const bool clipped = placed.needsClip(clip);
    if (clipped)
        startClip(clip);
    setInk(toRgb(textStyle.color));
    if (placed.degrees != 0) // a turn would go on to the texts that follow
        close();
    open(Open::Text);
    setFont(font);

    char shown[256];
    std::string longText;
    char *to = shown;
    if (text.size() * 2 > qsizetype(sizeof shown)) {
        longText.resize(size_t(text.size()) * 2);
        to = longText.data();
    }
    const char *start = to;
    qint64 units = 0;
    auto &characters = layer.uses.fonts[size_t(layer.state.font)].characters;
    for (const QChar character : text) {
        const uchar byte = face.shown[fontByte(character)];
        characters.set(byte);
        units += face.advances[byte];
        if (byte == '(' || byte == ')' || byte == '\\')
            *to++ = '\\';
        *to++ = char(byte);
    }
    const std::string_view bytes(start, size_t(to - start));

    setSpacing(placed, units);
    if (placed.degrees == 0) {
        const QPoint place(at.x(), format->foot - at.y() - font.ascent), step = place - textStart;
        layer.out.operation("Td", step.x(), step.y());
        textStart = place;
    } else {
        const QTransform turn = placed.toPage();
        const QPointF place = turn.map(QPointF(0, font.ascent));
        for (const double part : {turn.m11(), -turn.m12(), -turn.m21(), turn.m22()})
            layer.out.decimal(roundHalfAway(part * 1e6), 6);
        layer.out << place.x() << format->foot - place.y() << "Tm";
    }
    layer.out << '(' << bytes << ")Tj\n";
    if (placed.degrees != 0)
        close();

    for (const QRect &rule : textRules(placed, textStyle)) {
        const QPolygonF corners = placed.toPage().map(QPolygonF(QRectF(rule)));
        open(Open::Fill);
        for (qsizetype i = 0; i < 4; ++i)
            layer.out << corners[i].x() << format->foot - corners[i].y() << (i == 0 ? "m " : "l ");
        layer.out << "h\n";
    }
    if (clipped)
        endClip();
}

// What brings the data of a JPEG upright, by the bits of Picture::jpegTurn().
constexpr std::pair<int, std::string_view> Upright[] = {
    {4, " 0 -1 1 0 0 1 cm"}, {2, " 1 0 0 -1 0 1 cm"}, {1, " -1 0 0 1 1 0 cm"}};

void PdfCanvas::picture(const QRect &box, const Picture &picture, const QRect &source)
{
    if (picture.isNull() || box.isEmpty() || mode == DrawMode::Invert)
        return;
    const auto [met, isNew] = known.picture(picture, mode == DrawMode::And);
    auto &pictures = layer.uses.pictures;
    size_t number = 0;
    while (number < pictures.size() && pictures[number]->key != met->key)
        ++number;
    if (number == pictures.size())
        pictures.push_back(met);
    if (isNew)
        packPicture(met);

    const QRect whole(QPoint(), picture.size()), part = source.isEmpty() ? whole : source & whole;
    if (part.isEmpty())
        return;
    if (mode == DrawMode::And && picture.isMonochrome())
        setInk(toRgb(Black)); // such a picture is a stencil
    if (part != whole)
        startClip(box);
    close();
    const double scaleX = double(box.width()) / part.width(), scaleY = double(box.height()) / part.height();
    const QRectF all(box.x() - part.x() * scaleX, box.y() - part.y() * scaleY, whole.width() * scaleX,
                     whole.height() * scaleY);
    layer.out << "q " << all.width() << "0 0 " << all.height() << all.x() << format->foot - all.bottom() << "cm";
    for (const auto &[bit, matrix] : Upright)
        layer.out << (picture.jpegTurn() & bit ? matrix : std::string_view());
    layer.out << "/I" << int(number) << "Do Q\n";
    if (part != whole)
        endClip();
}

void PdfCanvas::startClip(const QRect &box)
{
    close();
    layer.outside.push_back(layer.state);
    layer.out << "q ";
    this->box(box.isEmpty() ? QRect(0, 0, 0, 0) : box);
    layer.out << "W n\n";
}

void PdfCanvas::endClip()
{
    close();
    layer.out << "Q\n";
    layer.state = layer.outside.back();
    layer.outside.pop_back();
}

void PdfCanvas::pushClip(const QRect &box)
{
    startClip(box);
}

void PdfCanvas::popClip()
{
    if (!layer.outside.empty())
        endClip();
}

void PdfCanvas::useRun(const std::shared_ptr<PdfRun> &run)
{
    if (run->isBlank)
        return close(); // the same bytes, whichever thread draws it first
    auto &runs = layer.uses.runs;
    size_t number = 0;
    while (number < runs.size() && runs[number] != run)
        ++number;
    if (number == runs.size())
        runs.push_back(run);
    writeRun(number);
}

void PdfCanvas::writeRun(size_t number)
{
    close();
    layer.out << "/X" << int(number) << "Do\n";
    nextRun = number + 1;
}

bool PdfCanvas::beginRun(const RunId &id)
{
    // On copies of a page, what is on every page is a run of its own; all else within a run is part of it.
    if (!begun.empty() && (begun.back().id.isEverywhere() || !id.isEverywhere())) {
        ++inside;
        return true;
    }
    // Pages meet their runs in the same order, so the next one is mostly known already.
    const auto &runs = layer.uses.runs;
    const auto isIt = [&](const auto &run) { return run->id == id && run->format == format; };
    if (const size_t next = nextRun < runs.size() ? nextRun : 0; next < runs.size() && isIt(runs[next])) {
        writeRun(next);
        return false;
    }
    if (!id.isEverywhere()) { // the copies of a page mostly follow each other
        if (const auto last = std::find_if(runs.rbegin(), runs.rend(), isIt); last != runs.rend()) {
            writeRun(size_t(runs.rend() - last) - 1);
            return false;
        }
    } else if (const auto run = known.run(id.objects, *format)) {
        useRun(run);
        return false;
    }
    Canvas::beginRun(id);
    close();
    begun.push_back({id, std::exchange(layer, {})});
    // It will be drawn in whatever state a page is in at that moment, so nothing counts as set.
    layer.state = {
        .ink = 0, .stroke = 0, .penWidth = 0, .caps = -1, .dashes = PenStyle::Clear, .spacing = std::nullopt};
    return true;
}

void PdfCanvas::endRun(bool mayKeep)
{
    if (inside > 0) {
        --inside;
        return;
    }
    if (begun.empty())
        return;
    while (!layer.outside.empty())
        popClip();
    close();
    auto run = std::make_shared<PdfRun>();
    run->id = mayKeep ? begun.back().id : RunId();
    run->format = format;
    run->isBlank = layer.out.bytes.empty();
    run->content = packer.packContent(std::move(layer.out.bytes));
    run->uses = std::move(layer.uses);
    layer = std::move(begun.back().around);
    begun.pop_back();
    Canvas::endRun(mayKeep);
    useRun(mayKeep && run->id.isEverywhere() ? known.add(std::move(run)) : std::move(run));
}
