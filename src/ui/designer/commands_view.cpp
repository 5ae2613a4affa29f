#include "designer/commands.h"
#include "designer/griddialog.h"
#include "designer/mainwindow.h"
#include "designer/objectdialogs.h"
#include "dialogs/designeroptions.h"
#include "store/columns.h"

namespace lvdesign {

static Result<> setProject(TFrmMain &main, std::initializer_list<std::pair<Column, QVariant>> values)
{
    Dataset &project = main.project.Project;
    for (const auto &[column, value] : values)
        project.set(column, value);
    if (auto posted = project.post(); !posted) {
        project.cancel();
        return posted;
    }
    main.project.Modified = true;
    return {};
}

static Result<> switchGrid(TFrmMain &main)
{
    const bool visible = !main.settings.GridVisible;
    if (auto set = setProject(main, {{PROJECT::GRID, visible ? QStringLiteral("S") : QStringLiteral("N")}}); !set)
        return set;
    main.settings.GridVisible = visible;
    return {};
}

static Result<> setGrid(TFrmMain &main)
{
    ProjectRecord chosen = main.editor.projectRecord();
    if (TFrmGrid(chosen, &main).exec() != QDialog::Accepted)
        return Error::givenUp();
    if (auto set = setProject(main, {{PROJECT::GRID, QString(QLatin1Char(chosen.grid))},
                                     {PROJECT::GRIDESP, chosen.gridSpacing},
                                     {PROJECT::GRIDAUTO, chosen.gridMode}});
        !set)
        return set;
    main.settings.GridVisible = chosen.grid == 'S';
    return {};
}

static Result<> chooseUnit(TFrmMain &main)
{
    main.editor.clearSelection();
    int unit = main.settings.MeasureUnit, zoom = main.settings.MagnifierZoom;
    if (TFrmEscala(unit, zoom, &main).exec() != QDialog::Accepted)
        return Error::givenUp();
    if (auto set = setProject(main, {{PROJECT::ESCALA, unit}}); !set)
        return set;
    main.settings.MeasureUnit = unit;
    main.settings.MagnifierZoom = zoom;
    return {};
}

CommandGroup viewCommands(TFrmMain &main)
{
    const auto open = [&main] { return main.project.isOpen(); };
    return {.name = "Item3",
            .text = "&Visualizar",
            .lines = {{.name = "Item3_1",
                       .text = "&Escala de Objetos",
                       .icon = "tool-measure",
                       .enabled = open,
                       .run = [&main] { return chooseUnit(main); }},
                      {.name = "Item3_2",
                       .text = "&Grid",
                       .icon = "view-grid",
                       .enabled = open,
                       .lines = {{.name = "Item3_2_1",
                                  .text = "&Grid",
                                  .enabled = open,
                                  .checked = [&main] { return main.settings.GridVisible; },
                                  .run = [&main] { return switchGrid(main); }},
                                 {.name = "Item3_2_2",
                                  .text = "&Configura Grid",
                                  .enabled = open,
                                  .run = [&main] { return setGrid(main); }}}},
                      {},
                      {.name = "Item3_3", .text = "&Preferências", .icon = "configure", .run = [&main] {
                           return changePreferences(main);
                       }}}};
}

} // namespace lvdesign
