#include "scripted/scripttext.h"

#include "platform/text.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QTextBlock>

ScriptText::ScriptText(QWidget *owner) : MemoBox(owner)
{
    QFont fixed("Courier New");
    fixed.setStyleHint(QFont::TypeWriter);
    setFont(fixed);
    setLineWrapMode(NoWrap);
}

QStringList ScriptText::lines() const
{
    return document()->isEmpty() ? QStringList() : text().split("\r\n");
}

void ScriptText::setLines(const QStringList &lines)
{
    setPlainText(lines.join(u'\n'));
}

int ScriptText::positionAt(int place) const
{
    return place + document()->findBlock(place).blockNumber();
}

int ScriptText::placeAt(int position) const
{
    int first = 0, last = blockCount() - 1; // the last block that begins at the position or before
    while (first < last) {
        const int middle = (first + last + 1) / 2;
        if (document()->findBlockByNumber(middle).position() + middle <= position)
            first = middle;
        else
            last = middle - 1;
    }
    const QTextBlock block = document()->findBlockByNumber(first);
    return block.position() + qBound(0, position - block.position() - first, block.length() - 1);
}

int ScriptText::selectionStart() const
{
    return positionAt(textCursor().selectionStart());
}

int ScriptText::selectionLength() const
{
    return positionAt(textCursor().selectionEnd()) - selectionStart();
}

void ScriptText::select(int start, int length)
{
    QTextCursor cursor(document());
    cursor.setPosition(placeAt(start));
    cursor.setPosition(placeAt(start + length), QTextCursor::KeepAnchor);
    setTextCursor(cursor);
    ensureCursorVisible();
}

void ScriptText::InsertScriptText(const QString &text, int caret)
{
    const int start = selectionStart();
    QGuiApplication::clipboard()->setText(text);
    textCursor().insertText(text);
    if (caret >= 0)
        select(start + caret, 0);
    ensureCursorVisible();
    setFocus();
}

bool ScriptText::find(const QString &capitals)
{
    const int start = selectionStart() + selectionLength();
    select(start, 0);
    if (capitals.isEmpty())
        return false;
    const QString all = upper(text());
    qsizetype found = all.indexOf(capitals, start);
    if (found < 0)
        found = all.indexOf(capitals);
    if (found >= 0)
        select(int(found), int(capitals.size()));
    return found >= 0;
}

void ScriptText::moveLines(bool toTheRight)
{
    QTextCursor cursor = textCursor();
    if (!cursor.hasSelection())
        return;
    const int start = selectionStart();
    int length = selectionLength();
    const int first = document()->findBlock(cursor.selectionStart()).blockNumber();
    const QTextBlock end = document()->findBlock(cursor.selectionEnd());
    const int last = end.blockNumber() - (end.position() == cursor.selectionEnd() ? 1 : 0);
    cursor.beginEditBlock();
    for (int line = first; line <= last; ++line) {
        const QTextBlock block = document()->findBlockByNumber(line);
        cursor.setPosition(block.position());
        if (toTheRight) {
            cursor.insertText(" ");
            ++length;
        } else if (block.text().startsWith(u' ')) {
            cursor.deleteChar();
            --length;
        }
    }
    cursor.endEditBlock();
    select(start, qMax(0, length));
}

// A line end within a paragraph would be one character less than the others.
void ScriptText::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::InsertLineSeparator) && !isReadOnly())
        textCursor().insertBlock();
    else
        MemoBox::keyPressEvent(event);
}
