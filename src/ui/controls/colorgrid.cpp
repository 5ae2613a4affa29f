/*
 * Shows sixteen colours of one of five palettes as a grid, from which mouse or keys pick a
 * foreground and a background. Both are kept as cell numbers, so a colour results only from cell
 * and palette together, through cellColor(). selection is a third number, the cell the keys move,
 * and choosing with F or B copies it to one of the other two. The setters ignore a role that is
 * switched off, so with clickEnables the handlers switch it on before they set it. changed()
 * reports a new cell, clicked() a finished choice.
 */
#include "controls/colorgrid.h"

#include <QMouseEvent>
#include <QPainter>
#include <QStyleOptionFocusRect>
#include <QStylePainter>
#include <qdrawutil.h>

#include <algorithm>

namespace {

constexpr int Cells = 16;
// Red lies in the lowest byte: rgb(128, 0, 0) is 128 and rgb(0, 128, 0) is 32768.
constexpr Color rgb(int red, int green, int blue)
{
    return red | green << 8 | blue << 16;
}
constexpr Color gray(int level)
{
    return rgb(level, level, level);
}

// Some shades stand twice in a row, so a colour does not always lead back to the cell it was
// picked from.
constexpr Color palettes[][Cells] = {
    {rgb(0, 0, 0), rgb(128, 0, 0), rgb(0, 128, 0), rgb(128, 128, 0), rgb(0, 0, 128), rgb(128, 0, 128), rgb(0, 128, 128),
     gray(192), gray(128), rgb(255, 0, 0), rgb(0, 255, 0), rgb(255, 255, 0), rgb(0, 0, 255), rgb(255, 0, 255),
     rgb(0, 255, 255), gray(255)},
    {gray(85), gray(93), gray(102), gray(110), gray(119), gray(127), gray(136), gray(144), gray(187), gray(195),
     gray(204), gray(212), gray(221), gray(229), gray(234), gray(242)},
    {rgb(0, 0, 117), rgb(0, 0, 149), rgb(0, 0, 170), rgb(0, 0, 200), rgb(0, 0, 200), rgb(0, 0, 225), rgb(1, 1, 255),
     rgb(28, 28, 255), rgb(130, 130, 255), rgb(151, 151, 255), rgb(151, 151, 255), rgb(172, 172, 255),
     rgb(192, 192, 255), rgb(212, 212, 255), rgb(242, 242, 255), rgb(242, 242, 255)},
    {rgb(142, 0, 0), rgb(164, 0, 0), rgb(189, 0, 0), rgb(217, 0, 0), rgb(217, 0, 0), rgb(242, 0, 0), rgb(255, 17, 17),
     rgb(255, 40, 40), rgb(255, 151, 151), rgb(255, 168, 168), rgb(255, 168, 168), rgb(255, 189, 189),
     rgb(255, 206, 206), rgb(255, 225, 225), rgb(255, 245, 245), rgb(255, 245, 245)},
    {rgb(0, 104, 0), rgb(0, 130, 0), rgb(0, 151, 0), rgb(0, 179, 0), rgb(0, 179, 0), rgb(0, 200, 0), rgb(1, 225, 0),
     rgb(0, 253, 0), rgb(102, 255, 102), rgb(134, 255, 134), rgb(134, 255, 134), rgb(164, 255, 164), rgb(189, 255, 189),
     rgb(215, 255, 215), rgb(236, 255, 236), rgb(236, 255, 236)}};

} // namespace

TImpColorGrid::TImpColorGrid(QWidget *owner) : QWidget(owner)
{
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

Color TImpColorGrid::cellColor(int cell) const
{
    // A palette number outside 0 to 3 means the last palette, and a cell outside the grid counts
    // as the nearest end.
    return palettes[palette >= 0 && palette < 4 ? palette : 4][qBound(0, cell, Cells - 1)];
}

void TImpColorGrid::choose(Color color)
{
    // The first match wins: rgb(0, 0, 200) stands in cells 3 and 4 of palette 2 and selects cell
    // 3. The palette is set before the cell, so that changed() goes out with the right one in
    // place. A colour found nowhere becomes white, the last cell of palette 0.
    for (int number = 0; number < int(std::size(palettes)); ++number) {
        const auto *cell = std::find(std::begin(palettes[number]), std::end(palettes[number]), color);
        if (cell == std::end(palettes[number]))
            continue;
        SetMonocromatico(number);
        SetForegroundIndex(int(cell - std::begin(palettes[number])));
        return;
    }
    SetMonocromatico(0);
    SetForegroundIndex(Cells - 1);
}

void TImpColorGrid::SetForegroundIndex(int cell)
{
    // Leaving early for the same cell keeps changed() from being repeated while the mouse is
    // dragged within it.
    if (cell == foreground || !foregroundOn)
        return;
    foreground = cell;
    update();
    emit changed();
}

void TImpColorGrid::SetBackgroundIndex(int cell)
{
    if (cell == background || !backgroundOn)
        return;
    background = cell;
    update();
    emit changed();
}

void TImpColorGrid::SetSelection(int cell)
{
    selection = cell;
    update();
}

void TImpColorGrid::SetMonocromatico(int number)
{
    palette = number;
    update();
}

void TImpColorGrid::SetGridOrdering(TImpGridOrdering order)
{
    // The product stays 16 for orders from 0 to 4: order 1 gives 8 columns and 2 rows, order 2
    // gives 4 and 4.
    columns = Cells >> order;
    rows = 1 << order;
    resize(cellSize().width() * columns, cellSize().height() * rows);
    updateGeometry();
    update();
}

QSize TImpColorGrid::sizeHint() const
{
    // A cell is two text lines high and a quarter wider than high: with a font height of 16 it is
    // 32 high and 40 wide.
    const int height = fontMetrics().height() * 2;
    return {columns * height * 5 / 4, rows * height};
}

// Whole cells only.
void TImpColorGrid::resizeEvent(QResizeEvent *)
{
    resize(cellSize().width() * columns, cellSize().height() * rows);
}

void TImpColorGrid::paintEvent(QPaintEvent *)
{
    QStylePainter painter(this);
    const QSize size = cellSize();
    for (int cell = 0; cell < Cells; ++cell) {
        const QRect box(QPoint(cell % columns * size.width(), cell / columns * size.height()), size);
        const QColor color(toRgb(cellColor(cell)));
        const QRect inside = box.adjusted(1, 1, -1, -1);
        qDrawShadePanel(&painter, inside, QWidget::palette(), true, 2);
        painter.fillRect(inside.adjusted(2, 2, -2, -2), isEnabled() ? color : QWidget::palette().button().color());
        // A disabled grid shows plain button-coloured cells without any marks.
        if (!isEnabled())
            continue;
        if (cell == selection && hasFocus()) {
            QStyleOptionFocusRect mark;
            mark.initFrom(this);
            mark.rect = inside.adjusted(2, 2, -2, -2);
            mark.backgroundColor = color;
            painter.drawPrimitive(QStyle::PE_FrameFocusRect, mark);
        }
        const bool chosen = foregroundOn && cell == foreground, behind = backgroundOn && cell == background;
        // Each part of the pen colour goes to the opposite end, so the letters stand out: on pure
        // red the pen is (0, 255, 255).
        const auto against = [](int part) { return part >= 128 ? 0 : 255; };
        painter.setPen(QColor(against(color.red()), against(color.green()), against(color.blue())));
        if (chosen || behind)
            painter.drawText(box, Qt::AlignCenter | Qt::TextDontClip,
                             !behind  ? QStringLiteral("X")
                             : chosen ? QStringLiteral("FB")
                                      : QStringLiteral("BG"));
    }
}

int TImpColorGrid::CellAt(QPoint point) const
{
    const QSize size = cellSize();
    // During a drag the mouse may be outside the widget, so the point is first moved to the
    // nearest edge. With 8 columns and cells of 40 by 32, the point (90, 40) lies in row 1, column
    // 2, which is cell 10. qMax prevents a division by zero in a tiny widget.
    const int x = qBound(0, point.x(), width() - 1), y = qBound(0, point.y(), height() - 1);
    return y / qMax(1, size.height()) * columns + x / qMax(1, size.width());
}

void TImpColorGrid::pick(QPoint point, bool left)
{
    const int cell = CellAt(point);
    if (left)
        SetForegroundIndex(cell);
    else
        SetBackgroundIndex(cell);
    SetSelection(cell);
}

void TImpColorGrid::mousePressEvent(QMouseEvent *event)
{
    // Any button other than the left one picks the background.
    const bool left = event->button() == Qt::LeftButton;
    if (clickEnables)
        (left ? foregroundOn : backgroundOn) = true;
    pick(event->position().toPoint(), left);
}

void TImpColorGrid::mouseMoveEvent(QMouseEvent *event)
{
    // While several buttons are held, the left one decides.
    if (event->buttons())
        pick(event->position().toPoint(), event->buttons() & Qt::LeftButton);
}

void TImpColorGrid::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        emit clicked();
}

void TImpColorGrid::keyPressEvent(QKeyEvent *event)
{
    const int last = Cells - 1;
    switch (event->key()) {
    case Qt::Key_Space:
    case Qt::Key_Right:
        return SetSelection((selection + 1) % Cells);
    case Qt::Key_Left:
        // Adding 15 and taking the remainder steps back by one without going negative: from 0 it
        // leads to 15.
        return SetSelection((selection + last) % Cells);
    case Qt::Key_Home:
        return SetSelection(0);
    case Qt::Key_End:
        return SetSelection(last);
    case Qt::Key_Up: // from the top row to the bottom of the column before
        // With 8 columns, cell 3 leads to 16 + 3 - 8 - 1 = 10, the bottom of column 2; cell 0 has
        // no column before it and leads to 15.
        return SetSelection(selection >= columns ? selection - columns
                            : selection == 0     ? last
                                                 : Cells + selection - columns - 1);
    case Qt::Key_Down:
        // The reverse of Up: with 8 columns, cell 10 leads to 10 % 8 + 1 = 3, the top of the next
        // column, and cell 15 leads back to 0.
        return SetSelection(selection < Cells - columns ? selection + columns
                            : selection == last         ? 0
                                                        : selection % columns + 1);
    case Qt::Key_B:
    case Qt::Key_F:
        if (clickEnables)
            (event->key() == Qt::Key_F ? foregroundOn : backgroundOn) = true;
        if (event->key() == Qt::Key_F)
            SetForegroundIndex(selection);
        else
            SetBackgroundIndex(selection);
        emit clicked();
        return;
    default:
        QWidget::keyPressEvent(event);
    }
}

void TImpColorGrid::focusInEvent(QFocusEvent *)
{
    // The focus mark is drawn only with the focus, so gaining or losing it needs a repaint.
    update();
}

void TImpColorGrid::focusOutEvent(QFocusEvent *)
{
    update();
}
