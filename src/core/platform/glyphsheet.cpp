#include "glyphsheet.h"

#include "fontdata.h"

#include <QPainter>

GlyphSheet::~GlyphSheet()
{
    for (const auto &glyph : glyphs)
        delete glyph.load();
}

const GlyphSheet::Glyph &GlyphSheet::glyph(uchar byte) const
{
    std::atomic<const Glyph *> &place = glyphs[byte];
    if (const Glyph *known = place.load(std::memory_order_acquire))
        return *known;

    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    outlines[byte].addTo(path, QTransform::fromScale(scale, -scale) * QTransform().rotate(degrees));
    auto *glyph = new Glyph{path.boundingRect().toAlignedRect(), {}};
    if (!glyph->box.isEmpty()) {
        QImage dots(glyph->box.size(), QImage::Format_Alpha8);
        dots.fill(0);
        QPainter painter(&dots);
        painter.setRenderHint(QPainter::Antialiasing, shades);
        painter.translate(-glyph->box.topLeft());
        painter.fillPath(path, Qt::black);
        painter.end();
        for (int y = 0; y < dots.height(); ++y)
            glyph->coverage.insert(glyph->coverage.end(), dots.constScanLine(y), dots.constScanLine(y) + dots.width());
    }
    const Glyph *first = nullptr; // another thread may have been quicker
    if (place.compare_exchange_strong(first, glyph, std::memory_order_acq_rel))
        return *glyph;
    delete glyph;
    return *first;
}

namespace {

// The four parts of a colour, each with room for its product with a share of 256.
quint64 spread(QRgb color)
{
    return (color | quint64(color) << 24) & 0x00FF00FF00FF00FF;
}

void stampBits(uchar *row, const uchar *coverage, int from, int to, bool bit)
{
    for (int x = from; x <= to; ++x) {
        if (coverage[x] == 0)
            continue;
        const uchar mask = uchar(0x80 >> (x & 7));
        row[x >> 3] = bit ? row[x >> 3] | mask : row[x >> 3] & ~mask;
    }
}

// Without a branch: no processor guesses the edges of letters.
void stampShades(QRgb *row, const uchar *coverage, int from, int to, quint64 ink)
{
    for (int x = from; x <= to; ++x) {
        const quint64 share = coverage[x] + (coverage[x] >> 7); // 255 counts as 256
        const quint64 dot = (ink * share + spread(row[x]) * (256 - share)) >> 8 & 0x00FF00FF00FF00FF;
        row[x] = QRgb(dot | dot >> 24) | 0xFF000000;
    }
}

} // namespace

void stamp(QImage &target, const GlyphSheet::Glyph &glyph, QPoint at, const QRect &clip, QRgb color)
{
    const QRect box = glyph.box.translated(at), visible = box & clip;
    if (visible.isEmpty())
        return;
    const bool isOneBit = target.depth() == 1;
    // Which of the two bits is nearer to the colour.
    const bool bit = isOneBit && (qGray(target.color(1)) > qGray(target.color(0))) == (qGray(color) >= 128);
    const quint64 ink = spread(color);
    const qsizetype stride = target.bytesPerLine();
    uchar *row = target.bits() + visible.top() * stride;
    for (int y = visible.top(); y <= visible.bottom(); ++y, row += stride) {
        const uchar *coverage = glyph.coverage.data() + size_t(y - box.top()) * size_t(box.width()) - box.left();
        if (isOneBit)
            stampBits(row, coverage, visible.left(), visible.right(), bit);
        else
            stampShades(reinterpret_cast<QRgb *>(row), coverage, visible.left(), visible.right(), ink);
    }
}
