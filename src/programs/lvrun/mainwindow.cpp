#include "lvrun/mainwindow.h"

#include "editor/recentprojects.h"
#include "platform/paths.h"
#include "platform/stop.h"
#include "preview/previewwindow.h"
#include "preview/runtimeforms.h"
#include "window/about.h"
#include "window/help.h"
#include "window/look.h"

#include <QCloseEvent>
#include <QFileInfo>
#include <QLabel>
#include <QMenuBar>
#include <QToolBar>

namespace lvrun {

const QString Title = "Lumivarta RunTime", Recent = "Run";

bool RunHost::cancelRequested()
{
    return WindowHost::cancelRequested() || stopRequested();
}

TFrmMain::TFrmMain(WindowHost &programHost, const QStringList &always)
    : commands(new CommandTable(this)), host(programHost), arguments(always)
{
    setObjectName("FrmMain");
    beginWithin(*this, {1000, 700});
    const auto open = [this] { return isOpen(); };
    const auto none = [this] { return !isOpen(); };
    commands->add({.name = "Item1",
                   .text = "&Arquivo",
                   .lines = {{.name = "Item1_1",
                              .text = "&Abrir Projeto",
                              .key = QKeySequence("Ctrl+O"),
                              .icon = "document-open",
                              .button = "btnAbrir",
                              .enabled = none,
                              .run = [this] { return OpenProject(); }},
                             {.name = "Item1_2",
                              .text = "&Fechar Projeto",
                              .icon = "document-close",
                              .button = "btnfechar",
                              .hint = "Fechar Projeto",
                              .enabled = open,
                              .run = [this] { return CloseProject(); }},
                             {.name = "Item1_3",
                              .text = "&Preview",
                              .icon = "document-print-preview",
                              .button = "BtnExecutar",
                              .enabled = open,
                              .run = [this] { return Preview(); }},
                             {},
                             {.name = "Item1_5",
                              .text = "&Configurar Projeto",
                              .icon = "document-properties",
                              .enabled = none,
                              .run = [this] { return configureProject(); }},
                             {.name = "ConfigurarPreview1",
                              .text = "Configurar Pre&view",
                              .icon = "configure",
                              .run = [this]() -> Result<> { return TFrmConfigurarPreview(this).exec(), Result<>(); }},
                             {},
                             {.name = "Item1_4",
                              .text = "Sai&r",
                              .icon = "application-exit",
                              .button = "btnsair",
                              .run = [this]() -> Result<> { return close(), Result<>(); }}}});
    commands->add(
        {.name = "Item6",
         .text = "Aj&uda",
         .lines = {{.name = "Item6_1",
                    .text = "Aj&uda do Lumivarta",
                    .key = Qt::Key_F1,
                    .icon = "help-contents",
                    .run = []() -> Result<> { return showHelp({}), Result<>(); }},
                   {},
                   {.name = "Item6_2", .text = "&Sobre o Sistema", .icon = "help-about", .run = [this]() -> Result<> {
                        return TFrmsobre(Title, this).exec(), Result<>();
                    }}}});
    commands->fillMenuBar(menuBar());
    files = commands->menu("Item1");
    connect(files, &QMenu::aboutToShow, this, &TFrmMain::fillRecentProjects);
    auto *ToolBar = addToolBar("Projeto");
    ToolBar->setObjectName("ToolBar");
    ToolBar->setMovable(false);
    commands->fillToolBar(ToolBar, {"Item1"});

    hint = new QLabel("Use Arquivo, Abrir Projeto (Ctrl+O) para ver os documentos de um projeto.");
    hint->setAlignment(Qt::AlignCenter);
    setCentralWidget(hint);
    UpdateMenus();
}

void TFrmMain::UpdateMenus()
{
    setWindowTitle(isOpen() ? QStringLiteral("%1 <%2> <%3>").arg(Title, description, projectFile) : Title);
    hint->setVisible(!isOpen());
    commands->update();
}

void TFrmMain::fillRecentProjects()
{
    fillRecentFiles(files, recentProjects(Recent), !isOpen(),
                    [this](const QString &file) { Form::attempt(this, [&] { return OpenProject(file); }); });
}

QString TFrmMain::askProject(bool mayBeDocument)
{
    const QString last = recentProjects(Recent).value(0);
    const bool isViewer = mayBeDocument && isDocumentViewer();
    return messages().askFile(
        this, {.title = isViewer ? QStringLiteral("Documento (.qdx) ou Projeto (.lvr)")
                                 : QStringLiteral("Arquivo de Projeto (.lvr)"),
               .filter = isViewer ? QStringLiteral("Documentos e Projetos|*.qdx;*.lvr") : QStringLiteral("*.lvr|*.lvr"),
               .folder = last.isEmpty() ? projectsFolder() : QFileInfo(last).path()});
}

Result<> TFrmMain::OpenProject(QString fileName)
{
    if (fileName.isEmpty())
        fileName = askProject(true);
    if (fileName.isEmpty())
        return Error::givenUp();
    projectFile = fileName;
    description.clear();
    return Preview();
}

// How a compiled project is printed here is part of its archive.
Result<> TFrmMain::configureProject()
{
    const QString file = askProject();
    if (file.isEmpty())
        return Error::givenUp();
    if (archiveKindOf(file) != ArchiveKind::Run)
        return Error{"Arquivo de Projeto Inválido"};
    ProjectSession session(host);
    if (auto unpacked = session.UnpackProject(file, ArchiveKind::Run); !unpacked)
        return Error{QStringLiteral("Arquivo de Projeto Inconsistente: ") + unpacked.error().text};
    if (auto opened = session.OpenProjectTables(); !opened)
        return opened;

    const ProjectContent content = session.content();
    ProjectRecord project = content.project;
    std::vector<PageRecord> pages;
    for (const PageContent &page : content.pages)
        pages.push_back(page.page);
    if (TFrmConfigForm(project, pages, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    setRow(session.Project, project);
    if (auto posted = session.Project.post(); !posted)
        return posted;
    if (auto written = session.packWorkFolder(file, ArchiveKind::Run); !written)
        return Error{QStringLiteral("Não é possível regravar o arquivo ") + file + QStringLiteral("\n\n") +
                     written.error().text};
    messages().inform(this, "Alterações realizadas com sucesso");
    return {};
}

// The project is opened anew for each preview; it counts as open when that worked.
Result<> TFrmMain::Preview()
{
    bool opened = false;
    const RunWindows windows{
        .host = host,
        .preview = [&](DocumentRun &document, ProjectSession &session) { return showPreview(host, document, session); },
        .opened =
            [&](const ProjectSession &session) {
                opened = true;
                description = session.content().project.description;
                noteRecentProject(projectFile, Recent);
                UpdateMenus();
            }};
    (void)runWithWindows(QStringList{"PREVIEW", QLatin1String("-P") + projectFile} + arguments, windows);
    if (!opened)
        projectFile.clear();
    UpdateMenus();
    return {};
}

Result<> TFrmMain::CloseProject()
{
    projectFile.clear();
    UpdateMenus();
    return {};
}

void TFrmMain::closeEvent(QCloseEvent *event)
{
    event->accept();
    emit closed();
}

} // namespace lvrun
