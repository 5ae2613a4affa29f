#include "entry/entrywindow.h"

#include <QCloseEvent>
#include <QScrollArea>

TFrmEntry::TFrmEntry(ProjectSession &open, WindowHost &programHost, EntryHost *programFiles, QWidget *owner)
    : QMainWindow(owner), commands(new CommandTable(this)), session(open), host(programHost), files(programFiles),
      hostWindow(host.window())
{
    setObjectName(QStringLiteral("FrmEntry"));
    setWindowTitle(QStringLiteral("Entrada de Dados"));
    setWindowModality(Qt::WindowModal); // its owner's project must stay as it is shown
    resize(1100, 700);
    host.setWindow(this);

    fundo = new QScrollArea;
    fundo->setObjectName(QStringLiteral("fundo"));
    fundo->setBackgroundRole(QPalette::Dark);
    page = new PageCanvas;
    page->setObjectName(QStringLiteral("v_imagem"));
    fundo->setWidget(page);
    setCentralWidget(fundo);
}

TFrmEntry::~TFrmEntry() = default;

bool TFrmEntry::OpenDataFile()
{
    CurrentPage = 0;
    modified = files && files->DataModified;
    document = std::make_unique<TypedDocument>(session.content(), session.workFolder(), host);
    page->setPage({}, {});
    const auto opened = document->open(files ? files->DataFile : DataFile);
    if (!opened || document->pageCount() == 0) {
        document.reset();
        return false;
    }
    setWindowTitle(QStringLiteral("Projeto: ") + document->layout().project.description);
    CurrentPage = document->firstPage(host.run.CurrentPageCode) + 1;
    const PageGeometry &size = document->pageLayout(CurrentPage - 1).page.x;
    page->setPage({size.width, size.height}, [this](Canvas &canvas) {
        PageView view;
        view.dpiX = view.dpiY = canvas.dpiX();
        (void)document->DrawPage(CurrentPage - 1, view, canvas);
    });
    return true;
}

void TFrmEntry::closeEvent(QCloseEvent *event)
{
    event->accept();
    host.setWindow(hostWindow);
    emit closed();
}
