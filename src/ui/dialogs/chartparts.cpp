/*
 * Small dialogs that each edit one detail of a chart: a border, a fill pattern, a number, or the
 * field that supplies a value. Their controls are bound to variables of the caller, which must
 * outlive the dialog, and the caller learns from exec() whether the user confirmed.
 */
#include "dialogs/charts.h"

#include <QListWidget>

TFrmDBBorderEditor::TFrmDBBorderEditor(ChartBorder &border, QWidget *owner)
    : Form("Editor de Bordas", owner), border(border)
{
    check("chkvisivel", "&Visível", border.visible);
    number("vtespessura", "&Espessura da Linha:", border.width, 1, 100);
    styles = radio("vtestilo", "Estilo da Linha", {"Solida", "Traço", "Ponto", "Traço Ponto", "Traço Ponto Ponto"},
                   border.style);
    color("btncor", "&Alterar Cor", border.color);
    confirm("btnconfirma", "Con&Firma");
    cancel("btncancela", "&Cancela");
}

// Only thin lines have dashes.
void TFrmDBBorderEditor::refresh()
{
    // A dotted line set to width 3 becomes solid (0) at once, and going back to width 1 frees the
    // choice but does not bring the dots back.
    if (border.width > 1)
        border.style = 0;
    styles->setEnabled(border.width <= 1);
}

TFrmDBPatterEditor::TFrmDBPatterEditor(int &patternColor, int &style, QWidget *owner) : Form("Editor de Padrão", owner)
{
    radio("vtestilo", "Estilo da Linha",
          {"Solido", "Transparente", "Horizontal", "Vertical", "FDiagonal", "BDiagonal", "Xadrez", "Xadrez Diagonal"},
          style, 2);
    color("btncor", "&Alterar Cor", patternColor);
    confirm("btnconfirma", "Con&Firma");
    cancel("btncancela", "&Cancela");
}

TFrmDBValores::TFrmDBValores(const QString &caption, double &value, QWidget *owner) : Form(caption, owner)
{
    decimal("NumEdit1", caption + u':', value, 2);
    confirm("btnconfirma", "Con&Firma");
    cancel("btncancela", "&Cancela");
}

// Here chosen is a row in fields, not a name, so the caller must look it up in the same list.
TFrmDBValorCampo::TFrmDBValorCampo(const QString &caption, const QStringList &fields, int &chosen, QWidget *owner)
    : Form(caption, owner)
{
    note("Campos do Tipo \"Numeric\" ou \"Float\" Localizados na Página do Formulário");
    auto *list = new QListWidget(this);
    list->addItems(fields);
    const Value<int> row(chosen);
    bind<int>(list, row, [list](int now) { list->setCurrentRow(now); });
    // The current row itself is the choice; moving with the arrow keys changes it too.
    connect(list, &QListWidget::currentRowChanged, this, [=, this](int now) { take(list, row, now); });
    field("ListBox1", {}, list);
    QPushButton *done = confirm("btnconfirma", "Con&Firma");
    // A double click presses the confirm button, so both ways of closing take the same path.
    connect(list, &QListWidget::itemDoubleClicked, done, &QPushButton::click);
    cancel("btncancela", "&Cancela");
}
