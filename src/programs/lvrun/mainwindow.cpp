#include "lvrun/mainwindow.h"

#include "editor/recentprojects.h"
#include "output/previewwindow.h"
#include "platform/stop.h"
#include "window/about.h"
#include "window/help.h"

#include <QCloseEvent>
#include <QFileInfo>
#include <QLabel>
#include <QMenuBar>
#include <QToolBar>

namespace lvrun {

const QString Title = QStringLiteral("Lumivarta RunTime"), Recent = QStringLiteral("Run");

bool RunHost::cancelRequested()
{
    return WindowHost::cancelRequested() || stopRequested();
}

TFrmMain::TFrmMain(WindowHost &programHost, const QStringList &always)
    : commands(new CommandTable(this)), host(programHost), arguments(always)
{
    setObjectName(QStringLiteral("FrmMain"));
    resize(1000, 700);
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
                             {.name = "Item1_5", .text = "Configurar Projeto"},
                             {.name = "ConfigurarPreview1", .text = "Configurar Preview"},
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
    files = commands->menu(QStringLiteral("Item1"));
    connect(files, &QMenu::aboutToShow, this, &TFrmMain::fillRecentProjects);
    auto *ToolBar = addToolBar(QStringLiteral("Projeto"));
    ToolBar->setObjectName(QStringLiteral("ToolBar"));
    ToolBar->setMovable(false);
    commands->fillToolBar(ToolBar, {QStringLiteral("Item1")});

    hint = new QLabel(QStringLiteral("Use Arquivo, Abrir Projeto (Ctrl+O) para ver os documentos de um projeto."));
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
    for (QAction *old : files->actions())
        if (old->objectName().startsWith(QLatin1String("recent_")))
            delete old;
    int number = 0;
    for (const QString &file : recentProjects(Recent)) {
        if (number == 0)
            files->addSeparator()->setObjectName(QStringLiteral("recent_"));
        QAction *entry = files->addAction(QString(file).replace(u'&', QLatin1String("&&")), this,
                                          [this, file] { Form::attempt(this, [&] { return OpenProject(file); }); });
        entry->setObjectName(QStringLiteral("recent_%1").arg(number++));
        entry->setEnabled(!isOpen());
    }
}

Result<> TFrmMain::OpenProject(QString fileName)
{
    if (fileName.isEmpty())
        fileName = messages().askFile(this, {.title = QStringLiteral("Abrir Projeto"),
                                             .filter = QStringLiteral("Projetos (*.lvr)|*.lvr"),
                                             .folder = QFileInfo(recentProjects(Recent).value(0)).path()});
    if (fileName.isEmpty())
        return Error::givenUp();
    projectFile = fileName;
    description.clear();
    return Preview();
}

// The project is opened anew for each preview; it counts as open when that worked.
Result<> TFrmMain::Preview()
{
    bool opened = false;
    const RunWindows windows{.host = host, .preview = [&](DocumentRun &document, ProjectSession &session) {
                                 opened = true;
                                 description = session.content().project.description;
                                 noteRecentProject(projectFile, Recent);
                                 UpdateMenus();
                                 return showPreview(host, document, session);
                             }};
    (void)runWithWindows(QStringList{QStringLiteral("PREVIEW"), QLatin1String("-P") + projectFile} + arguments,
                         windows);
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
