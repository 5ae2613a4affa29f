#include "dialogs/styles.h"

#include "render/renderers.h"

TFrmCorLine::TFrmCorLine(LineRecord &line, QWidget *owner)
    : Form("Cor / Estilo / Espessura de Linha", owner), line(line)
{
    beginColumns();
    colorSection("Color1", line.color);
    nextColumn();
    lineStyle("LINESTYLE", "&Estilo:",
              {[&line] { return line.style; },
               [&line](int style) {
                   line.style = style;
                   if (style != 0)
                       line.height = 1;
               }});
    thickness = number("LINEHEIGHT", "E&spessura:", line.height, 1, 16);
    preview("v_linha", {96, 38}, [&line](Canvas &canvas) {
        const int density = canvas.dpiX() / 96;
        RenderState state;
        state.RenderDpiX = state.RenderDpiY = canvas.dpiX();
        const Pen pen = linePen(state, line.color, line.style, line.height);
        canvas.setPen(pen);
        const int top = (38 * density - pen.width) / 2 + pen.width / 2;
        canvas.line({4 * density, top}, {92 * density, top});
    });
    endColumns();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
    helpTopic("vejalinestyle");
    help("btnajuda", "&Ajuda");
}

void TFrmCorLine::refresh()
{
    thickness->setMaximum(line.style == 0 ? 16 : 1);
}

TFrmDirectionLine::TFrmDirectionLine(int &direction, QWidget *owner) : Form("Direção da Linha", owner)
{
    beginColumns();
    radio("vdirect", "Direção", {"&Horizontal", "&Vertical", "Diagonal &Down", "Diagonal &UP"}, direction);
    nextColumn();
    preview("v_linha", {96, 96}, [&direction](Canvas &canvas) {
        static constexpr std::pair<QPoint, QPoint> lines[] = {
            {{4, 48}, {92, 48}}, {{48, 4}, {48, 92}}, {{4, 4}, {92, 92}}, {{4, 92}, {92, 4}}};
        const int density = canvas.dpiX() / 96;
        canvas.setPen({.width = density});
        if (direction >= 0 && direction < 4)
            canvas.line(lines[direction].first * density, lines[direction].second * density);
    });
    endColumns();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
    helpTopic("vejalinedirection");
    help("btnajuda", "&Ajuda");
}

TFrmContornoStyle::TFrmContornoStyle(BubbleStyle &style, QWidget *owner)
    : Form("Contorno das Bolhas", owner), style(style)
{
    beginColumns();
    colorSection("Color1", style.color);
    nextColumn();
    radio("vtlinestyle", "Ativa Contorno das Bolhas", {"Não", "Sim"}, coded<bool>(style.outline, {false, true}), 2);
    radio("vttambolha", "Tam. Bolhas Preencimento", {"Grande", "Média", "Pequena"}, style.size, 3);
    if (style.text)
        label = text("vtlabel", "&Label interno das Bolhas", *style.text, 128);
    endColumns();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
    helpTopic("vejalinestyle");
    help("btnajuda", "&Ajuda");
}

void TFrmContornoStyle::refresh()
{
    if (label)
        label->setEnabled(style.outline);
}
