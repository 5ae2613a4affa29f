#include "objects/alignment.h"

#include <QGridLayout>
#include <QToolButton>

constexpr char HelpTopic[] = "hkpalinhamento";

TFrmAlinhamento::TFrmAlinhamento(int &horizontal, int &Vertical, QWidget *owner) : Form("Alinhamento", owner)
{
    beginColumns();
    radio("horizontal", "Horizontal",
          {"Não Altera", "LInha Vertical", "Alinha a Esquerda", "Alinha ao Centro", "Alinha a Direita",
           "Centraliza na Página", "Espacejamento Igual"},
          horizontal);
    nextColumn();
    radio("Vertical", "Vertical",
          {"Não Altera", "Linha Horizontal", "Alinha ao Topo", "Alinha ao Centro", "Alinha a Baixo",
           "Centraliza na Página", "Espacejamento Igual"},
          Vertical);
    endColumns();
    confirm("BtnConfirma", "Con&firma")->setToolTip("Confirma Alinhamento");
    cancel("BtnCancela", "&Cancela");
    helpTopic(QLatin1String(HelpTopic));
    help("btnajuda", "&Ajuda");
}

TFrmAlinha::TFrmAlinha(Alignment &AlignCode, QWidget *owner) : Form("Alinhamento", owner)
{
    struct Way
    {
        const char *hint, *icon;
        int row, column;
    };
    // In the order of their codes; those across the page stand above those down the page.
    static constexpr Way ways[] = {
        {"Linha Vertical", "align-horizontal-left-to-anchor", 0, 0},
        {"Alinha a Esquerda", "align-horizontal-left", 0, 1},
        {"Alinha Horizontalmente ao Centro", "align-horizontal-center", 0, 2},
        {"Alinha a Direita", "align-horizontal-right", 0, 3},
        {"Centraliza Horizontalmente na Página", "distribute-horizontal-page", 0, 4},
        {"Linha Horizontal", "align-vertical-top-to-anchor", 1, 0},
        {"Alinha ao Topo", "align-vertical-top", 1, 1},
        {"Alinha Verticalmente ao Centro", "align-vertical-center", 1, 2},
        {"Alinha a Baixo", "align-vertical-bottom", 1, 3},
        {"Centraliza Verticalmente na Página", "distribute-vertical-page", 1, 4},
        {"Espacejamento Horizontal Igual", "distribute-horizontal-equal", 0, 5},
        {"Espacejamento Vertical Igual", "distribute-vertical-equal", 1, 5},
    };
    auto *buttons = new QWidget(this);
    auto *places = new QGridLayout(buttons);
    places->setContentsMargins({});
    int code = 0;
    for (const Way &way : ways) {
        auto *push = new QToolButton(buttons);
        push->setObjectName(QStringLiteral("bt%1").arg(++code));
        push->setToolTip(QString::fromUtf8(way.hint));
        push->setAccessibleName(push->toolTip());
        push->setIcon(QIcon::fromTheme(QLatin1String(way.icon)));
        const int side = fontMetrics().height() * 3 / 2;
        push->setIconSize({side, side});
        push->setAutoRaise(true);
        onClick(push, [this, code, &AlignCode]() -> Result<> {
            AlignCode = Alignment(code);
            accept();
            return {};
        });
        places->addWidget(push, way.row, way.column);
    }
    field("Buttons", {}, buttons);
    helpTopic(QLatin1String(HelpTopic));
}

TFrmRotacao::TFrmRotacao(int &Angle, QWidget *owner) : Form("Rotação", owner)
{
    beginLine();
    for (int quarter = 0; quarter < 4; ++quarter) {
        const int angle = quarter * 90;
        QPushButton *push = button(QStringLiteral("BitBtn%1").arg(quarter + 1), QStringLiteral("%1º").arg(angle),
                                   [this, angle, &Angle]() -> Result<> {
                                       Angle = angle;
                                       accept();
                                       return {};
                                   });
        push->setAutoDefault(true);
        if (angle == Angle)
            push->setFocus();
    }
    endLine();
    cancel("BtnCancela", "&Cancela");
}
