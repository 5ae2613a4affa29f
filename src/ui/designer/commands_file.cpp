#include "designer/commands.h"
#include "designer/mainwindow.h"
#include "dialogs/designeroptions.h"
#include "printing/cataloguewindow.h"

namespace lvdesign {

static Result<> chooseFolder(TFrmMain &main)
{
    QString folder = main.settings.DefaultFolder;
    if (TFrmPastaDefault(folder, &main).exec() != QDialog::Accepted)
        return Error::givenUp();
    main.settings.DefaultFolder = folder;
    return main.settings.saveDefaultFolder();
}

static Result<> setAutoSave(TFrmMain &main)
{
    TFrmAutoSave(main.settings, &main).exec();
    main.startAutoSave();
    return {};
}

CommandGroup fileCommands(TFrmMain &main)
{
    const auto open = [&main] { return main.project.isOpen(); };
    const auto closed = [&main] { return !main.project.isOpen(); };
    const auto modified = [&main] { return main.project.isOpen() && main.project.Modified; };
    return {.name = "Item1",
            .text = "&Arquivo",
            .lines = {{.name = "item1_1",
                       .text = "&Novo Projeto",
                       .key = QKeySequence::New,
                       .icon = "document-new",
                       .button = "btnnew",
                       .enabled = closed,
                       .run = [&main] { return main.NewProject(); }},
                      {.name = "Item1_2",
                       .text = "&Abrir Projeto",
                       .icon = "document-open",
                       .button = "btnAbrir",
                       .enabled = closed,
                       .run = [&main] { return main.OpenProject(); }},
                      {.name = "Item1_3",
                       .text = "&Salvar Projeto",
                       .key = QKeySequence("Ctrl+S"),
                       .icon = "document-save",
                       .button = "btnSalvar",
                       .enabled = modified,
                       .run = [&main] { return main.SaveProject(); }},
                      {.name = "item1_4",
                       .text = "Salvar Projeto &Como",
                       .icon = "document-save-as",
                       .enabled = open,
                       .run = [&main] { return main.SaveProjectAs(); }},
                      {.name = "Item1_5",
                       .text = "&Fechar Projeto",
                       .icon = "document-close",
                       .enabled = open,
                       .run = [&main] { return main.CloseProject(); }},
                      {},
                      {.name = "Item1_8",
                       .text = "Importar &Mascara Kordex",
                       .enabled = open,
                       .run = [&main] { return main.importMaskFile(); }},
                      {.name = "Item1_6",
                       .text = "&Inserir Novos Drivers",
                       .icon = "printer",
                       .run = [&main]() -> Result<> {
                           TFrmDrivers(&main).exec();
                           return {};
                       }},
                      {},
                      {.name = "Item1_9",
                       .text = "&Pasta Default de Projetos",
                       .icon = "folder",
                       .enabled = closed,
                       .run = [&main] { return chooseFolder(main); }},
                      {.name = "item1_10",
                       .text = "Configuração de Salvamento A&utomático",
                       .run = [&main] { return setAutoSave(main); }},
                      {},
                      {.name = "Item1_7", .text = "Sai&r", .icon = "application-exit", .run = [&main]() -> Result<> {
                           return main.close(), Result<>();
                       }}}};
}

} // namespace lvdesign
