#include "preview/searchforms.h"

TFrmLocTelef1::TFrmLocTelef1(TextQuery &wanted, QWidget *owner)
    : Form(QStringLiteral("Localização"), owner), query(wanted), last(wanted)
{
    auto *Edit1 = text(QStringLiteral("Edit1"), QStringLiteral("&Localizar:"), query.text);
    Edit1->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    onLeave(Edit1, [this]() -> Result<> {
        // They part words, so none of them is found alone.
        static const QString separators = QStringLiteral(" !\"(),-./:;<>?[]_{|}");
        query.text = query.text.trimmed();
        if (query.text.size() == 1 && separators.contains(query.text))
            query.text.clear();
        return {};
    });
    check(QStringLiteral("CheckBox1"), QStringLiteral("Somente palavras &inteiras"), query.wholeWords);
    check(QStringLiteral("CheckBox2"), QStringLiteral("&Diferenciar Maiúsculas e Minúsculas"), query.matchCase);
    check(QStringLiteral("CheckBox3"), QStringLiteral("Somente Dados &Variáveis"), query.variableOnly);
    search = confirm(QStringLiteral("Button1"), QStringLiteral("&Procurar Próxima"), [this]() -> Result<> {
        return query.text.trimmed().isEmpty() ? Result<>(Error::givenUp()) : Result<>();
    });
    cancel(QStringLiteral("Button2"), QStringLiteral("&Cancelar"));
}

void TFrmLocTelef1::refresh()
{
    search->setText(NewSearch() ? QStringLiteral("&Procurar") : QStringLiteral("&Procurar Próxima"));
    search->setEnabled(!query.text.isEmpty());
}
