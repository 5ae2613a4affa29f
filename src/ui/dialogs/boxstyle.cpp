/*
 * Edits the look of a box: fill, divisions, the lines of its sides and the shape of its corners,
 * with a preview beside the controls. The controls write into one style, from which sampleBox()
 * makes a box that the page renderer draws, so the preview uses the same drawing code. Lines are
 * edited as copies in a dialog of their own and written back on acceptance. Corner buttons flip a
 * character, and refresh() draws their icons from it.
 */
#include "dialogs/styles.h"

#include "render/renderers.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPixmap>

namespace {

// One corner of a box, round or square, where it sits.
QIcon cornerIcon(bool round, bool right, bool bottom)
{
    constexpr int Size = 32;
    QPixmap picture(Size, Size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QGuiApplication::palette().color(QPalette::ButtonText), 3));
    const int radius = round ? 15 : 0;
    // The rectangle is larger than the picture, so only one of its corners falls inside. With a
    // side of 58, a left corner starts at 6 and runs out at 64, while a right one starts at -32
    // and ends at 26.
    painter.drawRoundedRect(right ? -Size : 6, bottom ? -Size : 6, 2 * Size - 6, 2 * Size - 6, radius, radius);
    // The painter has to let go of the pixmap before it is copied into the icon.
    painter.end();
    return picture;
}

// At density 1 the box covers 10 to 210 across and 10 to 156 down, which leaves a margin of about
// 10 in the 221 by 166 preview.
TobBox sampleBox(const BoxStyle &style, int density)
{
    TobBox box;
    box.Left = box.Top = 10 * density;
    box.Width = 200 * density;
    box.Height = 146 * density;
    box.CornerSize = style.cornerSize;
    box.RoundLU = style.roundLU;
    box.RoundRU = style.roundRU;
    box.RoundRD = style.roundRD;
    box.RoundLD = style.roundLD;
    box.BrushColor = style.brushColor;
    box.BrushStyle = style.brushStyle;
    // The order is that of style.lines: top, right, bottom, left, grid. The indexes 0 to 4 given
    // to lineButton() depend on it.
    BoxSide *const sides[] = {&box.Top1, &box.Right2, &box.Bottom3, &box.Left4, &box.Grid5};
    for (size_t i = 0; i < std::size(sides); ++i)
        *sides[i] = {style.lines[i].color, style.lines[i].style, style.lines[i].height};
    box.Columns = style.columns;
    box.Lines = style.rows;
    return box;
}

} // namespace

// A line of -1 stands for all four sides. The dialog then starts from the top line, and its result
// is copied to indexes 0 to 3.
void TFrmBoxStyle::lineButton(const QString &name, const QString &caption, int line)
{
    button(name, caption, [this, line]() -> Result<> {
        LineRecord now = box.lines[size_t(qMax(0, line))];
        if (TFrmCorLine dialog(now, this); dialog.exec() != Accepted)
            return Error::givenUp();
        if (line >= 0)
            box.lines[size_t(line)] = now;
        else
            std::fill_n(box.lines.begin(), 4, now); // the inner grid keeps its own
        return {};
    });
}

TFrmBoxStyle::TFrmBoxStyle(BoxStyle &BoxStart, QWidget *owner) : Form("Estilo de Box", owner), box(BoxStart)
{
    keepValue(box);
    beginColumns();
    beginGroup("Preenchimento");
    colorSection("Color1", box.brushColor);
    fillStyle("BRUSHSTYLE", "Estilo:", box.brushStyle);
    endGroup();
    beginGroup("Divisões do Box");
    beginLine();
    number("VTBOXCOLUNMS", "Colunas:", box.columns, 1, 100);
    number("VTBOXLINES", "Linhas:", box.rows, 1, 100);
    endLine();
    lineButton("btndivisoes", "Cor/Estilo/Espessura da Linha", 4);
    endGroup();
    nextColumn();
    preview("v_box", {221, 166}, [this](Canvas &canvas) {
        RenderState state;
        state.RenderDpiX = state.RenderDpiY = canvas.dpiX();
        // The density is a whole number, so 144 dpi still draws at 1 and 192 dpi at 2.
        DrawBox(state, sampleBox(box, canvas.dpiX() / 96), canvas);
    });
    beginColumns();
    beginGroup("Linhas");
    lineButton("btnsuperior", "Linha Superior", 0);
    lineButton("btndireita", "Linha Direita", 1);
    lineButton("btninferior", "Linha Inferior", 2);
    lineButton("btnesquerda", "Linha Esquerda", 3);
    lineButton("btntodas", "Todas as Linhas", -1);
    endGroup();
    nextColumn();
    beginGroup("Cantos");
    const struct
    {
        const char *name;
        char &round;
    } places[] = {{"SE", box.roundLU}, {"SD", box.roundRU}, {"IE", box.roundLD}, {"ID", box.roundRD}};
    for (const auto &place : places) {
        if (place.name[1] == 'E')
            beginLine();
        // The capture refers to the corner's own field, not to the local table, which is gone when
        // the button is pressed.
        QPushButton *push =
            button(QLatin1String(place.name), QLatin1String(place.name), [&round = place.round]() -> Result<> {
                // 'N' is a square corner and whatever else counts as round, as in refresh().
                round = round == 'N' ? 'S' : 'N';
                return {};
            });
        corners.emplace_back(push, &place.round);
        if (place.name[1] == 'D')
            endLine();
    }
    radio("vtwordwrap", "Tipo de Borda", {"Pequena", "Média", "Grande"}, coded<char>(box.cornerSize, {'P', 'M', 'G'}));
    endGroup();
    endColumns();
    endColumns();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
    helpTopic("vejaboxstyle");
    help("btnajuda", "&Ajuda");
}

void TFrmBoxStyle::refresh()
{
    // The position is read back from the caption: "ID" gives a right, bottom corner.
    for (const auto &[push, round] : corners)
        push->setIcon(cornerIcon(*round != 'N', push->text()[1] == u'D', push->text()[0] == u'I'));
}
