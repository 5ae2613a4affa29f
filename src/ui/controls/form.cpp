#include "controls/form.h"

#include "controls/linebox.h"
#include "controls/refusal.h"
#include "controls/refusednumber.h"
#include "platform/messages.h"
#include "unfocused.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTimer>

std::function<void(const QString &)> Form::showHelp;

Form::Form(const QString &title, QWidget *owner) : QDialog(owner), lateRefusal(new QTimer(this))
{
    setWindowTitle(title);
    places.push_back({.grid = openGrid(this), .root = true});
    lateRefusal->setSingleShot(true);
    connect(lateRefusal, &QTimer::timeout, this, [this] { finishTyping(); });
}

// What the controls tell on their way out would reach values that are gone.
Form::~Form()
{
    for (const QObject *child : findChildren<QObject *>())
        child->disconnect(this);
    for (const QPointer<Dataset> &rows : datasets)
        if (rows)
            rows->disconnect(this);
}

void Form::attempt(const Handler &work)
{
    attempt(this, work);
}

void Form::attempt(QWidget *owner, const Handler &work)
{
    QString failure;
    MessageKind kind = MessageKind::Warning;
    try {
        if (const auto done = work(); !done && !done.error().silent) {
            failure = done.error().text;
            if (done.error().refusesValue)
                kind = MessageKind::Refusal;
        }
    } catch (const std::exception &error) {
        failure = QStringLiteral("Erro interno: %1").arg(QString::fromUtf8(error.what()));
    }
    if (!failure.isEmpty())
        messages().tell(owner, kind, failure, {});
}

static bool turnsByWheel(const QObject *box)
{
    return qobject_cast<const QComboBox *>(box) || qobject_cast<const QAbstractSpinBox *>(box);
}

// The wheel scrolls; it must not change values in passing. Boxes that it turns would get the keyboard from it before
// the filter is asked.
static void keepFromWheel(Form &form)
{
    for (QWidget *box : form.findChildren<QWidget *>()) {
        if (box->focusPolicy() != Qt::WheelFocus || !turnsByWheel(box))
            continue;
        box->setFocusPolicy(Qt::StrongFocus);
        box->installEventFilter(&form);
    }
}

void Form::setVisible(bool visible)
{
    if (visible && !isVisible()) {
        changed();
        ensurePolished();
        measureAgain();
        if (!std::exchange(isArranged, true)) {
            alignBoxes();
            fitScreen();
            keepFromWheel(*this);
        }
        enterFirst();
    }
    const QWidget *active = QApplication::activeWindow();
    const bool isEarly = !visible && isVisible() && parentWidget() && !(active && active->isVisible());
    QDialog::setVisible(visible);
    // Behind a message that has just closed, window systems are still about to give the keyboard to this form, and then
    // nobody gets it.
    if (isEarly && QApplication::applicationState() == Qt::ApplicationActive)
        parentWidget()->activateWindow();
}

// As by the tab key, which selects a number: what is typed first replaces it.
void Form::enterFirst()
{
    if (focusWidget())
        return;
    QWidget *const first = reachedFrom(*this, nextInFocusChain()), *const box = typedInFrom(*this, first);
    if (box != first || !qobject_cast<QPushButton *>(box)) // among buttons the default one has the focus
        box->setFocus(Qt::TabFocusReason);
}

QSize Form::sizeHint() const
{
    QFont bold = font();
    bold.setBold(true);
    const int buttons = 4 * style()->pixelMetric(QStyle::PM_TitleBarHeight);
    return QDialog::sizeHint().expandedTo({QFontMetrics(bold).horizontalAdvance(windowTitle()) + buttons, 0});
}

void Form::changed()
{
    renew({});
}

// Derives everything from the values and shows them, but for the box being typed in.
void Form::renew(const QWidget *except)
{
    if (busy)
        return;
    const QScopedValueRollback<bool> quiet(busy, true);
    refresh();
    for (const Field &field : fields)
        if (field.control && field.control != typing && field.control != except)
            field.show();
    for (const auto &[button, rows] : rowButtons) {
        const bool open = rows && rows->state() != Dataset::State::Browse && rows->state() != Dataset::State::Closed;
        button->setEnabled(open);
        if (open && button->autoDefault() && button->isVisible() && !button->isDefault())
            button->setDefault(true); // Enter confirms the row of the tab in front
    }
    for (QPushButton *button : closeButtons)
        button->setEnabled(!isPending());
}

bool Form::isPending() const
{
    return std::any_of(datasets.begin(), datasets.end(), [](const QPointer<Dataset> &rows) {
        return rows && (rows->state() == Dataset::State::Edit || rows->state() == Dataset::State::Insert);
    });
}

void Form::follow(Dataset &rows)
{
    if (std::find(datasets.begin(), datasets.end(), &rows) != datasets.end())
        return;
    datasets.emplace_back(&rows);
    connect(&rows, &Dataset::stateChanged, this, &Form::changed);
    connect(&rows, &Dataset::rowChanged, this, &Form::changed);
    connect(&rows, &Dataset::cellChanged, this, &Form::changed);
}

void Form::keep(QWidget *control, Dataset *rows, std::function<void()> giveBack, std::function<void()> show)
{
    if (rows)
        follow(*rows);
    else
        kept.push_back(std::move(giveBack));
    fields.push_back({control, std::move(show)});
    const QScopedValueRollback<bool> quiet(busy, true);
    fields.back().show();
    control->installEventFilter(this);
}

static bool isTypedIn(const QWidget *control)
{
    return qobject_cast<const QLineEdit *>(control) || qobject_cast<const QAbstractSpinBox *>(control) ||
           qobject_cast<const QPlainTextEdit *>(control);
}

// The user changed a control: its value is stored first, then everything that depends on it follows.
void Form::edited(QWidget *control, const std::function<void()> &store)
{
    {
        const QScopedValueRollback<bool> quiet(busy, true);
        store();
    }
    if (typing != control)
        finishTyping(false, control);
    if (isTypedIn(control))
        typing = control;
    renew(control);
    if (live)
        attempt(live);
}

void Form::onLeave(QWidget *control, const Handler &work)
{
    leaves.emplace_back(control, work);
}

// The window may not be active yet, so that the focus alone selects nothing.
static void enterAgain(QWidget *box)
{
    box->setFocus();
    auto *spin = qobject_cast<QAbstractSpinBox *>(box);
    if (auto *line = dynamic_cast<LineBox *>(spin ? spin->findChild<QLineEdit *>() : box))
        line->offer();
}

bool Form::finishTyping(bool later, const QWidget *except)
{
    lateRefusal->stop();
    QWidget *const box = typing;
    if (!box)
        return true;
    if (auto *spin = qobject_cast<QAbstractSpinBox *>(box)) {
        spin->interpretText(); // what was typed is brought within the limits
        if (auto *number = dynamic_cast<RefusedNumber *>(spin); number && refusal.isEmpty())
            refusal = number->takeReason();
    }
    if (!refusal.isEmpty()) {
        if (later) {
            lateRefusal->start(0);
            return false;
        }
        attempt([this]() -> Result<> { return Error::refusal({std::exchange(refusal, {})}); });
        enterAgain(box);
        return false;
    }
    bool corrected = false;
    for (const auto &[control, work] : leaves) {
        if (control != box)
            continue;
        const QScopedValueRollback<bool> quiet(busy, true);
        if (const auto done = work(); !done) {
            if (later) {
                lateRefusal->start(0); // no message box while the focus is on its way
                return false;
            }
            attempt([&]() -> Result<> { return Error::refusal(done.error()); });
            enterAgain(box);
            return false;
        }
        corrected = true;
    }
    typing = nullptr;
    renew(except);
    if (corrected && live)
        attempt(live);
    return true;
}

bool Form::eventFilter(QObject *object, QEvent *event)
{
    auto *control = qobject_cast<QWidget *>(object);
    if (event->type() == QEvent::FocusOut && control && control == typing) {
        const auto *focus = static_cast<QFocusEvent *>(event);
        // A button that is being pressed asks for itself, and Cancel wants no checks.
        const bool pressed = focus->reason() == Qt::MouseFocusReason && qobject_cast<QPushButton *>(focusWidget());
        if (leavesField(focus) && !pressed)
            finishTyping(true);
    }
    if (event->type() == QEvent::EnabledChange && control)
        if (QLabel *caption = captionOf(control))
            caption->setEnabled(control->isEnabledTo(control->parentWidget()));
    if (event->type() == QEvent::Wheel && turnsByWheel(object) && !control->hasFocus()) {
        event->ignore();
        return true;
    }
    return QDialog::eventFilter(object, event);
}

void Form::onClick(QAbstractButton *button, const Handler &work)
{
    connect(button, &QAbstractButton::clicked, this, [this, work] {
        const QPointer<Form> alive(this);
        if (!finishTyping())
            return;
        bool done = false;
        attempt([&] {
            auto result = work();
            done = bool(result);
            return result;
        });
        if (!alive)
            return;
        typing = nullptr;
        changed();
        if (done && live && isVisible())
            attempt(live);
    });
}

QPushButton *Form::confirm(const QString &name, const QString &caption, const Handler &work)
{
    QPushButton *push = bottomButton(name, caption);
    push->setDefault(true);
    onClick(push, [this, work]() -> Result<> {
        for (const auto &store : stores)
            store();
        if (auto done = work ? work() : Result<>(); !done)
            return done;
        for (const auto &rows : datasets)
            if (auto posted = rows ? rows->post() : Result<>(); !posted)
                return posted;
        accept();
        return {};
    });
    return push;
}

void Form::cancel(const QString &name, const QString &caption)
{
    givesBack = true;
    leave(name, caption);
}

void Form::leave(const QString &name, const QString &caption)
{
    connect(bottomButton(name, caption), &QPushButton::clicked, this, [this] {
        for (const auto &rows : datasets)
            if (rows)
                rows->cancel();
        reject();
    });
}

void Form::finish(const QString &name, const QString &caption)
{
    QPushButton *push = bottomButton(name, caption);
    closeButtons.emplace_back(push);
    onClick(push, [this]() -> Result<> {
        QDialog::accept();
        return {};
    });
}

void Form::reject()
{
    if (isPending()) {
        messages().warn(this, pendingText);
        return;
    }
    typing = nullptr;
    if (givesBack) {
        const QScopedValueRollback<bool> quiet(busy, true);
        for (auto giveBack = kept.rbegin(); giveBack != kept.rend(); ++giveBack) // what was there first was whole
            (*giveBack)();
    }
    QDialog::reject();
}

QPushButton *Form::action(const QString &name, const QString &caption, const Handler &work)
{
    QPushButton *push = bottomButton(name, caption, true);
    onClick(push, work);
    return push;
}

void Form::confirmRow(const QString &name, const QString &caption, Dataset &rows, const Handler &work)
{
    follow(rows);
    QPushButton *push = bottomButton(name, caption);
    push->setAutoDefault(true);
    rowButtons.emplace_back(push, &rows);
    onClick(push, [&rows, work]() -> Result<> {
        if (auto done = work ? work() : Result<>(); !done)
            return done;
        return rows.post();
    });
}

void Form::cancelRow(const QString &name, const QString &caption, Dataset &rows)
{
    follow(rows);
    QPushButton *push = bottomButton(name, caption);
    rowButtons.emplace_back(push, &rows);
    connect(push, &QPushButton::clicked, this, [this, &rows] {
        typing = nullptr;
        rows.cancel();
        changed();
    });
}

void Form::keepRow(Dataset &rows)
{
    follow(rows);
    const Schema &schema = rows.table()->schema();
    QVariantList cells;
    for (const ColumnDefinition &column : schema.columns)
        cells += rows.value(column.name);
    kept.push_back([&rows, cells, row = rows.bookmark()] {
        if (!rows.goTo(row))
            return;
        const Schema &schema = rows.table()->schema();
        for (size_t i = 0; i < schema.columns.size(); ++i)
            if (const QString &column = schema.columns[i].name; rows.value(column) != cells[qsizetype(i)])
                rows.set(column, cells[qsizetype(i)]);
        if (!rows.post())
            rows.cancel();
    });
}

void Form::help(const QString &name, const QString &caption)
{
    connect(bottomButton(name, caption), &QPushButton::clicked, this, [this] {
        if (showHelp)
            showHelp(topicName);
    });
}

void Form::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F1 && showHelp) {
        showHelp(topicName);
        return;
    }
    QDialog::keyPressEvent(event);
}
