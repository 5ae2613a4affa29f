#include "designer/commands.h"
#include "designer/mainwindow.h"
#include "designer/objectdialogs.h"
#include "editor/guides.h"
#include "editor/moving.h"
#include "editor/selection.h"

#include <QMenu>
#include <QScrollArea>
#include <QScrollBar>

namespace lvdesign {

namespace {

// Presses that come close together are one move, so that undo takes back more than the last dot.
class KeyMoves : public QTimer
{
public:
    explicit KeyMoves(TFrmMain &main) : QTimer(&main), main(main)
    {
        setInterval(100);
        setSingleShot(true);
        callOnTimeout(this, [this] {
            const int times = std::exchange(KeyPresses, 0);
            Form::attempt(&this->main, [&] { return moveSelected(this->main.editor, KeyDirection * times); });
        });
    }
    Result<> press(QPoint direction)
    {
        KeyDirection = direction;
        ++KeyPresses;
        if (!isActive())
            start();
        return {};
    }

private:
    TFrmMain &main;
    QPoint KeyDirection;
    int KeyPresses = 0;
};

} // namespace

CommandGroup keyCommands(TFrmMain &main)
{
    const auto open = [&main] { return main.project.isOpen(); };
    const auto key = [&](const char *name, const char *text, const char *keys, Handler run) {
        return Command{.name = QString::fromLatin1(name),
                       .text = QString::fromLatin1(text),
                       .key = QKeySequence(QString::fromLatin1(keys)),
                       .enabled = open,
                       .run = std::move(run)};
    };
    const auto neighbour = [&main](bool above) -> Handler {
        return [&main, above]() -> Result<> { return selectNeighbour(main.editor, above), Result<>(); };
    };
    auto *moves = new KeyMoves(main);
    const auto byDots = [moves](int x, int y) -> Handler { return [=] { return moves->press({x, y}); }; };
    const auto bySteps = [moves, &main](int x, int y) -> Handler {
        return [=, &main] { return moves->press(QPoint(x, y) * gridStep(main.editor.projectRecord())); };
    };
    const auto size = [&main](int width, int height) -> Handler {
        return [=, &main] { return resizeSelected(main.editor, width, height); };
    };
    const auto scroll = [&main](int x, int y) -> Handler {
        return [=, &main]() -> Result<> {
            const QScrollArea &view = *main.view();
            main.scrollTo({view.horizontalScrollBar()->value() + x, view.verticalScrollBar()->value() + y});
            return {};
        };
    };
    constexpr int Page = 92, End = 1920;
    return {.name = "ESCAPE_MENU",
            .lines = {key("tup", "Up", "Up", neighbour(false)),
                      key("tdown", "Down", "Down", neighbour(true)),
                      key("tright", "Right", "Right", neighbour(true)),
                      key("tleft", "Left", "Left", neighbour(false)),
                      key("tctrlup", "Ctrl + Up", "Ctrl+Up", byDots(0, -1)),
                      key("TCtrlDown", "Ctrl + Down", "Ctrl+Down", byDots(0, 1)),
                      key("TCtrlRight", "Ctrl + Right", "Ctrl+Right", byDots(1, 0)),
                      key("TCtrlLeft", "Ctrl + Left", "Ctrl+Left", byDots(-1, 0)),
                      key("TShiftUp", "Shift + Up", "Shift+Up", size(0, -1)),
                      key("TShiftDown", "Shift + Down", "Shift+Down", size(0, 1)),
                      key("TShiftRight", "Shift + Right", "Shift+Right", size(1, 0)),
                      key("TShiftLeft", "Shift + Left", "Shift+Left", size(-1, 0)),
                      key("TCtrlShiftUp", "Ctrl+Shift+UP", "Ctrl+Shift+Up", bySteps(0, -1)),
                      key("TCtrlShiftDown", "Ctrl+Shift+Down", "Ctrl+Shift+Down", bySteps(0, 1)),
                      key("TCtrlShiftRight", "Ctrl+Shift+Right", "Ctrl+Shift+Right", bySteps(1, 0)),
                      key("TCtrlShiftLeft", "Ctrl+Shift+Left", "Ctrl+Shift+Left", bySteps(-1, 0)),
                      key("TPageUp", "PageUp", "PgUp", scroll(0, -Page)),
                      key("TPageDown", "PageDown", "PgDown", scroll(0, Page)),
                      key("TCtrlPageUp", "Ctrl+PageUp", "Ctrl+PgUp", scroll(-Page, 0)),
                      key("TCtrlPageDown", "Ctrl+PageDown", "Ctrl+PgDown", scroll(Page, 0)),
                      key("THome", "Home", "Home", scroll(-End, -End)),
                      key("TEnd", "End", "End", scroll(End, End)),
                      key("Tedits", "Edits", "",
                          [&main]() -> Result<> {
                              const ObjectRecord *object = main.editor.reference();
                              const QPoint at = object ? QPoint(object->left, object->top) : QPoint();
                              emit main.canvas()->customContextMenuRequested(
                                  main.canvas()->toWidget(QPointF(at)).toPoint());
                              return {};
                          }),
                      {.name = "CordaFonte1",
                       .text = "Cor da Fonte",
                       .key = QKeySequence("Ctrl+F1"),
                       .enabled = [&main] { return main.selected().font; },
                       .run = [&main] { return changeFontColor(main); }}},
            .keysHoldIn = main.canvas()};
}

} // namespace lvdesign
