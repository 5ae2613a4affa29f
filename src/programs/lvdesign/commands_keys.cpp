#include "lvdesign/commands.h"
#include "lvdesign/mainwindow.h"

namespace lvdesign {

CommandGroup keyCommands(TFrmMain &main)
{
    const auto open = [&main] { return main.project.isOpen(); };
    const auto key = [&](const char *name, const char *text, const char *keys, Handler run = {}) {
        return Command{.name = QString::fromLatin1(name),
                       .text = QString::fromLatin1(text),
                       .key = QKeySequence(QString::fromLatin1(keys)),
                       .enabled = open,
                       .run = std::move(run)};
    };
    return {.name = "ESCAPE_MENU",
            .lines = {key("tup", "Up", "Up"),
                      key("tdown", "Down", "Down"),
                      key("tright", "Right", "Right"),
                      key("tleft", "Left", "Left"),
                      key("tctrlup", "Ctrl + Up", "Ctrl+Up"),
                      key("TCtrlDown", "Ctrl + Down", "Ctrl+Down"),
                      key("TCtrlRight", "Ctrl + Right", "Ctrl+Right"),
                      key("TCtrlLeft", "Ctrl + Left", "Ctrl+Left"),
                      key("TShiftUp", "Shift + Up", "Shift+Up"),
                      key("TShiftDown", "Shift + Down", "Shift+Down"),
                      key("TShiftRight", "Shift + Right", "Shift+Right"),
                      key("TShiftLeft", "Shift + Left", "Shift+Left"),
                      key("TCtrlShiftUp", "Ctrl+Shift+UP", "Ctrl+Shift+Up"),
                      key("TCtrlShiftDown", "Ctrl+Shift+Down", "Ctrl+Shift+Down"),
                      key("TCtrlShiftRight", "Ctrl+Shift+Right", "Ctrl+Shift+Right"),
                      key("TCtrlShiftLeft", "Ctrl+Shift+Left", "Ctrl+Shift+Left"),
                      key("TPageUp", "PageUp", "PgUp"),
                      key("TPageDown", "PageDown", "PgDown"),
                      key("TCtrlPageUp", "Ctrl+PageUp", "Ctrl+PgUp"),
                      key("TCtrlPageDown", "Ctrl+PageDown", "Ctrl+PgDown"),
                      key("THome", "Home", "Home"),
                      key("TEnd", "End", "End"),
                      key("Tedits", "Edits", "")},
            .keysHoldIn = main.canvas()};
}

} // namespace lvdesign
