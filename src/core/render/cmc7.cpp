#include "barcode_types.h"
#include "turnedframe.h"

#include "platform/trust.h"

#include <QImage>
#include <QVarLengthArray>

#include <array>
#include <vector>

namespace {

// The glyphs come from a strip, one under the other: the digits, a blank and the symbols A to E. They are kept as
// rectangles, so that a line is as sharp on paper as its dots allow and needs no bitmap.
struct GlyphStrip
{
    GlyphStrip(const QString &file, QSize cell, int pitch) : cell(cell), pitch(pitch)
    {
        const QImage strip(fileNamed(QStringLiteral("TABLES/") + file));
        missing = strip.isNull();
        const auto isDark = [&](int x, int y) { return strip.valid(x, y) && qGray(strip.pixel(x, y)) < 128; };
        for (int glyph = 0; glyph < int(glyphs.size()); ++glyph) {
            for (int x = 0; x < cell.width(); ++x) {
                for (int y = 0; y < cell.height(); ++y) {
                    const int from = y;
                    while (y < cell.height() && isDark(x, glyph * cell.height() + y))
                        ++y;
                    if (y > from)
                        add(glyphs[size_t(glyph)], QRect(x, from, 1, y - from));
                }
            }
        }
    }

    // Columns that are dark over the same height become one bar.
    static void add(std::vector<QRect> &bars, const QRect &column)
    {
        for (QRect &bar : bars) {
            if (bar.x() + bar.width() == column.x() && bar.y() == column.y() && bar.height() == column.height()) {
                bar.setWidth(bar.width() + 1);
                return;
            }
        }
        bars.push_back(column);
    }

    const std::vector<QRect> &operator[](QChar character) const
    {
        const ushort code = character.unicode();
        if (code >= '0' && code <= '9')
            return glyphs[code - '0'];
        if (code == ' ')
            return glyphs[10];
        return glyphs[code >= 'A' && code <= 'E' ? 11 + code - 'A' : 0];
    }

    QSize cell;
    int pitch;
    bool missing;
    std::array<std::vector<QRect>, 16> glyphs;
};

// The size of a printed character at 600 dpi.
constexpr int Cmc7GlyphWidth = 64, Cmc7GlyphGap = 11, Cmc7GlyphHeight = 92;

int usualResolution(int dpi)
{
    return dpi >= 200 && dpi < 400 ? 300 : dpi >= 500 && dpi < 700 ? 600 : dpi >= 1100 && dpi < 1300 ? 1200 : dpi;
}

} // namespace

void DrawCmc7(RenderState &state, const TobCodBar &bar, QSize box, Canvas &canvas)
{
    const bool screen = state.RenderDpiY == 96, turned = bar.Rotation % 180 != 0;
    // Read once; a changed file counts from the next start.
    static const GlyphStrip small(QStringLiteral("cmc7_s.bmp"), {12, 12}, 13);
    static const GlyphStrip large(QStringLiteral("cmc7_i.bmp"), {Cmc7GlyphWidth, Cmc7GlyphHeight / 2},
                                  Cmc7GlyphWidth + Cmc7GlyphGap);
    const GlyphStrip &strip = screen ? small : large;
    if (strip.missing)
        reportBarcode(state, FaultKind::Undrawable, bar,
                      QStringLiteral("falta o arquivo com os caracteres CMC-7 na pasta TABLES"));

    const int count = int(bar.Data.size()), dpi = usualResolution(state.RenderDpiY);
    constexpr int MostPercent = 5, ScreenDpi = 96; // a zoomed preview has a multiple of it, and no reader
    const int percent = qRound(100.0 * dpi / state.RenderDpiY) - 100;
    if (qAbs(percent) > MostPercent && state.RenderDpiY % ScreenDpi != 0)
        reportBarcode(state, FaultKind::CutDigits, bar,
                      QStringLiteral("a %1 dpi sai %2% %3 e nenhum leitor o lê; use 300, 600 ou 1200 dpi")
                          .arg(state.RenderDpiY)
                          .arg(qAbs(percent))
                          .arg(percent > 0 ? QStringLiteral("maior") : QStringLiteral("menor")));
    QSize size(int(scaleHalfEven(count * (Cmc7GlyphWidth + Cmc7GlyphGap), dpi, 600)),
               int(scaleHalfEven(Cmc7GlyphHeight, dpi, 600)));
    if (screen)
        size = turned ? box.transposed() : box;
    const QRect area(QPoint(bar.Left, bar.Top), turned ? size.transposed() : size);
    if (bar.Visible != 'T')
        canvas.fill(area, White);

    const TurnedFrame frame(area, bar.Rotation);
    const auto x = [&](int column) { return int(scaleHalfEven(column, size.width(), count * strip.pitch)); };
    const auto y = [&](int row) { return int(scaleHalfEven(row, size.height(), strip.cell.height())); };
    QVarLengthArray<QRect, 256> boxes;
    for (int i = 0; i < count; ++i) {
        for (const QRect &dark : strip[bar.Data[i]]) {
            const int left = x(i * strip.pitch + dark.x()), top = y(dark.y());
            boxes.append(frame.box(left, top, x(i * strip.pitch + dark.x() + dark.width()) - left,
                                   y(dark.y() + dark.height()) - top));
        }
    }
    if (!boxes.isEmpty())
        canvas.fill(boxes, Black);
}
