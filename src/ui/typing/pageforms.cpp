#include "pageforms.h"

TFrmInserePagina::TFrmInserePagina(const QStringList &kinds, int &kind, bool &isBefore, QWidget *owner)
    : Form(kinds.isEmpty() ? QStringLiteral("Inserir Documento") : QStringLiteral("Inserir Página"), owner)
{
    if (!kinds.isEmpty())
        choice("vtpagina", "&Página:", kinds, kind)->setFocus();
    radio("vtlugar", "Posição", {"&Depois da página atual", "&Antes da página atual"},
          {[&isBefore] { return int(isBefore); }, [&isBefore](int place) { isBefore = place == 1; }});
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}

TFrmLocalizaPagina::TFrmLocalizaPagina(int &page, int pages, QWidget *owner) : Form("Localiza Página", owner)
{
    auto *number = Form::number("SpinEdit1", "&Página:", page, 1, pages);
    number->setFocus();
    number->selectAll();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}
