#include "controls/listitems.h"
#include "printing/printdialog.h"

#include <QFontDatabase>
#include <QLabel>
#include <QListWidget>
#include <QTabWidget>

#include <numeric>

// The second tab of the print dialog: which blank forms are printed.
void TFrmPrinter::maskFields()
{
    QWidget *tab = beginTab("tabMascaras", "Impressão de Máscaras");
    tabs = findChild<QTabWidget *>();
    tabs->setObjectName("PageControl1");
    tabs->setUsesScrollButtons(false);
    vtpagesel = new QListWidget(tab);
    vtpagesel->setSelectionMode(QAbstractItemView::ExtendedSelection);
    vtpagesel->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    note("Páginas S&elecionadas:")->setBuddy(vtpagesel);
    field("vtpagesel", {}, vtpagesel);
    connect(vtpagesel, &QListWidget::itemDoubleClicked, this, [this] { attempt([this] { return excludePages(); }); });
    beginLine();
    button("btnexppage", "E&xclui Seleção", [this] {
        return excludePages();
    })->setToolTip("Não imprime a Mascara da Página");
    button("btnallpage", "T&odas Páginas", [this] {
        return includeAllPages();
    })->setToolTip("Seleciona todas as Páginas do Projeto p/ Impressão de Máscara");
    endLine();
    check("vtvias", "Imprime todas as Vias da&s Páginas", allCopies);
    endTab();
    (void)includeAllPages();
}

void TFrmPrinter::refreshMasks()
{
    QStringList names;
    for (const int page : maskPages)
        names += document.pages[size_t(page)].page.description;
    setItems(vtpagesel, names);
}

// Without a selection the first one, as a list that nobody has touched looks as if it stood there.
Result<> TFrmPrinter::excludePages()
{
    const bool isFirst = vtpagesel->selectedItems().isEmpty();
    const int place = qMax(0, vtpagesel->currentRow());
    std::vector<int> left;
    for (size_t row = 0; row < maskPages.size(); ++row)
        if (isFirst ? row > 0 : !vtpagesel->item(int(row))->isSelected())
            left.push_back(maskPages[row]);
    maskPages = left;
    changed();
    vtpagesel->setCurrentRow(qMin(place, vtpagesel->count() - 1));
    return {};
}

Result<> TFrmPrinter::includeAllPages()
{
    maskPages.resize(document.pages.size());
    std::iota(maskPages.begin(), maskPages.end(), 0);
    return {};
}
