#include "controls/numedit.h"

#include "platform/messages.h"
#include "unfocused.h"

#include <QApplication>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QValidator>

namespace {

// Keys are filtered one by one; what is pasted may be written either way: "R$ 1.234,50", "1,234.50".
class PastedNumber : public QValidator
{
public:
    PastedNumber(QObject *owner, const NumberFormat &format, const int &decimals)
        : QValidator(owner), format(format), decimals(decimals)
    {
    }

    State validate(QString &text, int &caret) const override
    {
        const auto isPart = [](QChar c) { return (c >= u'0' && c <= u'9') || c == u'.' || c == u','; };
        const qsizetype last = qMax(text.lastIndexOf(u'.'), text.lastIndexOf(u','));
        const bool grouping = last >= 0 && (decimals == 0 || text.count(text[last]) > 1); // as in "1.234.567"
        QString number = text.trimmed().startsWith(u'-') ? QStringLiteral("-") : QString();
        for (qsizetype i = 0; i < text.size(); ++i) {
            if (i == last && !grouping)
                number += format.decimal;
            else if (isPart(text[i]) && text[i].isDigit())
                number += text[i];
        }
        if (number != text) {
            text = number;
            caret = qMin(caret, int(text.size()));
        }
        return Acceptable;
    }

private:
    const NumberFormat &format;
    const int &decimals;
};

} // namespace

TNumEdit::TNumEdit(QWidget *owner) : QLineEdit(owner)
{
    setValidator(new PastedNumber(this, format, decimals));
    setAlignment(Qt::AlignRight);
    setText(fixedText(false));
    connect(this, &QLineEdit::textChanged, this, &TNumEdit::Change);
}

QString TNumEdit::fixedText(bool grouped) const
{
    return fixedNumber(value, decimals, format, grouped);
}

void TNumEdit::SetValue(double number)
{
    if (number == value)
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

void TNumEdit::SetFormat(const NumberFormat &separators)
{
    format = separators;
    setText(fixedText(false));
}

bool TNumEdit::ParseText(const QString &text, double &number) const
{
    QString digits;
    for (const QChar c : text) {
        if ((c >= u'0' && c <= u'9') || c == format.decimal)
            digits += c;
    }
    if (digits.isEmpty())
        digits = "0";
    if (!parseNumber(digits, number, format))
        return false;
    if (number != 0 && text.startsWith(u'-'))
        number = -number;
    return true;
}

double TNumEdit::textValue() const
{
    double number = 0;
    return ParseText(text(), number) ? number : 0;
}

void TNumEdit::Change()
{
    double number = 0;
    if (ParseText(text(), number))
        value = number;
    else
        messages().fail(this, QStringLiteral("'%1' não é um número válido").arg(text()));
}

void TNumEdit::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    if (!leavesField(event))
        return;
    setText(fixedText(false));
    selectAll();
}

void TNumEdit::focusOutEvent(QFocusEvent *event)
{
    if (leavesField(event))
        setText(fixedText(false));
    QLineEdit::focusOutEvent(event);
    update();
}

void TNumEdit::keyPressEvent(QKeyEvent *event)
{
    const QString typed = event->text();
    const bool command = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const bool backspace = event->key() == Qt::Key_Backspace;
    if (isReadOnly() || command || typed.size() != 1 || (!backspace && !typed[0].isPrint())) {
        QLineEdit::keyPressEvent(event);
        return;
    }
    QChar key = backspace ? QChar(8) : typed[0];
    if (!FilterKey(key))
        return;
    if (backspace) {
        QLineEdit::keyPressEvent(event);
        return;
    }
    QKeyEvent filtered(event->type(), event->key(), event->modifiers(), QString(key));
    QLineEdit::keyPressEvent(&filtered);
}

bool TNumEdit::toggleSign()
{
    const double number = textValue();
    const int caret = hasSelectedText() ? selectionStart() : cursorPosition();
    if (number > 0 && text().size() >= maxLength()) { // the sign would push the last digit out
        QApplication::beep();
    } else if (number > 0) {
        setText(u'-' + text());
        setCursorPosition(caret + 1);
    } else if (number < 0) {
        setText(text().mid(1));
        setCursorPosition(qMax(0, caret - 1));
    }
    return false;
}

bool TNumEdit::FilterKey(QChar &key)
{
    const auto refuse = [] {
        QApplication::beep();
        return false;
    };
    const bool backspace = key == QChar(8);
    const bool digit = key >= u'0' && key <= u'9';
    const bool everything = selectedText().size() == text().size();
    const int caret = hasSelectedText() ? selectionStart() : cursorPosition();

    if (!backspace && !digit && key != u',' && key != u'-' && key != u'.')
        return refuse();
    if (key == u'-')
        return everything || toggleSign();
    if (textValue() < 0 && caret == 0 && !hasSelectedText())
        return refuse();
    if (backspace)
        return true;
    if (!digit) {
        key = format.decimal;
        if (decimals == 0)
            return refuse();
        const qsizetype separator = text().indexOf(format.decimal);
        if (separator >= 0 && !everything) {
            setCursorPosition(int(separator) + 1);
            return false;
        }
        if (separator < 0 && caret + decimals < text().size()) {
            setText(text().left(caret + decimals));
            setCursorPosition(caret);
        }
        return true;
    }
    return RoomForDigit() || refuse();
}

bool TNumEdit::RoomForDigit()
{
    const QString now = text();
    const qsizetype place = now.indexOf(format.decimal) + 1;
    const int caret = hasSelectedText() ? selectionStart() : cursorPosition();
    if (place == 0 || caret < place || now.size() - place < decimals || hasSelectedText())
        return true;
    if (caret == now.size())
        return false;
    setText(now.chopped(1)); // inside full decimals typing overwrites from the right
    setCursorPosition(caret);
    return true;
}

void TNumEdit::paintEvent(QPaintEvent *event)
{
    if (hasFocus())
        QLineEdit::paintEvent(event);
    else
        paintUnfocused(*this, fixedText(true));
}
