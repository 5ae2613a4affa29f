#pragma once

#include <QFocusEvent>
#include <QLineEdit>

// What the numeric and the date edit have in common: they draw another text while they do not have the focus.
void paintUnfocused(QLineEdit &edit, const QString &text);

// Another window or a menu in front is no leaving: the text stays as typed.
inline bool leavesField(const QFocusEvent *event)
{
    return event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason &&
           event->reason() != Qt::MenuBarFocusReason;
}
