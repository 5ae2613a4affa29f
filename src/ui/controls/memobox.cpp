#include "controls/memobox.h"

#include "platform/text.h"

#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QTextBlock>

MemoBox::MemoBox(QWidget *owner) : QPlainTextEdit(owner)
{
    setTabChangesFocus(true);
}

// toPlainText would turn no-break blanks into blanks.
QString MemoBox::text() const
{
    QStringList lines;
    for (QTextBlock block = document()->begin(); block.isValid(); block = block.next())
        lines += block.text().split(QChar::LineSeparator);
    return lines.join(QLatin1String("\r\n"));
}

static QString fitting(QString text)
{
    text.removeIf([](QChar c) { return !fitsAnsi(QStringView(&c, 1)); });
    return text;
}

void MemoBox::insertFromMimeData(const QMimeData *source)
{
    QString text = source->text();
    text.replace(QChar::LineSeparator, u'\n').replace(QChar::ParagraphSeparator, u'\n');
    QMimeData plain;
    plain.setText(fitting(text));
    QPlainTextEdit::insertFromMimeData(&plain);
}

void MemoBox::keyPressEvent(QKeyEvent *event)
{
    if (fitsAnsi(event->text()))
        QPlainTextEdit::keyPressEvent(event);
}

void MemoBox::inputMethodEvent(QInputMethodEvent *event)
{
    event->setCommitString(fitting(event->commitString()), event->replacementStart(), event->replacementLength());
    QPlainTextEdit::inputMethodEvent(event);
}
