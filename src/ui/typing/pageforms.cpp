#include "pageforms.h"

TFrmInserePagina::TFrmInserePagina(const QStringList &kinds, int &kind, bool &isBefore, QWidget *owner)
    : Form(kinds.isEmpty() ? QStringLiteral("Inserir Documento") : QStringLiteral("Inserir Página"), owner)
{
    if (!kinds.isEmpty())
        choice(QStringLiteral("vtpagina"), QStringLiteral("&Página:"), kinds, kind)->setFocus();
    radio(QStringLiteral("vtlugar"), QStringLiteral("Posição"),
          {QStringLiteral("&Depois da página atual"), QStringLiteral("&Antes da página atual")},
          {[&isBefore] { return int(isBefore); }, [&isBefore](int place) { isBefore = place == 1; }});
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

TFrmLocalizaPagina::TFrmLocalizaPagina(int &page, int pages, QWidget *owner)
    : Form(QStringLiteral("Localiza Página"), owner)
{
    auto *number = Form::number(QStringLiteral("SpinEdit1"), QStringLiteral("&Página:"), page, 1, pages);
    number->setFocus();
    number->selectAll();
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}
