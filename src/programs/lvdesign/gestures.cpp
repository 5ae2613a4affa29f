/*
 * Turns a press on the page into a gesture that selects, moves, sizes, draws or opens the lens.
 * chooseGesture picks it from the current tool and from what lies under the mouse, and returns
 * null when the press is already dealt with. The gesture then follows the mouse with move() and
 * paint(), and ends in release() or cancel(). Objects are created or changed only in finish(),
 * which release() calls, while the selection may already change at the press.
 */
#include "controls/form.h"
#include "editor/create.h"
#include "editor/moving.h"
#include "editor/selection.h"
#include "lvdesign/digitalabel.h"
#include "lvdesign/mainwindow.h"
#include "lvdesign/objectdialogs.h"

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
    // Final, so a subclass supplies only finish(). The selection tool comes back after a failed
    // finish() too.
    void release(const Pointer &pointer) final
    {
        Form::attempt(&main, [&] { return finish(pointer); });
        main.setTool(QLatin1String(SelectionTool));
    }
    // finish() is not called here, so whatever outline was being dragged is dropped.
    void cancel() override
    {
        main.setTool(QLatin1String(SelectionTool));
        main.editor.tell(PageChange::Selection); // the status bar shows the outline
    }

protected:
    virtual Result<> finish(const Pointer &pointer) = 0;
    // Readout 1 takes the corner and readout 2 the size; Band uses the same two for its start and
    // end points.
    void showOutline(const QRect &outline)
    {
        main.ShowReadout(1, outline.x(), false, outline.y());
        main.ShowReadout(2, outline.width(), false, outline.height());
    }

    TFrmMain &main;
};

void drawOutline(QPainter &painter, const QRect &outline)
{
    QPen pen = painter.pen();
    pen.setColor(Qt::darkGray);
    pen.setWidth(2);
    painter.setPen(pen);
    painter.drawRect(outline);
}

// Starts with both points equal, so a click without a drag ends as a band of no size. The points
// are protected because DrawObject stretches them in the same way.
class Band : public PageGesture
{
public:
    Band(TFrmMain &main, QPoint from) : PageGesture(main), from(from), to(from) {}
    void move(const Pointer &pointer) override
    {
        // finish() uses this same adjusted point, so the result agrees with what was drawn.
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
        // Dragging from (50, 40) to (20, 10) gives a size of (-30, -30); normalized() turns that
        // into a rectangle with positive sides.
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

// Reuses the dragging of Band, but paints the shape to be made and leaves the making to the
// function it was given.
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
    Result<> finish(const Pointer &) override
    {
        // The points go in the order they were drawn, not sorted, so create must accept an end
        // above or left of the start.
        const auto created = create(from, to);
        return created ? Result<>() : created.error();
    }

private:
    const bool isLine;
    const Create create;
};

// The lens opens when the button is released, so that the next release closes it.
class OpenLens : public PageGesture
{
public:
    using PageGesture::PageGesture;
    void move(const Pointer &) override {}

protected:
    Result<> finish(const Pointer &pointer) override
    {
        // The queued call runs after this gesture has ended, so it captures the window itself and
        // a copy of the point, nothing that belongs to the gesture. With main as its context it is
        // dropped if the window goes first.
        QMetaObject::invokeMethod(
            &main, [&main = main, at = pointer.at] { main.OpenMagnifier(at); }, Qt::QueuedConnection);
        return {};
    }
};

// A click that trembles moves nothing.
class Move : public PageGesture
{
public:
    // A double press fixes opensProperties for the whole gesture: move() then does nothing and
    // finish() opens the properties.
    Move(TFrmMain &main, const Pointer &pressed)
        : PageGesture(main), outline(main.editor, pressed.at), opensProperties(pressed.doubled)
    {
        since.start();
    }
    void move(const Pointer &pointer) override
    {
        constexpr int Trembling = 150; // ms
        // A move 120 ms after the press is ignored, one after 200 ms counts. Outside the page the
        // outline stays at its last place inside.
        if (opensProperties || since.elapsed() < Trembling || !isInForm(main.editor, pointer.at))
            return;
        // Once set, hasMoved stays set, so dragging back to the start still goes through commit().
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

// Unlike Move it has no delay and no flag for movement: the outline shows from the start, and each
// release commits it, even without a drag.
class Resize : public PageGesture
{
public:
    Resize(TFrmMain &main, const ObjectRecord &object, const QList<Handle> &held)
        : PageGesture(main), outline(main.editor, object, held)
    {
    }
    void move(const Pointer &pointer) override
    {
        if (!isInForm(main.editor, pointer.at))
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
};

// With the selection tool: what lies under the mouse is selected, moved or sized.
std::unique_ptr<Gesture> beginSelecting(TFrmMain &main, const Pointer &at)
{
    PageEditor &editor = main.editor;
    // Zero means that nothing was hit. The order of the tests below matters: Shift, right button,
    // handles, empty page, and only then the object itself.
    const int hit = HitTest(editor, at.at);
    // Shift adds or removes the object, but with the right button it does not remove one already
    // selected. No gesture follows.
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
    // Handles are tried before hit is looked at, so a press on one resizes even where HitTest
    // found no object. A double press skips them and goes on to the object.
    if (const ObjectRecord *only = editor.selection().size() == 1 ? editor.reference() : nullptr; only && !at.doubled)
        if (const QList<Handle> held = handlesAt(editor, *only, at.at); !held.isEmpty())
            return std::make_unique<Resize>(main, *only, held);
    // Control starts a band even on top of an object, where a plain press would move it.
    if (!hit || at.keys & Qt::ControlModifier) {
        editor.clearSelection();
        return std::make_unique<Band>(main, at.at);
    }
    // Pressing one of several selected objects keeps them all selected. This has to precede Move,
    // whose outline is taken from the editor when it is built.
    if (!editor.isSelected(hit))
        editor.select({hit});
    return std::make_unique<Move>(main, at);
}

std::unique_ptr<Gesture> beginDrawing(TFrmMain &main, QPoint at)
{
    // The functions below run at the release, after this one has returned. What they capture by
    // reference must therefore outlive it, as the editor and the window do; a local such as tool
    // must not be used in them.
    PageEditor &editor = main.editor;
    const QString tool = main.tool();
    if (tool == QLatin1String("btnzoom"))
        return std::make_unique<OpenLens>(main);
    if (tool == QLatin1String("btnbox"))
        return std::make_unique<DrawObject>(main, at, false,
                                            [&](QPoint from, QPoint to) { return CreateBoxObject(editor, from, to); });
    if (tool == QLatin1String("btnline"))
        return std::make_unique<DrawObject>(main, at, true,
                                            [&](QPoint from, QPoint to) { return CreateLineObject(editor, from, to); });
    // Only the starting point counts for an image; the size of the drawn rectangle is not used.
    if (tool == QLatin1String("btnimage"))
        return std::make_unique<DrawObject>(main, at, false,
                                            [&](QPoint from, QPoint) { return insertImage(main, from); });
    // Every remaining tool makes a label. Its text is asked for at the release, and an empty or
    // dismissed answer creates nothing.
    return std::make_unique<DrawObject>(main, at, false, [&](QPoint from, QPoint to) -> Result<int> {
        const auto text = TFrmDigitaLabel::ask(*main.canvas(), from);
        if (!text || text->isEmpty())
            return Error::givenUp();
        return CreateLabelObject(editor, from, to, *text);
    });
}

} // namespace

// What a press on the page begins: by the tool, and by what lies under the mouse.
std::unique_ptr<Gesture> TFrmMain::chooseGesture(const Pointer &at)
{
    // While the project is being saved a press has no effect at all.
    if (project.Saving)
        return nullptr;
    editor.PasteCount = 0;
    closeFloating();
    // A press outside the page also gives up the drawing tool.
    if (!isInForm(editor, at.at)) {
        editor.clearSelection();
        setTool(QLatin1String(SelectionTool));
        return nullptr;
    }
    if (tool() == QLatin1String(SelectionTool))
        return beginSelecting(*this, at);
    if (at.button == Qt::LeftButton)
        return beginDrawing(*this, at.at);
    // Another button than the left one abandons the drawing tool instead of drawing.
    setTool(QLatin1String(SelectionTool));
    return nullptr;
}

// Over the handles of the selected object the mouse tells what a press would do.
void TFrmMain::showCursor(QPoint at)
{
    Qt::CursorShape shape = Qt::ArrowCursor;
    if (!isInForm(editor, at)) {
        shape = tool() == QLatin1String(SelectionTool) ? Qt::ArrowCursor : Qt::ForbiddenCursor;
    } else if (tool() != QLatin1String(SelectionTool)) {
        shape = Qt::CrossCursor;
    } else if (const ObjectRecord *only = editor.selection().size() == 1 ? editor.reference() : nullptr) {
        // Indexed by the handle's number, so the order must match Handle and the numbers must stay
        // within 0 to 7. Opposite handles share a shape, as 0 and 7 do.
        static constexpr Qt::CursorShape shapes[] = {Qt::SizeFDiagCursor, Qt::SizeVerCursor,  Qt::SizeBDiagCursor,
                                                     Qt::SizeHorCursor,   Qt::SizeHorCursor,  Qt::SizeBDiagCursor,
                                                     Qt::SizeVerCursor,   Qt::SizeFDiagCursor};
        // Where several handles overlap, the last one decides the shape.
        if (const QList<Handle> held = handlesAt(editor, *only, at); !held.isEmpty())
            shape = shapes[held.last()];
    }
    // Sets the cursor only on a change, not at every mouse movement.
    if (page->cursor().shape() != shape)
        page->setCursor(shape);
}

} // namespace lvdesign
