#include "dialogs/styles.h"

Tfrmtextstyle::Tfrmtextstyle(TextObjectStyle &style, TextClass StyleMode, QWidget *owner)
    : Form(QStringLiteral("Estilo do Texto"), owner), style(style), mode(StyleMode),
      lineWrap(style.wordWrap != 'S' && style.wordWrap != 'X'), dots(style.wordWrap == 'X')
{
    keepValue(style);
    beginColumns();
    radio(QStringLiteral("transparent"), QStringLiteral("Transparencia"),
          {QStringLiteral("Opaco"), QStringLiteral("Transparente")}, coded<bool>(style.transparent, {false, true}));
    radio(QStringLiteral("border"), QStringLiteral("Borda"),
          {QStringLiteral("Sim"), QStringLiteral("Não"), QStringLiteral("Supress")},
          coded<char>(style.border, {'S', 'N', 'X'}));
    nextColumn();
    wraps = radio(QStringLiteral("vww"), QStringLiteral("Word Wrap"),
                  {QStringLiteral("Word Wrap"), QStringLiteral("Line Wrap")}, coded<bool>(lineWrap, {false, true}));
    withDots = check(QStringLiteral("CheckBox1"), QStringLiteral("&Preenche com pontos?"), dots);
    autoSize = yesNo(QStringLiteral("vautosize"), QStringLiteral("AutoSize"), style.autoSize);
    endColumns();
    formats = choice(QStringLiteral("formatborder"), QStringLiteral("Forma&tação da Borda"),
                     {QStringLiteral("Borda Simples"), QStringLiteral("Borda Quadriculada"),
                      QStringLiteral("Borda Quadriculada Aberta"), QStringLiteral("Borda Quadriculada Separada"),
                      QStringLiteral("Borda Redonda Bolha 6cpi"), QStringLiteral("Borda Redonda Bolha 8cpi"),
                      QStringLiteral("Borda Traço"), QStringLiteral("Borda Traço Duplo")},
                     style.formatBorder);
    if (style.spacing)
        number(QStringLiteral("vlinespace"), QStringLiteral("&Line Space: (Dec. Pixel)"), style.spacing->second, 0,
               1920);
    beginLine();
    color(QStringLiteral("btffontfillcolor"), QStringLiteral("Cor do Box de F&undo do Texto"), style.fillColor);
    color(QStringLiteral("btnfontbordercolor"), QStringLiteral("Cor da &Borda"), style.borderColor);
    endLine();
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
    helpTopic(QStringLiteral("vejatextstyle"));
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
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
