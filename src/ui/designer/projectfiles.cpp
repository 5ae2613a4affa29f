#include "config/projectsetup.h"
#include "controls/autosave.h"
#include "controls/savename.h"
#include "designer/formsedition.h"
#include "designer/mainwindow.h"
#include "editor/forms.h"
#include "editor/recentprojects.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "store/unsaveddata.h"
#include "store/unsavedproject.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QMenu>

#include <algorithm>

namespace lvdesign {

namespace {

// Whoever supports other people's projects has this file, and opens what was compiled too.
bool isFullMode()
{
    return QFileInfo::exists(Settings::text("Design/FullMode", "c:\\mkwotpa"));
}

} // namespace

// What an edition keeps, and how it speaks of it.
struct Files
{
    const char *title, *filter, *extension, *recent;
    const char *missing, *invalid, *unnamed, *question;
};

const Files &TFrmMain::files() const
{
    static constexpr Files of[] = {
        {"Arquivo de Projeto (.lvd)", "*.lvd|*.lvd", ".lvd", "Design", "Arquivo de Projeto Inexistente",
         "Arquivo de Projeto Inválido", "O arquivo Untitled.lvd foi alterado.", "Deseja Salvar o Projeto?"},
        {"Arquivo de Formulário (.sob)", "Screen Objects|*.sob", ".sob", "Formakit", "Formulário Inexistente",
         "Formulário Inválido", "O Formulário ainda não foi salvo.", "Deseja Salvar o Formulário?"}};
    return of[edition];
}

void TFrmMain::startAutoSave()
{
    autoSave.stop();
    if (settings.AutoSaveEnabled)
        autoSave.start(settings.AutoSaveMinutes * 60000);
}

// A question in the middle of a drag would take its release, and under the magnifier no click reaches it.
bool TFrmMain::isMouseBusy() const
{
    return !lens.isNull() || page->hasGesture() || QApplication::mouseButtons() != Qt::NoButton;
}

// The next question comes after the same time again, however long this one is read.
void TFrmMain::saveAutomatically()
{
    if (!maySaveNow(settings.AutoSaveConfirm) || isMouseBusy()) {
        autoSave.start(SaveSoon);
        return;
    }
    autoSave.stop();
    Form::attempt(this, [this] { return SaveIfModified(true); });
    startAutoSave();
}

// Whatever the mouse or a dialog is at: what they have posted is whole.
void TFrmMain::keepUnsaved()
{
    const auto kept = project.keepUnsaved();
    const bool isBusy = !maySaveNow(true) || QApplication::activeModalWidget() || isMouseBusy();
    if (!kept && !isBusy && !std::exchange(toldOfLoss, true))
        messages().warn(this, QStringLiteral("Salve com frequência: se o programa for interrompido, as alterações que "
                                             "não foram salvas não poderão ser recuperadas.\n%1")
                                  .arg(kept.error().text));
}

Result<> TFrmMain::begin(const QString &fileName)
{
    const QList<UnsavedProject> all = UnsavedProject::left();
    const bool isItsOwn = QFileInfo::exists(fileName) && std::ranges::any_of(all, [&](const UnsavedProject &left) {
                              return sameFile(left.archive, fileName);
                          });
    for (const UnsavedProject &left : all)
        if (!isItsOwn && !project.isOpen()) // else others wait for another start
            Form::attempt(this, [&] { return takeUnsaved(left); });
    if (project.isOpen() && !fileName.isEmpty())
        messages().inform(this, QStringLiteral("O arquivo %1 não foi aberto.").arg(QDir::toNativeSeparators(fileName)));
    return project.isOpen() || fileName.isEmpty() ? Result<>() : OpenProject(fileName);
}

// The project is open then, if the user wants it.
Result<> TFrmMain::takeUnsaved(const UnsavedProject &left)
{
    if (!QFileInfo::exists(left.file)) // somebody goes on with it in another window
        return {};
    const bool isNew = left.archive.isEmpty();
    QString text = QStringLiteral("O programa foi encerrado em %1 com alterações que não foram salvas:\n%2")
                       .arg(left.kept.toString(QStringLiteral("dd/MM/yyyy 'às' HH:mm")),
                            isNew ? left.description + QStringLiteral(" (ainda sem arquivo)")
                                  : QDir::toNativeSeparators(left.archive));
    if (!left.seen.isEmpty() && fingerprintOf(left.archive) != left.seen) // forms have none
        text += QFileInfo::exists(left.archive) ? QStringLiteral("\nDepois disso o arquivo foi alterado.")
                                                : QStringLiteral("\nEsse arquivo não foi encontrado.");
    const Answer answer = messages().ask(
        this, {.text = text + QStringLiteral("\n\nDeseja continuar com elas? Com \"Não\" elas serão apagadas."),
               .answers = {Answer::Yes, Answer::No, Answer::Cancel},
               .safe = Answer::Cancel,
               .costsWork = true});
    if (answer == Answer::Cancel)
        return Error::givenUp();
    if (answer == Answer::No) {
        QFile::remove(left.file);
        return {};
    }
    if (auto done = project.OpenUnsaved(left); !done)
        return done;
    opened();
    return {};
}

void TFrmMain::fillRecentProjects(QMenu *menu)
{
    fillRecentFiles(menu, recentProjects(QLatin1String(files().recent)), !project.isOpen(),
                    [this](const QString &file) { Form::attempt(this, [&] { return OpenProject(file); }); });
}

void TFrmMain::opened()
{
    noteFile();
    const ProjectRecord &record = editor.projectRecord();
    settings.MeasureUnit = record.scale;
    settings.GridVisible = record.grid == 'S';
    showPage();
    page->setFocus(); // the keys for objects work at once
}

void TFrmMain::noteFile()
{
    const QString &file = project.OpenProjectFile;
    if (file.isEmpty())
        return;
    noteRecentProject(file, QLatin1String(files().recent));
    settings.LastFolder = QFileInfo(file).absolutePath();
}

Result<> TFrmMain::NewProject()
{
    if (edition == Forms) {
        if (auto made = newForm(editor, this); !made)
            return made;
        opened();
        return {};
    }
    ProjectRecord record;
    record.scale = settings.MeasureUnit;
    record.grid = settings.GridVisible ? 'S' : 'N';
    if (TFrmOpenProjectnew(record, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    if (auto created = project.CreateProjectTables(); !created)
        return created;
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
    const bool opensAll = edition == Projects && isFullMode();
    if (file.isEmpty())
        file = messages().askFile(
            this, {.title = QString::fromUtf8(files().title),
                   .filter = opensAll ? QStringLiteral("*.lvd|*.lvd|*.lvr|*.lvr|*.lvf|*.lvf|*.qdx|*.qdx")
                                      : QString::fromUtf8(files().filter),
                   .folder = settings.projectFolder(),
                   .extension = QLatin1String(files().extension + 1)});
    if (file.isEmpty())
        return Error::givenUp();
    if (!QFileInfo::exists(file))
        return Error{QStringLiteral("%1\n%2").arg(QString::fromUtf8(files().missing), file)};
    const ArchiveKind kind = opensAll ? archiveKindOf(file) : ArchiveKind::Design;
    if (kind == ArchiveKind::Design && !file.endsWith(QLatin1String(files().extension), Qt::CaseInsensitive))
        return Error{QStringLiteral("%1\n%2").arg(QString::fromUtf8(files().invalid), file)};
    if (auto closed = CloseProject(); !closed)
        return closed;
    WorkFolder::sweep(); // brings to light what other programs have left since this one began
    for (const UnsavedProject &left : UnsavedProject::left())
        if (sameFile(left.archive, file))
            if (auto asked = takeUnsaved(left); !asked || project.isOpen())
                return asked;
    if (edition == Forms) {
        if (auto pasted = openForm(editor, file, this); !pasted) {
            project.OpenProjectFile.clear();
            return pasted;
        }
        opened();
        return {};
    }
    if (const auto unpacked = project.UnpackProject(file, kind); !unpacked)
        return Error{QStringLiteral("Arquivo de Projeto Inconsistente\n%1").arg(unpacked.error().text)};
    if (const auto tables = project.OpenProjectTables(); !tables) {
        project.CloseWorkFolder();
        project.OpenProjectFile.clear();
        return Error{QStringLiteral("Inconsistências na abertura do Projeto\n%1").arg(tables.error().text)};
    }
    if (kind != ArchiveKind::Design) // saving asks for a name: the design beside it may hold more
        project.OpenProjectFile.clear();
    project.Modified = false;
    opened();
    return {};
}

Result<> TFrmMain::saveAs(QString fileName)
{
    if (const auto saved = edition == Forms ? SavePageAsForm(editor, fileName) : project.SaveProject(fileName); !saved)
        return saved.error().silent
                   ? saved
                   : Error{QStringLiteral("Erro na Gravação do arquivo %1\n%2").arg(fileName, saved.error().text)};
    project.OpenProjectFile = fileName;
    project.Modified = false;
    noteFile();
    showTitle();
    commands->update();
    return {};
}

Result<> TFrmMain::SaveProject()
{
    if (!project.isOpen())
        return Error::givenUp();
    return project.OpenProjectFile.isEmpty() ? SaveProjectAs() : saveAs(project.OpenProjectFile);
}

Result<> TFrmMain::SaveProjectAs()
{
    const QFileInfo now(project.OpenProjectFile);
    const bool isNew = project.OpenProjectFile.isEmpty();
    const QString folder = isNew ? settings.projectFolder() : now.absolutePath();
    if (isNew)
        QDir().mkpath(folder); // the usual one appears with the first project
    const QString proposed =
        edition == Forms ? editor.projectRecord().description + QLatin1String(".sob") : QStringLiteral("Untitled.lvd");
    const QString file = askSaveName(this, {.title = QString::fromUtf8(files().title),
                                            .filter = QString::fromUtf8(files().filter),
                                            .folder = folder,
                                            .name = isNew ? proposed : now.fileName(),
                                            .extension = QLatin1String(files().extension + 1),
                                            .save = true});
    if (file.isEmpty())
        return Error::givenUp();
    return saveAs(file);
}

Result<> TFrmMain::SaveIfModified(bool ask)
{
    if (edition == Forms || !project.isOpen() || !project.Modified || project.Saving ||
        QApplication::activeModalWidget() || !project.mayReplaceUnasked())
        return {};
    if (ask && settings.AutoSaveConfirm &&
        !messages().confirm(this, "Exitem alterações pendêntes no projeto ainda não salvas. Deseja "
                                  "salvar o projeto?"))
        return Error::givenUp();
    releaseTools();
    return SaveProject();
}

Result<> TFrmMain::importMaskFile()
{
    const QString name =
        messages().askFile(this, {.title = "Arquivo de Máscara do KORDEX",
                                  .filter = "*.*|*.*|*.txt|*.txt",
                                  .folder = maskFolder.isEmpty() ? settings.projectFolder() : maskFolder});
    if (name.isEmpty())
        return Error::givenUp();
    QFile mask(name);
    if (!QFileInfo(name).isFile())
        return Error{QStringLiteral("Arquivo %1 não foi localizado").arg(name)};
    if (!mask.open(QIODevice::ReadOnly))
        return Error{QStringLiteral("O arquivo %1 não pôde ser lido: %2").arg(name, mask.errorString())};
    maskFolder = QFileInfo(name).absolutePath();

    // Each time events are handled the page is drawn anew, which takes longer with every object.
    QElapsedTimer clock;
    qint64 pause = 0;
    const auto goOn = [&] {
        if (clock.isValid() && clock.elapsed() < pause)
            return true;
        clock.start();
        const QString what = "Importando Máscara ...";
        host.showProgress(
            {.caption = what, .title = what, .maximum = mask.size(), .position = mask.pos(), .cancellable = true});
        const bool isCancelled = host.cancelRequested();
        pause = std::clamp<qint64>(4 * clock.restart(), 100, 2000);
        return !isCancelled;
    };
    const auto imported = importMask(editor, MaskImporter, mask, goOn);
    host.hideProgress();
    return imported;
}

Result<> TFrmMain::CloseProject()
{
    if (!project.isOpen())
        return {};
    if (project.Modified) {
        const QString file = project.OpenProjectFile;
        const QString what = file.isEmpty() ? QString::fromUtf8(files().unnamed)
                                            : QStringLiteral("O arquivo %1 foi alterado.").arg(file);
        const Answer answer =
            messages().ask(this, {.text = what + QLatin1String("\n\n") + QString::fromUtf8(files().question),
                                  .answers = {Answer::Yes, Answer::No, Answer::Cancel},
                                  .safe = Answer::Cancel});
        if (answer == Answer::Cancel)
            return Error::givenUp();
        if (answer == Answer::Yes)
            if (auto saved = SaveProject(); !saved)
                return saved;
    }
    project.CloseWorkFolder();
    project.OpenProjectFile.clear();
    showPage();
    return {};
}

} // namespace lvdesign
