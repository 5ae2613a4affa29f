#include "pagedecoration.h"

#include "render/renderers.h"

namespace {

// Styled lines are one dot wide and drawn again beside themselves where that would be too thin to see.
Pen borderPen(int color, int style, int thickness, int dpi)
{
    Pen pen{color, qMax(1, lineDots(thickness, dpi))};
    if (style >= 0 && style <= int(PenStyle::InsideFrame))
        pen.style = PenStyle(style);
    if (pen.style != PenStyle::Solid)
        pen.width = 1;
    return pen;
}

bool isDoubled(const Pen &pen, int dpi)
{
    return pen.style != PenStyle::Solid && dpi > 300;
}

struct Margins
{
    int left, right, top, bottom;
};

// On a page drawn upside down the margins change sides, and its edges lie inside the last dots.
Margins marginsOf(const PageScale &scale, int less)
{
    const PageGeometry &x = scale.layout.page.x;
    const Margins upright{scale.x(x.leftMargin), scale.x(x.rightMargin), scale.y(x.topMargin), scale.y(x.bottomMargin)};
    if (!scale.isTurned)
        return upright;
    return {upright.right - less, upright.left - less, upright.bottom - less, upright.top - less};
}

} // namespace

void DrawLabelGrid(const PageScale &scale, Canvas &canvas)
{
    const PageRecord &page = scale.layout.page;
    const Margins m = marginsOf(scale, 2);
    const int width = scale.x(page.x.width), height = scale.y(page.x.height);
    const int cellWidth = int(scaleHalfEven(width - m.left - m.right, 1, qMax(1, page.labelColumns)));
    const int cellHeight = int(scaleHalfEven(height - m.top - m.bottom, 1, qMax(1, page.labelLines)));
    const Pen pen = borderPen(page.lineColor, page.lineStyle, page.lineHeight, scale.view.dpiY);
    const QPoint printer = scale.view.margins;
    canvas.setPen(pen);
    for (int again = 0; again <= (isDoubled(pen, scale.view.dpiY) ? 1 : 0); ++again) {
        for (int k = 1; k < page.labelColumns; ++k) {
            const int x = k * cellWidth + m.left - printer.x() + again;
            canvas.line({x, m.top - printer.y()}, {x, height - m.bottom - printer.y()});
        }
        for (int k = 1; k < page.labelLines; ++k) {
            const int y = k * cellHeight + m.top - printer.y() + again;
            canvas.line({m.left - printer.x(), y}, {width - m.right - printer.x(), y});
        }
    }
}

void DrawPageFrame(const PageScale &scale, Canvas &canvas)
{
    const PageRecord &page = scale.layout.page;
    const Margins m = marginsOf(scale, 1);
    const Pen pen = borderPen(page.frameColor, page.frameStyle, page.frameHeight, scale.view.dpiY);
    const int half = pen.width / 2, near = qMax(1, half);
    const QPoint printer = scale.view.margins;
    const int left = m.left + half - printer.x(), top = m.top + half - printer.y();
    const int right = scale.x(page.x.width) - m.right - printer.x();
    const int bottom = scale.y(page.x.height) - m.bottom - printer.y();
    canvas.setPen(pen);
    for (int in = 0; in <= (isDoubled(pen, scale.view.dpiY) ? 1 : 0); ++in) {
        canvas.line({left, top + in}, {right - half, top + in});
        canvas.line({right - near - in, top}, {right - near - in, bottom - half});
        canvas.line({left, bottom - near - in}, {right - half, bottom - near - in});
        canvas.line({left + in, top}, {left + in, bottom - near});
    }
}

void ClearMargins(const PageScale &scale, Canvas &canvas)
{
    if (scale.view.dpiY != 96)
        return;
    const PageRecord &page = scale.layout.page;
    const int width = page.x.width, height = page.x.height;
    if (scale.isTurned) {
        canvas.fill(QRect(0, 0, page.leftMargin, height), White);
        canvas.fill(QRect(0, 0, width, page.topMargin), White);
    } else {
        canvas.fill(QRect(width - page.rightMargin, 0, page.rightMargin, height), White);
        canvas.fill(QRect(0, height - page.bottomMargin, width, page.bottomMargin), White);
    }
}

void DrawCancelledStamp(const PageScale &scale, QPoint cell, RenderState &render, Canvas &canvas)
{
    const PageGeometry &x = scale.layout.page.x;
    int units = 4; // of 67.5 x 27.5
    if (x.formWidth < 135 || x.formHeight < 55)
        units = 1;
    else if (x.formWidth < 405 || x.formHeight < 165)
        units = 2;
    const QSize design = units == 1 ? QSize(68, 28) : QSize(135 * units / 2, 55 * units / 2);
    const QRect box = scale.place(x.leftMargin + (x.formWidth - design.width()) / 2,
                                  x.topMargin + (x.formHeight - design.height()) / 2,
                                  {scale.x(design.width()), scale.y(design.height())}, cell);
    TobLabel label;
    label.Left = box.x();
    label.Top = box.y();
    label.Width = box.width();
    label.Height = box.height();
    label.LayoutWidth = design.width();
    label.LayoutHeight = design.height();
    label.Rotation = scale.rotation(0);
    label.Alignment = label.VAlignment = 3;
    label.FontName = QStringLiteral("Arial");
    label.FontSize = 5 * units;
    label.Bold = label.Italic = 'S';
    label.Transparent = 'N';
    label.WordWrap = 'S';
    label.FillColor = 255;
    label.Border = 'S';
    label.Text = QStringLiteral("Documento CANCELADO");
    DrawLabel(render, label, canvas);
}
