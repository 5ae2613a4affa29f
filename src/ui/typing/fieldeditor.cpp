#include "fieldeditor.h"

#include "chartrowsform.h"
#include "controls/linebox.h"
#include "controls/memobox.h"
#include "controls/textrule.h"
#include "entry/fieldinput.h"
#include "formats/placeholder.h"
#include "markbox.h"
#include "platform/messages.h"
#include "platform/text.h"
#include "store/entrysettings.h"
#include "window/look.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QVBoxLayout>

#include <algorithm>

namespace {

// What can't become a value of the field is refused while it is typed. A copied text loses what its format added, or
// the operator is told why it isn't taken.
class InputRule : public TextRule
{
public:
    InputRule(const FieldLayout &of, FieldEditor *editor) : TextRule(editor), field(of), editor(editor) {}

    State validate(QString &text, int &caret) const override
    {
        // Copied cells are one text, but 1 and 300 aren't 1 300.
        const bool isNumber = field.type == FieldType::Numeric || field.type == FieldType::Float;
        const State state = isNumber ? Acceptable : TextRule::validate(text, caret);
        text = inTypedCase(field.record, text);
        if (isShown || (state == Acceptable && mayBeTyped(field, text))) {
            before = text;
            return state;
        }
        const qsizetype same = std::ranges::mismatch(before, text).in1 - before.cbegin();
        if (caret - same <= 1) // a key
            return Invalid;
        const QString plain = withoutFormat(field, text);
        if (fitsAnsi(plain) && mayBeTyped(field, plain)) {
            caret = qMax(0, caret - int(text.size() - plain.size()));
            before = text = plain;
            return Acceptable;
        }
        const auto value = storedValue(field, text);
        const QString why = value ? QStringLiteral("Há caracteres que não podem ser gravados.") : value.error().text;
        QMetaObject::invokeMethod(
            editor, [to = editor, why] { emit to->refused(why); }, Qt::QueuedConnection);
        return Invalid;
    }

    void show(QLineEdit *line, const QString &text) // whatever a file from elsewhere holds
    {
        const QScopedValueRollback<bool> showing(isShown, true);
        line->setText(text);
    }

private:
    const FieldLayout field;
    FieldEditor *const editor;
    bool isShown = false;
    mutable QString before;
};

// Who comes back from a menu or a question types on as before: what was selected is replaced.
class Line : public LineBox
{
public:
    using LineBox::LineBox;
    using LineBox::wasClicked;
    bool holdsLetter = false;

protected:
    bool isLetter() const override { return holdsLetter; }
    bool isValue() const override { return true; }
    void focusOutEvent(QFocusEvent *event) override
    {
        QFocusEvent keepsSelection(event->type(), Qt::PopupFocusReason);
        LineBox::focusOutEvent(&keepsSelection);
    }
    void take(const QString &copied) override { insert(copied); } // its rule tells what is wrong
};

} // namespace

FieldEditor::FieldEditor(const FieldLayout &of, const EditorPlace &place, QWidget *owner)
    : QWidget(owner), field(of), wrap(place.wrap)
{
    setObjectName("editor");
    makeControl(place);
    control->setFont(place.font);
    control->setObjectName(field.record.description);
    control->installEventFilter(this);
    auto *box = new QVBoxLayout(this);
    box->setContentsMargins(0, 0, 0, 0);
    box->addWidget(control);
    setFocusProxy(control);
}

void FieldEditor::makeControl(const EditorPlace &place)
{
    const bool hasMarks = field.type == FieldType::CheckBox || !place.options.isEmpty();
    if (hasMarks) {
        auto *marks = new MarkBox(place.options, !place.isOnPage, this);
        marks->toggled = [this, marks](int option) { return withOption(field, marks->value, option); };
        read = [marks] { return marks->value; };
        write = [marks](const QString &text) {
            marks->value = text;
            marks->update();
        };
        connect(marks, &MarkBox::changed, this, &FieldEditor::marked);
        control = marks;
    } else if (field.type == FieldType::Memo) {
        auto *memo = new MemoBox(this);
        memo->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
        memo->document()->setDocumentMargin(1);
        read = [memo] { return memo->text(); };
        write = [memo](const QString &text) {
            const int caret = memo->textCursor().position();
            memo->setPlainText(text);
            QTextCursor cursor = memo->textCursor();
            cursor.setPosition(qMin(caret, memo->document()->characterCount() - 1));
            memo->setTextCursor(cursor);
        };
        connect(memo, &MemoBox::textChanged, this, &FieldEditor::typing);
        control = memo;
    } else if (field.type == FieldType::Graphic) {
        auto *button = new QPushButton("Valores... (barra de espaço)", this);
        const auto rows = std::make_shared<QString>();
        read = [rows] { return *rows; };
        write = [rows](const QString &text) { *rows = text; };
        connect(button, &QPushButton::clicked, this, &FieldEditor::changeRows);
        control = button;
    } else if (field.type == FieldType::Image || !allowedValues(field.record).isEmpty()) {
        makeList(place);
    } else {
        makeLine(place);
    }
}

void FieldEditor::makeList(const EditorPlace &place)
{
    auto *list = new QComboBox(this);
    list->addItem(QString(), QString());
    for (const QString &value : allowedValues(field.record))
        list->addItem(value, value);
    for (const PictureChoice &picture : place.pictures)
        list->addItem(picture.icon, picture.caption, picture.name);
    if (!place.pictures.isEmpty())
        list->setIconSize({48, 48});
    read = [list] { return list->currentData().toString(); };
    write = [list](const QString &text) {
        int found = 0;
        for (int i = 1; i < list->count() && found == 0; ++i)
            if (sameText(list->itemData(i).toString(), text.trimmed()))
                found = i;
        if (found == 0 && !text.isEmpty()) { // of a file from elsewhere
            list->addItem(text, text);
            found = list->count() - 1;
        }
        list->setCurrentIndex(found);
    };
    connect(list, &QComboBox::activated, this, [this, pictures = place.pictures](int chosen) {
        const QString password = pictures.value(chosen - 1).password;
        if (!password.isEmpty() && isChanged() && !askPicturePassword(password, this))
            write(shown);
        else
            emit typing();
    });
    control = list;
}

void FieldEditor::makeLine(const EditorPlace &place)
{
    auto *line = new Line(this);
    auto *rule = new InputRule(field, this);
    line->setValidator(rule);
    line->holdsLetter = field.record.size == 1;
    line->setInputMethodHints(isNumberOrMoment(field.type) ? Qt::ImhPreferNumbers : Qt::ImhNone);
    line->setFrame(!place.isOnPage);
    line->setTextMargins(0, 0, 0, 0);
    if (field.type == FieldType::Date || field.type == FieldType::Time || field.type == FieldType::DateTime)
        line->setPlaceholderText(inputHint(field));
    read = [line] { return line->text(); };
    write = [line, rule](const QString &text) { rule->show(line, text); };
    connect(line, &QLineEdit::textEdited, this, &FieldEditor::typing);
    if (field.type == FieldType::FileImage) {
        QAction *choose = line->addAction(themeIcon("document-open"), QLineEdit::TrailingPosition);
        choose->setToolTip("Procurar (F2)");
        choose->setShortcut(Qt::Key_F2);
        choose->setShortcutContext(Qt::WidgetShortcut);
        connect(choose, &QAction::triggered, this, [this, line] {
            const QString file = messages().askFile(this, {.title = "Imagem",
                                                           .filter = "Imagens (*.bmp *.jpg *.jpeg *.gif *.png)|"
                                                                     "*.bmp *.jpg *.jpeg *.gif *.png"});
            if (file.isEmpty())
                return;
            line->setText(file);
            emit typing();
        });
    }
    control = line;
}

void FieldEditor::changeRows()
{
    QString rows = read();
    if (TFrmValoresGrafico(rows, field, this).exec() != QDialog::Accepted)
        return;
    write(rows);
    emit marked();
}

void FieldEditor::setValue(const QString &stored)
{
    const QSignalBlocker quiet(control);
    if (const QString text = typedText(field, stored); text != read()) // else the cursor stays, and what can be undone
        write(text);
    shown = read();
}

// Broken anywhere else, a paragraph that is too long for the field's lines would be broken once more on the page.
static QString brokenAsOnPage(const QString &typed, int size, const std::function<QString(const QString &)> &wrap)
{
    QString lines;
    for (QString line : linesOf(typed)) {
        while (line.size() > size) {
            const QString part = line.first(size + 1).replace(u'\t', u' ');                 // as it is printed
            const qsizetype lastRow = part.lastIndexOf(linesOf(wrap(part + u'\n')).last()); // it may go on
            const qsizetype end = part.first(lastRow > 0 ? lastRow : part.size()).lastIndexOf(u' ');
            if (end <= 0)
                break;
            lines += line.first(end) + u'\n';
            line = line.sliced(end + 1);
        }
        lines += line + u'\n';
    }
    return lines;
}

Result<QString> FieldEditor::value() const
{
    if (wrap)
        if (auto stored = storedValue(field, brokenAsOnPage(read(), field.record.size, wrap)))
            return stored;
    return storedValue(field, read());
}

void FieldEditor::selectAll()
{
    if (auto *line = dynamic_cast<LineBox *>(control))
        line->offer();
    else if (auto *memo = qobject_cast<QPlainTextEdit *>(control); memo && isPlaceholder(field.type, shown))
        memo->selectAll();
}

void FieldEditor::press(QPoint at)
{
    if (auto *marks = qobject_cast<MarkBox *>(control))
        marks->press(at);
    else if (auto *line = dynamic_cast<Line *>(control))
        line->wasClicked = true;
}

bool FieldEditor::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Wheel && qobject_cast<QComboBox *>(watched)) {
        event->ignore(); // it scrolls the page
        return true;
    }
    const bool types = event->type() == QEvent::KeyPress || event->type() == QEvent::InputMethod;
    if (auto *memo = qobject_cast<QPlainTextEdit *>(watched);
        memo && types && !isChanged() && isPlaceholder(field.type, shown))
        memo->selectAll(); // the XXX of a new field are typed over, wherever the caret is
    if (event->type() != QEvent::KeyPress)
        return QWidget::eventFilter(watched, event);
    const auto *key = static_cast<QKeyEvent *>(event);
    const bool isMemo = field.type == FieldType::Memo, withControl = key->modifiers() & Qt::ControlModifier;
    switch (key->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (isMemo && !withControl)
            return false;
        emit stepped(key->modifiers() & Qt::ShiftModifier ? -1 : 1);
        return true;
    case Qt::Key_Tab:
        emit stepped(1);
        return true;
    case Qt::Key_Backtab:
        emit stepped(-1);
        return true;
    case Qt::Key_Delete: // as in a line whose text is selected
        if (!qobject_cast<QComboBox *>(watched))
            return false;
        write({});
        emit typing();
        return true;
    case Qt::Key_Escape:
        if (!isChanged())
            return false;
        write(shown);
        selectAll();
        return true;
    default:
        return false;
    }
}
