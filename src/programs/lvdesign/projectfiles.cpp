/*
 * Creates, opens, saves and closes the project, and imports mask files into it. An open project
 * lives in a work folder, which UnpackProject fills and SaveProject of the project writes back to
 * a file. OpenProjectFile holds that file's name and is empty while the project has none, which
 * makes saving ask for one. Modified decides whether closing asks first. Opening goes through
 * CloseProject, so a cancelled question there stops it too.
 */
#include "config/projectsetup.h"
#include "editor/recentprojects.h"
#include "lvdesign/mainwindow.h"
#include "platform/paths.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QMenu>

#include <algorithm>

namespace lvdesign {

namespace {

constexpr char Filter[] = "Projetos do Lumivarta (*.lvd)|*.lvd", Extension[] = ".lvd";

// Tries the folder from the settings, then PROJETOS beside the program, then the program's own
// folder, which is not tested.
QString folderFor(const DesignerSettings &settings)
{
    if (QFileInfo(settings.DefaultFolder).isDir())
        return settings.DefaultFolder;
    const QString usual = inProgramFolder(QStringLiteral("PROJETOS"));
    return QFileInfo(usual).isDir() ? usual : programFolder();
}

} // namespace

void TFrmMain::startAutoSave()
{
    // Stopping first lets the same call apply changed settings or switch the timer off. Five
    // minutes become 300000 ms.
    autoSave.stop();
    if (settings.AutoSaveEnabled)
        autoSave.start(settings.AutoSaveMinutes * 60000);
}

void TFrmMain::fillRecentProjects(QMenu *menu)
{
    fillRecentFiles(menu, recentProjects(), !project.isOpen(),
                    [this](const QString &file) { Form::attempt(this, [&] { return OpenProject(file); }); });
}

// Last step of both NewProject and OpenProject; the tables must be open by now, since the project
// record is read from the editor.
void TFrmMain::opened()
{
    const ProjectRecord &record = editor.projectRecord();
    // The settings take over the project's unit and grid, which NewProject later offers as its
    // starting values.
    settings.MeasureUnit = record.scale;
    settings.GridVisible = record.grid == 'S';
    noteRecentProject(host.run.OpenProjectFile);
    scrollTo({});
    showPage();
}

Result<> TFrmMain::NewProject()
{
    ProjectRecord record;
    record.scale = settings.MeasureUnit;
    record.grid = settings.GridVisible ? 'S' : 'N';
    // The dialog fills in the record, which then supplies the first rows.
    if (TFrmOpenProjectnew(record, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    if (auto created = project.CreateProjectTables(); !created)
        return created;
    // The tables exist by now, so a failure has to close the work folder again.
    if (auto added = project.addFirstRows(record); !added) {
        project.CloseWorkFolder();
        return added;
    }
    opened();
    return {};
}

Result<> TFrmMain::OpenProject(const QString &fileName)
{
    QString file = fileName;
    // An empty name means that the user is to be asked for the file.
    if (file.isEmpty())
        file = messages().askFile(this, {.title = QStringLiteral("Arquivo de Projeto (.lvd)"),
                                         .filter = QLatin1String(Filter),
                                         .folder = folderFor(settings),
                                         .extension = QStringLiteral("lvd")});
    if (file.isEmpty())
        return Error::givenUp();
    // The name is checked before CloseProject, so a wrong one does not cost the user the project
    // already open.
    if (!QFileInfo::exists(file))
        return Error{QStringLiteral("Arquivo de Projeto Inexistente\n%1").arg(file)};
    if (!file.endsWith(QLatin1String(Extension), Qt::CaseInsensitive))
        return Error{QStringLiteral("Arquivo de Projeto Inválido\n%1").arg(file)};
    if (auto closed = CloseProject(); !closed)
        return closed;
    if (const auto unpacked = project.UnpackProject(file); !unpacked)
        return Error{QStringLiteral("Arquivo de Projeto Inconsistente\n%1").arg(unpacked.error().text)};
    // By now the old project is closed. Clearing the name as well keeps a later save from aiming
    // at a file whose tables did not open.
    if (const auto tables = project.OpenProjectTables(); !tables) {
        project.CloseWorkFolder();
        host.run.OpenProjectFile.clear();
        return Error{QStringLiteral("Inconsistências na abertura do Projeto\n%1").arg(tables.error().text)};
    }
    project.Modified = false;
    opened();
    return {};
}

// Takes the name by value, as SaveProject passes OpenProjectFile, which is assigned below.
Result<> TFrmMain::saveAs(QString fileName)
{
    // Name and Modified change only after a successful save, so after a failure the project still
    // counts as unsaved under its former name.
    if (const auto saved = project.SaveProject(fileName); !saved)
        return Error{QStringLiteral("Erro na Gravação do arquivo %1\n%2").arg(fileName, saved.error().text)};
    host.run.OpenProjectFile = fileName;
    project.Modified = false;
    noteRecentProject(fileName);
    showTitle();
    commands->update();
    return {};
}

Result<> TFrmMain::SaveProject()
{
    if (!project.isOpen())
        return Error::givenUp();
    return host.run.OpenProjectFile.isEmpty() ? SaveProjectAs() : saveAs(host.run.OpenProjectFile);
}

Result<> TFrmMain::SaveProjectAs()
{
    const QFileInfo now(host.run.OpenProjectFile);
    const bool isNew = host.run.OpenProjectFile.isEmpty();
    QString file = messages().askFile(this, {.title = QStringLiteral("Arquivo de Projeto (.lvd)"),
                                             .filter = QLatin1String(Filter),
                                             .folder = isNew ? folderFor(settings) : now.absolutePath(),
                                             .name = isNew ? QStringLiteral("Untitled.lvd") : now.fileName(),
                                             .extension = QStringLiteral("lvd"),
                                             .save = true});
    if (file.isEmpty())
        return Error::givenUp();
    // "plano" becomes "plano.lvd" and "plano.txt" becomes "plano.txt.lvd", while "PLANO.LVD"
    // stays.
    if (!file.endsWith(QLatin1String(Extension), Qt::CaseInsensitive))
        file += QLatin1String(Extension);
    return saveAs(file);
}

Result<> TFrmMain::SaveIfModified(bool ask)
{
    // Having nothing to save counts as success. So does an open dialog or a save under way, even
    // though changes may then remain unsaved.
    if (!project.isOpen() || !project.Modified || project.Saving || QApplication::activeModalWidget())
        return {};
    // The question needs both the caller's wish and the setting; otherwise the project is saved
    // without asking. After a refusal Modified stays set.
    if (ask && settings.AutoSaveConfirm &&
        !messages().confirm(this, QStringLiteral("Exitem alterações pendêntes no projeto ainda não salvas. Deseja "
                                                 "salvar o projeto?")))
        return Error::givenUp();
    releaseTools();
    return SaveProject();
}

Result<> TFrmMain::importMaskFile()
{
    const QString name = messages().askFile(this, {.title = QStringLiteral("Arquivo de Máscara do KORDEX"),
                                                   .filter = QStringLiteral("*.*|*.*|*.txt|*.txt"),
                                                   .folder = maskFolder.isEmpty() ? folderFor(settings) : maskFolder});
    if (name.isEmpty())
        return Error::givenUp();
    QFile mask(name);
    if (!QFileInfo(name).isFile())
        return Error{QStringLiteral("Arquivo %1 não foi localizado").arg(name)};
    if (!mask.open(QIODevice::ReadOnly))
        return Error{QStringLiteral("O arquivo %1 não pôde ser lido: %2").arg(name, mask.errorString())};
    // Remembered only once the file could be opened, and offered the next time.
    maskFolder = QFileInfo(name).absolutePath();

    // Each time events are handled the page is drawn anew, which takes longer with every object.
    QElapsedTimer clock;
    qint64 pause = 0;
    const auto goOn = [&] {
        // Between two updates the import simply goes on, so a cancel is noticed only at the next
        // update. The clock is not yet valid at the first call, which therefore reports at once.
        if (clock.isValid() && clock.elapsed() < pause)
            return true;
        clock.start();
        const QString what = QStringLiteral("Importando Máscara ...");
        host.showProgress(
            {.caption = what, .title = what, .maximum = mask.size(), .position = mask.pos(), .cancellable = true});
        const bool isCancelled = host.cancelRequested();
        // Waits four times as long as the update took, within limits: 50 ms give 200, 10 ms are
        // raised to 100 and 800 ms are cut to 2000. restart() also makes the wait count from the
        // end of the update.
        pause = std::clamp<qint64>(4 * clock.restart(), 100, 2000);
        return !isCancelled;
    };
    const auto imported = importMask(editor, MaskImporter, mask, goOn);
    // Comes before the return, so the progress display goes away after a failed or cancelled
    // import too.
    host.hideProgress();
    return imported;
}

Result<> TFrmMain::CloseProject()
{
    if (!project.isOpen())
        return {};
    // Cancel or a failed save returns here with the project still open; No goes on and drops the
    // changes.
    if (project.Modified) {
        const QString file = host.run.OpenProjectFile;
        const Answer answer =
            messages().ask(this, {.text = QStringLiteral("O arquivo %1 foi alterado.\n\nDeseja Salvar o Projeto?")
                                              .arg(file.isEmpty() ? QStringLiteral("Untitled.lvd") : file),
                                  .answers = {Answer::Yes, Answer::No, Answer::Cancel},
                                  .safe = Answer::Cancel});
        if (answer == Answer::Cancel)
            return Error::givenUp();
        if (answer == Answer::Yes)
            if (auto saved = SaveProject(); !saved)
                return saved;
    }
    project.CloseWorkFolder();
    // Without this the next new project would be saved over the file just closed.
    host.run.OpenProjectFile.clear();
    showPage();
    return {};
}

} // namespace lvdesign
