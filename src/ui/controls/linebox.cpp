#include "controls/linebox.h"

#include "controls/textrule.h"
#include "formats/copiedtext.h"
#include "platform/messages.h"
#include "platform/text.h"
#include "unfocused.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QMimeData>

#include <utility>

LineBox *valueLine()
{
    auto *line = new LineBox;
    line->setInputMethodHints(Qt::ImhPreferNumbers);
    return line;
}

void LineBox::take(const QString &copied)
{
    if (copied.isEmpty()) // a picture
        return;
    const QString before = text();
    bool isWhole = true;
    const auto watch = connect(this, &QLineEdit::inputRejected, this, [&isWhole] { isWhole = false; });
    insert(isNumber() ? plainAmount(copied) : oneLine(copied));
    disconnect(watch);
    if (isWhole)
        return;
    const QString foreign = outsideAnsi(plainText(copied));
    messages().tell(this, MessageKind::Refusal,
                    !foreign.isEmpty()
                        ? QStringLiteral("O texto copiado tem \"%1\", que não pode ser gravado.").arg(foreign)
                    : text() == before ? QStringLiteral("Este campo não aceita o texto copiado.")
                                       : QStringLiteral("O texto copiado não cabe inteiro neste campo."),
                    {});
}

void LineBox::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    if (isValue() && leavesField(event)) {
        showValue();
        offer();
    } else if (hasSelectedText()) {
        wasClicked = false;
    }
}

void LineBox::offer()
{
    selectAll();
    setModified(false);
    wasClicked = false;
}

void LineBox::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::Paste) && !isReadOnly()) {
        take(QGuiApplication::clipboard()->text());
        return;
    }
    const auto watch = connect(this, &QLineEdit::inputRejected, this, &QApplication::beep);
    QLineEdit::keyPressEvent(event);
    disconnect(watch);
    wasClicked = wasClicked || !hasSelectedText(); // typing and arrows set the caret, too
}

void LineBox::mouseReleaseEvent(QMouseEvent *event)
{
    const bool isFirst = !std::exchange(wasClicked, true) && !isModified();
    const bool pastes = event->button() == Qt::MiddleButton && !isReadOnly();
    if (!pastes)
        QLineEdit::mouseReleaseEvent(event);
    if (isValue() && !hasSelectedText() && (isFirst || isLetter()))
        selectAll();
    if (pastes)
        take(QGuiApplication::clipboard()->text(QClipboard::Selection));
}

void LineBox::mouseDoubleClickEvent(QMouseEvent *event)
{
    QLineEdit::mouseDoubleClickEvent(event);
    if (isNumber()) // the parts of a date are no words
        selectAll();
}

void LineBox::contextMenuEvent(QContextMenuEvent *event)
{
    QMenu *const menu = createStandardContextMenu();
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (QAction *action : menu->actions())
        if (action->text().startsWith(QLineEdit::tr("&Paste"))) {
            action->disconnect();
            connect(action, &QAction::triggered, this, [this] { take(QGuiApplication::clipboard()->text()); });
        }
    menu->popup(event->globalPos());
}

void LineBox::dropEvent(QDropEvent *event)
{
    if (!isNumber()) {
        QLineEdit::dropEvent(event);
        return;
    }
    event->acceptProposedAction();
    selectAll();
    take(event->mimeData()->text());
}
