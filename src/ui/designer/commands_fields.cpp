#include "config/pagesetup.h"
#include "config/projectsetup.h"
#include "designer/commands.h"
#include "designer/formsedition.h"
#include "designer/layoutdialogs.h"
#include "designer/mainwindow.h"
#include "dialogs/imagelists.h"
#include "editor/contents.h"
#include "typing/datafileform.h"

namespace lvdesign {

static Result<> configurePages(TFrmMain &main, PageTab tab)
{
    if (main.settings.AutoSaveEnabled)
        (void)main.SaveIfModified(true); // whatever became of it
    bool isChanged = false;
    const QObject watch;
    for (const Dataset *rows : {&main.project.Page, &main.project.Fields})
        QObject::connect(rows, &Dataset::rowsChanged, &watch, [&isChanged] { isChanged = true; });
    TFrmPage(main.editor, tab, &main).exec();
    if (isChanged) // objects may have gone with their margins
        main.project.Journal.clear();
    main.editor.tell(PageChange::Journal);
    return {};
}

static Result<> withoutSelection(TFrmMain &main, PageTab tab)
{
    main.editor.clearSelection();
    return configurePages(main, tab);
}

Result<> changeFieldValue(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.selection().size() == 1 ? main.editor.reference() : nullptr;
    if (!object || !showsField(*object))
        return Error::givenUp();
    (void)main.project.Fields.locate("CODFIELD", {object->field}); // without one: any field
    return configurePages(main, PageTab::DataRecord);
}

static Result<> changeImageLists(TFrmMain &main)
{
    main.editor.clearSelection();
    TFrmImageList(main.project, main.settings, &main).exec();
    main.editor.tell(PageChange::Objects | PageChange::Project | PageChange::Journal);
    return {};
}

static Result<> changeDataFile(TFrmMain &main)
{
    TFrmDataFile(main.project, main.project.OpenProjectFile, &main).exec();
    return {};
}

CommandGroup fieldsCommands(TFrmMain &main)
{
    const auto open = [&main] { return main.project.isOpen(); };
    const auto formatted = [&main] { return main.project.isOpen() && main.editor.projectRecord().typeProject != 'T'; };
    return {.name = "Item5",
            .text = "&Projeto",
            .lines = {{.name = "Item5_1",
                       .text = "&Configurar Projeto",
                       .icon = "configure_project",
                       .button = "btnconfproj",
                       .enabled = open,
                       .run =
                           [&main] {
                               return main.edition == TFrmMain::Forms ? renameForm(main.editor, &main)
                                                                      : configureProject(main.editor, &main);
                           }},
                      {.name = "Item5_2",
                       .text = "Configurar &Paginas",
                       .key = Qt::Key_F9,
                       .icon = "tool_pagelayout",
                       .button = "btnPage",
                       .enabled = open,
                       .run = [&main] { return withoutSelection(main, PageTab::Configpage); }},
                      {.name = "Item5_3",
                       .text = "&Registros de Dados",
                       .key = Qt::Key_F10,
                       .icon = "view-form",
                       .button = "btndatarecord",
                       .enabled = open,
                       .run = [&main] { return withoutSelection(main, PageTab::DataRecord); }},
                      {.name = "Item5_4",
                       .text = "&Listas de Imagens",
                       .key = Qt::Key_F11,
                       .icon = "view-list-icons",
                       .button = "Btnimagelist",
                       .enabled = open,
                       .run = [&main] { return changeImageLists(main); }},
                      {.name = "Item5_5",
                       .text = "&Arquivo de Dados",
                       .key = Qt::Key_F12,
                       .icon = "document-import",
                       .enabled = open,
                       .run = [&main] { return changeDataFile(main); }},
                      {.name = "btnDados",
                       .icon = "document-import",
                       .button = "btnDados",
                       .hint = "Arquivo de Dados (F12)",
                       .enabled = formatted,
                       .run = [&main] { return changeDataFile(main); }}}};
}

} // namespace lvdesign
