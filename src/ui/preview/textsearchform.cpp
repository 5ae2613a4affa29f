#include "preview/searchforms.h"

TFrmLocTelef1::TFrmLocTelef1(TextQuery &wanted, QWidget *owner)
    : Form("Localização", owner), query(wanted), last(wanted)
{
    auto *Edit1 = text("Edit1", "&Localizar:", query.text);
    Edit1->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    onLeave(Edit1, [this]() -> Result<> {
        // They part words, so none of them is found alone.
        static const QString separators = " !\"(),-./:;<>?[]_{|}";
        query.text = query.text.trimmed();
        if (query.text.size() == 1 && separators.contains(query.text))
            query.text.clear();
        return {};
    });
    check("CheckBox1", "Somente palavras &inteiras", query.wholeWords);
    check("CheckBox2", "&Diferenciar Maiúsculas e Minúsculas", query.matchCase);
    check("CheckBox3", "Somente Dados &Variáveis", query.variableOnly);
    search = confirm("Button1", "&Procurar Próxima", [this]() -> Result<> {
        return query.text.trimmed().isEmpty() ? Result<>(Error::givenUp()) : Result<>();
    });
    cancel("Button2", "&Cancelar");
    helpTopic("hkpmPreviewdeImpressao");
}

void TFrmLocTelef1::refresh()
{
    search->setText(NewSearch() ? QStringLiteral("&Procurar") : QStringLiteral("&Procurar Próxima"));
    search->setEnabled(!query.text.isEmpty());
}
