#include "designer/commands.h"
#include "designer/mainwindow.h"

namespace lvdesign {

CommandGroup insertCommands(TFrmMain &main)
{
    const auto tool = [&main](const char *button, const char *hint, const char *icon) {
        const QString name = QString::fromLatin1(button);
        return Command{.name = name,
                       .text = QString::fromUtf8(hint),
                       .icon = QString::fromLatin1(icon),
                       .button = name,
                       .enabled = [&main] { return main.project.isOpen(); },
                       .checked = [&main, name] { return main.tool() == name; },
                       .run = [&main, name]() -> Result<> {
                           if (name != QLatin1String("btnunselect"))
                               main.editor.clearSelection();
                           main.setTool(name);
                           return {};
                       }};
    };
    const auto picker = [&main](const char *button, FieldTool tool, const char *hint, const char *icon) {
        const QString name = QString::fromLatin1(button);
        return Command{.name = name,
                       .text = QString::fromUtf8(hint),
                       .icon = QString::fromLatin1(icon),
                       .button = name,
                       .enabled = [&main] { return main.project.isOpen(); },
                       .checked = [&main, name] { return main.isPicking(name); },
                       .run = [&main, tool, name]() -> Result<> {
                           main.editor.clearSelection();
                           main.openPicker(tool, name);
                           return {};
                       }};
    };
    return {.name = "insert",
            .lines = {tool("btnunselect", "Desfaz Seleção de Objeto para Inclusão", "tool-pointer"),
                      tool("btnlabel", "Incluir Label", "draw-text"), tool("btnbox", "Incluir Box", "draw-rectangle"),
                      tool("btnline", "Incluir Linha", "draw-line"), tool("btnimage", "Incluir Imagem", "insert-image"),
                      tool("btnzoom", "Zoom", "edit-find"),
                      picker("btnedit", FieldTool::Edit, "Incluir Edit", "insert-text"),
                      picker("btncheckbox", FieldTool::CheckBox, "Incluir CheckBox", "checkbox"),
                      picker("btngroupbox", FieldTool::GroupBox, "Incluir GroupBox", "view-list-details"),
                      picker("BtnMemo", FieldTool::Memo, "Incluir Memo / Graphic", "view-list-text"),
                      picker("btnvarimage", FieldTool::Image, "Incluir VarImage", "view-preview"),
                      picker("btngraphic", FieldTool::Graphic, "Incluir Graphic", "office-chart-bar"),
                      picker("btnbarcode", FieldTool::BarCode, "Incluir BarCode", "view-barcode"),
                      picker("btnvarauto", FieldTool::Computed, "Variáveis Automáticas", "insert-math-expression")}};
}

} // namespace lvdesign
