#include "controls/form.h"

#include "controls/numedit.h"
#include "controls/textrule.h"
#include "platform/messages.h"
#include "platform/text.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>

std::function<void(const QString &)> Form::showHelp;

Form::Form(const QString &title, QWidget *owner) : QDialog(owner), whole(new QGridLayout(this)), current(whole)
{
    setWindowTitle(title);
    whole->setColumnStretch(1, 1);
}

Form::~Form() = default;

void Form::attempt(const Handler &work)
{
    attempt(this, work);
}

void Form::attempt(QWidget *owner, const Handler &work)
{
    QString failure;
    try {
        if (const auto done = work(); !done && !done.error().silent)
            failure = done.error().text;
    } catch (const std::exception &error) {
        failure = QStringLiteral("Erro interno: %1").arg(QString::fromUtf8(error.what()));
    }
    if (!failure.isEmpty())
        messages().warn(owner, failure);
}

QWidget *Form::field(const QString &name, const QString &caption, QWidget *control)
{
    const int line = current->rowCount();
    control->setObjectName(name);
    if (caption.isEmpty()) {
        current->addWidget(control, line, 0, 1, 2);
        return control;
    }
    auto *label = new QLabel(caption, this);
    label->setBuddy(control);
    current->addWidget(label, line, 0);
    current->addWidget(control, line, 1);
    return control;
}

QSpinBox *Form::number(const QString &name, const QString &caption, int &value, int least, int most)
{
    auto *box = new QSpinBox(this);
    box->setRange(least, most);
    box->setValue(value);
    onStore([box, &value] { value = box->value(); });
    field(name, caption, box);
    return box;
}

TNumEdit *Form::decimal(const QString &name, const QString &caption, double &value, int decimals)
{
    auto *edit = new TNumEdit(this);
    edit->SetDecimals(decimals);
    edit->SetValue(value);
    onStore([edit, &value] { value = edit->Value(); });
    field(name, caption, edit);
    return edit;
}

QLineEdit *Form::text(const QString &name, const QString &caption, QString &value, int longest)
{
    auto *edit = new QLineEdit(value, this);
    edit->setMaxLength(longest);
    edit->setValidator(new TextRule(edit));
    onStore([edit, &value] { value = edit->text(); });
    field(name, caption, edit);
    return edit;
}

QLineEdit *Form::password(const QString &name, const QString &caption, QString &value, int longest)
{
    QLineEdit *edit = text(name, caption, value, longest);
    edit->setEchoMode(QLineEdit::Password);
    return edit;
}

QPlainTextEdit *Form::memo(const QString &name, const QString &caption, QString &value)
{
    auto *edit = new QPlainTextEdit(value, this);
    edit->setTabChangesFocus(true);
    onStore([edit, &value] { value = withCrLf(edit->toPlainText()); });
    field(name, caption, edit);
    return edit;
}

QCheckBox *Form::check(const QString &name, const QString &caption, bool &value)
{
    auto *box = new QCheckBox(caption, this);
    box->setChecked(value);
    onStore([box, &value] { value = box->isChecked(); });
    field(name, {}, box);
    return box;
}

QComboBox *Form::choice(const QString &name, const QString &caption, const QStringList &items, int &index)
{
    auto *list = new QComboBox(this);
    list->addItems(items);
    list->setCurrentIndex(index);
    onStore([list, &index] { index = list->currentIndex(); });
    field(name, caption, list);
    return list;
}

QWidget *Form::radio(const QString &name, const QString &caption, const QStringList &items, int &index, int columns)
{
    auto *box = new QGroupBox(caption, this);
    auto *places = new QGridLayout(box);
    auto *group = new QButtonGroup(box);
    for (int i = 0; i < items.size(); ++i) {
        auto *choice = new QRadioButton(items[i], box);
        choice->setObjectName(name + QString::number(i));
        choice->setChecked(i == index);
        group->addButton(choice, i);
        places->addWidget(choice, i / columns, i % columns);
    }
    onStore([group, &index] { index = group->checkedId(); });
    return field(name, {}, box);
}

QPushButton *Form::button(const QString &name, const QString &caption, const Handler &work)
{
    auto *push = new QPushButton(caption, this);
    push->setAutoDefault(false);
    connect(push, &QPushButton::clicked, this, [this, work] { attempt(work); });
    field(name, {}, push);
    return push;
}

void Form::beginGroup(const QString &caption)
{
    auto *box = new QGroupBox(caption, this);
    whole->addWidget(box, whole->rowCount(), 0, 1, 2);
    current = new QGridLayout(box);
    current->setColumnStretch(1, 1);
}

void Form::endGroup()
{
    current = whole;
}

QPushButton *Form::bottomButton(const QString &name, const QString &caption)
{
    endGroup();
    if (!buttons) {
        auto *row = new QHBoxLayout;
        row->addStretch(1);
        whole->addLayout(row, whole->rowCount(), 0, 1, 2);
        buttons = row;
    }
    auto *push = new QPushButton(caption, this);
    push->setObjectName(name);
    buttons->addWidget(push);
    return push;
}

void Form::confirm(const QString &name, const QString &caption, const Handler &work)
{
    QPushButton *push = bottomButton(name, caption);
    push->setDefault(true);
    connect(push, &QPushButton::clicked, this, [this, work] {
        attempt([&]() -> Result<> {
            for (const auto &store : stores)
                store();
            if (auto done = work ? work() : Result<>(); !done)
                return done;
            accept();
            return {};
        });
    });
}

void Form::cancel(const QString &name, const QString &caption)
{
    QPushButton *push = bottomButton(name, caption);
    push->setAutoDefault(false);
    connect(push, &QPushButton::clicked, this, &QDialog::reject);
}

void Form::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F1 && showHelp) {
        showHelp(topicName);
        return;
    }
    QDialog::keyPressEvent(event);
}
