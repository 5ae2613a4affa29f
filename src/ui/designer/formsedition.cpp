#include "designer/formsedition.h"

#include "editor/forms.h"
#include "store/columns.h"

namespace lvdesign {

namespace {

// Without a text the command isn't there.
const struct
{
    const char *name, *text;
} changes[] = {{"item1_1", "&Novo Formulário"},
               {"Item1_2", "&Abrir Formulário"},
               {"Item1_3", "&Salvar Formulário"},
               {"item1_4", "Salvar Formulário &Como"},
               {"Item1_5", "&Fechar Formulário"},
               {"Item1_6", nullptr},
               {"Item1_8", nullptr},
               {"Item1_9", nullptr},
               {"item1_10", nullptr},
               {"item2_21", nullptr},
               {"Item2_22", nullptr},
               {"Item2_23", nullptr},
               {"Item2_15", nullptr},
               {"Item4_1", nullptr},
               {"item4_2", nullptr},
               {"item4_3", "&Preview"},
               {"item4_4", nullptr},
               {"Item5_1", "&Alterar Nome Interno do Formulário"},
               {"Item5_2", nullptr},
               {"Item5_3", nullptr},
               {"Item5_4", nullptr},
               {"Item5_5", nullptr},
               {"Item6_1", nullptr},
               {"Item6_4", nullptr},
               {"btnDados", nullptr},
               {"btnvarauto", nullptr}};

} // namespace

CommandGroup forForms(CommandGroup group)
{
    std::vector<Command> lines;
    for (Command &command : group.lines) {
        const auto change = std::find_if(std::begin(changes), std::end(changes), [&command](const auto &one) {
            return command.name == QLatin1String(one.name);
        });
        const bool isSeparator = command.name.isEmpty();
        if ((change != std::end(changes) && !change->text) ||
            (isSeparator && (lines.empty() || lines.back().name.isEmpty())))
            continue;
        if (change != std::end(changes))
            command.text = QString::fromUtf8(change->text);
        lines.push_back(std::move(command));
    }
    while (!lines.empty() && lines.back().name.isEmpty())
        lines.pop_back();
    group.lines = std::move(lines);
    if (group.name == QLatin1String("Item4")) // its one command has a button
        group.text.clear();
    return group;
}

TFrmNovoFormulario::TFrmNovoFormulario(QString &name, QWidget *owner)
    : Form("Alterar Nome interno do Formulário", owner)
{
    nameAndButtons(name, nullptr);
}

TFrmNovoFormulario::TFrmNovoFormulario(QString &name, int &type, QWidget *owner) : Form("Novo Formulário", owner)
{
    nameAndButtons(name, &type);
}

void TFrmNovoFormulario::nameAndButtons(QString &name, int *type)
{
    QLineEdit *description = identifier("description", "Nome &Interno do Formulário:", name, 20);
    if (type)
        radio("RadioGroup1", "Tipo de Formulário", {"&Vazio", "Ficha &de Compensação", "&Modelo BOLETO1"}, *type);
    confirm("BtnConfirma", "Con&firma", [&name, description]() -> Result<> {
        name = name.trimmed();
        if (!name.isEmpty())
            return {};
        description->setFocus();
        return Error{"Nome do Projeto é Obrigatório"};
    });
    cancel("BtnCancela", "&Cancela");
}

Result<> newForm(PageEditor &editor, QWidget *owner)
{
    QString name;
    int type = 0;
    if (TFrmNovoFormulario(name, type, owner).exec() != QDialog::Accepted)
        return Error::givenUp();
    return NewFormFromTemplate(editor, type + 1, name);
}

Result<> renameForm(PageEditor &editor, QWidget *owner)
{
    QString name = editor.projectRecord().description;
    if (TFrmNovoFormulario(name, owner).exec() != QDialog::Accepted)
        return Error::givenUp();
    editor.project.Project.set(PROJECT::DESCRIPTION, name);
    editor.project.Modified = true;
    return editor.project.Project.post();
}

} // namespace lvdesign
