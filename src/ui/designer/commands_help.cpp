#include "designer/commands.h"
#include "designer/mainwindow.h"
#include "window/about.h"
#include "window/help.h"

#include <QCoreApplication>

namespace lvdesign {

// By the kind of the selected objects, when they have one.
static QString topicOf(const std::vector<const ObjectRecord *> &selection)
{
    if (selection.empty())
        return {};
    const ObjectKind kind = selection[0]->type;
    const bool isOne =
        std::ranges::all_of(selection, [kind](const ObjectRecord *object) { return object->type == kind; });
    return QString::fromLatin1(isOne ? rowOf(kind).help : "hkpobjintroducao");
}

CommandGroup helpCommands(TFrmMain &main)
{
    return {
        .name = "Item6",
        .text = "Aj&uda",
        .lines = {{.name = "Item6_1",
                   .text = "Aj&uda do Lumivarta",
                   .key = Qt::Key_F1,
                   .icon = "help-contextual",
                   .run = [&main]() -> Result<> {
                       showHelp(topicOf(main.editor.selectedObjects()));
                       return {};
                   }},
                  {.name = "Item6_4",
                   .text = "&Conteúdo e Índice",
                   .icon = "help-contents",
                   .run = []() -> Result<> { return showHelp({}), Result<>(); }},
                  {},
                  {.name = "Item6_2", .text = "&Sobre o Sistema", .icon = "help-about", .run = [&main]() -> Result<> {
                       TFrmsobre(QCoreApplication::applicationName(), &main).exec();
                       return {};
                   }}}};
}

} // namespace lvdesign
