#include "designer/commands.h"
#include "designer/desfaz.h"
#include "designer/mainwindow.h"
#include "designer/selobjects.h"
#include "editor/copytext.h"
#include "platform/messages.h"
#include "printing/extractionforms.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>
#include <QMimeData>
#include <QScrollArea>

namespace lvdesign {

static FileQuestion objectFile(const TFrmMain &main)
{
    const QString &last = main.settings.ObjectFolder;
    return {.title = "Screen Objects (.sob)",
            .filter = "Screen Objects|*.sob",
            .folder = last.isEmpty() ? objectLibraryFolder() : last,
            .extension = "sob"};
}

static QString askObjectFile(TFrmMain &main, const FileQuestion &question)
{
    const QString file = messages().askFile(&main, question);
    if (!file.isEmpty())
        main.settings.ObjectFolder = QFileInfo(file).absolutePath();
    return file;
}

static Result<> saveAsObject(TFrmMain &main)
{
    FileQuestion question = objectFile(main);
    question.save = question.mayExist = true;
    const QString file = askObjectFile(main, question);
    return file.isEmpty() ? Result<>(Error::givenUp()) : saveObjectFile(main.editor, file, &main);
}

// What was copied at the foot of another page lies there, too.
static Result<> showPasted(TFrmMain &main, Result<> pasted)
{
    if (const ObjectRecord *object = main.editor.reference()) {
        const QRect box =
            main.canvas()->toWidget(QRectF(object->left, object->top, object->width, object->height)).toRect();
        if (!main.canvas()->visibleRegion().intersects(box))
            main.view()->ensureVisible(box.x(), box.y());
    }
    return pasted;
}

static Result<> pasteFromLibrary(TFrmMain &main)
{
    const QString file = askObjectFile(main, objectFile(main));
    if (file.isEmpty())
        return Error::givenUp();
    const auto pasted = pasteObjectFile(main.editor, file, &main);
    return showPasted(main, pasted ? Result<>() : pasted.error());
}

static Result<> savePicture(TFrmMain &main)
{
    if (const ObjectRecord *object = main.editor.reference())
        TFrmGeraImagePcl(main.project, *object, &main).exec();
    return {};
}

CommandGroup editCommands(TFrmMain &main)
{
    const auto open = [&main] { return main.project.isOpen(); };
    const auto selected = [&main] { return main.selected().selected; };
    const auto undo = [&main] {
        return main.project.isOpen() && !main.project.Journal.isEmpty(main.editor.page().code);
    };
    const auto paste = [&main] {
        const QMimeData *held = QGuiApplication::clipboard()->mimeData();
        return main.project.isOpen() && held && held->hasText();
    };
    const auto pasteObject = [&main] { return main.project.isOpen() && !main.selected().selected; };
    return {.name = "Item2",
            .text = "&Editar",
            .lines = {{.name = "Item2_1",
                       .text = "&Desfazer Limpar / Mover / Tamanho",
                       .key = QKeySequence("Ctrl+Z"),
                       .icon = "edit-undo",
                       .button = "btnundo",
                       .enabled = undo,
                       .run = [&main] { return lvdesign::undo(main.editor, &main); }},
                      {},
                      {.name = "Item2_2",
                       .text = "Recor&tar",
                       .key = QKeySequence("Ctrl+X"),
                       .icon = "edit-cut",
                       .popup = "im2",
                       .button = "btnrecortar",
                       .enabled = selected,
                       .run = [&main] { return cutObjects(main.editor); }},
                      {.name = "Item2_3",
                       .text = "&Copiar",
                       .key = QKeySequence("Ctrl+C"),
                       .icon = "edit-copy",
                       .popup = "im3",
                       .button = "btncopiar",
                       .hint = "Copiar p/ Clipboard",
                       .enabled = selected,
                       .run = [&main] { return copyObjects(main.editor); }},
                      {.name = "Item2_4",
                       .text = "C&olar",
                       .key = QKeySequence("Ctrl+V"),
                       .icon = "edit-paste",
                       .popup = "im4",
                       .button = "btncolar",
                       .enabled = paste,
                       .run = [&main] { return showPasted(main, pasteObjects(main.editor, &main)); }},
                      {.name = "Item2_5",
                       .text = "Li&mpar",
                       .key = QKeySequence("Del"),
                       .icon = "edit-delete",
                       .popup = "im5",
                       .button = "btnlimpar",
                       .enabled = selected,
                       .run = [&main] { return main.editor.remove(QList(main.editor.selection())); }},
                      {.name = "Item2_6",
                       .text = "&Selecionar Tudo",
                       .key = QKeySequence("Ctrl+T"),
                       .icon = "edit-select-all",
                       .popup = "im6",
                       .enabled = open,
                       .run = [&main]() -> Result<> { return TFrmSelObjects(main.editor, &main).exec(), Result<>(); }},
                      {},
                      {.name = "item2_21",
                       .text = "Salvar como O&bjeto",
                       .key = QKeySequence("Ctrl+O"),
                       .popup = "im21",
                       .enabled = selected,
                       .run = [&main] { return saveAsObject(main); }},
                      {.name = "Item2_22",
                       .text = "Colar Ob&jeto",
                       .key = QKeySequence("Ctrl+B"),
                       .popup = "im22",
                       .enabled = pasteObject,
                       .run = [&main] { return pasteFromLibrary(main); }},
                      {.name = "Item2_23",
                       .text = "Salvar Imagem no Formato &PCL",
                       .popup = "im23",
                       .enabled = [&main] { return main.selected().imageStyle; },
                       .run = [&main] { return savePicture(main); }}}};
}

} // namespace lvdesign
