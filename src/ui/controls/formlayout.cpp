#include "controls/form.h"

#include "controls/screenroom.h"
#include "platform/messages.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QStackedWidget>
#include <QTabWidget>

#include <algorithm>
#include <map>

// Whether a control in it takes any height that is there. The layout itself would count the room below the fields too.
static bool wantsHeight(const QLayout *layout)
{
    for (int i = 0; i < layout->count(); ++i) {
        QLayoutItem *item = layout->itemAt(i);
        const QWidget *widget = item->widget();
        const QLayout *inner = widget ? widget->layout() : item->layout();
        if (inner ? wantsHeight(inner) : widget && widget->sizePolicy().verticalPolicy() & QSizePolicy::ExpandFlag)
            return true;
    }
    return false;
}

// Captions, controls, units.
QGridLayout *Form::openGrid(QWidget *inside)
{
    auto *grid = inside ? new QGridLayout(inside) : new QGridLayout;
    grid->setColumnStretch(1, 1);
    return grid;
}

// The first caption of a line stands among those above and below, so that all boxes begin at one place.
static void captionBefore(QGridLayout *grid, QLayout *line, QWidget *caption)
{
    int row = 0, column = 0, rows = 0, columns = 0;
    grid->getItemPosition(grid->indexOf(line), &row, &column, &rows, &columns);
    grid->removeItem(line);
    grid->addWidget(caption, row, 0);
    grid->addLayout(line, row, 1, 1, 2);
}

void Form::reachLast(QWidget *control)
{
    QWidget *last = previousInFocusChain();
    if (last == control || control->isAncestorOf(last))
        return;
    const auto isReached = [](const QWidget *part) {
        const bool isChoice = qobject_cast<const QRadioButton *>(part); // reached once it is the chosen one
        return (part->focusPolicy() & Qt::TabFocus || isChoice) && !part->focusProxy();
    };
    QWidgetList others, parts;
    for (QWidget *part = nextInFocusChain(); part != this; part = part->nextInFocusChain())
        if (isReached(part))
            (part == control || control->isAncestorOf(part) ? parts : others) += part;
    if (others.isEmpty() || parts.isEmpty()) // one without an owner comes last when it is placed
        return;
    last = others.last();
    for (QWidget *part : parts) {
        // The order is a ring: what stands first follows the last one already, and has to leave its place before.
        setTabOrder(others.first(), part);
        setTabOrder(last, part);
        last = part;
    }
}

QWidget *Form::field(const QString &name, const QString &caption, QWidget *control)
{
    control->setObjectName(name);
    control->installEventFilter(this);
    reachLast(control);
    Place &place = places.back();
    QLabel *label = nullptr;
    if (!caption.isEmpty()) {
        label = new QLabel(caption, this);
        // Letters are drawn a little wider than they are measured.
        label->setMinimumWidth(label->sizeHint().width() + 4);
        label->setBuddy(control);
    }
    QLabel *const ofLine = std::exchange(place.caption, nullptr);
    if (ofLine && !label)
        ofLine->setBuddy(control);
    if (QLabel *said = label ? label : ofLine)
        said->setEnabled(control->isEnabledTo(control->parentWidget()));
    if (place.line) {
        if (label && place.line->count() == 0 && !ofLine)
            captionBefore(places[places.size() - 2].grid, place.line, label);
        else if (label)
            place.line->addWidget(label);
        // So does a check box that says what the box beside it is for.
        QWidget *const before = place.line->count() == 1 ? place.line->itemAt(0)->widget() : nullptr;
        if (qobject_cast<QCheckBox *>(before) && !label && !qobject_cast<QAbstractButton *>(control)) {
            place.line->removeWidget(before);
            captionBefore(places[places.size() - 2].grid, place.line, before);
        }
        place.line->addWidget(control);
        return control;
    }
    const int row = place.grid->rowCount();
    if (label) // beside the first line of a tall control
        place.grid->addWidget(label, row, 0,
                              control->sizePolicy().verticalPolicy() & QSizePolicy::ExpandFlag ? Qt::AlignTop
                                                                                               : Qt::Alignment());
    // A button keeps its size; everything else takes the width.
    const Qt::Alignment across = qobject_cast<QPushButton *>(control) ? Qt::AlignLeft : Qt::Alignment();
    place.grid->addWidget(control, row, label ? 1 : 0, 1, label ? 2 : 3, across);
    return control;
}

QLabel *Form::captionOf(const QWidget *control) const
{
    const QList<QLabel *> labels = findChildren<QLabel *>();
    const auto found =
        std::ranges::find_if(labels, [control](const QLabel *label) { return label->buddy() == control; });
    return found == labels.end() ? nullptr : *found;
}

// Lines that are broken keep the height they need; layouts squeeze them.
class Note : public QLabel
{
public:
    using QLabel::QLabel;
    QSize minimumSizeHint() const override
    {
        QSize least = QLabel::minimumSizeHint();
        if (wordWrap() && isVisible()) // before, it has no width yet
            least.setHeight(heightForWidth(width()));
        return least;
    }

protected:
    void resizeEvent(QResizeEvent *event) override
    {
        QLabel::resizeEvent(event);
        updateGeometry();
    }
};

QLabel *Form::note(const QString &text)
{
    auto *label = new Note(text, this);
    addBelow(label);
    return label;
}

QLabel *Form::unit(QWidget *control, const QString &text)
{
    auto *label = new QLabel(text, this);
    const Place &place = places.back();
    if (place.line) {
        place.line->insertWidget(place.line->indexOf(control) + 1, label);
        return label;
    }
    int row = 0, column = 0, rows = 0, columns = 0;
    place.grid->getItemPosition(place.grid->indexOf(control), &row, &column, &rows, &columns);
    place.grid->addWidget(control, row, 1);
    place.grid->addWidget(label, row, 2);
    return label;
}

// A container takes the whole width of the place it stands in.
void Form::addBelow(QWidget *container)
{
    Place &place = places.back();
    if (place.line)
        place.line->addWidget(container);
    else
        place.grid->addWidget(container, place.grid->rowCount(), 0, 1, 3);
}

// Room that no field wants stays below the last one.
void Form::closePlace()
{
    QGridLayout *grid = places.back().grid;
    if (grid && !places.back().buttons && !wantsHeight(grid)) // buttons have it above them
        grid->setRowStretch(grid->rowCount(), 1);
    places.pop_back();
}

void Form::beginGroup(const QString &caption)
{
    auto *box = new QGroupBox(caption, this);
    addBelow(box);
    places.push_back({.grid = openGrid(box)});
}

void Form::endGroup()
{
    closePlace();
}

void Form::beginColumns()
{
    auto *beside = new QWidget(this);
    addBelow(beside);
    auto *columns = new QHBoxLayout(beside);
    columns->setContentsMargins({});
    places.push_back({.line = columns});
    QGridLayout *first = openGrid(nullptr);
    columns->addLayout(first);
    places.push_back({.grid = first});
}

void Form::nextColumn()
{
    closePlace();
    QGridLayout *next = openGrid(nullptr);
    places.back().line->addSpacing(fontMetrics().height() / 2); // a wider spacing would also part the rows
    places.back().line->addLayout(next);
    places.push_back({.grid = next});
}

void Form::endColumns()
{
    closePlace();
    places.pop_back();
}

void Form::beginLine(const QString &caption)
{
    auto *line = new QHBoxLayout;
    QGridLayout *grid = places.back().grid;
    const int row = grid->rowCount();
    auto *label = caption.isEmpty() ? nullptr : new QLabel(caption, this);
    if (label)
        grid->addWidget(label, row, 0);
    grid->addLayout(line, row, caption.isEmpty() ? 0 : 1, 1, caption.isEmpty() ? 3 : 2);
    places.push_back({.line = line, .caption = label});
}

void Form::endLine()
{
    places.back().line->addStretch(1);
    places.pop_back();
}

QWidget *Form::beginTab(const QString &name, const QString &caption)
{
    if (!places.back().tabs) {
        auto *tabs = new QTabWidget(this);
        addBelow(tabs);
        places.back().tabs = tabs;
        connect(tabs, &QTabWidget::currentChanged, this, [this, tabs, shown = 0](int index) mutable {
            if (index == shown)
                return;
            // The box that was left may refuse, and a row that is half typed never slips past its checks.
            const bool pending = isPending();
            if (pending || !finishTyping()) {
                const QSignalBlocker quiet(tabs);
                tabs->setCurrentIndex(shown);
                if (pending)
                    messages().warn(this, pendingText);
                return;
            }
            shown = index;
            changed();
        });
    }
    auto *page = new QWidget(this);
    page->setObjectName(name);
    places.back().tabs->addTab(page, caption);
    places.push_back({.grid = openGrid(page), .root = true});
    return page;
}

void Form::endTab()
{
    while (!places.back().root)
        closePlace();
    if (places.back().buttons)
        tabPlaces.push_back(places.back());
    closePlace();
}

void Form::beginPanel(const QString &name)
{
    if (!places.back().panels) {
        auto *panels = new QStackedWidget(this);
        addBelow(panels);
        places.back().panels = panels;
    }
    auto *panel = new QWidget(this);
    panel->setObjectName(name);
    places.back().panels->addWidget(panel);
    QGridLayout *around = places.back().grid;
    places.push_back({.grid = openGrid(panel)});
    if (around)
        panelGrids.emplace_back(places.back().grid, around);
    places.back().grid->setContentsMargins({});
}

void Form::endPanel()
{
    closePlace();
}

void Form::showPanel(const QString &name)
{
    auto *panel = findChild<QWidget *>(name);
    if (auto *panels = panel ? qobject_cast<QStackedWidget *>(panel->parentWidget()) : nullptr)
        panels->setCurrentWidget(panel);
}

// Those that do something with the contents stand on the left, those that end the form on the right.
QPushButton *Form::bottomButton(const QString &name, const QString &caption, bool onTheLeft)
{
    while (!places.back().root)
        closePlace();
    Place &place = places.back();
    if (!place.buttons) {
        if (!wantsHeight(place.grid))
            place.grid->setRowStretch(place.grid->rowCount(), 1);
        place.grid->setRowMinimumHeight(place.grid->rowCount(), fontMetrics().height() / 3);
        place.buttons = new QHBoxLayout;
        place.buttons->addStretch(1);
        place.grid->addLayout(place.buttons, place.grid->rowCount(), 0, 1, 3);
    }
    auto *push = new QPushButton(caption, this);
    push->setObjectName(name);
    push->setAutoDefault(false);
    if (onTheLeft) {
        if (place.actions == 0)
            place.buttons->insertSpacing(0, fontMetrics().height());
        place.buttons->insertWidget(place.actions++, push);
        QWidget *before = push;
        for (int i = place.actions; i < place.buttons->count(); ++i)
            if (QWidget *next = place.buttons->itemAt(i)->widget()) {
                setTabOrder(before, next);
                before = next;
            }
    } else {
        place.buttons->addWidget(push);
    }
    return push;
}

// Buttons that stand one below the other have one width.
static void evenButtons(const QGridLayout *grid)
{
    std::map<int, QWidget *> stacked;
    for (int i = 0; i < grid->count(); ++i) {
        int row = 0, column = 0, rows = 0, columns = 0;
        grid->getItemPosition(i, &row, &column, &rows, &columns);
        if (auto *push = qobject_cast<QPushButton *>(grid->itemAt(i)->widget()); push && column == 0)
            stacked[row] = push;
    }
    for (auto first = stacked.begin(); first != stacked.end();) {
        int width = 0;
        auto next = first;
        for (int row = first->first; next != stacked.end() && next->first == row; ++next, ++row)
            width = std::max({width, next->second->sizeHint().width(), next->second->minimumWidth()});
        for (; first != next; ++first)
            first->second->setMinimumWidth(width);
    }
}

static int captionWidth(const QGridLayout *grid)
{
    int width = grid->columnMinimumWidth(0);
    for (int i = 0; i < grid->count(); ++i) {
        int row = 0, column = 0, rows = 0, columns = 0;
        grid->getItemPosition(i, &row, &column, &rows, &columns);
        if (const auto *label = qobject_cast<QLabel *>(grid->itemAt(i)->widget()); label && column == 0 && columns == 1)
            width = std::max({width, label->sizeHint().width(), label->minimumWidth()});
    }
    return width;
}

// Boxes that begin at almost one place look like a slip; far apart they are two things.
static void alignNear(const std::vector<QGridLayout *> &grids, int near)
{
    std::vector<int> widths;
    for (const QGridLayout *grid : grids)
        if (const int width = captionWidth(grid))
            widths.push_back(width);
    if (widths.empty() || std::ranges::max(widths) - std::ranges::min(widths) > near)
        return;
    for (QGridLayout *grid : grids)
        if (captionWidth(grid))
            grid->setColumnMinimumWidth(0, std::ranges::max(widths));
}

// The frames in a grid, one below the other, and what begins at its left edge: itself and the first of its columns.
static std::pair<std::vector<QGridLayout *>, std::vector<QGridLayout *>> gridsIn(QGridLayout *grid)
{
    std::vector<QGridLayout *> frames, left{grid};
    for (int i = 0; i < grid->count(); ++i) {
        const QWidget *inner = grid->itemAt(i)->widget();
        QLayout *layout = inner ? inner->layout() : nullptr;
        if (auto *framed = qobject_cast<QGridLayout *>(layout); framed && qobject_cast<const QGroupBox *>(inner))
            frames.push_back(framed);
        else if (const auto *columns = qobject_cast<QHBoxLayout *>(layout); columns && columns->count() > 0)
            if (auto *first = qobject_cast<QGridLayout *>(columns->itemAt(0)->layout()))
                left.push_back(first);
    }
    return {frames, left};
}

void Form::alignBoxes()
{
    const int near = 4 * fontMetrics().height();
    for (QGridLayout *grid : findChildren<QGridLayout *>()) {
        evenButtons(grid);
        const auto [frames, left] = gridsIn(grid);
        alignNear(frames, near);
        alignNear(left, near);
    }
    for (auto each = panelGrids.rbegin(); each != panelGrids.rend(); ++each) // the inner ones first
        each->second->setColumnMinimumWidth(0, std::max(captionWidth(each->first), captionWidth(each->second)));
    for (const auto &[panel, around] : panelGrids)
        panel->setColumnMinimumWidth(0, around->columnMinimumWidth(0));
}

// A hidden control that takes another size tells its own layout alone; the size of a form comes from all.
void Form::measureAgain()
{
    for (QLayout *inner : findChildren<QLayout *>())
        inner->invalidate();
    for (QWidget *inner : findChildren<QWidget *>())
        inner->updateGeometry();
}

static bool exceeds(QSize size, QSize room)
{
    return size.width() > room.width() || size.height() > room.height();
}

// What is larger than the screen scrolls; the buttons that end the form stay in sight.
void Form::fitScreen()
{
    const QSize room = screenRoom(*this);
    const QSize wanted = layout()->totalMinimumSize();
    if (exceeds(wanted, room)) {
        for (QTabWidget *tabs : findChildren<QTabWidget *>())
            tabs->setUsesScrollButtons(true); // also where there should have been room for all of them
        measureAgain();
    }
    const QSize least = layout()->totalMinimumSize();
    if (!exceeds(least, room)) {
        if (!testAttribute(Qt::WA_Resized)) // the toolkit would leave a large form two thirds of the screen
            resize(sizeHint().expandedTo(wanted).boundedTo(room));
        return;
    }
    QWidget *const chosen = focusWidget(); // loses the focus when it moves
    QSize largestTab;
    for (const Place &tab : tabPlaces)
        largestTab = largestTab.expandedTo(tab.grid->totalMinimumSize());
    for (const Place &tab : tabPlaces)
        if (exceeds(tab.grid->totalMinimumSize() + least - largestTab, room))
            scrollFields(tab);
    measureAgain();
    if (exceeds(layout()->totalMinimumSize(), room))
        scrollFields(places.front());
    if (chosen)
        chosen->setFocus(Qt::TabFocusReason);
    const int bars = 2 * style()->pixelMetric(QStyle::PM_ScrollBarExtent); // of a tab and of the form
    resize((least + QSize(bars, bars)).boundedTo(room));
}

void Form::scrollFields(const Place &above)
{
    QWidget *const owner = above.grid->parentWidget();
    auto *inside = new QWidget(owner); // from the start, which keeps the order of the tab key
    QGridLayout *fields = openGrid(inside);
    fields->setContentsMargins({});
    for (int row = 0; row < above.grid->rowCount(); ++row) {
        fields->setRowStretch(row, above.grid->rowStretch(row));
        above.grid->setRowStretch(row, 0);
    }
    fields->setColumnMinimumWidth(0, above.grid->columnMinimumWidth(0));
    above.grid->setColumnMinimumWidth(0, 0);
    for (int i = above.grid->count() - 1; i >= 0; --i) {
        int row = 0, column = 0, rows = 0, columns = 0;
        above.grid->getItemPosition(i, &row, &column, &rows, &columns);
        if (above.buttons && above.grid->itemAt(i) == above.buttons)
            continue;
        QLayoutItem *item = above.grid->takeAt(i);
        if (QLayout *inner = item->layout()) {
            fields->addLayout(inner, row, column, rows, columns, inner->alignment());
            continue;
        }
        if (QWidget *widget = item->widget())
            fields->addWidget(widget, row, column, rows, columns, item->alignment());
        delete item;
    }
    auto *area = new QScrollArea(owner);
    area->setObjectName("campos_rolam");
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(inside);
    for (QWidget *plain : {inside, area->viewport()}) // a tab has a colour of its own
        plain->setAutoFillBackground(false);
    above.grid->addWidget(area, 0, 0, 1, 3);
    above.grid->setRowStretch(0, 1);
}
