#include "sampleforms.h"

#include "platform/table.h"

TFrmLabel::TFrmLabel(Label &label) : Form(QStringLiteral("Etiqueta")), label(label)
{
    beginTab("tabGeral", "Geral");
    identifier("vtnome", "&Nome da etiqueta:", label.name);
    beginColumns();
    beginGroup("Divisão");
    unit(number("vtcolunas", "&Colunas:", label.columns, 1, 24), "por página");
    decimal("vttaxa", "&Taxa:", label.tax, 2);
    endGroup();
    nextColumn();
    beginGroup("Moldura");
    yesNo("vtmoldura", "Imprime?", label.frame);
    styles = choice("vtestilo", "&Estilo:", {"Sólida", "Traço", "Ponto"}, label.style);
    endGroup();
    endColumns();
    radio("vtunidade", "Unidade", {"Pixels", "Polegadas", "Cm"}, coded<int>(label.unit, {1, 96, 377952}), 3);
    endTab();
    beginTab("tabTexto", "Texto");
    memo("vtnotas", {}, label.notes);
    endTab();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}

void TFrmLabel::refresh()
{
    styles->setEnabled(label.frame == 'S');
    if (label.frame != 'S')
        label.style = 0;
}

TFrmRows::TFrmRows(Dataset &pages, Dataset &fields) : Form(QStringLiteral("Páginas")), pages(pages)
{
    beginTab("Configpage", "Página");
    auto *name = identifier("DESCRIPTION", "&Nome:", {pages, {"DESCRIPTION"}});
    onLeave(name, [this, &pages]() -> Result<> {
        if (pages.text({"DESCRIPTION"}).isEmpty())
            return Error{QStringLiteral("Descrição de Página é obrigatória")};
        return {};
    });
    number("VTVIAS", "&Vias:", {pages, {"VIAS"}}, 1, 10);
    radio("LABELORDER", "Ordem dos Registros", {"Horizontal", "Vertical"},
          coded<QString>({pages, {"LABELORDER"}}, {"S", "N"}), 2);
    order = button("btnordena", "&Ordenação", [&pages]() -> Result<> {
        pages.next();
        return {};
    });
    confirmRow("BtnConfirma", "Con&firma", pages);
    cancelRow("BtnCancela", "&Cancela", pages);
    finish("Btnretorna", "&Retorna");
    endTab();
    beginTab("DataRecord", "Registro de Dados");
    text("CAMPO", "&Campo:", {fields, {"DESCRIPTION"}}, 10);
    confirmRow("btnconfirmacampo", "Con&firma", fields);
    cancelRow("Btncancelacampo", "&Cancela", fields);
    finish("btnretornacampo", "&Retorna");
    endTab();
}

void TFrmRows::refresh()
{
    order->setEnabled(!isPending());
}

TFrmLive::TFrmLive(QStringList &written) : Form(QStringLiteral("Gráfico"))
{
    auto *spin = number("vtmargem", "&Margem:", margin, 1, 100);
    spin->setSuffix(" %");
    check("vtvisivel", "&Visível", visible);
    text("vttitulo", "&Título:", title);
    onChange([this, &written]() -> Result<> {
        written += QStringLiteral("%1 %2 %3").arg(margin).arg(visible).arg(title);
        return {};
    });
    finish("Btnretorna", "&Retorna");
}

TablePointer pageTable()
{
    Schema schema;
    schema.name = QStringLiteral("Page");
    schema.columns = {{"CODPAGE", ColumnType::Long},
                      {"DESCRIPTION", ColumnType::Text, 10},
                      {"VIAS", ColumnType::Long},
                      {"LABELORDER", ColumnType::Text, 1}};
    schema.keyColumns = 1;
    auto table = std::make_shared<Table>(schema);
    (void)table->appendRow({1, "ETIQ", 1, "S"});
    (void)table->appendRow({2, "FICHA", 3, "N"});
    return table;
}

TablePointer fieldTable()
{
    Schema schema;
    schema.name = QStringLiteral("Fields");
    schema.columns = {
        {"CODFIELD", ColumnType::Long}, {"DESCRIPTION", ColumnType::Text, 10}, {"TYPEFIELD", ColumnType::Text, 10}};
    schema.keyColumns = 1;
    auto table = std::make_shared<Table>(schema);
    (void)table->appendRow({1, "NOME", "String"});
    (void)table->appendRow({2, "VALOR", "Float"});
    return table;
}
