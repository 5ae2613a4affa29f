#include "controls/dateedit.h"
#include "controls/numedit.h"
#include "preview/searchforms.h"

#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QScopeGuard>

namespace {

QStringList layoutNames(const ProjectLayout &project)
{
    QStringList names;
    for (const PageLayout &page : project.pages)
        names += page.page.description;
    return names;
}

void setItems(QComboBox *list, const QStringList &items)
{
    list->clear();
    list->addItems(items);
}

} // namespace

TFrmLocPage::TFrmLocPage(const DocumentRun &run, Host &programHost, QWidget *owner)
    : Form("Localiza Página", owner), document(run), host(programHost)
{
    helpTopic("hkpmPreviewdeImpressao");
    radio("vttipo", "Tipo de Localização", {"Localiza pelo &número da página", "Localiza por uma &expressão"},
          byCondition);
    beginGroup("Localização pelo número da página");
    SpinEdit1 = number("SpinEdit1", "&Informe o número da Página:", chosenPage, 1, qMax(1, document.pageCount()));
    endGroup();

    beginGroup("Localização por uma expressão");
    auto *vtpage = choice("vtpage", "&Página:", layoutNames(document.layout()), condition.layoutPage);
    beginLine("Campo:");
    vtcampo = choice("vtcampo", {}, {}, place);
    vtcampo->setPlaceholderText("Todos os Campos");
    auto *all = button("SpeedButton1", "&Todos os Campos", [this]() -> Result<> {
        place = -1;
        return {};
    });
    endLine();
    vtsinal = choice("vtsinal", "&Sinal:", {}, signPlace);
    beginPanel("textPanel");
    vtstring = capitals("vtstring", "&Valor:", condition.text);
    endPanel();
    beginPanel("numberPanel");
    vtnumero = decimal("vtnumero", "&Valor:", condition.number, 0);
    vtnumero->SetDigits(20); // codes are longer than exact numbers
    endPanel();
    beginPanel("datePanel");
    vtdate = new TDateEdit;
    field("vtdate", "&Valor:", vtdate);
    endPanel();
    btnexecuta = button("btnexecuta", "E&xecuta a Expressão", [this] { return search(); });
    vtresult = new QListWidget;
    vtresult->setUniformItemSizes(true);
    vtresult->setMinimumWidth(50 * fontMetrics().averageCharWidth()); // a number and the value, mostly capitals
    field("vtresult", "Páginas Se&lecionadas:", vtresult);
    lbtot = note("Total de Paginas Selecionadas:");
    endGroup();
    conditionControls = {vtpage, vtcampo, all, vtsinal, vtstring, vtnumero, vtdate, btnexecuta, vtresult};

    auto *btnconfirma = confirm("btnconfirma", "Con&firma", [this] { return check(); });
    connect(vtresult, &QListWidget::itemDoubleClicked, btnconfirma, &QPushButton::click);
    leave("btncancela", "&Cancela"); // what was looked for stays with what was found
}

const PageLayout &TFrmLocPage::layout() const
{
    return document.layout().pages[size_t(condition.layoutPage)];
}

const FieldLayout *TFrmLocPage::chosenField() const
{
    return place < 0 ? nullptr : &layout().fields[size_t(fields[place])];
}

void TFrmLocPage::refresh()
{
    if (shownLayout != condition.layoutPage) {
        shownLayout = condition.layoutPage;
        fields.clear();
        QStringList names;
        for (size_t i = 0; i < layout().fields.size(); ++i) {
            const FieldLayout &each = layout().fields[i];
            if (signsFor(&each).isEmpty())
                continue;
            fields += int(i);
            names += each.record.description.left(10) + (each.isKey ? QStringLiteral("(K)") : QString());
        }
        setItems(vtcampo, names);
        place = fields.isEmpty() ? -1 : 0;
        shownPlace = -2;
    }
    const FieldLayout *chosen = chosenField();
    const FieldType type = chosen ? chosen->type : FieldType::String;
    if (shownPlace != place) {
        shownPlace = place;
        QStringList signs;
        for (const PageCondition::Sign sign : signsFor(chosen))
            signs += signText(sign);
        setItems(vtsinal, signs);
        signPlace = 0;
        condition.text.clear();
        condition.number = 0;
        vtdate->SetDateText({});
        vtstring->setMaxLength(chosen && chosen->record.size > 0 ? chosen->record.size : 255);
        vtnumero->SetDecimals(type == FieldType::Float ? chosen->record.decimals : 0);
        showPanel(type == FieldType::Date                                  ? QStringLiteral("datePanel")
                  : type == FieldType::Numeric || type == FieldType::Float ? QStringLiteral("numberPanel")
                                                                           : QStringLiteral("textPanel"));
    }
    SpinEdit1->setEnabled(byCondition == 0);
    for (QWidget *control : conditionControls)
        control->setEnabled(byCondition == 1);
}

// Enter behind a value looks for it; on the pages that were found it confirms.
void TFrmLocPage::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isEnter && QList<QWidget *>{vtstring, vtnumero, vtdate}.contains(focusWidget()))
        btnexecuta->click();
    else
        Form::keyPressEvent(event);
}

Result<> TFrmLocPage::search()
{
    condition.field = place < 0 ? -1 : fields[place];
    condition.sign = signsFor(chosenField()).value(signPlace);
    vtdate->SetDateText(vtdate->NormalizeDateText(vtdate->text()));
    condition.date = QDate::fromString(vtdate->DateText(), "dd/MM/yyyy");
    int stoppedAt = 0; // by the reader, who has seen only a part then
    const auto progress = [&](int seen, int matches) {
        host.showProgress({.caption = "Pesquisando Páginas ...",
                           .title = QStringLiteral("Total de Paginas Selecionadas: %1").arg(matches),
                           .folder = QStringLiteral("Página em teste: %1").arg(seen),
                           .minimum = 1,
                           .maximum = document.pageCount(),
                           .position = seen,
                           .cancellable = true});
        stoppedAt = host.cancelRequested() ? seen : 0;
        return stoppedAt == 0;
    };
    const auto matches = findPages(document, condition, progress);
    host.hideProgress();
    found = matches ? matches->pages : QList<PageMatch>();
    vtresult->clear();
    QStringList lines;
    for (const PageMatch &match : found)
        lines += match.line();
    vtresult->addItems(lines);
    lbtot->setText(QStringLiteral("Total de Paginas Selecionadas: [ %1 ]").arg(found.size()) +
                   (stoppedAt ? QStringLiteral(" até a página %1").arg(stoppedAt) : QString()));
    if (!matches)
        return matches.error();
    if (matches->isCut)
        return Error{QStringLiteral("Excedido o número máximo de páginas localizadas (%1)").arg(PageMatches::Most)};
    if (found.isEmpty() && stoppedAt)
        return Error::givenUp();
    if (found.isEmpty())
        return Error{"Nenhuma Página foi selecionada"};
    vtresult->setCurrentRow(0);
    vtresult->setFocus();
    return {};
}

Result<> TFrmLocPage::check()
{
    if (byCondition == 1 && found.isEmpty())
        return Error{"Nenhuma Pagina Selecionada"};
    return {};
}

int TFrmLocPage::choosePage(int current)
{
    chosenPage = current;
    changed();
    if (byCondition == 0) {
        SpinEdit1->setFocus();
        SpinEdit1->selectAll();
    }
    if (exec() != Accepted)
        return 0;
    return byCondition == 0 ? chosenPage : found[qMax(0, vtresult->currentRow())].page + 1;
}
