#include "controls/form.h"
#include "designer/mainwindow.h"
#include "designer/objectdialogs.h"
#include "editor/create.h"
#include "editor/moving.h"
#include "editor/selection.h"

#include <QElapsedTimer>
#include <QPainter>

namespace lvdesign {

namespace {

constexpr char SelectionTool[] = "btnunselect";

// What is common to all of them: what they do when they end, and that a tool serves once.
class PageGesture : public Gesture
{
public:
    explicit PageGesture(TFrmMain &main) : main(main) {}
    void release(const Pointer &pointer) final
    {
        Form::attempt(&main, [&] { return finish(pointer); });
        main.setTool(QLatin1String(SelectionTool));
    }
    void cancel() override
    {
        main.setTool(QLatin1String(SelectionTool));
        main.editor.tell(PageChange::Selection); // the status bar shows the outline
    }

protected:
    virtual Result<> finish(const Pointer &pointer) = 0;
    void showOutline(const QRect &outline)
    {
        main.ShowReadout(1, outline.x(), false, outline.y());
        main.ShowReadout(2, outline.width(), false, outline.height());
    }

    TFrmMain &main;
};

Result<> done(const Result<int> &created)
{
    return created ? Result<>() : created.error();
}

void drawOutline(QPainter &painter, const QRect &outline)
{
    QPen pen = painter.pen();
    pen.setColor(Qt::darkGray);
    pen.setWidth(2);
    painter.setPen(pen);
    painter.drawRect(outline);
}

class Band : public PageGesture
{
public:
    Band(TFrmMain &main, QPoint from) : PageGesture(main), from(from), to(from) {}
    void move(const Pointer &pointer) override
    {
        to = movedIntoForm(main.editor, pointer.at);
        main.ShowReadout(1, from.x(), true, from.y());
        main.ShowReadout(2, to.x(), true, to.y());
        main.keepVisible(to);
    }
    void paint(QPainter &painter) override
    {
        QPen pen = painter.pen();
        pen.setStyle(Qt::DotLine);
        painter.setPen(pen);
        painter.drawRect(QRect(from, QSize(to.x() - from.x(), to.y() - from.y())).normalized());
    }

protected:
    Result<> finish(const Pointer &) override
    {
        main.editor.select(objectsInBand(main.editor, from, to));
        return {};
    }
    const QPoint from;
    QPoint to;
};

class DrawObject : public Band
{
public:
    using Create = std::function<Result<int>(QPoint from, QPoint to)>;
    DrawObject(TFrmMain &main, QPoint from, bool isLine, Create create)
        : Band(main, from), isLine(isLine), create(std::move(create))
    {
    }
    void paint(QPainter &painter) override
    {
        if (isLine)
            painter.drawLine(from, to);
        else
            painter.drawRect(QRect(from, QSize(to.x() - from.x(), to.y() - from.y())).normalized());
    }

protected:
    Result<> finish(const Pointer &) override { return done(create(from, to)); }

private:
    const bool isLine;
    const Create create;
};

// What a tool does at a point of the page; nothing is drawn for it.
class Click : public PageGesture
{
public:
    using Act = std::function<Result<>(QPoint released)>;
    Click(TFrmMain &main, Act act) : PageGesture(main), act(std::move(act)) {}
    void move(const Pointer &) override {}

protected:
    Result<> finish(const Pointer &pointer) override { return act(pointer.at); }

private:
    const Act act;
};

// A click that trembles moves nothing.
class Move : public PageGesture
{
public:
    Move(TFrmMain &main, const Pointer &pressed)
        : PageGesture(main), outline(main.editor, pressed.at), opensProperties(pressed.doubled)
    {
        since.start();
    }
    void move(const Pointer &pointer) override
    {
        constexpr int Trembling = 150; // ms
        if (opensProperties || since.elapsed() < Trembling || !isInForm(main.editor, pointer.at))
            return;
        if (outline.moveTo(pointer.at)) {
            hasMoved = true;
            showOutline(outline.rect());
        }
        main.keepVisible(pointer.at);
    }
    void paint(QPainter &painter) override
    {
        if (hasMoved)
            drawOutline(painter, outline.rect());
    }

protected:
    Result<> finish(const Pointer &) override
    {
        if (opensProperties)
            main.openProperties();
        return hasMoved ? outline.commit(main.editor) : Result<>();
    }

private:
    MovedOutline outline;
    QElapsedTimer since;
    bool hasMoved = false;
    const bool opensProperties;
};

class Resize : public PageGesture
{
public:
    Resize(TFrmMain &main, const ObjectRecord &object, const QList<Handle> &held)
        : PageGesture(main), outline(main.editor, object, held),
          begin(object.left, object.top, object.width + 1, object.height + 1)
    {
    }
    void move(const Pointer &pointer) override
    {
        if (!isInForm(main.editor, pointer.at) && !begin.contains(pointer.at)) // what was too large can become smaller
            return;
        outline.moveTo(pointer.at);
        showOutline(outline.rect());
        main.keepVisible(pointer.at);
    }
    void paint(QPainter &painter) override { drawOutline(painter, outline.rect()); }

protected:
    Result<> finish(const Pointer &) override { return outline.commit(main.editor); }

private:
    ResizedOutline outline;
    const QRect begin;
};

// Only an object that is selected alone can be sized by its handles.
QList<Handle> heldHandles(const PageEditor &editor, QPoint at)
{
    const ObjectRecord *only = editor.selection().size() == 1 ? editor.reference() : nullptr;
    return only ? handlesAt(editor, *only, at) : QList<Handle>();
}

// With the selection tool: what lies under the mouse is selected, moved or sized.
std::unique_ptr<Gesture> beginSelecting(TFrmMain &main, const Pointer &at)
{
    PageEditor &editor = main.editor;
    const int hit = HitTest(editor, at.at);
    if (at.keys & Qt::ShiftModifier) {
        if (!hit)
            editor.clearSelection();
        else if (at.button != Qt::RightButton || !editor.isSelected(hit))
            editor.toggle(hit);
        return nullptr;
    }
    if (at.button == Qt::RightButton) { // its menu is for what it points at
        if (!hit)
            editor.clearSelection();
        else if (!editor.isSelected(hit))
            editor.select({hit});
        return nullptr;
    }
    if (const QList<Handle> held = heldHandles(editor, at.at); !held.isEmpty() && !at.doubled)
        return std::make_unique<Resize>(main, *editor.reference(), held);
    if (!hit || at.keys & Qt::ControlModifier) {
        editor.clearSelection();
        return std::make_unique<Band>(main, at.at);
    }
    if (!editor.isSelected(hit))
        editor.select({hit});
    return std::make_unique<Move>(main, at);
}

std::unique_ptr<Gesture> beginDrawing(TFrmMain &main, QPoint at)
{
    PageEditor &editor = main.editor;
    const QString tool = main.tool();
    if (tool == QLatin1String("btnzoom"))
        return std::make_unique<Click>(main, [&main](QPoint released) -> Result<> {
            // Behind this release, so that the next one closes the lens.
            QMetaObject::invokeMethod(
                &main, [&main, released] { main.OpenMagnifier(released); }, Qt::QueuedConnection);
            return {};
        });
    if (tool == QLatin1String("btnbox"))
        return std::make_unique<DrawObject>(main, at, false,
                                            [&](QPoint from, QPoint to) { return CreateBoxObject(editor, from, to); });
    if (tool == QLatin1String("btnline"))
        return std::make_unique<DrawObject>(main, at, true,
                                            [&](QPoint from, QPoint to) { return CreateLineObject(editor, from, to); });
    if (tool == QLatin1String("btnimage"))
        return std::make_unique<Click>(main, [&main, at](QPoint) { return done(insertImage(main, at)); });
    if (LabelByClick())
        return std::make_unique<Click>(main, [&main, at](QPoint) { return done(insertLabel(main, at, at)); });
    return std::make_unique<DrawObject>(main, at, false,
                                        [&](QPoint from, QPoint to) { return insertLabel(main, from, to); });
}

} // namespace

// What a press on the page begins: by the tool, and by what lies under the mouse.
std::unique_ptr<Gesture> TFrmMain::chooseGesture(const Pointer &at)
{
    if (project.Saving)
        return nullptr;
    editor.PasteCount = 0;
    dragged = page->toWidget(QPointF(at.at)).toPoint() + page->pos();
    scrolling = {};
    closeFloating();
    const bool selects = tool() == QLatin1String(SelectionTool);
    if (!isInForm(editor, at.at) && !(selects && !heldHandles(editor, at.at).isEmpty())) {
        editor.clearSelection();
        setTool(QLatin1String(SelectionTool));
        return nullptr;
    }
    if (selects)
        return beginSelecting(*this, at);
    if (at.button == Qt::LeftButton)
        return beginDrawing(*this, at.at);
    setTool(QLatin1String(SelectionTool));
    return nullptr;
}

// Over the handles of the selected object the mouse tells what a press would do.
void TFrmMain::showCursor(QPoint at)
{
    Qt::CursorShape shape = Qt::ArrowCursor;
    if (tool() != QLatin1String(SelectionTool)) {
        shape = isInForm(editor, at) ? Qt::CrossCursor : Qt::ForbiddenCursor;
    } else if (const QList<Handle> held = heldHandles(editor, at); !held.isEmpty()) {
        static constexpr Qt::CursorShape shapes[] = {Qt::SizeFDiagCursor, Qt::SizeVerCursor,  Qt::SizeBDiagCursor,
                                                     Qt::SizeHorCursor,   Qt::SizeHorCursor,  Qt::SizeBDiagCursor,
                                                     Qt::SizeVerCursor,   Qt::SizeFDiagCursor};
        shape = shapes[held.last()];
    }
    if (page->cursor().shape() != shape)
        page->setCursor(shape);
}

} // namespace lvdesign
