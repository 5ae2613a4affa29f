#include "lvdesign/commands.h"
#include "lvdesign/mainwindow.h"
#include "store/columns.h"

namespace lvdesign {

static Result<> switchGrid(TFrmMain &main)
{
    const bool visible = !main.settings.GridVisible;
    Dataset &project = main.project.Project;
    project.set(PROJECT::GRID, visible ? QStringLiteral("S") : QStringLiteral("N"));
    if (auto posted = project.post(); !posted) {
        project.cancel();
        return posted;
    }
    main.settings.GridVisible = visible;
    main.project.Modified = true;
    return {};
}

CommandGroup viewCommands(TFrmMain &main)
{
    const auto open = [&main] { return main.project.isOpen(); };
    return {.name = "Item3",
            .text = "&Visualizar",
            .lines = {{.name = "Item3_1", .text = "&Escala de Objetos", .icon = "tool-measure", .enabled = open},
                      {.name = "Item3_2",
                       .text = "&Grid",
                       .icon = "view-grid",
                       .enabled = open,
                       .lines = {{.name = "Item3_2_1",
                                  .text = "&Grid",
                                  .enabled = open,
                                  .checked = [&main] { return main.settings.GridVisible; },
                                  .run = [&main] { return switchGrid(main); }},
                                 {.name = "Item3_2_2", .text = "&Configura Grid", .enabled = open}}},
                      {},
                      {.name = "Item3_3", .text = "&Preferências", .icon = "configure"}}};
}

} // namespace lvdesign
