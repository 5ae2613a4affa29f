#include "designer/griddialog.h"

namespace lvdesign {

TFrmGrid::TFrmGrid(ProjectRecord &project, QWidget *owner) : Form("Espacejamento do Grid", owner)
{
    const QStringList distances{"&4 pixels", "&6 pixels", "&8 pixels", "&12 pixels", "16 &pixels"};
    const QList<int> spacings{4, 6, 8, 12, 16};
    radio("gridesp", "Espacejamento do Grid", distances, coded<int>(project.gridSpacing, spacings), 2);
    yesNo("grid", "Grid Visivel", project.grid);
    yesNo("gridauto", "Alinhamento Automatico na inclusão de novos Objetos",
          Value<bool>([&project] { return project.gridMode == 0; },
                      [&project](bool automatic) { project.gridMode = automatic ? 0 : 1; }));
    confirm("BtnConfirma", "Con&firma", [&project, spacings]() -> Result<> {
        if (!spacings.contains(project.gridSpacing)) // shown as the last one
            project.gridSpacing = spacings.last();
        return {};
    });
    cancel("BtnCancela", "&Cancela");
    helpTopic("janela");
    help("btnajuda", "&Ajuda");
}

} // namespace lvdesign
