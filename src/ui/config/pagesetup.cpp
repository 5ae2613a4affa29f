#include "config/pagesetup.h"

#include "dialogs/designeroptions.h"
#include "dialogs/ordering.h"
#include "dialogs/pagetypes.h"
#include "dialogs/styles.h"
#include "editor/pages.h"
#include "platform/font.h"
#include "platform/messages.h"
#include "platform/rounding.h"
#include "store/columns.h"

#include <QTabWidget>

TFrmPage::TFrmPage(PageEditor &editor, PageTab tab, QWidget *owner)
    : Form({}, owner), editor(editor), page(editor.project.Page), fields(editor.project.Fields),
      project(editor.projectRecord())
{
    measureIn(editor.settings.MeasureUnit);
    pageTab();
    fieldTab();
    tabs = findChild<QTabWidget *>();
    tabs->setCurrentIndex(int(tab));
    (tab == PageTab::Configpage ? name : fieldName)->setFocus();
}

void TFrmPage::pageTab()
{
    beginTab("Configpage", "Configuração da Página");
    beginColumns();
    RowsView *list = grid("locpage", {}, page, {{PAGE::DESCRIPTION, "Localização de Páginas"}});
    list->setMinimumWidth(24 * fontMetrics().averageCharWidth());
    nextColumn();
    margins();
    nextColumn();
    labels();
    nextColumn();
    lines();
    paper();
    endColumns();
    pageButtons();
    confirmRow("BtnConfirma", "Con&firma", page, [this] { return confirmPage(); });
    cancelRow("BtnCancela", "&Cancela", page);
    finish("Btnretorna", "&Retorna");
    help("btnajuda", "A&juda");
    endTab();
}

void TFrmPage::margins()
{
    name = identifier("DESCRIPTION", "No&me da Página:", {page, PAGE::DESCRIPTION});
    onLeave(name, [this] { return checkPageName(this->editor); });

    beginGroup("Margens");
    const struct
    {
        const char *name, *caption;
        Column column;
        int most;
        Column least;
    } sides[] = {{"VTTOPMARGIN", "&Superior:", PAGE::TOPMARGIN, project.topMax, PROJECT::TOPMIN},
                 {"VTBOTTOMMARGIN", "&Inferior:", PAGE::BOTTOMMARGIN, project.bottomMax, PROJECT::BOTTOMMIN},
                 {"VTLEFTMARGIN", "Es&querda:", PAGE::LEFTMARGIN, project.leftMax, PROJECT::LEFTMIN},
                 {"VTRIGHTMARGIN", "&Direita:", PAGE::RIGHTMARGIN, project.rightMax, PROJECT::RIGHTMIN}};
    QList<std::pair<Column, int>> smallest;
    for (const auto &side : sides) {
        length(QLatin1String(side.name), QLatin1String(side.caption), {page, side.column}, 0, qMax(0, side.most));
        smallest.append({side.column, editor.project.Project.integer(side.least)});
    }
    button("btnzeramargens", "&Zera Margens", [this, smallest]() -> Result<> {
        for (const auto &[column, least] : smallest)
            page.set(column, 0);
        return {};
    });
    button("btnmargemminima", "Mar&gens Mínimas", [this, smallest]() -> Result<> {
        for (const auto &[column, least] : smallest)
            page.set(column, least);
        return {};
    });
    endGroup();

    // Sheets of labels are rarely cut to the dot; the page may lie far outside its cells, but not outside the paper.
    beginGroup("Ajustes das Colunas e Linhas");
    length("VAJTLEFTV", "Ajt. Esquerda:", {page, PAGE::AJTLEFTV}, -project.width, project.width);
    length("VAJTTOPV", "Ajuste Topo:", {page, PAGE::AJTTOPV}, -project.height, project.height);
    button("btnconfajustes", "Config. dos Ajustes", [this] { return changeAdjustments(); });
    endGroup();
}

void TFrmPage::labels()
{
    constexpr int MostCells = 24, MostCopies = 10;
    beginGroup("Etiquetas");
    number("VTLABELCOLUMNS", "C&olunas:", {page, PAGE::LABELCOLUMNS}, 1, MostCells);
    number("VTLABELLINES", "&Linhas:", {page, PAGE::LABELLINES}, 1, MostCells);
    radio("LABELORDER", "Ordem dos Registros", {"Horizontal", "Vertical"},
          coded<QString>({page, PAGE::LABELORDER}, {"S", "N"}), 2);
    preview("v_pagina", {192, 192}, [this](Canvas &canvas) { DrawPagePreview(canvas); });
    endGroup();
    number("VTVIAS", "Número de &Vias da Página:", {page, PAGE::VIAS}, 1, MostCopies);
}

void TFrmPage::lines()
{
    yesNo("IMPLINES", "Linhas Divisórias?", {page, PAGE::IMPLINES});
    lineButton("btnlinhasdiv", {PAGE::LINECOLOR, PAGE::LINESTYLE, PAGE::LINEHEIGHT}, false);
    yesNo("MOLDURA", "Moldura?", {page, PAGE::MOLDURA});
    lineButton("btnmoldura", {PAGE::LINECOLORM, PAGE::LINESTYLEM, PAGE::LINEHEIGHTM}, true);
    yesNo("ONLYFIRST", "Imprime uma única vez", {page, PAGE::ONLYFIRST});
}

QPushButton *TFrmPage::lineButton(const QString &name, const Column (&columns)[3], bool keepsThickness)
{
    const auto [color, style, height] = columns;
    return button(name, "Cor e Estilo...", [=, this]() -> Result<> {
        LineRecord line{page.integer(color), page.integer(style), page.integer(height)};
        if (TFrmCorLine dialog(line, this); dialog.exec() != Accepted)
            return Error::givenUp();
        page.set(color, line.color);
        page.set(style, line.style);
        page.set(height, keepsThickness ? line.height : 1); // cells are parted by the thinnest line
        return {};
    });
}

void TFrmPage::paper()
{
    QWidget *rotation =
        radio("XROTATION", "Rotação da Página", {"Normal", "Invertida", "Orientação Invertida (Port/Land)"},
              coded<int>({page, PAGE::XROTATION}, {0, 1, 90}));
    rotation->setEnabled(false); // it changes with the paper
    whileBrowsing.push_back(
        button("btnpageformat", "Alterar Rotação e Page Format", [this] { return changeFormat(); }));
}

void TFrmPage::pageButtons()
{
    const auto add = [this](const char *name, const QString &caption, Result<> (TFrmPage::*work)()) {
        QPushButton *push = action(QLatin1String(name), caption, [this, work] { return (this->*work)(); });
        whileBrowsing.push_back(push);
        return push;
    };
    add("btnPrePage", "&Páginas Pré-Configuradas", &TFrmPage::applyPageType);
    add("btnordenapagina", "Ord&enação", &TFrmPage::changeOrder);
    add("BtnNovaPagina", "&Nova Página", &TFrmPage::newPage);
    BtnExcluirPagina = add("BtnExcluirPagina", "E&xcluir Página", &TFrmPage::removePage);
}

void TFrmPage::refresh()
{
    const bool onPages = tabs->currentIndex() == int(PageTab::Configpage);
    setWindowTitle(onPages ? QStringLiteral("Configuração das Páginas (%1)").arg(project.paperName)
                           : QStringLiteral("Registro de Dados da Página"));
    helpTopic(onPages ? QStringLiteral("hkpmConfigurarPaginas") : QStringLiteral("hkpmRegistrosdeDados"));
    for (QWidget *control : whileBrowsing)
        control->setEnabled(!isPending());
    BtnExcluirPagina->setEnabled(!isPending() && page.count() > 1);
    refreshFields();
}

void TFrmPage::DrawPagePreview(Canvas &canvas) const
{
    const int density = canvas.dpiX() / 96, Side = 192 * density;
    const PageRecord now = pageFrom(page.row());
    const int width = int(scaleHalfEven(Side, 1, now.labelColumns));
    const int height = int(scaleHalfEven(Side, 1, now.labelLines));
    const auto pen = [&canvas, density](int color, int style) {
        const PenStyle known = style >= 0 && style <= 6 ? PenStyle(style) : PenStyle::Solid;
        canvas.setPen({.color = color, .width = density, .style = known});
    };
    if (now.printLines == 'S') {
        pen(now.lineColor, now.lineStyle);
        for (int column = 1; column < now.labelColumns; ++column)
            canvas.line({width * column, 0}, {width * column, Side});
        for (int line = 1; line < now.labelLines; ++line)
            canvas.line({0, height * line}, {Side, height * line});
    }
    if (now.frame == 'S') {
        pen(now.frameColor, now.frameStyle);
        for (const int edge : {0, Side - 1}) {
            canvas.line({0, edge}, {Side, edge});
            canvas.line({edge, 0}, {edge, Side});
        }
    }

    const int points = int(scaleHalfEven(qMin(width, height), 64, Side));
    const SizedFont &font = SizedFont::get("Arial", points, canvas.dpiY(), true);
    canvas.setTextStyle({.font = &font, .color = 0x808080});
    for (int cell = 0; cell < now.cells(); ++cell) {
        const bool across = now.labelOrder == 'S';
        const int column = across ? cell % now.labelColumns : cell / now.labelLines;
        const int line = across ? cell / now.labelColumns : cell % now.labelLines;
        const QString number = QString::number(cell + 1);
        canvas.text({column * width + (width - font.width(number)) / 2, line * height + (height - font.height()) / 2},
                    number);
    }
}

Result<> TFrmPage::confirmPage()
{
    if (page.text(PAGE::DESCRIPTION).trimmed().isEmpty()) {
        name->setFocus();
        return Error{"Nome da Página é obrigatório"};
    }
    if (auto checked = checkPageName(editor); !checked) {
        name->setFocus();
        return checked;
    }
    return post();
}

Result<> TFrmPage::post()
{
    const int hiddenBefore = hiddenObjects(editor);
    const auto moved = postPage(editor);
    if (!moved)
        return moved.error();
    if (!moved->isNull() && !editor.objects().empty()) {
        const bool all =
            messages().confirm(this, "Deseja Reposicionar os objetos da página devido as mudanças de margens?");
        if (auto done = all ? moveWithMargin(editor, *moved) : moveOutOfMargin(editor); !done)
            return done;
    }
    if (const int hidden = hiddenObjects(editor); hidden > hiddenBefore)
        messages().warn(this,
                        QStringLiteral("Objetos fora da primeira etiqueta: %1. Eles não aparecem mais no desenho, "
                                       "mas são impressos sobre as outras etiquetas.\n\n"
                                       "Para alcançá-los, use as setas do teclado no desenho ou volte a página a "
                                       "1 x 1 etiqueta.")
                            .arg(hidden));
    return {};
}

static void apply(const PageType &type, PageRecord &page)
{
    page.labelColumns = type.columns;
    page.labelLines = type.lines;
    page.topMargin = type.top;
    page.bottomMargin = type.bottom;
    page.leftMargin = type.left;
    page.rightMargin = type.right;
}

Result<> TFrmPage::newPage()
{
    const PageRecord before = editor.page();
    const bool hasFields = !editor.fields().empty();
    const Answer same =
        messages().ask(this, {.text = "Deseja Criar a Nova Página adotando a mesma configuração da Página atualmente "
                                      "selecionada?",
                              .answers = {Answer::Yes, Answer::No, Answer::Cancel},
                              .safe = Answer::Cancel});
    if (same == Answer::Cancel)
        return Error::givenUp();
    PageRecord made;
    if (same == Answer::Yes) {
        made = before;
        made.adjustEach.clear();
    } else {
        PageType type;
        if (TFrmPageTypes dialog(project, type, this); dialog.exec() != Accepted)
            return Error::givenUp();
        apply(type, made);
        made.frameStyle = 1;
    }
    if (auto added = addPage(editor, made); !added)
        return added;
    name->setFocus();
    name->selectAll();
    if (hasFields &&
        messages().confirm(this, "Deseja copiar tambem a estrutura de dados da página?\n\nA chave não é copiada."))
        return copyFields(editor, before.code);
    return {};
}

Result<> TFrmPage::removePage()
{
    if (!messages().confirm(this, "Esta Operação é irreversível - Confirma a exclusão da página?"))
        return Error::givenUp();
    return deletePage(editor);
}

Result<> TFrmPage::applyPageType()
{
    PageType type;
    if (TFrmPageTypes dialog(project, type, this); dialog.exec() != Accepted)
        return Error::givenUp();
    PageRecord now = editor.page();
    apply(type, now);
    setRow(page, now);
    auto posted = post();
    if (!posted)
        page.cancel();
    return posted;
}

Result<> TFrmPage::changeOrder()
{
    QList<OrderEntry> pages;
    for (int place = 1; place <= page.count(); ++place) {
        const Row row = page.row(page.bookmarkAt(place));
        pages.append({row.integer(PAGE::CODPAGE), row.text(PAGE::DESCRIPTION)});
    }
    if (TFrmPageOrder dialog(pages, editor.page().code, this); dialog.exec() != Accepted)
        return Error::givenUp();
    QList<int> codes;
    for (const OrderEntry &entry : pages)
        codes.append(entry.code);
    return orderPages(editor, codes);
}

Result<> TFrmPage::changeFormat()
{
    if (!QList<int>{1, 5, 7, 8, 9, 11}.contains(project.paperSize)) {
        messages().fail(this, QStringLiteral("Formato de papel \"%1\" não pode ser alterado").arg(project.paperName));
        return Error::givenUp();
    }
    int rotation = page.integer(PAGE::XROTATION), code = page.integer(PAGE::PAPERSIZE);
    if (TFrmAlterarFormato dialog(rotation, code, this); dialog.exec() != Accepted)
        return Error::givenUp();
    page.set(PAGE::ROTATION, code == project.paperSize ? rotation : rotation + code * 1000);
    return {};
}

Result<> TFrmPage::changeAdjustments()
{
    const QString modes = page.text(PAGE::SUMARY);
    int columns = modes.startsWith(u'1'), lines = modes.mid(1, 1) == u"1";
    if (TFrmconfigAjuste dialog(columns, lines, this); dialog.exec() != Accepted)
        return Error::givenUp();
    page.set(PAGE::SUMARY, QStringLiteral("%1%2").arg(columns).arg(lines));
    return {};
}

TFrmconfigAjuste::TFrmconfigAjuste(int &columns, int &lines, QWidget *owner) : Form("Configuração dos Ajustes", owner)
{
    radio("RadioGroup1", "Deslocamento de Colunas / Ajuste a esquerda",
          {"Deslocar a partir da segunda coluna (ajuste fixo)",
           "Deslocar a partir da segunda coluna (ajuste progressivo)"},
          columns);
    radio(
        "RadioGroup2", "Deslocamento de Linhas / Ajuste de Topo",
        {"Deslocar a partir da segunda linha (ajuste fixo)", "Deslocar a partir da segunda linha (ajuste progressivo)"},
        lines);
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}
