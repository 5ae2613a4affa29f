#include "lvfiller/mainwindow.h"

#include "controls/savename.h"
#include "editor/recentprojects.h"
#include "lvfiller/datasource.h"
#include "output/deliveries.h"
#include "output/sendsettings.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "preview/sendforms.h"
#include "store/columns.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace lvfiller {

namespace {

const QString Recent = "Filler", Title = "Arquivo de Projeto (.lvf)", Filter = "*.lvf|*.lvf";

// Stands there while the window was left in its normal size.
QString normalMarker()
{
    return inProgramFolder("TABLES/lvfnormal.inc");
}

QString usualFolder()
{
    if (const QString last = recentProjects(Recent).value(0); !last.isEmpty())
        return QFileInfo(last).path();
    return projectsFolder();
}

} // namespace

TFrmMain::TFrmMain() : project(*this), files(project, dataServer()) {}

TFrmMain::~TFrmMain() = default;

Result<> TFrmMain::OpenFromCommandLine(const Arguments &arguments)
{
    EntryMode = arguments.EntryMode;
    if (arguments.ProjectFile.isEmpty())
        return {};
    const QString file = absoluteName(arguments.ProjectFile);
    if (!QFileInfo(file).isFile())
        return Error{QStringLiteral("Arquivo de Projeto %1 não foi localizado").arg(file)};
    if (!sameText(QFileInfo(file).suffix(), u"lvf"))
        return Error{QStringLiteral("Arquivo de Projeto %1 inválido").arg(file)};
    const auto goesOn = files.OpenProject(file);
    if (!goesOn)
        return goesOn.error();
    if (!*goesOn && !arguments.DataFile.isEmpty())
        if (auto taken = files.useFile(absoluteName(arguments.DataFile)); !taken) {
            files.CloseProject();
            return taken;
        }
    opened();
    return {};
}

void TFrmMain::Preview()
{
    FrmEntry = std::make_unique<TFrmEntry>(project, *this, this);
    QObject::connect(FrmEntry.get(), &TFrmEntry::closed, FrmEntry.get(), [this] {
        if (FrmEntry->isMaximized())
            QFile::remove(normalMarker());
        else
            (void)replaceFile(normalMarker(), QByteArray());
    });
    if (QFileInfo::exists(normalMarker()))
        FrmEntry->show();
    else
        FrmEntry->showMaximized();
    if (files.isOpen())
        FrmEntry->OpenDataFile();
}

// Below the row under the project's cursor the entry window finds its first page.
void TFrmMain::opened()
{
    DataFile = files.DataFile();
    readOnly = EntryMode == Arguments::AsArchived && QFileInfo::exists(storedPath(project.workFolder(), "readonly.ic"));
    if (EntryMode == Arguments::Changed)
        files.setDataModified(true);
    project.Page.first();
    run.ProjectFile = files.ProjectArchive;
    run.CurrentPageCode = project.Page.integer(PAGE::CODPAGE);
    noteRecentProject(files.ProjectArchive, Recent);
}

Result<> TFrmMain::OpenProject(const QString &fileName)
{
    QString file = fileName;
    if (file.isEmpty())
        file = messages().askFile(window(), {.title = Title, .filter = Filter, .folder = usualFolder()});
    if (file.isEmpty())
        return Error::givenUp();
    const auto goesOn = files.OpenProject(file);
    if (!goesOn)
        return goesOn.error();
    if (!*goesOn)
        if (auto chosen = chooseData(); !chosen) {
            CloseProject();
            return chosen;
        }
    opened();
    return {};
}

Result<> TFrmMain::chooseData()
{
    auto source = DataSource::Archive;
    if (TFrmtipodatafile(source, window()).exec() != QDialog::Accepted)
        return Error::givenUp();
    if (source == DataSource::Archive)
        return {};
    if (source == DataSource::File) {
        const QString file = messages().askFile(window(), {.title = "Arquivo de Dados",
                                                           .filter = "Arquivos de Dados|*.txt;*.ret",
                                                           .folder = QFileInfo(files.ProjectArchive).path()});
        return file.isEmpty() ? Result<>(Error::givenUp()) : files.useFile(file);
    }
    if (lastServer.transfer.host.isEmpty()) {
        lastServer = readFtpSettings();
        lastServer.transfer.binary = false;
    }
    if (TFrmFtpset(ExportFormat::None, lastServer, window()).exec() != QDialog::Accepted)
        return Error::givenUp();
    return files.useServer(lastServer);
}

DataServer TFrmMain::dataServer()
{
    return {.transfer = [this](const FtpCommand &command) { return transfer(command); },
            .askPassword =
                [this](FtpCommand &command) {
                    return TFrmFtpset(ExportFormat::None, command, window()).exec() == QDialog::Accepted;
                }};
}

Result<> TFrmMain::transfer(const FtpCommand &command)
{
    const bool isUpload = command.transfer.upload;
    showProgress({.caption = isUpload ? QStringLiteral("Envio de Arquivo Texto via FTP")
                                      : QStringLiteral("Carga de Arquivo de Dados Via FTP"),
                  .title = command.transfer.host,
                  .cancellable = true});
    auto done = isUpload ? UploadDataFileByFtp(*this, command) : FetchFileByFtp(*this, command);
    hideProgress();
    return done;
}

Result<> TFrmMain::SaveProject()
{
    const auto saved = files.SaveProject();
    if (!saved && !saved.error().silent)
        return Error{QStringLiteral("Erro na Gravação das alterações\n%1").arg(saved.error().text)};
    return saved;
}

Result<> TFrmMain::SaveProjectAs()
{
    const QFileInfo now(files.ProjectArchive);
    const QString file = askSaveName(window(), {.title = Title,
                                                .filter = Filter,
                                                .folder = now.path(),
                                                .name = now.fileName(),
                                                .extension = "lvf",
                                                .save = true});
    if (file.isEmpty())
        return Error::givenUp();
    if (const auto saved = files.SaveProject(file); !saved)
        return saved.error().silent
                   ? saved
                   : Error{QStringLiteral("Erro na Gravação do arquivo %1\n%2").arg(file, saved.error().text)};
    run.ProjectFile = files.ProjectArchive;
    noteRecentProject(files.ProjectArchive, Recent);
    return {};
}

void TFrmMain::CloseProject()
{
    files.CloseProject();
    DataFile.clear();
    run = {}; // with what was chosen for printing
}

QStringList TFrmMain::recentProjects() const
{
    return ::recentProjects(Recent);
}

void TFrmMain::setDataModified(bool modified)
{
    files.setDataModified(modified);
}

} // namespace lvfiller
