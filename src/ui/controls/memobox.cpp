#include "controls/memobox.h"

#include "formats/copiedtext.h"
#include "platform/messages.h"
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
    const QString text = plainText(source->text());
    QMimeData plain;
    plain.setText(fitting(text));
    QPlainTextEdit::insertFromMimeData(&plain);

    constexpr int MostNamed = 20;
    QStringList missing;
    for (const uint letter : text.toUcs4())
        if (const QString sign = QString::fromUcs4(reinterpret_cast<const char32_t *>(&letter), 1);
            !fitsAnsi(sign) && !missing.contains(sign) && missing.size() <= MostNamed)
            missing += missing.size() < MostNamed ? sign : QStringLiteral("...");
    if (!missing.isEmpty())
        messages().warn(this, QStringLiteral("Estes sinais não podem ser gravados e ficaram de fora do texto: ") +
                                  missing.join(u' '));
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
