#include "typing/entrywindow.h"

#include "editor/imagelists.h"
#include "engine/documentrun.h"
#include "entry/fieldinput.h"
#include "entrycommands.h"
#include "fieldeditor.h"
#include "fieldpanel.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "render/renderers.h"
#include "store/entrysettings.h"
#include "window/look.h"
#include "window/pageplace.h"

#include <QCloseEvent>
#include <QDockWidget>
#include <QEventLoop>
#include <QLabel>
#include <QMenu>
#include <QMenuBar>
#include <QPainter>
#include <QScrollArea>
#include <QScrollBar>
#include <QToolBar>

#include <algorithm>

namespace {

constexpr int ScreenDpi = 96, SmallestFont = 8;

} // namespace

TFrmEntry::TFrmEntry(ProjectSession &open, WindowHost &programHost, EntryHost *programFiles, QWidget *owner)
    : QMainWindow(owner), commands(new CommandTable(this)), session(open), host(programHost), files(programFiles),
      hostWindow(host.window()), asked(host.run)
{
    setObjectName("FrmEntry");
    setWindowTitle("Entrada de Dados");
    setWindowModality(Qt::WindowModal); // its owner's project must stay as it is shown
    beginWithin(*this, {1150, 700});
    host.setWindow(this);

    fundo = new QScrollArea;
    fundo->setObjectName("fundo");
    fundo->setBackgroundRole(QPalette::Dark);
    fundo->setFrameShape(QFrame::NoFrame);
    fundo->setAlignment(Qt::AlignHCenter | Qt::AlignTop);
    fundo->setFocusPolicy(Qt::NoFocus); // the keys stay with the editor
    fundo->installEventFilter(this);
    page = new PageCanvas;
    page->setObjectName("v_imagem");
    page->setContentsMargins(10, 10, 10, 10);
    page->setFocusPolicy(Qt::NoFocus);
    if (palette().color(QPalette::Base).lightness() < 128) // boxes on white paper are light too
        page->setPalette(QPalette(QColor(239, 239, 239)));
    page->addOverlay([this](QPainter &painter) { paintMarks(painter); });
    page->chooseGesture = [this](const Pointer &pointer) -> std::unique_ptr<Gesture> {
        click(pointer.at);
        return {};
    };
    fundo->setWidget(page);
    setCentralWidget(fundo);

    panel = new FieldPanel;
    connect(panel, &FieldPanel::chosen, this, [this](int slot) {
        if (const FieldPosition to{at.page, at.record, slot}; isTyped(to))
            Form::attempt(this, [&] { return goTo(to); });
    });
    auto *dock = new QDockWidget("Campos");
    dock->setObjectName("painel");
    dock->setFeatures(QDockWidget::DockWidgetMovable);
    dock->setWidget(panel);
    addDockWidget(Qt::RightDockWidgetArea, dock);
    constexpr int WholeA4 = 794 + 20 + 24; // with its margins, the scroll bar and the edge of the panel
    resizeDocks({dock}, {qMin(dock->sizeHint().width(), width() - WholeA4)}, Qt::Horizontal);

    commands->add(entryFileCommands(*this));
    commands->add(entryPageCommands(*this));
    commands->add(entryHelpCommands(*this));
    commands->fillMenuBar(menuBar());
    if (files) {
        recent = commands->menu("Item1");
        connect(recent, &QMenu::aboutToShow, this, &TFrmEntry::fillRecentProjects);
    }
    auto *ToolBar = addToolBar("Entrada de Dados");
    ToolBar->setObjectName("ToolBar");
    ToolBar->setMovable(false);
    commands->fillToolBar(ToolBar, {"Item1", "pages"});
    clear();
}

TFrmEntry::~TFrmEntry() = default;

void TFrmEntry::fillRecentProjects()
{
    fillRecentFiles(recent, files->recentProjects(), true,
                    [this](const QString &file) { Form::attempt(this, [&] { return open(file); }); });
}

void TFrmEntry::UpdateMenus()
{
    showPagePlace(*this, document ? at.page + 1 : 0, pageCount());
    commands->update();
}

void TFrmEntry::clear()
{
    dropEditor();
    document.reset();
    places.clear();
    at = {};
    page->setPage({}, {});
    panel->setNotice({});
    panel->showFields({}, {});
    panel->setCurrent(-1, "Use Arquivo, Abrir Projeto (Ctrl+O) para preencher um formulário.", {});
    setWindowTitle("Entrada de Dados");
    UpdateMenus();
}

bool TFrmEntry::OpenDataFile()
{
    clear();
    auto opened = std::make_unique<TypedDocument>(session.content(), session.workFolder(), host);
    if (const auto done = opened->open(files ? files->DataFile : DataFile); !done) {
        if (!done.error().silent)
            host.report(MessageKind::Error, done.error().text);
        return false;
    }
    document = std::move(opened);
    deriveJobSettings(host, session.content());
    if (!files)
        panel->setNotice("Para experimentar: o que for digitado aqui não será guardado.");
    else if (files->readOnly)
        panel->setNotice("Somente para leitura: estes documentos podem ser impressos e exportados, mas "
                         "não alterados.");
    else if (document->pageCount() > 0 && !document->holdsDefaults(0, 1))
        panel->setNotice("Para continuar depois da última página: Ctrl+Page Down e Ctrl+N.");
    setWindowTitle(QStringLiteral("Projeto: ") + document->layout().project.description);
    if (document->pageCount() == 0)
        if (const auto first = document->insertPage(0); !first) {
            host.report(MessageKind::Error, first.error().text);
            clear();
            return false;
        }
    at.page = document->firstPage(host.run.CurrentPageCode);
    drawPage();
    return true;
}

// ---- Where the operator is

bool TFrmEntry::isTyped(const FieldPosition &field) const
{
    const auto &fields = document->pageLayout(field.page).fields;
    if (field.slot < 0 || field.slot >= int(fields.size()))
        return false;
    const FieldRecord &record = fields[size_t(field.slot)].record;
    return record.isEntry == 'S' && fields[size_t(field.slot)].lines > 0 && !isProtected(record);
}

// By fields, then by labels, then by pages.
std::optional<FieldPosition> TFrmEntry::nextField(FieldPosition from, int by) const
{
    for (;;) {
        from.slot += by;
        const PageLayout &layout = document->pageLayout(from.page);
        if (from.slot >= 0 && from.slot < int(layout.fields.size())) {
            if (isTyped(from))
                return from;
            continue;
        }
        from.record += by;
        if (from.record < 1 || from.record > layout.page.cells()) {
            from.page += by;
            if (from.page < 0 || from.page >= document->pageCount())
                return {};
            from.record = by > 0 ? 1 : document->pageLayout(from.page).page.cells();
        }
        from.slot = by > 0 ? -1 : int(document->pageLayout(from.page).fields.size());
    }
}

Result<> TFrmEntry::step(int by)
{
    if (auto left = leaveField(); !left)
        return left;
    const auto next = nextField(at, by);
    return next ? goTo(*next) : Result<>();
}

Result<> TFrmEntry::goTo(const FieldPosition &to)
{
    if (auto left = to.page == at.page ? leaveField() : leavePage(); !left)
        return left;
    if (to.page == at.page) {
        edit(to);
        return {};
    }
    at = to;
    drawPage();
    return {};
}

Result<> TFrmEntry::showPage(int number)
{
    if (!document)
        return {};
    return goTo({qBound(0, number, pageCount() - 1), 1, -1});
}

Result<> TFrmEntry::refuse(const EntryFault &fault)
{
    if (fault.at.page != at.page) {
        at = fault.at;
        drawPage();
        typedNow += fault.at; // it is asked again
    } else {
        edit(fault.at);
    }
    return Error::refusal({fault.text});
}

Result<> TFrmEntry::leavePage()
{
    if (auto left = leaveField(); !left)
        return left;
    if (document && !typedNow.isEmpty())
        if (const auto fault = faultOnPage(*document, at.page, typedNow))
            return refuse(*fault);
    typedNow.clear();
    return {};
}

Result<> TFrmEntry::leaveField()
{
    if (!editor || !editor->isChanged())
        return {};
    const auto value = editor->value();
    const auto done = value ? store(*value) : Result<>(value.error());
    if (done)
        return {};
    editor->setFocus();
    editor->selectAll();
    return Error::refusal(done.error());
}

// Marking a check box clears those that go with it.
Result<> TFrmEntry::store(const QString &value, bool keepsText)
{
    const PageLayout &layout = document->pageLayout(at.page);
    std::vector<TypedValue> values{{at.slot, value}};
    if (value == u"S")
        for (const QString &name : relatedCheckBoxes(layout.fields[size_t(at.slot)].record))
            if (const int slot = layout.slotOf(name); slot >= 0 && slot != at.slot &&
                                                      layout.fields[size_t(slot)].type == FieldType::CheckBox &&
                                                      sameText(document->value({at.page, at.record, slot}), u"S"))
                values.push_back({slot, "N"});
    typed();
    const bool isNew = document->holdsDefaults(at.page, at.record); // its other defaults go out with it
    if (auto done = document->setValues(at.page, at.record, values); !done)
        return done;
    for (int slot = 0; slot < int(layout.fields.size()); ++slot)
        if (isNew || slot == at.slot)
            typedNow += FieldPosition{at.page, at.record, slot};
    if (keepsText)
        editor->keepTyped();
    else
        editor->setValue(document->value(at));
    page->refresh();
    (void)page->picture();
    placeEditor();
    return {};
}

void TFrmEntry::takeWhatFits()
{
    if (editor && editor->isChanged()) {
        const auto value = editor->value();
        if (const auto taken = value ? store(*value, true) : Result<>(value.error()); !taken)
            host.report(
                MessageKind::Refusal,
                QStringLiteral("%1\n\nO conteúdo digitado neste campo não foi gravado.").arg(taken.error().text));
    }
    // A past date is saved, but once the file is opened again nobody asks about it.
    const auto now = faultOnPage(*document, at.page, typedNow), later = faultOnPage(*document, at.page);
    if (!now)
        typedNow.clear(); // it was right today, and the window may stay open until tomorrow
    else if (files->DataModified() && (!later || later->text != now->text))
        host.report(MessageKind::Refusal, now->text);
}

void TFrmEntry::typed()
{
    if (files && !files->DataModified()) {
        files->setDataModified(true);
        UpdateMenus();
    }
}

// ---- What is seen

void TFrmEntry::drawPage()
{
    dropEditor();
    typedNow.clear();
    const PageGeometry &size = document->pageLayout(at.page).page.x;
    trouble.clear();
    page->setPage({size.width, size.height}, [this](Canvas &canvas) { compose(canvas); });
    (void)page->picture(); // now, since the editor needs the places on it
    if (!trouble.isEmpty())
        host.report(MessageKind::Error, trouble);
    if (!isTyped(at))
        at.slot = -1;
    fundo->ensureVisible(0, 0);
    edit(at);
    UpdateMenus();
}

void TFrmEntry::compose(Canvas &canvas)
{
    drawnDpi = canvas.dpiX();
    PageView view;
    view.dpiX = view.dpiY = drawnDpi;
    view.withPlaces = true;
    auto drawn = document->DrawPage(at.page, view, canvas);
    places = drawn ? std::move(drawn->fieldPlaces) : std::vector<FieldPlace>();
    if (!drawn)
        trouble = drawn.error().text;
}

QRect TFrmEntry::onPage(const QRect &box) const
{
    const auto scaled = [this](int dots) { return int(scaleHalfEven(dots, ScreenDpi, drawnDpi)); };
    return {scaled(box.x()), scaled(box.y()), scaled(box.width()), scaled(box.height())};
}

const FieldPlace *TFrmEntry::placeOf(const FieldPosition &field) const
{
    const auto found = std::ranges::find_if(
        places, [&field](const FieldPlace &place) { return place.record == field.record && place.slot == field.slot; });
    return found == places.end() ? nullptr : &*found;
}

// Where something can be typed; the label that is being filled in stands out.
void TFrmEntry::paintMarks(QPainter &painter) const
{
    if (!document || !mayType())
        return;
    QColor color = palette().color(QPalette::Highlight);
    for (const FieldPlace &place : places)
        if (isTyped({at.page, place.record, place.slot})) {
            // The editor covers its own field, so that one's frame lies around it.
            const bool isEdited = place.record == at.record && place.slot == at.slot;
            color.setAlpha(isEdited ? 255 : place.record == at.record ? 110 : 35);
            painter.setPen(color);
            painter.drawRect(
                onPage(place.box).adjusted(-2 * isEdited, -2 * isEdited, isEdited ? 1 : -1, isEdited ? 1 : -1));
        }
}

static QList<PictureChoice> picturesOf(const ProjectSession &session, const TypedDocument &document,
                                       const FieldLayout &field)
{
    QList<PictureChoice> pictures;
    if (field.images)
        for (const ImageItemRecord &item : field.images->items) {
            const ImageItemNotes notes = imageItemNotes(session, item.list, item.code);
            const Picture picture = document.layout().itemPictures.value({item.list, item.code});
            pictures +=
                {item.description, notes.description.isEmpty() ? item.description : notes.description, notes.password,
                 picture.isNull()
                     ? QIcon()
                     : QIcon(QPixmap::fromImage(picture.scaled(picture.size().scaled(48, 48, Qt::KeepAspectRatio))))};
        }
    return pictures;
}

// A font as the page prints the field, but never too small to read.
static QFont fontOf(const PageLayout &layout, int slot, const QFont &usual)
{
    for (const ObjectLayout &object : layout.objects)
        if (object.slot == slot && !object.record.fontName.isEmpty() && object.record.type != ObjectKind::BarCode) {
            QFont font(object.record.fontName);
            font.setPixelSize(qMax(SmallestFont, object.record.fontSize) * ScreenDpi / 72);
            font.setBold(object.record.fontBold == 'S');
            font.setItalic(object.record.fontItalic == 'S');
            return font;
        }
    return usual;
}

// The lines that the page would make of a text.
static std::function<QString(const QString &)> wrapperOf(const PageLayout &layout, int slot, int measureDpi)
{
    const auto found = std::ranges::find(layout.objects, slot, &ObjectLayout::slot);
    if (found == layout.objects.end() || found->record.wordWrap == 'N')
        return {};
    const ObjectRecord &object = found->record;
    TobLabel label;
    label.FontName = object.fontName;
    label.FontSize = object.fontSize;
    label.Bold = object.fontBold;
    label.Italic = object.fontItalic;
    label.Width = object.width;
    label.Height = object.height;
    label.Rotation = object.rotation;
    label.Alignment = object.alignment;
    label.CharSpacing = object.characterSpacing();
    label.Border = object.border;
    return [label, measureDpi](const QString &text) mutable {
        label.Text = text;
        return WrapLabelText(label, measureDpi);
    };
}

// It may be the one that told of its end. The next key belongs to the next editor already.
void TFrmEntry::dropEditor()
{
    if (!editor)
        return;
    editor->disconnect(this);
    editor->hide();
    std::exchange(editor, nullptr)->deleteLater();
}

// Without a field it is the first one that is typed from that label on.
void TFrmEntry::edit(FieldPosition field)
{
    if (field.slot < 0)
        if (const auto first = nextField(field, 1); first && first->page == field.page)
            field = *first;
    const bool isOther = field != at || !editor;
    at = field;
    const PageLayout &layout = document->pageLayout(at.page);
    if (isOther)
        dropEditor();
    if (at.slot < 0 || !mayType()) {
        placeEditor();
        return;
    }
    const FieldLayout &of = layout.fields[size_t(at.slot)];
    if (!editor) {
        const FieldPlace *place = placeOf(at);
        EditorPlace where{.font = place ? fontOf(layout, at.slot, font()) : font(), .isOnPage = place != nullptr};
        if (place)
            for (const GroupOption &option : place->options)
                where.options += onPage(option.bubble.united(option.caption)).translated(-onPage(place->box).topLeft());
        if (of.type == FieldType::Image)
            where.pictures = picturesOf(session, *document, of);
        if (of.type == FieldType::Memo)
            where.wrap = wrapperOf(layout, at.slot, projectFrom(session.Project.row()).measureDpi());
        editor = new FieldEditor(of, where, place ? static_cast<QWidget *>(page) : panel->editorParent());
        connect(editor, &FieldEditor::typing, this, &TFrmEntry::typed);
        connect(editor, &FieldEditor::marked, this, [this] { Form::attempt(this, [this] { return leaveField(); }); });
        connect(editor, &FieldEditor::refused, this,
                [this](const QString &why) { messages().tell(this, MessageKind::Refusal, why, {}); });
        connect(editor, &FieldEditor::stepped, this,
                [this](int by) { Form::attempt(this, [this, by] { return step(by); }); });
        editor->setValue(document->value(at));
    }
    placeEditor();
    editor->show();
    editor->setFocus();
    editor->selectAll();
}

// Over its object, upright whatever way that is turned, and large enough to type in; or in the panel.
void TFrmEntry::placeEditor()
{
    const PageLayout &layout = document->pageLayout(at.page);
    const auto data = document->ParsePage(at.page);
    QList<FieldPanel::Line> lines;
    for (int slot = 0; slot < int(layout.fields.size()); ++slot) {
        const FieldLayout &field = layout.fields[size_t(slot)];
        const FieldValue *value = data ? (*data)->field(at.record, slot) : nullptr;
        QString text = value ? value->formatted : QString();
        if (text.isEmpty())
            text = document->value({at.page, at.record, slot}).replace(QLatin1String("\r\n"), QLatin1String(" / "));
        lines += {fieldLabel(field.record), text, isTyped({at.page, at.record, slot})};
    }
    const int cells = layout.page.cells();
    panel->showFields(cells > 1 ? QStringLiteral("Etiqueta %1 de %2").arg(at.record).arg(cells) : QString(), lines);
    if (at.slot < 0) {
        panel->setCurrent(-1, {}, {});
        return;
    }
    const FieldLayout &field = layout.fields[size_t(at.slot)];
    QString instructions = field.record.instructions.trimmed();
    if (mayType() && !nextField(at, 1))
        instructions +=
            (instructions.isEmpty() ? QString() : QStringLiteral("\n\n")) +
            (document->hasWholeDocuments() ? QStringLiteral("Este é o último campo. Ctrl+N insere outro documento.")
                                           : QStringLiteral("Este é o último campo. Ctrl+N insere outra página."));
    panel->setCurrent(at.slot, inputHint(field), instructions);
    page->update();
    if (!editor)
        return;
    const FieldPlace *place = placeOf(at);
    if (!place || editor->parentWidget() != page) { // a label appears on the page with its first value
        panel->place(editor, at.slot);
        return;
    }
    QRect box = page->toWidget(QRectF(onPage(place->box))).toRect();
    if (field.type == FieldType::CheckBox) {
        box.adjust(-3, -2, 3, 2); // the frame stands around the mark
    } else if (place->options.isEmpty()) {
        constexpr int Narrowest = 60, Widest = 220;
        const QSize least = editor->sizeHint();
        const bool isTall = box.height() > 2 * box.width(); // a text that runs upwards
        const bool isList = field.type == FieldType::Image;
        const int width = qMax(isTall ? box.height() : box.width(), isList ? qMin(least.width(), Widest) : Narrowest);
        const int memo = qMax(isTall ? box.width() : box.height(), 3 * editor->fontMetrics().height());
        box.setSize({width, field.type == FieldType::Memo ? memo : least.height()});
        box.moveRight(qMin(box.right(), page->width() - 1));
        box.moveBottom(qMin(box.bottom(), page->height() - 1));
    }
    editor->setGeometry(box);
    showEditor();
}

void TFrmEntry::showEditor()
{
    if (!editor || editor->parentWidget() != page)
        return;
    const QRect box = editor->geometry();
    fundo->ensureVisible(box.center().x(), box.center().y(), box.width() / 2 + 30, box.height() / 2 + 40);
}

// Where no other page follows, the keys for pages scroll this one: as far as the field stays in sight.
bool TFrmEntry::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == fundo && event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key == Qt::Key_PageUp || key == Qt::Key_PageDown) {
            fundo->verticalScrollBar()->triggerAction(key == Qt::Key_PageUp ? QScrollBar::SliderPageStepSub
                                                                            : QScrollBar::SliderPageStepAdd);
            showEditor();
            return true;
        }
    }
    return QMainWindow::eventFilter(watched, event);
}

void TFrmEntry::click(QPoint point)
{
    if (!mayType())
        return;
    for (auto place = places.rbegin(); place != places.rend(); ++place)
        if (const FieldPosition to{at.page, place->record, place->slot};
            onPage(place->box).contains(point) && isTyped(to)) {
            Form::attempt(this, [&] { return goTo(to); });
            if (editor && at == to)
                editor->press(page->toWidget(QPointF(point)).toPoint() - editor->pos());
            return;
        }
}

void TFrmEntry::closeEvent(QCloseEvent *event)
{
    bool mayClose = true;
    Form::attempt(this, [&]() -> Result<> {
        auto done = CloseProject();
        mayClose = bool(done);
        return done;
    });
    event->setAccepted(mayClose);
    if (!mayClose)
        return;
    host.run = asked;
    host.setWindow(hostWindow);
    emit closed();
}

void showTrialEntry(WindowHost &host, ProjectSession &session, const QString &dataFile)
{
    TFrmEntry entry(session, host, nullptr, host.window());
    entry.DataFile = dataFile;
    QEventLoop open;
    QObject::connect(&entry, &TFrmEntry::closed, &open, &QEventLoop::quit);
    entry.showMaximized();
    if (entry.OpenDataFile())
        open.exec();
    else
        entry.close();
}
