#include "entrycommands.h"

#include "typing/entrywindow.h"
#include "window/about.h"
#include "window/help.h"

CommandGroup entryFileCommands(TFrmEntry &entry)
{
    const auto open = [&entry] { return entry.document != nullptr; };
    CommandGroup group{.name = "Item1", .text = "&Arquivo"};
    if (entry.files)
        group.lines = {{.name = "Item1_1",
                        .text = "&Abrir Projeto",
                        .key = QKeySequence("Ctrl+O"),
                        .icon = "document-open",
                        .button = "btnabrir",
                        .enabled = [open] { return !open(); }, // nothing typed is replaced
                        .run = [&entry] { return entry.open({}); }},
                       {.name = "Item1_2",
                        .text = "&Fechar Projeto",
                        .icon = "document-close",
                        .enabled = open,
                        .run = [&entry] { return entry.CloseProject(); }},
                       {.name = "Item1_5",
                        .text = "&Salvar",
                        .key = QKeySequence("Ctrl+S"),
                        .icon = "document-save",
                        .button = "btnsalvar",
                        .enabled = [&entry, open] { return open() && entry.files->DataModified(); },
                        .run = [&entry] { return entry.save(false); }},
                       {.name = "Item1_6",
                        .text = "Salvar &Como",
                        .icon = "document-save-as",
                        .enabled = open,
                        .run = [&entry] { return entry.save(true); }},
                       {}};
    group.lines.insert(group.lines.end(),
                       {{.name = "Item1_7",
                         .text = "&Impressão",
                         .key = Qt::Key_F4,
                         .icon = "document-print",
                         .button = "btnprint",
                         .enabled = open,
                         .run = [&entry] { return entry.print(); }},
                        {.name = "Item1_8",
                         .text = "&Exportação",
                         .key = Qt::Key_F5,
                         .icon = "document-export",
                         .button = "btnexporta",
                         .enabled = open,
                         .run = [&entry] { return entry.exportPages(); }},
                        {.name = "Item1_9",
                         .text = "E&nvio dos Dados por Email",
                         .key = Qt::Key_F6,
                         .icon = "mail-send",
                         .button = "btnemail",
                         .enabled = open,
                         .run = [&entry] { return entry.sendData(); }},
                        {},
                        {.name = "Item1_4", .text = "Sai&r", .icon = "application-exit", .run = [&entry]() -> Result<> {
                             entry.close();
                             return {};
                         }}});
    return group;
}

CommandGroup entryPageCommands(TFrmEntry &entry)
{
    const auto open = [&entry] { return entry.document != nullptr; };
    const auto hasPrior = [&entry, open] { return open() && entry.at.page > 0; };
    const auto hasNext = [&entry, open] { return open() && entry.at.page + 1 < entry.pageCount(); };
    const auto mayType = [&entry] { return entry.mayType(); };
    return {.name = "pages",
            .text = "&Página",
            .lines = {{.name = "btnfirstpage",
                       .text = "&Primeira Página",
                       .key = QKeySequence("Ctrl+PgUp"),
                       .icon = "go-first",
                       .button = "btnfirstpage",
                       .enabled = hasPrior,
                       .run = [&entry] { return entry.showPage(0); }},
                      {.name = "btnpriorpage",
                       .text = "Página &Anterior",
                       .key = Qt::Key_PageUp,
                       .icon = "go-previous",
                       .button = "btnpriorpage",
                       .enabled = hasPrior,
                       .run = [&entry] { return entry.showPage(entry.at.page - 1); }},
                      {.name = "btnlocpage",
                       .text = "&Localiza Pagina",
                       .key = QKeySequence("Ctrl+G"),
                       .button = "btnlocpage",
                       .enabled = open,
                       .run = [&entry] { return entry.choosePage(); }},
                      {.name = "btnnextpage",
                       .text = "P&róxima Página",
                       .key = Qt::Key_PageDown,
                       .icon = "go-next",
                       .button = "btnnextpage",
                       .enabled = hasNext,
                       .run = [&entry] { return entry.showPage(entry.at.page + 1); }},
                      {.name = "btnlastpage",
                       .text = "&Última Página",
                       .key = QKeySequence("Ctrl+PgDown"),
                       .icon = "go-last",
                       .button = "btnlastpage",
                       .enabled = hasNext,
                       .run = [&entry] { return entry.showPage(entry.pageCount() - 1); }},
                      {},
                      {.name = "btninsere",
                       .text = "&Inserir Página",
                       .key = QKeySequence("Ctrl+N"),
                       .icon = "list-add",
                       .button = "btninsere",
                       .enabled = mayType,
                       .run = [&entry] { return entry.insertPage(); }},
                      {.name = "btnexclui",
                       .text = "&Excluir Página",
                       .icon = "list-remove",
                       .button = "btnexclui",
                       .enabled = [&entry, mayType] { return mayType() && entry.pageCount() > 1; },
                       .run = [&entry] { return entry.deletePage(); }}}};
}

CommandGroup entryHelpCommands(TFrmEntry &entry)
{
    return {
        .name = "Item2",
        .text = "A&juda",
        .lines = {{.name = "Item2_1",
                   .text = "Aj&uda do Lumivarta",
                   .key = Qt::Key_F1,
                   .icon = "help-contextual",
                   .run = []() -> Result<> {
                       showHelp("entradadedados");
                       return {};
                   }},
                  {.name = "Item2_2", .text = "&Sobre o Sistema", .icon = "help-about", .run = [&entry]() -> Result<> {
                       TFrmsobre("Lumivarta Filler", &entry).exec();
                       return {};
                   }}}};
}
