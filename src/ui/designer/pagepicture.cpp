#include "designer/pagepicture.h"

#include "platform/rounding.h"
#include "render/renderers.h"

#include <QImage>

namespace lvdesign {

namespace {

constexpr Color Silver = 0xC0C0C0, Grey = 0x808080;

// Lengths of the page, which are 1/96 inch, in dots of the canvas.
struct Scale
{
    int dpi;
    int operator()(int length) const { return int(scaleHalfEven(length, dpi, 96)); }
    QRect operator()(const QRect &box) const
    {
        const QPoint from(operator()(box.x()), operator()(box.y()));
        return {from, QPoint(operator()(box.x() + box.width()) - 1, operator()(box.y() + box.height()) - 1)};
    }
};

Pen penOf(const Canvas &canvas, int color, int style, int thickness)
{
    RenderState state;
    state.RenderDpiX = canvas.dpiX();
    state.RenderDpiY = canvas.dpiY();
    return linePen(state, color, style, thickness);
}

} // namespace

void PagePicture::follow(PageChanges what, const QList<int> &objects)
{
    if (what & (PageChange::Page | PageChange::Project))
        layout.reset();
    else if (what & PageChange::Objects && layout && place >= 0)
        layout->setObjects(place, editor.objects(), objects);
}

void PagePicture::compile()
{
    if (layout)
        return;
    pictures.forget(); // their files may have changed
    ProjectContent content = editor.project.content();
    std::erase_if(content.pages, [&](const PageContent &page) { return page.page.code != editor.page().code; });
    place = content.pages.empty() ? -1 : 0;
    layout = std::make_unique<ProjectLayout>(std::move(content), editor.project.workFolder());
}

void PagePicture::compose(Canvas &canvas)
{
    if (!editor.page().code)
        return;
    compile();
    const Scale dots{canvas.dpiX()};
    const QSize cell = editor.cell();
    drawBackground(canvas);
    canvas.pushClip(dots(QRect({}, cell)));
    canvas.fill(dots(QRect({}, cell)), White);
    if (editor.settings.GridVisible)
        drawGrid(canvas);
    drawObjects(canvas);
    canvas.popClip();
    drawMargins(canvas);
}

// The other cells show where the page repeats itself; they can't be drawn on.
void PagePicture::drawBackground(Canvas &canvas) const
{
    const PageRecord &page = editor.page();
    const PageGeometry &x = page.x;
    const Scale dots{canvas.dpiX()};
    const double width = double(x.width - x.leftMargin - x.rightMargin) / qMax(1, page.labelColumns);
    const double height = double(x.height - x.topMargin - x.bottomMargin) / qMax(1, page.labelLines);

    canvas.setPen({White, 1, PenStyle::Clear});
    canvas.setBrush({Grey, BrushStyle::BackwardDiagonal});
    canvas.rectangle(dots(QRect(0, 0, x.width, x.height)));
    canvas.setBrush({});

    const int points = int(roundHalfEven(std::min(roundHalfEven(width), roundHalfEven(height)) / 3.0));
    const SizedFont &font = SizedFont::get("Arial", qMax(1, points), canvas.dpiY(), true);
    canvas.setTextStyle({&font, Grey});
    for (int i = 1; i < page.cells(); ++i) {
        const int column = page.labelOrder == 'S' ? i % page.labelColumns : i / page.labelLines;
        const int line = page.labelOrder == 'S' ? i / page.labelColumns : i % page.labelLines;
        const QRect cell =
            dots(QRect(int(x.leftMargin + column * width), int(x.topMargin + line * height), int(width), int(height)));
        const QString number = QString::number(i + 1);
        canvas.text(
            {cell.x() + (cell.width() - font.width(number)) / 2, cell.y() + (cell.height() - font.height()) / 2},
            number);
    }
    if (page.printLines == 'S') {
        canvas.setPen(penOf(canvas, page.lineColor, page.lineStyle, page.lineHeight));
        for (int column = 1; column < page.labelColumns; ++column) {
            const int at = dots(int(roundHalfEven(x.leftMargin + width * column)));
            canvas.line({at, dots(x.topMargin)}, {at, dots(x.height - x.bottomMargin)});
        }
        for (int line = 1; line < page.labelLines; ++line) {
            const int at = dots(int(roundHalfEven(x.topMargin + height * line)));
            canvas.line({dots(x.leftMargin), at}, {dots(x.width - x.rightMargin), at});
        }
    }
}

void PagePicture::drawGrid(Canvas &canvas) const
{
    const int spacing = editor.projectRecord().gridSpacing > 0 ? editor.projectRecord().gridSpacing : 12;
    const Scale dots{canvas.dpiX()};
    const QSize cell = editor.cell();
    QImage &image = *canvas.bitmap(); // tens of thousands of points: nothing else is quick enough
    for (int y = spacing; y < cell.height() && dots(y) < image.height(); y += spacing) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(dots(y)));
        for (int x = spacing; x < cell.width() && dots(x) < image.width(); x += spacing)
            line[dots(x)] = 0xFF000000;
    }
}

void PagePicture::drawObjects(Canvas &canvas)
{
    if (place < 0)
        return;
    DesignPainter painter(*layout, place, canvas, pictures);
    for (const ObjectLayout &object : layout->pages[size_t(place)].objects)
        editor.storeMeasuredSize(object.record.code, painter.DrawObject(object));
}

// They hide what reaches into them, though it is printed.
void PagePicture::drawMargins(Canvas &canvas) const
{
    const PageRecord &page = editor.page();
    const PageGeometry &x = page.x;
    const Scale dots{canvas.dpiX()};
    const QRect inside(QPoint(x.leftMargin, x.topMargin),
                       QPoint(x.width - x.rightMargin - 1, x.height - x.bottomMargin - 1));
    const QRect bands[] = {dots(QRect(0, 0, x.leftMargin, x.height)), dots(QRect(0, 0, x.width, x.topMargin)),
                           dots(QRect(inside.right() + 1, 0, x.rightMargin, x.height)),
                           dots(QRect(0, inside.bottom() + 1, x.width, x.bottomMargin))};
    canvas.fill(bands, Silver);
    if (page.frame != 'S')
        return;
    const Pen pen = penOf(canvas, page.frameColor, page.frameStyle, page.frameHeight);
    const int half = pen.width / 2, near = qMax(1, half);
    const QRect frame = dots(inside);
    const int left = frame.left() + half, top = frame.top() + half;
    const int right = frame.right() + 1 - near, bottom = frame.bottom() + 1 - near;
    canvas.setPen(pen);
    canvas.line({left, top}, {right, top});
    canvas.line({right, top}, {right, bottom});
    canvas.line({left, bottom}, {right + 1, bottom});
    canvas.line({left, top}, {left, bottom});
}

} // namespace lvdesign
