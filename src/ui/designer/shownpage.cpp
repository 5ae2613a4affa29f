#include "designer/fieldpicker.h"
#include "designer/mainwindow.h"
#include "designer/ruler.h"
#include "editor/guides.h"
#include "editor/readout.h"
#include "store/columns.h"

#include <QComboBox>
#include <QLabel>
#include <QScrollArea>
#include <QScrollBar>

#include <algorithm>
#include <utility>

namespace lvdesign {

void TFrmMain::follow(PageChanges what, const QList<int> &objects)
{
    picture.follow(what, objects);
    if (what & (PageChange::Page | PageChange::Project))
        showPage();
    else if (what & PageChange::Objects)
        page->refresh();
    page->update();
    showTitle();
    commands->update();
}

void TFrmMain::showPage()
{
    const bool open = editor.page().code != 0;
    delete picker; // its fields are those of the page before
    if (open)
        dropAnchorsOutside(editor);
    const QSize size = open ? QSize(editor.page().x.width, editor.page().x.height) : QSize();
    if (size != page->page())
        page->setPage(size, [this](Canvas &canvas) {
            picture.compose(canvas);
            QTimer::singleShot(0, this, &TFrmMain::showTitle); // composing measures objects that size themselves
        });
    page->refresh();
    page->setVisible(open);
    nothingOpen->setVisible(!open);
    fillPageList();
    HOR->update();
    VER->update();
    showTitle();
    commands->update();
    if (std::exchange(shownPage, editor.page().code) != editor.page().code)
        showFirstObject();
}

void TFrmMain::fillPageList()
{
    pagelist->clear();
    pagelist->setEnabled(project.isOpen());
    if (!project.isOpen())
        return;
    Dataset pages(project.Page.table());
    (void)pages.setOrder(project.Page.order());
    for (bool more = pages.first(); more; more = pages.next())
        pagelist->addItem(pages.text(PAGE::DESCRIPTION), pages.integer(PAGE::CODPAGE));
    pagelist->setCurrentIndex(pagelist->findData(editor.page().code));
}

void TFrmMain::showTitle()
{
    state = commandStateOf(editor.selectedObjects());
    QString title = edition == Forms ? QStringLiteral("Lumivarta Formakit") : QStringLiteral("Lumivarta Design");
    if (project.isOpen()) {
        title += QStringLiteral(" <%1>").arg(editor.projectRecord().description);
        if (const QString &file = project.OpenProjectFile; !file.isEmpty())
            title += QStringLiteral(" <%1>").arg(file);
    }
    setWindowTitle(title);
    panels[0]->setText(QStringLiteral("PAGE: ") + editor.page().description);
    const ObjectRecord *only = editor.selection().size() == 1 ? editor.reference() : nullptr;
    QString name = "OBJECT: ";
    if (only) {
        name += only->description.trimmed();
        if (only->editType == 'S')
            name += QStringLiteral(" (%1)").arg(only->fieldName.trimmed());
    }
    panels[1]->setText(name);
    ShowReadout(1, only ? only->left : -1, false, only ? only->top : -1);
    ShowReadout(2, only ? only->width : -1, false, only ? only->height : -1);
}

void TFrmMain::ShowReadout(int panel, int a, bool onlyWhenNothingSelected, int b)
{
    if (onlyWhenNothingSelected && !editor.selection().isEmpty())
        return;
    QString text = panel == 1 ? QStringLiteral("POS: ") : QStringLiteral("DIM: ");
    if (a >= 0 && b >= 0)
        text += readoutText(settings.MeasureUnit, a, b);
    panels[panel == 1 ? 2 : 3]->setText(text);
}

void TFrmMain::scrollTo(QPoint corner)
{
    fundo->horizontalScrollBar()->setValue(corner.x());
    fundo->verticalScrollBar()->setValue(corner.y());
}

// The first object, when it lies further down than the view reaches: a slip at the foot of its sheet.
void TFrmMain::showFirstObject()
{
    constexpr int Above = 24;
    const auto first = std::ranges::min_element(editor.objects(), {}, &ObjectRecord::top);
    const int top = first == editor.objects().end() ? 0 : page->toWidget(QPointF(0, first->top)).toPoint().y();
    scrollTo({0, top > fundo->viewport()->height() - Above ? top - Above : 0});
}

void TFrmMain::keepVisible(QPoint at)
{
    constexpr int Near = 24, Pace = 15; // ms
    const QPoint dot = page->toWidget(QPointF(at)).toPoint() + page->pos();
    const auto towards = [](int dot, int before, int length, int scrolling) {
        const int edge = dot > length - Near ? 1 : dot < Near ? -1 : 0;
        const int moved = dot - before;
        return edge * moved > 0 || (moved == 0 && edge == scrolling) ? edge : 0;
    };
    const QSize view = fundo->viewport()->size();
    scrolling = {towards(dot.x(), dragged.x(), view.width(), scrolling.x()),
                 towards(dot.y(), dragged.y(), view.height(), scrolling.y())};
    dragged = dot;
    if (!scrolling.isNull() && !scrollPace.isActive())
        scrollPace.start(Pace);
}

// A step of the grid, and the gesture goes on under the mouse that rests.
void TFrmMain::scrollOn()
{
    const QPoint before = page->pos(), by = scrolling * gridStep(editor.projectRecord());
    if (page->hasGesture() && !by.isNull())
        scrollTo(QPoint(fundo->horizontalScrollBar()->value(), fundo->verticalScrollBar()->value()) + by);
    if (page->pos() == before) { // the end of the page, or of the gesture
        scrollPace.stop();
        scrolling = {};
        return;
    }
    page->follow({.at = page->toPage(QPointF(dragged - page->pos()))}, Qt::AllButtons);
}

} // namespace lvdesign
