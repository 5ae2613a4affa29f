#include "controls/numedit.h"

#include "controls/textrule.h"
#include "platform/numberformat.h"
#include "platform/typednumber.h"
#include "unfocused.h"

#include <QApplication>
#include <QFocusEvent>
#include <QKeyEvent>

TNumEdit::TNumEdit(QWidget *owner) : LineBox(owner)
{
    setInputMethodHints(Qt::ImhPreferNumbers);
    setValidator(new NumberRule(this));
    setAlignment(Qt::AlignRight);
    setText(fixedText(false));
    connect(this, &QLineEdit::textChanged, this, &TNumEdit::Change);
}

QString TNumEdit::fixedText(bool grouped) const
{
    return fixedNumber(value, decimals, NumberFormat::brazilian(), grouped);
}

void TNumEdit::SetValue(double number)
{
    if (number == value && ParseText(text()))
        return;
    value = number;
    setText(fixedText(false));
    if (hasFocus())
        selectAll();
}

void TNumEdit::SetDecimals(int count)
{
    count = qMax(0, count);
    if (count == decimals)
        return;
    decimals = count;
    setText(fixedText(false));
}

Result<double> TNumEdit::ParseText(const QString &text) const
{
    return text.isEmpty() || text == u"-" ? Result<double>(0) : typedValue(text, decimals, digits);
}

void TNumEdit::Change()
{
    if (const auto number = ParseText(text()))
        value = *number;
}

// Whether the fixed form says the same: not that of a wrong text, nor of a code with more digits than a number keeps.
bool TNumEdit::isFixed() const
{
    const auto typed = ParseText(text()), fixed = ParseText(fixedText(false));
    return typed && fixed && *typed == *fixed;
}

void TNumEdit::showValue()
{
    if (isFixed())
        setText(fixedText(false));
}

void TNumEdit::focusOutEvent(QFocusEvent *event)
{
    if (leavesField(event))
        showValue();
    QLineEdit::focusOutEvent(event);
    update();
}

void TNumEdit::keyPressEvent(QKeyEvent *event)
{
    const QString typed = event->text();
    const bool command = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    if (isReadOnly() || command || typed.size() != 1 || !typed[0].isPrint() || FilterKey(typed[0]))
        LineBox::keyPressEvent(event);
}

// A value of 0 has no sign to change.
void TNumEdit::toggleSign()
{
    const int caret = hasSelectedText() ? selectionStart() : cursorPosition();
    if (text().startsWith(u'-')) {
        setText(text().mid(1));
        setCursorPosition(qMax(0, caret - 1));
    } else if (value != 0) {
        setText(u'-' + text());
        setCursorPosition(caret + 1);
    }
}

bool TNumEdit::FilterKey(QChar key)
{
    const bool digit = key >= u'0' && key <= u'9', everything = selectedText().size() == text().size();
    const int caret = hasSelectedText() ? selectionStart() : cursorPosition();
    if (key == u'-' && !everything) {
        toggleSign();
        return false;
    }
    if ((!digit && key != u',' && key != u'.' && key != u'-') ||
        (text().startsWith(u'-') && caret == 0 && !hasSelectedText())) {
        QApplication::beep();
        return false;
    }
    if (hasSelectedText())
        return true;
    if (digit) {
        RoomForDigit();
        return true;
    }
    // Who changes the whole part of "1234,50" goes on to its decimals with the key that begins them.
    const qsizetype comma = text().indexOf(u',');
    if (comma < caret || (key == u'.' && comma > caret))
        return true;
    setCursorPosition(int(comma) + 1);
    return false;
}

// Typing inside full decimals overwrites from the right.
void TNumEdit::RoomForDigit()
{
    const QString now = text();
    const qsizetype place = now.indexOf(u',') + 1;
    const int caret = cursorPosition();
    if (place == 0 || caret < place || caret == now.size() || now.size() - place != decimals)
        return;
    setText(now.chopped(1));
    setCursorPosition(caret);
}

void TNumEdit::paintEvent(QPaintEvent *event)
{
    if (hasFocus())
        QLineEdit::paintEvent(event);
    else
        paintUnfocused(*this, isFixed() ? fixedText(true) : text());
}
