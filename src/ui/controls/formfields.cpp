#include "controls/form.h"

#include "controls/linebox.h"
#include "controls/memobox.h"
#include "controls/numedit.h"
#include "controls/refusednumber.h"
#include "controls/textrule.h"
#include "numberbox.h"
#include "platform/numberformat.h"
#include "platform/typednumber.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QRadioButton>

// A box tells of a number when it is one that it takes; the row and the form must know sooner.
void Form::watchTyping(QWidget *box, Dataset *rows)
{
    auto *line = qobject_cast<QLineEdit *>(box);
    connect(line ? line : box->findChild<QLineEdit *>(), &QLineEdit::textEdited, this,
            [this, box, rows = QPointer(rows)] {
                typing = box;
                refusal.clear();
                if (auto *number = dynamic_cast<RefusedNumber *>(box))
                    (void)number->takeReason();
                if (rows)
                    rows->edit();
            });
}

QSpinBox *Form::number(const QString &name, const QString &caption, const Value<int> &value, int least, int most)
{
    auto *box = new NumberBox(this);
    box->setRange(least, most);
    bind<int>(box, value, [box](int now) { box->setValue(now); });
    connect(box, &QSpinBox::valueChanged, this, [=, this](int now) { take(box, value, now); });
    watchTyping(box, value.rows());
    field(name, caption, box);
    return box;
}

TNumEdit *Form::decimal(const Value<double> &value, int decimals)
{
    auto *edit = new TNumEdit(this);
    edit->SetDecimals(decimals);
    bind<double>(edit, value, [edit](double now) { edit->SetValue(now); });
    connect(edit, &QLineEdit::textChanged, this, [=, this] { take(edit, value, edit->Value()); });
    watchTyping(edit, value.rows());
    onLeave(edit, [edit]() -> Result<> {
        const auto number = edit->ParseText(edit->text());
        return number ? Result<>() : number.error();
    });
    return edit;
}

TNumEdit *Form::decimal(const QString &name, const QString &caption, const Value<double> &value, int decimals)
{
    TNumEdit *edit = decimal(value, decimals);
    field(name, caption, edit);
    return edit;
}

QLineEdit *Form::optional(const QString &name, const QString &caption, const Value<std::optional<double>> &value,
                          int decimals)
{
    auto *edit = new LineBox(this);
    edit->setInputMethodHints(Qt::ImhPreferNumbers);
    edit->setAlignment(Qt::AlignRight);
    edit->setValidator(new NumberRule(edit));
    bind<std::optional<double>>(edit, value, [edit, decimals](const std::optional<double> &now) {
        const QString shown = now ? fixedNumber(*now, decimals, NumberFormat::brazilian()) : QString();
        if (edit->text() != shown)
            edit->setText(shown);
    });
    connect(edit, &QLineEdit::textChanged, this, [=, this](const QString &now) {
        const auto number = typedValue(now, decimals);
        take(edit, value, number ? std::optional(*number) : std::nullopt);
    });
    watchTyping(edit, value.rows());
    onLeave(edit, [edit, decimals]() -> Result<> {
        const auto number = typedValue(edit->text(), decimals);
        return number || edit->text().isEmpty() ? Result<>() : number.error();
    });
    field(name, caption, edit);
    return edit;
}

// As wide as what it takes, up to some 40 letters. Where there is less room it gives way.
class TextBox : public LineBox
{
public:
    using LineBox::LineBox;
    QSize sizeHint() const override
    {
        constexpr int Usual = 17, Widest = 40; // letters
        const int more = qBound(0, maxLength() - Usual, Widest - Usual);
        return QLineEdit::sizeHint() + QSize(more * fontMetrics().horizontalAdvance(u'x'), 0);
    }

protected:
    // What only a button fills doesn't look like a place to type.
    void changeEvent(QEvent *event) override
    {
        QLineEdit::changeEvent(event);
        if (event->type() != QEvent::ReadOnlyChange)
            return;
        QPalette colors;
        if (isReadOnly())
            colors.setColor(QPalette::Base, palette().color(QPalette::Window));
        setPalette(colors);
    }
};

QLineEdit *Form::text(const QString &name, const QString &caption, const Value<QString> &value, int longest)
{
    auto *edit = new TextBox(this);
    edit->setMaxLength(longest);
    edit->setValidator(new TextRule(edit));
    bind<QString>(edit, value, [edit](const QString &now) {
        if (edit->text() == now)
            return; // keeps the caret
        edit->setText(now);
        if (!edit->hasFocus())
            edit->setCursorPosition(0); // a long text shows its beginning
    });
    connect(edit, &QLineEdit::textChanged, this, [=, this](const QString &now) { take(edit, value, now); });
    field(name, caption, edit);
    return edit;
}

QLineEdit *Form::capitals(const QString &name, const QString &caption, const Value<QString> &value, int longest)
{
    QLineEdit *edit = text(name, caption, value, longest);
    edit->setValidator(new TextRule(edit, true));
    return edit;
}

QLineEdit *Form::identifier(const QString &name, const QString &caption, const Value<QString> &value, int longest)
{
    QLineEdit *edit = text(name, caption, value, longest);
    edit->setValidator(new NameRule(edit));
    return edit;
}

QLineEdit *Form::password(const QString &name, const QString &caption, const Value<QString> &value, int longest)
{
    QLineEdit *edit = text(name, caption, value, longest);
    edit->setEchoMode(QLineEdit::Password);
    return edit;
}

QPlainTextEdit *Form::memo(const QString &name, const QString &caption, const Value<QString> &value)
{
    auto *edit = new MemoBox(this);
    bind<QString>(edit, value, [edit](const QString &now) {
        if (edit->text() != now)
            edit->setPlainText(now);
    });
    connect(edit, &QPlainTextEdit::textChanged, this, [=, this] { take(edit, value, edit->text()); });
    field(name, caption, edit);
    return edit;
}

QCheckBox *Form::check(const QString &name, const QString &caption, const Value<bool> &value)
{
    auto *box = new QCheckBox(caption, this);
    bind<bool>(box, value, [box](bool now) { box->setChecked(now); });
    connect(box, &QCheckBox::toggled, this, [=, this](bool now) { take(box, value, now); });
    field(name, {}, box);
    return box;
}

QComboBox *Form::choice(const QString &name, const QString &caption, const QStringList &items, const Value<int> &index)
{
    auto *list = new QComboBox(this);
    list->addItems(items);
    bind<int>(list, index, [list](int now) { list->setCurrentIndex(now); });
    connect(list, &QComboBox::currentIndexChanged, this, [=, this](int now) { take(list, index, now); });
    field(name, caption, list);
    return list;
}

// Tab leads to the button that is chosen; arrows go on from there.
static void reachChosen(const QButtonGroup *group)
{
    for (QAbstractButton *choice : group->buttons())
        choice->setFocusPolicy(choice->isChecked() || !group->checkedButton() ? Qt::StrongFocus : Qt::ClickFocus);
}

QWidget *Form::radio(const QString &name, const QString &caption, const QStringList &items, const Value<int> &index,
                     int columns)
{
    auto *box = new QGroupBox(caption, this);
    auto *places = new QGridLayout(box);
    auto *group = new QButtonGroup(box);
    for (int i = 0; i < items.size(); ++i) {
        auto *choice = new QRadioButton(items[i], box);
        choice->setObjectName(name + QString::number(i));
        group->addButton(choice, i);
        places->addWidget(choice, i / columns, i % columns);
    }
    bind<int>(box, index, [group](int now) {
        if (QAbstractButton *choice = group->button(now))
            choice->setChecked(true);
        reachChosen(group);
    });
    connect(group, &QButtonGroup::idToggled, this, [=, this](int now, bool chosen) {
        if (!chosen)
            return;
        reachChosen(group);
        take<int>(box, index, now);
    });
    return field(name, {}, box);
}

QWidget *Form::yesNo(const QString &name, const QString &caption, const Value<bool> &value)
{
    return radio(name, caption, {"Sim", "Não"}, coded<bool>(value, {true, false}), 2);
}

QPushButton *Form::button(const QString &name, const QString &caption, const Handler &work)
{
    auto *push = new QPushButton(caption, this);
    push->setAutoDefault(false);
    onClick(push, work);
    field(name, {}, push);
    return push;
}
