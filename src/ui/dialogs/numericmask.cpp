#include "dialogs/masks.h"

#include "controls/textrule.h"

#include "platform/messages.h"
#include "store/columns.h"
#include "store/referencetables.h"

TFrmNumericEditMask::TFrmNumericEditMask(QString &EditMaskNumeric, const QString &valorcampo, QWidget *owner)
    : Form("Máscara de Impressão (Numeric)", owner), mask(EditMaskNumeric), value(valorcampo)
{
    attempt([this]() -> Result<> {
        auto table = referenceTable("PrefEditMask");
        if (!table)
            return table.error();
        masks.setTable(*table);
        if (auto sorted = masks.setOrder("DESCRIPTION"); !sorted)
            return sorted;
        return masks.setFilter([](const Row &row) { return row.text(EDITMASKS::TYPEFIELD) == u"N"; });
    });
    auto *typed = text("EditMaskNumeric", "Edit&Mask", mask);
    typed->setValidator(new QuotelessRule(typed));
    text("valorcampo", "Valor do Campo:", value)->setReadOnly(true);
    text("Resultado", "Resultado:", result)->setReadOnly(true);
    note("Mascaras já Cadastradas:");
    RowsView *stored =
        grid("DBGrid1", {}, masks, {{EDITMASKS::DESCRIPTION, "Descrição"}, {EDITMASKS::EDITMASK, "Máscara"}});
    connect(stored, &QTableView::doubleClicked, this, [this] {
        mask = masks.text(EDITMASKS::EDITMASK);
        changed();
    });
    btnincmascara = action("btnincmascara", "&Incluir a Máscara", [this] { return include(); });
    btnexcmasc = action("btnexcmasc", "&Excluir a Máscara selecionada", [this] { return exclude(); });
    confirm("btnconfirma", "Con&firma", [this]() -> Result<> {
        if (!mask.isEmpty() && CountDigitPlaceholders(mask) == 0) // "999-9" is the same for everybody
            return Error{"A máscara precisa de um 0 para cada algarismo"};
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejamascaranumeric");
    help("btnajuda", "&Ajuda");
}

void TFrmNumericEditMask::refresh()
{
    result = FormatNumericMask(mask, value);
    btnincmascara->setEnabled(!mask.isEmpty());
    btnexcmasc->setEnabled(!masks.isEmpty() && masks.text(EDITMASKS::CUSTOM) == u"S"); // those that came along stay
}

namespace {

class TFrmincmasc : public Form
{
public:
    TFrmincmasc(QString &description, QWidget *owner) : Form("Inclusão de Máscara de Campo Numérico", owner)
    {
        text("Edit1", "&Descrição da Máscra:", description, 20);
        confirm("btnconfirma", "Con&firma", [&description]() -> Result<> {
            if (description.isEmpty())
                return Error{"Descrição da Máscara é obrigatória"};
            return {};
        });
        cancel("btncancela", "&Cancela");
    }
};

} // namespace

Result<> TFrmNumericEditMask::include()
{
    QString description;
    if (TFrmincmasc dialog(description, this); dialog.exec() != Accepted)
        return Error::givenUp();
    int code = 0;
    for (int place = 1; place <= masks.count(); ++place)
        code = qMax(code, masks.row(masks.bookmarkAt(place)).integer(EDITMASKS::CODSEQ));
    if (!masks.append())
        return Error::givenUp();
    masks.set(EDITMASKS::TYPEFIELD, "N");
    masks.set(EDITMASKS::CODSEQ, code + 1);
    masks.set(EDITMASKS::DESCRIPTION, description);
    masks.set(EDITMASKS::EDITMASK, mask);
    masks.set(EDITMASKS::CUSTOM, "S");
    auto posted = masks.post();
    if (!posted)
        masks.cancel();
    return posted;
}

Result<> TFrmNumericEditMask::exclude()
{
    const QString question =
        QStringLiteral("Confirma a exclusão da máscara %1?").arg(masks.text(EDITMASKS::DESCRIPTION));
    if (messages().confirm(this, question))
        masks.remove();
    return {};
}
