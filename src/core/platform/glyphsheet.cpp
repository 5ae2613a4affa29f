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

QRgb mixed(QRgb ground, QRgb ink, uint coverage)
{
    // Red and blue at once, then green; 255 counts as 256.
    const uint share = coverage + (coverage >> 7), rest = 256 - share;
    const uint outer = ((ink & 0xFF00FF) * share + (ground & 0xFF00FF) * rest) >> 8 & 0xFF00FF;
    const uint green = ((ink & 0xFF00) * share + (ground & 0xFF00) * rest) >> 8 & 0xFF00;
    return 0xFF000000 | outer | green;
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
    const qsizetype stride = target.bytesPerLine();
    uchar *row = target.bits() + visible.top() * stride;
    for (int y = visible.top(); y <= visible.bottom(); ++y, row += stride) {
        const uchar *coverage = glyph.coverage.data() + size_t(y - box.top()) * size_t(box.width()) - box.left();
        for (int x = visible.left(); x <= visible.right(); ++x) {
            if (coverage[x] == 0)
                continue;
            if (isOneBit) {
                const uchar mask = uchar(0x80 >> (x & 7));
                row[x >> 3] = bit ? row[x >> 3] | mask : row[x >> 3] & ~mask;
            } else {
                QRgb &dot = reinterpret_cast<QRgb *>(row)[x];
                dot = mixed(dot, color, coverage[x]);
            }
        }
    }
}
