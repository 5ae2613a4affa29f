#include "lvdesign/commands.h"
#include "lvdesign/mainwindow.h"

namespace lvdesign {

CommandGroup toolsCommands(TFrmMain &main)
{
    const auto open = [&main] { return main.project.isOpen(); };
    return {.name = "Item4",
            .text = "E&xecutar",
            .lines = {{.name = "Item4_1",
                       .text = "&Preview de &Impressão",
                       .key = Qt::Key_F6,
                       .icon = "document-print-preview",
                       .button = "BtnExecutar",
                       .enabled = open},
                      {.name = "item4_3",
                       .text = "Preview de &Edição",
                       .key = Qt::Key_F7,
                       .icon = "document-edit",
                       .button = "btnfiller",
                       .enabled = open},
                      {},
                      {.name = "item4_2",
                       .text = "&Compilar Projeto",
                       .icon = "run-build",
                       .enabled = open,
                       .run = [&main] { return main.SaveProject(); }},
                      {.name = "item4_4", .text = "Extração de &Máscaras no Formato PCL", .enabled = open}}};
}

} // namespace lvdesign
