#include "designer/commands.h"
#include "designer/mainwindow.h"
#include "platform/paths.h"
#include "preview/previewwindow.h"
#include "printing/extractionforms.h"
#include "typing/entrywindow.h"

#include <QFileInfo>

namespace lvdesign {

// The open project as it is now, filled with the sample values of its fields.
static Result<> withSampleData(TFrmMain &main, const std::function<void()> &show)
{
    if (main.settings.AutoSaveEnabled)
        if (auto saved = main.SaveIfModified(true); !saved)
            return saved;
    ProjectSession &project = main.project;
    if (auto written = project.WriteLayoutIndex(); !written) // for the data that a script converts
        return written;
    if (auto written = project.WriteSampleDataFile(project.workFolder()); !written)
        return written;
    RunParameters &run = main.host.run;
    const RunParameters before = run;
    run.RunMode = 0;
    run.KeepDataFile = true;
    run.ProjectFile = project.OpenProjectFile;
    run.CurrentPageCode = main.editor.page().code;
    run.DataFileFolder = QFileInfo(project.OpenProjectFile).path();
    run.DataFile = main.host.job.DataFileName = storedPath(project.workFolder(), "default.txt");
    show();
    (void)project.Page.locate("CODPAGE", {run.CurrentPageCode}); // a preview may have left another one
    run = before;
    return {};
}

static Result<> preview(TFrmMain &main)
{
    return withSampleData(main, [&main] {
        DocumentRun document(main.project);
        (void)showPreview(main.host, document, main.project);
    });
}

// What is typed ends with the window.
static Result<> tryEntry(TFrmMain &main)
{
    return withSampleData(main, [&main] { showTrialEntry(main.host, main.project, main.host.job.DataFileName); });
}

static Result<> extractMasks(TFrmMain &main)
{
    if (main.project.Modified)
        return Error{"Alterações pendentes no projeto - O projeto deverá ser salvo antes de prosseguir."};
    TFrmGeraKordex(main.project, &main).exec();
    return {};
}

CommandGroup toolsCommands(TFrmMain &main)
{
    const auto open = [&main] { return main.project.isOpen(); };
    return {
        .name = "Item4",
        .text = "E&xecutar",
        .lines = {{.name = "Item4_1",
                   .text = "&Preview de &Impressão",
                   .key = Qt::Key_F6,
                   .icon = "document-print-preview",
                   .button = "BtnExecutar",
                   .enabled = open,
                   .run = [&main] { return preview(main); }},
                  {.name = "item4_3",
                   .text = "Preview de &Edição",
                   .key = Qt::Key_F7,
                   .icon = "document-edit",
                   .button = "btnfiller",
                   .enabled = open,
                   .run = [&main] { return tryEntry(main); }},
                  {},
                  {.name = "item4_2",
                   .text = "&Compilar Projeto",
                   .icon = "run-build",
                   .enabled = open,
                   .run = [&main] { return main.SaveProject(); }},
                  {.name = "item4_4", .text = "Extração de &Máscaras no Formato PCL", .enabled = open, .run = [&main] {
                       return extractMasks(main);
                   }}}};
}

} // namespace lvdesign
