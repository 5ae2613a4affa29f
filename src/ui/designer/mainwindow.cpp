#include "designer/mainwindow.h"

#include "designer/commands.h"
#include "designer/fieldpicker.h"
#include "designer/formsedition.h"
#include "designer/magnifier.h"
#include "designer/objectdialogs.h"
#include "designer/ruler.h"
#include "designer/versionform.h"
#include "editor/selection.h"
#include "objects/spacing.h"
#include "platform/settings.h"
#include "store/columns.h"
#include "store/referencetables.h"
#include "window/look.h"

#include <QApplication>
#include <QClipboard>
#include <QCloseEvent>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QMenuBar>
#include <QPainter>
#include <QScrollArea>
#include <QScrollBar>
#include <QSessionManager>
#include <QShortcut>
#include <QStatusBar>
#include <QToolBar>
#include <QToolButton>

namespace lvdesign {

constexpr char WindowPlace[] = "Design/Window";

void TFrmMain::showAsLeft()
{
    if (restoreGeometry(QByteArray::fromBase64(Settings::text(QLatin1String(WindowPlace)).toLatin1())))
        show();
    else
        showMaximized();
}

TFrmMain::TFrmMain(Edition edition)
    : edition(edition), host(this), project(host), editor(project, settings), commands(new CommandTable(this)),
      picture(editor)
{
    setObjectName("FrmMain");
    setMinimumSize(748, 546);
    beginWithin(*this, {1366, 728});
    settings.load(edition == Forms);
    buildPage();
    buildStatusBar();
    buildCommands();
    connect(&editor, &PageEditor::changed, this, &TFrmMain::follow);
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, commands, &CommandTable::update);
    connect(qApp, &QGuiApplication::applicationStateChanged, commands, &CommandTable::update);
    connect(qApp, &QGuiApplication::commitDataRequest, this, &TFrmMain::leaveDesktop);
    connect(&autoSave, &QTimer::timeout, this, &TFrmMain::saveAutomatically);
    connect(&keeping, &QTimer::timeout, this, &TFrmMain::keepUnsaved);
    keeping.start(30'000);
    connect(&scrollPace, &QTimer::timeout, this, &TFrmMain::scrollOn);
    startAutoSave();
    showEditBar();
    setTool("btnunselect");
    showPage();
}

TFrmMain::~TFrmMain()
{
    closeFloating(); // it works on the editor
}

void TFrmMain::buildPage()
{
    fundo = new QScrollArea(this);
    fundo->setObjectName("fundo");
    fundo->setBackgroundRole(QPalette::Dark); // darker than the margins of the page
    fundo->setFrameShape(QFrame::NoFrame);
    page = new PageCanvas;
    page->setObjectName("v_desenho");
    page->setContextMenuPolicy(Qt::CustomContextMenu);
    page->chooseGesture = [this](const Pointer &at) { return chooseGesture(at); };
    page->addOverlay([this](QPainter &painter) { paintMarks(painter); });
    page->setAcceptDrops(true);
    page->installEventFilter(this);
    fundo->setWidget(page);
    fundo->setFocusProxy(page); // a click beside the page leaves its keys working
    fundo->viewport()->installEventFilter(this);

    HOR = new Ruler(Qt::Horizontal, *page, editor);
    HOR->setObjectName("HOR");
    VER = new Ruler(Qt::Vertical, *page, editor);
    VER->setObjectName("VER");
    for (Ruler *ruler : {HOR, VER}) {
        connect(ruler, &Ruler::pressed, this, &TFrmMain::releaseTools);
        connect(ruler, &Ruler::pointed, this, [this, ruler](int place) {
            ShowReadout(1, place, true, 0);
            ShowReadout(2, -1, true, -1);
            const QPoint at = page->toWidget(ruler == HOR ? QPointF(place, 0) : QPointF(0, place)).toPoint();
            if (ruler == HOR)
                fundo->ensureVisible(at.x(), -fundo->widget()->y(), 48, 0);
            else
                fundo->ensureVisible(-fundo->widget()->x(), at.y(), 0, 48);
        });
    }
    for (QScrollBar *bar : {fundo->horizontalScrollBar(), fundo->verticalScrollBar()})
        connect(bar, &QScrollBar::valueChanged, this, [this] {
            HOR->update();
            VER->update();
        });
    auto *Corner = new QToolButton;
    Corner->setObjectName("Corner");
    Corner->setToolTip("Posiciona na Origem da Página");
    Corner->setAutoRaise(true);
    Corner->setFixedSize(Ruler::Thickness, Ruler::Thickness);
    connect(Corner, &QToolButton::clicked, this, [this] {
        releaseTools();
        scrollTo({});
    });

    auto *whole = new QWidget(this);
    auto *places = new QGridLayout(whole);
    places->setContentsMargins({});
    places->setSpacing(0);
    places->addWidget(Corner, 0, 0);
    places->addWidget(HOR, 0, 1);
    places->addWidget(VER, 1, 0);
    places->addWidget(fundo, 1, 1);
    // What to do in an empty window.
    nothingOpen = new QLabel(
        edition == Forms
            ? QStringLiteral("Nenhum formulário aberto.\n\nUse Arquivo, Novo Formulário (Ctrl+N) ou Abrir Formulário.")
            : QStringLiteral("Nenhum projeto aberto.\n\nUse Arquivo, Novo Projeto (Ctrl+N) ou Abrir Projeto."));
    nothingOpen->setAlignment(Qt::AlignCenter);
    places->addWidget(nothingOpen, 1, 1, Qt::AlignCenter);
    setCentralWidget(whole);

    connect(page, &PageCanvas::hovered, this, [this](QPoint at) {
        showCursor(at);
        const bool inside = QRect({}, editor.cell()).contains(at);
        ShowReadout(1, inside ? at.x() : -1, true, at.y());
        ShowReadout(2, -1, true, -1);
    });
    connect(page, &PageCanvas::left, this, [this] { ShowReadout(1, -1, true, -1); });
}

void TFrmMain::buildStatusBar()
{
    const int letter = fontMetrics().averageCharWidth();
    for (const int width : {32, 40, 26, 26}) {
        auto *panel = new QLabel;
        panel->setMinimumWidth(width * letter);
        statusBar()->addWidget(panel);
        panels += panel;
    }
}

void TFrmMain::buildCommands()
{
    for (const auto &group : {fileCommands, editCommands, objectCommands, viewCommands, toolsCommands, fieldsCommands,
                              helpCommands, insertCommands, keyCommands})
        commands->add(edition == Forms ? forForms(group(*this)) : group(*this));
    commands->before = [this](const Command &command) -> Result<> {
        if (project.Saving || (command.name == QLatin1String("item2_25") && isSpacing()))
            return Error::givenUp();
        // Each time the same text is pasted it lies a step further, also when help was read meanwhile.
        if (command.name != QLatin1String("Item2_4") && !command.name.startsWith(QLatin1String("Item6")))
            editor.PasteCount = 0;
        releaseTools();
        return {};
    };
    commands->fillMenuBar(menuBar());
    QMenu *files = commands->menu("Item1");
    connect(files, &QMenu::aboutToShow, this, [this, files] { fillRecentProjects(files); });
    connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &TFrmMain::releaseTools);

    ToolBar = addToolBar("Projeto");
    ToolBar->setObjectName("ToolBar");
    commands->fillToolBar(ToolBar, {"Item1", "insert", "Item4", "Item5"});
    pagelist = new QComboBox;
    pagelist->setObjectName("pagelist");
    pagelist->setToolTip("Página");
    pagelist->setMinimumContentsLength(14);
    ToolBar->addWidget(pagelist);
    connect(pagelist, &QComboBox::activated, this, [this](int place) {
        editor.PasteCount = 0;
        releaseTools();
        (void)project.Page.locate("CODPAGE", {pagelist->itemData(place)});
        page->setFocus();
    });
    ToolBar->installEventFilter(this);
    statusBar()->installEventFilter(this);
    addToolBarBreak();
    editBar = addToolBar("Edição");
    editBar->setObjectName("editBar");
    commands->fillToolBar(editBar, {"Item2", "objects"});

    auto *ImgMenu = new QMenu(this);
    ImgMenu->setObjectName("ImgMenu");
    commands->fillCanvasMenu(ImgMenu);
    connect(page, &QWidget::customContextMenuRequested, this, [this, ImgMenu](QPoint at) {
        if (!page->hasGesture() && project.isOpen())
            ImgMenu->popup(page->mapToGlobal(at));
    });
}

void TFrmMain::setTool(const QString &button)
{
    pressedTool = button;
    page->setCursor(button == QLatin1String("btnunselect") ? Qt::ArrowCursor : Qt::CrossCursor);
    commands->update();
}

void TFrmMain::releaseTools()
{
    page->cancelGesture();
    delete lens;
    closeFloating();
    setTool("btnunselect");
}

void TFrmMain::closeFloating()
{
    delete picker;
    if (spacing)
        spacing->close(); // keeps its settings
    spacing = nullptr;
}

void TFrmMain::openSpacing(const FieldSpacing &chosen, const QList<int> &fields, QPoint place)
{
    spacing = new TFrmespacejamento(editor, chosen, fields, this);
    if (picker) { // not deleted: its fields may still be on their way from it
        picker->hide();
        connect(spacing, &QDialog::finished, picker, &QWidget::show);
    }
    spacing->move(place);
    spacing->show();
    spacing->activateWindow();
}

QPoint TFrmMain::below(const QString &button) const
{
    const auto *push = findChild<QToolButton *>(button);
    const int page = centralWidget()->mapToGlobal(QPoint()).y(); // below all tool bars
    return push ? QPoint(push->mapToGlobal(QPoint()).x(), page) : pos();
}

void TFrmMain::openProperties()
{
    QAction *properties = commands->action("Item2_10");
    QMetaObject::invokeMethod(properties, &QAction::trigger, Qt::QueuedConnection);
}

void TFrmMain::OpenMagnifier(QPoint at)
{
    lens = new TFrmzoom(picture, page->page(), settings.MagnifierZoom, fundo->viewport());
    lens->showAt(at, fundo->viewport()->mapFromGlobal(page->mapToGlobal(page->toWidget(QPointF(at)).toPoint())));
}

void TFrmMain::chooseVersion()
{
    if (!version)
        version = new TFrmTandrelVersion(this);
    version->exec();
    editor.PasteCount = 0;
    releaseTools();
    showPage();
}

void TFrmMain::openPicker(FieldTool tool, const QString &button)
{
    delete picker;
    picker = new TFrmDbObjects(editor, tool, button, this);
    picker->move(below(button));
    picker->show();
    picker->activateWindow();
    picker->setFocus();
}

bool TFrmMain::isPicking(const QString &button) const
{
    return picker && picker->button() == button;
}

// Fields come from their list alone, and only where objects may lie. But a drag that is refused as it enters is never
// heard of again, and most enter over a margin.
bool TFrmMain::takeDrop(QDropEvent *event)
{
    const QPoint at = page->toPage(event->position());
    const bool isOurs = picker && picker->brings(event) && !project.Saving;
    const bool fits = isOurs && isInForm(editor, at);
    event->setAccepted(fits || (isOurs && event->type() == QEvent::DragEnter));
    ShowReadout(1, fits ? at.x() : -1, true, at.y());
    if (!fits || event->type() != QEvent::Drop)
        return true;
    // Its dialogs open when dragging is over.
    QMetaObject::invokeMethod(
        this, [this, at] { Form::attempt(this, [&] { return drop(at); }); }, Qt::QueuedConnection);
    return true;
}

// Several fields are laid out by the user, who sees them already.
Result<> TFrmMain::drop(QPoint at)
{
    const QList<int> fields = picker ? picker->chosen() : QList<int>();
    if (fields.isEmpty())
        return {};
    if (fields.size() == 1) {
        const ObjectKind kind = picker->computed();
        const auto created =
            kind != ObjectKind::None ? insertComputed(*this, kind, at) : insertBound(*this, fields[0], at);
        return created ? Result<>() : created.error();
    }
    editor.clearSelection();
    openSpacing(spacingForFields(editor, at), fields, picker->pos());
    return {};
}

void TFrmMain::showEditBar()
{
    const auto table = referenceTable("PrefObjects");
    Dataset preferences(table ? *table : TablePointer());
    editBar->setVisible(preferences.locate("OBJECTTYPE", {ToolBarPreferences}) &&
                        preferences.integer(OBJECTS::ALIGNMENT) != 0);
}

bool TFrmMain::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == page &&
        (event->type() == QEvent::DragEnter || event->type() == QEvent::DragMove || event->type() == QEvent::Drop))
        return takeDrop(static_cast<QDropEvent *>(event));
    if (watched == statusBar() && event->type() == QEvent::MouseButtonPress)
        releaseTools();
    if (watched == fundo->viewport() && event->type() == QEvent::MouseButtonPress) { // beside the page
        releaseTools();
        editor.clearSelection();
    }
    if (watched == ToolBar && event->type() == QEvent::MouseButtonDblClick)
        chooseVersion();
    return QMainWindow::eventFilter(watched, event);
}

// Whoever logs out is asked about his work while the desktop waits: a moment later it takes the question away.
void TFrmMain::leaveDesktop(QSessionManager &desktop)
{
    keepUnsaved();
    if (!project.Modified || !desktop.allowsInteraction())
        return;
    QApplication::closeAllWindows();
    if (isVisible())
        desktop.cancel();
}

void TFrmMain::closeEvent(QCloseEvent *event)
{
    releaseTools();
    bool closed = false;
    Form::attempt(this, [&]() -> Result<> {
        auto done = CloseProject();
        closed = bool(done);
        return done;
    });
    event->setAccepted(closed);
    if (closed)
        Settings::setText(QLatin1String(WindowPlace), QString::fromLatin1(saveGeometry().toBase64()));
}

} // namespace lvdesign
