#include "controls/form.h"

#include "platform/messages.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>
#include <QTabWidget>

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

QWidget *Form::field(const QString &name, const QString &caption, QWidget *control)
{
    control->setObjectName(name);
    Place &place = places.back();
    QLabel *label = nullptr;
    if (!caption.isEmpty()) {
        label = new QLabel(caption, this);
        // Letters are drawn a little wider than they are measured.
        label->setMinimumWidth(label->sizeHint().width() + 4);
        label->setBuddy(control);
    }
    if (place.line) {
        if (label)
            place.line->addWidget(label);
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

QLabel *Form::note(const QString &text)
{
    auto *label = new QLabel(text, this);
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
    if (grid && !wantsHeight(grid))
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
    if (!caption.isEmpty())
        grid->addWidget(new QLabel(caption, this), row, 0);
    grid->addLayout(line, row, caption.isEmpty() ? 0 : 1, 1, caption.isEmpty() ? 3 : 2);
    places.push_back({.line = line});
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
    places.push_back({.grid = openGrid(panel)});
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
        place.buttons = new QHBoxLayout;
        place.buttons->addStretch(1);
        place.grid->addLayout(place.buttons, place.grid->rowCount(), 0, 1, 3);
    }
    auto *push = new QPushButton(caption, this);
    push->setObjectName(name);
    push->setAutoDefault(false);
    if (onTheLeft)
        place.buttons->insertWidget(place.actions++, push);
    else
        place.buttons->addWidget(push);
    return push;
}
