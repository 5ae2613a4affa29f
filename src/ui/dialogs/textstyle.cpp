#include "dialogs/styles.h"

Tfrmtextstyle::Tfrmtextstyle(TextObjectStyle &style, TextClass StyleMode, QWidget *owner)
    : Form("Estilo do Texto", owner), style(style), mode(StyleMode),
      lineWrap(style.wordWrap != 'S' && style.wordWrap != 'X'), dots(style.wordWrap == 'X')
{
    keepValue(style);
    beginColumns();
    radio("transparent", "Transparencia", {"Opaco", "Transparente"}, coded<bool>(style.transparent, {false, true}));
    radio("border", "Borda", {"Sim", "Não", "Supress"}, coded<char>(style.border, {'S', 'N', 'X'}));
    nextColumn();
    wraps = radio("vww", "Word Wrap", {"Word Wrap", "Line Wrap"}, coded<bool>(lineWrap, {false, true}));
    withDots = check("CheckBox1", "&Preenche com pontos?", dots);
    autoSize = yesNo("vautosize", "AutoSize", style.autoSize);
    endColumns();
    formats = choice("formatborder", "Forma&tação da Borda",
                     {"Borda Simples", "Borda Quadriculada", "Borda Quadriculada Aberta", "Borda Quadriculada Separada",
                      "Borda Redonda Bolha 6cpi", "Borda Redonda Bolha 8cpi", "Borda Traço", "Borda Traço Duplo"},
                     style.formatBorder);
    if (style.spacing)
        number("vlinespace", "&Line Space: (Dec. Pixel)", style.spacing->second, 0, 1920);
    beginLine();
    color("btffontfillcolor", "Cor do Box de F&undo do Texto", style.fillColor);
    color("btnfontbordercolor", "Cor da &Borda", style.borderColor);
    endLine();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
    helpTopic("vejatextstyle");
    help("btnajuda", "&Ajuda");
}

// A text with a cell for each letter has one line, and one that takes the size of its text has nothing to wrap.
void Tfrmtextstyle::refresh()
{
    const bool title = mode == TextClass::BoxTitle;
    const bool formatted = !title && mode != TextClass::Memo && style.border != 'N';
    if (title)
        style.autoSize = 'N';
    if (!formatted)
        style.formatBorder = 0;
    const bool wrapping = !title && style.formatBorder == 0 && style.autoSize == 'N';
    if (!wrapping)
        lineWrap = true;
    if (lineWrap)
        dots = false;
    style.wordWrap = lineWrap ? 'N' : dots ? 'X' : 'S';

    formats->setEnabled(formatted);
    autoSize->setEnabled(!title);
    wraps->setEnabled(wrapping);
    withDots->setEnabled(!lineWrap);
}
