#include "designer/griddialog.h"

namespace lvdesign {

TFrmGrid::TFrmGrid(ProjectRecord &project, QWidget *owner) : Form(QStringLiteral("Espacejamento do Grid"), owner)
{
    const QStringList distances{QStringLiteral("&4 pixels"), QStringLiteral("&6 pixels"), QStringLiteral("&8 pixels"),
                                QStringLiteral("&12 pixels"), QStringLiteral("16 &pixels")};
    const QList<int> spacings{4, 6, 8, 12, 16};
    radio(QStringLiteral("gridesp"), QStringLiteral("Espacejamento do Grid"), distances,
          coded<int>(project.gridSpacing, spacings), 2);
    yesNo(QStringLiteral("grid"), QStringLiteral("Grid Visivel"), project.grid);
    yesNo(QStringLiteral("gridauto"), QStringLiteral("Alinhamento Automatico na inclusão de novos Objetos"),
          Value<bool>([&project] { return project.gridMode == 0; },
                      [&project](bool automatic) { project.gridMode = automatic ? 0 : 1; }));
    confirm(QStringLiteral("BtnConfirma"), QStringLiteral("Con&firma"), [&project, spacings]() -> Result<> {
        if (!spacings.contains(project.gridSpacing)) // shown as the last one
            project.gridSpacing = spacings.last();
        return {};
    });
    cancel(QStringLiteral("BtnCancela"), QStringLiteral("&Cancela"));
    helpTopic(QStringLiteral("janela"));
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
}

} // namespace lvdesign
