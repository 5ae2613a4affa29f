#include "dialogs/charts.h"

#include <QListWidget>

TFrmDBBorderEditor::TFrmDBBorderEditor(ChartBorder &border, QWidget *owner)
    : Form(QStringLiteral("Editor de Bordas"), owner), border(border)
{
    check(QStringLiteral("chkvisivel"), QStringLiteral("&Visível"), border.visible);
    number(QStringLiteral("vtespessura"), QStringLiteral("&Espessura da Linha:"), border.width, 1, 100);
    styles = radio(QStringLiteral("vtestilo"), QStringLiteral("Estilo da Linha"),
                   {QStringLiteral("Solida"), QStringLiteral("Traço"), QStringLiteral("Ponto"),
                    QStringLiteral("Traço Ponto"), QStringLiteral("Traço Ponto Ponto")},
                   border.style);
    color(QStringLiteral("btncor"), QStringLiteral("&Alterar Cor"), border.color);
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&Firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

// Only thin lines have dashes.
void TFrmDBBorderEditor::refresh()
{
    if (border.width > 1)
        border.style = 0;
    styles->setEnabled(border.width <= 1);
}

TFrmDBPatterEditor::TFrmDBPatterEditor(int &patternColor, int &style, QWidget *owner)
    : Form(QStringLiteral("Editor de Padrão"), owner)
{
    radio(QStringLiteral("vtestilo"), QStringLiteral("Estilo da Linha"),
          {QStringLiteral("Solido"), QStringLiteral("Transparente"), QStringLiteral("Horizontal"),
           QStringLiteral("Vertical"), QStringLiteral("FDiagonal"), QStringLiteral("BDiagonal"),
           QStringLiteral("Xadrez"), QStringLiteral("Xadrez Diagonal")},
          style, 2);
    color(QStringLiteral("btncor"), QStringLiteral("&Alterar Cor"), patternColor);
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&Firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

TFrmDBValores::TFrmDBValores(const QString &caption, double &value, QWidget *owner) : Form(caption, owner)
{
    decimal(QStringLiteral("NumEdit1"), caption + u':', value, 2);
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&Firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

TFrmDBValorCampo::TFrmDBValorCampo(const QString &caption, const QStringList &fields, int &chosen, QWidget *owner)
    : Form(caption, owner)
{
    note(QStringLiteral("Campos do Tipo \"Numeric\" ou \"Float\" Localizados na Página do Formulário"));
    auto *list = new QListWidget(this);
    list->addItems(fields);
    const Value<int> row(chosen);
    bind<int>(list, row, [list](int now) { list->setCurrentRow(now); });
    connect(list, &QListWidget::currentRowChanged, this, [=, this](int now) { take(list, row, now); });
    field(QStringLiteral("ListBox1"), {}, list);
    QPushButton *done = confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&Firma"));
    connect(list, &QListWidget::itemDoubleClicked, done, &QPushButton::click);
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}
