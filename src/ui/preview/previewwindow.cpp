#include "preview/previewwindow.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/rounding.h"
#include "platform/stop.h"
#include "platform/text.h"
#include "platform/trust.h"
#include "preview/searchforms.h"
#include "previewcommands.h"
#include "store/takendata.h"
#include "window/look.h"
#include "window/pageplace.h"

#include <QCloseEvent>
#include <QEventLoop>
#include <QFileInfo>
#include <QLabel>
#include <QMenuBar>
#include <QPainter>
#include <QScrollArea>
#include <QScrollBar>
#include <QToolBar>

namespace {

constexpr int ScreenDpi = 96, Shadow = 6;

const QString ZoomFile = "vlastzoom.ini";

int rememberedZoom()
{
    const auto text = readFile(fileNamed(ZoomFile));
    const int code = text ? intOr(fromAnsi(*text).section(u'\n', 0, 0), 100) : 100;
    return QList<int>{25, 50, 75, 100, 125, TFrmPreview::Fitted}.contains(code) ? code : 100;
}

} // namespace

TFrmPreview::TFrmPreview(DocumentRun &run, ProjectSession &open, WindowHost &programHost, QWidget *owner)
    : QMainWindow(owner), commands(new CommandTable(this)), document(run), session(open), host(programHost),
      hostWindow(host.window()), asked(host.run), ZoomCode(rememberedZoom()), ShownZoom(ZoomCode)
{
    setObjectName("FrmPreview");
    setWindowTitle("Preview");
    setWindowModality(Qt::WindowModal); // its owner's project must stay as it is shown
    setMinimumSize(712, 520);
    beginWithin(*this, {1100, 700});
    host.setWindow(this);
    deriveJobSettings(host, session.content());

    fundo = new QScrollArea;
    fundo->setObjectName("fundo");
    fundo->setBackgroundRole(QPalette::Dark);
    fundo->setFrameShape(QFrame::NoFrame);
    fundo->setAlignment(Qt::AlignCenter);
    page = new PageCanvas;
    page->setObjectName("v_imagem");
    page->setContentsMargins(10, 10, 10 + Shadow, 10 + Shadow);
    page->addOverlay([this](QPainter &painter) { paintMarks(painter); });
    page->chooseGesture = [this](const Pointer &at) -> std::unique_ptr<Gesture> {
        markAt(at.at);
        return {};
    };
    fundo->setWidget(page);
    setCentralWidget(fundo);

    for (const auto &group :
         {previewFileCommands, previewPageCommands, previewZoomCommands, previewHelpCommands, previewKeyCommands})
        commands->add(group(*this));
    commands->fillMenuBar(menuBar());
    auto *ToolBar = addToolBar("Preview");
    ToolBar->setObjectName("ToolBar");
    ToolBar->setMovable(false);
    commands->fillToolBar(ToolBar, {"pages", "Item1", "zoom"});
    Label2 = new QLabel;
    Label2->setObjectName("Label2");
    Label2->setContentsMargins(8, 0, 8, 0);
    ToolBar->addWidget(Label2);
    const bool isViewer = isDocumentViewer();
    for (const char *name : {"Item1_0", "Item1_12"})
        commands->action(QLatin1String(name))->setVisible(isViewer);
    for (const char *name : {"Item1_1", "item1_4"})
        commands->action(QLatin1String(name))->setVisible(!isViewer);
    UpdateNavigation();
}

TFrmPreview::~TFrmPreview() = default;

bool TFrmPreview::load(const std::function<bool()> &start)
{
    painter.reset(); // it draws the documents that go now
    delete std::exchange(locPage, nullptr);
    CurrentPage = 0;
    told.clear();
    marks.setPage({}, {});
    page->setPage({}, {});
    UpdateNavigation();
    const QString title = QStringLiteral("Projeto: ") + session.content().project.description;
    setWindowTitle(title);
    const bool loaded = start();
    if (loaded) {
        painter.emplace(document.painter());
        query.applyTo(painter->render);
        // The data of a document archive lie in a work folder that says nothing to its reader.
        if (const QString &file = document.givenFile(); !file.isEmpty() && !isDocumentViewer())
            setWindowTitle(title + QStringLiteral(" (DataFile: %1)").arg(file));
    }
    UpdateNavigation();
    return loaded;
}

bool TFrmPreview::StartRun()
{
    if (!load([this] { return document.StartRun(); }))
        return false;
    source = document.source();
    const auto &entries = document.index().entries;
    const auto first = std::ranges::find_if(entries, [this](const TFileIndex &entry) {
        return document.layout().pages[entry.Page].page.code == asked.CurrentPageCode;
    });
    showPage(first == entries.end() ? 1 : int(first - entries.begin()) + 1);
    return true;
}

void TFrmPreview::UpdateNavigation()
{
    const int count = CurrentPage > 0 ? pageCount() : 0;
    showPagePlace(*this, CurrentPage, count);
    const int percent = count == 0 ? 0 : int(std::lround(page->scale() * 100));
    Label2->setText(QStringLiteral("Total: %1              %2%").arg(count).arg(percent));
    commands->update();
}

void TFrmPreview::showPage(int number)
{
    if (!painter)
        return;
    CurrentPage = qBound(1, number, pageCount());
    drawPage();
}

void TFrmPreview::setZoom(int code)
{
    ZoomCode = code;
    drawPage();
}

// As wide as the window, with room for the scroll bar that most pages need.
double TFrmPreview::fittingScale() const
{
    const PageGeometry &size = document.layout().pages[document.index()[CurrentPage - 1].Page].page.x;
    const QMargins around = page->contentsMargins();
    const int room = fundo->maximumViewportSize().width() - around.left() - around.right() -
                     fundo->verticalScrollBar()->sizeHint().width();
    const int dpi = qMax(1, room) * ScreenDpi / qMax(1, size.widthUtil); // rounded up it would need a scroll bar
    return double(qMax(1, dpi)) / ScreenDpi;
}

void TFrmPreview::drawPage()
{
    if (CurrentPage > 0) {
        const PageGeometry &size = document.layout().pages[document.index()[CurrentPage - 1].Page].page.x;
        const bool fitted = ZoomCode == Fitted;
        page->setScale(fitted ? fittingScale() : ZoomCode / 100.0);
        page->setPage(fitted ? QSize(size.widthUtil, size.heightUtil) : QSize(size.width, size.height),
                      [this](Canvas &canvas) { compose(canvas); });
        (void)page->picture(); // now, since its trouble is told and its marks are needed
    }
    UpdateNavigation();
    tellTrouble();
}

void TFrmPreview::compose(Canvas &canvas)
{
    drawnDpi = canvas.dpiX();
    trouble.clear();
    isMissing = false;
    if (!painter)
        return;
    PageView view;
    view.dpiX = view.dpiY = drawnDpi;
    if (ZoomCode == Fitted) { // what a printer leaves white is cut off, as it does
        const PageGeometry &size = document.layout().pages[document.index()[CurrentPage - 1].Page].page.x;
        view.margins = {int(scaleCeil(size.leftMin, drawnDpi, ScreenDpi)),
                        int(scaleCeil(size.topMin, drawnDpi, ScreenDpi))};
    }
    view.runStart = document.runStart;
    const auto drawn = painter->DrawPage(CurrentPage - 1, view, canvas);
    isMissing = !drawn;
    if (drawn) {
        trouble = drawn->faultTexts().join(u'\n');
        marks.setPage(drawn->markedRegions, drawn->searchHits);
    } else {
        trouble = hasOtherData() ? QStringLiteral("O Arquivo de Dados foi alterado. Abra-o outra vez para ver as suas "
                                                  "páginas.")
                                 : drawn.error().text;
        marks.setPage({}, {});
    }
}

bool TFrmPreview::hasOtherData() const
{
    const auto &data = document.index().data;
    return data && data->hasChanged();
}

// A fault that all pages have is told once, not at every page.
void TFrmPreview::tellTrouble()
{
    if (trouble.isEmpty() || trouble == told)
        return;
    told = trouble;
    host.report(MessageKind::Error, trouble);
}

void TFrmPreview::paintMarks(QPainter &painter) const
{
    const QSizeF size = page->page();
    const double shadow = Shadow / page->scale();
    painter.fillRect(QRectF(size.width(), shadow, shadow, size.height()), QColor(0, 0, 0, 120));
    painter.fillRect(QRectF(shadow, size.height(), size.width() - shadow, shadow), QColor(0, 0, 0, 120));
    if (isMissing) {
        painter.setPen(Qt::darkRed);
        painter.drawText(QRectF({}, size).adjusted(48, 48, -48, -48), Qt::AlignTop | Qt::TextWordWrap,
                         QStringLiteral("A página %1 não pode ser mostrada.\n\n%2").arg(CurrentPage).arg(trouble));
    }
    if (!showsMarks())
        return;
    // What lies under a mark is inverted and stays readable: a region turns black, a text that was found blue.
    painter.setCompositionMode(QPainter::CompositionMode_Difference);
    if (const QRect region = marks.region(); !region.isEmpty())
        painter.fillRect(onPage(region), Qt::white);
    if (const QRect hit = marks.hit(); !hit.isEmpty())
        painter.fillRect(onPage(hit), Qt::yellow);
}

void TFrmPreview::resizeEvent(QResizeEvent *event)
{
    QMainWindow::resizeEvent(event);
    if (ZoomCode == Fitted && CurrentPage > 0) {
        page->setScale(fittingScale());
        UpdateNavigation(); // its percentage
    }
}

void TFrmPreview::closeEvent(QCloseEvent *event)
{
    event->accept();
    if (ZoomCode != ShownZoom)
        (void)replaceFile(inProgramFolder(ZoomFile), toAnsi(QString::number(ZoomCode) + QLatin1String("\r\n")));
    if (!asked.DoneFile.isEmpty())
        QFile::remove(asked.DoneFile);
    // Others may work from the same file, somebody may lack his document from it, and other data may have taken its
    // name, or its place, meanwhile.
    if (host.run.KeepDataFile == false && !isAside(asked.DataFile) && source && source->isAt(asked.DataFile) &&
        !source->hasChanged()) {
        TakenData data;
        if (lacksSheets)
            WriteErrorLog(asked.DataFile, QStringLiteral("Dados mantidos: a impressao nao terminou"));
        else if (stopRequested()) // nobody has said that he is done
            WriteErrorLog(asked.DataFile, QStringLiteral("Dados mantidos: o preview foi interrompido"));
        else if (data.take(asked.DataFile, {"PREVIEW", "-KS"}))
            data.end(host.job.HasDoubtfulPages ? TakenData::Left::ToCorrect : TakenData::Left::Nothing);
    }
    host.run = asked;
    if (CurrentPage > 0)
        host.run.CurrentPageCode = document.layout().pages[document.index()[CurrentPage - 1].Page].page.code;
    host.setWindow(hostWindow);
    emit closed();
}

Result<> TFrmPreview::chooseDataFile()
{
    QString file;
    if (readsFiles()) {
        file = messages().askFile(this, {.title = "Arquivo de Dados",
                                         .filter = "Arquivos de Dados (*.txt)|*.txt|Todos os Arquivos|*.*",
                                         .folder = host.run.DataFileFolder});
        if (file.isEmpty())
            return Error::givenUp();
        host.run.DataFileFolder = QFileInfo(file).path();
    }
    return openDataFile(file);
}

bool TFrmPreview::readsFiles() const
{
    const QString type = document.GetDataSourceType();
    return type != QLatin1String("SQL") && type != QLatin1String("DOZORUVOROR");
}

Result<> TFrmPreview::openDataFile(const QString &file)
{
    const bool isOther = file.isEmpty() || file != document.givenFile();
    host.job.DataFileName = file;
    const bool isLoaded = load([this] { return document.LoadDataFile(true); });
    if (isOther || (isLoaded && pageCount() != host.job.DocPageCount)) { // else they are the same data, corrected
        host.job.JobPages = 0;
        host.job.JobFirstPage = host.job.JobLastPage = -1;
        host.run.PrintEven = host.run.PrintOdd = {};
    }
    if (isLoaded)
        showPage(host.job.JobFirstPage); // the current page may be what was chosen
    return {};
}

bool showPreview(WindowHost &host, DocumentRun &document, ProjectSession &session)
{
    TFrmPreview preview(document, session, host, host.window());
    QEventLoop open;
    bool isClosed = false;
    QObject::connect(&preview, &TFrmPreview::closed, &open, [&] {
        isClosed = true;
        open.quit();
    });
    preview.showMaximized();
    (void)preview.StartRun();
    if (!isClosed)
        open.exec();
    return preview.currentPage() > 0;
}
