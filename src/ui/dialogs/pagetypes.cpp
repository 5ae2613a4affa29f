#include "dialogs/pagetypes.h"

#include "platform/messages.h"
#include "store/columns.h"
#include "store/referencetables.h"

static constexpr int MostCells = 24; // across or down

TFrmPageTypes::TFrmPageTypes(const ProjectRecord &project, PageType &chosen, QWidget *owner)
    : Form("Páginas Pré-Configuradas", owner), project(project), chosen(chosen)
{
    attempt([this]() -> Result<> {
        auto table = referenceTable("PageTypes");
        if (!table)
            return table.error();
        types.setTable(*table);
        return types.setFilter(
            [paper = this->project.paperSize](const Row &type) { return type.integer(PAGETYPES::PAPERSIZE) == paper; });
    });
    note(QStringLiteral("Formato de Papel: ") + project.paperName);
    RowsView *list = grid("pagetypes", {}, types, {{PAGETYPES::DESCRIPTION}});
    btnconfirma = confirm("btnconfirma", "Con&firma", [this] { return choose(); });
    connect(list, &QTableView::doubleClicked, btnconfirma, &QPushButton::click);
    cancel("btncancela", "&Cancela");
    action("btninclui", "&Incluir", [this] { return include(); });
    action("btnexclui", "&Excluir", [this] { return exclude(); });
    helpTopic("vejapagetypes");
    help("btnajuda", "&Ajuda");
}

void TFrmPageTypes::refresh()
{
    btnconfirma->setEnabled(!types.isEmpty());
}

Result<> TFrmPageTypes::choose()
{
    const auto cells = [this](Column column) { return qBound(1, types.integer(column), MostCells); };
    const auto margin = [this](Column column, int most) { return qBound(0, types.integer(column), qMax(0, most)); };
    chosen.description = types.text(PAGETYPES::DESCRIPTION);
    chosen.lines = cells(PAGETYPES::FORMSLINES);
    chosen.columns = cells(PAGETYPES::FORMSCOLUMN);
    chosen.left = margin(PAGETYPES::LEFTMARGIN, project.leftMax);
    chosen.right = margin(PAGETYPES::RIGHTMARGIN, project.rightMax);
    chosen.top = margin(PAGETYPES::TOPMARGIN, project.topMax);
    chosen.bottom = margin(PAGETYPES::BOTTOMMARGIN, project.bottomMax);
    return {};
}

Result<> TFrmPageTypes::include()
{
    PageType type;
    if (TFrmIncPageTypes dialog(type, project.paperName, this); dialog.exec() != Accepted)
        return Error::givenUp();
    Dataset all(types.table()); // keys count over all papers
    const int key = all.last() ? all.integer(PAGETYPES::PAGETYPES) + 1 : 1;
    if (!types.append())
        return Error::givenUp();
    const std::pair<Column, QVariant> cells[] = {{PAGETYPES::PAGETYPES, key},
                                                 {PAGETYPES::DESCRIPTION, type.description},
                                                 {PAGETYPES::TOPMARGIN, type.top},
                                                 {PAGETYPES::PAPERSIZE, project.paperSize},
                                                 {PAGETYPES::BOTTOMMARGIN, type.bottom},
                                                 {PAGETYPES::LEFTMARGIN, type.left},
                                                 {PAGETYPES::RIGHTMARGIN, type.right},
                                                 {PAGETYPES::FORMSLINES, type.lines},
                                                 {PAGETYPES::FORMSCOLUMN, type.columns}};
    for (const auto &[column, value] : cells)
        types.set(column, value);
    auto posted = types.post();
    if (!posted)
        types.cancel();
    return posted;
}

Result<> TFrmPageTypes::exclude()
{
    if (types.isEmpty())
        return Error{"Nenhuma configuração selecionada"};
    if (messages().confirm(this, "Confirma a exclusão da configuração selecionada?"))
        types.remove(); // and stands on the next one, or on the last
    return {};
}

TFrmIncPageTypes::TFrmIncPageTypes(PageType &type, const QString &paperName, QWidget *owner)
    : Form("Inclusão de novas Configurações de Página", owner)
{
    note(QStringLiteral("Formato de Papel: ") + paperName);
    auto *description = text("descricao", "&Descrição:", type.description, 50);
    beginColumns();
    auto *lines = number("linhas", "&Linhas:", type.lines, 0, MostCells);
    auto *columns = number("colunas", "C&olunas:", type.columns, 0, MostCells);
    nextColumn();
    const struct
    {
        const char *name, *caption;
        int &value;
    } margins[] = {{"me", "Margem &Esquerda", type.left},
                   {"md", "Margem Di&reita", type.right},
                   {"ms", "Margem &Superior", type.top},
                   {"mi", "Margem &Inferior", type.bottom}};
    for (const auto &[name, caption, value] : margins)
        number(QLatin1String(name), QString::fromUtf8(caption), value, 0, 999999)->setSuffix(" pixels");
    endColumns();
    confirm("btnconfirma", "Con&firma", [=, &type]() -> Result<> {
        const auto missing = [](QWidget *control, const QString &what) {
            control->setFocus();
            return Error{what};
        };
        if (type.description.trimmed().isEmpty())
            return missing(description, "Descrição da Configuração de Página é obrigatória");
        if (type.lines == 0)
            return missing(lines, "Número de linhas é obrigatório");
        if (type.columns == 0)
            return missing(columns, "Número de Colunas é obrigatório");
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejaincpagetypes");
    help("btnajuda", "&Ajuda");
}
